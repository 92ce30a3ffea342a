#pragma once

#include <algorithm>
#include <atomic>

#include "circuit/standard_digital.h"
#include "dsp/genfilter.h"
#include "models/cabinet/cabinetlibrary.h"
#include "models/cabinet/compositeimpulseengine.h"
#include "models/cabinet/cutsmoother.h"
#include "models/cabinet/microphoneproximity.h"

/** A cabinet from the library, recorded at a chosen place and heard through a chosen microphone at a chosen distance,
    with its horn and its port where it has them. It tells the power stage in front of it how its speaker loads it. */
template <typename T>
class convolution_circuit_ext : public standard_digital<T>
{
public:
    explicit convolution_circuit_ext (const CircuitSetup& setup);

    void declareParameters() override;
    void prepareStage3() override
    {
        if (this->sampleRate <= 0)
            loadCabinetAndMike (false);
    }
    void applyParameters() override { loadCabinetAndMike (false); }
    void initFromParameters() override;
    void reset() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;
    juce::var getParameterRaw (const juce::String& name) override;
    processRoutine getProcessRoutine (bool mono) override;

    void processMono() override { this->out (0).set (process (this->in (0).left, 0, nextFadeGain())); }
    void processStereo() override
    {
        const auto& input = this->in (0);
        const T fade = nextFadeGain(), left = process (input.left, 0, fade); // which moves the glides on
        this->out (0).set (left, process (input.right, 1, fade));
    }

private:
    void processMonoPostFiltered()
    {
        this->out (0).set (postFilter (process (this->in (0).left, 0, nextFadeGain()), 0));
    }
    void processStereoPostFiltered()
    {
        const auto& input = this->in (0);
        const T fade = nextFadeGain(), left = process (input.left, 0, fade);
        this->out (0).set (postFilter (left, 0), postFilter (process (input.right, 1, fade), 1));
    }

    T process (float x, int channel, T fade)
    {
        return smoother.process (fade * proximity.process (mixer.processSample (x, channel), channel), channel);
    }
    T postFilter (T x, int channel)
    {
        return postFilters[0].onePoleStep (postFilters[1].onePoleStep (x, channel), channel);
    }

    T nextFadeGain() { return fadeGain = std::min (fadeGain + fadeStep, T (1)); }
    void setFade (bool startsFromSilence)
    {
        fadeGain = startsFromSilence ? T (0) : T (1);
        fadeStep = startsFromSilence ? T (0.001) : T (0);

        if (startsFromSilence)
            smoother.cut();
        else
            smoother.clear();
    }

    void loadCabinetAndMike (bool fadeIn);
    /** Takes over the cabinet's own filters, and the shelf that belongs to the place of the recording. */
    void takeMeta (const cabinetLibrary::CabinetMeta& meta);
    void updateProximityFilter (int glideLength);
    void takeFirstRecording();
    /** Puts the next item of the library into a parameter and loads it. */
    void stepLibraryItem (const juce::String& parameter, cabinetLibrary::Kind kind, int step);

    compositeImpulseEngine mixer;
    MicrophoneProximity<T> proximity; ///< its shelf depends on where the microphone stood for the recording
    genfilter<T> postFilters[2];
    CutSmoother<T> smoother;
    T fadeGain = 1, fadeStep = 0;

    double positionDistance = -1; ///< inches that the place on the cabinet adds; below 0 when unknown

    // The panel asks for these while another cabinet is loaded.
    std::atomic<cabinetLibrary::Hearing> hearing{ cabinetLibrary::Hearing::unknown };
    std::atomic<bool> hornAvailable{ false }, portAvailable{ false }, hornEnabled{ false };
};

extern template class convolution_circuit_ext<float>;
extern template class convolution_circuit_ext<double>;
