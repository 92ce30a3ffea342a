/*
 * Tests the building blocks of the amplifier simulation one by one: filter sections, gliding
 * coefficients, tone stacks, shaping curves and the rate converters. The filter tests set a rate,
 * design the coefficients and let measure() play a sine through the section. The curve tests hand
 * over an array of lines as memory and compare single values, and the converter test follows a
 * sine up to four times the rate and back.
 */
#include "amps/simulation/biquadsection.h"
#include "amps/simulation/firstordersection.h"
#include "amps/simulation/shapertables.h"
#include "amps/simulation/stagecurve.h"
#include "amps/simulation/tonestackcoefs.h"
#include "amps/simulation/updownconverter.h"

#include <gtest/gtest.h>
#include <numbers>

namespace
{
constexpr double rate = 48000;

/** What comes out of a filter for a sine, in dB. */
template <class Section>
double measure (Section& section, double hz, double sampleRate = rate)
{
    // Sections are measured several times in a row, so what is left of the last tone has to go
    // first.
    section.clear();
    double sumSine = 0, sumCosine = 0;
    // Half a second to settle, then a tenth of a second to measure. That holds whole periods of
    // every multiple of 10 Hz, which the two sums need to be exact.
    const int settle = (int) sampleRate / 2, count = (int) (sampleRate / 10);
    for (int i = 0; i < settle + count; ++i)
    {
        const double angle = 2 * std::numbers::pi * hz * i / sampleRate;
        std::array<float, 1> sample{ (float) std::sin (angle) };
        section.process (sample);
        if (i < settle)
            continue;
        sumSine += sample[0] * std::sin (angle);
        sumCosine += sample[0] * std::cos (angle);
    }
    // A sine of peak 1 sums to half the count, hence the factor 2. The hypotenuse makes the phase
    // irrelevant, and the small term keeps the logarithm finite for silence.
    return 20 * std::log10 (2 * std::hypot (sumSine, sumCosine) / count + 1e-10);
}
} // namespace

TEST (AmpFilters, FirstOrderSectionsFollowTheirAnalogModels)
{
    struct Case
    {
        FirstOrderType type;
        double low, corner, high; // dB at 20 Hz, 1 kHz and 20 kHz
    };
    using enum FirstOrderType;
    // A gain of 4 is 12 dB, and a shelf has the root of (1 + 16) / 2 at its corner, 2.92 or 9.3
    // dB. The lowpass is at -35 dB and not at the analog -26, as the bilinear transform squeezes
    // the top: tan 75° / tan 3.75° is 57.
    for (const auto& c : { Case{ lowPass, 0, -3, -35 },
                           { highPass, -34, -3, 0 },
                           { lowShelf, 12, 9.3, 0 },
                           { highShelf, 0, 9.3, 12 },
                           { gain, 0, 0, 0 } })
    {
        FirstOrderSection section;
        section.setSampleRate (rate);
        section.designFirstOrderSection (c.type, 1000, 4);
        EXPECT_NEAR (measure (section, 20), c.low, 0.2) << (int) c.type;
        EXPECT_NEAR (measure (section, 1000), c.corner, 0.1) << (int) c.type;
        EXPECT_NEAR (measure (section, 20000), c.high, 1) << (int) c.type;
    }

    FirstOrderSection section, inverse;
    for (auto* s : { &section, &inverse })
        s->setSampleRate (rate);
    section.designFirstOrderSection (highShelf, 1000, 4, 0.5);
    inverse.designFirstOrderSection (highShelf, 1000, 4, 0.5, true);
    // Levels in dB that add up to 0 mean that the two sections cancel each other. 3 kHz lies on
    // the slope of the shelf, where an error in either corner would show.
    EXPECT_NEAR (measure (section, 3000) + measure (inverse, 3000), 0, 0.01);
}

TEST (AmpFilters, BiquadsReachTheirGains)
{
    BiquadSection section;
    section.setSampleRate (rate);
    // The factor 0.5 takes 6.02 dB off the 9 dB of the peak. The same section is then designed
    // twice more, so each design has to replace the last one completely.
    section.designBiquadCoefficients ({ BiquadType::peak, 500, 9, 0.5, 1 });
    EXPECT_NEAR (measure (section, 500), 9 - 6.02, 0.05);
    section.designBiquadCoefficients ({ BiquadType::lowShelf, 500, -12, 1, 0.7 });
    EXPECT_NEAR (measure (section, 20), -12, 0.1);
    section.designBiquadCoefficients (
        { BiquadType::peak, rate / 2, 9, 0.5, 1 }); // out of its range: only the gain is left
    EXPECT_NEAR (measure (section, 500), -6.02, 0.01);
}

TEST (AmpFilters, NewCoefficientsGlideInWhenTold)
{
    GlidingCoefficients<float, 1> value;
    value.setTargets ({ 1 });
    // Before a glide is set, a target is taken at once.
    EXPECT_EQ (value[0], 1);
    value.setGlide (0.1);
    value.setTargets ({ 2 });
    EXPECT_EQ (value[0], 1);
    value.glide();
    // One step covers a tenth of the way from 1 to 2.
    EXPECT_FLOAT_EQ (value[0], 1.1f);
    // The limit only keeps a glide that never ends from hanging the test. The value has to end on
    // exactly 2, with no small rest left over.
    for (int i = 0; i < 1000 && value.isMoving(); ++i)
        value.glide();
    EXPECT_FALSE (value.isMoving());
    EXPECT_EQ (value[0], 2);
    // A glide that is no number must not spread into the value: one step then leads straight to
    // the target.
    value.setGlide (std::nan (""));
    value.setTargets ({ 3 });
    value.glide();
    EXPECT_EQ (value[0], 3);
}

