/*
 * Pairs the type names of the display controls with the functions that build them. The builders
 * are declared here by hand instead of through headers, so a change to a name or signature must be
 * made both here and at the definition, or linking fails.
 */
#include "gui/framework/skin/controlfactory.h"

jControl* buildTextDisplay (ControlBuilder&);
jControl* buildTextLabel (ControlBuilder&);
jControl* buildMeters (ControlBuilder&);
jControl* buildNeedleDisplay (ControlBuilder&);
jControl* buildDecoration (ControlBuilder&);
jControl* buildLED (ControlBuilder&);
jControl* buildDiscreteMeter (ControlBuilder&);
jControl* buildCPUguage (ControlBuilder&);
jControl* buildNumberNotification (ControlBuilder&);
jControl* buildTunerUI (ControlBuilder&);
jControl* buildGraph (ControlBuilder&);
jControl* buildBuildInfo (ControlBuilder&);

ControlElements getDisplayElements()
{
    // The name need not follow the class: "jControlMetersStandard" leads to buildDiscreteMeter,
    // which makes a jControlDiscreteMeter.
    return { { "jControlTextDisplay", buildTextDisplay },
             { "jControlTextLabel", buildTextLabel },
             { "jControlMeters", buildMeters },
             { "jControlNeedleDisplay", buildNeedleDisplay },
             { "jControlDecoration", buildDecoration },
             { "jControlLED", buildLED },
             { "jControlMetersStandard", buildDiscreteMeter },
             { "jControlCPUguage", buildCPUguage },
             { "jControlNumberNotification", buildNumberNotification },
             { "jControlTunerUI", buildTunerUI },
             { "jGraph", buildGraph },
             { "jControlBuildInfo", buildBuildInfo } };
}
