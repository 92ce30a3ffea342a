/*
 * Paints the marks of a drag on a bank: the carried row, a circle at the mouse and the place of
 * the drop. getArea() has to cover whatever paint() draws, so a change to one needs a look at the
 * other.
 */
#include "gui/editor/browser/presetdrag.h"

juce::Rectangle<int> DragPicture::getArea() const
{
    // withTop() keeps the bottom edge, so a target from 100 to 110 grows to 90 to 110.
    auto area = carried.getUnion (target.withTop (target.getY() - target.getHeight())); // it glows upwards, too
    // The circle is 9 wide with a line of 1, so 12 leaves a small margin around it.
    if (mouse)
        area = area.getUnion (juce::Rectangle (12, 12).withCentre (*mouse));
    return area;
}

void DragPicture::paint (juce::Graphics& g, const PresetDrag& drag, const juce::Component& bank) const
{
    if (!carried.isEmpty())
    {
        g.setColour (juce::Colours::white.withAlpha (0.07f));
        g.fillRect (carried);
        g.setColour (juce::Colours::white);
        g.drawRect (carried, drag.isMoving ? 2 : 1);
    }
    if (mouse)
    {
        g.setColour (juce::Colours::red);
        g.drawEllipse (juce::Rectangle (9.0f, 9.0f).withCentre (mouse->toFloat()), 1.0f);
    }
    if (target.isEmpty())
        return;

    const auto white = juce::Colours::white.withAlpha (0.66f);
    const auto colour =
        drag.isCopy ? juce::Colours::white.interpolatedWith (bank.findColour (juce::ComboBox::textColourId), 0.25f)
                          .withAlpha (0.85f)
                          .brighter (1.5f)
                    : white;
    const auto fill = [&g] (juce::Rectangle<int> area, juce::Colour top, juce::Colour bottom)
    {
        g.setGradientFill (juce::ColourGradient::vertical (top, (float) area.getY(), bottom, (float) area.getBottom()));
        g.fillRect (area);
    };
    if (isHeader)
        return fill (target, colour.withMultipliedAlpha (0.5f), colour.withMultipliedAlpha (0.75f));

    // Two fades, each strongest at its bottom: for a target from 100 to 110 they fill 90 to 100
    // and 100 to 110, with the line at 100 between them.
    const auto clear = colour.withAlpha (0.0f), half = colour.withMultipliedAlpha (0.5f);
    fill (target, clear, half);
    fill (target.translated (0, -target.getHeight()), clear, half);
    g.setColour (white);
    g.drawHorizontalLine (target.getY(), (float) target.getX(), (float) target.getRight());
}
