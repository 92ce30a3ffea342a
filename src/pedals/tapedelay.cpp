/*
 * Plays both channels' sum from one simulated tape and mixes the same echo into left and right.
 * design() turns the knobs into gains, delays and filters, many of them read from curves over the
 * head tilt. For each pair of samples, playEcho() records, reads at a wobbling distance, bends the
 * sound with the tape's curve and filters it. There the path splits: one branch is kept in fedBack
 * and recorded with the next sample, the other goes to the output. The wheels, the glides and the
 * tape move on once per call, so playEcho() must run exactly once per pair.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxdecibels.h"
#include "fx/fxdelayline.h"
#include "fx/fxfilters.h"
#include "fx/fxlookuptable.h"
#include "fx/fxoversampler.h"
#include "fx/fxtemposync.h"
#include "pedals/echoes.h"

namespace
{
// The playback stage lifts soft sounds about 4.5 times, so these small numbers are larger in the
// loop: before the filters, 0.0613 at the middle makes about 0.28 and 0.36 at the top about 1.6.
// Above 1 the repeats can grow until the tape's curve holds them.
constexpr Breakpoint tapeFeedbackCurve[] = { { 0, 0.0000842 }, { 0.1, 0.000257 }, { 0.2, 0.0153 }, { 0.3, 0.0305 },
                                             { 0.4, 0.0486 },  { 0.5, 0.0613 },   { 0.6, 0.094 },  { 0.65, 0.135 },
                                             { 0.7, 0.202 },   { 0.8, 0.34 },     { 0.9, 0.36 },   { 1, 0.36 } };
constexpr Breakpoint tapeRecordCurve[] = { { 0, 0.011220183 },  { 0.1, 0.028183825 }, { 0.2, 0.063095726 },
                                           { 0.3, 0.11220185 }, { 0.4, 0.17782794 },  { 0.5, 0.25118864 },
                                           { 0.6, 0.35481337 }, { 0.7, 0.5011872 },   { 0.8, 0.7943282 },
                                           { 0.9, 1 },          { 1, 1.1220185 } };

// What the tilt of the playback head does.
constexpr Breakpoint tapeTiltCurve[] = { { 0, 0.033 },  { 0.1, 0.04 }, { 0.2, 0.06 }, { 0.3, 0.08 },
                                         { 0.4, 0.09 }, { 0.5, 0.1 },  { 0.6, 0.2 },  { 0.7, 0.4 },
                                         { 0.8, 0.6 },  { 0.9, 0.8 },  { 1, 1 } };
// The share of the delayed copy in the feedback. It is smallest at the middle of the knob and
// grows towards both ends.
constexpr Breakpoint tapeCombCurve[] = { { 0, 0.022 },   { 0.1, 0.02 },  { 0.2, 0.018 }, { 0.3, 0.017 },
                                         { 0.4, 0.016 }, { 0.5, 0.015 }, { 0.6, 0.017 }, { 0.7, 0.02 },
                                         { 0.8, 0.025 }, { 0.9, 0.03 },  { 1, 0.035 } };
// Not a steady rise: the band is widest at 0.3, narrowest at 0.5 and then opens again. The
// one-pole curve below has its dip at the same place, and the two filters work in a row.
constexpr Breakpoint tapePlaybackLowpassCurve[] = { { 0, 7200 },   { 0.1, 8400 }, { 0.2, 10000 }, { 0.3, 11000 },
                                                    { 0.4, 8200 }, { 0.5, 6900 }, { 0.6, 7100 },  { 0.7, 7300 },
                                                    { 0.8, 7600 }, { 0.9, 8000 }, { 1, 8200 } };
constexpr Breakpoint tapePlaybackOnePoleCurve[] = { { 0, 4800 },   { 0.1, 6100 }, { 0.2, 10000 }, { 0.3, 11000 },
                                                    { 0.4, 7500 }, { 0.5, 3900 }, { 0.6, 4800 },  { 0.7, 5800 },
                                                    { 0.8, 7200 }, { 0.9, 9100 }, { 1, 14000 } };
constexpr Breakpoint tapeBand2FrequencyCurve[] = { { 0, 2600 },   { 0.1, 2615 }, { 0.2, 4740 }, { 0.3, 2660 },
                                                   { 0.4, 2680 }, { 0.5, 2700 }, { 0.6, 3000 }, { 0.7, 3400 },
                                                   { 0.8, 3900 }, { 0.9, 4500 }, { 1, 4700 } };
// Works inside the loop, so its loss adds up with every repeat. The output curve after it colours
// what is heard without wearing the repeats down.
constexpr Breakpoint tapeFeedbackLowpassCurve[] = { { 0, 6800 },    { 0.1, 7500 },  { 0.2, 8000 },  { 0.3, 9000 },
                                                    { 0.4, 11000 }, { 0.5, 15000 }, { 0.6, 16000 }, { 0.7, 16000 },
                                                    { 0.8, 16000 }, { 0.9, 16000 }, { 1, 16000 } };
constexpr Breakpoint tapeOutputLowpassCurve[] = { { 0, 3500 },    { 0.1, 4200 },  { 0.2, 4500 },  { 0.3, 4500 },
                                                  { 0.4, 10000 }, { 0.5, 16000 }, { 0.6, 16000 }, { 0.7, 16000 },
                                                  { 0.8, 16000 }, { 0.9, 16000 }, { 1, 16000 } };
// Plain gains that go straight into the filter, without fxGain(). From 0.5 upwards they are 1,
// which leaves the record band flat.
constexpr Breakpoint tapeRecordBandGainCurve[] = {
    { 0, 1 },   { 0.1, 1.1220185 }, { 0.2, 1.4125376 }, { 0.3, 1.9952624 }, { 0.4, 1.2589254 },
    { 0.5, 1 }, { 0.6, 1 },         { 0.7, 1 },         { 0.8, 1 },         { 0.9, 1 },
    { 1, 1 }
};
// Also plain gains. They belong to the 490 Hz row in designHead(), whose neighbours pass through
// fxGain().
constexpr Breakpoint tapeBand5GainCurve[] = { { 0, 1.2589254 },   { 0.1, 1.2589254 }, { 0.2, 1.2589254 },
                                              { 0.3, 1.2589254 }, { 0.4, 1.3335215 }, { 0.5, 1.4504408 },
                                              { 0.6, 1.4288939 }, { 0.7, 1.3963684 }, { 0.8, 1.3645831 },
                                              { 0.9, 1.3335215 }, { 1, 1.3182567 } };

// How the tape bends the sound: it gives way later on one side than on the other.
constexpr Breakpoint tapeTransfer[] = { { -1.3774049, -0.96383 }, { -1.2643, -0.98080 }, { -1.0327, -0.92514 },
                                        { -0.6880, -0.68285 },    { -0.3433, -0.34594 }, { 0, -0.000664 },
                                        { 0.3460, 0.34443 },      { 0.6907, 0.67914 },   { 1.0354, 0.92915 },
                                        { 1.2939, 0.99900 },      { 1.3774049, 0.99063 } };
// Must equal the outermost inputs of tapeTransfer, because prepare() lays the sampled curve over
// exactly this range.
constexpr double tapeEdge = 1.3774049;

double read (std::span<const Breakpoint> curve, double x) { return interpolateBreakpoints (curve, x); }

/** One of the wheels that never run quite true. */
class Wobble
{
public:
    // The exact step for the rotation in advance(), and the reason why its pitch is right: 2.5 Hz
    // at 44100 Hz gives about 0.000356.
    void setSpeed (double sampleRate, double hz) { step = 2 * std::sin (3.141592653589793 * hz / sampleRate); }
    void reset()
    {
        x = 1;
        y = 0;
    }

