/*
 * Draws scroll bars, group frames, combo boxes, sliders and rows of files, and lays out the file
 * browser. JUCE calls the methods back, and they keep no state between calls. Frames, combo boxes
 * and sliders multiply their measures by getGuiScaling() of the component. Label fonts grow by
 * that scale in getLabelFont(), so getComboBoxFont() divides by it beforehand. Sliders that aren't
 * bars pass through a JUCE base class, which calls drawLinearSliderThumb(), and the round thumbs
 * end in drawThumbSphere().
 */
#include "gui/framework/control/guiscale.h"
#include "gui/framework/lookandfeel/lookandfeel.h"

namespace
{
/** The number beside a slider: it never takes the wheel, and fades with its slider. */
class SliderLabelCompCorvane : public juce::Label
{
public:
    // The method of the base class would pass the wheel on to the parent; the empty one ends it
    // here.
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override {}
    // JUCE calls this for children too when a parent is enabled or disabled, and isEnabled() asks
    // the parents, so the label follows its slider without being told.
    void enablementChanged() override { setAlpha (isEnabled() ? 1.0f : 0.33f); }
};

// In these two styles the text box lies on the bar itself, which is why createSliderTextBox()
// treats them differently.
bool isBar (const juce::Slider& slider)
{
    return slider.getSliderStyle() == juce::Slider::LinearBar ||
           slider.getSliderStyle() == juce::Slider::LinearBarVertical;
}

juce::String withoutSoundExtension (juce::String name)
{
    // Each ending is tried once, in this order, on what the one before has left: "a.ogg.wav"
    // becomes "a", but "a.wav.ogg" becomes "a.wav".
    for (const auto* extension : { ".opus", ".wav", ".ogg" })
        if (name.endsWithIgnoreCase (extension))
            name = name.dropLastCharacters ((int) juce::String (extension).length());
    return name;
}
} // namespace

void lookAndFeelCorvane::drawScrollbar (juce::Graphics& g, juce::ScrollBar& bar, int x, int y, int width, int height,
                                        bool isVertical, int thumbStart, int thumbSize, bool isMouseOver,
                                        bool isMouseDown)
{
    const bool isUsed = isMouseOver || isMouseDown;
    g.setColour (panelColour.withMultipliedBrightness (isUsed ? 1.35f : 1.5f));
    g.fillRect (x, y, width, height);

    // The thumb leaves 2 pixels of the track free on each side, so a bar 12 wide has a thumb of 8.
    // One that is no longer than 4 ends up empty and isn't drawn.
    const auto thumb = isVertical ? juce::Rectangle (x + 2, thumbStart + 2, bar.getWidth() - 4, thumbSize - 4)
                                  : juce::Rectangle (thumbStart + 2, y + 2, thumbSize - 4, bar.getHeight() - 4);
    if (thumb.isEmpty())
        return;
    g.setColour (findColour (juce::TextButton::buttonColourId)
                     .contrasting (1.0f)
                     .interpolatedWith (thumbColour, isUsed ? 0.08f : 0.05f)
                     .withMultipliedAlpha (isUsed ? 0.95f : 0.75f));
    // Half the thickness as the radius rounds the ends fully.
    g.fillRoundedRectangle (thumb.toFloat(), (float) (isVertical ? thumb.getWidth() : thumb.getHeight()) / 2);
}

