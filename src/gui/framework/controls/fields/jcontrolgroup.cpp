/*
 * Draws a rounded frame whose upper edge is interrupted by the title. The title is drawn first and
 * its area is then cut out of the clip region, so the line drawn afterwards leaves a gap there.
 */
#include "gui/framework/controls/fields/jcontrolgroup.h"

#include "gui/framework/skin/controlbuilder.h"

void jControlGroup::setup (const Frame& newFrame)
{
    shown = newFrame;
    invalidate();
}

void jControlGroup::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    juce::Graphics g (controlImage);
    g.setColour (shown.colour);

    // The measures are kept unscaled and multiplied at each drawing, so setup() need not know the
    // scale.
    const auto scale = (float) getGuiScaling (this);
    const auto thickness = (float) shown.thickness * scale, corner = (float) shown.corner * scale,
               fontHeight = (float) shown.fontHeight * scale;
    if (shown.title.isNotEmpty())
    {
        auto letters = shown.typeface != nullptr ? juce::Font (shown.typeface) : juce::Font();
        letters.setHeight (fontHeight);
        g.setFont (letters);
        // With thickness 2, corner 5 and font height 14 at scale 1, the area starts at 23 - 5 = 18
        // and is 19 high. The 10 extra pixels of width leave 5 on either side of the centred text.
        const juce::Rectangle titleArea ((int) (2 * thickness + corner + fontHeight) - 5, 0,
                                         letters.getStringWidth (shown.title) + 10, (int) fontHeight + 5);
        g.drawText (shown.title, titleArea, juce::Justification::centredTop);
        g.excludeClipRegion (titleArea);
    }
    // On whole pixels the line is sharp.
    const auto outside = juce::Rectangle ((int) (thickness / 2), (int) (fontHeight / 2), getWidth(), getHeight())
                             .getIntersection (getLocalBounds().withTrimmedRight ((int) (thickness / 2)));
    // The line is centred on its path, so the path lies half a thickness inside. With the numbers
    // above the frame starts at y = 7, and its line covers 7 to 9, level with the title.
    g.drawRoundedRectangle (outside.toFloat().reduced (thickness / 2), corner, thickness);
}

jControl* buildGroup (ControlBuilder& skin)
{
    skin.applyLabelColourOverride();
    auto& group = skin.add<jControlGroup>();
    group.setup ({ .title = skin.getText ("cTopLabel"),
                   .colour = skin.getColour ("colLabel", "ff000000"),
                   .typeface = skin.loadTypeface (false),
                   .fontHeight = skin.getNumber ("fLabelSize", 0),
                   .thickness = skin.getNumber ("fAmount", 2),
                   .corner = skin.getNumber ("fAmount2", 5) });
    group.setBounds (skin.getBounds (100, 0));
    return &group;
}
