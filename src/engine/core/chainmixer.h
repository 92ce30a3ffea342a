#pragma once

#include "engine/core/chaindelayline.h"
#include "engine/modules/stereobuffer.h"

/** Brings chain A and chain B together: each with its level, its place between left and right, and a delay that lines
   it up with the other one. */
class chainmixer
{
public:
    // Under the audio lock
    void prepare (double sampleRate);
    /** 0 is chain A alone, 1 chain B alone. */
    void setMix (float mix);
    void setPan (int chain, float pan) { sides[(size_t) chain].pan = pan; }
    void setDelayMs (int chain, double ms) { sides[(size_t) chain].delay.setDelayMs (ms); }
    void setInverted (bool shouldInvertB) { invertB = shouldInvertB; }

    /** The result is in `a`. */
    void process (stereobuffer& a, stereobuffer& b, int count);

private:
    struct side
    {
        float level = 0.5f, pan = 0.5f;
        std::array<float, 2> applied{ 0.5f, 0.5f }; ///< the gain of each channel at the end of the last block
        chaindelayline delay;

        float getGain (size_t channel) const { return level * (2.0f * (channel == 0 ? 1.0f - pan : pan)); }
        bool isPanned() const;
    };
    std::array<side, 2> sides;
    bool invertB = false;
};
