#pragma once

#include "amps/audiofilter.h"
#include "amps/digitalampcore.h"
#include "amps/simulation/campsimprocessasrtas.h"
#include "amps/vexmoormodels.h"
#include "fx/fxmutedchange.h"
#include "fx/springreverb.h"

/** What the engine has for a knob: a number or a switch. */
struct AmpEngineKnob
{
    AmpControl control;
    double CAmpSimAlgorithmProcess::*value;
    bool CAmpSimAlgorithmProcess::*isOn;
};

/** One of forty amplifiers: the simulation engine with the knobs, the channels and the spring reverb of its type. */
template <typename T>
class VexmoorAmp final : public DigitalAmpCore<T>
{
public:
    /** The type name says which amplifier it is. */
    explicit VexmoorAmp (const juce::String& typeName);

    T processSample (T x) override;
    void setParameter (const juce::String& name, T value) override;

    /** The level tweak answers with the level of the channel: it is set for good. */
    bool getReadoutValue (const juce::String& name, T& value) override;

    bool swingsInTime() const override { return tremoloClock == 2; }
    void reset() override;

private:
    void prepare() override;
    void design() override;

    void loadChannel();
    void setChannelValue (AmpKnob, int changedChannel, double value);
    void setCommonValue (AmpKnob, double value);
    bool store (const AmpEngineKnob&, double value);
    void setTremoloRate();

    void designShelf();

    const VexmoorModelRecord& model;
    const bool hasReverb = model.has (AmpKnob::reverb);
    CAmpSimProcessASRTAS engine;
    std::array<std::array<double, ampChannelCount>, ampChannelKnobCount> values{};
    double tremoloSpeed = 5.5, tremoloDepth = 1, tempo = 120;
    bool tremoloSynced = false;
    int tremoloNote = 10;
    std::atomic<int> tremoloClock{ 0 }; ///< what it follows: 0 nothing, since it is off; 1 its own speed; 2 the tempo

    int channel = 0, wantedChannel = 0;
    bool wasHeard = false; ///< since the last preparation
    FxMutedChange channelChange;

    FxSmoothedValue<T> master{ T (0.5) }, resonance{ T (0.5) };
    FxSmootherTiming<T> timing;
    crvRD::AudioFilter shelf;
    SESP_SpringReverb<T> reverb;
    double reverbMix = 0;
    int samplesToReverbRest = 0; ///< turned down for long enough the springs cost nothing
};

extern template class VexmoorAmp<float>;
extern template class VexmoorAmp<double>;
