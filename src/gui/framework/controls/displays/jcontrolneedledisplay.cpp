/*
 * Draws a needle between two layers: background and overlay below it, glow, scale and glass above.
 * The layers are kept and rebuilt only when the size, the place or the pictures change, and each
 * painting renews just the area around the needle. Painting also advances the needle's motion, a
 * damped pull towards the level. The geometry must be set before the first painting after
 * setImages(), because drawLayers() derives the needle's area from it.
 */
#include "gui/framework/controls/displays/jcontrolneedledisplay.h"

#include "gui/framework/lookandfeel/imageoperations.h"
#include "gui/framework/skin/controlbuilder.h"

#include <cmath>

void jControlNeedleDisplay::setImages (const Pictures& newPictures)
{
    images = newPictures;
    baseLayer = frontLayer = {};
    setRefreshInterval (25);
    markStale();
}

juce::Point<float> jControlNeedleDisplay::getTip (float level) const
{
    // Zero degrees points straight up and angles grow clockwise: from -45 to 45 degrees, a level
    // of 0.5 puts the tip right above the origin.
    const auto angle = juce::degreesToRadians (needle.lowDegrees + level * (needle.highDegrees - needle.lowDegrees));
    return { needle.originX + std::sin (angle) * needle.length, needle.originY - std::cos (angle) * needle.length };
}

void jControlNeedleDisplay::setGeometry (const Geometry& newGeometry)
{
    const auto scale = (float) getGuiScaling (this);
    needle = newGeometry;
    // The geometry comes in unscaled units; passing in values that are already scaled would scale
    // them twice.
    needle.originX *= scale;
    needle.originY *= scale;
    needle.length *= scale;
}

void jControlNeedleDisplay::setDynamics (float newSpeed, float newDamping)
{
    speed = juce::jlimit (0.1f, 10.0f, newSpeed);
    damping = juce::jlimit (0.9f, 0.999f, newDamping);
}

void jControlNeedleDisplay::moved()
{
    baseLayer = frontLayer = {}; // the lamp shines on what stands in the middle
    jControl::moved();
}

void jControlNeedleDisplay::drawLayers()
{
    baseLayer = createBlankImage (getWidth(), getHeight());
    drawImageOver (baseLayer, images.background);
    drawImageOver (baseLayer, images.overlay);

    frontLayer = createBlankImage (getWidth(), getHeight());
    // The glow is full in the middle of the window and gone at its sides; at 75 percent it is the
    // root of 0.5, about 0.71.
    const auto glow = std::sqrt (std::max (0.0f, 1.0f - std::abs (getHorizontalCentrePercent() - 50.0f) * 0.02f));
    juce::Graphics g (frontLayer);
    g.setOpacity (glow);
    g.drawImageAt (images.glow, 0, 0);
    g.setOpacity (1.0f);
    g.drawImageAt (images.scale, 0, 0);
    g.drawImageAt (images.glass, 0, 0);

    withoutNeedle = baseLayer.createCopy();
    drawImageOver (withoutNeedle, frontLayer);

    const auto thickness = (float) getWidth() / 128.0f;
    juce::Rectangle<float> reach;
    // Eleven positions along the sweep outline the needle's reach, and the added border covers the
    // arc between them.
    for (int tenth = 0; tenth <= 10; ++tenth)
        reach = reach.getUnion (
            juce::Rectangle ({ needle.originX, needle.originY }, getTip ((float) tenth / 10)).expanded (2 * thickness));
    movingArea =
        reach.getSmallestIntegerContainer().getIntersection (getLocalBounds().reduced ((int) std::ceil (thickness)));
}

void jControlNeedleDisplay::moveNeedle()
{
    const auto now = juce::Time::getMillisecondCounterHiRes();
    // On the first frame or after a gap of more than ten seconds, one millisecond is assumed, so
    // that the needle does not leap.
    const auto passed = lastFrame < 0 || now - lastFrame > 10000 ? 1.0 : now - lastFrame;
    lastFrame = now;

    const auto target = getLevel();
    // Damping applies per millisecond, hence the power. From rest at 0 with a target of 1, speed 1
    // and damping 0.99, a frame of 25 ms gives 0.25 * 0.78, a step of about 0.19.
    velocity = (velocity + (target - position) * passed * 0.01 * speed) * std::pow (damping, passed);
    position = juce::jlimit (0.0, 1.0, position + velocity);
    // Both must be small: a needle that swings through its target is near it but not at rest.
    isAtRest = std::abs (target - position) < 0.0005 && std::abs (velocity) < 0.0001;
}

void jControlNeedleDisplay::renderControl()
{
    // Emptied layers fail this comparison too, which is how moved() and setImages() bring about a
    // redraw.
    if (baseLayer.getBounds() != getLocalBounds())
        drawLayers();
    moveNeedle();

    controlImage = withoutNeedle.createCopy();
    const juce::Point origin (needle.originX, needle.originY);
    const auto tip = getTip ((float) position);
    // The origin stands for no tip yet; otherwise the first needle would be drawn as if it had
    // raced there.
    if (lastTip.isOrigin())
        lastTip = tip;

    const auto thin = (float) getWidth() / 128.0f;
    // A moving needle gets wider and fainter, like a blur: at a width of 128 a tip that moved 6
    // pixels gives a thickness of 3 and an opacity of a third.
    const auto thickness = thin + tip.getDistanceFrom (lastTip) / 3.0f;
    lastTip = tip;

    // Only around the needle the layers are put together anew.
    const auto area =
        juce::Rectangle (origin, tip).expanded (thickness).getSmallestIntegerContainer().getIntersection (movingArea);
    if (area.isEmpty())
        return;
    // Takes the front layer off again within the area, so that the needle can go beneath it.
    pasteImage (controlImage, baseLayer, area, area.getPosition());
    juce::Graphics g (controlImage);
    // Outside the area the front layer is already in the picture, and drawing it twice would
    // strengthen its translucent parts.
    g.reduceClipRegion (area);
    g.setColour (juce::Colours::black.withAlpha (juce::jlimit (0.0f, 1.0f, thin / thickness)));
    g.drawLine ({ origin, tip }, thickness);
    // The needle's opacity would otherwise apply to the front layer as well.
    g.setOpacity (1.0f);
    g.drawImageAt (frontLayer, 0, 0);
}

jControl* buildNeedleDisplay (ControlBuilder& skin)
{
    auto& display = skin.add<jControlNeedleDisplay>();
    const auto load = [&skin] (const char* layer) { return skin.loadImage (skin.getText ("bg") + layer + ".png"); };
    const auto get = [&skin] (const char* attribute, double fallback)
    { return (float) skin.getNumber (attribute, fallback); };
    const jControlNeedleDisplay::Pictures images = { load ("_0"), load ("_1"), load ("_2"), load ("_3"), load ("_4") };
    display.setImages (images);
    display.setGeometry ({ get ("origox", 60), get ("origoy", 87), get ("needlelength", 40), get ("mindegree", 40),
                           get ("maxdegree", 135) });
    display.setDynamics (get ("fAmount", 1), get ("fAmount2", 0.99));
    display.setBounds (skin.getBoundsOrSize (images.background.getWidth(), images.background.getHeight()));
    return &display;
}
