#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

/** The files of one folder below the shared data folder, as a tree. Every file that the player selects reaches the
    listener as "file" (path below the folder, full path, path below the shared folder), until he closes the dialog.
    Made with new, it belongs to its window. */
class jcontrolfileselector_expanded : public jpseudomodaldialog, private juce::FileBrowserListener
{
public:
    /** The pattern is a wildcard such as "*.wav;*.opus"; an empty one shows all files. */
    jcontrolfileselector_expanded (const juce::String& folder, const juce::String& pattern, juce::Component* host,
                                   genericlistener* listener, const jSimpleArchive* archive);
    ~jcontrolfileselector_expanded() override;

private:
    void selectionChanged() override;
    void fileClicked (const juce::File&, const juce::MouseEvent&) override;
    void fileDoubleClicked (const juce::File&) override {}
    void browserRootChanged (const juce::File&) override {}

    const juce::String folderName;
    const juce::File folder;
    juce::WildcardFileFilter filter;
    juce::TimeSliceThread reader{ "Chop" };
    juce::DirectoryContentsList files{ &filter, reader };
    juce::FileTreeComponent tree{ files };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jcontrolfileselector_expanded)
};
