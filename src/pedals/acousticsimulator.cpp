/*
 * Splits the signal into parallel paths and sums them: the strings go through a convolution, a
 * notch and a dip, while a treble band, a presence band and two low comb resonators run beside
 * them. design() turns the settings into gains and filters and notes which voicing is asked for;
 * process() carries the signal and lets followVoicing() swap voicings in silence. prepare() has to
 * come first, since it builds the bodies and sizes the delay lines. Knobs and voicing table meet
 * in mixVoicing(), which has to run after either has changed.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxdelayline.h"
#include "fx/fxfilters.h"
#include "fx/fxhold.h"
#include "fx/fxratescale.h"
#include "pedals/acousticbody.h"

#include "dsp/breakpoints.h"

#include <vector>

struct AcousticNotch
{
    double hz, q, decibels;
};

/** What the four voicings differ in, apart from their bodies. */
struct AcousticVoicing
{
    double trebleHz, presenceHz, presenceQ;
    AcousticNotch plainNotch, woodenNotch;
    double treble, boom, presence, inputGain;
};

// The row number is the instrument number given to makeAcousticBody(), so rows and bodies have to
// stay in the same order.
static constexpr AcousticVoicing voicings[numAcousticBodies] = {
    { 8000, 1700, 3, { 4000, 2, -8 }, { 4700, 2.6, -18 }, 243, 0.9, 0.09, 0.15 },
    { 7000, 1700, 3, { 4000, 2, -6 }, { 4500, 2.6, -16 }, 112, 0.273, 0.055, 0.16 },
    { 7500, 1700, 5, { 3600, 1.3, -14 }, { 4300, 2, -24 }, 850, 0.7, 1, 0.16 },
    { 7200, 3000, 2, { 4800, 1.5, -9 }, { 5000, 1.5, -22 }, 563, 20.8, 2.08, 0.16 },
};
static constexpr Breakpoint toneTaper[] = { { 0, 0 }, { 0.5, 0.54 }, { 1, 1 } };

/** The plain response has next to nothing of what a guitar's pickup gives, the wooden one a lot. With these gains the
   body knob changes the sound and leaves it as loud as it is. */
static constexpr double plainLevel = 8, woodenLevel = 0.55;

/** Plays a signal through a response. */
template <typename T>
class Convolution
{
public:
    void reset()
    {
        std::fill (history.begin(), history.end(), T (0));
        newest = 0;
    }

    /** The length has to be a multiple of the lanes. Allocates, and clears. */
    void prepare (std::size_t length)
    {
        taps.assign (length, 0);
        history.assign (2 * length, 0);
        newest = 0;
    }

    /** A morph of 0 is the plain sound, of 1 the wooden one. */
    void design (const AcousticBody& body, double morph)
    {
        // Reads both responses as far as the taps reach, so neither may be shorter. At a morph of
        // 0.75 the plain one is weighted 0.25 * 8 = 2 and the wooden one 0.75 * 0.55 = 0.4125.
        for (std::size_t i = 0; i < taps.size(); ++i)
            taps[i] = T ((1 - morph) * plainLevel * body.plain[i] + morph * woodenLevel * body.wooden[i]);
    }

    T process (T x)
    {
        // Walks backwards, so the newest sample lies first and older ones follow in the order of
        // the taps. With 32 taps a step from 0 goes to 31, writes 31 and 63, and reads 31 to 62
        // without a wrap.
        newest = newest > 0 ? newest - 1 : taps.size() - 1;
        history[newest] = history[newest + taps.size()] = x;

        // Sixteen separate sums can be added side by side in vector registers; a single running
        // sum would tie each addition to the one before.
        constexpr std::size_t lanes = 16;
        T sums[lanes] = {};
        const T* const samples = history.data() + newest;
        for (std::size_t i = 0; i < taps.size(); i += lanes)
            for (std::size_t k = 0; k < lanes; ++k)
                sums[k] += taps[i + k] * samples[i + k];
        T sum = 0;
        for (const T part : sums)
            sum += part;
        return sum;
    }

private:
    std::vector<T> taps;
    std::vector<T> history; ///< every sample twice, so that the taps find the last ones in a row
    std::size_t newest = 0;
};

