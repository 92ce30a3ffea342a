#include "gui/framework/controls/fields/jcontroldecal.h"

#include "gui/framework/controls/displays/expressionvalue.h"
#include "gui/framework/lookandfeel/imageoperations.h"
#include "gui/framework/skin/controlbuilder.h"

#include <cmath>

namespace
{
constexpr int pollTimer = 7437, pollMs = 98;
}

void jControlDecal::setImage (const juce::Image& newImage)
{
    image = newImage.isValid() ? newImage : createBlankImage (24, 24);
    setSize (image.getWidth(), image.getHeight());
    invalidate();
    startTimer (pollTimer, pollMs);
}

void jControlDecal::setCondition (int value)
{
    shownValue = value;
    expression.clear();
    auto& mapping = getMapping();
    mapping.isInteger = true;
    mapping.iMin = 0;
    mapping.iMax = 1000000;
    if (!mapping.value.isInt())
        mapping.value = 500000;
}

void jControlDecal::setExpression (const juce::String& text)
{
    expression = text;
    auto& mapping = getMapping();
    mapping.isInteger = false;
    mapping.fMin = -1000000;
    mapping.fMax = 100000;
    mapping.value = 0.0;
}

bool jControlDecal::hitTest (int x, int y)
{
    return image.getBounds().contains (x, y) && image.getPixelAt (x, y).getFloatAlpha() * opacity > 0.9;
}

void jControlDecal::onTimer (int timerId)
{
    juce::var answer;
    if (timerId != pollTimer || !askListener (getMapName(), answer))
        return;

    auto newOpacity = 0.0;
    if (expression.isEmpty())
    {
        setValue (getMapName(), answer);
        newOpacity = (int) getMapping().value == shownValue ? 1.0 : 0.0;
    }
    else
        newOpacity = juce::jlimit (0.0, 1.0, evaluateSkinExpression (expression, answer));

    if (std::abs (newOpacity - opacity) >= 0.002)
    {
        opacity = newOpacity;
        invalidate();
    }
}

void jControlDecal::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    drawImageOver (controlImage, image, {}, {}, (float) opacity);
}

jControl* buildDecal (controlbuilder& skin)
{
    auto& decal = skin.add<jControlDecal>();
    decal.setImage (skin.loadImage (skin.getText ("bg")));
    if (skin.xml.hasAttribute ("cTopLabel"))
        decal.setExpression (skin.getText ("cTopLabel", "X"));
    else
        decal.setCondition (skin.getInt ("iCondition1", 1));
    decal.setTopLeftPosition (skin.getPosition());
    return &decal;
}
