/*
 * Pitch shifters, envelope matchers and the anti-aliasing filter are judged by what they do to
 * tones and pulses. For the shifter, a correlation with one frequency tells how much of a tone
 * stayed or moved. The other tests compare samples or peaks, in several cases after discarding the
 * start, when the circuit has not settled. Some parameters change in a running circuit, which must
 * follow or ignore them without a new preparation.
 */
#include "circuit/wiredcircuit.h"
#include "effects/pitch/antialiasing.h"
#include "effects/pitch/envelopematcher.h"
#include "effects/pitch/stft_pitchshifter.h"

#include <complex>

namespace
{
/** The amplitude of one frequency in what a pitch shifter makes of a 400 Hz tone. */
template <class Wired>
double toneBehind (Wired& shifter, double hz)
{
    const double step = 2 * std::numbers::pi / shifter.circuit.sampleRate;
    const int second = int (shifter.circuit.sampleRate);
    std::complex<double> sum;
    // The first second only lets the shifter settle. The next one is multiplied by a rotating
    // phasor, and twice the mean is the amplitude at that frequency. Over a whole second, other
    // tones at whole hertz cancel out.
    for (int i = 0; i < 2 * second; ++i)
    {
        const double y = shifter.mono (float (0.1 * std::sin (400 * step * i)));
        if (i >= second)
            sum += y * std::polar (1.0, hz * step * i);
    }
    return 2 * std::abs (sum) / second;
}
} // namespace

TEST (PitchShifter, MovesATone)
{
    for (const double rate : { 22050.0, 48000.0, 192000.0 })
        for (const double factor : { 0.5, 1.5, 2.0 })
        {
            Wired<stft_pitchshifter> shifter ({ { "fPitchFactor", factor }, { "iEnvelopeMatching", 0 } }, rate);
            // The input has an amplitude of 0.1, so the moved tone must be louder than what went
            // in, while hardly anything may remain at 400 Hz.
            EXPECT_GT (toneBehind (shifter, 400 * factor), 0.1) << rate << " " << factor;
            EXPECT_LT (toneBehind (shifter, 400), 0.01) << rate << " " << factor;
        }
}

TEST (PitchShifter, HearsBothSides)
{
    Wired<stft_pitchshifter> onTheLeft, onTheRight;
    float loudest = 0;
    for (int i = 0; i < 48000; ++i)
    {
        const float x = 0.1f * std::sin (0.05f * (float) i);
        const auto shifted = onTheLeft.stereo (x, 0);
        // The same sound on either side must give identical samples, and the right output must
        // sound although its input was silent.
        ASSERT_EQ (onTheRight.stereo (0, x).left, shifted.left);
        loudest = std::max (loudest, std::abs (shifted.right));
    }
    EXPECT_GT (loudest, 0.05f);
}

TEST (PitchShifter, TakesOnlyFractionsWhileItPlays)
{
    Wired<stft_pitchshifter, double> shifter;
    EXPECT_NEAR (toneBehind (shifter, 400), 0.3, 0.03) << "it is three times as loud";
    // An integer is ignored here, and the tone stays at 400 Hz. The type of the number matters:
    // 2.0 below moves it.
    shifter.set ("fPitchFactor", 2);
    EXPECT_GT (toneBehind (shifter, 400), 0.27);
    shifter.set ("fPitchFactor", 2.0);
    EXPECT_LT (toneBehind (shifter, 400), 0.01);
    shifter.set ("fPitchFactor", -3.0);
    EXPECT_LT (toneBehind (shifter, 400), 0.01);
}

TEST (PitchShifter, ShortTransformsHaveAHop)
{
    // A nominal length of zero together with 20-fold oversampling must still leave a step between
    // transforms. A single sample that is not finite would spoil the whole sum.
    Wired<stft_pitchshifter> shifter ({ { "iNominalFFTlength", 0 }, { "fNominalOversampling", 20.0 } });
    EXPECT_TRUE (std::isfinite (toneBehind (shifter, 400)));
}

