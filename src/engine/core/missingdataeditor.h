/*
 * Paints a window of fixed size with a heading, a hint and the reason that its creator gives, each
 * in the space that the one before has left.
 */
#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

/** What stands in place of the editor while there is no data folder, or not all of it. */
class MissingDataEditor : public juce::AudioProcessorEditor
{
public:
    MissingDataEditor (juce::AudioProcessor& owner, const juce::String& whatIsMissing)
        : AudioProcessorEditor (owner), reason (whatIsMissing)
    {
        setSize (620, 300);
    }

    void paint (juce::Graphics& g) override
    {
        g.fillAll (juce::Colour (0xff1b1d20));
        /* Of 620 by 300 pixels, 540 by 220 remain. The heading takes 40 of the height and the hint
           70, which leaves 110 for the reason. */
        auto area = getLocalBounds().reduced (40);
        g.setColour (juce::Colours::white);
        g.setFont (juce::Font (24.0f, juce::Font::bold));
        g.drawText ("Corvane's data folder is missing", area.removeFromTop (40), juce::Justification::centredLeft);
        g.setColour (juce::Colour (0xffb9bec5));
        g.setFont (juce::Font (16.0f));
        g.drawFittedText (
            "It holds the amplifiers, cabinets and presets. Start ./run in the folder of Corvane's source "
            "to lay it out, then open this window again.",
            area.removeFromTop (70), juce::Justification::topLeft, 4);
        g.setFont (juce::Font (13.0f));
        g.drawFittedText (reason, area, juce::Justification::bottomLeft, 6);
    }

private:
    /* A copy, since painting goes on long after the constructor's argument may be gone. */
    const juce::String reason;
};
