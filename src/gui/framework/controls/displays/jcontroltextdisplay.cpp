/*
 * Shows one line of text behind a glass picture and slides it to its end when it is wider than its
 * room. A new value, style or size ends in valueChanged(), which measures the text and decides
 * whether the timer runs; onTimer() then moves scrollOffset and renderControl() draws with it.
 * Changes that affect the measuring must clear shownText first, or valueChanged() takes the text
 * for an old one and returns. Clicks are passed to the listener as a message.
 */
#include "gui/framework/controls/displays/jcontroltextdisplay.h"

#include "gui/framework/controls/displays/displaytext.h"
#include "gui/framework/lookandfeel/glasspanel.h"
#include "gui/framework/skin/controlbuilder.h"

#include <cmath>

namespace
{
constexpr int scrollTimer = 7444, scrollTickMs = 20, restMs = 1000, wayMs = 3000;
}

jControlTextDisplay::jControlTextDisplay() { getMapping().value = "Please wait..."; }

void jControlTextDisplay::setTextStyle (const textproperties_jcontrol& newStyle)
{
    style = newStyle;
    // The same text has another width in another font, so it has to count as new.
    shownText.clear();
    valueChanged();
    invalidate();
}

void jControlTextDisplay::setItemTexts (const juce::StringArray& texts)
{
    items = texts;
    auto& mapping = getMapping();
    mapping.isInteger = true;
    mapping.iMin = 0;
    // An empty list gives the range 0 to 0, not an end of -1.
    mapping.iMax = std::max (0, texts.size() - 1);
    mapping.value = 0;
    valueChanged();
}

void jControlTextDisplay::setBackgroundImage (const juce::Image& image)
{
    backgroundImage = image;
    resized();
}

void jControlTextDisplay::setGlassBrightness (double brightness)
{
    glassBrightness = brightness;
    resized();
}

void jControlTextDisplay::setClickMessage (const juce::String& message, bool needsDoubleClick)
{
    clickMessage = message;
    isClickedTwice = needsDoubleClick;
    setMouseCursor (message.isEmpty() ? juce::MouseCursor::NormalCursor : juce::MouseCursor::PointingHandCursor);
}

void jControlTextDisplay::resized()
{
    jControl::resized();
    // Without a size there is nothing to scale, and the glass stays invalid; renderControl() then
    // leaves it out.
    glass = {};
    if (getWidth() > 0 && getHeight() > 0)
    {
        if (backgroundImage.isValid())
            glass = backgroundImage.rescaled (getWidth(), getHeight());
        else
            renderGlassPanelImage (this, glass, getWidth(), getHeight(), { .alphaScale = (float) glassBrightness });
    }
    shownText.clear();
    valueChanged();
}

juce::String jControlTextDisplay::getWholeText() const
{
    const auto& value = getMapping().value;
    // A whole number is an index where there are names for it. Without names its digits are shown,
    // and an empty value gives way to textWhenEmpty.
    if (!value.isInt() || items.isEmpty())
        return value.toString().isNotEmpty() ? value.toString() : textWhenEmpty;
    const int index = value;
    return juce::isPositiveAndBelow (index, items.size()) ? items[index] : "...";
}

void jControlTextDisplay::valueChanged()
{
    const auto text = formatDisplayText (getWholeText());
    if (text == shownText)
        return;

    const auto previous = shownText;
    // The margin is taken off at both sides: at a scale of 1 a width of 200 leaves 188 for the
    // text.
    const int margin = (int) (6 * style.guiScale);
    shownText = text;
    textWidth = style.getFont().getStringWidth (text);
    roomForText = getWidth() - 2 * margin;
    invalidate();

    if (textWidth <= roomForText || roomForText <= 0)
    {
        stopTimer (scrollTimer);
        scrollOffset = 0;
        return;
    }
    // A clock that ticks at the end of a long text doesn't send it back to its beginning.
    int same = 0;
    // Counts the letters that both texts begin with.
    while (same < std::min (text.length(), previous.length()) && text[same] == previous[same])
        ++same;
    const bool isPart = same == std::min (text.length(), previous.length());
    // How far into the old text the first change is, as a part of its length. From "Song 0:01" to
    // "Song 0:02" it is 8 / 9, about 0.89; with 188 of 300 pixels visible, the limit below is 0.63
    // and the scroll goes on. A text that merely grew or shrank at its end counts as 1, which is
    // beyond the limit for every text that is too long.
    const auto changedAt = isPart || previous.isEmpty() ? 1.0 : (double) same / previous.length();
    if (previous.isEmpty() || changedAt <= (double) roomForText / textWidth)
        scrollStart = juce::Time::currentTimeMillis();
    // Needed even where scrollStart is kept: the width may be another one, and a scroll that was
    // over needs one more tick to find its new end.
    startTimer (scrollTimer, scrollTickMs);
}

