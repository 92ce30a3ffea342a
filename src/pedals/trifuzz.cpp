/*
 * Makes a mono fuzz from an input stage that sags, the stages of TransistorFuzz and a tone filter.
 * The fuzz and the tone filter run inside the oversampler and are designed for its rate, while the
 * input, the sag and the output filter run at the plain one. prepare() sets up the oversampler
 * first, because the fuzz needs its rate, and design() then fills in what depends on the knobs.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxoversampler.h"
#include "pedals/transistorfuzz.h"

static constexpr Breakpoint sustainTaper[] = { { 0, 0.025118864315095794 },
                                               { 0.2, 0.19952623149688792 },
                                               { 0.4, 0.28183829312644537 },
                                               { 0.5, 0.35481338923357547 },
                                               { 0.6, 0.5623413251903491 },
                                               { 0.8, 0.7943282347242815 },
                                               { 1, 1 } };
static constexpr Breakpoint toneTaper[] = { { 0, 0.02 },   { 0.1, 0.05 }, { 0.2, 0.11 }, { 0.3, 0.23 },
                                            { 0.4, 0.37 }, { 0.5, 0.51 }, { 0.6, 0.65 }, { 0.7, 0.76 },
                                            { 0.8, 0.91 }, { 0.9, 0.98 }, { 1, 1 } };
// Loudest in the middle and the same at both ends, where it drops to 0.912.
static constexpr Breakpoint toneLevel[] = { { 0, 0.9120108393559098 },   { 0.2, 0.9120108393559098 },
                                            { 0.4, 0.9772372209558107 }, { 0.5, 1 },
                                            { 0.6, 0.9772372209558107 }, { 0.8, 0.9120108393559098 },
                                            { 1, 0.9120108393559098 } };

/** A fuzz with long sustain and a scooped tone. */
template <typename T>
class SESP_Tri_Fuzz final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        input.reset();
        sag.reset();
        oversampler.reset();
        fuzz.reset();
        toneStack.reset();
        output.reset();
    }

private:
    void prepare() override
    {
        const double rate = this->getSampleRate();
        oversampler.design (rate);
        fuzz.prepare (oversampler.getRate(),
                      { .firstClipper = 8, .laterClippers = 4, .secondGain = -6.309573444801933 });
        input.design ({ rate, FxFirstOrderFilter::highPass, 5 });
        sag.design (rate);
        output.design ({ rate, FxFirstOrderFilter::highPass, 4 });
    }

    void design() override
    {
        // The knob goes in twice: as it is, for the first stage, and through the taper, as the
        // level for the later ones. At 0.5 that level is 0.355, and at 0 it is still 0.025, so the
        // fuzz never closes fully.
        if (sustain.hasChanged())
            fuzz.setDrive (sustain.get(), interpolateBreakpoints (sustainTaper, sustain.get()));
        if (tone.hasChanged())
        {
            // The filter's terms are polynomials in this bent knob and not in the knob itself. The
            // middle gives 0.51, and the first term below the line becomes -13648.3 + 0.51 *
            // (-16383.3 + 0.51 * 16347), or about -17752.
            const double x = interpolateBreakpoints (toneTaper, tone.get());
            // Part of all three upper terms, so it scales the whole filter without moving its
            // shape. It is -1.995 in the middle and about -1.82 at both ends; the minus turns the
            // wave over.
            const double gain = -1.9952623149688797 * interpolateBreakpoints (toneLevel, tone.get());
            toneStack.designAnalog (
                oversampler.getRate(),
                { gain * (-1420.775614 - 5812.263877 * x), gain * -0.3580354548, gain * 6.329555362e-05 * (x - 1) },
                { -13648.32575 + x * (-16383.3188 + x * 16346.99215),
                  -2.856359585 + x * (-3.758064516 + x * 4.445564516),
                  -6.498263586e-05 + x * (-0.0001808598518 + x * 0.000181255449) });
        }
    }

    T process (T x) override
    {
        // The sag comes before the oversampler and so sees the input before any gain of the fuzz.
        x = oversampler.process (sag.process (input.process (x)),
                                 [this] (T u) { return toneStack.process (fuzz.process (u)); });
        // The high pass removes a remaining offset ahead of the volume, so turning the knob does
        // not move the middle of the wave.
        return volume.get() * output.process (x);
    }

    FxSetting<T> volume{ *this, "fVolume", 0.5, fxGlide }, sustain{ *this, "fSustain", 0.5, fxGlide },
        tone{ *this, "fTone", 0.5, fxGlide };

    FxOversampler<T> oversampler;
    FxFirstOrderFilter input, output;
    SaggingInput sag;
    TransistorFuzz<T> fuzz;
    FxBiquad toneStack;
};

void registerTriFuzzCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Tri_Fuzz> (registry, "TriFuzz_circuit",
                                 { "Tri Fuzz", "SESPFXModels", "Tri Fuzz Circuit", "220704" });
}
