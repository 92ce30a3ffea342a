/*
 * Paints the state of a long piece of work and puts it into words. Neither function limits the
 * share, so callers must keep it between 0 and 1.
 */
#include "gui/framework/dialogs/progressbar.h"

void paintProgressBar (juce::Graphics& g, juce::Rectangle<int> bar, double share, bool standsStill)
{
    const auto colour = juce::LookAndFeel::getDefaultLookAndFeel()
                            .findColour (juce::ProgressBar::foregroundColourId)
                            .withMultipliedAlpha (standsStill ? 0.5f : 1.0f);
    g.setColour (colour.withMultipliedAlpha (0.125f));
    g.fillRect (bar);
    g.setColour (colour);
    g.fillRect (bar.withWidth ((int) (bar.getWidth() * share)));
    g.setColour (juce::Colours::black);
    g.drawRect (bar);
}

juce::String describeProgress (double share, double value, const juce::String& unit)
{
    // The cast cuts the fraction off, so 0.999 still reads "99%".
    return unit == "%" ? juce::String ((int) (100 * share)) + "%" : juce::String (value, 1) + " " + unit;
}