void lookAndFeelCorvane::drawGroupComponentOutline (juce::Graphics& g, int width, int height, const juce::String& text,
                                                    const juce::Justification& justification,
                                                    juce::GroupComponent& group)
{
    const auto scale = (float) getGuiScaling (&group);
    const float textHeight = 15 * scale, indent = 3 * scale, textGap = 4 * scale;
    const juce::Font font (textHeight);
    // The upper edge runs through the title's line, at the ascent less the indent. The limits keep
    // the right and lower edges from passing the left and upper ones when the group is smaller
    // than its margins.
    const auto frame = juce::Rectangle<float>::leftTopRightBottom (
        indent, font.getAscent() - indent, std::max (indent, (float) width - indent),
        std::max (font.getAscent() - indent, (float) height - indent));
    // No corner takes more than half a side: a frame that is only 6 high gets 3 instead of 5 at
    // scale 1.
    const auto corner = std::min ({ 5 * scale, frame.getWidth() / 2, frame.getHeight() / 2 });
    const auto roomForText = frame.getWidth() - 2 * corner;
    // The width includes a gap on both sides of the text and leaves another before each corner. At
    // scale 1 a group 106 wide has a frame of 100 and room for 90, so a text of 40 takes 48, and a
    // long one is held at 82.
    const auto textWidth = text.isEmpty() ? 0.0f
                                          : std::clamp ((float) font.getStringWidth (text) + 2 * textGap, 0.0f,
                                                        std::max (0.0f, roomForText - 2 * textGap));
    // Counted from the frame until the indent is added at the end. With the 48 from above the
    // title starts at 9 on the left, 26 in the centre or 43 on the right, which the indent makes
    // 12, 29 or 46.
    auto textLeft = corner + textGap;
    if (justification.testFlags (juce::Justification::horizontallyCentred))
        textLeft = corner + (roomForText - textWidth) / 2;
    else if (justification.testFlags (juce::Justification::right))
        textLeft = frame.getWidth() - corner - textWidth - textGap;
    textLeft += indent;

    const auto opacity = group.isEnabled() ? 1.0f : 0.5f;
    {
        // The saved state limits the exclusion to the frame. If it lasted, the title drawn below
        // would be cut out as well.
        const juce::Graphics::ScopedSaveState state (g);
        if (textWidth > 0) // the text interrupts the frame
            g.excludeClipRegion (juce::Rectangle<float> (textLeft, 0, textWidth, textHeight).toNearestInt());
        g.setColour (group.findColour (juce::GroupComponent::outlineColourId).withMultipliedAlpha (opacity));
        g.drawRoundedRectangle (frame, corner, scale);
    }
    g.setColour (group.findColour (juce::GroupComponent::textColourId).withMultipliedAlpha (opacity));
    g.setFont (font);
    // A title longer than its place is shortened with an ellipsis.
    g.drawText (text, juce::roundToInt (textLeft), 0, juce::roundToInt (textWidth), (int) textHeight,
                juce::Justification::centred, true);
}

void lookAndFeelCorvane::drawComboBox (juce::Graphics& g, int width, int height, bool, int, int, int, int,
                                       juce::ComboBox& box)
{
    const auto scale = (float) getGuiScaling (&box);
    const auto area = juce::Rectangle (width, height).toFloat();
    g.setColour (box.findColour (juce::ComboBox::backgroundColourId));
    g.fillRoundedRectangle (area, 3 * scale);
    g.setColour (box.findColour (juce::ComboBox::outlineColourId));
    // Moving the path in by half the line's thickness keeps the outline within the box.
    g.drawRoundedRectangle (area.reduced (scale / 2), 3 * scale, scale);

    // The arrow reaches from 18 to 10 units before the right edge, within the 24 that
    // positionComboBoxText() keeps free of text. Change both together.
    const auto centre = juce::Point (area.getRight() - 14 * scale, area.getCentreY());
    juce::Path arrow;
    arrow.startNewSubPath (centre.translated (-4 * scale, -2 * scale));
    arrow.lineTo (centre.translated (0, 2 * scale));
    arrow.lineTo (centre.translated (4 * scale, -2 * scale));
    g.setColour (box.findColour (juce::ComboBox::arrowColourId).withMultipliedAlpha (box.isEnabled() ? 0.9f : 0.2f));
    g.strokePath (arrow, { 1.5f * scale, juce::PathStrokeType::curved, juce::PathStrokeType::rounded });
}

void lookAndFeelCorvane::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    const auto scale = getGuiScaling (&box);
    label.setBounds (box.getLocalBounds().withTrimmedLeft ((int) (3 * scale)).withTrimmedRight ((int) (24 * scale)));
    label.setFont (getComboBoxFont (box));
}

