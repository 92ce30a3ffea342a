/*
 * Draws the menu bar, popup menus, tooltips and alert boxes for JUCE, which calls these methods
 * whenever such a part is measured or painted. Fonts and most distances are multiplied by
 * guiScale, while the sizes inside a menu row mostly follow from the height of the row. A tooltip
 * passes through layoutTooltipText twice, first to find its bounds and then to be drawn, so a
 * change of fonts or of the greatest width belongs there, where both see it. The alert title takes
 * its font from the message font and grows with it.
 */
#include "gui/framework/lookandfeel/lookandfeel.h"

void lookAndFeelCorvane::drawMenuBarBackground (juce::Graphics& g, int width, int height, bool, juce::MenuBarComponent&)
{
    drawPanelBackground (g, width, height, true);
}

juce::Font lookAndFeelCorvane::getPopupMenuFont() { return juce::Font (14.0f * guiScale); }

void lookAndFeelCorvane::drawPopupMenuBackground (juce::Graphics& g, int width, int height)
{
    // The order matters: the frame goes over the shadow, in white of one third opacity (0x55 of
    // 0xff), so that both shine through it.
    g.fillAll (findColour (juce::PopupMenu::backgroundColourId));
    drawBottomShadow (g, width, height);
    g.setColour (juce::Colour (0x55ffffff));
    g.drawRect (0, 0, width, height);
}

// Except for the icon, everything is measured from 0, so the area has to start at the origin of
// the graphics context.
void lookAndFeelCorvane::drawPopupMenuItem (juce::Graphics& g, const juce::Rectangle<int>& area, bool isSeparator,
                                            bool isActive, bool isHighlighted, bool isTicked, bool hasSubMenu,
                                            const juce::String& text, const juce::String& shortcut,
                                            const juce::Drawable* icon, const juce::Colour* textColour)
{
    const auto width = (float) area.getWidth(), height = (float) area.getHeight();
    // Halved as a whole number, so that the line of a separator fills one row of pixels: a height
    // of 25 gives 12, and the line runs from 12 to 13.
    const auto middle = (float) (area.getHeight() / 2);
    auto colour = findColour (juce::PopupMenu::textColourId);
    if (isSeparator)
    {
        g.setColour (colour.withMultipliedAlpha (0.5f));
        g.fillRect (
            juce::Rectangle<float>::leftTopRightBottom (5.5f * guiScale, middle, width - 5.5f * guiScale, middle + 1));
        return;
    }

    // The highlight comes before the item's own colour, which is thus ignored while the row is
    // highlighted. An inactive row can be highlighted too, and then has faint text on the
    // highlight.
    if (isHighlighted)
    {
        g.setColour (findColour (juce::PopupMenu::highlightedBackgroundColourId));
        g.fillRect (1, 1, area.getWidth() - 2, area.getHeight() - 2);
        colour = findColour (juce::PopupMenu::highlightedTextColourId);
    }
    else if (textColour != nullptr)
        colour = *textColour;
    const auto opacity = isActive ? 1.0f : 0.3f;
    g.setColour (colour.withMultipliedAlpha (opacity));

    auto font = getPopupMenuFont();
    // Low rows get smaller letters: at a scale of 1 the font is 14 high, but a row of 13 allows
    // only 10. Tick and shortcut take their size from this reduced font.
    font.setHeight (std::min (font.getHeight(), height / 1.3f));
    g.setFont (font);

    // A row of 24 gives a column of 30. The icon in it starts at 4 and is at most 5 * 22 / 4 - 6 =
    // 21 wide, so it ends at 25, before the text.
    const int left = 5 * area.getHeight() / 4; // the column of icons and ticks
    if (icon != nullptr)
        icon->drawWithin (
            g,
            juce::Rectangle (area.getX() + 4, area.getY() + 4,
                             std::max (0, std::min (area.getWidth() - 2, 5 * (area.getHeight() - 2) / 4) - 6),
                             std::max (0, area.getHeight() - 8))
                .toFloat(),
            juce::RectanglePlacement::centred | juce::RectanglePlacement::onlyReduceInSize, opacity);
    else if (isTicked)
    {
        // Without an icon the tick takes the column, scaled in proportion to the ascent of the
        // font and centred on the row. An item with an icon shows no tick.
        const auto tick = getTickShape (1.0f);
        const auto ascent = font.getAscent();
        g.fillPath (tick, tick.getTransformToScaleToFit (2 * guiScale, middle - ascent / 2, (float) left - 4 * guiScale,
                                                         ascent, true));
    }

    const int margin = (int) (4 * guiScale);
    g.drawFittedText (text, left, 0, area.getWidth() - margin - left, area.getHeight(),
                      juce::Justification::centredLeft, 1);

    // The shortcut shares the row with the text but is set against the right, two margins from the
    // edge, in letters of three quarters of the height.
    if (shortcut.isNotEmpty())
    {
        auto small = font;
        small.setHeight (font.getHeight() * 0.75f);
        small.setHorizontalScale (0.95f);
        g.setFont (small);
        g.drawText (shortcut, left, 0, area.getWidth() - left - 2 * margin, area.getHeight(),
                    juce::Justification::centredRight, true);
    }

    if (hasSubMenu)
    {
        // The arrow is sized by the full menu font, not by the reduced one. In a row of 24 it
        // starts 14.4 before the right edge. It still has the colour set for the text, so it is
        // faint in an inactive row.
        const auto arrow = 0.6f * getPopupMenuFont().getAscent(), x = width - 0.6f * height;
        juce::Path triangle;
        triangle.addTriangle (x, middle - arrow / 2, x, middle + arrow / 2, x + 0.6f * arrow, middle);
        g.fillPath (triangle);
    }
}

