/*
 * Draws the buttons of the look and feel: rounded text buttons, tick boxes, the glassy buttons of
 * title bars and the arrow of drop-down fields. JUCE calls the look and feel's methods back, and
 * they take the state from the button or the arguments, so nothing is kept between two paints.
 * drawToggleButton() lays out the row and leaves the box to drawTickBox(), which needs the
 * pictures of the default archive. createDocumentWindowButton() builds the signs once; each
 * GlassWindowButton keeps its own and fits them into its ball when it paints.
 */
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchive.h"

namespace
{
// The true makes a focus in one of the button's children count as well.
bool isLit (const juce::Button& button, bool isHighlighted) { return isHighlighted || button.hasKeyboardFocus (true); }

juce::Path drawSegments (std::initializer_list<juce::Line<float>> lines, float thickness)
{
    juce::Path path;
    for (const auto& line : lines)
        path.addLineSegment (line, thickness);
    return path;
}
} // namespace

/** A coloured ball with a sign: closes or resizes a window. */
class lookAndFeelCorvane::GlassWindowButton : public juce::Button
{
public:
    GlassWindowButton (const juce::String& name, juce::Colour colourToUse, const juce::Path& normal,
                       const juce::Path& toggled)
        : Button (name), colour (colourToUse), normalShape (normal), toggledShape (toggled)
    {
    }

    void paintButton (juce::Graphics& g, bool isHighlighted, bool) override
    {
        // The two factors multiply: a disabled button without the mouse over it has 0.8 * 0.5 =
        // 0.4.
        const auto alpha = (isHighlighted ? 1.0f : 0.8f) * (isEnabled() ? 1.0f : 0.5f);
        const auto size = (float) std::min (getWidth(), getHeight());
        // The ball takes four fifths of the shorter side. A button 20 wide and 30 high gets one of
        // 16 pixels at x = 2 and y = 5 + 2 = 7, which is its middle.
        const auto rim = juce::Rectangle (0.8f * size, 0.8f * size)
                             .withPosition (0.1f * size, (float) std::abs (getWidth() - getHeight()) / 2 + 0.1f * size);

        // The sphere drawn next is 2 pixels smaller on each side, so this gradient stays visible
        // as a rim.
        g.setGradientFill ({ juce::Colour (0xffe6e6e6).withAlpha (alpha), 0, rim.getBottom(),
                             juce::Colour (0xff999999).withAlpha (alpha), 0, rim.getY(), false });
        g.fillEllipse (rim);
        juce::LookAndFeel_V2::drawGlassSphere (g, rim.getX() + 2, rim.getY() + 2, rim.getWidth() - 4,
                                               colour.withAlpha (alpha), 1.0f);

        const auto& shape = getToggleState() ? toggledShape : normalShape;
        g.setColour (juce::Colours::black.withAlpha (alpha * 0.6f));
        // Scaling to fit keeps the proportions and makes the units of the shapes irrelevant: some
        // are built in 0..1, others in 0..145. Of a 16 pixel ball the sign gets the inner 6.4.
        g.fillPath (shape, shape.getTransformToScaleToFit (rim.reduced (0.3f * rim.getWidth()), true));
    }

private:
    const juce::Colour colour;
    const juce::Path normalShape, toggledShape;
};

void lookAndFeelCorvane::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&,
                                               bool isHighlighted, bool)
{
    const auto area = button.getLocalBounds().toFloat();
    // Half the height as the radius makes the ends of the button semicircles.
    const auto corner = area.getHeight() * 0.5f;
    const bool isOn = isLit (button, isHighlighted) || button.getToggleState();
    g.setColour (button.findColour (isOn ? juce::TextButton::buttonOnColourId : juce::TextButton::buttonColourId));
    g.fillRoundedRectangle (area, corner);
    g.setColour (button.findColour (juce::TextButton::buttonOnColourId));
    // The line is 2 thick and centred on its path, so moving the path in by 1 keeps it within the
    // button.
    g.drawRoundedRectangle (area.reduced (1), corner, 2.0f);
}

juce::Font lookAndFeelCorvane::getTextButtonFont (juce::TextButton& button, int height)
{
    // A button 20 high gets a font of 12; from 27 on the limit of 16 holds.
    const auto size = std::min (16.0f, 0.6f * (float) height);
    // Goes up through all parents, starting with the button itself. The first transform that
    // enlarges while guiScale is above 1, or doesn't enlarge while it isn't, ends the search,
    // because scaling the font as well would then count twice.
    for (const juce::Component* component = &button; component != nullptr; component = component->getParentComponent())
        if (component->isTransformed() && (component->getTransform().mat00 > 1) == (guiScale > 1))
            return juce::Font (size); // it is scaled anyway, and not a dialog that was made to fit
    return juce::Font (size * guiScale);
}

