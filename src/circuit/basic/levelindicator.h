/*
 * Hands the input through unchanged while following its level. Each channel is rectified and
 * smoothed by two low-passes in a row, and the result is kept in envelope. A meter asks for the
 * levels as if they were parameters, and getParameterRaw works out the decibels at that moment, so
 * the logarithm costs nothing per sample.
 */
#pragma once

#include "circuit/standard_digital.h"
#include "common/decibels.h"
#include "dsp/genfilter.h"

#include <array>
#include <cmath>

/** Passes its input on and measures its level for a meter. */
template <typename T>
class simple_level_indicator : public standard_digital<T>
{
public:
    explicit simple_level_indicator (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "In" });
        this->nameOutputs ({ "Out" });
    }

    void declareParameters() override
    {
        this->declareParameter ("m_fLP", 100.0, false);
        // This and the next one are declared so that the names exist; getParameterRaw answers them
        // from the envelope.
        this->declareParameter ("m_fLevelsLeft", 0.0, false);
        this->declareParameter ("m_fLevelsRight", 0.0, false);
        this->declareParameter ("m_fNormalizationDb", 0.0, false);
    }

    void initFromParameters() override
    {
        envelope = {};
        setSmoothing();
        normalisation = static_cast<T> (double (this->getParameter ("m_fNormalizationDb")));
    }

    bool parameterChanged (const juce::String& name, const juce::var& value) override
    {
        {
            // The block ends the lock before the base class is called.
            const auto lock = this->lockAudio();
            if (name == "m_fLP")
                setSmoothing();
            else if (name == "m_fNormalizationDb")
                normalisation = static_cast<T> (double (this->getParameter (name)));
        }
        return standard_digital<T>::parameterChanged (name, value);
    }

    /** The levels in decibels. What the parameter tree holds under these names never changes. */
    juce::var getParameterRaw (const juce::String& name) override
    {
        if (name.equalsIgnoreCase ("m_fLevelsLeft"))
            return levelOf (0);
        if (name.equalsIgnoreCase ("m_fLevelsRight"))
            return levelOf (1);
        return II_circuit::getParameterRaw (name);
    }

    // Measures channel 0 alone, so in mono the right level stays at what it last was.
    void processMono() override
    {
        const float x = this->in (0).left;
        measure (x, 0);
        this->out (0).set (x);
    }

    void processStereo() override
    {
        const auto x = this->in (0);
        measure (x.left, 0);
        measure (x.right, 1);
        this->out (0) = x;
    }

private:
    void setSmoothing()
    {
        const double hz = this->getParameter ("m_fLP");
        for (auto& filter : smoothing)
            filter.setLowPass (this->sampleRate, hz, 0.7);
    }

    void measure (float x, int channel)
    {
        // Averages the magnitude and doesn't hold peaks: a steady sine with a peak of 1 reads
        // about 0.637, or -3.9 dB. The filters keep a history per channel, so the two sides can
        // share them.
        const T smoothed = smoothing[0].processSample (std::abs (static_cast<T> (x)), channel);
        envelope[static_cast<size_t> (channel)] = smoothing[1].processSample (smoothed, channel);
    }

    double levelOf (size_t channel) const
    {
        const T floor = T (3.783558213399374e-07); // about -128 dB: what silence reads
        const T level = envelope[channel] + floor;
        // With a Q of 0.7 the filters swing a little past their goal, so after a loud passage the
        // envelope may dip below zero, where there is no logarithm. An envelope of 0.5 gives about
        // -6 dB before the normalisation is added.
        const T dB = level > 0 ? T (decibels::perNeper) * std::log (level) : T (decibels::silence);
        return dB + normalisation;
    }

    std::array<genfilter<T>, 2> smoothing;
    std::array<T, 2> envelope{};
    T normalisation = 0;
};
