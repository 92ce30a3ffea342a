#pragma once

#include "fx/fxallpassstage.h"
#include "fx/fxfilters.h"
#include "pedals/echoes.h"

#include <array>

struct Reverb11Mode;

/** How long the ways in a room are, compared with the largest one. */
double getReverb11Scale (const Reverb11Mode& room);

/** The tail of the Eleven reverb: two rings of three stages that run into each other. */
class Reverb11LateNetwork
{
public:
    /** The only one that allocates: all rooms fit into the same lines. */
    void prepare (float newRate);
    void reset();

    void setRoom (const Reverb11Mode& room);
    /** The seconds until the middle of the spectrum has lost 60 dB. */
    void setDecay (const Reverb11Mode& room, double seconds);
    void setBrightness (double hz);

    void process (float& left, float& right);

private:
    struct Stage
    {
        FxAllpassStage diffuser;
        FxDelayLine<float> line;
        int delay = 0; ///< samples
        FxBiquad filter;
    };

    struct Tap
    {
        const FxDelayLine<float>* line = nullptr;
        Reflection sound;
    };

    struct Ring
    {
        std::array<Stage, 3> stages;
        FxFirstOrderFilter lowPass;
        std::array<Tap, 15> taps;
        float end = 0; ///< what goes over into the other ring

        float process (float x);
    };

    float sampleRate = 44100;
    std::array<Ring, 2> rings;
};