// Tips
juce::TextLayout lookAndFeelCorvane::layoutTooltipText (const juce::String& text, juce::Colour colour) const
{
    // "Cutoff^Opens the filter" becomes a bold title and a fainter paragraph below it. Without a
    // "^" the whole text is the title and the detail is empty; further ones stay in the detail.
    const auto title = text.upToFirstOccurrenceOf ("^", false, false),
               detail = text.fromFirstOccurrenceOf ("^", false, false);
    juce::AttributedString tip;
    tip.setJustification (juce::Justification::left);
    tip.setWordWrap (juce::AttributedString::byWord);
    tip.append (title, juce::Font (13 * guiScale, juce::Font::bold), colour);
    if (detail.isNotEmpty())
        tip.append ("\n\n" + detail, juce::Font (13 * guiScale), colour.withMultipliedAlpha (0.75f));

    juce::TextLayout layout;
    layout.createLayoutWithBalancedLineLengths (tip, 400 * guiScale);
    return layout;
}

juce::Rectangle<int> lookAndFeelCorvane::getTooltipBounds (const juce::String& text, juce::Point<int> position,
                                                           juce::Rectangle<int> parentArea)
{
    // Only the size counts here, so any colour will do. A layout of 100 by 20 gives a tip of 114
    // by 28 at a scale of 1; the margins belong to the offset of 7 and 3 at which drawTooltip
    // places the text.
    const auto layout = layoutTooltipText (text, juce::Colours::black);
    const int width = (int) (layout.getWidth() + 14 * guiScale), height = (int) (layout.getHeight() + 8 * guiScale);
    // The tip opens towards the middle of the parent. In a parent 1000 wide, a tip of 114 starts
    // at 800 - 114 - 12 = 674 for a pointer at 800, and at 224 for one at 200. What would still
    // stick out is pushed back inside.
    return juce::Rectangle (position.x > parentArea.getCentreX() ? position.x - width - 12 : position.x + 24,
                            position.y > parentArea.getCentreY() ? position.y - height - 6 : position.y + 6, width,
                            height)
        .constrainedWithin (parentArea);
}

void lookAndFeelCorvane::drawTooltip (juce::Graphics& g, const juce::String& text, int width, int height)
{
    const auto area = juce::Rectangle (width, height);
    g.setColour (findColour (juce::TooltipWindow::backgroundColourId).withAlpha (0.95f));
    g.fillRoundedRectangle (area.toFloat(), 5);
    g.setColour (findColour (juce::TooltipWindow::outlineColourId));
    g.drawRect (area);
    layoutTooltipText (text.replace ("<BETA>", "", true), findColour (juce::TooltipWindow::textColourId))
        .draw (g, area.toFloat().withPosition (7 * guiScale, 3 * guiScale));
}

// Alerts
juce::Font lookAndFeelCorvane::getAlertWindowMessageFont() { return juce::Font (16 * guiScale); }
juce::Font lookAndFeelCorvane::getAlertWindowTitleFont()
{
    const auto font = getAlertWindowMessageFont();
    return font.withHeight (font.getHeight() * 1.25f).boldened();
}
int lookAndFeelCorvane::getAlertWindowButtonHeight() { return (int) (40 * guiScale); }

void lookAndFeelCorvane::drawAlertBox (juce::Graphics& g, juce::AlertWindow& alert,
                                       const juce::Rectangle<int>& textArea, juce::TextLayout& layout)
{
    g.fillAll (alert.findColour (juce::AlertWindow::backgroundColourId));
    g.setColour (alert.findColour (juce::AlertWindow::outlineColourId));
    g.drawRect (alert.getLocalBounds());
    g.setColour (alert.findColour (juce::AlertWindow::textColourId));
    // Only the size of the text area is used; its position is replaced, so that the text sits in
    // the middle of the whole box.
    layout.draw (g, textArea
                        .withPosition ((alert.getWidth() - textArea.getWidth()) / 2,
                                       (alert.getHeight() - textArea.getHeight()) / 2)
                        .toFloat());
}
