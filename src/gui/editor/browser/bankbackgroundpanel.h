#pragma once

#include "circuit/genericlistener.h"
#include "gui/editor/browser/browsersetup.h"
#include "gui/editor/browser/presetdrag.h"
#include "gui/editor/module/filebrowser.h"

#include <memory>
#include <vector>

class bankwithpresetspanel;
class FirstRow;
class PresetSearchComponent;

/** The banks below each other, with the search above them. What the rows want done is done here, by name:

      recreatebanks            bank           builds the list anew, later; the name of that bank opens for writing
      refresh_unfolded_strips                 marks what plays now, and reads unfolded banks again, later
      unfoldbanks                             places the banks below each other
      cancel all editors                      closes the names that are open for writing, and keeps them
      searchfilter             text           shows what holds the text
      show preset name                        the title bar follows a new name

      delete bank              bank           asks first
      delete preset            bank, preset   asks first
      export_bank              bank           asks for a file, as the next ones do
      export_preset            bank, preset
      import_bank
      import_preset            bank

      dnd_begin                bank, preset   carries a preset
      dnd_drag                                the mouse has moved on
      dnd_execute                             lets the preset go
      dnd_clear_stuff                         forgets it

    Everything else, and "load preset" of a list that only picks, goes to whoever opened the browser. */
class bankbackgroundpanel : public juce::Component, public genericlistener, private juce::Timer
{
public:
    bankbackgroundpanel (const BrowserSetup& setup, int width, int visibleHeight);
    ~bankbackgroundpanel() override;

    /** The name of a bank may be opened for writing. */
    void rebuildBanks (const juce::String& bankToEdit = {});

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

    const juce::String& getSearch() const { return search; }
    const PlayingPreset& getPlaying() const { return playing; }
    const PresetDrag& getDrag() const { return drag; }
    virtual std::vector<presetinfo> getPresets (const bankinfo& bank) const = 0;
    virtual juce::String getDescription (const bankinfo& bank, const presetinfo& preset) const = 0;

    void say (const juce::String& name, const juce::var& value1, const juce::var& value2,
              const juce::var& value3) override;
    juce::var ask (const juce::String& name, const juce::var& value1, const juce::var& value2,
                   const juce::var& value3) override;
    void handleCommandMessage (int commandId) override;
    void paint (juce::Graphics&) override;

    /** The view calls it when it has moved. */
    void showRows();

protected:
    virtual std::vector<bankinfo> getBankList() const = 0;
    virtual PlayingPreset findPlaying() const = 0;
    /** Another number after every change that the list has to show. */
    virtual int getStoreState() const { return 0; }

    const BrowserSetup setup;

private:
    struct messages;

    void rebuildLater (const juce::String& bankToEdit);
    bankwithpresetspanel& addBank (const bankinfo& bank);
    void layoutBanks();
    void refreshPresets();
    void showAgain();
    void timerCallback() override;
    juce::Rectangle<int> getVisibleArea() const;
    juce::File getDocument (const juce::String& name) const;
    void importFrom (const juce::String& title, const juce::String& wildcard,
                     std::function<void (const juce::File&)> action);
    void exportTo (const juce::String& title, const juce::String& name, const juce::String& extension,
                   std::function<void (const juce::File&)> action);
    void followDrag();
    void dropPreset();

    const int visibleHeight;
    juce::String search, bankToEditLater;
    PlayingPreset playing;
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
    PlayingPreset findPlaying() const override;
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
    PlayingPreset findPlaying() const override;

    const juce::File folder;
};