void jControlTextDisplay::onTimer (int timerId)
{
    if (timerId != scrollTimer)
        return;
    // Stays at 0 for the first second and then rises to 1 in three: after 2500 ms it is 0.5.
    const auto way = juce::jlimit (0.0, 1.0, (double) (juce::Time::currentTimeMillis() - scrollStart - restMs) / wayMs);
    // The offset is still worked out after the stop, so the last tick puts the text exactly at its
    // end.
    if (way >= 1.0)
        stopTimer (scrollTimer);
    // Half a cosine wave, for a soft start and a soft stop. With 300 pixels of text in a room of
    // 188 it gives 0, then -56 halfway and -112 at the end.
    const auto offset = (std::cos (juce::MathConstants<double>::pi * way) * 0.5 - 0.5) * (textWidth - roomForText);
    if (offset != scrollOffset)
    {
        scrollOffset = offset;
        invalidate();
    }
}

void jControlTextDisplay::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    juce::Graphics g (controlImage);
    if (!backgroundImage.isValid())
        g.fillAll (juce::Colour (0xaa000000));
    if (glass.isValid())
        g.drawImageAt (glass, 0, 0);

    // Gets back the margin that valueChanged() took off, so both must go by the same width.
    const int margin = (getWidth() - roomForText) / 2;
    const bool isScrolling = textWidth > roomForText;
    const auto window = getLocalBounds().reduced (margin, 0);
    g.reduceClipRegion (window);
    g.setFont (style.getFont());
    g.setColour (style.colour);
    // A moving text is set from the left in a box wider than itself, which the offset shifts; the
    // clip region keeps it off the margins.
    g.drawText (shownText,
                isScrolling
                    ? window.toFloat().withWidth ((float) textWidth + 42.0f).translated ((float) scrollOffset, 0)
                    : window.toFloat(),
                isTextCentred && !isScrolling ? juce::Justification::centred : juce::Justification::centredLeft, false);
}

// The mouse
void jControlTextDisplay::onMouseMove (const juce::MouseEvent&)
{
    auto tip = formatDisplayTip (getWholeText());
    if (clickMessage.isNotEmpty())
        tip << (isClickedTwice ? "^Double click for more" : "^Click for more");
    setPlainTip (tip);
}

void jControlTextDisplay::onMouseDown (const juce::MouseEvent&)
{
    // A double click also brings a mouse down, so each handler looks at the flag and the message
    // is sent from just one of them.
    if (!isClickedTwice)
        sayClicked();
}

void jControlTextDisplay::onMouseDoubleClick (const juce::MouseEvent&)
{
    if (isClickedTwice)
        sayClicked();
}

void jControlTextDisplay::sayClicked()
{
    if (clickMessage.isEmpty() || getListener() == nullptr)
        return;
    // The listener may delete this control while it handles the message; the pointer turns null
    // then, and no member may be touched.
    const SafePointer stillHere (this);
    getListener()->say ("jControl", clickMessage);
    if (stillHere != nullptr)
        refreshFromListener();
}

jControl* buildTextDisplay (ControlBuilder& skin)
{
    auto& display = skin.add<jControlTextDisplay>();
    textproperties_jcontrol style;
    style.height = skin.getNumber ("fLabelSize", 12.0);
    style.horizontalScale = skin.getNumber ("fAmount", 1.0);
    style.colour = skin.getColour ("colLabel", "ff000000");
    style.typeface = skin.loadTypeface (skin.getFlag ("bUseInfo1", true));
    style.guiScale = getGuiScaling (&display);
    display.setTextStyle (style);
    display.setGlassBrightness (skin.getNumber ("fAmount2", 1.0));
    display.setBackgroundImage (skin.loadImage (skin.getText ("bg"), skin.getBackgroundScale()));
    display.setTextWhenEmpty (skin.getText ("cTextWhenEmpty"));
    display.setClickMessage (skin.getText ("MapName2nd"), skin.getFlag ("bToggle", true));
    // A change of size calls resized(), which makes the glass from the picture and brightness set
    // above.
    display.setBounds (skin.getBounds());
    // Names replace the first text by index 0, so without any the display keeps what it had.
    if (const auto texts = skin.getLines ("textDisplay"); !texts.isEmpty())
        display.setItemTexts (texts);
    return &display;
}