    /** The next place, from -1 to 1. */
    double advance()
    {
        // The second line has to use the x that the first has just changed. That keeps the swing
        // at the same size for as long as it runs; with the old x it would grow a little at every
        // step.
        x -= step * y;
        return y += step * x;
    }

private:
    double step = 0, x = 1, y = 0;
};

// The speeds are no simple multiples of each other, so the sum takes long to repeat. The shares
// add up to about 0.126, which is the furthest that wobble() can reach.
constexpr struct
{
    double hz, share;
} wobbles[] = { { 2.5, 0.063 }, { 5.2, 0.025 }, { 7.45, 0.01995 }, { 9.7, 0.01778 } };
} // namespace

/** An echo on a loop of tape. Its wheels wobble, the tape hisses and gives way to loud sounds, and a head that stands
    askew makes each repeat another one. */
class SESP_TapeDelay final : public FxStereoCore<float>
{
public:
    void reset() override
    {
        for (auto& input : inputs)
        {
            input.lowPass.reset();
            input.highPass.reset();
        }
        tape.reset();
        headComb.reset();
        oversampler.reset();
        for (auto* band : { &recordBand, &feedbackBand })
            band->reset();
        for (auto& band : playbackBands)
            band.reset();
        for (auto* filter : { &hissHighShelf, &hissLowShelf, &playbackHighPass, &echoHighPass, &playbackLowPass,
                              &outputLowPass, &feedbackHighPass, &feedbackLowPass })
            filter->reset();
        playbackOnePole.reset();
        for (auto& wheel : wheels)
            wheel.reset();
        fedBack = 0;
        // The same seed each time, so the hiss after a reset is the same as before.
        random.setSeed (1);
    }

private:
    void prepare() override
    {
        const double rate = getSampleRate();
        // Room for the 2900 ms of holdDelay() and 60 ms more for the wobble. At 44100 Hz that is
        // 2646 spare samples, while a full wow adds about 43 when the sample scale is 1.
        tape.prepare ((size_t) std::lround (2.96f * getSampleRate()) + 1);
        combDelay = (int) (239 * getSampleScale (getSampleRate()));
        // One more than the delay, since playEcho() reads at combDelay itself and counts from 0.
        headComb.prepare ((size_t) combDelay + 1);
        oversampler.design (rate);
        transfer.build<double> (sampleMonotone (tapeTransfer), -tapeEdge, tapeEdge, {});

        using First = FxFirstOrderFilter;
        for (auto& input : inputs)
        {
            input.lowPass.design (rate, 13500);
            input.highPass.design ({ rate, First::highPass, 8 });
        }
        hissHighShelf.design ({ rate, First::highShelf, 14000, 1, 0.5 });
        hissLowShelf.design ({ rate, First::lowShelf, 50, 1, 12 });
        playbackHighPass.design ({ rate, First::highPass, 35 });
        echoHighPass.design ({ rate, First::highPass, 35 });
        for (size_t i = 0; i < std::size (wheels); ++i)
            wheels[i].setSpeed (rate, wobbles[i].hz);
    }

