/*
 * Keeps the control's mappings, each a name with a range and a value, and carries values between
 * them and the listener. refreshFromListener asks for each named mapping and stores the answers
 * through setValue; sendValue goes the other way through getValue and then has the parent panel
 * refresh its controls. The control may be deleted during such a call, so these methods return
 * false when it is gone, and the caller must then touch none of its members. The remaining methods
 * convert between values, positions from 0 to 1 and the figures shown in tips.
 */
#include "common/userdoor.h"
#include "gui/framework/control/jcontrol.h"
#include "gui/framework/dialogs/notificationmessage.h"
#include "gui/framework/skin/jcontrolpanel.h"
#include "storage/sharedfolder.h"

#include <cmath>

namespace
{
bool isNumber (const juce::var& value) { return value.isInt() || value.isDouble(); }

/** Where x stands between two ends; in the middle when they are the same. */
double normalise (double x, double low, double high) { return high == low ? 0.5 : (x - low) / (high - low); }
} // namespace

void jControl::setMapName (const juce::String& name, int index)
{
    // An empty name leaves the old one, so a skin without the attribute doesn't erase a name.
    if (name.isEmpty())
        return;
    if (index >= (int) mappings.size())
        mappings.resize ((size_t) index + 1);
    getMapping (index).name = name;
}

juce::String jControl::getMapName (int index) const
{
    return index < (int) mappings.size() ? getMapping (index).name : juce::String();
}

// Reading has a side effect: with an automation slot, a number is also reported to the automation
// as a position from 0 to 1. An unknown name gives a void value.
juce::var jControl::getValue (const juce::String& mapName)
{
    for (const auto& mapping : mappings)
        if (mapping.name == mapName)
        {
            if (automationSlot >= 0 && automation != nullptr && isNumber (mapping.value))
            {
                const auto& range = getMapping();
                // An integer is moved by half a step before scaling. In a range of 0 to 4, 2
                // becomes 2.5 / 4 = 0.625, and 4 becomes 1.125, which the limit below turns into
                // 1.
                const auto position = mapping.value.isDouble()
                                          ? normalise (mapping.value, range.fMin, range.fMax)
                                          : normalise ((double) mapping.value + 0.5, range.iMin, range.iMax);
                automation->valueChanged (automationSlot, (float) juce::jlimit (0.0, 1.0, position));
            }
            return mapping.value;
        }
    return {};
}

void jControl::setValue (const juce::String& mapName, const juce::var& value)
{
    // Void means that there was no answer, so the old value stays.
    if (value.isVoid())
        return;

    // Several mappings may share a name, and each of them takes the value.
    for (size_t i = 0; i < mappings.size(); ++i)
    {
        auto& mapping = mappings[i];
        if (mapping.name != mapName)
            continue;

        if (value.isDouble())
        {
            const auto x = (double) value;
            if (!std::isfinite (x))
                return;

            // A range may run backwards, with fMin above fMax, but jlimit needs its ends in order.
            const auto low = std::min (mapping.fMin, mapping.fMax), high = std::max (mapping.fMin, mapping.fMax);
            // NaN equals nothing, so a value that wasn't a double before always leads to a
            // repaint.
            const auto old = mapping.value.isDouble() ? (double) mapping.value : std::nan ("");
            // Two values beyond the same end look alike. In a range of 0 to 1, going from 1.2 to
            // 1.5 needs no repaint; such values are kept only by a display.
            const auto looksTheSame = x == old || (low != high && ((x > high && old > high) || (x < low && old < low)));
            // A display keeps the number as it came, so that its tip can show a figure outside the
            // range. Equal ends mean that there is no limit.
            mapping.value = low != high && !isDisplayOnly() ? juce::jlimit (low, high, x) : x;
            if (!looksTheSame || alwaysRepaintOnSet())
                invalidate();
            if (isDisplayOnly())
                refreshTip();
        }
        else if (value.isInt())
        {
            if (!isNumber (mapping.value) || (int) mapping.value != (int) value)
            {
                // If iMin is above iMax, this order yields iMin.
                mapping.value = std::max (mapping.iMin, std::min (mapping.iMax, (int) value));
                invalidate();
            }
        }
        else if (value.isString())
        {
            if (mapping.value.toString() != value.toString())
            {
                mapping.value = value;
                invalidate();
            }
        }
        else if (value.isUndefined() || value.isBinaryData())
        {
            if (!mapping.value.equalsWithSameType (value))
                invalidate();
            mapping.value = value;
        }
        else if (!value.isBool())
            return;

        // Reached even when the value stayed the same, and also for a bool, which isn't stored.
        valueChanged();
    }
}

// Returns false when the control was deleted on the way. getValue runs before the listener is
// told, so the automation hears of the value first.
bool jControl::sendValue (bool followersOnly, int index)
{
    if (listener == nullptr)
        return true;

    const SafePointer<jControl> stillHere (this);
    const auto name = getMapName (index);
    listener->say ("jControl", name, getValue (name));
    if (stillHere != nullptr)
        if (auto* panel = getParentPanel())
            panel->refreshControls (followersOnly);
    // Asked again, because refreshing the panel may also have removed this control.
    return stillHere != nullptr;
}