void lookAndFeelCorvane::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool isHighlighted,
                                           bool isDown)
{
    const int height = button.getHeight(), square = std::min (button.getWidth(), height);
    // At a height of 30 the inset is 2 and the box 26 wide. The limit of 0 keeps tiny buttons from
    // passing negative sizes on.
    const int inset = (int) ((float) height * 0.08f), side = std::max (0, square - 2 * inset);
    drawTickBox (g, button, (float) inset, (float) inset, (float) side, (float) std::max (0, height - 2 * inset),
                 button.getToggleState(), button.isEnabled(), isHighlighted, isDown);

    const auto colour = button.findColour (juce::Label::textColourId);
    g.setColour (isLit (button, isHighlighted) ? colour.brighter (0.4f) : colour);
    g.setFont ((float) height * 0.7f);
    // The gap is 10 pixels, or what is left in a narrow button: 24 wide and 20 high leaves 4, so
    // the text area never begins beyond the right edge.
    const int left = square + std::min (10, button.getWidth() - square);
    g.drawFittedText (button.getButtonText(), button.getLocalBounds().withTrimmedLeft (left),
                      juce::Justification::centredLeft, 1);
}

void lookAndFeelCorvane::drawTickBox (juce::Graphics& g, juce::Component&, float x, float y, float width, float height,
                                      bool isTicked, bool isEnabled, bool isHighlighted, bool isDown)
{
    const auto* pictures = getDefaultGuiArchive();
    if (pictures == nullptr)
        return;
    auto image = pictures->loadImage (isTicked ? "SVG/ToggleButtonGreenOn.png" : "SVG/ToggleButtonGreenOff.png", true);
    if (!image.isValid())
        return;
    if (!isEnabled)
    {
        // Copies of a juce::Image share their pixels. Without its own copy, this one would turn
        // grey for everyone who holds the picture.
        image.duplicateIfShared();
        image.desaturate();
    }
    const auto area = juce::Rectangle (x, y, width, height).toNearestIntEdges().toFloat();
    g.setOpacity (1.0f);
    g.drawImage (image, area, juce::RectanglePlacement::stretchToFit);
    if (!isHighlighted && !isDown)
        return;
    // With the last argument true, the picture serves only as a mask for the current colour, so
    // the shine has the shape of the box and not of its rectangle.
    g.setColour (juce::Colours::white.withAlpha (0.2f));
    g.drawImage (image, area, juce::RectanglePlacement::stretchToFit, true);
}

// The window that asks for the button becomes its owner. Types other than these three give null.
juce::Button* lookAndFeelCorvane::createDocumentWindowButton (int type)
{
    const auto make = [] (const char* name, juce::uint32 colour, const juce::Path& normal, const juce::Path& toggled)
    { return new GlassWindowButton (name, juce::Colour (colour), normal, toggled); };

    if (type == juce::DocumentWindow::closeButton)
    {
        const auto cross = drawSegments ({ { 0, 0, 1, 1 }, { 1, 0, 0, 1 } }, 0.35f);
        return make ("close", 0xff660000, cross, cross);
    }
    if (type == juce::DocumentWindow::minimiseButton)
    {
        const auto line = drawSegments ({ { 0, 0.5f, 1, 0.5f } }, 0.25f);
        return make ("minimise", 0xffaa8811, line, line);
    }
    if (type == juce::DocumentWindow::maximiseButton)
    {
        // Two overlapping windows, shown while the window is maximised. The outline of the rear
        // one stays open where the front one covers it.
        juce::Path windows;
        windows.startNewSubPath (45, 100);
        for (const auto corner :
             { juce::Point (0, 100), juce::Point (0, 0), juce::Point (100, 0), juce::Point (100, 45) })
            windows.lineTo (corner.toFloat());
        windows.addRectangle (45, 45, 100, 100);
        // paintButton() fills its shapes, so the lines must become an area first; otherwise the
        // windows would be solid blocks.
        juce::PathStrokeType (30).createStrokedPath (windows, windows);
        return make ("maximise", 0xff119911, drawSegments ({ { 0.5f, 0, 0.5f, 1 }, { 0, 0.5f, 1, 0.5f } }, 0.25f),
                     windows);
    }
    return nullptr;
}

void drawDropDownArrow (juce::Graphics& g, const juce::Component* component, int width, int height)
{
    const int id = juce::ComboBox::textColourId;
    // Without a component the colour comes from the default look and feel.
    const auto colour =
        component != nullptr ? component->findColour (id) : juce::LookAndFeel::getDefaultLookAndFeel().findColour (id);
    const auto w = (float) width, h = (float) height;
    juce::Path arrow;
    // The arrow depends on the height alone and is centred in the width: 30 by 18 puts the tip at
    // (15, 12) and the base from 12 to 18 at y = 6.
    arrow.addTriangle (w / 2, 2 * h / 3, w / 2 - h / 6, h / 3, w / 2 + h / 6, h / 3);
    g.setGradientFill ({ colour, 0, h / 3, colour.withMultipliedAlpha (0.5f), 0, h / 2, false });
    g.fillPath (arrow);
}
