/*
 * Runs the signal through a single peaking filter that cuts at a place chosen by a knob and also
 * carries the output level. design() looks the frequency up in one of two tables, according to the
 * kind, and hands the filter a complete new set of values; process() has nothing else to do.
 */
#include "dsp/breakpoints.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxdecibels.h"
#include "fx/fxglidingbiquad.h"

// The knob ends at 1; what lies beyond is there for what moves it further.
static constexpr Breakpoint broadHz[] = { { 0, 6000 },        { 1, 120 },        { 1.111111, 5000 }, { 2.222222, 2000 },
                                          { 3.333333, 1140 }, { 4.444444, 800 }, { 5.555555, 600 },  { 6.666666, 450 },
                                          { 7.777777, 250 },  { 8.888888, 140 } };
// Within the knob's range the cut falls from 10400 to 200 Hz, starting and ending higher than the
// broad one.
static constexpr Breakpoint narrowHz[] = { { 0, 10400 },       { 1, 200 },         { 1.111111, 9200 },
                                           { 2.222222, 3600 }, { 3.333333, 2000 }, { 4.444444, 1300 },
                                           { 5.555555, 1000 }, { 6.666666, 770 },  { 7.777777, 440 },
                                           { 8.888888, 250 } };

/** One cut that wanders through the range of a bass: broad, or narrow and deep. */
template <typename T>
class SESP_Bass_EQ final : public FxMonoCore<T>
{
public:
    void reset() override { cut.reset(); }

private:
    void prepare() override {}

    void design() override
    {
        // The level runs from -20 to +6 dB; its default of 10/13 gives 26 * 10/13 - 20 = 0 dB.
        const double rate = this->getSampleRate(), place = frequency.get(), output = fxGain (26 * level.get() - 20);
        // A new kind changes depth and width in one jump, so the filter gets 20 ms to move there,
        // 960 samples at 48 kHz. The knobs glide by themselves and need no extra time, and at the
        // start there is nothing to glide from.
        const int glide = kind.hasChanged() && !this->isStarting() ? (int) (0.02 * rate) : 0;
        // The narrow cut goes down to a tenth, -20 dB, at a Q of 2; any other kind gets the broad
        // one, -10 dB at a Q of 1.
        if (kind.getKind() == 1)
            cut.design ({ rate, FxBiquad::peak, interpolateBreakpoints (narrowHz, place), 0.1, 2, output }, glide);
        else
            cut.design (
                { rate, FxBiquad::peak, interpolateBreakpoints (broadHz, place), 0.31622776601683794, 1, output },
                glide);
    }

    T process (T x) override { return cut.process (x); }

    FxSetting<T> level{ *this, "fLevel", 10.0 / 13, fxGlide }, frequency{ *this, "fFrequency", 1.0 / 3, fxGlide };
    FxSetting<T> kind{ *this, "iKind", 0 };

    FxGlidingBiquad cut;
};

void registerBassEQCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Bass_EQ> (registry, "BassEQ_circuit",
                                { "Simple Bass EQ", "SESPFXModels", "Simple Bass EQ Circuit", "220509" });
}
