/*
 * Fades the sound out between notes and cuts treble that the playing doesn't contain. For each
 * sample process() decides whether the gate is open and moves the gain. Then findCutoff() asks six
 * high-passes how much treble there is, and moveCutoff() steers the hiss filter towards the
 * answer. The filtered sound goes through the darkening, which follows the gain while the gate is
 * closed, and is scaled last.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxdecibels.h"
#include "fx/fxenvelope.h"
#include "fx/fxfadefilter.h"
#include "fx/fxfilters.h"

#include <array>

/** Where the gate listens for treble, and how far it opens its hiss filter when it hears some there. */
struct GateBand
{
    double hz, attackMs, releaseMs, cutoff;
};

// Must stay sorted from the highest band down, since findCutoff() takes the first one that is loud
// enough.
static constexpr std::array<GateBand, 6> gateBands = { { { 8000, 0.05, 20, 22000 },
                                                         { 4000, 0.1, 30, 10000 },
                                                         { 2000, 0.5, 50, 5000 },
                                                         { 1000, 1, 70, 2500 },
                                                         { 500, 2, 80, 1250 },
                                                         { 250, 2, 120, 625 } } };
static constexpr double lowestCutoff = 362;

/** Closes between the notes, darker and darker, and lets no more treble through than you play. */
template <typename T>
class SESP_GATE final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        for (auto& band : bands)
        {
            band.filter.reset();
            band.level.reset();
        }
        hissFilter.reset();
        darkening.reset();
        // No band has a cutoff of 0, so the next moveCutoff() is sure to design the filter anew.
        cutoff = 0;
        holdLeft = 0;
        isOpen = true;
        gain = 1;
    }

private:
    struct Band
    {
        FxBiquad filter;
        FxEnvelopeFollower<T> level;
        T cutoff = 0;
    };

    void prepare() override
    {
        const T rate = this->getSampleRate();
        // Keeps a cutoff below half the sample rate: at 32000 Hz the 22000 becomes 15968.
        const auto limit = [rate] (double hz) { return std::min (T (hz), T (0.499) * rate); };
        for (std::size_t i = 0; i < bands.size(); ++i)
        {
            const auto& band = gateBands[i];
            bands[i].filter.design ({ rate, FxBiquad::highPass, band.hz, 1, 1 });
            bands[i].level.design (rate, T (band.attackMs), T (band.releaseMs));
            bands[i].cutoff = limit (band.cutoff);
        }
        darkening.design (rate, 1000);
        attack = 1 / std::max (T (1), T (0.001) * rate);
        holdLength = (int) std::lround (T (0.05) * rate);
    }

    void design() override
    {
        const T opening = std::clamp (threshold.get(), T (-120), T (0));
        openThreshold = fxGain (opening);
        // Closing 6 dB lower than opening keeps a level near the threshold from switching the gate
        // to and fro. The default opens at -60 dB and closes at -66.
        closeThreshold = fxGain (opening - 6);
        const T samples = std::clamp (releaseMs.get(), T (0), T (3000)) * T (0.001) * this->getSampleRate();
        // The gain falls to a tenth in the release time: 11 ms at 48000 Hz are 528 samples. A time
        // of 0 drops it to the floor at once, and avoids dividing by zero.
        release = samples > 0 ? std::pow (T (0.1), 1 / samples) : T (0);
        hissThreshold = hiss.get();
    }

    T process (T x) override
    {
        if (std::abs (x) > (isOpen ? closeThreshold : openThreshold))
            holdLeft = holdLength;
        isOpen = holdLeft > 0;
        // Takes off one while open and nothing while closed, so the count stops at 0.
        holdLeft -= isOpen;
        gain = isOpen ? std::min (gain + attack, T (1)) : std::max (gain * release, T (1e-5));

        moveCutoff (findCutoff (x));
        return gain * darkening.process (hissFilter.process (x), isOpen ? T (1) : gain);
    }

    T findCutoff (T x)
    {
        for (auto& band : bands)
            if (band.level.follow (std::abs (band.filter.process (x))) > hissThreshold)
                return band.cutoff;
        return T (lowestCutoff);
    }

    /** Opens faster than it closes, and doesn't waver between two bands. */
    void moveCutoff (T aim)
    {
        if (aim == cutoff)
            return;
        const bool isRising = aim > cutoff;
        cutoff += (isRising ? T (0.002) : T (0.0005)) * (aim - cutoff);
        // While the filter opens, the bands need less to be heard, and while it closes they need
        // more, so that a level near the threshold doesn't turn it back.
        hissThreshold = (isRising ? T (0.9) : T (1.1)) * hiss.get();
        hissFilter.design ({ this->getSampleRate(), FxFirstOrderFilter::lowPass, cutoff });
    }

    FxSetting<T> threshold{ *this, "fThreshold", -60 }, releaseMs{ *this, "fRelease", 11 };
    FxSetting<T> hiss{ *this, "fFilterThreshold", -120, 0, fxGain };

    std::array<Band, gateBands.size()> bands;
    FxFirstOrderFilter hissFilter;
    FxFadeFilter<T> darkening;
    T openThreshold = 0, closeThreshold = 0, hissThreshold = 0;
    T attack = 1, release = 0, gain = 1, cutoff = 0;
    int holdLength = 0, holdLeft = 0;
    bool isOpen = true;
};

void registerGateCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_GATE> (registry, "Gate_circuit",
                             { "Generic audio gate.", "SESPFXModels", "Generic Gate Circuit", "220609" });
}
