/*
 * Draws a round badge with a number, and turns a click into a switch between on and off. The state
 * comes from the listener: a timer polls it, valueChanged() copies the two mapped values into
 * members, and renderControl() draws from those copies. A click goes the other way: it flips the
 * mapped value and sends it.
 */
#include "gui/framework/controls/displays/jcontrolnumbernotification.h"

#include "gui/framework/skin/controlbuilder.h"

namespace
{
constexpr int pollTimer = 6000, pollMs = 333;
}

jControlNumberNotification::jControlNumberNotification()
{
    // The order counts: valueChanged() and onMouseDown() take the switch from the first mapping,
    // and the number is read by index 1.
    mappings = { { .name = "enabledisable", .value = 0, .isInteger = true, .iMin = 0, .iMax = 1 },
                 { .name = "number", .value = 0, .isInteger = true, .iMin = 0, .iMax = 1000 } };
    startTimer (pollTimer, pollMs);
}

void jControlNumberNotification::setColour (juce::Colour newColour)
{
    colour = newColour;
    invalidate();
}

void jControlNumberNotification::onTimer (int timerId)
{
    if (timerId == pollTimer)
        refreshFromListener();
}

void jControlNumberNotification::valueChanged()
{
    const bool areEnabled = (int) getMapping().value == 1;
    const int number = getMapping (1).value;
    // The count starts at -1, so a first number of 0 or more gets past this and builds the tip.
    if (number == count && areEnabled == areModulesEnabled)
        return;

    count = number;
    areModulesEnabled = areEnabled;
    // The halves are joined to both spellings: when enabled, "D" + "isable" begins the tip and "d"
    // + "isable" stands inside it.
    const juce::String act = areEnabled ? "isable" : "nable", first = areEnabled ? "D" : "E",
                       inside = areEnabled ? "d" : "e";
    setTipFormat (first + act + " modules^Click here to " + inside + act +
                  " all modules in this view. There are currently " + juce::String (count) + " module(s) here.");
    invalidate();
}

void jControlNumberNotification::hover (bool isOver)
{
    if (isUnderMouse != isOver)
    {
        isUnderMouse = isOver;
        invalidate();
    }
}

void jControlNumberNotification::onMouseMove (const juce::MouseEvent&) { hover (true); }
void jControlNumberNotification::onMouseExit (const juce::MouseEvent&) { hover (false); }

void jControlNumberNotification::onMouseDown (const juce::MouseEvent&)
{
    invalidate();
    auto& value = getMapping().value;
    value = 1 - (int) value;
    sendValue();
}

void jControlNumberNotification::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    // The image is already cleared here, so a view without modules shows nothing, and hitTest()
    // lets the mouse through.
    if (count <= 0)
        return;

    auto fill = colour, text = juce::Colours::white, rim = colour.interpolatedWith (text, 0.5f);
    if (!areModulesEnabled)
    {
        text = text.withMultipliedAlpha (0.5f);
        // Under the mouse a switched-off badge gets its full colour back, while its number stays
        // half transparent.
        if (!isUnderMouse)
        {
            fill = fill.withMultipliedAlpha (0.33f);
            rim = rim.withMultipliedAlpha (0.75f);
        }
    }

    juce::Graphics g (controlImage);
    const auto area = getLocalBounds().toFloat();
    const auto fade = [&area] (juce::Colour c, float end)
    { return juce::ColourGradient (c, area.getTopRight(), c.withMultipliedAlpha (end), area.getBottomLeft(), false); };
    g.setGradientFill (fade (fill, 0.5f));
    g.fillEllipse (area);
    if (isUnderMouse || !areModulesEnabled)
    {
        g.setGradientFill (fade (rim, 0.66f));
        g.drawEllipse (area.reduced (0.5f), 1.0f);
    }
    // The letters are 4 pixels lower than the badge: 9 at a height of 13. At 12 or less the number
    // is left out.
    if (getHeight() > 12)
    {
        g.setColour (text);
        g.setFont (juce::Font (area.getHeight() - 4, juce::Font::bold));
        g.drawText (juce::String (count), getLocalBounds(), juce::Justification::centred, false);
    }
}

jControl* buildNumberNotification (ControlBuilder& skin)
{
    auto& badge = skin.add<jControlNumberNotification>();
    badge.setColour (skin.getColour ("colLabel", "ffff0000"));
    badge.setMapName (skin.getText ("cMapNameNotifications", "not named"), 1);
    badge.setBounds (skin.getBounds());
    return &badge;
}
