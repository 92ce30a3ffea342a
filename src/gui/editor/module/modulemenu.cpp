// The menu of a module, and its presets.

#include "gui/editor/module/jmodulegui.h"

void jModuleGUI::showModuleMenu (const juce::MouseEvent&) {}
void jModuleGUI::openModulePresetBrowser (bool) {}
void jModuleGUI::openTweakUI() {}
