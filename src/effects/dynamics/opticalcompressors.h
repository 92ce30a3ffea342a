/*
 * Wraps optical compressor cells as circuits with named parameters. In both classes the settings
 * are read through numericSetting and handed to one cell under the audio lock, first as a whole by
 * prepare in initFromParameters, later singly by the setters in parameterChanged. The samples then
 * run through that cell, with the channel number telling left from right. The feedback class takes
 * audio alone, while the other has a second input that drives the light.
 */
#pragma once

#include "circuit/basic/channelcircuit.h"
#include "circuit/numericsetting.h"
#include "dsp/optocompressor.h"

/** An optical compressor that listens to its own output. The cells behind it sound different and have other defaults.
 */
template <typename T, class Cell>
class FeedbackCompressor final : public ChannelCircuit<T, FeedbackCompressor<T, Cell>>
{
public:
    explicit FeedbackCompressor (const CircuitSetup& setup)
        : ChannelCircuit<T, FeedbackCompressor<T, Cell>> (setup, "In", "Out")
    {
    }

    void declareParameters() override
    {
        /* The third cell starts with amount 0.25, bass 10 Hz and attack 15 ms; the other two start
           with 0, 80 Hz and 20 ms. The choice is made at compile time from the cell type, so a new
           cell gets the second set unless it is named here. */
        constexpr bool isTheSubtleOne = std::is_same_v<Cell, simpleOptoCompressor3>;
        this->declareParameter ("fThresholdLin01", 0.08, false);
        this->declareParameter ("fGainDb", 4.0, false);
        this->declareParameter ("fAmountLin01", isTheSubtleOne ? 0.25 : 0.0, false);
        this->declareParameter ("fBassHz", isTheSubtleOne ? 10 : 80, false);
        this->declareParameter ("fAttackMs", isTheSubtleOne ? 15.0 : 20.0, false);
    }

    void initFromParameters() override
    {
        /* The values go in by position, so their order must match the fields of OptoSettings. They
           are read before the lock is taken, so the lock is held for prepare alone. */
        const OptoSettings settings{ threshold(), gainDb(), amount(), bassHz(), attackMs() };
        const auto lock = this->lockAudio();
        cell.prepare (this->sampleRate, true, settings);
    }

    bool parameterChanged (const juce::String& name, const juce::var&) override
    {
        /* The audio code uses the same cell, so the setters run under the lock. The tests compare
           only the start of the name, which works because no parameter name here begins with
           another. */
        const auto lock = this->lockAudio();
        if (name.startsWithIgnoreCase ("fThresholdLin01"))
            cell.setThreshold (threshold());
        else if (name.startsWithIgnoreCase ("fGainDb"))
            cell.setGainDb (gainDb());
        else if (name.startsWithIgnoreCase ("fAmountLin01"))
            cell.setAmount (amount());
        else if (name.startsWithIgnoreCase ("fBassHz"))
            cell.setBassHz (bassHz());
        else if (name.startsWithIgnoreCase ("fAttackMs"))
            cell.setAttackMs (attackMs());
        return false;
    }

    void reset() override { cell.reset(); }

    T processChannel (float x, int channel) { return cell.processSample (x, channel); }

private:
    float threshold() { return float (numericSetting (*this, "fThresholdLin01", -10.0, 10.0)); }
    float gainDb() { return float (numericSetting (*this, "fGainDb", decibels::silence, 120.0)); }
    float amount() { return float (numericSetting (*this, "fAmountLin01", 0.0)); }
    float bassHz() { return float (numericSetting (*this, "fBassHz")); }
    float attackMs() { return float (numericSetting (*this, "fAttackMs")); }

    Cell cell;
};

/* The aliases leave only the sample type open, so they can be registered like circuit templates
   with one parameter. */
template <typename T>
using simplified_optical_compressor = FeedbackCompressor<T, simpleOptoCompressor>;
template <typename T>
using simplified_optical_compressor2 = FeedbackCompressor<T, simpleOptoCompressor2>;
template <typename T>
using simplified_optical_compressor3 = FeedbackCompressor<T, simpleOptoCompressor3>;

/** An optical compressor without colour. Its light follows the second input, which wants a rectifier or a follower. */
template <typename T>
class simplified_optical_compressor4 final : public standard_digital<T>
{
public:
    explicit simplified_optical_compressor4 (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "InAudio", "InControl" });
        this->nameOutputs ({ "Out" });
    }

    void declareParameters() override
    {
        this->declareParameter ("fCompressorLin01", 0.5, false);
        this->declareParameter ("fGainLin01", 0.5, false);
        this->declareParameter ("fLDRSpeedCoeff", 1.0, false);
        this->declareParameter ("fLDROhmCoeff", 10.0, false);
        this->declareParameter ("fLDRLuminosityCoeff", 1.0, false);
        this->declareParameter ("fOpampGainOhm", 500000.0, false);
        this->declareParameter ("fOpampCompressorOhm", 110000.0, false);
    }

    void initFromParameters() override
    {
        /* Designated initialisers must follow the order in which FlatOptoSettings declares its
           fields. The ohm coefficient gets a lower limit of 0.001 instead of zero, and the two
           op-amp resistances an upper limit of 1e9 instead of the 1e6 that read uses by default. */
        const FlatOptoSettings settings{
            .compressor = read ("fCompressorLin01"),
            .gain = read ("fGainLin01"),
            .speed = read ("fLDRSpeedCoeff"),
            .ohmCoefficient = read ("fLDROhmCoeff", 1e-3f),
            .luminosity = read ("fLDRLuminosityCoeff"),
            .gainOhm = read ("fOpampGainOhm", 0.0f, 1e9f),
            .inputOhm = read ("fOpampCompressorOhm", 0.0f, 1e9f),
        };
        const auto lock = this->lockAudio();
        cell.prepare (this->sampleRate, settings);
    }

    bool parameterChanged (const juce::String& name, const juce::var&) override
    {
        const auto lock = this->lockAudio();
        if (name.startsWithIgnoreCase ("fCompressorLin01"))
            cell.setCompressor (read ("fCompressorLin01"));
        else if (name.startsWithIgnoreCase ("fGainLin01"))
            cell.setGain (read ("fGainLin01"));
        else if (name.startsWithIgnoreCase ("fLDRSpeedCoeff"))
            cell.setLdrSpeed (read ("fLDRSpeedCoeff"));
        else if (name.startsWithIgnoreCase ("fLDRLuminosityCoeff"))
            cell.setLdrLuminosity (read ("fLDRLuminosityCoeff"));
        return false;
    }

    void reset() override { cell.reset(); }

    void processMono() override { this->out (0).set (cell.processSample (this->in (0).left, this->in (1).left, 0)); }

    void processStereo() override
    {
        const auto audio = this->in (0), light = this->in (1);
        /* The left result goes into a local first, because C++ leaves the order in which function
           arguments are evaluated open. This way channel 0 is processed before channel 1. */
        const float left = cell.processSample (audio.left, light.left, 0);
        this->out (0).set (left, cell.processSample (audio.right, light.right, 1));
    }

private:
    float read (const char* name, float low = 0.0f, float high = 1e6f)
    {
        return float (numericSetting (*this, name, low, high));
    }

    flatOptoCompressor cell;
};