    void design() override
    {
        if (delay.hasChanged())
            delaySamples.follow (delay, getSampleRate(), isStarting());
        // Multiplied by wobble() later. With a scale of 1, the preset wow of 0.175 gives 59.4
        // samples, so the reading place moves by at most 7.5 to either side.
        wowSamples.glideTo (339.68f * wow.get() * getSampleScale (getSampleRate()), getGlideLength());
        feedbackGain = (float) read (tapeFeedbackCurve, feedback.get());
        // The 0.5 makes an average of the two channels that process() adds. With the knob in the
        // middle, the gain is 0.708 * 0.5 * 0.251, or about 0.089.
        recordGain = inputScale * 0.5f * (float) read (tapeRecordCurve, recordLevel.get());
        mixed = getEchoMix (mix.get());
        // Makes up for inputScale, as the two multiply to 1. The dry part never went through the
        // tape and stays as it is. The mix is made anew just above, so the factor cannot pile up
        // from call to call.
        mixed.wet *= outputScale;
        if (headTilt.hasChanged())
            designHead();
        // Stands outside the test above because the hiss can be switched while the tilt rests. It
        // falls from 1.092e-4 at tilt 0 to 4.2e-5 at 1 and so stays above zero, which lets
        // playEcho() take zero as off.
        hissLevel = hiss.isOn() ? 1.092e-4f - 6.72e-5f * headTilt.get() : 0.0f;
    }