// Without a listener the answer stays untouched. It must not be a member of this control, since it
// is written before anyone knows whether the control still exists.
bool jControl::askListener (const juce::String& question, const juce::String& name, juce::var& answer)
{
    if (listener == nullptr)
        return true;
    const SafePointer<jControl> stillHere (this);
    answer = listener->ask (question, name);
    return stillHere != nullptr;
}

bool jControl::askListener (const juce::String& name, juce::var& answer)
{
    return askListener ("jControl", name, answer);
}

bool jControl::refreshFromListener()
{
    for (int i = 0; i < (int) mappings.size(); ++i)
    {
        const auto name = getMapName (i);
        juce::var answer;
        if (name.isEmpty())
            continue;
        // Must leave at once: even the loop condition reads a member.
        if (!askListener (name, answer))
            return false;
        setValue (name, answer);
    }
    const SafePointer stillHere (this);
    pollEnablement();
    return stillHere != nullptr;
}

// What isn't a number counts as 0, so a text in a range of -10 to 10 gives 0.5. getLevel gives 0
// for it instead.
double jControl::getNormalisedValueUnclamped (int index) const
{
    const auto& mapping = getMapping (index);
    return normalise (isNumber (mapping.value) ? (double) mapping.value : 0.0, mapping.fMin, mapping.fMax);
}

double jControl::getNormalisedValue (int index) const
{
    return juce::jlimit (0.0, 1.0, getNormalisedValueUnclamped (index));
}

double jControl::getLevel() const { return isNumber (getMapping().value) ? getNormalisedValue() : 0.0; }

// Takes a position in units of the integer range, without the half step of getValue: in 0 to 4, 3
// gives 0.75 and 6 gives 1.
double jControl::getNormalisedIntValue (double position, int index) const
{
    const auto& mapping = getMapping (index);
    const auto low = (double) mapping.iMin, high = (double) mapping.iMax;
    return normalise (std::max (low, std::min (high, position)), low, high);
}

// Doesn't limit x: in a range of 20 to 220, 0.25 gives 70 and 1.5 gives 320.
double jControl::denormaliseValue (double x, int index) const
{
    const auto& mapping = getMapping (index);
    return mapping.fMin + (mapping.fMax - mapping.fMin) * x;
}

double jControl::denormaliseIntValue (double x, int index) const
{
    const auto& mapping = getMapping (index);
    // Converted to double before subtracting, so that a wide range can't overflow an int. The
    // result isn't rounded: 0.5 in 1 to 4 gives 2.5.
    return mapping.iMin + ((double) mapping.iMax - mapping.iMin) * x;
}

jControl::ShownValue jControl::getShownValue() const
{
    const auto& mapping = getMapping();
    // Equal ends, as in the defaults, mean that no tip range is set. With a tip range of 0 to 100,
    // a value of 0.25 in 0 to 1 shows as 25 if isTipLogarithmic is set; otherwise the skew is
    // taken out first.
    const auto hasTipRange = mapping.fTipMin != mapping.fTipMax;
    const auto low = hasTipRange ? mapping.fTipMin : mapping.fMin, high = hasTipRange ? mapping.fTipMax : mapping.fMax;
    const auto x = getNormalisedValueUnclamped();
    return { low + (high - low) * (isTipLogarithmic ? x : applyInverseLogSkew (x, mapping.fLog)), low, high };
}

// Undoes getShownValue and needs the same choice about the skew. The result may lie outside the
// range.
double jControl::getValueFromShown (double shown) const
{
    const auto range = getShownValue();
    const auto x = normalise (shown, range.low, range.high);
    return denormaliseValue (isTipLogarithmic ? x : applyLogSkew (x, getMapping().fLog));
}

jControlPanel* jControl::getParentPanel() const { return dynamic_cast<jControlPanel*> (getParentComponent()); }

const jSimpleArchive* jControl::getArchive() const
{
    const auto* panel = getParentPanel();
    return panel != nullptr ? panel->getArchive() : getDefaultGuiArchive();
}

void jControl::showNotification (const juce::String& text)
{
    // Components may be used only on the message thread; other threads go through notifyUser.
    if (juce::MessageManager::existsAndIsCurrentThread())
        showNotificationMessage (notificationHost, text, getArchive());
    else
        notifyUser (notificationTitle, text);
}

ControlType jControl::getMidiMappingKind() const
{
    return isDisplayOnly() ? ControlType::unmappable : getAutomationType();
}

float jControl::getHorizontalCentrePercent() const
{
    const auto centre = (float) getX() + (float) getWidth() / 2.0f;
    const auto* parent = getParentComponent();
    // Without a parent, a width of 50 is assumed, so a centre at 25 gives 50 per cent.
    if (parent == nullptr)
        return centre * 100.0f / 50.0f;
    return parent->getWidth() < 1 ? 50.0f : centre * 100.0f / (float) parent->getWidth();
}
