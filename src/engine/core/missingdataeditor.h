#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

/** What stands in place of the editor while there is no data folder. */
class MissingDataEditor : public juce::AudioProcessorEditor
{
public:
    explicit MissingDataEditor (juce::AudioProcessor& owner) : AudioProcessorEditor (owner)
    {
        setSize (560, 220);
    }

    void paint (juce::Graphics& g) override
    {
        g.fillAll (juce::Colour (0xff1b1d20));
        auto area = getLocalBounds().reduced (40);
        g.setColour (juce::Colours::white);
        g.setFont (juce::Font (24.0f, juce::Font::bold));
        g.drawText ("Corvane's data folder is missing", area.removeFromTop (40), juce::Justification::centredLeft);
        g.setColour (juce::Colour (0xffb9bec5));
        g.setFont (juce::Font (16.0f));
        g.drawFittedText (
            "It holds the amplifiers, cabinets and presets. Start ./run in the folder of Corvane's source "
            "to lay it out, then open this window again.",
            area, juce::Justification::topLeft, 4);
    }
};
