/*
 * Runs a mono sound through six filters in a row, set by four bands: the inner two have one filter
 * each, the outer two a main filter and a second one for steep cuts. design() recalculates a
 * band's filters when one of its settings has changed, and looks up the outer ones by their type
 * in lowKinds and highKinds. It also notes whether the outer types have a gain, which
 * getReadoutValue() hands out by name.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxdecibels.h"
#include "fx/fxglidingbiquad.h"

/** The filters that the outer bands can be. A second one makes the slope steep. */
struct OuterBandKind
{
    FxBiquad::Kind first, second = FxBiquad::unity;
};

// The type setting is the index here and in highKinds. hasGain() relies on the order: shelf and
// bell at 0 and 1, cuts and notch from 2 to 5.
static constexpr OuterBandKind lowKinds[] = { { FxBiquad::lowShelf },
                                              { FxBiquad::peak },
                                              { FxBiquad::firstOrderHighPass },
                                              { FxBiquad::highPass },
                                              { FxBiquad::highPass, FxBiquad::highPass },
                                              { FxBiquad::notch } };
static constexpr OuterBandKind highKinds[] = { { FxBiquad::highShelf },
                                               { FxBiquad::peak },
                                               { FxBiquad::firstOrderLowPass },
                                               { FxBiquad::lowPass },
                                               { FxBiquad::lowPass, FxBiquad::lowPass },
                                               { FxBiquad::notch } };

/** Two bells between two bands that can be shelves, bells, notches or cuts. */
class SESP_ParaEQ final : public FxMonoCore<float>
{
public:
    void reset() override
    {
        for (auto* filter : { &low, &lowMid, &highMid, &high, &secondLow, &secondHigh })
            filter->reset();
    }

    /** Shelves and bells have a gain, cuts and notches none. */
    bool getReadoutValue (const juce::String& name, float& value) override
    {
        // Any other name returns false and leaves value as it was.
        if (name != "iHasGain1" && name != "iHasGain4")
            return false;
        value = name == "iHasGain1" ? lowHasGain : highHasGain;
        return true;
    }

private:
    struct Band
    {
        FxSetting<float> gain, hz, q;

        bool hasChanged() const { return gain.hasChanged() || hz.hasChanged() || q.hasChanged(); }
    };

    void prepare() override {}

    void design() override
    {
        lowHasGain = hasGain (lowKind);
        highHasGain = hasGain (highKind);
        designOuter (lowKinds, lowKind, bands[0], low, secondLow);
        designInner (bands[1], lowMid);
        designInner (bands[2], highMid);
        designOuter (highKinds, highKind, bands[3], high, secondHigh);
    }

    void designInner (const Band& band, FxGlidingBiquad& filter) const
    {
        if (band.hasChanged())
            filter.design ({ getSampleRate(), FxBiquad::peak, band.hz.get(), band.gain.get(), band.q.get() });
    }

    // The tables come in as references to arrays of exactly six, so one with another number of
    // rows does not compile and the check against 6 below stays true to them.
    void designOuter (const OuterBandKind (&kinds)[6], const FxSetting<float>& kind, const Band& band,
                      FxGlidingBiquad& first, FxGlidingBiquad& second) const
    {
        if (!kind.hasChanged() && !band.hasChanged())
            return;

        // A type above 5 becomes the shelf in row 0. hasGain() counts it as a shelf too, so the
        // panel and the filter agree.
        const auto& filters = kinds[kind.getKind() < 6 ? kind.getKind() : 0];
        const double rate = getSampleRate(), hz = band.hz.get();
        double q = band.q.get(), secondQ = 1;
        if (filters.second != FxBiquad::unity)
        {
            // At 0.707 the two are a Butterworth filter of the fourth order.
            const double both = q > 1 ? 1 + 0.17777778 * (q - 1) : q;
            // A setting of 0.707 gives 0.541 and 1.306. Above 1 it counts for less, since the
            // peaks of both filters multiply: 10 is first reduced to 2.6, which gives 1.99 and
            // 4.80. At 1 the two formulas for both meet, so there is no jump.
            q = 0.7653669 * both;
            secondQ = 1.8477588 * both;
        }
        // A new type can be a wholly different filter, so the change is spread over 20 ms, or 960
        // samples at 48000 Hz. At the start, and when just the band's knobs have moved, the glide
        // is 0.
        const int glide = kind.hasChanged() && !isStarting() ? (int) (0.02 * rate) : 0;
        first.design ({ rate, filters.first, hz, band.gain.get(), q }, glide);
        // The second filter is a cut or unity, so it gets a gain of 1 and not the band's own.
        second.design ({ rate, filters.second, hz, 1, secondQ }, glide);
    }

    static bool hasGain (const FxSetting<float>& kind) { return kind.getKind() < 2 || kind.getKind() > 5; }

    float process (float x) override
    {
        for (auto* filter : { &low, &lowMid, &highMid, &high, &secondLow, &secondHigh })
            x = filter->process (x);
        return x;
    }

    Band bands[4] = { { { *this, "fGain1", 0, fxGlide, fxGain },
                        { *this, "fFreq1", 100, fxGlide },
                        { *this, "fQ1", 0.707, fxGlide } },
                      { { *this, "fGain2", 0, fxGlide, fxGain },
                        { *this, "fFreq2", 500, fxGlide },
                        { *this, "fQ2", 0.707, fxGlide } },
                      { { *this, "fGain3", 0, fxGlide, fxGain },
                        { *this, "fFreq3", 2000, fxGlide },
                        { *this, "fQ3", 0.707, fxGlide } },
                      { { *this, "fGain4", 0, fxGlide, fxGain },
                        { *this, "fFreq4", 5000, fxGlide },
                        { *this, "fQ4", 0.707, fxGlide } } };
    FxSetting<float> lowKind{ *this, "iType1", 0 }, highKind{ *this, "iType4", 0 };
    std::atomic<bool> lowHasGain{ true }, highHasGain{ true }; ///< for the panel

    FxGlidingBiquad low, lowMid, highMid, high, secondLow, secondHigh;
};

void registerParaEQSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_ParaEQ> (registry, "ParaEQSESP_circuit",
                               { "4-band Parameteric EQ", "SESPFXModels", "4-band Parameteric EQ Circuit", "220913" });
}