// Ends up at half the height of the box: 36 at scale 1.5 gives 12 here, and getLabelFont() turns
// that into 18.
juce::Font lookAndFeelCorvane::getComboBoxFont (juce::ComboBox& box)
{
    // The label of the box enlarges its font by the GUI scale.
    return juce::Font ((float) (box.getHeight() / getGuiScaling (&box) / 2));
}

juce::PopupMenu::Options lookAndFeelCorvane::getOptionsForComboBoxPopupMenu (juce::ComboBox& box, juce::Label& label)
{
    // The base class measures in the box's own coordinates, which know nothing of transforms above
    // it. Where the box appears at twice its size, a minimum width of 100 becomes 200, and the
    // rows grow alike.
    const auto options = LookAndFeel_V4::getOptionsForComboBoxPopupMenu (box, label);
    const auto enlargement = juce::Component::getApproximateScaleFactorForComponent (&box);
    return options.withMinimumWidth ((int) ((float) options.getMinimumWidth() * enlargement))
        .withStandardItemHeight ((int) ((float) options.getStandardItemHeight() * enlargement));
}

juce::Font lookAndFeelCorvane::getLabelFont (juce::Label& label)
{
    const auto font = label.getFont();
    // Only the returned copy is enlarged. The label keeps its font, so repeated calls don't add
    // up.
    return font.withHeight (font.getHeight() * (float) getGuiScaling (&label));
}

// Sliders
juce::Label* lookAndFeelCorvane::createSliderTextBox (juce::Slider& slider)
{
    // Holds the label until release() hands it to the slider, which owns it from then on.
    auto label = std::make_unique<SliderLabelCompCorvane>();
    // The label has no parent yet, so it gets the scale of the slider directly.
    if (const auto scale = getGuiScaling (&slider); scale != 1.0)
        setGuiScaling (*label, scale);
    label->setJustificationType (juce::Justification::centred);

    const auto text = slider.findColour (juce::Slider::textBoxTextColourId),
               background = slider.findColour (juce::Slider::textBoxBackgroundColourId),
               outline = slider.findColour (juce::Slider::textBoxOutlineColourId);
    label->setColour (juce::Label::textColourId, text);
    // On a bar the label is transparent, or it would hide the bar below it.
    label->setColour (juce::Label::backgroundColourId, isBar (slider) ? juce::Colours::transparentBlack : background);
    label->setColour (juce::Label::outlineColourId, outline);
    label->setColour (juce::TextEditor::textColourId, text);
    // These colours are for the editor that opens when the value is typed in. On a bar it lets
    // some of the bar through, with 179 of 255 or about 70 percent; elsewhere it is opaque,
    // whatever alpha the background had.
    label->setColour (juce::TextEditor::backgroundColourId,
                      background.withAlpha ((juce::uint8) (isBar (slider) ? 179 : 255)));
    label->setColour (juce::TextEditor::outlineColourId, outline);
    return label.release();
}

int lookAndFeelCorvane::getSliderThumbRadius (juce::Slider& slider)
{
    // A slider 100 by 20 gets 7 + 2 = 9, or 13 at scale 1.5, as the cast cuts 13.5. One that is 8
    // high gets 4 + 2 = 6. JUCE asks for this radius too, so the thumb is drawn as large as the
    // slider expects it.
    return (int) ((std::min ({ 7, slider.getHeight() / 2, slider.getWidth() / 2 }) + 2) * getGuiScaling (&slider));
}

void lookAndFeelCorvane::drawLinearSlider (juce::Graphics& g, int x, int y, int width, int height, float position,
                                           float low, float high, juce::Slider::SliderStyle style, juce::Slider& slider)
{
    if (slider.isBar())
        LookAndFeel_V4::drawLinearSlider (g, x, y, width, height, position, low, high, style, slider);
    else // the only one that draws thumbs by drawLinearSliderThumb()
        LookAndFeel_V3::drawLinearSlider (g, x, y, width, height, position, low, high, style, slider);
}

