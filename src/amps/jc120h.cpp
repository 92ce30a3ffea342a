/*
 * Plays one sample at a time through a mono preamp, an optional chorus and a reverb. playPreamp
 * runs distortion, voicing, the three tone filters and the volume control in that order, and the
 * result feeds the plain path as well as the chorus. A switch value between 0 and 1 blends those
 * two, then the reverb and one output gain follow. Both process methods call followControls before
 * they touch the sample. What depends on the sample rate alone is set in prepare, what follows the
 * knobs in design, which recalculates filters just for knobs that have changed.
 */
#include "amps/audiofilter.h"
#include "amps/digitalampcore.h"
#include "amps/jc120chorus.h"
#include "amps/smoothbypassswitch.h"
#include "dsp/breakpoints.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxhold.h"
#include "fx/fxlookuptable.h"
#include "fx/springreverb.h"

namespace crvRD
{
using enum FilterKind;

namespace
{
/** What a tone knob does at one of its five marks. */
struct ToneMark
{
    // Neighbouring marks are blended field by field, so corner and width move along with the gain.
    double hz, q, dB;
};
using ToneMarks = std::array<ToneMark, 5>;

// The middle mark has 0 dB, so the knob at 0.5 leaves the lows alone. The corner falls as the gain
// rises.
constexpr ToneMarks bassMarks{
    { { 136.44, 1, -13.8 }, { 100, 1, -8.7 }, { 66.66, 1, 0 }, { 33.27, 1, 5.73 }, { 27.79, 1, 9.93 } }
};
constexpr ToneMarks midMarks{
    { { 504.95, 2.39, -8.6 }, { 504.95, 1.95, -3.8 }, { 509.48, 1.25, 0 }, { 514, 1.25, 1.8 }, { 514, 1.25, 3.2 } }
};
constexpr ToneMarks trebleMarks{
    { { 1478.2, 1, -15 }, { 1478.2, 1, -5.4 }, { 1157, 1, 0 }, { 836.5, 1, 2.8 }, { 836.5, 1, 4.4 } }
};

// Blends the two marks around the knob. With the bass at 0.6, place is 2.4, so marks 2 and 3 mix
// at 0.4: 53.3 Hz and 2.29 dB. The position has to lie within 0 to 1, since a negative one can't
// be cast to an index.
AudioFilterParameters readTone (FilterKind kind, const ToneMarks& marks, double position)
{
    const double place = position * (marks.size() - 1);
    // At position 1 place is 4, and without the limit marks[i + 1] would lie behind the array.
    // Held at 3, the blend is 1 and gives the last mark.
    const auto i = std::min ((size_t) place, marks.size() - 2);
    const auto mix = [&] (double ToneMark::*value)
    { return std::lerp (marks[i].*value, marks[i + 1].*value, place - (double) i); };
    return { kind, mix (&ToneMark::hz), mix (&ToneMark::q), mix (&ToneMark::dB) };
}

// What the volume pot lets past in the highs, in dB: the more, the further it is down.
constexpr Breakpoint bleedByAmount[]{ { 0, 0 }, { 0.25, 0.83 }, { 0.5, 2.28 }, { 0.75, 5.47 }, { 1, 10.4 } };
// A factor for the dB above, over the pot position. With both at 0.5 the shelf gets 2.28 * 0.448 =
// 1.02 dB; at volume 0 and full amount it gets 13.9 dB.
constexpr Breakpoint bleedByVolume[]{ { 0, 1.336 }, { 0.25, 0.664 }, { 0.5, 0.448 }, { 0.75, 0.291 }, { 1, 0.096 } };

// The diodes of the distortion from -1 to 1; they reach 0.6642.
constexpr double diodes[]{
    -0.66419, -0.66188, -0.65958, -0.65731, -0.65499, -0.65269, -0.65039, -0.64805, -0.64570, -0.64335, -0.64101,
    -0.63860, -0.63625, -0.63379, -0.63139, -0.62896, -0.62648, -0.62400, -0.62154, -0.61902, -0.61644, -0.61396,
    -0.61132, -0.60872, -0.60617, -0.60349, -0.60081, -0.59818, -0.59536, -0.59262, -0.58985, -0.58694, -0.58412,
    -0.58119, -0.57824, -0.57529, -0.57220, -0.56914, -0.56602, -0.56284, -0.55956, -0.55629, -0.55294, -0.54950,
    -0.54605, -0.54249, -0.53888, -0.53521, -0.53142, -0.52759, -0.52370, -0.51965, -0.51551, -0.51137, -0.50697,
    -0.50259, -0.49811, -0.49342, -0.48871, -0.48384, -0.47876, -0.47366, -0.46841, -0.46290, -0.45735, -0.45168,
    -0.44568, -0.43963, -0.43342, -0.42696, -0.42039, -0.41345, -0.40644, -0.39929, -0.39177, -0.38411, -0.37632,
    -0.36803, -0.35966, -0.35102, -0.34196, -0.33274, -0.32332, -0.31337, -0.30323, -0.29273, -0.28186, -0.27042,
    -0.25915, -0.24702, -0.23441, -0.22153, -0.20775, -0.19297, -0.17845, -0.16265, -0.14614, -0.12824, -0.10550,
    -0.07737, -0.04129, 0.00000,  0.04137,  0.07683,  0.10580,  0.12763,  0.14631,  0.16309,  0.17875,  0.19368,
    0.20794,  0.22160,  0.23491,  0.24740,  0.25946,  0.27128,  0.28244,  0.29337,  0.30397,  0.31412,  0.32388,
    0.33329,  0.34271,  0.35157,  0.36019,  0.36868,  0.37679,  0.38466,  0.39234,  0.39975,  0.40694,  0.41400,
    0.42073,  0.42742,  0.43386,  0.44000,  0.44613,  0.45202,  0.45773,  0.46332,  0.46872,  0.47399,  0.47917,
    0.48413,  0.48900,  0.49378,  0.49838,  0.50294,  0.50733,  0.51156,  0.51584,  0.51990,  0.52392,  0.52786,
    0.53172,  0.53546,  0.53913,  0.54276,  0.54626,  0.54974,  0.55315,  0.55649,  0.55978,  0.56303,  0.56617,
    0.56928,  0.57243,  0.57543,  0.57841,  0.58139,  0.58424,  0.58718,  0.58995,  0.59276,  0.59553,  0.59822,
    0.60094,  0.60365,  0.60624,  0.60890,  0.61151,  0.61404,  0.61661,  0.61916,  0.62165,  0.62414,  0.62665,
    0.62905,  0.63151,  0.63394,  0.63632,  0.63874,  0.64112,  0.64346,  0.64584,  0.64818,  0.65048,  0.65284,
    0.65513,  0.65741,  0.65972,  0.66198,  0.66425
};
} // namespace

/** Volume knob with treble bleed. It counts in gain. */
template <typename T>
class TrebleBleedVolControl
{
public:
    // The taper of the pot: the middle position gives 0.5 ^ 0.689 = 0.62. The volume setting uses
    // it as its mapping, and updateFromParameters has to undo it with the same exponent.
    static T toGain (T position) { return std::pow (std::clamp (position, T (0), T (1)), exponent); }

