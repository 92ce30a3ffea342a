#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include <memory>

class jSimpleArchive;

/** A broad button with an icon: something new, or something from a file. */
class PresetOrBankButton : public juce::TextButton
{
public:
    /** The icon is a drawing of the archive, in plain black. */
    PresetOrBankButton (const juce::String& text, const juce::String& icon, const jSimpleArchive& archive,
                        juce::Colour colour, std::function<void()> onClick);

    void paintButton (juce::Graphics&, bool isHighlighted, bool isDown) override;

private:
    const float scale;
    const juce::Colour fill;
    const std::unique_ptr<juce::Drawable> icon;
    juce::Colour iconColour = juce::Colours::black; ///< as it was drawn last

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (PresetOrBankButton)
};

/** Two of them side by side: the first row of the list, and of each bank that can be changed. */
class FirstRow : public juce::Component
{
public:
    FirstRow (std::unique_ptr<PresetOrBankButton> first, std::unique_ptr<PresetOrBankButton> second);

    void resized() override;

private:
    const std::unique_ptr<PresetOrBankButton> left, right;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (FirstRow)
};
