/*
 * Divides the width inside a margin into equal segments and lights them from the left according to
 * the level, each lit one with a faint halo around it. The segments are computed afresh at each
 * painting, so they follow size and scaling.
 */
#include "gui/framework/controls/displays/jcontroldiscretemeter.h"

#include "gui/framework/skin/controlbuilder.h"

void jControlDiscreteMeter::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    juce::Graphics g (controlImage);
    const auto scale = (float) getGuiScaling (this), margin = 5 * scale;
    const auto inside = getLocalBounds().toFloat().reduced (margin);
    const auto pitch = std::max (0.0f, inside.getWidth()) / numSegments;
    const auto level = getLevel();

    for (int i = 0; i < numSegments; ++i)
    {
        // A level of 0.5 lights ten segments, 0.51 already the eleventh, and 0 none.
        const bool isLit = level > i / (double) numSegments;
        const juce::Colour colour (isLit ? 0xff08d8b0 : 0xff6a6a6c);
        // Half a scaled pixel is left free on either side, which makes a gap of one between
        // neighbours.
        const juce::Rectangle segment (inside.getX() + pitch * (float) i + 0.5f * scale, inside.getY(),
                                       std::max (0.0f, pitch - scale), std::max (0.0f, inside.getHeight()));
        g.setColour (colour);
        g.fillRoundedRectangle (segment, 0.5f * scale);
        if (isLit)
        {
            g.setGradientFill (
                { colour.withAlpha (0.06f), segment.getCentre(), colour.withAlpha (0.0f), { 0, 0 }, true });
            g.fillRect (segment.expanded (margin));
        }
    }
}

jControl* buildDiscreteMeter (ControlBuilder& skin)
{
    auto& meter = skin.add<jControlDiscreteMeter>();
    meter.setRefreshInterval (25);
    meter.setBounds (skin.getBounds());
    return &meter;
}