    // Takes the volume as a gain, not as a position, and must run again when either knob moves,
    // because both decide the height of the shelf.
    void updateFromParameters (T sampleRate, T newGain, T amount, int glideLength)
    {
        const auto taperGainDb = [] (double atVolume, double atAmount)
        { return interpolateBreakpoints (bleedByAmount, atAmount) * interpolateBreakpoints (bleedByVolume, atVolume); };
        // The bleed table is laid out over the position, so the taper is turned back: a gain of
        // 0.62 becomes 0.5 again. The gain must not be negative.
        const double position = std::pow (newGain, 1 / exponent);
        shelf.designCoefficients (sampleRate, { highShelf1, 2200, 0.707, taperGainDb (position, amount) });
        // taperGainDb (1, 1) is about 1 dB and doesn't depend on the knobs. Taking it off here
        // lets the highs come out at 0.978 when both knobs are full up, while the lows stay at
        // 0.872.
        gain.glideTo (newGain * T (0.978062 * std::pow (10.0, -taperGainDb (1, 1) / 20)), glideLength);
    }

    // Each call moves the gain glide on by a step, so it has to be called once per sample.
    T process (T x) { return shelf.process (x) * gain.next(); }
    void clearHistory() { shelf.clearHistory(); }

private:
    static constexpr T exponent = T (0.689121);

    AudioFilter shelf;
    glide<T> gain;
};

/** Diodes that bend the middle of the sound, twice in a row. */
template <typename T>
class JC120HDistortionAmp
{
public:
    // The table ends near 0.6642, and the output gain stretches that to about 1. So the second
    // pass through the curve can use its whole width again.
    JC120HDistortionAmp() { curve.build<double> (diodes, -1, 1, { .isCentred = false, .outputGain = 1 / 0.6642 }); }

    void setSampleRate (double rate)
    {
        middle.designCoefficients (rate, { bandpass2, 500, 0.2 });
        lowCut.designCoefficients (rate, { highpass1, 7 });
        tilt.designCoefficients (rate, { highShelf1, 10, 0.707, -20.5 });
        highCut.designCoefficients (rate, { impulseInvariantLowpass1, 5000 });
    }

