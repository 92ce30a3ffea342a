/*
 * Moves a value by way of the thumb's position, 0 to 1, which runs evenly along the travel even
 * where the value is logarithmic. A press sets the anchor, each drag adds the movement since the
 * last one, and moveThumb turns the sum back into a value and sends it.
 */
#include "gui/framework/controls/knobs/fader.h"

double Fader::getThumbPosition() const
{
    const auto& mapping = getMapping();
    if (mapping.isInteger)
        return getNormalisedIntValue (mapping.value);
    return applyInverseLogSkew (getNormalisedValue(), mapping.fLog);
}

void Fader::moveThumb (double position)
{
    const auto& mapping = getMapping();
    position = juce::jlimit (0.0, 1.0, position);
    setValue (getMapName(), mapping.isInteger ? juce::var (juce::roundToInt (denormaliseIntValue (position)))
                                              : juce::var (denormaliseValue (applyLogSkew (position, mapping.fLog))));
    invalidate();
    sendValue();
}

void Fader::onMouseDown (const juce::MouseEvent& event) { dragAnchor = event.getPosition(); }

void Fader::onMouseDrag (const juce::MouseEvent& event)
{
    const auto way = event.getPosition() - dragAnchor;
    dragAnchor = event.getPosition();
    const auto movement = (isAcross ? way.x : way.y) * (isShiftHeld ? 0.05 : 1.0);
    // With 200 pixels of travel, 10 pixels move the thumb by 0.05, with shift by 0.0025.
    if (travel > 0 && movement != 0)
        moveThumb (getThumbPosition() + movement / travel);
}

void Fader::onMouseDoubleClick (const juce::MouseEvent&)
{
    isLeftButtonDown = false;
    moveThumb (0.5);
}
