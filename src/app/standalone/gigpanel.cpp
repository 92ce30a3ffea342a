/*
 * Lays out two rows of four preset slots with the exit button below them and an equaliser from the
 * skin at the bottom. The equaliser's controls set and read the processor's gig values through
 * say() and ask(), while the slots deal with the processor themselves. The constructor loads the
 * skin before it adds the slots, since the height at that moment is kept as the equaliser's.
 */
#include "app/standalone/gigpanel.h"

#include "engine/core/audioprocessorgig.h"
#include "gui/editor/window/jenginegui.h"
#include "gui/framework/dialogs/coveredareas.h"
#include "storage/simplearchive.h"

gigPanel::gigPanel (jEngineGUI& editor, jAudioProcessorGigEnabled& player, juce::Component& mainWindow)
    : jControlPanel (&editor, &editor.getArchive()), processor (player), scale ((float) getGuiScaling (&editor))
{
    // Slot numbers go straight to the processor, so both counts have to agree.
    static_assert (slotCount == jAudioProcessorGigEnabled::slotCount);
    setOpaque (true);

    loadFromXml (editor.getArchive(), "gigpanel.xml");
    equaliserHeight = getHeight();
    // The skin's controls are still at the top, and resized() counts its shifts from here.
    equaliserTop = 0;
    for (int i = 0; i < slotCount; ++i)
    {
        auto slot = std::make_unique<gigSlot> (editor, processor, i);
        // The panel's controls own the slot, and the array only points to it.
        slots[(size_t) i] = slot.get();
        addControlFromXml (std::move (slot));
    }
    refreshControls (false);

    exitButton.setWantsKeyboardFocus (false); // a key that is hit on stage ends nothing
    exitButton.setMouseCursor (juce::MouseCursor::PointingHandCursor);
    // Posted and not called, so that the button's click is over before the window acts on it.
    exitButton.onClick = [window = SafePointer (&mainWindow)] { window->postCommandMessage (exitCommand); };
    addAndMakeVisible (exitButton);
}

void gigPanel::showPlayingSlot()
{
    const int playing = processor.getRequestedSlot();
    for (int i = 0; i < slotCount; ++i)
        slots[(size_t) i]->setPlaying (i == playing);
    repaint();
}

// The equaliser
void gigPanel::say (const juce::String& name, const juce::var& control, const juce::var& value, const juce::var&)
{
    if (name == "jControl")
        processor.setGigValue (control.toString(), value);
}

juce::var gigPanel::ask (const juce::String& name, const juce::var& control, const juce::var&, const juce::var&)
{
    return name == "jControl" ? processor.getGigValue (control.toString()) : juce::var();
}

// Layout
/** The exit button ends at 0.825 of it, and the equaliser needs room below, with some air around it. */
int gigPanel::getSlotsHeight() const
{
    const float air = 12 * scale;
    // With a scale of 1, a height of 800 and an equaliser of 150, this gives 758. The button then
    // ends near 625, and the 175 below hold the equaliser with about 12 on either side.
    return std::min (getHeight(), (int) (((float) (getHeight() - equaliserHeight) - 2 * air) / 0.825f));
}

/** A flat strip across the middle, as the button and the hint have. */
juce::Rectangle<int> gigPanel::getBand (int width, int height)
{
    const int thickness = juce::roundToInt (0.05 * height);
    return { 0, (height - thickness) / 2, width, thickness };
}

void gigPanel::resized()
{
    const int width = getWidth(), height = getSlotsHeight();
    // Four slots of a fifth leave one fifth for five gaps: a width of 1000 gives slots of 200 and
    // gaps of 40. A height of 720 gives slots of 180 and a step of 60, so the rows start at 105
    // and 300.
    const int slotWidth = width / 5, slotHeight = height / 4;
    const int across = (width - columns * slotWidth) / 5, down = (height - 2 * slotHeight) / 6;
    // The pointers are null until the constructor has made the slots, and a resize before that
    // skips them.
    for (int i = 0; i < slotCount; ++i)
        if (auto* const slot = slots[(size_t) i])
            slot->setBounds (across + i % columns * (slotWidth + across),
                             i < columns ? (int) (1.75 * down) : slotHeight + 2 * down, slotWidth, slotHeight);

    // The band's centre moves from 0.5 to 0.8 of the height. With its thickness of 0.05 it ends at
    // 0.825, the figure getSlotsHeight() counts on, so the two must change together.
    const auto band = getBand (width, height).translated (0, juce::roundToInt (0.3 * height));
    exitButton.setBounds (
        band.withSizeKeepingCentre (juce::roundToInt (0.24 * width), std::max (band.getHeight(), (int) (20 * scale))));

    // The skin places the equaliser's row at the top.
    const int top = exitButton.getBottom() + (getHeight() - exitButton.getBottom() - equaliserHeight) / 2;
    // Only the difference to the last place is applied, so repeated resizing doesn't add up: a top
    // of 640 and then 600 moves the controls by 640 and then by -40.
    const int way = top - std::exchange (equaliserTop, top);
    // The slots are among the controls too, but have their bounds already.
    for (auto* const control : getControls())
        if (dynamic_cast<gigSlot*> (control) == nullptr)
            control->setTopLeftPosition (control->getPosition().translated (0, way));
}

/** Nothing behind the panel is drawn meanwhile. */
void gigPanel::visibilityChanged()
{
    if (isVisible())
        registerOverlaySnapshotArea (*this, getLocalBounds());
    else
        unregisterOverlaySnapshotArea (*this);
}

void gigPanel::paint (juce::Graphics& g)
{
    g.setGradientFill (juce::ColourGradient::vertical (
        juce::Colours::black, 0, findColour (juce::AlertWindow::backgroundColourId), (float) getHeight()));
    g.fillAll();

    // One filled slot is enough to drop the hint.
    for (int i = 0; i < slotCount; ++i)
        if (processor.getSlot (i).engine != nullptr)
            return;
    // The hint is centred at 0.73 of this height, between the lower row, which ends at about 0.67,
    // and the button.
    const int height = getSlotsHeight();
    g.setColour (findColour (juce::Label::textColourId));
    g.setFont (16 * scale);
    g.drawText ("Click on any available slot to load a preset.",
                getBand (getWidth(), height).translated (0, juce::roundToInt (0.23 * height)),
                juce::Justification::centred);
}
