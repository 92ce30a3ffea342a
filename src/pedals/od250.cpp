/*
 * Shapes the bass of the note, clips it in an oversampled fuzz and evens out the treble
 * afterwards. Only the fuzz runs at the higher rate; the filters around it and the sag use the
 * plain one. The gain knob sets both the drive and the bass cut, so the two move together, while
 * the level is applied last.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxoversampler.h"
#include "pedals/transistorfuzz.h"

// In decibels this runs from -39 at 0 through -15 at 0.5 to -6 at 1.
static constexpr Breakpoint gainTaper[] = { { 0, 0.01122018454301963 },   { 0.2, 0.1 },
                                            { 0.4, 0.1412537544622754 },  { 0.5, 0.1778279410038923 },
                                            { 0.6, 0.28183829312644537 }, { 0.8, 0.3981071705534972 },
                                            { 1, 0.5011872336272722 } };

/** An overdrive that loses bass as it gains drive. */
template <typename T>
class SESP_DOD250 final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        for (auto* filter : { &input, &bassCut, &coupling })
            filter->reset();
        sag.reset();
        oversampler.reset();
        fuzz.reset();
        output.reset();
    }

private:
    void prepare() override
    {
        const double rate = this->getSampleRate();
        oversampler.design (rate);
        // Needs the rate of the oversampler, which therefore has to be designed before.
        fuzz.prepare (oversampler.getRate(),
                      { .firstClipper = 7, .laterClippers = 6, .secondGain = -3.1622776601683795 });
        input.design ({ rate, FxFirstOrderFilter::highPass, 5 });
        coupling.design ({ rate, FxFirstOrderFilter::highPass, 15 });
        sag.design (rate);
        output.design ({ rate, FxBiquad::highShelf, 3500, 1.3, 0.7, -2.15 });
    }

    void design() override
    {
        if (gain.hasChanged())
        {
            const double x = gain.get();
            fuzz.setDrive (x, interpolateBreakpoints (gainTaper, x));
            // A fitted curve for the corner of the bass cut: about 2.8 Hz at 0, 33 Hz at 0.5 and
            // 360 Hz at 1. Its steep end takes most of the bass away just before full gain.
            const double hz = 2.7573 + x * (-55.546656899999995 +
                                            x * (555.6548431 + x * (-1143.8788430999998 + x * 1000.7349568999999)));
            bassCut.design ({ this->getSampleRate(), FxFirstOrderFilter::highPass, hz });
        }
        // Outside the condition, because the level can move while the gain rests. Squaring makes
        // the knob finer at the bottom: 0.5 gives 0.1 and 1 gives 0.4.
        outputLevel = T (0.4) * level.get() * level.get();
    }

    T process (T x) override
    {
        // The calls run from the inside out: input filter, bass cut, coupling, then sag, so the
        // sag sees the note with its bass already reduced.
        x = sag.process (coupling.process (bassCut.process (input.process (T (1.57) * x))));
        x = oversampler.process (x, [this] (T u) { return fuzz.process (u); });
        return outputLevel * output.process (x);
    }

    FxSetting<T> level{ *this, "fLevel", 0.5, fxGlide }, gain{ *this, "fGain", 0.5, fxGlide };

    FxOversampler<T> oversampler;
    FxFirstOrderFilter input, bassCut, coupling;
    SaggingInput sag;
    TransistorFuzz<T> fuzz;
    FxBiquad output;
    T outputLevel = 0;
};

void registerDOD250SESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_DOD250> (registry, "DOD250SESP_circuit",
                               { "OD250 Overdrive", "SESPFXModels", "OD250 Overdrive Circuit", "220422" });
}
