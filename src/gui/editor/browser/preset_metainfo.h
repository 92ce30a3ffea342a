#pragma once

#include "gui/editor/browser/browsersetup.h"
#include "gui/framework/controls/fields/jtexteditor.h"

class bankbackgroundpanel;

/** More about the unfolded preset, below its row: a picture and a text. A double click loads the preset. */
class preset_metainfo : public juce::Component
{
public:
    /** While the player writes about it, or goes on with that when he comes back to this window. */
    bool isInUse() const;

    void resized() override;
    void paint (juce::Graphics&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;

protected:
    preset_metainfo (const BrowserSetup& setup, bankbackgroundpanel& list, const presetinfo& preset);

    /** Gives the panel its size. */
    void show (const juce::Image& newPicture, const juce::String& text, int topOfBoth, int width);
    void makeReadOnly();

    const BrowserSetup& setup;
    presetinfo preset;
    jTextEditor editor;
    juce::Image picture;
    int top = 0;

private:
    bankbackgroundpanel& list;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (preset_metainfo)
};

/** A preset of the player's: the window as it was when the preset was saved, and what he wrote about it. */
class preset_metainfo_PRESET : public preset_metainfo
{
public:
    preset_metainfo_PRESET (const BrowserSetup& setup, bankbackgroundpanel& list, const bankinfo& bank,
                            const presetinfo& preset, int width);
    /** Keeps what was written. */
    ~preset_metainfo_PRESET() override;

    void resized() override;

private:
    void storeDescription();

    juce::Label screenshotLabel{ {}, "Screenshot" }, descriptionLabel{ {}, "Description" };
    juce::String stored;
};

/** A recording of an ACT library. */
class preset_metainfo_ACT : public preset_metainfo
{
public:
    preset_metainfo_ACT (const BrowserSetup& setup, bankbackgroundpanel& list, const bankinfo& library,
                         const presetinfo& recording, int width);
};
