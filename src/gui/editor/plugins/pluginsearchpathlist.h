#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

/** The folders in which the scanner looks for plug-ins. Those that the system names stand first, faint and for good;
   the player's own follow, in his order. */
class PluginSearchPathListComponent : public juce::Component,
                                      public juce::SettableTooltipClient,
                                      public juce::FileDragAndDropTarget,
                                      private juce::ListBoxModel
{
public:
    /** The format word of the scanner. */
    explicit PluginSearchPathListComponent (const juce::String& format);

    const juce::FileSearchPath& getFolders() const { return folders; }
    /** The default folders are there in any case. */
    void setFolders (const juce::FileSearchPath& newFolders);

    bool isInterestedInFileDrag (const juce::StringArray&) override { return true; }
    void filesDropped (const juce::StringArray& paths, int x, int y) override;
    void paint (juce::Graphics&) override;
    void resized() override;

private:
    int getNumRows() override { return folders.getNumPaths(); }
    void paintListBoxItem (int row, juce::Graphics&, int width, int height, bool isSelected) override;
    void listBoxItemDoubleClicked (int row, const juce::MouseEvent&) override { changeFolder (row); }
    void selectedRowsChanged (int) override { updateButtons(); }
    void deleteKeyPressed (int row) override { removeFolder (row); }
    void returnKeyPressed (int row) override { changeFolder (row); }

    bool isOwnRow (int row) const { return row >= defaultFolders.getNumPaths() && row < folders.getNumPaths(); }
    void addFolder();
    void changeFolder (int row);
    void removeFolder (int row);
    void moveSelection (int delta);
    /** Asks for a folder. Nobody is called when the player picks none, or when the list is gone. */
    void chooseFolder (const juce::String& title, const juce::File& start, std::function<void (const juce::File&)> use);
    void foldersChanged();
    void updateButtons();

    juce::FileSearchPath folders, defaultFolders;
    juce::ListBox list{ {}, this };
    juce::TextButton addButton{ "+" }, removeButton{ "-" }, changeButton{ "Change..." };
    juce::DrawableButton upButton{ {}, juce::DrawableButton::ImageOnButtonBackground },
        downButton{ {}, juce::DrawableButton::ImageOnButtonBackground };
    std::unique_ptr<juce::FileChooser> chooser;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (PluginSearchPathListComponent)
};

/** Where the system keeps plug-ins that the scanner finds for a format word; none for others than "VST". */
juce::FileSearchPath getDefaultPluginFolders (const juce::String& format);
