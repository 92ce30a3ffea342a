/*
 * Draws panes of glass and plain panels, directly or into images that are kept for later.
 * drawGlassPanel() does the work for glass, renderGlassPanelImage() calls it for an image, and
 * renderWithGlassBackground() lays that image over a picture. A kept image is judged by its size
 * alone. When the colours, the settings or the place of the control change, its owner must empty
 * it, or the old picture stays.
 */
#include "gui/framework/lookandfeel/glasspanel.h"

#include "gui/framework/lookandfeel/imageoperations.h"

#include <cmath>

namespace
{
bool hasSize (const juce::Image& image, int width, int height)
{
    return image.isValid() && image.getWidth() == width && image.getHeight() == height;
}

/** Where the light falls on the pane, 0..1 from left to right. */
float getHighlight (const juce::Component* control)
{
    const auto* parent = control != nullptr ? control->getParentComponent() : nullptr;
    const auto centre = control != nullptr ? (float) control->getX() + (float) control->getWidth() / 2.0f : 0.5f;
    const auto width = parent != nullptr ? (float) std::max (1, parent->getWidth()) : 1024.0f;
    // A control 100 wide at x = 50 in a parent 400 wide has its centre at a quarter, which gives
    // 0.375. The result stays within 0.275 and 0.725, so both sides of a pane keep some gloss.
    return juce::jlimit (0.05f, 0.95f, centre / width) * 0.5f + 0.25f;
}

/** Where the middle of the view lies, seen from the pane. */
float getViewCentre (const juce::Component* control, int width)
{
    if (control == nullptr)
        return (float) width / 2.0f;
    const auto* parent = control->getParentComponent();
    // In a parent 400 wide, a control at x = 150 sees the middle at 50. The result may lie outside
    // the pane, even below 0.
    return parent != nullptr ? (float) parent->getWidth() / 2.0f - (float) control->getX()
                             : (float) control->getWidth() / 2.0f;
}
} // namespace

void drawGlassPanel (juce::Graphics& g, const juce::Component* control, juce::Rectangle<int> area,
                     const GlassPane& glass)
{
    if (area.isEmpty())
        return;

    const juce::Graphics::ScopedSaveState state (g);
    // fillAll() below fills the whole clip region, so without this line the gradient would spread
    // over everything around the pane.
    g.reduceClipRegion (area);
    g.setOrigin (area.getPosition());
    const auto width = (float) area.getWidth(), height = (float) area.getHeight();
    // Larger panes get a weaker gloss: 100 on the shorter side gives 500 / 600 = 0.83, and from
    // 500 on it stays at 0.5, each times the pane's own scale.
    const auto alpha = std::max (0.5f, 500.0f / (std::min (width, height) + 500.0f)) * glass.alphaScale;

    // The gradient begins in the middle with an alpha of 0, so the upper half stays as it was and
    // only the lower half brightens.
    g.setGradientFill ({ juce::Colour (glass.isLit ? 0x00555555 : 0x00000000), 0, height / 2,
                         juce::Colour (glass.isLit ? 0x55ffffff : 0x33ffffff), 0, height, false });
    g.fillAll();

    if (glass.hasGloss)
    {
        const auto text = juce::LookAndFeel::getDefaultLookAndFeel().findColour (juce::Label::textColourId);
        const auto soft = text.interpolatedWith (juce::Colours::white, 0.85f);
        const auto bright = soft.interpolatedWith (juce::Colours::white, 0.5f);

        const auto highlight = glass.highlight > -50.0f ? glass.highlight : getHighlight (control);
        // The depths of the gloss at both sides add up to 0.66 of the height. A highlight of 0.25
        // on a height of 100 gives 16.5 on the left and 49.5 on the right, joined by a curve.
        const auto left = highlight * height * 0.66f, right = (1.0f - highlight) * height * 0.66f;
        const auto isSmall = width < 30 || height < 30;
        juce::Path gloss;
        gloss.startNewSubPath (0, 0);
        gloss.lineTo (0, left);
        gloss.quadraticTo (width / 2, (left + right) * 2.0f / 3.0f * (isSmall ? 1.25f : 1.0f), width, right);
        gloss.lineTo (width, 0);
        g.setColour (bright.withMultipliedAlpha (glass.isLit ? 0.375f : 0.25f).withMultipliedAlpha (alpha));
        g.fillPath (gloss);

        // Smaller panes have no room for an inner edge between the outlines.
        if (area.getWidth() > 6 && area.getHeight() > 3)
        {
            const auto centre = getViewCentre (control, area.getWidth());
            // The gradient is radial, with a radius of 180 around a point 40 above the pane, so
            // the edges fade with their distance from the middle of the view.
            g.setGradientFill ({ soft.withMultipliedAlpha (glass.edge * 0.4f), centre, -40,
                                 soft.withMultipliedAlpha (glass.edge * 0.1f), centre, 140, true });
            g.fillRect (2.0f, 2.0f, width - 2, 1.0f);
            g.fillRect (2.0f, 3.0f, 1.0f, height - 6);
            g.fillRect (width - 3, 3.0f, 1.0f, height - 6);
            g.fillRect (3.0f, height - 3, width - 6, 1.0f);
        }
    }

    const auto pane = area.withZeroOrigin();
    // The root keeps faint edges visible: 0.25 still gives an outline of 0.5, with an inner line
    // of 0.125. The limit keeps negative values out of the root.
    const auto outline = std::sqrt (std::max (0.0f, glass.edge));
    g.setColour (juce::Colours::black.withMultipliedAlpha (outline));
    g.drawRect (pane, 1);
    g.setColour (juce::Colours::black.withMultipliedAlpha (outline / 4));
    g.drawRect (pane.reduced (1), 1);
}

