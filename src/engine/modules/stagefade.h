#pragma once

#include "engine/modules/stereobuffer.h"

/** Switches a stage of the sound without a click: for a moment both sides of it are heard. What the stage itself hears
    comes and goes as gently, or an echo behind the switch would repeat a cut. What was heard plays on until a stage
    with a look-ahead has something to play.

    Once a block: set(), and unless isOff() the stage plays; while isFading() it stands between begin() and end(). */
class StageFade
{
public:
    void prepare (double sampleRate) { step = sampleRate > 0.0 ? (float) (1.0 / (seconds * sampleRate)) : 1.0f; }

    /** `delay` is by how many samples the stage holds the sound back. */
    void set (bool shouldBeOn, int delay = 0)
    {
        if (shouldBeOn && !isOn)
            filling = delay;
        isOn = shouldBeOn;
    }
    /** Without a fade. */
    void jumpTo (bool shouldBeOn)
    {
        isOn = shouldBeOn;
        inputGain = gain = isOn ? 1.0f : 0.0f;
    }

    bool isOff() const { return !isOn && inputGain == 0.0f; }
    bool isFading() const { return isOn ? gain != 1.0f : inputGain != 0.0f; }

    /** Keeps what plays in front of the stage, and fades what the stage hears. */
    void begin (stereobuffer& block, stereobuffer& dry, int count) const
    {
        dry.copyFrom (block, count);
        fadeInput (block, count);
    }

    void fadeInput (stereobuffer& block, int count) const
    {
        for (float* channel : block.getChannels())
            for (int i = 0; channel != nullptr && i < count; ++i)
                channel[i] *= move (inputGain, isOn, i);
    }

    /** Mixes both sides. */
    void end (stereobuffer& block, stereobuffer& dry, int count)
    {
        const int channels = std::max (block.channelsInUse, dry.channelsInUse);
        block.setChannels (channels, count);
        dry.setChannels (channels, count);
        const auto wet = block.getChannels(), past = dry.getChannels();
        const int filled = std::min (filling, count);
        for (const auto& [from, to, isHeard] : { std::tuple (0, filled, false), { filled, count, isOn } })
        {
            for (size_t c = 0; c < (size_t) channels; ++c)
                for (int i = from; i < to; ++i)
                    wet[c][i] = past[c][i] + (wet[c][i] - past[c][i]) * move (gain, isHeard, i - from);
            gain = move (gain, isHeard, to - from - 1);
        }
        filling -= filled;
        inputGain = move (inputGain, isOn, count - 1);
    }

private:
    static constexpr double seconds = 0.015;

    float move (float from, bool isRising, int sample) const
    {
        return std::clamp (from + (isRising ? step : -step) * (float) (sample + 1), 0.0f, 1.0f);
    }

    bool isOn = true;
    float inputGain = 1.0f, gain = 1.0f, step = 1.0f; ///< of what the stage hears, and of what is heard of it
    int filling = 0;                                  ///< samples until it has something to play
};

/** A small stage with its switch. What is switched off rings out unheard, then it costs nothing. */
class StageSwitch
{
public:
    /** The first block then finds the stage as it is switched. */
    void prepare (double sampleRate)
    {
        fade.prepare (sampleRate);
        isNew = true;
        ringLength = (int) (ringSeconds * sampleRate);
        ringLeft = 0;
    }

    /** For a stage that isn't heard at the moment, whether it is switched on or not. */
    void hide() { fade.jumpTo (false); }

    struct Straight
    {
        void operator() (stereobuffer&) const {}
    };

    /** `dry` is room for a block. What passes the stage by may take a detour, which hears every block. `delay` is by
        how many samples the stage holds the sound back. */
    template <typename Stage, typename Detour = Straight>
    void process (bool isOn, stereobuffer& block, stereobuffer& dry, int count, Stage&& stage, Detour&& detour = {},
                  int delay = 0)
    {
        fade.set (isOn, delay);
        if (std::exchange (isNew, false))
            fade.jumpTo (isOn);
        if (fade.isOff())
        {
            if (ringLeft > 0)
            {
                ringLeft -= count;
                dry.silence (count);
                stage (dry);
            }
            return detour (block);
        }

        ringLeft = ringLength;
        if (!fade.isFading())
        {
            if constexpr (!std::is_same_v<Detour, Straight>)
            {
                dry.copyFrom (block, count);
                detour (dry);
            }
            return stage (block);
        }
        fade.begin (block, dry, count);
        detour (dry);
        stage (block);
        fade.end (block, dry, count);
    }

private:
    static constexpr double ringSeconds = 10.0; ///< until the slowest of them, the light of a compressor, has gone out

    StageFade fade;
    bool isNew = true;
    int ringLength = 0, ringLeft = 0;
};
