#include "gui/framework/skin/controlfactory.h"

jControl* buildFileSelector (controlbuilder&);
jControl* buildComboFolderWildcard (controlbuilder&);
jControl* buildComboBoxText (controlbuilder&);
jControl* buildCab (controlbuilder&);
jControl* buildMikes (controlbuilder&);
jControl* buildSlideshow (controlbuilder&);
jControl* buildGroup (controlbuilder&);
jControl* buildColouredField (controlbuilder&);
jControl* buildTextEditor (controlbuilder&);
jControl* buildFSlaunch (controlbuilder&);
jControl* buildDropDown (controlbuilder&);
jControl* buildDecal (controlbuilder&);

controlelements getFieldElements()
{
    return { { "jControlFileSelector", buildFileSelector },
             { "jControlComboFolderWildcard", buildComboFolderWildcard },
             { "jControlComboBoxText", buildComboBoxText },
             { "jControlCab", buildCab },
             { "jControlMikes", buildMikes },
             { "jControlSlideshow", buildSlideshow },
             { "jControlGroup", buildGroup },
             { "jControlColouredField", buildColouredField },
             { "jControlTextEditor", buildTextEditor },
             { "jControlFSlaunch", buildFSlaunch },
             { "jControlDropDown", buildDropDown },
             { "jControlDecal", buildDecal } };
}
