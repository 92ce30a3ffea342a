#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

class jKnownPluginList;
class jSimpleArchive;

/** Adds all known plug-ins of other makers to a menu, each maker with a submenu, below a field that searches them. What
    is chosen goes to getChosenPluginIdentifier(). The archive has the picture for the field. */
void buildPluginMenu (juce::PopupMenu& menu, const jSimpleArchive* archive);

/** The same for a list of one's own. Under its lock. */
void fillPluginMenu (const jKnownPluginList& list, juce::PopupMenu& menu, const jSimpleArchive* archive);