    void designHead()
    {
        using First = FxFirstOrderFilter;
        // The knob t reads most curves directly, while tilt is its bent form and stays small for
        // long: t = 0.5 gives a tilt of 0.1 and a rest of 0.9.
        const double rate = getSampleRate(), t = headTilt.get(), tilt = read (tapeTiltCurve, t), rest = 1 - tilt;
        combShare = (float) read (tapeCombCurve, t);
        playbackLowPass.design ({ rate, First::lowPass, read (tapePlaybackLowpassCurve, t) });
        playbackOnePole.design (rate, read (tapePlaybackOnePoleCurve, t));
        outputLowPass.design ({ rate, First::lowPass, read (tapeOutputLowpassCurve, t) });
        // Goes down as the head tilts: 95 Hz at a tilt of 0.1 and 41 Hz at 1, so the repeats keep
        // more bass.
        feedbackHighPass.design ({ rate, First::highPass, 101 - 60 * tilt });
        feedbackLowPass.design ({ rate, First::lowPass, read (tapeFeedbackLowpassCurve, t) });
        recordBand.design ({ rate, FxBiquad::peak, 6000, read (tapeRecordBandGainCurve, t), 1 });
        feedbackBand.design ({ rate, FxBiquad::peak, 714, fxGain (rest), 2.2 });

        // Meant for the last two rows below. At t = 0.4 it is 0.91; from 0.5 on it is 0 and those
        // rows hand 0 to fxGain().
        const double dip = t < 0.5 ? rest : 0;
        const struct
        {
            double hz, gain, q;
        } bands[] = { { read (tapeBand2FrequencyCurve, t), fxGain (3.4 * tilt - 0.15), 0.6 },
                      { 70, fxGain (rest + 1.8), 1.2 },
                      { 270, fxGain (1.11 * rest + 0.8), 1.8 },
                      { 490, read (tapeBand5GainCurve, t), 2.2 },
                      { 180, fxGain (-0.55 * rest - 2.5), 1.6 },
                      { 410, fxGain (-1.555 * rest - 1), 2.5 },
                      { 590, fxGain (-0.555 * rest - 0.5), 2.5 },
                      { 890, fxGain (-0.45 * dip), 2.2 },
                      { 1310, fxGain (-0.6 * dip), 2.2 } };
        // The rows and playbackBands match by index. The loop counts the rows, so a tenth row
        // needs a tenth filter.
        for (size_t i = 0; i < std::size (bands); ++i)
            playbackBands[i].design ({ rate, FxBiquad::peak, bands[i].hz, bands[i].gain, bands[i].q });
    }

    void process (float& left, float& right) override
    {
        left = inputs[0].process (left);
        right = inputs[1].process (right);
        // Must come before the mixing, which overwrites left and right. Both have already been
        // through the input filters, so the dry sound carries these too.
        const float echo = playEcho (recordGain * (left + right));
        left = mixed.mix (left, echo);
        right = mixed.mix (right, echo);
    }

