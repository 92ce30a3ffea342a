#include "fx/fxcorecircuit.h"
#include "fx/fxdelayline.h"
#include "fx/fxmixlaw.h"

#include <random>

/** A second take of the same part, played by someone who is never quite in time: now and then it glides to another
    lag. */
template <typename T>
class SESP_StereoDoubler final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        line.reset();
        lag = nextLag = 0;
        untilNext = fadeLeft = 0;
        random.seed (getSeed()); // an export repeats what was heard
    }

private:
    void prepare() override
    {
        fadeLength = (int) (this->getSampleRate() / 8);
        line.prepare ((size_t) std::lround (T (0.2) * this->getSampleRate()) + 1);
    }

    void design() override
    {
        const T samples = std::max (separation.get(), T (1)) * T (0.001) * this->getSampleRate();
        longestLag = std::min (samples, T (line.size() - 1));
        law = FxMixLaw<T>::equalPower (width.get());
        if (timing.hasChanged())
            random.seed (getSeed());
        if (intensity.hasChanged())
            rarity = 1 + 999 * std::pow (std::abs (intensity.get() - 1), T (10));
    }

    T process (T x) override
    {
        line.store (x);
        if (untilNext <= 0)
            chooseLag();
        --untilNext;

        T second = line[lag];
        if (fadeLeft > 0)
        {
            const auto fade = FxMixLaw<T>::equalPower (1 - T (fadeLeft) / T (fadeLength));
            second = fade.mix (second, line[nextLag]);
            if (--fadeLeft == 0)
                lag = nextLag;
        }
        line.advance();
        return law.mix (x, second);
    }

    void chooseLag()
    {
        // One to two fades from now.
        untilNext = fadeLength + (int) ((std::uint64_t (random()) * std::uint64_t (fadeLength + 1)) >> 32);
        const T u = std::generate_canonical<T, std::numeric_limits<T>::digits> (random);
        nextLag = (int) (longestLag * std::pow (u, rarity));
        fadeLeft = fadeLength;
    }

    static T getIntensity (T x) { return T (0.99) * x + T (0.01); }

    FxSetting<T> intensity{ *this, "fIntensity", 0.8, 0, getIntensity };
    FxSetting<T> separation{ *this, "fSeparation", 30, fxGlide }, width{ *this, "fWidth", 0.75, fxGlide };

    /** Everybody has a timing of his own. A song remembers it. */
    static int drawTiming()
    {
        std::random_device dice;
        return std::uniform_int_distribution (1, 1 << 24) (dice);
    }
    unsigned getSeed() const { return (unsigned) (int) timing.getStored(); }

    FxSetting<T> timing{ *this, "iTiming", (double) drawTiming() };
    std::mt19937 random;
    FxDelayLine<T> line;
    FxMixLaw<T> law;
    int lag = 0, nextLag = 0, fadeLength = 1, fadeLeft = 0, untilNext = 0; ///< samples
    T longestLag = 0;
    T rarity = 1; ///< the higher, the more seldom a long lag
};

void registerStDoublerCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_StereoDoubler> (registry, "StDoubler_circuit",
                                      { "Stereo Doubler", "SESPFXModels", "Stereo Doubler Circuit", "220906" });
}
