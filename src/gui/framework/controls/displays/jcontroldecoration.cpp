#include "gui/framework/controls/displays/jcontroldecoration.h"

#include "gui/framework/lookandfeel/imageoperations.h"
#include "gui/framework/skin/controlbuilder.h"

namespace
{
constexpr int pressTimer = 999, pressMs = 250;
}

jControlDecoration::jControlDecoration()
{
    setMouseCursor (juce::MouseCursor::PointingHandCursor);
    setClickValue (1);
}

void jControlDecoration::setClickValue (int value)
{
    clickValue = value;
    auto& mapping = getMapping();
    if (!mapping.isInteger)
        mapping = { .name = mapping.name, .value = 0, .isInteger = true, .iMin = -1000, .iMax = 1000 };
    invalidate();
}

void jControlDecoration::setImage (const juce::Image& newImage)
{
    image = newImage.isValid() ? newImage : createBlankImage (getWidth(), getHeight());
    setSize (image.getWidth(), image.getHeight());
    invalidate();
}

void jControlDecoration::setOpacity (float newOpacity)
{
    opacity = juce::jlimit (0.0f, 1.0f, newOpacity);
    invalidate();
}

bool jControlDecoration::hitTest (int x, int y)
{
    return image.isValid() &&
           (isAlwaysHit || (image.getBounds().contains (x, y) && image.getPixelAt (x, y).getAlpha() > 160));
}

void jControlDecoration::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    drawImageOver (controlImage, image, {}, {}, opacity);
    if (getMapName().isNotEmpty() && (isHovered || isPressed))
        scaleImageColour (controlImage, isPressed ? 1.5f : 1.25f);
}

void jControlDecoration::setState (bool& flag, bool value)
{
    if (flag == value || getMapName().isEmpty())
        return;
    flag = value;
    invalidate();
}

void jControlDecoration::onMouseMove (const juce::MouseEvent&) { setState (isHovered, true); }
void jControlDecoration::onMouseExit (const juce::MouseEvent&) { setState (isHovered, false); }

void jControlDecoration::onMouseDown (const juce::MouseEvent&)
{
    if (getMapName().isEmpty())
        return;
    setState (isPressed, true);
    startTimer (pressTimer, pressMs);
}

void jControlDecoration::onTimer (int timerId)
{
    if (timerId != pressTimer)
        return;
    stopTimer (pressTimer);
    setState (isPressed, false);
    setValue (getMapName(), clickValue);
    sendValue();
}

jControl* buildDecoration (controlbuilder& skin)
{
    auto& decoration = skin.add<jControlDecoration>();
    decoration.setImage (skin.loadImage (skin.getText ("bg"), skin.getBackgroundScale()));
    decoration.setOpacity ((float) skin.getNumber ("fAmount", 1.0));
    decoration.setClickValue (skin.getInt ("iMomentaryButtonValue", 1));
    decoration.setAlwaysHit (skin.getFlag ("bUseInfo1", true));
    decoration.setTopLeftPosition (skin.getPosition());
    if (decoration.getMapName().isEmpty()) // a mere picture
        decoration.setMouseCursor (juce::MouseCursor::NormalCursor);
    return &decoration;
}
