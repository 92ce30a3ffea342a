/*
 * Shows one preset as a row of its bank and turns what the mouse does there into requests to the
 * list, the owner or the picker. Presses on its controls arrive in say, and a double click takes
 * the same way. A left press starts the hold timer: if it runs out before the release, setDragging
 * begins a drag, mouseDrag moves it and mouseUp drops it. The name can be rewritten in place, and
 * the new one goes through the preset manager before the row takes it over.
 */
#include "gui/editor/browser/presetstrip.h"

#include "gui/editor/browser/bankbackgroundpanel.h"
#include "gui/editor/browser/bankwithpresetspanel.h"
#include "gui/framework/controls/knobs/picturebutton.h"

#include <cmath>

namespace
{
constexpr int holdMs = 444; ///< until a press carries the preset

// The library is tested first, so even a writable bank gets the library skin there. Elsewhere one
// reason is enough for the load-only skin: the setup or the bank.
juce::String getSkin (const BrowserSetup& setup, const bankinfo& bank)
{
    if (setup.isLibrary)
        return "presetstrip_salibrary.xml";
    return setup.isLoadOnly() || !bank.writable ? "presetstrip_loadonly.xml" : "presetstrip.xml";
}
} // namespace

// The strip holds its own copy of the preset, and its state is const: a preset that becomes
// current or unfolded needs a new strip.
presetstrip::presetstrip (const BrowserSetup& s, bankwithpresetspanel& o, const bankinfo& bank, const presetinfo& p,
                          State now, int width)
    : BrowserStrip (s, o, getSkin (s, bank), "presetname", width), bankPath (bank.path), preset (p), shown (now)
{
    showPresetName();
    turnArrow (shown.isUnfolded);
    if (auto* const button = findControl ("delete"))
        button->setEnabled (bank.writable);
    if (auto* const button = dynamic_cast<PictureButton*> (findControl ("load")))
        button->setSaysAtOnce (true);
    refreshControls();
    // Sets the arrow's visibility for the start, before the mouse has entered or left.
    hoverChanged();
}

void presetstrip::showPresetName() { showName (preset.getShownName(), preset.getName().isEmpty() ? 0.75f : 1.0f); }

// Works on a fresh entry from the manager, since the strip's copy may be out of date. If the entry
// is gone or the name is refused, the copy stays as it was and the owner isn't told.
void presetstrip::nameWritten (const juce::String& name)
{
    auto& store = jPresetManager::getInstance();
    auto now = store.findPreset (preset.getIds()); // it may have been moved or deleted meanwhile
    if (!now || !store.setPresetName (*now, name))
        return;
    preset = *now;
    showPresetName();
    owner.nameWritten();
}

// Its buttons
void presetstrip::say (const juce::String& name, const juce::var& control, const juce::var& value,
                       const juce::var& more)
{
    if (name != "jControl")
        return;
    const auto id = control.toString();
    // Whichever control spoke, a press that is still being timed must not become a drag while its
    // action runs.
    stopTimer (dragTimer);
    // This one and the next two controls return before cancelRename, so a name that is being typed
    // survives them.
    if (id == "ACT_BYPASS_PRESET")
        return tellPicker (name, control, value, more);
    if (id == "audition_gain" || id == "act_quality")
        return tellPicker (id, value);

    cancelRename();
    auto& list = owner.getList();
    // Loading may close the browser, so nothing after these calls touches a member of the strip.
    if (id == "unfold")
        owner.toggleInfo (preset.id);
    else if (id == "load")
        list.loadPreset (preset.getIds());
    else if (id == "delete")
        list.deletePreset (preset.getIds());
    else if (id == "export_preset")
        list.exportPreset (preset.getIds());
    else // listening to a recording, and matching it
    {
        const SafePointer openList (&list); // until the browser closes
        // The library is addressed by a full path, the other banks by their ids: bank "b1" and
        // preset "p7" give "b1/p7".
        tellPicker (id, preset.bankId, preset.id,
                    setup.isLibrary ? bankPath.getChildFile (preset.id).getFullPathName()
                                    : preset.bankId + "/" + preset.id);
        // The picker's answer may have removed this strip, so only the local id and the guarded
        // pointer are used from here on.
        if (openList != nullptr && id == "quick compute")
            openList->refreshPresets();
    }
}

