#include "gui/framework/skin/controlfactory.h"

jControl* buildTextDisplay (controlbuilder&);
jControl* buildTextLabel (controlbuilder&);
jControl* buildMeters (controlbuilder&);
jControl* buildNeedleDisplay (controlbuilder&);
jControl* buildDecoration (controlbuilder&);
jControl* buildLED (controlbuilder&);
jControl* buildDiscreteMeter (controlbuilder&);
jControl* buildCPUguage (controlbuilder&);
jControl* buildNumberNotification (controlbuilder&);
jControl* buildTunerUI (controlbuilder&);
jControl* buildGraph (controlbuilder&);
jControl* buildBuildInfo (controlbuilder&);

controlelements getDisplayElements()
{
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
