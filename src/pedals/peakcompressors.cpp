/*
 * Follows the common level of two channels and turns it into a gain that falls as the level rises
 * past a threshold. design() turns the settings into a curve called aim; getGain() moves the curve
 * in use towards it in small steps and reads it at the logarithm of the level. getGain() moves the
 * follower and the countdown along, so a pedal's process() should call it once for each pair of
 * samples.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxdecibels.h"
#include "fx/fxhold.h"
#include "pedals/linkedlevel.h"

#include <utility>

/** The gain by the level, as powers of two: level until the knee, then a bend, then a line. Both count from the end of
    the knee. */
template <typename T>
struct CompressorCurve
{
    T kneeStart = 0, kneeWidth = 0;
    T bend[3] = {}, line[2] = {};
    T makeUp = 1; ///< linear

    T read (T level) const
    {
        const T above = level - kneeStart, x = above - kneeWidth;
        // This is also where a level of 0 ends, as its logarithm is minus infinity.
        if (above < 0)
            return makeUp;
        return makeUp * std::exp2 (x < 0 ? (bend[0] * x + bend[1]) * x + bend[2] : line[0] * x + line[1]);
    }

    void approach (const CompressorCurve& aim, T share)
    {
        const auto move = [share] (T& value, T target) { value += share * (target - value); };
        move (kneeStart, aim.kneeStart);
        move (kneeWidth, aim.kneeWidth);
        for (int i = 0; i < 3; ++i)
            move (bend[i], aim.bend[i]);
        for (int i = 0; i < 2; ++i)
            move (line[i], aim.line[i]);
        move (makeUp, aim.makeUp);
    }
};

/** A compressor with a soft knee. */
template <typename T>
class PeakCompressor : public FxStereoCore<T>
{
public:
    void reset() final
    {
        level.reset();
        stepsLeft = 0;
        isFresh = true;
    }

protected:
    /** The gain for what sounds now, by the loudness of two channels. */
    T getGain (T left, T right)
    {
        // The first gain after reset() takes the aim at once, or the sound would begin with a
        // slide from an older curve.
        if (std::exchange (isFresh, false))
            curve = aim;
        // The countdown passes through 8 to 0 before it falls below, so the curve moves on every
        // ninth call.
        if (--stepsLeft < 0)
        {
            stepsLeft = 8;
            curve.approach (aim, glide);
        }
        return curve.read (std::log2 (level.follow (left, right)));
    }

private:
    // With one step in nine samples, this covers 90 % of the way in 0.36 seconds at any sample
    // rate.
    void prepare() final { glide = 1 - std::pow (T (0.1), 25 / this->getSampleRate()); }

    void design() final
    {
        constexpr T perDecibel = T (0.1660964047443681);
        const T width = perDecibel * std::max (knee.get(), T (0));
        const T slope = 1 / std::max (ratio.get(), T (0.01)) - 1;
        // Without a knee there is no bend, and nothing is divided by 0.
        const T bend = width > 0 ? slope / (2 * width) : T (0);
        // Bend and line meet at the end of the knee with the same height and slope. A threshold of
        // -21.6 dB, a knee of 15 dB and a ratio of 4 bend the curve from -29.1 to -14.1 dB, where
        // the gain is -5.6 dB before the make-up; from there it falls by 0.75 dB for each dB.
        aim = { .kneeStart = perDecibel * threshold.get() - width / 2,
                .kneeWidth = width,
                .bend = { bend, 2 * bend * width, bend * width * width },
                .line = { slope, slope * width / 2 },
                .makeUp = makeUp.get() };
        level.design (this->getSampleRate(), attack.get(), release.get());
    }

    FxSetting<T> threshold{ *this, "fThreshold", -21.6 }, attack{ *this, "fAttack", 150 };
    FxSetting<T> release{ *this, "fRelease", 2002.5 }, ratio{ *this, "fRatio", 4 }, knee{ *this, "fKnee", 15 };
    FxSetting<T> makeUp{ *this, "fGain", 0, fxGlide, fxGain };

    LinkedLevel<T> level;
    CompressorCurve<T> curve, aim;
    T glide = 1;
    int stepsLeft = 0;
    bool isFresh = true;
};

template <typename T>
class SESP_DynIIIComp final : public PeakCompressor<T>
{
    void process (T& left, T& right) override
    {
        const T gain = this->getGain (left, right);
        left *= gain;
        right *= gain;
    }
};

/** The same compressor with a key: the right input, which passes unchanged, presses the left one down. */
template <typename T>
class SESP_SideComp final : public PeakCompressor<T>
{
    void process (T& left, T& right) override
    {
        // With key at 1, own is 0: the right channel alone sets the gain and is itself multiplied
        // by 1. With key at 0 both are heard and pressed alike, as in the stereo compressor. A
        // gliding key blends the two.
        const T own = 1 - key.get(), gain = this->getGain (own * left, right);
        left *= gain;
        right *= 1 + own * (gain - 1);
    }

    FxSetting<T> key{ *this, "iSwitchIndex", 1, fxGlide, holdSwitch };
};

void registerDynIIICOMPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_DynIIIComp> (registry, "DynIIICOMP_circuit",
                                   { "Dyn III Compressor", "SESPFXModels", "Dyn III Compressor Circuit", "220809" });
}

void registerSideCompCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_SideComp> (
        registry, "SideComp_circuit",
        { "Side-chain Compressor", "SESPFXModels", "Side-chain Compressor Circuit", "220913" });
}