void renderGlassPanelImage (const juce::Component* control, juce::Image& image, int width, int height,
                            const GlassPane& glass)
{
    if (hasSize (image, width, height))
        return;
    // A size without area leaves the image invalid, which renderWithGlassBackground() checks
    // before it draws.
    image = {};
    if (width > 0 && height > 0)
    {
        image = createBlankImage (width, height);
        juce::Graphics g (image);
        drawGlassPanel (g, control, image.getBounds(), glass);
    }
}

void renderWithGlassBackground (juce::Image& destination, const juce::Component* control, juce::Image& cache,
                                juce::Rectangle<int> area, const GlassPane& glass)
{
    // One cache holds one size. Areas of different sizes that share it make it redraw at each
    // change.
    renderGlassPanelImage (control, cache, area.getWidth(), area.getHeight(), glass);
    if (cache.isValid())
        drawImageOver (destination, cache, area);
}

void renderPlainPanelImage (juce::Image& image, int width, int height, const PlainPanel& panel)
{
    if (hasSize (image, width, height))
        return;
    image = createBlankImage (width, height);
    juce::Graphics g (image);

    const auto length = (float) (panel.length > 0 ? panel.length : height), level = (float) panel.level;
    const auto centre = (float) width / 2.0f;
    // A length of 250 at level 1 gives 0.5 + 1.2 = 1.7 times the brightness. That spot lies at y =
    // 50 - 40 = 10, and the plain colour is reached 240 away from it.
    const auto brightness = (std::sqrt (0.004f * length) * 0.5f + 1.2f) * level * level;
    g.setGradientFill ({ panel.colour.withMultipliedBrightness (brightness), centre, 0.2f * length - 40 * level * level,
                         panel.colour, centre, length * level, true });
    g.fillAll();

    // A second, straight gradient lies on top: it whitens the upper end and darkens the lower one,
    // both by the level.
    g.setGradientFill ({ juce::Colour (0x33ffffff).withMultipliedAlpha (level), centre, 0,
                         juce::Colour (0x33000000).withMultipliedAlpha (level), centre, length, false });
    g.fillAll();

    if (panel.scanLines > 0.01)
    {
        g.setColour (
            panel.colour.overlaidWith (juce::Colour (0x2badd8e6)).withMultipliedAlpha ((float) panel.scanLines));
        // Every third row is tinted.
        for (int y = 0; y < height; y += 3)
            g.fillRect (0, y, width, 1);
    }
    g.setColour (juce::Colours::black.withAlpha (0.6f));
    g.drawRect (0, 0, width, height);
}