    float playEcho (float x)
    {
        // fedBack was worked out in the call before. It joins behind the record band, so a repeat
        // does not pass that filter again.
        tape.store (recordBand.process (x) + feedbackGain * fedBack);
        const float played = tape.readLinear (delaySamples.next() + wowSamples.next() * wobble());
        tape.advance();

        // The 50 brings the quiet tape level into the range of the curve, whose edge is reached at
        // about 0.0275, and the 0.09 brings it down again. Bending adds overtones, hence the
        // oversampling.
        float y = oversampler.process (played, [this] (float u) { return 0.09f * transfer.evaluate (50 * u); });
        for (auto& band : playbackBands)
            y = band.process (y);
        // Added behind the tape's curve but ahead of the split, so the hiss is heard at once and
        // also recorded again with the repeats.
        if (hissLevel > 0)
            y += hissLevel * hissLowShelf.process (hissHighShelf.process (2 * random.nextFloat() - 1));
        // The curve gives -0.000664 for silence, an offset that would otherwise go round the loop.
        // This filter takes it out before the split.
        y = playbackHighPass.process (y);

        headComb.store (y);
        // The delayed copy is subtracted. With a share of 0.015, frequencies at which both copies
        // agree come out at 0.97 and those at which they oppose at 1.
        const float smeared = (1 - combShare) * y - combShare * headComb[combDelay];
        headComb.advance();
        fedBack = feedbackLowPass.process (feedbackBand.process (feedbackHighPass.process (smeared)));
        // Starts from y and not from smeared: the first echo has no comb in it, and every further
        // repeat has gone through it once more.
        return outputLowPass.process (playbackOnePole.process (echoHighPass.process (playbackLowPass.process (y))));
    }

    float wobble()
    {
        double sum = 0;
        for (size_t i = 0; i < std::size (wheels); ++i)
            sum += wobbles[i].share * wheels[i].advance();
        return (float) sum;
    }

    /** Ahead of the tape and behind it: its curve is made for softer sounds. */
    static constexpr float inputScale = 0.707946f, outputScale = 1.41254f;

    static float holdDelay (float ms) { return std::clamp (ms, 0.0f, 2900.0f); }

    FxSetting<float> delay{ *this, "fDelay", 300, 0.425, holdDelay }, feedback{ *this, "fFeedback", 0.5, fxGlide };
    FxSetting<float> recordLevel{ *this, "fRecordLevel", 0.5, fxGlide }, mix{ *this, "fMix", 0.5, fxGlide };
    FxSetting<float> headTilt{ *this, "fHeadTilt", 0.5, fxGlide, holdKnob },
        wow{ *this, "fWow", 0.175, fxGlide, holdKnob };
    FxSetting<float> hiss{ *this, "iHiss", 0 }, syncOn{ *this, "iSync", 0 }, noteLength{ *this, "iSyncIndex_1", 10 };
    FxSetting<float> unusedTails{ *this, "iTails", 0 }, tempo{ *this, "fTempo", 120 };
    // Takes the settings above, so it is declared after them. Its range of 20 to 2400 ms lies
    // within that of holdDelay().
    FxTempoSync<float> sync{ *this, delay, { syncOn, noteLength, tempo }, FxTempoSync<float>::milliseconds, 20, 2400 };

    struct Input
    {
        FxOnePoleLowpass lowPass;
        FxFirstOrderFilter highPass;

        float process (float x) { return highPass.process (lowPass.process (x)); }
    } inputs[2];

    FxDelayLine<float> tape, headComb;
    FxOversampler<float> oversampler;
    FxLookupTable<float> transfer;
    FxBiquad recordBand, feedbackBand, playbackBands[9];
    FxFirstOrderFilter hissHighShelf, hissLowShelf, playbackHighPass, playbackLowPass, echoHighPass, outputLowPass;
    FxFirstOrderFilter feedbackHighPass, feedbackLowPass;
    FxOnePoleLowpass playbackOnePole;
    // Sized by the table of wobbles, so a new row there brings its own wheel, and setSpeed() and
    // wobble() pick it up.
    Wobble wheels[std::size (wobbles)];
    juce::Random random;

    HeavyDelay delaySamples;
    glide<float> wowSamples;
    int combDelay = 0; ///< samples
    float recordGain = 0, feedbackGain = 0, combShare = 0, hissLevel = 0, fedBack = 0;
    FxMixLaw<float> mixed;
};

void registerTapeDelaySESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_TapeDelay> (registry, "TapeDelaySESP_circuit",
                                  { "Tape Delay", "SESPFXModels", "Tape Delay", "220913" });
}
