/*
 * Multiplies the sound by a wave between 0 and 1, at the oversampler's higher rate. design() needs
 * that rate, so prepare() has to set up the oversampler first. The tone knob does two things: it
 * brightens the low-pass behind the chopping and bends the wave from smooth to square.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxfilters.h"
#include "fx/fxoversampler.h"

/** Chops the sound with a fast wave, smooth or square, which turns notes into bells and robots. */
template <typename T>
class SESP_GonkRingmod final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        oversampler.reset();
        lowPass.reset();
    }

private:
    void prepare() override
    {
        oversampler.design (this->getSampleRate());
        phase = 0;
    }

    void design() override
    {
        // With a step of at most 2, the single subtraction in moveCarrier() is enough to bring the
        // phase back to 1 or less.
        step = std::clamp (4.0 * carrier.get() / oversampler.getRate(), 0.0, 2.0);
        // The square gives the lower half of the knob finer control: 0, 0.5 and 1 make 2000, 5500
        // and 14000 Hz.
        if (tone.hasChanged())
            lowPass.design (oversampler.getRate(), 2000 + 12000 * (double) tone.get() * (double) tone.get());
    }

    T process (T x) override
    {
        const T edge = tone.get(), share = mix.get();
        return oversampler.process (x,
                                    [&] (T u)
                                    {
                                        const T chopped = lowPass.process (u * moveCarrier (edge));
                                        return u + share * (chopped - u);
                                    });
    }

    /** The next value of the wave, 0 to 1. */
    T moveCarrier (T edge)
    {
        phase += step;
        if (phase > 1)
            phase -= 2;
        const T triangle = T (2 * std::abs (phase) - 1);
        // Flat at both ends, much like a sine: a triangle of -1, 0, 0.5 and 1 gives 0, 0.5,
        // 0.84375 and 1.
        const T smooth = triangle * (T (0.75) - T (0.25) * triangle * triangle) + T (0.5);
        const T square = triangle > 0 ? T (1) : T (0);
        return smooth + edge * (square - smooth);
    }

    FxSetting<T> carrier{ *this, "fRate", 500 }, mix{ *this, "fMix", 0.5, fxGlide }, tone{ *this, "fTone", 0.5 };

    FxOversampler<T> oversampler;
    FxOnePoleLowpass lowPass;
    double phase = 0, step = 0; ///< two for a whole wave
};

void registerGonkRingmodCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_GonkRingmod> (registry, "GonkRingmod_circuit",
                                    { "Gonkulator RingMod", "SESPFXModels", "Gonkulator RingMod Circuit", "220816" });
}
