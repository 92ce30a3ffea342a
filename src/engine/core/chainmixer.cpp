/*
 * Fades between three ways to play: chain A alone, chain B alone, or both mixed. setUsed picks the
 * way before each block and starts the glides; process then leaves A as it is, copies B over it,
 * mixes the two, or blends all three while the shares move. The mix runs each chain through its
 * alignment and delay, then applies gains from level, pan and inversion. The three shares have
 * targets that add up to 1.
 */
#include "engine/core/chainmixer.h"

#include <cmath>

static constexpr double fadeSeconds = 0.015;

ChainMixer::ChainMixer (int longestBlock)
{
    mixedA.allocate (longestBlock);
    mixedB.allocate (longestBlock);
}

bool ChainMixer::Side::isPanned() const { return std::abs (pan - 0.5f) > 0.01f; }

void ChainMixer::prepare (double sampleRate)
{
    fadeLength = std::max ((int) (fadeSeconds * sampleRate), 1);
    for (auto& s : sides)
    {
        s.alignment.prepare (sampleRate);
        s.delay.prepare (sampleRate, 50.0);
    }
}

void ChainMixer::settle()
{
    for (auto* weight : { &aloneA, &aloneB, &both })
        weight->jumpTo (weight->getTarget());
    for (auto& s : sides)
    {
        s.alignment.restart();
        s.delay.restart();
        for (size_t channel = 0; channel < 2; ++channel)
            s.gains[channel].jumpTo (getGain (s, channel));
    }
}

void ChainMixer::setMix (float mix)
{
    sides[0].level = 1.0f - mix;
    sides[1].level = mix;
}

float ChainMixer::getGain (const Side& s, size_t channel) const
{
    // Pan 0.5 gives 1 on both channels; pan 0 gives 2 on the left and 0 on the right. The sum
    // stays 2.
    const float place = 2.0f * (channel == 0 ? 1.0f - s.pan : s.pan);
    return (invertB && &s == &sides[1] ? -1.0f : 1.0f) * s.level * place;
}

void ChainMixer::setUsed (bool isAUsed, bool isBUsed)
{
    const bool wantsBoth = isAUsed && isBUsed, wantsB = isBUsed && !isAUsed;
    // With neither chain in use the targets are those of A alone.
    if ((both.getTarget() == 1.0f) == wantsBoth && (aloneB.getTarget() == 1.0f) == wantsB)
        return;

    filling = 0;
    if (wantsBoth && both.get() == 0.0f) // what the delays hold is long gone
        for (auto& s : sides)
        {
            s.alignment.restart();
            s.delay.restart();
            // Holds the shares until the emptied delays carry sound again. With 300 samples to
            // fill and blocks of 128, it falls to 172, 44 and 0, and the glide starts in the
            // fourth block.
            filling = std::max (filling, s.alignment.getDelay() + s.delay.getDelay());
        }
    both.glideTo (wantsBoth ? 1.0f : 0.0f, fadeLength);
    aloneB.glideTo (wantsB ? 1.0f : 0.0f, fadeLength);
    aloneA.glideTo (wantsBoth || wantsB ? 0.0f : 1.0f, fadeLength);
}

void ChainMixer::process (stereobuffer& a, stereobuffer& b, int count)
{
    if (!hearsB())
        return;

    const bool isStereo = a.channelsInUse == 2 || b.channelsInUse == 2 || sides[0].isPanned() || sides[1].isPanned();
    a.setChannels (isStereo ? 2 : 1, count);
    b.setChannels (isStereo ? 2 : 1, count);
    if (both.get() == 1.0f && !isMoving())
        return mix (a, b, count);
    if (aloneB.get() == 1.0f && !isMoving())
        return a.copyFrom (b, count);

    // The mix works in place, and the unmixed chains are still needed for the blend below.
    mixedA.copyFrom (a, count);
    mixedB.copyFrom (b, count);
    mix (mixedA, mixedB, count);
    const auto x = a.getChannels(), y = b.getChannels(), mixed = mixedA.getChannels();
    const bool isFilling = std::exchange (filling, std::max (filling - count, 0)) > 0;
    const auto follow = [isFilling] (glide<float>& share) { return isFilling ? share.get() : share.next(); };
    for (int i = 0; i < count; ++i)
    {
        const float shareA = follow (aloneA), shareB = follow (aloneB), shareOfBoth = follow (both);
        for (size_t c = 0; c < (size_t) a.channelsInUse; ++c)
            x[c][i] = shareA * x[c][i] + shareB * y[c][i] + shareOfBoth * mixed[c][i];
    }
}

void ChainMixer::mix (stereobuffer& a, stereobuffer& b, int count)
{
    sides[0].alignment.process (a, count);
    sides[1].alignment.process (b, count);
    for (size_t channel = 0; channel < (size_t) a.channelsInUse; ++channel)
    {
        float* const x = a.getChannels()[channel];
        float* const y = b.getChannels()[channel];
        sides[0].delay.process (x, count, (int) channel);
        sides[1].delay.process (y, count, (int) channel);

        glide<float>&gainA = sides[0].gains[channel], &gainB = sides[1].gains[channel];
        // Compared with the target, not the present gain, or a glide still under way would be
        // started anew by each block.
        if (const float target = getGain (sides[0], channel); gainA.getTarget() != target)
            gainA.glideTo (target, fadeLength);
        if (const float target = getGain (sides[1], channel); gainB.getTarget() != target)
            gainB.glideTo (target, fadeLength);
        for (int i = 0; i < count; ++i)
            x[i] = x[i] * gainA.next() + y[i] * gainB.next();
    }
}
