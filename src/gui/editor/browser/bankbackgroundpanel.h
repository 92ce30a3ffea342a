#pragma once

#include "gui/editor/browser/browsersetup.h"
#include "gui/editor/browser/presetdrag.h"
#include "gui/editor/module/filebrowser.h"

#include <memory>
#include <vector>

class bankwithpresetspanel;
class FirstRow;
class PresetSearchComponent;

/** The banks below each other, with the search above them. It does what its rows want done with banks and presets. */
class bankbackgroundpanel : public juce::Component, private juce::Timer
{
public:
    bankbackgroundpanel (const BrowserSetup& setup, int width, int visibleHeight);
    ~bankbackgroundpanel() override;

    /** The name of a bank may be opened for writing. */
    void rebuildBanks (const juce::String& bankToEdit = {});
    /** The same when the message thread gets to it: the row that asks must finish speaking before it goes. */
    void rebuildLater (const juce::String& bankToEdit = {});
    /** Places the banks below each other. */
    void layoutBanks();
    /** Marks what plays now, and reads unfolded banks again, later. */
    void refreshPresets();
    /** The title bar follows a new name or place. */
    void showPlayingName();

    /** Unfolds a bank and brings it, or what plays in it, into view. Without a name it is the bank of what plays, or
       the first one. */
    void openBank (const juce::String& bankId = {});
    /** Brings into view what a bank has now and hadn't before. */
    void showNewPreset (const juce::String& bankId, const std::vector<presetinfo>& before);
    void clearSearch();
    /** Closes the names that are open for writing. */
    void keepWritten();
    /** Scrolls as far as needed to see an area, or its upper part. */
    void reveal (juce::Rectangle<int> area);

    /** A list that only picks tells whoever opened the browser instead. */
    void loadPreset (PresetIds ids);
    /** Both ask first. */
    void deleteBank (const juce::String& bankId);
    void deletePreset (const PresetIds& ids);
    /** These ask for a file. */
    void exportBank (const juce::String& bankId);
    void exportPreset (const PresetIds& ids);
    void importBank();
    void importPreset (const juce::String& bankId);

    /** The hand takes a preset, moves on with it, and lets it go over its new place or forgets it. */
    void beginDrag (const PresetIds& ids);
    void moveDrag();
    void dropPreset();
    void cancelDrag();

    const juce::String& getSearch() const { return search; }
    const PresetIds& getPlaying() const { return playing; }
    const PresetDrag& getDrag() const { return drag; }
    virtual std::vector<presetinfo> getPresets (const bankinfo& bank) const = 0;
    virtual juce::String getDescription (const bankinfo& bank, const presetinfo& preset) const = 0;

    void handleCommandMessage (int commandId) override;
    void paint (juce::Graphics&) override;

    /** The view calls it when it has moved. */
    void showRows();

protected:
    virtual std::vector<bankinfo> getBankList() const = 0;
    /** The preset that sounds, or the recording that the instrument is matched to. */
    virtual PresetIds findPlaying() const = 0;
    /** Another number after every change that the list has to show. */
    virtual int getStoreState() const { return 0; }

    const BrowserSetup setup;

private:
    bankwithpresetspanel& addBank (const bankinfo& bank);
    void showAgain();
    void timerCallback() override;
    juce::Rectangle<int> getVisibleArea() const;
    void askToDelete (const juce::String& question, const juce::String& title, std::function<void()> action);
    void importFrom (const juce::String& title, const juce::String& wildcard,
                     std::function<void (const juce::File&)> action);
    void exportTo (const juce::String& title, const juce::String& name, const juce::String& extension,
                   std::function<void (const juce::File&)> action);
    void followDrag();

    const int visibleHeight;
    juce::String search, bankToEditLater;
    PresetIds playing;
    int shownState = 0;
    std::unique_ptr<PresetSearchComponent> searchField;
    std::unique_ptr<FirstRow> newBankRow;
    std::vector<std::unique_ptr<bankwithpresetspanel>> banks;

    PresetDrag drag;
    SafePointer<juce::Component> dragHint;
    FileBrowser files;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (bankbackgroundpanel)
};

/** The banks of the player and the factory. */
class bankbackgroundpanelPRESETS : public bankbackgroundpanel
{
public:
    using bankbackgroundpanel::bankbackgroundpanel;

    std::vector<presetinfo> getPresets (const bankinfo& bank) const override;
    juce::String getDescription (const bankinfo& bank, const presetinfo& preset) const override;

private:
    std::vector<bankinfo> getBankList() const override;
    PresetIds findPlaying() const override;
    int getStoreState() const override;
};

/** The ACT libraries of a folder. */
class bankbackgroundpanelACT : public bankbackgroundpanel
{
public:
    bankbackgroundpanelACT (const BrowserSetup& setup, int width, int visibleHeight, const juce::File& folder);

    std::vector<presetinfo> getPresets (const bankinfo& bank) const override;
    juce::String getDescription (const bankinfo& bank, const presetinfo& preset) const override;

private:
    std::vector<bankinfo> getBankList() const override;
    PresetIds findPlaying() const override;

    const juce::File folder;
};