    // More distortion drives the diodes harder and turns down what comes after them. From amount 0
    // to 1 the input goes from -30 to 18 dB, the output from 26 down to 4 dB, which keeps the
    // loudness from rising with the full 48 dB.
    void design (T amount)
    {
        constexpr T behindDiodes = T (1.2); // 24 dB
        inputGain = std::pow (T (10), T (2.4) * amount - T (1.5));
        outputGain = std::pow (T (10), T (0.1) - T (1.1) * amount + behindDiodes);
    }

    T process (T x)
    {
        // The clamp sits in front of the band-pass, so the edges it cuts are filtered before they
        // reach the diodes. At full amount it starts at an input of about 0.126.
        const double driven = middle.process (std::clamp ((double) (x * inputGain), -1.0, 1.0));
        const double bent = curve.evaluate (curve.evaluate (driven));
        // The curve isn't quite symmetrical, and the low cut removes the offset this leaves. The
        // shelf at 10 Hz takes about 20.5 dB from nearly the whole audible range; the 24 dB in
        // outputGain make up for it.
        return T (highCut.process (tilt.process (lowCut.process (bent)))) * outputGain;
    }

    void clearHistory()
    {
        for (auto* filter : { &middle, &lowCut, &tilt, &highCut })
            filter->clearHistory();
    }

private:
    FxLookupTable<double> curve;
    AudioFilter middle, lowCut, tilt, highCut;
    T inputGain = 1, outputGain = 1;
};

/** A transistor combo with a distortion that few use, a chorus that everybody does, and a spring reverb. */
template <typename T>
class JC120HAmp final : public DigitalAmpCore<T>
{
public:
    // The reverb starts dry, like its knob. setParameter later passes on the mix alone, so the
    // other values here stay as they are.
    JC120HAmp()
    {
        reverb.setParameter ("fDecay", T (0.7));
        reverb.setParameter ("fDampingFreq", 2500);
        reverb.setParameter ("iDiffusion", 1);
        reverb.setParameter ("fWidth", 1);
        reverb.setParameter ("fDryWet", 0);
    }

    void setParameter (const juce::String& name, T value) override
    {
        // The reverb knob works in two places: here it sets the mix, scaled by 0.6, and through
        // reverbAmount it raises the output level in design.
        DigitalAmpCore<T>::setParameter (name, value);
        if (name.equalsIgnoreCase ("fReverb"))
            reverb.setParameter ("fDryWet", T (0.6) * holdKnob (value));
    }

    T processSample (T x) override
    {
        this->followControls();
        // A bypassed switch isn't advanced. The value is then 0 and the chorus isn't called, so
        // its state stands still until it is turned on.
        const T dry = playPreamp (x), swaying = chorusSwitch.isBypassed() ? 0 : chorusSwitch.advance();
        T y = besideChorus * dry;
        // A crossfade, not a sum: at 0.5 half of the plain sound and half of the chorus remain, at
        // 1 just the chorus.
        if (swaying > 0)
            y += swaying * (chorusLevel * chorus.processSample (dry) - y);
        return reverb.processSample (y) * outputGain;
    }

    void processStereo (T& left, T& right) override
    {
        this->followControls();
        // Everything up to the chorus is mono, so the two inputs are averaged; equal inputs keep
        // their level.
        const T dry = playPreamp ((left + right) * T (0.5)),
                swaying = chorusSwitch.isBypassed() ? 0 : chorusSwitch.advance();
        left = right = besideChorus * dry;
        if (swaying > 0)
        {
            // processStereo changes the right side alone, so the left one must already hold the
            // dry note.
            T wetLeft = dry, wetRight = dry;
            if (isMono.isOn())
                wetLeft = wetRight = chorus.processSample (dry);
            else
                chorus.processStereo (wetLeft, wetRight);
            left += swaying * (chorusLevel * wetLeft - left);
            right += swaying * (chorusLevel * wetRight - right);
        }
        reverb.processStereo (left, right);
        left *= outputGain;
        right *= outputGain;
    }

    // Empties filters, chorus and reverb so that no old sound rings on. Knob values, coefficients
    // and the gain glide of the volume are left alone.
    void reset() override
    {
        distortion.clearHistory();
        voicing.clearHistory();
        for (auto* filter : { &bassFilter, &midFilter, &trebleFilter })
            filter->clearHistory();
        volumeControl.clearHistory();
        chorus.clearState();
        reverb.reset();
    }

private:
    // Plain and chorus levels are 6 and 9 dB. In mono the chorus halves its sum, so its dry part
    // comes out at 1.41 and the swaying one at about 1.
    static constexpr T preampGain = 10, besideChorus = 2, chorusLevel = T (2.818);

