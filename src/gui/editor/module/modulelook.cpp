// How players dress a module.

#include "gui/editor/module/jmodulegui.h"

void jModuleGUI::customizeBackgroundImage (bool, bool) {}
void jModuleGUI::customizeKnobs (bool, bool) {}
void jModuleGUI::customizeBackgroundPanel (bool, bool) {}
