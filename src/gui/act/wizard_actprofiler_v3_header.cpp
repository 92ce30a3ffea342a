#include "gui/act/wizard_actprofiler_v3_header.h"

#include "gui/framework/lookandfeel/lookandfeel.h"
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
        if (i == currentStep)
            label.setColour (juce::Label::textColourId, findColour (juce::ListBox::backgroundColourId));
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
    const auto dark = findColour (juce::ListBox::backgroundColourId),
               accent = findColour (lookAndFeelCorvane::accentColourId),
               line = findColour (juce::TableHeaderComponent::outlineColourId);
    g.setColour (dark);
    g.fillRect (0, 4, 730, 44);
    for (const float x : { 8.0f, 369.0f })
        g.fillRoundedRectangle (x, 61, 353, 282, 5);
    g.setOpacity (1.0f);
    g.drawImage (title, { -40, 5, 301, 44 });

    g.setColour (line);
    g.fillRect (465, 26, 26, 1);
    g.fillRect (593, 26, 26, 1);
    for (int i = 0; i < stepCount; ++i)
    {
        constexpr float places[stepCount] = { 365, 492, 620 };
        const juce::Rectangle<float> box (places[i], 12, 100, 29);
        g.setColour (i == currentStep ? accent : line);
        if (i <= currentStep)
            g.fillRoundedRectangle (box, 5);
        else
            g.drawRoundedRectangle (box.reduced (0.5f), 5, 1);
    }
}
