#pragma once

#include "common/notelengths.h"
#include "fx/digitalfxcore.h"

/** Ties a setting to the tempo: while the switch is on, it is a note's length, held within the pedal's limits. The
   value that the player set by hand comes back when the switch goes off.

        FxTempoSync<T> sync{ *this, delay, { syncOn, noteLength, tempo }, FxTempoSync<T>::milliseconds, 32, 1520 }; */
template <typename T>
class FxTempoSync
{
public:
    enum Unit
    {
        milliseconds,
        hertz
    };

    /** What happens when the player turns the setting's knob while the tempo decides. */
    enum Knob
    {
        waits,    ///< until the switch goes off
        takesOver ///< until the tempo, the note length or the switch changes
    };

    struct Controls
    {
        const FxSetting<T>& isOn;       ///< "iSync"
        const FxSetting<T>& noteLength; ///< "iSyncIndex": 0 to 16; any other index is the last length
        const FxSetting<T>& tempo;      ///< "fTempo", in beats per minute
    };

    FxTempoSync (DigitalFXCore<T>& core, FxSetting<T>& settingToTie, Controls controlsToFollow, Unit unitToUse,
                 T lowestValue, T highestValue, Knob knobWhileOn = waits)
        : setting (settingToTie), controls (controlsToFollow), unit (unitToUse), lowest (lowestValue),
          highest (highestValue), knob (knobWhileOn)
    {
        core.synced.push_back (this);
        update();
    }
    FxTempoSync (const FxTempoSync&) = delete;
    FxTempoSync& operator= (const FxTempoSync&) = delete;

    bool isOn() const { return controls.isOn.getStored() != 0; }
    bool isSwing() const { return unit == hertz; }

private:
    friend class DigitalFXCore<T>;

    void update() { setting.aimAt (isOn() ? getNoteLength() : setting.getStored()); }

    /** After any setting of the core was made. */
    void follow (const FxSetting<T>& made)
    {
        if (knob == waits || &made == &controls.isOn || &made == &controls.noteLength || &made == &controls.tempo)
            update();
    }

    T getNoteLength() const
    {
        const T index = controls.noteLength.getStored();
        const int last = (int) notelengths::beats.size() - 1;
        const T beats = T (notelengths::inBeats (index > -1 && index < T (last) ? (int) index : last));
        const T time = 60000 / controls.tempo.getStored() * beats;
        const T value = unit == milliseconds ? time : T (999.99994) / time;
        return value >= lowest ? std::min (value, highest) : lowest;
    }

    FxSetting<T>& setting;
    const Controls controls;
    const Unit unit;
    const T lowest, highest;
    const Knob knob;
};
