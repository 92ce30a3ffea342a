/*
 * Carries what the knobs say to a pedal's design. setParameter() sets targets; on every fourth
 * sample followControls() has moveSettings() step the values towards them, and design() runs when
 * that reports a change. After setSampleRate() the first tick skips all glides.
 */
#include "fx/digitalfxcore.h"

#include "fx/fxtemposync.h"

#include <algorithm>

template <typename T>
void DigitalFXCore<T>::setSampleRate (T newRate)
{
    if (!(newRate > 0) || !std::isfinite (newRate))
        return;

    sampleRate = newRate;
    startsAnew = true; // until the settings that follow have been designed, too
    for (auto* setting : settings)
    {
        setting->timing = makeSmootherTiming (sampleRate, controlInterval, setting->glideSeconds);
        setting->value.jumpTo (setting->value.getTarget());
        setting->changed = true;
    }
    prepare();
    design();
    reset();
    // The very next sample ticks, so settings that arrive before it are designed before it sounds.
    countdown = 1;
}

template <typename T>
void DigitalFXCore<T>::setParameter (const juce::String& name, T value)
{
    const auto found = std::find_if (settings.begin(), settings.end(),
                                     [&] (const auto* setting) { return setting->name.equalsIgnoreCase (name); });
    if (found == settings.end())
        return;
    const T farthest = (*found)->isWhole() ? T (1 << 24) : T (100000); // the widest knobs end at 20 kHz
    // The negated test turns NaN away as well.
    if (!(std::abs (value) <= farthest))
        return;

    (*found)->stored = value;
    (*found)->aimAt (value);
    for (auto* sync : synced)
        sync->follow (**found);
}

template <typename T>
bool DigitalFXCore<T>::swingsInTime() const
{
    return std::any_of (synced.begin(), synced.end(),
                        [] (const auto* sync) { return sync->isSwing() && sync->isOn(); });
}

/** Moves every setting one step nearer to its target; true when one of them moved. */
template <typename T>
bool DigitalFXCore<T>::moveSettings()
{
    bool any = startsAnew;
    for (auto* setting : settings)
    {
        auto& value = setting->value;
        // Asked before the step: the tick on which a glide arrives still counts as a change, or
        // design() would miss the final value.
        setting->changed = startsAnew || value.isMoving();
        any = any || setting->changed;
        if (startsAnew || setting->glideSeconds == 0)
            value.jumpTo (value.getTarget());
        else if (setting->changed)
            value.tick (setting->timing);
    }
    return any;
}

int fxKind (double value)
{
    constexpr double edge = 9.2233720368547748e18; // the largest double below 2^63
    // The clamp keeps the cast in range, and NaN gives 0. 300 gives 300 - 256 = 44; -1.5 is cut to
    // -1 and gives 255.
    return value == value ? (int) ((std::int64_t) std::clamp (value, -edge, edge) & 0xff) : 0;
}

template class DigitalFXCore<float>;
template class DigitalFXCore<double>;
