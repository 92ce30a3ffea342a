/*
 * Shows one slot of the gig panel and turns clicks into calls to the processor: the cross empties
 * the slot, a filled slot is selected, and an empty one opens the preset browser. The browser
 * answers through say(), which loads the preset and posts the command that closes it.
 * renderControl() draws the body and name into an image, renewed by invalidate(), while the ring,
 * frame, cross and plus are painted over it. One timer looks for changes from elsewhere, and
 * another moves the ring while the slot plays.
 */
#include "app/standalone/gigslot.h"

#include "engine/core/audioprocessorgig.h"
#include "engine/jcengine/jcengine.h"
#include "gui/editor/browser/presetmanager.h"
#include "gui/editor/window/jenginegui.h"
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "storage/jpresetmanager.h"

namespace
{
enum Timers
{
    ringTimer = 888,
    newsTimer = 889
};
constexpr int closeBrowserCommand = 1;
constexpr float corner = 10.0f;
const juce::Colour frameColour (0x88ffffff);
} // namespace

gigSlot::gigSlot (jEngineGUI& window, jAudioProcessorGigEnabled& player, int slotIndex)
    : editor (window), processor (player), index (slotIndex), scale ((float) getGuiScaling (&window)),
      margin (5 * scale), accent (window.findColour (lookAndFeelCorvane::accentColourId))
{
    setMapName ("slot_" + juce::String (index));
    setMouseCursor (juce::MouseCursor::PointingHandCursor);
    // Runs as long as the slot exists, because a slot can change without a click on it.
    startTimer (newsTimer, 1000);
}

// The browser was given this slot as the receiver of its answer, so it must not outlive it.
gigSlot::~gigSlot() { closePresetBrowser(); }

bool gigSlot::isFilled() const { return processor.getSlot (index).engine != nullptr; }

/** Who deletes a preset from its bank still sees what the slot plays. */
juce::String gigSlot::findPresetName() const
{
    if (!isFilled())
        return {};
    // Both fallbacks below give the name from the last rendering.
    auto& store = jPresetManager::getInstance();
    if (!store.isRead()) // else the window would wait until it is
        return presetName;
    const auto preset = store.findPreset (processor.getSlot (index).getPresetIds());
    return preset ? preset->getShownName() : presetName;
}

void gigSlot::setPlaying (bool shouldPlay)
{
    isPlaying = shouldPlay;
    // The ring starts afresh whenever the state is set, even to the same value.
    phase = 0;
    if (isPlaying)
        startTimer (ringTimer, 50);
    else
        stopTimer (ringTimer);
    // The name's colour is part of the image, so a repaint alone would keep the old one.
    invalidate();
    setTooltipText();
    // The mouse may rest on the slot, and then no move would renew the tip.
    refreshTip();
}

void gigSlot::onTimer (int timerId)
{
    if (timerId == ringTimer)
    {
        // The phase passes 1 at the 26th step, so with 50 ms a step the ring takes about 1.3
        // seconds.
        phase += 0.03925f;
        if (phase >= 1)
            phase = 0;
        repaint();
    }
    else if (timerId == newsTimer)
    {
        const int count = processor.getSlotChangeCount (index);
        // The count tells of a changed slot, and the name of a preset that was renamed or a store
        // that has been read since. The exchange comes first, so that the count is noted in either
        // case.
        if (std::exchange (lastChangeCount, count) != count || findPresetName() != presetName)
            invalidate();
    }
}

// Drawing
void gigSlot::renderControl()
{
    // Kept for the tip, for the comparison in onTimer() and as the fallback in findPresetName().
    presetName = findPresetName();
    controlImage.clear (controlImage.getBounds());
    juce::Graphics g (controlImage);
    g.setColour (findColour (juce::AlertWindow::backgroundColourId).withMultipliedAlpha (0.66f));
    g.fillRoundedRectangle (getBody(), corner);
    g.setColour (isPlaying ? accent : findColour (juce::Label::textColourId));
    g.setFont (juce::Font (18 * scale, juce::Font::bold));

    // In the middle, or as far below it as two lines need to keep clear of the cross in a low slot.
    const auto cross = 15 * scale, twoLines = 40 * scale;
    auto room = getBody().reduced (margin, 0).withTrimmedTop (cross);
    // At a scale of 1, a body 100 high has 85 left under the cross. Another 15 go from the bottom,
    // which centres the name in the body. A body of 60 has 45 left and gives up only 5, so two
    // lines keep their 40 and the name sits 5 below the middle.
    room.removeFromBottom (juce::jlimit (0.0f, cross, room.getHeight() - twoLines));
    g.drawFittedText (presetName, room.toNearestInt(), juce::Justification::centred, 2, 1.0f);
}

