#pragma once

#include "gui/framework/controls/fields/jcontrolcomboboxtext.h"

/** A list of what lies in a folder of the shared data folder, or in an archive there. */
class jControlComboFolderWildcard : public jControlComboBoxText, private ComboBoxSimpleCallback
{
public:
    jControlComboFolderWildcard() = default;

    struct Contents
    {
        juce::String folder;   ///< below the shared folder
        juce::String wildcard; ///< all when empty
        bool stripsExtension = true;
        /** Entries that say in their "meta.xml" where they belong are grouped, and "sort.txt" in the folder keeps the
            order of the list for those who step through it. */
        bool readsMetadata = false;
    };
    void listFolder (const Contents& newContents);
    void reloadContent() override;

private:
    void beforePopup (juce::PopupMenu&) override { reloadContent(); }

    Contents listed;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlComboFolderWildcard)
};
