#pragma once

#include <functional>
#include <juce_gui_basics/juce_gui_basics.h>
#include <memory>

class jSimpleArchive;

/** The field above the banks. Return searches for the text; the cross clears it. */
class PresetSearchComponent : public juce::Component
{
public:
    PresetSearchComponent (std::function<void (const juce::String&)> search, const jSimpleArchive& archive);

    void clear();

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    const std::function<void (const juce::String&)> search;
    std::unique_ptr<juce::Drawable> icon;
    juce::DrawableButton cancel{ "cancelSearch", juce::DrawableButton::ImageFitted };
    juce::TextEditor editor;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (PresetSearchComponent)
};
