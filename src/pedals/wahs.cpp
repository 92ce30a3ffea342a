/*
 * Three wahs that share one engine and differ in their tables and in the scale of the level knob.
 * The treadle picks a place between eleven measured positions, which gives the tuning, damping,
 * mix and level of a two-pole filter. process() runs the filter at the plain sample rate, then
 * sends the mix of its three outputs through a saturation table inside the oversampler. The
 * derived classes only hand a model and a scale to the base class, whose methods are final.
 */
#include "dsp/breakpoints.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxdecibels.h"
#include "fx/fxlookuptable.h"
#include "fx/fxoversampler.h"

#include <array>

/** Where a wah's filter stands at one place of the treadle. The damping is the inverse of its Q. */
struct WahPosition
{
    // The first two set the filter itself, the next two the mix of its outputs, and the last the
    // gain behind the saturation.
    double hz, damping, lowPass, highPass, level; ///< the band-pass gets what the low-pass leaves over
};

struct WahModel
{
    std::array<WahPosition, 11> positions; ///< from heel to toe, equally far apart
    std::span<const Breakpoint> saturation;
    double bias;
};

// What the amplifier behind the filter does, from -0.925 to 0.925: entries of 1024.
static constexpr double saturationEdge = 0.92497535;
// The index runs over the whole width, so entry 512 lies just right of the middle, at an input of
// about 0.0009. The curve ends at -0.8 on one side and 0.64 on the other, so the two halves of a
// wave flatten at different heights.
static constexpr Breakpoint unevenSaturation[] = { { 0, -0.8 },         { 75, -0.8 },        { 128, -0.77689534 },
                                                   { 256, -0.5376359 }, { 384, -0.2545764 }, { 512, 0.0008607082 },
                                                   { 640, 0.23487566 }, { 768, 0.43865138 }, { 896, 0.5849414 },
                                                   { 960, 0.62427527 }, { 1023, 0.6395502 } };
// Both ends flatten at 0.819, so a loud wave is cut alike above and below.
static constexpr Breakpoint evenSaturation[] = { { 0, -0.819046 },      { 72, -0.819046 },  { 256, -0.51294684 },
                                                 { 512, 0.0008678748 }, { 768, 0.5148267 }, { 896, 0.7507306 },
                                                 { 951, 0.8189746 },    { 1023, 0.8189746 } };

// The first three positions share 438 Hz, so the first fifth of the treadle's way leaves the
// resonance where it is and changes little else.
static constexpr WahModel shineWah = { { {
                                           { 438, 0.086956523, 0.26, 0.009, 0.414 },
                                           { 438, 0.086956523, 0.26, 0.0094, 0.427 },
                                           { 438, 0.084745765, 0.26, 0.0098, 0.45 },
                                           { 475.015001248, 0.091920391, 0.25, 0.0115, 0.458 },
                                           { 505.045065433, 0.11316139, 0.233, 0.0145, 0.458 },
                                           { 530, 0.13249035, 0.215, 0.017, 0.482 },
                                           { 685.464891999, 0.16058186, 0.194, 0.0208, 0.703 },
                                           { 1002.6506, 0.2266521, 0.162, 0.0268, 0.79 },
                                           { 1379.15676097, 0.29781127, 0.138, 0.0268, 0.956 },
                                           { 1832.78446223, 0.37326777, 0.104, 0.0248, 1.738 },
                                           { 2225, 0.45454544, 0.065, 0.02, 1.78 },
                                       } },
                                       unevenSaturation,
                                       -0.2 };
// The widest step lies between the positions 7 and 8, from 1293 to 1867 Hz, so the sweep is
// fastest between 0.7 and 0.8 of the treadle's way.
static constexpr WahModel blackWah = { { {
                                           { 456, 0.11764706, 0.27, 0.007, 0.374 },
                                           { 523.181800158, 0.13365735, 0.241, 0.017, 0.41 },
                                           { 601.363642701, 0.15471168, 0.2125, 0.01645, 0.458 },
                                           { 695.519176626, 0.17952617, 0.187, 0.0214, 0.525 },
                                           { 837.595609368, 0.19797695, 0.173, 0.0268, 0.59 },
                                           { 1060, 0.22727272, 0.155, 0.0323, 0.713 },
                                           { 1109.29576315, 0.25141644, 0.134, 0.0377, 0.79 },
                                           { 1292.52746188, 0.29260451, 0.125, 0.04, 0.885 },
                                           { 1866.66661425, 0.35714287, 0.114, 0.043, 1.65 },
                                           { 2022.68275698, 0.35714287, 0.11, 0.044, 1.68 },
                                           { 2150, 0.37735847, 0.11, 0.044, 1.8 },
                                       } },
                                       unevenSaturation,
                                       -0.2 };
// At the heel the damping is above 2, which leaves no resonance at all, and the tuning first falls
// from 219 to 195 Hz before it climbs. The high-pass has no share at any position.
static constexpr WahModel moreWah = { { {
                                          { 219, 2.0931449502878077, 0, 0, 0.4731 },
                                          { 195, 1.8050541516245489, 0.11856868528308276, 0, 0.5641 },
                                          { 577, 0.4921865386981666, 0.19445264386425573, 0, 0.6192 },
                                          { 838, 0.3551294002752253, 0.27484221248618584, 0, 0.5423 },
                                          { 1075, 0.28428271916420883, 0.35404609425528505, 0, 0.5991 },
                                          { 1231, 0.24045686804929367, 0.4254244427957009, 0, 0.6698 },
                                          { 1476, 0.21138297310151666, 0.4775946643202573, 0, 0.678 },
                                          { 1772, 0.18329705579104139, 0.3836882655760558, 0, 0.5833 },
                                          { 2071, 0.17421602787456447, 0.445581119293825, 0, 0.5821 },
                                          { 2360, 0.15762615017831458, 0.5295277484742476, 0, 0.5161 },
                                          { 2639, 0.146116052674837, 0.5655726288003047, 0, 0.4594 },
                                      } },
                                      evenSaturation,
                                      0 };