void presetstrip::doubleClicked()
{
    say ("jControl", setup.isLibrary ? "quick compute" : "load", {}, {}); // may close the browser
}

// The hand
juce::String presetstrip::getTooltip()
{
    // The tip promises renaming and moving, so it appears under the same condition that lets
    // mouseDown start the hold.
    if (!isNameWritable())
        return {};
    return "Double-click to play^To rename it, click it, wait a second, and click it again. To move it, hold it until "
           "it follows your mouse.";
}

void presetstrip::hoverChanged()
{
    if (auto* const unfold = findControl ("unfold"); unfold != nullptr && getGuiPlatform (this) == GuiPlatform::desktop)
        unfold->setVisible (shown.isUnfolded || isHovered());
    repaint();
}

void presetstrip::mouseDown (const juce::MouseEvent& event)
{
    // A press that began on a child, such as a button, never starts the hold.
    if (event.eventComponent == this && event.mods.isLeftButtonDown() && isNameWritable())
        startTimer (dragTimer, holdMs);
    BrowserStrip::mouseDown (event);
}

void presetstrip::timerCallback (int timerId)
{
    if (timerId != dragTimer)
        return BrowserStrip::timerCallback (timerId);
    // The timer would repeat every 444 ms, but one hold begins one drag.
    stopTimer (dragTimer);
    setDragging (true);
}

void presetstrip::setDragging (bool shouldDrag)
{
    // Only a real change goes on. After a short click mouseUp passes false while the flag is false
    // already, and so nothing is dropped.
    if (std::exchange (isDragging, shouldDrag) == shouldDrag)
        return;
    if (isDragging)
    {
        // Otherwise the name editor could open in the middle of the drag.
        stopTimer (renameTimer);
        beginDragAutoRepeat (50); // the list scrolls on while the mouse rests at its edge
        owner.getList().beginDrag (preset.getIds());
    }
    else
        owner.getList().dropPreset();
}

void presetstrip::mouseDrag (const juce::MouseEvent&)
{
    if (isDragging)
        owner.getList().moveDrag();
}

void presetstrip::mouseUp (const juce::MouseEvent&)
{
    stopTimer (dragTimer);
    setDragging (false);
}

void presetstrip::mouseDoubleClick (const juce::MouseEvent& event)
{
    // The flag is cleared directly because setDragging (false) would drop the preset. A later
    // setDragging (false) then finds nothing to do.
    if (std::exchange (isDragging, false))
        owner.getList().cancelDrag();
    BrowserStrip::mouseDoubleClick (event);
}

// Its look
void presetstrip::paintOverBackground (juce::Graphics& g)
{
    g.setColour (shown.isCurrent ? juce::Colours::black : browsercolours::preset);
    g.fillRoundedRectangle (getLocalBounds().toFloat(), 2.0f);
    if (shown.isCurrent)
    {
        // At a width of 520 the size is 10, and the tick runs from (0, 7) over (3.1, 10) to (10,
        // 2.5). The middle of its height is 6.25, which is why 0.625 of the size is taken off to
        // centre it.
        const auto size = std::floor (0.02f * (float) getWidth());
        juce::Path tick;
        tick.startNewSubPath (0, 0.7f * size);
        tick.lineTo (0.31f * size, size);
        tick.lineTo (size, 0.25f * size);
        tick.applyTransform (
            juce::AffineTransform::translation (0.063f * (float) getWidth(), (float) getHeight() / 2 - 0.625f * size));
        g.setColour (findColour (juce::GroupComponent::outlineColourId));
        g.strokePath (tick,
                      { 2.0f * (float) setup.scale, juce::PathStrokeType::curved, juce::PathStrokeType::rounded });
    }
    if (isHovered())
        paintHover (g);
}

void newpresetstrip_read_only::paint (juce::Graphics& g)
{
    g.setColour (browsercolours::preset);
    g.fillRoundedRectangle (getLocalBounds().reduced (2).toFloat(), 2.0f);
    g.setColour (browsercolours::text);
    g.setFont (15.0f * scale);
    g.drawText ("This Factory Bank is Read-Only", getLocalBounds(), juce::Justification::centred);
}
