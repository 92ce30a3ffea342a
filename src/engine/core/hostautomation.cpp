/*
 * Carries the values of the slots both ways between the host and the modules. setValue() only
 * stores a value and counts it in `written`; deliver() or deliverInSteps() hands it on later and
 * brings `delivered` level with that count, so a slot waits for as long as the two differ. The
 * other way round, refresh() asks the modules and marks what has changed as news, which tellNews()
 * passes to the host as a short gesture.
 */
#include "engine/core/hostautomation.h"

#include "engine/core/audioprocessor.h"
#include "engine/modules/automationtypes.h"

juce::AudioProcessorParameter* HostAutomation::findHostParameter (int slot) const
{
    // JUCE's array yields null for an index outside it. The gesture methods touch `slots` only
    // after this has found a parameter.
    return owner != nullptr ? owner->getParameters()[slot] : nullptr;
}

void HostAutomation::beginGesture (int slot)
{
    if (auto* const parameter = findHostParameter (slot))
    {
        // Opened before the host is told and closed after it, so that values which the host sends
        // back in between are refused by setValue().
        slots[(size_t) slot].gestureOpen = true;
        parameter->beginChangeGesture();
    }
}

void HostAutomation::valueChanged (int slot, float value)
{
    if (auto* const parameter = findHostParameter (slot))
    {
        slots[(size_t) slot].shown = value;
        owner->setParametersActive (false);
        parameter->setValueNotifyingHost (value);
        owner->setParametersActive (true);
    }
}

void HostAutomation::endGesture (int slot)
{
    if (auto* const parameter = findHostParameter (slot))
    {
        parameter->endChangeGesture();
        slots[(size_t) slot].gestureOpen = false;
    }
}

bool HostAutomation::setValue (int slot, float value)
{
    auto& s = slots[(size_t) slot];
    if (s.gestureOpen)
        return false;
    s.shown = s.wanted = value;
    // Counted after the value is stored: whoever sees the new count finds the new value too.
    ++s.written;
    return true;
}

void HostAutomation::deliver (bool isBeforeSound)
{
    for (int slot = 0; slot < getAutomationTypeCount(); ++slot)
        if (slots[(size_t) slot].isWaiting())
            deliverSlot (slot, isBeforeSound);
}

bool HostAutomation::deliverInSteps (bool isBeforeSound)
{
    bool isAnyLeft = false;
    for (int slot = 0; slot < getAutomationTypeCount(); ++slot)
        if (const auto& s = slots[(size_t) slot]; s.isWaiting())
        {
            if (isBeforeSound || s.isNextStepDue())
                deliverSlot (slot, isBeforeSound);
            else
                isAnyLeft = true;
        }
    return isAnyLeft;
}

/** What moves faster than that would be heard as a staircase. */
bool HostAutomation::AutomationSlot::isNextStepDue() const
{
    constexpr float largestStep = 0.01f;
    // After a step at 0.50, a value of 0.505 waits until 30 ms have passed, while 0.52 goes out at
    // once. The unsigned difference stays right when the millisecond counter wraps around.
    return std::abs (wanted - lastStep) >= largestStep ||
           juce::Time::getMillisecondCounter() - lastStepTime >= (juce::uint32) stepMs;
}

void HostAutomation::deliverSlot (int slot, bool isBeforeSound)
{
    auto& s = slots[(size_t) slot];
    const juce::ScopedLock analysis (locks.analysis); // a preset that was loaded meanwhile has dropped the value
    if (!s.isWaiting())
        return;
    // Read before the value. If the host writes once more in between, `delivered` stays behind
    // `written` and the slot is served again; a value may be handed over twice, but the last one
    // isn't lost.
    const auto written = s.written.load();
    s.lastStep = s.wanted.load();
    s.lastStepTime = juce::Time::getMillisecondCounter();
    for (auto* module : chains.getModules()) // also those that are switched off: they may play again any moment
        module->setAutomationValue (slot, s.lastStep, isBeforeSound);
    s.delivered = written;
    // The modules may have settled on another value than the wanted one. With a newer value
    // waiting, their answer would already be out of date.
    if (!s.isWaiting())
        s.shown = askModules (slot);
}

void HostAutomation::drop()
{
    const juce::ScopedLock analysis (locks.analysis);
    for (auto& s : slots)
        s.delivered = s.written.load();
}

void HostAutomation::refresh()
{
    bool isAnyNew = false;
    {
        const juce::ScopedLock analysis (locks.analysis);
        for (int slot = 0; slot < getAutomationTypeCount(); ++slot)
            if (auto& s = slots[(size_t) slot]; !s.isWaiting() && !s.gestureOpen)
            {
                const float value = askModules (slot);
                if (s.shown.exchange (value) != value)
                    isAnyNew = s.isNews = true;
            }
    }
    if (isAnyNew && owner != nullptr)
        owner->stateChanged();
}

void HostAutomation::tellNews()
{
    // The mark is cleared even while the player holds the control; that news is then dropped.
    for (int slot = 0; slot < getAutomationTypeCount(); ++slot)
        if (auto& s = slots[(size_t) slot]; s.isNews.exchange (false) && !s.gestureOpen)
        {
            beginGesture (slot);
            valueChanged (slot, s.shown);
            endGesture (slot);
        }
}

void HostAutomation::dropNews()
{
    for (auto& s : slots)
        s.isNews = false;
}

/** The first module that knows the slot answers. Its circuits may take the audio lock for it, so no list is locked. */
float HostAutomation::askModules (int slot) const
{
    float value = 0.0f;
    for (auto* module : chains.getModules())
        if (module->getAutomationValue (slot, value))
            return value;
    return 0.0f;
}