/** Makes an acoustic guitar of an electric one. */
template <typename T>
class SESP_AcousticSim final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        response.reset();
        for (auto* filter : { &lowFeed, &toneDip, &presenceHigh, &presenceLow, &notch })
            filter->reset();
        bass.reset();
        trebleBand.reset();
        trebleLine.reset();
        for (auto& comb : combs)
            comb.line.reset();
        // Takes a waiting voicing at once, since after clearing there is no sound left to fade.
        enterVoicing();
    }

private:
    // Feeds its own output back, so it rings at multiples of the rate over the delay: 48000 / 522
    // is about 92 Hz, 48000 / 391 about 123 Hz. The feedback has to stay below 1, or the ringing
    // would grow.
    struct Comb
    {
        int length; ///< in samples near 48 kHz
        int delay = 0;
        FxCrossfadeDelayLine<T> line{};

        T process (T x, T feedback)
        {
            const T y = x + feedback * line.read (delay);
            line.store (y);
            line.advance();
            return y;
        }
    };

    void prepare() override
    {
        const T rate = this->getSampleRate();
        // With the four bodies made here, a later change of voicing just picks one. They must be
        // equally long, as the first one's length sets that of the convolution.
        for (int i = 0; i < numAcousticBodies; ++i)
            bodies[i] = makeAcousticBody (i, rate);
        response.prepare (bodies[0].plain.size());
        for (auto& comb : combs)
        {
            comb.delay = comb.length * getRateScale (rate);
            comb.line.prepare (rate, (std::size_t) comb.delay + 1, T (0.2));
        }
        bass.design ({ rate, FxFirstOrderFilter::highPass, 50 });
        lowFeed.design ({ rate, FxBiquad::lowPass, 67 });
        trebleDelay = getRateScale (rate) / 2; // above 48 kHz the strings come 10 microseconds later
        // A fade takes a tenth of a second, 4800 steps at 48 kHz.
        fadeStep = 1 / std::round (T (0.1) * rate);
    }

    void design() override
    {
        wantedVoicing = std::min (mode.getKind(), numAcousticBodies - 1);
        if (this->isStarting())
            enterVoicing();
        // The plain share falls as a square, so the wood comes in early: a knob at 0.5 leaves 0.25
        // plain and gives a morph of 0.75.
        const T amount = body.get(), plainShare = (1 - amount) * (1 - amount);
        morph = 1 - plainShare;
        if (body.hasChanged() || tone.hasChanged())
        {
            brightness = T (interpolateBreakpoints (toneTaper, tone.get()));
            toneDip.design (
                { this->getSampleRate(), FxBiquad::peak, 1465, 1 - 0.6 * brightness, 1 + 3 * double (amount) });
        }
        if (body.hasChanged())
            shapeBody();
        if (body.hasChanged() || tone.hasChanged())
            mixVoicing();
    }

    /** The filters that belong to the voicing alone. */
    void designVoicing()
    {
        const T rate = this->getSampleRate();
        const auto& own = voicings[voicing];
        trebleBand.design ({ rate, FxBiquad::highPass, own.trebleHz });
        presenceHigh.design ({ rate, FxBiquad::highPass, own.presenceHz, 1, own.presenceQ });
        presenceLow.design ({ rate, FxBiquad::lowPass, own.presenceHz, 1, own.presenceQ });
        // The table holds decibels and the filter takes a factor: -18 dB becomes 10^-0.9, about
        // 0.126.
        const auto designNotch = [rate] (FxBiquad& filter, const AcousticNotch& values) {
            filter.design ({ rate, FxBiquad::peak, values.hz, std::pow (10, values.decibels / 20), values.q });
        };
        designNotch (plainNotch, own.plainNotch);
        designNotch (woodenNotch, own.woodenNotch);
        // Comes after the two notches, because it blends them.
        shapeBody();
        mixVoicing();
    }

    void shapeBody()
    {
        response.design (bodies[voicing], morph);
        notch.blend (plainNotch, woodenNotch, morph);
    }

    /** What the knobs do to the voicing. */
    void mixVoicing()
    {
        const auto& own = voicings[voicing];
        trebleGain = brightness * brightness * T (own.treble);
        // Needs both knobs: with the tone or the body at 0 there is no presence.
        presenceGain = brightness * brightness * morph * T (own.presence);
        boom = 4 * body.get() * T (own.boom);
    }

    void enterVoicing()
    {
        voicing = wantedVoicing;
        fade = 1;
        isLeaving = false;
        designVoicing();
    }

    /** Another voicing waits until the sound has faded out. */
    void followVoicing()
    {
        // Leaving starts from full level and runs down to 0, where the voicing is swapped; later
        // calls bring the sound back. If the old voicing is asked for again on the way down, the
        // fade turns round where it is. A new wish during the rise waits until fade is exactly 1,
        // which the clamp below makes it reach.
        if (voicing != wantedVoicing && (isLeaving || fade == 1))
        {
            fade = std::max (T (0), fade - fadeStep);
            isLeaving = fade > 0;
            if (!isLeaving)
            {
                voicing = wantedVoicing;
                designVoicing();
            }
        }
        else
        {
            isLeaving = false;
            fade = std::min (T (1), fade + fadeStep);
        }
    }

    T process (T x) override
    {
        if (voicing != wantedVoicing || fade < 1)
            followVoicing();

        // The fade acts here, in the combs' feedback and again at the output, so the old voicing's
        // ringing dies down along with its input.
        x *= fade * T (voicings[voicing].inputGain);
        trebleLine.store (trebleBand.process (x));
        const T treble = trebleLine[trebleDelay], presence = presenceLow.process (presenceHigh.process (x));
        trebleLine.advance();
        x = bass.process (x);
        const T low = lowFeed.process (x), feedback = T (0.77) * fade;
        const T booms = combs[0].process (low, feedback) + combs[1].process (low, feedback);
        const T strings = toneDip.process (notch.process (response.process (x)));

        // Near 9 kHz the treble band is turned against the strings: added, it would cancel them.
        const T sum = strings + presenceGain * presence - trebleGain * treble + boom * booms;
        return sum * level.get() * fade * T (0.3);
    }

    static constexpr double glide = 0.1;

    FxSetting<T> level{ *this, "fLevel", 0.5, glide }, body{ *this, "fBody", 0.5, glide, holdKnob },
        tone{ *this, "fTone", 0.5, glide };
    FxSetting<T> mode{ *this, "iMode", 0 };

    AcousticBody bodies[numAcousticBodies];
    Convolution<T> response;
    FxFirstOrderFilter bass;
    // plainNotch and woodenNotch never carry sound: they are the two ends between which notch is
    // blended.
    FxBiquad lowFeed, toneDip, presenceHigh, presenceLow, notch, plainNotch, woodenNotch;
    FxBiquadChain<3> trebleBand;
    FxDelayLine<T> trebleLine;
    int trebleDelay = 0;
    Comb combs[2] = { { 522 }, { 391 } };
    T morph = 0, brightness = 0, trebleGain = 0, presenceGain = 0, boom = 0;

    // The one being heard, and the one the switch asks for; they differ while a fade is under way.
    int voicing = 0, wantedVoicing = 0;
    T fade = 1, fadeStep = 0;
    bool isLeaving = false;
};

void registerAcousticSimulatorCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_AcousticSim> (registry, "AcousticSimulator_circuit",
                                    { "Acoustic Simulator", "SESPFXModels", "Acoustic Simulator Circuit", "220709" });
}
