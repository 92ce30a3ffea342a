#include "gui/act/wizard_actprofiler_v3_header.h"

#include "storage/simplearchive.h"

wizard_actprofiler_v3_header::wizard_actprofiler_v3_header (const jSimpleArchive* pictures, int step)
    : currentStep (step), title (pictures != nullptr ? pictures->loadImage ("wizard_title.png") : juce::Image())
{
    static constexpr const char* names[stepCount] = { "TARGET TYPE", "ANALYZE", "FINALIZE" };
    for (int i = 0; i < stepCount; ++i)
    {
        auto& label = labels[i];
        label.setText (names[i], juce::dontSendNotification);
        label.setFont (12.0f);
        label.setJustificationType (juce::Justification::centred);
        label.setColour (juce::Label::textColourId, juce::Colours::white);
        label.setAlpha (i > currentStep ? 0.33f : 1.0f);
        addAndMakeVisible (label);
    }
    setInterceptsMouseClicks (false, false);
}

void wizard_actprofiler_v3_header::resized()
{
    labels[0].setBounds (372, 16, 88, 24);
    labels[1].setBounds (500, 15, 88, 24);
    labels[2].setBounds (622, 15, 88, 24);
}

void wizard_actprofiler_v3_header::paint (juce::Graphics& g)
{
    g.setColour (juce::Colours::black);
    g.fillRect (0, 4, 730, 44);
    g.setColour (juce::Colours::white);
    g.fillRect (465, 26, 26, 1);
    g.fillRect (593, 26, 26, 1);

    g.setColour (juce::Colours::white.withAlpha ((juce::uint8) 0xbe));
    for (const float x : { 8.0f, 369.0f })
        g.drawRoundedRectangle (x, 61, 353, 282, 3, 1);
    g.setOpacity (1.0f);
    g.drawImage (title, { -40, 5, 301, 44 });

    for (int i = 0; i < stepCount; ++i)
    {
        constexpr float places[stepCount] = { 365, 492, 620 };
        const juce::Rectangle<float> box (places[i], 12, 100, 29);
        if (i <= currentStep)
        {
            g.setColour (juce::Colour (0xff0e6297).withMultipliedAlpha (i == currentStep ? 1.0f : 0.33f));
            g.fillRoundedRectangle (box, 3);
        }
        g.setColour (juce::Colours::white);
        g.drawRoundedRectangle (box, 3, 1);
    }
}