void lookAndFeelCorvane::drawLinearSliderThumb (juce::Graphics& g, int x, int y, int width, int height, float position,
                                                float low, float high, juce::Slider::SliderStyle style,
                                                juce::Slider& slider)
{
    using Slider = juce::Slider;
    const auto radius = (float) getSliderThumbRadius (slider);
    const auto colour = thumbColour.withMultipliedAlpha (slider.isEnabled() ? 1.0f : 0.33f);
    // A disabled slider is drawn both fainter and with thinner lines.
    const auto thickness = (float) getGuiScaling (&slider) * (slider.isEnabled() ? 0.8f : 0.3f);
    const auto left = (float) x, top = (float) y, w = (float) width, h = (float) height;
    const bool isAcross = slider.isHorizontal();

    // Styles with three values pass here and through the pointers below; those with two have
    // pointers only.
    if (style == Slider::LinearHorizontal || style == Slider::LinearVertical || style == Slider::ThreeValueHorizontal ||
        style == Slider::ThreeValueVertical)
    {
        const bool isLinear = style == Slider::LinearHorizontal || style == Slider::LinearVertical;
        const auto centre = isAcross ? juce::Point (position, top + h / 2) : juce::Point (left + w / 2, position);
        // The sphere wants its upper left corner, hence the step back by the radius. Only sliders
        // with a single value get a stronger rim under the mouse: 0.8 becomes 1.2 at scale 1.
        drawThumbSphere (g, centre - juce::Point (radius, radius), 2 * radius, colour,
                         thickness + (isLinear && slider.isMouseOverOrDragging() ? 0.4f : 0.0f));
    }

    // The direction counts quarter turns clockwise from pointing up: 1 points right, 2 down, 3
    // left and 4 up again.
    const auto drawPointer = [&] (float px, float py, int direction)
    { LookAndFeel_V2::drawGlassPointer (g, px, py, 2 * radius, colour, thickness, direction); };
    if (style == Slider::TwoValueHorizontal || style == Slider::ThreeValueHorizontal)
    {
        // The low pointer stands above the middle and the high one below it, so they don't cover
        // each other when the values meet. With a height of 40 and a radius of 9 they fill 2 to 20
        // and 20 to 38. In a lower slider the limits push them back inside, at the price of an
        // overlap.
        drawPointer (low - std::min (0.4f * h, radius), std::max (0.0f, top + h / 2 - 2 * radius), 2);
        drawPointer (high - radius, std::min (top + h - 2 * radius, top + h / 2), 4);
    }
    else if (style == Slider::TwoValueVertical || style == Slider::ThreeValueVertical)
    {
        // The same turned by 90 degrees: low on the left, high on the right.
        drawPointer (std::max (0.0f, left + w / 2 - 2 * radius), low - radius, 1);
        drawPointer (std::min (left + w - 2 * radius, left + w / 2), high - std::min (0.4f * w, radius), 3);
    }
}

void lookAndFeelCorvane::drawThumbSphere (juce::Graphics& g, juce::Point<float> corner, float diameter,
                                          juce::Colour colour, float thickness) const
{
    if (diameter <= thickness)
        return;
    const auto ball = juce::Rectangle (diameter, diameter).withPosition (corner);
    // The ball gets its tint from thumbColour. Of the colour passed in, only the alpha counts, and
    // only for the rim.
    const auto tint = thumbColour.withMultipliedAlpha (0.25f);
    g.setGradientFill ({ juce::Colours::white.interpolatedWith (tint, 0.5f), 0, ball.getY(),
                         juce::Colours::black.interpolatedWith (tint, 0.5f), 0, ball.getBottom(), false });
    g.fillEllipse (ball);
    // A thickness of 0.8 gives an opacity of 0.4 + 0.25 = 0.65; from 1.5 on it stays at 1.
    g.setColour (juce::Colours::white.withAlpha (std::min (1.0f, thickness / 2 + 0.25f) * colour.getFloatAlpha()));
    g.drawEllipse (ball, thickness / 2 + 1);
}