juce::Rectangle<int> gigSlot::getRemoveArea() const
{
    // At least 1, so that a very small scale doesn't leave an empty area.
    const int side = std::max (1, (int) (20 * scale));
    return { (int) ((float) (getWidth() - side) - margin), (int) margin, side, side };
}

void gigSlot::paintOverlay (juce::Graphics& g)
{
    const auto body = getBody();
    if (isPlaying)
    {
        // The ring grows outwards as it fades. It starts a full margin inside the body, opaque and
        // with no thickness; at a phase of 0.5 it is half a margin inside, half transparent and a
        // quarter of the margin thick.
        const auto ring = body.reduced (margin * (1 - phase));
        g.setColour (accent.withMultipliedAlpha (1 - phase));
        g.drawRoundedRectangle (ring, corner, margin * phase * phase);
    }
    else if (isFilled() || isHovering)
    {
        g.setColour (frameColour);
        g.drawRoundedRectangle (body, corner, 1);
    }

    if (isFilled())
    {
        const auto icon = getRemoveArea().toFloat();
        // A quarter off each side leaves a cross of 10 in an area of 20.
        const auto cross = icon.reduced (icon.getWidth() / 4);
        // Without saturation the accent is a grey, and it gets its colour once the mouse is over
        // the cross.
        g.setColour (isOverRemoveIcon() ? accent : accent.withSaturation (0));
        g.drawLine ({ cross.getTopLeft(), cross.getBottomRight() }, 2 * scale);
        g.drawLine ({ cross.getBottomLeft(), cross.getTopRight() }, 2 * scale);
    }
    else
    {
        const auto middle = body.getCentre();
        const float arm = 10 * scale;
        juce::Path plus;
        plus.startNewSubPath (middle.translated (0, -arm));
        plus.lineTo (middle.translated (0, arm));
        plus.startNewSubPath (middle.translated (-arm, 0));
        plus.lineTo (middle.translated (arm, 0));
        // 102 of 255 makes the plus 40% opaque until the mouse is over the slot.
        g.setColour (findColour (juce::Label::textColourId).withAlpha ((juce::uint8) (isHovering ? 255 : 102)));
        g.strokePath (plus, { scale, juce::PathStrokeType::curved, juce::PathStrokeType::rounded });
    }
}

// The mouse
void gigSlot::setTooltipText()
{
    // The order counts: the cross has its tip even while the slot plays, and the rest of a playing
    // slot has none.
    if (!isFilled())
        setPlainTip ("Load a preset into this slot.");
    else if (isOverRemoveIcon())
        setPlainTip ("Delete " + presetName + " from this slot.");
    else if (isPlaying)
        setPlainTip ({});
    else
        setPlainTip ("Switch to this preset, by either clicking on it or sending MIDI Program Change " +
                     juce::String (index));
}

void gigSlot::onMouseMove (const juce::MouseEvent&)
{
    // The tip and the cross's colour depend on where in the slot the mouse is, so entering it
    // isn't enough to set them.
    setTooltipText();
    repaint();
}

void gigSlot::onMouseDown (const juce::MouseEvent&)
{
    // Tested before the selection, or a click on the cross would switch to the preset instead of
    // removing it.
    if (isOverRemoveIcon())
    {
        processor.clearGigSlot (index);
        invalidate();
    }
    else if (isFilled())
        processor.selectGigSlot (index);
    else if (presetBrowser == nullptr)
        presetBrowser = new presetmanagerPRESETS (&editor, &editor.getEngine(), this);
    // The click may have emptied the slot under a resting mouse, and the tip would still offer to
    // delete the preset.
    setTooltipText();
    refreshTip();
}

// The browser
void gigSlot::say (const juce::String& name, const juce::var& bankId, const juce::var& presetId, const juce::var&)
{
    // Other messages are ignored, as loading needs the two ids that come with this one.
    if (name != "load preset")
        return;
    postCommandMessage (closeBrowserCommand); // the click that chose the preset still goes on in there
    processor.loadGigSlot (index, { bankId.toString(), presetId.toString() });
    invalidate();
}

void gigSlot::handleCommandMessage (int commandId)
{
    if (commandId == closeBrowserCommand)
        closePresetBrowser();
}

void gigSlot::closePresetBrowser()
{
    if (presetBrowser != nullptr)
        presetBrowser->closeWithResult ({});
}