// Gains for the level knob at 0, 0.5 and 1; even at 0 the sound is about doubled.
static constexpr Breakpoint moreWahLevel[] = { { 0, 1.9952623149688797 },
                                               { 0.5, 2.8183829312644537 },
                                               { 1, 8.912509381337456 } };

static WahPosition readWah (const WahModel& model, double treadle)
{
    const double place = 10 * std::clamp (treadle, 0.0, 1.0);
    // The index stops at 9 so that there is a next position to read: a treadle of 1 gives a place
    // of 10, index 9 and a share of 1, which is the last position exactly. A treadle of 0.25 gives
    // index 2 and a share of 0.5, so shineWah stands halfway between 438 and 475 Hz.
    const auto i = std::min ((std::size_t) place, (std::size_t) 9);
    const auto &a = model.positions[i], &b = model.positions[i + 1];
    const auto between = [share = place - (double) i] (double from, double to) { return from + share * (to - from); };
    return { between (a.hz, b.hz), between (a.damping, b.damping), between (a.lowPass, b.lowPass),
             between (a.highPass, b.highPass), between (a.level, b.level) };
}

/** A treadle that moves a resonance up and down, and an amplifier that saturates behind it. */
template <typename T>
class Wah : public FxMonoCore<T>
{
public:
    void reset() final
    {
        // The numbers design() has worked out stay; only what the sound has left behind is
        // cleared.
        oversampler.reset();
        low = band = 0;
    }

protected:
    /** The scale makes a gain of the level knob. */
    Wah (const WahModel& modelToPlay, typename FxSetting<T>::Scale levelScale)
        : model (modelToPlay), level (*this, "fOutputGain", 0, fxGlide, levelScale)
    {
    }

private:
    void prepare() final
    {
        oversampler.design (this->getSampleRate(), 2);
        // The table depends on the model alone, so the treadle never causes it to be built again.
        saturation.template build<double> (sampleMonotone (model.saturation), -saturationEdge, saturationEdge,
                                           { .bias = model.bias });
    }

    void design() final
    {
        place = readWah (model, treadle.get());
        // This stands in for 2 * sin (pi * hz / rate), which it matches closely while the tuning
        // is low against the rate: for 2639 Hz at 44.1 kHz it is 0.376 instead of 0.374.
        step = 2 * 3.141592653589793 * place.hz / this->getSampleRate();
        // The level follows the saturation, so it changes the loudness but not the amount of
        // distortion.
        output = T (0.95 * place.level) * level.get();
    }

    T process (T x) final
    {
        // A state-variable filter, whose order of steps matters: the high-pass uses both memories
        // of the last sample, the band-pass takes in the new high-pass, and the low-pass takes in
        // the new band-pass. Taking the old band-pass in the last step would make a different
        // filter with other limits of stability. At the resonance the band-pass is about 1 /
        // damping times as loud as the input, so 0.1 makes it ten times louder.
        const double high = x - low - place.damping * band;
        band += step * high;
        low += step * band;
        const double y = place.lowPass * low + (1 - place.lowPass) * band + place.highPass * high;
        // With the factor of 1.09 the edge of the table is reached when y is about 0.849. Only the
        // saturation makes new harmonics, so only it runs in the oversampler.
        return output * oversampler.process (T (1.09 * y), [this] (T u) { return saturation.evaluate (u); });
    }

    // Kept as a reference, so the model has to outlive the wah; the ones above are static.
    const WahModel& model;
    FxSetting<T> treadle{ *this, "fPedalWah", 0, fxGlide }, level;

    FxOversampler<T> oversampler;
    FxLookupTable<T> saturation;
    WahPosition place{};
    double step = 0;
    T output = 0;
    // These stay in double even when T is float, as each sample adds small steps to them.
    double low = 0, band = 0;
};

template <typename T>
class SESP_Morley_Wah final : public Wah<T>
{
public:
    SESP_Morley_Wah()
        : Wah<T> (moreWah, [] (T knob) { return T (interpolateBreakpoints (moreWahLevel, (double) knob)); })
    {
    }
};

template <typename T>
class SESP_Vox_Wah final : public Wah<T>
{
public:
    SESP_Vox_Wah() : Wah<T> (shineWah, fxGain) {}
};

template <typename T>
class SESP_Crybaby_Wah final : public Wah<T>
{
public:
    SESP_Crybaby_Wah() : Wah<T> (blackWah, fxGain) {}
};

void registerMorleyWahCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Morley_Wah> (registry, "MorleyWah_circuit",
                                   { "MoreWah", "SESPFXModels", "Morley Wah Circuit", "220607" });
}

void registerVoxWahCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Vox_Wah> (registry, "VoxWah_circuit",
                                { "Shine Wah", "SESPFXModels", "Shine Wah Circuit", "220706" });
}

void registerCrybabyWahCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Crybaby_Wah> (registry, "CrybabyWah_circuit",
                                    { "Black Wah", "SESPFXModels", "Black Wah Circuit", "221110" });
}