// Files
void lookAndFeelCorvane::drawFileBrowserRow (juce::Graphics& g, int width, int height, const juce::File&,
                                             const juce::String& name, juce::Image* icon, const juce::String& size,
                                             const juce::String&, bool isFolder, bool isSelected, int,
                                             juce::DirectoryContentsDisplayComponent& list)
{
    using List = juce::DirectoryContentsDisplayComponent;
    // The list is an interface that needn't belong to a component. If it doesn't, the colours of
    // the look and feel stand in.
    auto* component = dynamic_cast<juce::Component*> (&list);
    const auto getColour = [&] (int id) { return component != nullptr ? component->findColour (id) : findColour (id); };

    if (isSelected)
        g.fillAll (getColour (List::highlightColourId));

    constexpr int iconWidth = 32;
    const auto iconArea = juce::Rectangle (2, 2, iconWidth - 4, height - 4).toFloat();
    const auto placement = juce::RectanglePlacement::centred | juce::RectanglePlacement::onlyReduceInSize;
    // Images are drawn with the opacity of the current colour, so an opaque one has to be set
    // first.
    g.setColour (juce::Colours::black);
    // The file's own icon comes first; without a valid one the folder or document picture takes
    // its place. Small icons aren't enlarged.
    if (icon != nullptr && icon->isValid())
        g.drawImage (*icon, iconArea, placement);
    else if (const auto* drawable = isFolder ? getDefaultFolderImage() : getDefaultDocumentFileImage())
        drawable->drawWithin (g, iconArea, placement, 1.0f);

    const auto colour = isSelected ? selectedTextColour : getColour (List::textColourId);
    // The size appears only in rows wider than 450 and not for folders. At 500 the name ends at
    // 425 and the size fills 425 to 492; otherwise the name may use the whole row.
    const bool hasSize = width > 450 && !isFolder;
    const int nameEnd = hasSize ? juce::roundToInt (0.85f * (float) width) : width;
    g.setColour (colour);
    g.setFont ((float) height * 0.7f);
    g.drawFittedText (withoutSoundExtension (name), iconWidth, 0, nameEnd - iconWidth, height,
                      juce::Justification::centredLeft, 1);
    if (hasSize)
    {
        g.setColour (colour.withMultipliedAlpha (0.66f));
        g.setFont ((float) height * 0.5f);
        g.drawFittedText (size, nameEnd, 0, width - nameEnd - 8, height, juce::Justification::centredRight, 1);
    }
}

void lookAndFeelCorvane::layoutFileBrowserComponent (juce::FileBrowserComponent& browser,
                                                     juce::DirectoryContentsDisplayComponent* list,
                                                     juce::FilePreviewComponent* preview, juce::ComboBox* pathBox,
                                                     juce::TextEditor* nameBox, juce::Button* upButton)
{
    // The list and the preview may be null. The path box, the name box and the button are used
    // without a check, so they must exist.
    constexpr int margin = 8, rowHeight = 22, upWidth = 50;
    const int inside = browser.getWidth() - 2 * margin;
    int columns = inside;
    if (preview != nullptr)
    {
        const int previewWidth = inside / 3;
        preview->setBounds (inside - previewWidth + margin, 0, previewWidth, preview->getHeight());
        // With a browser 616 wide, 600 are inside, and the preview takes 200 from x = 408. That
        // leaves 396 for the first row: the path box fills 8 to 348 and the button 354 to 404.
        columns = inside - previewWidth - 4;
    }
    pathBox->setBounds (margin, 4, columns - upWidth - 6, rowHeight);
    upButton->setBounds (margin + columns - upWidth, 4, upWidth, rowHeight);

    int y = 34;
    // The cast gives null for a missing list too, and the name box then moves up to y = 34.
    if (auto* component = dynamic_cast<juce::Component*> (list))
    {
        // The 72 are the 34 above the list plus 38 below: a gap of 8, the name box of 22 and a
        // margin of 8. In a browser 400 high the list ends at 362 and the name box at 392.
        component->setBounds (margin, y, inside, browser.getHeight() - 72);
        y = component->getBottom() + 8;
    }
    // The space on the left is for the label that JUCE attaches to the name box.
    nameBox->setBounds (margin + upWidth, y, inside - upWidth, rowHeight);
}
