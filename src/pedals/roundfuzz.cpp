#include "fx/fxcorecircuit.h"
#include "fx/fxenvelope.h"
#include "fx/fxoversampler.h"
#include "pedals/drivestages.h"
#include "pedals/pedals.h"

static constexpr Breakpoint fuzzTaper[] = { { 0, 0.025118864315095794 },  { 0.2, 0.11220184543019633 },
                                            { 0.4, 0.15848931924611134 }, { 0.5, 0.19952623149688792 },
                                            { 0.6, 0.31622776601683794 }, { 0.8, 0.4466835921509631 },
                                            { 1, 0.5623413251903491 } };

/** A fuzz that clips hard, and the more to one side the louder it is played. */
template <typename T>
class SESP_Round_Fuzz final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        for (auto* filter : { &input, &blocker, &bassCut, &trebleCut })
            filter->reset();
        sag.reset();
        loudness.reset();
        charge = 0;
    }

private:
    void prepare() override
    {
        const double rate = this->getSampleRate();
        oversampler.design (rate);
        const double fast = oversampler.getRate();
        input.design ({ rate, FxFirstOrderFilter::highPass, 98.7, 0.12 });
        sag.design (rate);
        blocker.design ({ fast, FxFirstOrderFilter::highPass, 25.42 });
        trebleCut.design ({ fast, FxFirstOrderFilter::lowPass, 12200, 0.32 });
        loudness.design (T (rate), 1, 10);
        biasShift.update ({ .kind = 8 });

        FxOnePoleLowpass lowpass;
        lowpass.design (fast, 4500, -firstStageGain);
        pole = T (-lowpass.a1);
        inputGain = T (lowpass.b0);
    }

    void design() override
    {
        if (volume.hasChanged())
        {
            const T square = volume.get() * volume.get();
            level = T (0.5) * square;
            bassCut.design ({ oversampler.getRate(), FxFirstOrderFilter::highPass, 1 + 139 * square });
        }
        if (fuzz.hasChanged())
        {
            const double taper = interpolateBreakpoints (fuzzTaper, fuzz.get());
            drive = inputGain * T (std::pow (10, 2.65 * (1 - taper) + 4.1 * taper));
            const T bias = T (interpolateBreakpoints (clipperBias, fuzz.get()));
            shift = bias - biasShift.evaluate (bias);
        }
    }

    T process (T x) override
    {
        x = drive * sag.process (input.process (x));
        x += T (0.65) * loudness.follow (std::abs (x));
        return level * oversampler.process (x,
                                            [this] (T u)
                                            {
                                                charge = std::clamp (u + pole * charge + shift, T (-1), T (1));
                                                return trebleCut.process (bassCut.process (blocker.process (charge)));
                                            });
    }

    FxSetting<T> volume{ *this, "fVolume", 0.5, fxGlide }, fuzz{ *this, "fFuzz", 0.5, fxGlide };

    FxOversampler oversampler;
    FxFirstOrderFilter input, blocker, bassCut, trebleCut;
    SaggingInput sag;
    FxEnvelopeFollower<T> loudness;
    FxLookupTable<T> biasShift;
    T pole = 0, inputGain = 0, drive = 0, shift = 0, level = 0;
    T charge = 0;
};

void registerRoundFuzzCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Round_Fuzz> (
        registry, "RoundFuzz_circuit",
        { "Round Fuzz Distortion", "SESPFXModels", "Round Fuzz Distortion Circuit", "220704" });
}