    // The tone filters and the volume shelf aren't set here, as they need the knobs, too; design
    // hands them the rate.
    void prepare() override
    {
        const T rate = this->getSampleRate();
        distortion.setSampleRate (rate);
        voicing.setSampleRate (rate);
        chorus.setSampleRate (rate);
        reverb.setSampleRate (rate);
        for (auto* change : { &distortionSwitch, &chorusSwitch })
            change->setFadeTime (rate, T (0.06));
    }

    void design() override
    {
        const T rate = this->getSampleRate();
        if (distortionAmount.hasChanged())
        {
            // Up to this amount the distortion is switched out of the way, since even at 0 its
            // stage would still colour the sound.
            constexpr T audible = T (0.01);
            distortion.design (distortionAmount.get());
            distortionSwitch.turn (distortionAmount.get() > audible, this->isStarting());
        }
        if (bass.hasChanged())
            bassFilter.designCoefficients (rate, readTone (lowShelf1, bassMarks, bass.get()));
        if (mid.hasChanged())
            midFilter.designCoefficients (rate, readTone (peakingNonConstantQ, midMarks, mid.get()));
        if (treble.hasChanged())
            trebleFilter.designCoefficients (rate, readTone (highShelf1, trebleMarks, treble.get()));
        // One call serves both knobs, as the shelf gain is the product of their two tables.
        if (volume.hasChanged() || highTreble.hasChanged())
            volumeControl.updateFromParameters (rate, volume.get(), highTreble.get(), this->getGlideLength());

        // On its way between fixed and variable the switch passes "off".
        chorus.setMotion (chorusRate.get(), chorusDepth.get(), 1 - chorusMode.get() / 2, this->getGlideLength());
        // Asks for the stored mode, not the gliding one. From 0 to 2 the gliding value passes 1,
        // which would otherwise switch the chorus off on the way.
        chorusSwitch.turn (toMode (chorusMode.getStored()) != chorusOff, this->isStarting());

        // The level rises with the reverb, from 2.0 at 0 to 3.16 at 1.
        outputGain = T (1.9953) * (1 + T (0.584) * reverbAmount.get());
    }

    T playPreamp (T x)
    {
        // The distortion comes first, so voicing and tone controls shape its overtones as well.
        x = distortionSwitch.process (x, [this] (T y) { return distortion.process (y); });
        x = trebleFilter.process (midFilter.process (bassFilter.process (voicing.process (x))));
        return volumeControl.process (x) * preampGain;
    }

    static constexpr T chorusOff = 1;
    // Mode 0 is the fixed chorus, 1 off, 2 the variable one. Fractions are cut off, so 1.9 is
    // still off; values outside are held at the ends.
    static T toMode (T x) { return std::trunc (std::clamp (x, T (0), T (2))); }

    FxSetting<T> distortionAmount{ *this, "fDistortion", 0, fxGlide, holdKnob };
    FxSetting<T> volume{ *this, "fVolume", 0.5, fxGlide, TrebleBleedVolControl<T>::toGain };
    FxSetting<T> highTreble{ *this, "fHiTrebleEQ", 0.5, fxGlide, holdKnob },
        treble{ *this, "fTrebleEQ", 0.5, fxGlide, holdKnob }, mid{ *this, "fMidEQ", 0.5, fxGlide, holdKnob },
        bass{ *this, "fBassEQ", 0.5, fxGlide, holdKnob };
    FxSetting<T> reverbAmount{ *this, "fReverb", 0, fxGlide, holdKnob };
    FxSetting<T> chorusRate{ *this, "fChorusRate", 0, fxGlide, holdKnob },
        chorusDepth{ *this, "fChorusDepth", 1, fxGlide, holdKnob },
        chorusMode{ *this, "iChorusMode", chorusOff, fxGlide, toMode }, isMono{ *this, "iChorusMonoMode", 0 };

    JC120HDistortionAmp<T> distortion;
    JCVoicingFilter voicing;
    AudioFilter bassFilter, midFilter, trebleFilter;
    TrebleBleedVolControl<T> volumeControl;
    JC120Chorus<T> chorus;
    SmoothBypassSwitch<T> distortionSwitch, chorusSwitch;
    SESP_SpringReverb<T> reverb;
    T outputGain = 1;
};
} // namespace crvRD

void registerJc120hCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<crvRD::JC120HAmp> (registry, "jc120h_circuit",
                                    { "JC120H", "BrennerAmpModels", "JC120H Model", "211109" });
}
