/*
 * Translates the circuit's parameters into settings for a SpectralDenoiser and replaces the whole
 * denoiser when one of them changes, since its buffers depend on the frame length.
 */
#include "circuit/basic/irdenoiser.h"

#include "common/decibels.h"

template <typename T>
void ir_denoiser<T>::declareParameters()
{
    this->declareParameter ("iFFTchunk", 1024, false);
    this->declareParameter ("fDenoiseThresholdDb", -64.0, false);
    this->declareParameter ("fDenoiseLimitDb", 32.0, false);
    this->declareParameter ("iRecoverSpectrum", 1, false);
    this->declareParameter ("iRealTime", 1, false);
}

template <typename T>
void ir_denoiser<T>::initFromParameters()
{
    DenoiserSettings settings;
    settings.frameLength = this->getParameter ("iFFTchunk");
    settings.noiseFloor = decibels::toGain (this->getParameter ("fDenoiseThresholdDb"));
    // The limit is stated as a positive attenuation, hence the minus: 32 dB become a gain of about
    // 0.025.
    settings.smallestGain = decibels::toGain (-double (this->getParameter ("fDenoiseLimitDb")));
    settings.recoverSpectrum = int (this->getParameter ("iRecoverSpectrum")) == 1;
    settings.realTime = int (this->getParameter ("iRealTime")) == 1;

    // Built before the lock is taken, because it allocates. After the swap it holds the old
    // denoiser, which is freed after the lock is released, as the lock was declared later.
    SpectralDenoiser<T> rebuilt (settings);
    const auto lock = this->lockAudio();
    std::swap (denoiser, rebuilt);
}

template <typename T>
bool ir_denoiser<T>::parameterChanged (const juce::String& name, const juce::var&)
{
    for (const auto* own : { "iFFTchunk", "fDenoiseThresholdDb", "fDenoiseLimitDb", "iRecoverSpectrum", "iRealTime" })
        if (name.equalsIgnoreCase (own))
            initFromParameters();
    return false;
}

template class ir_denoiser<float>;
template class ir_denoiser<double>;
