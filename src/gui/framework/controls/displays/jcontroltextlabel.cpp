/*
 * Draws a text into an image that is as large as the text, unless a fixed width or height is
 * given. Changes of text, font or fixed size go through textPropertiesChanged(), which sets the
 * new size before it asks for a redraw. A value from the listener replaces the text of the style,
 * so the skin's own text is lost with the first one.
 */
#include "gui/framework/controls/displays/jcontroltextlabel.h"

#include "gui/framework/skin/controlbuilder.h"
#include "storage/images.h"

#include <cmath>

void jControlTextLabel::setText (const textproperties_jcontrol& newStyle)
{
    style = newStyle;
    // The interval is looked at here and not again, so it has to be set before the style.
    if (getRefreshInterval() > 0)
        setTipFormat ("%s");
    textPropertiesChanged();
}

void jControlTextLabel::setFixedSize (int width, int height)
{
    fixedWidth = width;
    fixedHeight = height;
    textPropertiesChanged();
}

void jControlTextLabel::setTextColour (juce::Colour newColour)
{
    style.colour = newColour;
    invalidate();
}

int jControlTextLabel::getTextWidth() const
{
    // Rounded up, since 40.2 pixels of letters would be cut in a label of 40.
    return (int) std::ceil (style.getFont().getStringWidthFloat (style.text));
}

void jControlTextLabel::textPropertiesChanged()
{
    setSize (fixedWidth > 0 ? fixedWidth : getTextWidth(),
             fixedHeight > 0 ? fixedHeight : (int) std::ceil (style.getFont().getHeight()));
    invalidate();
}

void jControlTextLabel::valueChanged()
{
    const auto& value = getMapping().value;
    // As long as no value has come, the text from the skin stays.
    if (value.isVoid())
        return;
    auto text = value.toString();
    // The doubled sign is hidden behind a control character while the tip is cut off: "A^^B^tip"
    // becomes "A^B".
    if (getRefreshInterval() > 0) // a tip may follow after "^", while "^^" is one to be shown
        text = text.replace ("^^", "\1").upToFirstOccurrenceOf ("^", false, false).replace ("\1", "^");
    if (text != style.text)
    {
        style.text = text;
        textPropertiesChanged();
    }
}

void jControlTextLabel::renderControl()
{
    // Oversampling draws at double size and shrinks the result: a label of 80 by 16 is drawn at
    // 160 by 32, with the font height doubled to match.
    const int finer = properties.bOversample ? 2 : 1;
    auto picture = createBlankImage (getWidth() * finer, getHeight() * finer);
    {
        juce::Graphics g (picture);
        const auto letters = style.getFont();
        g.setFont (letters.withHeight (letters.getHeight() * (float) finer));
        g.setColour (style.colour);
        auto text = style.text;
        auto area = picture.getBounds();
        if (const juce::String mark (" *"); text.endsWith (mark) && getTextWidth() > getWidth())
        {
            // What hasn't been saved shows its star, however long the name is.
            g.drawText (mark, area.removeFromRight (g.getCurrentFont().getStringWidth (mark) + 1),
                        juce::Justification::topLeft, false);
            // The star has its place at the right already. The rest gets the narrower area and
            // ends in an ellipsis where it doesn't fit.
            text = text.dropLastCharacters (mark.length());
        }
        g.drawText (text, area, isTextCentred ? juce::Justification::centredTop : juce::Justification::topLeft, true);
    }
    controlImage = finer > 1 ? scaleImage (picture, 1.0 / finer) : picture;
}

jControl* buildTextLabel (ControlBuilder& skin)
{
    skin.applyLabelColourOverride();
    auto& label = skin.add<jControlTextLabel>();
    textproperties_jcontrol style;
    style.text = skin.getText ("cTopLabel");
    style.height = skin.getNumber ("fLabelSize", 0.0);
    style.horizontalScale = skin.getNumber ("fAmount", 1.0);
    style.colour = skin.getColour ("colLabel", "ff000000");
    style.typeface = skin.loadTypeface (skin.getFlag ("bUseInfo1", false));
    style.guiScale = skin.archive != nullptr ? skin.archive->getScale() : 1.0;
    // A side of 0 follows the text. It is measured here with the default style and again by
    // setText() with the real one.
    label.setFixedSize (skin.getInt ("cx", 0), skin.getInt ("cy", 0));
    label.setText (style);
    label.setTopLeftPosition (skin.getPosition());
    return &label;
}
