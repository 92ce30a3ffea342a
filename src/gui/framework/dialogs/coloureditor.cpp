/*
 * Shows a colour with its hex value, and on a click opens a JUCE colour selector in a popup menu.
 * The selector broadcasts each change to the field, whose changeListenerCallback takes the colour
 * over and then tells the holder. The menu's callback owns the popup's content, while the field
 * only has a SafePointer to it.
 */
#include "gui/framework/dialogs/coloureditor.h"

#include "gui/framework/control/guiscale.h"

/** What opens below the field. */
class ColourEditorComponent::ColourSelectorComp : public juce::Component
{
public:
    explicit ColourSelectorComp (ColourEditorComponent& field) : scale (getGuiScaling (&field))
    {
        setGuiScaling (*this, 1.0); // what is in it has its plain size, and is enlarged as a whole
        addAndMakeVisible (selector);
        selector.setColour (juce::ColourSelector::backgroundColourId, juce::Colour (0xff222226));
        selector.setName ("Colour");
        selector.setCurrentColour (field.getEditedColour());
        // Added after the first colour is set, so that opening the selector doesn't count as a
        // change.
        selector.addChangeListener (&field);
        selector.setTransform (juce::AffineTransform::scale ((float) scale));
    }

    juce::ChangeBroadcaster& getSelector() { return selector; }

    // The transform enlarges these bounds again, so they are divided first: at scale 1.5 a width
    // of 450 becomes 300 and is drawn as 450.
    void resized() override { selector.setBounds ((getLocalBounds().toDouble() / scale).toNearestInt()); }

private:
    struct ColourSelectorWithSwatches : juce::ColourSelector
    {
        ColourSelectorWithSwatches()
            : ColourSelector (showAlphaChannel | showColourAtTop | showSliders | showColourspace, 4, 7)
        {
        }
        int getNumSwatches() const override { return 0; }
        juce::Colour getSwatchColour (int) const override { return {}; }
        void setSwatchColour (int, const juce::Colour&) override {}
    };

    const double scale;
    ColourSelectorWithSwatches selector;
};

ColourEditorComponent::~ColourEditorComponent()
{
    if (opened == nullptr)
        return;
    // The menu can keep the selector alive for longer than this field, so the field stops
    // listening before it goes.
    opened->getSelector().removeChangeListener (this);
    juce::PopupMenu::dismissAllActiveMenus();
}

void ColourEditorComponent::setEditedColour (juce::Colour colour)
{
    editedColour = colour;
    repaint();
}

void ColourEditorComponent::mouseDown (const juce::MouseEvent&)
{
    // The menu only refers to its custom component. The copy of this pointer in the otherwise
    // empty callback keeps it alive until the menu is finished.
    const auto selector = std::make_shared<ColourSelectorComp> (*this);
    opened = selector.get();
    const auto scale = getGuiScaling (this);
    juce::PopupMenu menu;
    // The last argument keeps a click on the sliders from choosing the item, which would close the
    // menu.
    menu.addCustomItem (1234, *selector, (int) (300 * scale), (int) (400 * scale), false);
    menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (this), [selector] (int) {});
}

void ColourEditorComponent::changeListenerCallback (juce::ChangeBroadcaster* source)
{
    if (const auto* const selector = dynamic_cast<juce::ColourSelector*> (source))
        if (const auto colour = selector->getCurrentColour(); colour != getEditedColour())
            setEditedColour (colour);
    // The holder is told even when the colour was the same.
    if (callback != nullptr)
        callback->colourChanged (*this);
}

void ColourEditorComponent::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (0xff808080));
    // The colour is laid over both shades of the board, so the squares show through only as far as
    // it is transparent.
    g.fillCheckerBoard (getLocalBounds().reduced (2).toFloat(), 10, 10,
                        juce::Colour (0xffdddddd).overlaidWith (editedColour),
                        juce::Colours::white.overlaidWith (editedColour));
    // The contrast is taken against the colour as seen on white; a nearly transparent black
    // therefore gets dark text.
    g.setColour (juce::Colours::white.overlaidWith (editedColour).contrasting());
    g.setFont (juce::Font ((float) getHeight() * 0.6f, juce::Font::bold));
    g.drawFittedText (editedColour.toDisplayString (true), { 2, 1, getWidth() - 4, getHeight() - 1 },
                      juce::Justification::centred, 1, 0.0f);
}
