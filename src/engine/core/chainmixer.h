#pragma once

#include "common/glide.h"
#include "engine/core/alignmentdelay.h"
#include "engine/core/chaindelayline.h"
#include "engine/modules/stereobuffer.h"

/** Brings chain A and chain B together: each with its level, its place between left and right, and a delay that lines
   it up with the other one. A chain that plays alone passes as it is. */
class ChainMixer
{
public:
    explicit ChainMixer (int longestBlock);

    // Under the audio lock
    void prepare (double sampleRate);
    /** Ends all glides. */
    void settle();
    /** 0 is chain A alone, 1 chain B alone. */
    void setMix (float mix);
    void setPan (int chain, float pan) { sides[(size_t) chain].pan = pan; }
    void setDelayMs (int chain, double ms) { sides[(size_t) chain].delay.setDelayMs (ms); }
    void setInverted (bool shouldInvertB) { invertB = shouldInvertB; }

    /** Any thread. The chain waits for the other one, in which plug-ins take their time. */
    void hold (int chain, int samples) { sides[(size_t) chain].alignment.hold (samples); }

    /** Which of the chains has something to play. Once before each block. */
    void setUsed (bool isAUsed, bool isBUsed);
    /** False when chain B isn't heard, so that it need not play. */
    bool hearsB() const { return isMoving() || aloneB.get() > 0.0f || both.get() > 0.0f; }
    /** The result is in `a`. */
    void process (stereobuffer& a, stereobuffer& b, int count);

private:
    struct Side
    {
        float level = 0.5f, pan = 0.5f;
        std::array<glide<float>, 2> gains{ glide<float> (0.5f), glide<float> (0.5f) };
        AlignmentDelay alignment;
        chainDelayLine delay;

        bool isPanned() const;
    };

    bool isMoving() const { return aloneA.isMoving() || aloneB.isMoving() || both.isMoving(); }
    float getGain (const Side& s, size_t channel) const;
    void mix (stereobuffer& a, stereobuffer& b, int count);

    std::array<Side, 2> sides;
    bool invertB = false;
    int fadeLength = 1;
    glide<float> aloneA{ 1.0f }, aloneB{ 0.0f }, both{ 0.0f }; ///< how much is heard of each way to play
    stereobuffer mixedA, mixedB;
    int filling = 0; ///< samples until the delays hold what is heard of both
};