TEST (AmpFilters, ANetworkThatLosesItsTopDiesOut)
{
    // With the highest terms gone from both sides, the transform alone would leave a pole at half the sample rate.
    GlidingIirFilter<2> filter;
    filter.setNetwork ({ { 1, 1e-4, 1e-25 }, { 2, 3e-4, 0 } }, rate);
    // One impulse, then silence. A pole at half the sample rate would keep ringing with changing
    // sign, far above the limit below.
    double last = filter.next (1);
    for (int i = 0; i < 2000; ++i)
        last = filter.next (0);
    EXPECT_LT (std::abs (last), 1e-12);
}

TEST (AmpFilters, ToneStacksAnswerLikeTheirNetworks)
{
    struct Case
    {
        int id;
        std::array<double, 4> dB; // at 80, 400, 1000 and 4000 Hz with all knobs up
    };
    for (const auto& c : { Case{ 33, { -1.30, -5.75, -2.95, -0.29 } }, { 16, { -3.45, -7.81, -4.76, -0.67 } } })
    {
        CToneStackCoefs stack;
        // The coefficients are made for four times the rate, so measure() has to be told the same
        // rate, or the frequencies would be off by that factor.
        stack.setCoefficientRate (4 * rate);
        stack.computeToneStack ({ 1, 1, 1, 0.5, 1 }, c.id);
        constexpr std::array hz{ 80.0, 400.0, 1000.0, 4000.0 };
        for (size_t i = 0; i < hz.size(); ++i)
            EXPECT_NEAR (measure (stack.slot1, hz[i], 4 * rate), c.dB[i], 0.02) << "stack " << c.id;
    }
}

TEST (AmpFilters, AFedBackCurveFollowsItsTubeAtEveryRate)
{
    // A soft limiter, played so slowly that only the curve counts.
    constexpr Breakpoint points[]{ { -2, -1 }, { -1, -0.8 }, { 0, 0 }, { 1, 0.9 }, { 3, 1.2 } };
    for (const double stageRate : { 176400.0, 384000.0 })
    {
        std::array<StageCurve::Line, 2048> memory;
        std::span<StageCurve::Line> free (memory);
        FeedbackCurve stage;
        stage.loop.setSampleRate (stageRate);
        stage.loop.designOnePoleCoefficients (OnePoleType::lowPass, 6000, 1, false);
        const auto curve = buildShaperTable ({ 2048, -2, 3, points }, 0, free);
        const std::array inputs{ -1.5f, -0.5f, 0.2f, 1.0f, 2.0f };
        std::array<float, 5> wanted;
        // Taken from the plain curve before it is bent, as bendForLoop() is given the same memory.
        std::transform (inputs.begin(), inputs.end(), wanted.begin(), curve);
        // The bend depends on the loop's coefficient and so on the rate. It is therefore done anew
        // for each rate, and both must lead to the same values.
        stage.curve = bendForLoop (curve, memory, -stage.loop.getTargetA1());
        for (size_t i = 0; i < inputs.size(); ++i)
        {
            // The stage is not cleared between inputs. 4000 samples are at least 10 ms, long
            // enough for a 6 kHz loop to forget the level before.
            std::array<float, 4000> level;
            level.fill (inputs[i]);
            stage.process (level);
            EXPECT_NEAR (level.back(), wanted[i], 2e-3) << stageRate;
        }
    }
}

TEST (AmpFilters, CurvesHoldBeyondTheirEnds)
{
    std::array<StageCurve::Line, 400> memory;
    const StageCurve curve (memory, -1, 3, [] (double x) { return x * x; });
    for (const float x : { -1e9f, -1.3e5f, -10.0f })
        EXPECT_NEAR (curve (x), 1, 0.02) << x;
    EXPECT_NEAR (curve (1e9f), 9, 0.08);
    EXPECT_NEAR (curve (1.5f), 2.25, 0.001);
}

TEST (AmpFilters, ConvertersKeepTheSoundAndDropItsImages)
{
    UpDownConverter<4> up, down;
    double original = 0, back = 0, image = 0;
    for (int i = 0; i < 4800; ++i)
    {
        const double angle = 2 * std::numbers::pi * 5000 * i / rate;
        const auto block = up.upsample ((float) std::sin (angle));
        const float y = down.downsample<1> (block)[0];
        // Leaves out the first 10 ms, until the filters of both converters are filled.
        if (i < 480)
            continue;
        // The mean square of a sine of peak 1. Comparing energies makes the delay of the
        // converters irrelevant.
        original += 0.5;
        back += y * y;
        // It lies at 48 - 5 = 43 kHz. The four samples of a block are a quarter of an input sample
        // apart, hence k / 4.
        for (int k = 0; k < 4; ++k) // the first image of 5 kHz
            image += block[(size_t) k] * std::sin (2 * std::numbers::pi * 43000 * (i + k / 4.0) / rate);
    }
    EXPECT_NEAR (10 * std::log10 (back / original), 0, 0.3);
    EXPECT_LT (20 * std::log10 (std::abs (image) / (2 * original) + 1e-9), -40);
}
