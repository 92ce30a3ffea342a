/*
 * Makes a reverb tail from two rings of three stages, the end of each ring feeding the start of
 * the other. What is heard is taken from taps inside the lines and diffusers, not from the ends of
 * the rings. prepare must come first, as the other setters compute with its sample rate. setRoom
 * must follow before any sound is processed, because until then the taps point at no line.
 * setDecay and setBrightness set what is lost on the way round.
 */
#include "pedals/reverb11latenetwork.h"

#include "pedals/reverb11modes.h"

#include <cmath>

namespace
{
// All times are those of the largest room, in seconds.
constexpr double diffuserSeconds[2][3] = { { 0.028367, 0.050113, 0.062585 }, { 0.025737, 0.049683, 0.094059 } };
constexpr double lineSeconds[2][3] = { { 0.139728, 0.1678, 0.084966 }, { 0.186304, 0.138322, 0.093197 } };

// The values serve as indices into longest in prepare, so line must stay 0 and diffuser 1.
enum Source
{
    line,
    diffuser
};

struct Tap
{
    Source source;
    int stage;
    double seconds, gain;
};

/** Where the two rings are heard: the first eight on their own side, the others on the other side. */
constexpr Tap tapPlaces[2][15] = { { { line, 0, 0.006099773, 1 },
                                     { line, 0, 0.072471656, 1 },
                                     { line, 0, 0.13578232, 0.75 },
                                     { diffuser, 1, 0.067256235, -0.66455805 },
                                     { line, 1, 0.10736962, 0.5118035 },
                                     { diffuser, 2, 0.001655329, 0.972133 },
                                     { line, 2, 0.026689341, -0.970123 },
                                     { line, 2, 0.085600905, 0.733618 },
                                     { line, 0, 0.0460771, -1 },
                                     { line, 0, 0.10433107, 0.75 },
                                     { diffuser, 1, 0.033628117, 0.66455805 },
                                     { line, 1, 0.05097506, -0.66455805 },
                                     { line, 1, 0.15231292, 0.5118035 },
                                     { diffuser, 2, 0.047800455, -0.952003 },
                                     { line, 2, 0.06603175, 0.713997 } },
                                   { { line, 0, 0.01995465, 1 },
                                     { line, 0, 0.09950113, -1 },
                                     { line, 0, 0.018231293, 0.75 },
                                     { line, 1, 0.008594104, -0.66455805 },
                                     { line, 1, 0.08750567, 0.5118035 },
                                     { line, 2, 0.00106576, -0.970788 },
                                     { diffuser, 2, 0.017959183, 0.972965 },
                                     { line, 2, 0.07226758, 0.731943 },
                                     { line, 0, 0.065464854, -1 },
                                     { line, 0, 0.1432653, 0.75 },
                                     { diffuser, 1, 0.019138321, 0.66455805 },
                                     { line, 1, 0.046394557, -0.66455805 },
                                     { line, 1, 0.124875285, 0.5118035 },
                                     { line, 2, 0.039954647, 0.731608 },
                                     { diffuser, 2, 0.05446712, -0.974478 } } };

// The cap keeps the angle just under a quarter turn, past which the tangent turns negative: 30000
// Hz at a rate of 48000 would be 0.625 and counts as 0.499.
double getTangent (double hz, double sampleRate)
{
    return std::tan (3.141592653589793 * std::min (hz / sampleRate, 0.499));
}
} // namespace

// Size 2 gives 0.0857, 20 gives 0.543 and 38 gives about 1, the scale for which prepare sizes the
// lines. A larger room would ask for longer delays than that.
double getReverb11Scale (const Reverb11Mode& room) { return (room.size - 2) * 0.025396826 + 0.08571429; }

void Reverb11LateNetwork::prepare (float newRate)
{
    sampleRate = newRate;
    for (size_t i = 0; i < 2; ++i)
        for (size_t k = 0; k < 3; ++k)
        {
            // A tap may lie farther back than the delay of its stage, so the longer of the two
            // counts. In the first ring the second diffuser delays by 0.050113 s but is tapped at
            // 0.067256 s.
            double longest[] = { lineSeconds[i][k], diffuserSeconds[i][k] };
            for (const auto& tap : tapPlaces[i])
                if (tap.stage == (int) k)
                    longest[tap.source] = std::max (longest[tap.source], tap.seconds);
            auto& stage = rings[i].stages[k];
            stage.line.prepare ((size_t) std::lround (longest[line] * sampleRate) + 1);
            stage.diffuser.prepare (sampleRate, longest[diffuser]);
        }
    reset();
}

void Reverb11LateNetwork::reset()
{
    for (auto& ring : rings)
    {
        for (auto& stage : ring.stages)
        {
            stage.diffuser.reset();
            stage.line.reset();
            stage.filter.reset();
        }
        ring.lowPass.reset();
        ring.end = 0;
    }
}

