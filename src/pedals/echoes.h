#pragma once

#include "common/glide.h"
#include "dsp/breakpoints.h"
#include "fx/digitalfxcore.h"
#include "fx/fxglidingdelay.h"
#include "fx/fxhold.h"
#include "fx/fxmixlaw.h"

#include <algorithm>

// What the echo and reverb pedals have in common.

/** How many samples take as long as one at 44.1 or 48 kHz. */
inline float getSampleScale (float sampleRate) { return sampleRate / std::clamp (sampleRate, 44100.0f, 48000.0f); }

/** The mix knob of the echoes that play backwards or from tape. Its last tenth changes nothing. */
inline FxMixLaw<float> getEchoMix (float knob)
{
    static constexpr Breakpoint taper[] = { { 0, 0.000117 }, { 0.1, 0.0002511 }, { 0.2, 0.0568 }, { 0.3, 0.18 },
                                            { 0.4, 0.29 },   { 0.5, 0.4 },       { 0.6, 0.51 },   { 0.7, 0.68 },
                                            { 0.8, 0.82 },   { 0.9, 1 },         { 1, 1 } };
    auto law = FxMixLaw<float>::equalPower ((float) interpolateBreakpoints (taper, knob));
    law.wet *= 2.1f;
    return law;
}

/** How far behind its head a tape is read while a knob moves. The knob's smoothing sets off at full speed and ends with
   a jump over the rest of its way. Both would click, but a tape has some weight. */
class HeavyDelay
{
public:
    /** For each design() in which the time has changed. */
    void follow (const FxSetting<float>& milliseconds, float sampleRate, bool atOnce)
    {
        target = 0.001f * milliseconds.get() * sampleRate;
        weight = 0.03 * sampleRate;
        if (atOnce)
            place = target;
    }

    /** In samples. */
    float next() { return (float) (place += (target - place) / weight); }

private:
    double place = 1, target = 1; ///< samples
    double weight = 1;            ///< the samples in which it goes most of its way
};

/** In seconds, when an echo gets another time: the old one and the new one fade over. */
inline constexpr float echoFade = 0.2f;

/** Lets something fade along with them. Asked again for the same, it just goes on. */
inline void fadeTo (glide<float>& value, float target, int samples)
{
    if (value.getTarget() != target)
        value.glideTo (target, samples);
}

/** One reflection of a room: how late and how loud a line is heard. */
class Reflection
{
public:
    /** The delay counts in samples, and takes so many of them to get there. */
    void set (int newDelay, double newGain, int glideLength = 0)
    {
        delay.moveTo (newDelay, glideLength);
        gain = (float) newGain;
    }

    float read (const FxDelayLine<float>& line) { return gain * delay.read (line); }

private:
    FxGlidingDelay delay;
    float gain = 0;
};

/** How late the two sides of a stereo echo are, in samples. */
struct EchoTimes
{
    int left = 1, right = 1;
    bool areApart = false;
};

/** The ratio halves the time on the left at 0 and on the right at 1; around the middle both sides are equal. */
inline EchoTimes getEchoTimes (float longest, float ratio)
{
    constexpr float stretch = 1.010101f; // what the dead zone takes away
    const bool areApart = ratio < 0.495f || ratio >= 0.505f;
    const float place = !areApart ? 0.5f : ratio < 0.5f ? ratio * stretch : 1 - (1 - ratio) * stretch;
    const auto toSamples = [longest] (float share) { return std::max (1, (int) (std::min (share, 1.0f) * longest)); };
    return { toSamples (0.5f + place), toSamples (1.5f - place), areApart };
}

/** Mixes two sides into each other: a width of 1 leaves them as they are, 0 makes them one. */
class SideBlend
{
public:
    void setWidth (float width) { share = 0.5f - 0.5f * width * width; }

    void process (float& left, float& right) const
    {
        const float difference = share * (left - right);
        left -= difference;
        right += difference;
    }

private:
    float share = 0;
};
