/*
 * Runs the sound through five filters in a row, then scales it by the level. Each band keeps its
 * shape, frequency, slider and filter together, so design() and process() can simply loop over
 * them.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxdecibels.h"
#include "fx/fxfilters.h"

/** Five sliders for the tone, and one for the level. */
template <typename T>
class SESP_Graphic_EQ final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        for (auto& band : bands)
            band.filter.reset();
    }

private:
    struct Band
    {
        FxBiquad::Kind kind;
        double hz;
        FxSetting<T> gain;
        FxBiquad filter{};
    };

    void prepare() override {}

    void design() override
    {
        // Moving one slider costs one new filter design; the other bands keep theirs.
        for (auto& band : bands)
            if (band.gain.hasChanged())
                band.filter.design ({ this->getSampleRate(), band.kind, band.hz, band.gain.get(), 1 });
    }

    T process (T x) override
    {
        // In a row the gains multiply, so where two neighbouring bands overlap their decibels add
        // up.
        for (auto& band : bands)
            x = band.filter.process (x);
        return level.get() * x;
    }

    // The braces follow the order of Band's fields. The filter is left out and starts from its own
    // default.
    Band bands[5] = { { FxBiquad::lowShelf, 100, { *this, "fLoGain", 0, fxGlide, fxGain } },
                      { FxBiquad::peak, 370, { *this, "fLoMidGain", 0, fxGlide, fxGain } },
                      { FxBiquad::peak, 800, { *this, "fMidGain", 0, fxGlide, fxGain } },
                      { FxBiquad::peak, 2000, { *this, "fHiMidGain", 0, fxGlide, fxGain } },
                      { FxBiquad::highShelf, 3250, { *this, "fHiGain", 0, fxGlide, fxGain } } };
    FxSetting<T> level{ *this, "fGain", 0, fxGlide, fxGain };
};

void registerGraphicEQCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Graphic_EQ> (registry, "GraphicEQ_circuit",
                                   { "Graphic EQ", "SESPFXModels", "Graphic EQ Circuit", "220906" });
}
