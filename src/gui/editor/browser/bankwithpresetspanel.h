#pragma once

#include "gui/editor/browser/bankstrip.h"
#include "gui/editor/browser/presetdrag.h"
#include "gui/editor/browser/presetstrip.h"

#include <functional>
#include <optional>

class bankbackgroundpanel;
class preset_metainfo;

/** A bank in the list: its head and, while it is unfolded, its presets, with more about one of them.

    Only the rows that can be seen exist. Whatever deletes them waits until they have finished speaking. */
class bankwithpresetspanel : public juce::Component
{
public:
    bankwithpresetspanel (const BrowserSetup& setup, bankbackgroundpanel& list, const bankinfo& bank, int width);
    ~bankwithpresetspanel() override;

    bankbackgroundpanel& getList() const { return list; }
    juce::String getBankId() const { return bank.getId(); }
    /** Whether the player sees the bank as it is now. */
    bool shows (const bankinfo& now) const;
    /** The same one, with what is new about it. */
    void setBank (const bankinfo& now);
    void unfold();
    /** Unfolds or folds it when the message thread gets to it. What is unfolded comes into view. */
    void unfoldLater (bool shouldBeUnfolded);
    /** Shows more about a preset, later, or hides it again. */
    void toggleInfo (const juce::String& presetId);
    void startRename();
    /** Closes the names that are open for writing. */
    void keepWritten();
    /** The bank or one of its presets has a new name. */
    void nameWritten();
    /** While the player writes in it or carries one of its presets. */
    bool isInUse() const;
    /** That of the preset and of the head, which floats above it; without the preset it is the head's own place. */
    juce::Rectangle<int> getAreaOf (const juce::String& presetId) const;

    /** Reads the presets again and lays them out, at once or when the message thread gets to it. The name of one of
       them may be opened for writing. */
    void rebuildPresets (const juce::String& presetToEdit = {});
    void rebuildLater (const juce::String& presetToEdit = {});

    /** Makes the rows in an area that aren't there. */
    void makeRows (juce::Rectangle<int> area);
    /** Removes those outside of it. */
    void removeRows (juce::Rectangle<int> area);

    /** Shows what is carried, and finds where it would go with the mouse where it is. The answer is the height of that
        place in this bank; none when it can't go there. */
    std::optional<int> followDrag (PresetDrag& drag);

    void handleCommandMessage (int commandId) override;
    void paintOverChildren (juce::Graphics&) override;

private:
    struct Row
    {
        presetinfo preset;
        juce::Rectangle<int> area;
        std::unique_ptr<presetstrip> strip;
    };

    std::unique_ptr<juce::Component> createFirstRow();
    void saveAsNewPreset();
    /** Those that the bank lists: none while it is folded, and only what is searched for. */
    std::vector<presetinfo> findPresets() const;
    juce::Rectangle<int> getHeadArea() const;
    void placeHead (int visibleTop);
    juce::Rectangle<int> getCarriedArea (const PresetDrag& drag) const;
    bankstrip& getHead();
    presetstrip& getStrip (Row& r);

    const BrowserSetup& setup;
    bankbackgroundpanel& list;
    bankinfo bank;

    bool isUnfolded = false, isJustUnfolded = false;
    int headTop = 0; ///< it stays in view as long as its presets do
    juce::String unfoldedPreset, presetToEditLater;
    bool isRebuildPosted = false;
    std::unique_ptr<bankstrip> head;
    std::unique_ptr<juce::Component> firstRow;
    std::vector<Row> rows;
    std::unique_ptr<preset_metainfo> info;
    DragPicture dragPicture;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (bankwithpresetspanel)
};