void Reverb11LateNetwork::setRoom (const Reverb11Mode& room)
{
    const double scale = getReverb11Scale (room) * sampleRate;
    for (size_t i = 0; i < 2; ++i)
    {
        auto& ring = rings[i];
        for (size_t k = 0; k < 3; ++k)
        {
            ring.stages[k].diffuser.setDelay ((int) (diffuserSeconds[i][k] * scale));
            ring.stages[k].delay = (int) (lineSeconds[i][k] * scale);
        }
        for (size_t k = 0; k < ring.taps.size(); ++k)
        {
            const auto& tap = tapPlaces[i][k];
            const auto& stage = ring.stages[(size_t) tap.stage];
            // Points into this very object, so a copied network would go on listening to the lines
            // of the old one until its own setRoom is called.
            ring.taps[k].line = tap.source == line ? &stage.line : &stage.diffuser.getLine();
            ring.taps[k].sound.set (std::max (1, (int) (tap.seconds * scale)), tap.gain * room.tailLevel);
        }
    }
}

void Reverb11LateNetwork::setDecay (const Reverb11Mode& room, double seconds)
{
    // What a stage leaves of the sound. It was made for these two rates, and keeps its tails there.
    const double stageSeconds = 4.0839946e-06 * std::clamp (sampleRate, 44100.0f, 48000.0f) * getReverb11Scale (room);
    // Losing 60 dB means falling to 10^-3 over the whole time: a stage of 0.196 s in a tail of 2 s
    // keeps 10^-0.294, about 0.508. The seconds must be above 0.
    const double gain = std::pow (10, -3 * stageSeconds / seconds);
    // A ratio stretches the decay time of its band: where gain is 0.5, a ratio of 0.5 keeps 0.25,
    // which fades twice as fast.
    const double low = std::pow (gain, 1 / room.lowRatio), middle = std::pow (gain, 1 / room.middleRatio),
                 high = std::pow (gain, 1 / room.highRatio);

    // A shelf for the lows times one for the highs, around the gain of the middle.
    const double k1 = getTangent (room.lowHz, sampleRate), k2 = getTangent (room.highHz, sampleRate);
    const double a = std::pow (middle, 0.25), b = std::sqrt (low / std::sqrt (middle)),
                 m = std::sqrt (high / std::sqrt (middle));
    // The first entries divide to a²b², which is low, and the last to a²m², which is high. Between
    // corners that lie far apart, a to the fourth remains, which is middle.
    const std::array above{ k1 * b * a * k2, k1 * b * m + a * a * k2, a * m };
    const std::array below{ k1 / b * k2 / a, k1 / b / m + k2 / a / a, 1 / (a * m) };

    for (auto& ring : rings)
        for (size_t k = 0; k < 3; ++k)
        {
            ring.stages[k].filter.designAnalog (0.5, above, below);
            // Short tails are diffused less, and the last stage joins in only above a gain of 0.5:
            // at 0.6 the stages get -0.5, -0.5 and -0.2, at 0.1 they get -0.2, -0.2 and 0.
            ring.stages[k].diffuser.setGain (-2 * std::clamp (k < 2 ? gain : gain - 0.5, 0.0, 0.25));
        }
}

void Reverb11LateNetwork::setBrightness (double hz)
{
    for (auto& ring : rings)
        ring.lowPass.design ({ sampleRate, FxFirstOrderFilter::tanLowPass, hz });
}

float Reverb11LateNetwork::Ring::process (float x)
{
    for (auto& stage : stages)
    {
        stage.line.store (stage.diffuser.process (x));
        x = stage.line[stage.delay];
        if (&stage == &stages[0])
            x = lowPass.process (x);
        x = stage.filter.process (x);
    }
    return x;
}

void Reverb11LateNetwork::process (float& left, float& right)
{
    // One of them comes back upside down, so that the two never settle into one ring.
    const float leftEnd = rings[0].process (left + rings[1].end);
    // The new end of the first ring waits in leftEnd until here, so both rings receive what the
    // other gave one sample earlier.
    rings[1].end = rings[1].process (right - rings[0].end);
    rings[0].end = leftEnd;

    float heard[2] = { 0, 0 };
    // Taps are read after both rings have stored and before the lines advance, so their delays
    // count from the newest sample.
    for (size_t i = 0; i < 2; ++i)
    {
        auto& ring = rings[i];
        for (size_t k = 0; k < ring.taps.size(); ++k)
        {
            auto& tap = ring.taps[k];
            heard[k < 8 ? i : 1 - i] += tap.sound.read (*tap.line);
        }
        for (auto& stage : ring.stages)
            stage.line.advance();
    }
    left = heard[0];
    right = heard[1];
}
