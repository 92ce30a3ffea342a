/*
 * Plays the input back after a fixed or tempo-synced time, with an optional inversion.
 * allocateLine sizes the line, updateDelayTime works out the delay within it and updatePolarity
 * sets a sign that glides for each side. processChannel joins the three for one sample, and
 * parameterChanged repeats only the step that a setting concerns, under the audio lock.
 */
#pragma once

#include "circuit/basic/channelcircuit.h"
#include "circuit/temposync.h"
#include "common/glide.h"
#include "effects/modulation/glidingdelay.h"

#include <array>

/** A plain delay: no feedback and no mix, which are other circuits. */
template <typename T>
class delay_circuit final : public ChannelCircuit<T, delay_circuit<T>>
{
public:
    explicit delay_circuit (const CircuitSetup& setup) : ChannelCircuit<T, delay_circuit<T>> (setup, "In", "Out") {}

    void declareParameters() override
    {
        this->declareParameter ("fDelayLineAllocateMS", 100.0, false);
        this->declareParameter ("fDelayLineCurrentMS", 0.0, false);
        this->declareParameter ("iPhaseInvert", 0, false);
        this->declareParameter ("iSync", 0, false);
        this->declareParameter ("iSyncIndex", 0, false);
    }

    void initFromParameters() override
    {
        const auto lock = this->lockAudio();
        allocateLine();
        updatePolarity (0);
    }

    bool parameterChanged (const juce::String& name, const juce::var&) override
    {
        const auto lock = this->lockAudio();
        if (name.equalsIgnoreCase ("fDelayLineAllocateMS"))
            allocateLine();
        else if (name.equalsIgnoreCase ("fDelayLineCurrentMS") || isTempoSetting (name))
            updateDelayTime();
        else if (name.equalsIgnoreCase ("iPhaseInvert"))
            updatePolarity (256);
        return false;
    }

    void reset() override { line.clear(); }
    /** The whole line, since a knob may reach for any part of it. */
    double getEchoSeconds() const override { return line.getLength() / this->sampleRate; }

    /** The right side goes along, so that it knows its echoes when the module turns to stereo. */
    void processMono() override
    {
        const T x = this->in (0).left;
        processChannel (x, 1);
        this->out (0).set (processChannel (x, 0));
    }

    T processChannel (T x, int channel) { return polarity[(size_t) channel].next() * line.process (x, time, channel); }

private:
    void allocateLine()
    {
        line.setLength (int (numericSetting (*this, "fDelayLineAllocateMS", 1.0, 5000.0) * 0.001 * this->sampleRate));
        // The line must have its new length by now, because the delay is limited by it. The jumps
        // then put both channels straight on the new time.
        updateDelayTime();
        for (const int channel : { 0, 1 })
            line.jumpTo (time, channel);
    }

    void updateDelayTime()
    {
        const auto synced = syncedMilliseconds (*this);
        // The knob serves as the fallback when there is no synced time or when it is not finite.
        const double ms = synced && std::isfinite (*synced) ? *synced : numericSetting (*this, "fDelayLineCurrentMS");
        // At 44.1 kHz, 10 ms gives 441 samples. A setting of 0 ms still delays by one sample, and
        // a line of 4410 samples allows 4409 at most.
        time = withinLimits (std::floor (ms * 0.001 * this->sampleRate), 1.0, line.getLength() - 1.0);
        line.jumpOverSilence (time);
    }

    void updatePolarity (int glideLength)
    {
        // With a length of 256 samples the sign passes through zero on its way between 1 and -1,
        // which avoids a click. initFromParameters passes 0, so that the sound starts with the
        // right sign.
        for (auto& side : polarity)
            side.glideTo (wholeSetting (*this, "iPhaseInvert") != 0 ? T (-1) : T (1), glideLength);
    }

    GlidingDelay<T> line;
    double time = 1; ///< in whole samples
    std::array<glide<T>, 2> polarity;
};
