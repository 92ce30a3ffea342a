/*
 * Measures one level for both sides and lets it steer two things: how far a four-stage lowpass
 * closes against hiss, and how much of the signal passes through notches against hum. Since both
 * sides share the level, they are filtered alike and the stereo image stays put. The notches are
 * designed once in prepare(); the rest is worked out anew for each sample.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxfilters.h"
#include "pedals/linkedlevel.h"

#include <array>

static constexpr double humHz[] = { 60, 120, 180, 50, 100, 150 }; ///< of the mains in both halves of the world

/** Takes hiss and hum out of quiet passages, without ever closing. */
template <typename T>
class SESP_NoiseFilter final : public FxStereoCore<T>
{
public:
    void reset() override
    {
        for (auto& side : sides)
        {
            for (auto& notch : side.notches)
                notch.reset();
            side.lowPass.fill (0);
        }
        level.reset();
    }

private:
    struct Side
    {
        std::array<FxBiquadChain<2>, std::size (humHz)> notches;
        std::array<T, 4> lowPass{};
    };

    void prepare() override
    {
        for (auto& side : sides)
            for (std::size_t i = 0; i < side.notches.size(); ++i)
                side.notches[i].design ({ this->getSampleRate(), FxBiquad::notch, humHz[i], 1, 20 });
    }

    void design() override { level.design (this->getSampleRate(), attack.get(), release.get()); }

    void process (T& left, T& right) override
    {
        // Both controls go from 0, open, to -30, closed, while the level falls by 20 dB.
        const T decibels = 20 * std::log10 (level.follow (left, right));
        // With a threshold of -20, a level of -40 dB or more gives 0, -50 gives -15 and -60 gives
        // -30. It goes on falling below that, so the users have to limit it.
        const auto getControl = [decibels] (T threshold)
        { return T (1.5) * std::min (decibels - threshold + 20, T (0)); };

        const T open = std::max (30 + getControl (hissThreshold.get()), T (0));
        // A fitted curve from the opening to a frequency: 0 gives about 675 Hz, 15 about 4094 and
        // 30 about 19574. The next line turns these ends into poles of about 0.91 and 0.09.
        const T hz = ((T (0.8922964) * open - T (13.350462)) * open + T (227.4204123)) * open + T (674.864975);
        const T pole = ((T (5.65994e-9) - T (1e-13) * hz) * hz - T (0.000118224823)) * hz + T (0.9839498585);

        const T hum = getControl (humThreshold.get());
        const T dry = ((T (0.0000534172) * hum + T (0.00386100305)) * hum + T (0.0998349732)) * hum + T (0.980338454);

        // The curve gives 0.98 at hum 0 and 0.018 at -30, then drops below 0, hence the clamp. A
        // level of zero makes the logarithm minus infinity, which also ends at 0 here.
        left = filter (left, sides[0], pole, std::clamp (dry, T (0), T (1)));
        right = filter (right, sides[1], pole, std::clamp (dry, T (0), T (1)));
    }

    static T filter (T x, Side& side, T pole, T dry)
    {
        // The notches run even when little of them is heard, so their state is up to date when the
        // blend moves towards them.
        T humless = x;
        for (auto& notch : side.notches)
            humless = notch.process (humless);
        x = dry * x + (1 - dry) * humless;
        for (T& stage : side.lowPass)
            x = stage = (1 - pole) * x + pole * stage;
        return x;
    }

    FxSetting<T> hissThreshold{ *this, "fHiThreshold", -20, fxGlide };
    FxSetting<T> humThreshold{ *this, "fLoThreshold", -20, fxGlide };
    FxSetting<T> attack{ *this, "fAttack", 1 }, release{ *this, "fRelease", 100 };

    LinkedLevel<T> level;
    Side sides[2];
};

void registerNoiseFilterCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_NoiseFilter> (registry, "NoiseFilter_circuit",
                                    { "Noise Filter", "SESPFXModels", "Noise Filter Circuit", "220913" });
}
