#pragma once

#include "fx/fxdelayline.h"
#include "fx/fxdrysignal.h"
#include "fx/fxhold.h"
#include "fx/fxnotelistener.h"
#include "fx/fxsplicingshifter.h"

/** One side of a pedal that shifts its echoes, and feeds them back to be shifted again. */
template <typename T>
class ShiftedEcho
{
public:
    void prepare (T sampleRate, const typename FxSplicingShifter<T>::Settings& settings)
    {
        dry.prepare (sampleRate);
        line.prepare (sampleRate, (std::size_t) std::lround (T (2.01) * sampleRate) + 1, T (0.2));
        note.prepare (sampleRate);
        shifter.prepare (sampleRate, settings);
    }

    void reset()
    {
        dry.reset();
        line.reset();
        note.reset();
        shifter.reset();
        fedBack = 0;
    }

    /** In samples. */
    void setDelays (int newDryDelay, int newEchoDelay)
    {
        dryDelay = newDryDelay;
        echoDelay = newEchoDelay;
    }

    T getDry (T x) { return dry.process (x, dryDelay); }

    /** The sound that is to be shifted now. */
    T getEcho (T x, T feedback)
    {
        line.store (holdFeedback (x + feedback * fedBack));
        const T y = line.read (echoDelay);
        line.advance();
        return y;
    }

    FxNoteListener<T> note;
    FxSplicingShifter<T> shifter;
    T fedBack = 0; ///< what the pedal makes of the shifted sound

private:
    FxDrySignal<T> dry;
    FxCrossfadeDelayLine<T> line;
    int dryDelay = 1, echoDelay = 1;
};
