/*
 * Pairs the names of controls with the functions that build them, and returns the pairs as one
 * table.
 */
#include "gui/framework/skin/controlfactory.h"

// The definitions stand beside their controls, as buildCab does in jcontrolcab.cpp. The parameters
// must be the same in both places, or the linker finds no such function.
jControl* buildFileSelector (ControlBuilder&);
jControl* buildComboFolderWildcard (ControlBuilder&);
jControl* buildComboBoxText (ControlBuilder&);
jControl* buildCab (ControlBuilder&);
jControl* buildMikes (ControlBuilder&);
jControl* buildSlideshow (ControlBuilder&);
jControl* buildGroup (ControlBuilder&);
jControl* buildColouredField (ControlBuilder&);
jControl* buildTextEditor (ControlBuilder&);
jControl* buildFSlaunch (ControlBuilder&);
jControl* buildDropDown (ControlBuilder&);
jControl* buildDecal (ControlBuilder&);

ControlElements getFieldElements()
{
    // Declaring a builder above is not enough: without an entry here, this table doesn't offer it.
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