TEST (PitchShifter, BeginsNotesWithoutAClick)
{
    stft_pitchshift_engine<float> engine;
    engine.setup (14700, { .fftLength = 512 });
    float first = 0, later = 0;
    // Silence comes first, and the note starts at sample 1000. Its first 2000 samples may peak at
    // most 20 % above the steady part.
    for (int i = 0; i < 6000; ++i)
    {
        const float y = std::abs (engine.processSample (i < 1000 ? 0.0f : float (0.3 * std::sin (0.08 * i))));
        (i < 3000 ? first : later) = std::max (i < 3000 ? first : later, y);
    }
    EXPECT_LT (first, 1.2 * later);
}

TEST (EnvelopeMatcher, GivesTheDynamicsOfTheSideChain)
{
    Wired<envelopematcher> matcher;
    const auto play = [&] (float left, float right, int samples)
    {
        float peak = 0;
        for (int i = 0; i < samples; ++i)
        {
            // Changing the sign at every sample keeps the magnitude constant, so the output shows
            // the gain directly.
            const float sign = i % 2 == 0 ? 1.0f : -1.0f;
            matcher.input (1) = { left, right };
            matcher.stereo (0.1f * sign, 0);
            peak = std::max (peak, std::abs (matcher.output().left));
        }
        return peak;
    };
    // The input envelope is 0.1 and that of the side chain 0.5, so the gain settles at five. The
    // side chain cannot raise the silent right input.
    EXPECT_LE (play (0.5f, 0.5f, 4800), 1) << "no click at the start";
    EXPECT_NEAR (std::abs (matcher.output().left), 0.5, 1e-4);
    EXPECT_EQ (matcher.output().right, 0) << "silence stays silence";
    play (0, 0, 4800);
    EXPECT_LT (std::abs (matcher.output().left), 1e-3);
}

TEST (EnvelopeMatcher, LeavesWhatMatchesAsItIs)
{
    Wired<envelopematcher> matcher;
    for (int i = 0; i < 48000; ++i)
    {
        // The narrow pulses fall to nearly zero in between. As both inputs are equal, the gain
        // must stay at one there too, where both envelopes almost vanish.
        const auto pulse = float (std::pow (0.5 + 0.5 * std::sin (0.0107 * i), 40));
        matcher.input (1) = { pulse, pulse };
        ASSERT_NEAR (matcher.mono (pulse), pulse, 1e-5f) << i;
    }
}

TEST (AntiAliasing, TakesAnotherOrderWhileItPlays)
{
    Wired<anti_aliasing> filter ({ { "iExternalEnable", 1 } }, 192000);
    for (int i = 0; i < 20000; ++i)
    {
        // The order climbs from 2 to 16 and then drops back to 2. The sine peaks at 1, so a jump
        // in the filter's state would show above 1.5.
        if (i % 1000 == 0)
            filter.set ("iOrder", 2 + i / 1000 % 15);
        ASSERT_LT (std::abs (filter.mono (float (std::sin (0.03 * i)))), 1.5) << i;
    }
}

TEST (AntiAliasing, StepsAsideAtLowRates)
{
    const auto play = [] (auto& filter, double hz)
    {
        double peak = 0;
        for (int i = 0; i < 9600; ++i)
        {
            const auto x = float (std::sin (2 * std::numbers::pi * hz * i / filter.circuit.sampleRate));
            // In the first half each sample replaces the peak, so the transient of the filter does
            // not count.
            peak = std::max (i < 4800 ? 0 : peak, double (filter.stereo (0, x).right));
        }
        return peak;
    };
    const auto gainAt = [&play] (double rate, double hz, Settings settings)
    {
        Wired<anti_aliasing> filter (settings, rate);
        return play (filter, hz);
    };
    EXPECT_GT (gainAt (96000, 30000, {}), 0.99) << "off at first";
    // At 48 kHz even 23 kHz passes with the filter enabled, whereas at 96 kHz it removes 30 kHz
    // and keeps 15 kHz.
    EXPECT_GT (gainAt (48000, 23000, { { "iExternalEnable", 1 } }), 0.99);
    EXPECT_LT (gainAt (96000, 30000, { { "iExternalEnable", 1 } }), 0.02);
    EXPECT_NEAR (gainAt (96000, 15000, { { "iExternalEnable", 1 } }), 1, 0.01);

    Wired<anti_aliasing> filter ({}, 96000);
    filter.set ("iExternalEnable", 1);
    EXPECT_LT (play (filter, 30000), 0.02) << "while it plays";
}
