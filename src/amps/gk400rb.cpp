/*
 * Plays a bass amplifier one sample at a time: a preamp, an equaliser and a power stage in a row,
 * each ending in a detector from which its overload lamp is read. GK400RBAmp owns the settings and
 * the three stages. Its prepare hands them the sample rate, its design turns settings into gains
 * and filter numbers, and reset clears their memories. The rate has to come before the design,
 * since the stages compute their filters from the rate they stored.
 */
#include "amps/audiofilter.h"
#include "amps/digitalampcore.h"
#include "amps/meterdetector.h"
#include "amps/smoothbypassswitch.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxdecibels.h"
#include "fx/fxhold.h"

namespace crvRD
{
using enum FilterKind;

/** Gain, a cut for the lows, a contour that scoops the middle, and a boost for the highs that soft playing needs more
   of than loud playing. */
template <typename T>
class GK400RBPreamp
{
public:
    // GK400RBAmp::design fills this by position, so the order of the fields counts. midContour
    // glides, while hasMidContour tells at once where it is heading.
    struct Settings
    {
        T inputGainDb;
        T gain;               ///< of the preamp, linear
        T lowCut, midContour; ///< 0 to 1, on their way from off to on
        bool hasMidContour, hasHighBoost;
    };

    void setSampleRate (T rate)
    {
        sampleRate = rate;
        detector.setSampleRate (rate);
        for (auto* change : { &midContourSwitch, &highBoostSwitch })
            change->setFadeTime (rate, T (0.06));
        // These two depend on nothing but the rate, so they are computed once here. lowCut and
        // presence follow the settings and wait for design.
        midContour.designCoefficients (rate, { peakingNonConstantQ, 580, 0.675, -13.5 });
        highBoost.designCoefficients (rate, { highShelf1, 1000, 0.707, 17 });
    }

    void design (const Settings& s, bool jumps)
    {
        constexpr T makeup = T (0.58); // for the middle that the contour takes
        // With the contour fully on this is 1.58 times the gain, about 4 dB more.
        gain = fxGain (s.inputGainDb) * s.gain * (1 + makeup * s.midContour);
        const T dB = s.inputGainDb;
        // The share of the high boost by input gain: none above -2 dB, rising to all of it at -40
        // dB, then falling to none at -60 dB. At -6 dB it is 1 - 34 / 38, about 0.11; at -50 dB it
        // is 0.5.
        boostBlend = dB > -2 ? 0 : dB >= -40 ? 1 - (dB + 40) / 38 : std::max (T (0), (dB + 60) / 20);

        // Never quite out of the path: the corner moves from 20 Hz when off to 225 Hz when on.
        lowCut.designCoefficients (sampleRate, { highpass1, 20 + 205 * s.lowCut });
        presence.designCoefficients (sampleRate,
                                     { highShelf1, 16000 - 1000 * s.midContour, 0.707, -10 - 4 * s.midContour });
        midContourSwitch.turn (s.hasMidContour, jumps);
        highBoostSwitch.turn (s.hasHighBoost, jumps);
    }

    T process (T x)
    {
        x = presence.process (lowCut.process (x)) * gain;
        // A boostBlend of 0 gives y back unchanged and 1 the filtered sound alone. The switch
        // fades this whole step in and out.
        x = highBoostSwitch.process (x, [this] (T y) { return y + boostBlend * (highBoost.process (y) - y); });
        x = midContourSwitch.process (x, [this] (T y) { return midContour.process (y); });
        detector.detect (x);
        return x;
    }

    void clearHistory()
    {
        for (auto* filter : { &lowCut, &presence, &midContour, &highBoost })
            filter->clearHistory();
        detector.clearEnvelope();
    }

    MeterDetector<T> detector;

private:
    T sampleRate = 44100, gain = 1, boostBlend = 0;
    AudioFilter lowCut, presence, midContour, highBoost;
    SmoothBypassSwitch<T> midContourSwitch, highBoostSwitch;
};

/** Four bands, which are made for cutting. */
template <typename T>
class GK400RBEQ
{
public:
    struct Settings
    {
        T bassDb, loMidDb, hiMidDb, trebleDb;
    };

    void setSampleRate (T rate)
    {
        sampleRate = rate;
        detector.setSampleRate (rate);
        // Not a setting, so it is left out of design and changes only with the rate.
        lowCut.designCoefficients (rate, { highpass2, 30 });
    }

    void design (const Settings& s)
    {
        bass.designCoefficients (sampleRate, { lowShelf1, 60, 0.707, s.bassDb });
        loMid.designCoefficients (sampleRate, { peakingNonConstantQ, 245, 0.48, s.loMidDb });
        hiMid.designCoefficients (sampleRate, { peakingNonConstantQ, 1180, 0.45, s.hiMidDb });
        treble.designCoefficients (sampleRate, { highShelf1, 1700, 0.707, s.trebleDb });
    }

    T process (T x)
    {
        // Runs from the inside out: lowCut comes first and treble last. The detector sees the
        // sound after all bands, so a boosted band can light the lamp.
        x = treble.process (bass.process (loMid.process (hiMid.process (lowCut.process (x)))));
        detector.detect (x);
        return x;
    }

    void clearHistory()
    {
        for (auto* filter : { &lowCut, &bass, &loMid, &hiMid, &treble })
            filter->clearHistory();
        detector.clearEnvelope();
    }

    MeterDetector<T> detector;

private:
    T sampleRate = 44100;
    AudioFilter lowCut, bass, loMid, hiMid, treble;
};

/** Transistors that give way softly, upwards earlier than downwards. */
template <typename T>
class GK400RBPwrAmp
{
public:
    void setSampleRate (T rate)
    {
        detector.setSampleRate (rate);
        // Also takes away the constant offset that the uneven bending in process gives to a loud
        // signal.
        coupling.designCoefficients (rate, { highpass1, 43 });
    }

    /** The boost goes from 1 to 10. */
    void design (T boost, T masterDb)
    {
        // A boost of 1 gives 0.14 and a boost of 10 gives 0.14 + 0.86 = 1.
        drive = (boost - 1) * T (0.86 / 9) + T (0.14);
        master = fxGain (masterDb);
    }

    T process (T x)
    {
        // The clamp has to come before bend, which rises only between -1 and 1 and folds back
        // beyond: bend (2) would be -1.
        const T d = std::clamp (x * drive, T (-1), T (1)), once = bend (d);
        // Upward swings are bent twice and end at 0.51, downward ones once and end at -0.8. An
        // input d of 0.5 becomes about 0.44, one of -0.5 becomes -0.55. Near 0 the slopes are
        // almost alike, 1.15 and 1.2, so quiet playing stays nearly even.
        const T y = d > 0 ? T (0.51) * bend (once) : T (0.8) * once;
        // The second limit is needed because master can lift the signal far above 1. The detector
        // gets what is left after it.
        const T out = std::clamp (coupling.process (y) * master, T (-1), T (1));
        detector.detect (out);
        return out;
    }

    void clearHistory()
    {
        coupling.clearHistory();
        detector.clearEnvelope();
    }

    MeterDetector<T> detector;

private:
    static T bend (T x) { return T (1.5) * x - T (0.5) * x * x * x; }

    AudioFilter coupling;
    T drive = T (0.14), master = 1;
};

/** A bass amplifier of the solid kind: preamp, equaliser and power stage, each with a lamp that tells of overload. */
template <typename T>
class GK400RBAmp final : public DigitalAmpCore<T>
{
public:
    GK400RBAmp()
    {
        for (const char* lamp : lampNames)
            this->declareParameter (lamp, 0.0);
    }

    T processSample (T x) override
    {
        this->followControls();
        return power.process (equaliser.process (preamp.process (x)));
    }

    /** A lamp that is off leaves the answer to the circuit, which has stored 0. */
    bool getReadoutValue (const juce::String& name, T& value) override
    {
        constexpr T overload = T (0.95);
        // In the order of lampNames, as the loop pairs them by index. A level of 0.97 is handed
        // out as it is; at 0.9 the answer is false.
        const std::array levels{ preamp.detector.get(), equaliser.detector.get(), power.detector.get() };
        for (size_t i = 0; i < levels.size(); ++i)
            if (name.equalsIgnoreCase (lampNames[i]) && levels[i] >= overload)
            {
                value = levels[i];
                return true;
            }
        return false;
    }

    void reset() override
    {
        preamp.clearHistory();
        equaliser.clearHistory();
        power.clearHistory();
    }

private:
    // The order is that of the stages, and getReadoutValue depends on it.
    static constexpr std::array<const char*, 3> lampNames{ "fPreampOverload", "fEQOverload", "fPwrAmpOverload" };

    void prepare() override
    {
        const T rate = this->getSampleRate();
        preamp.setSampleRate (rate);
        equaliser.setSampleRate (rate);
        power.setSampleRate (rate);
    }

    void design() override
    {
        // The contour goes in twice: get() glides for gain and presence, while getStored() starts
        // the fade of the filter itself. At the start the switches jump to their places instead of
        // fading.
        preamp.design ({ inputGain.get(), preampGain.get(), lowCut.get(), midContour.get(), midContour.getStored() != 0,
                         highBoost.isOn() },
                       this->isStarting());
        // Four sets of filter numbers are worth saving, so the equaliser is designed only after a
        // band has moved. One moving band renews all four.
        if (bass.hasChanged() || treble.hasChanged() || loMid.hasChanged() || hiMid.hasChanged())
            equaliser.design ({ bass.get(), loMid.get(), hiMid.get(), treble.get() });
        power.design (boost.get(), master.get());
    }

    static T toPreampGain (T index)
    {
        // The steps go downwards: index 0 is the loudest with 100, index 4 leaves the level alone.
        // The clamp keeps the index inside the array, and fractions are cut off: 2.7 picks 10, and
        // 7 picks 1.
        constexpr std::array gains{ 100.0, 31.623, 10.0, 3.16, 1.0 };
        return T (gains[(size_t) std::clamp (index, T (0), T (gains.size() - 1))]);
    }
    static T toDecibels (T x) { return std::clamp (x, T (-60), T (40)); }
    static T toBoost (T x) { return std::clamp (x, T (1), T (10)); }

    FxSetting<T> preampGain{ *this, "iPreampGain", 0, fxGlide, toPreampGain };
    FxSetting<T> inputGain{ *this, "fInputGain_dB", -6, fxGlide, toDecibels };
    // highBoost has no glide of its own, since it is read only as on or off and highBoostSwitch
    // does the fading.
    FxSetting<T> lowCut{ *this, "iEnableLowCut", 0, fxGlide, holdSwitch },
        midContour{ *this, "iEnableMidContour", 0, fxGlide, holdSwitch }, highBoost{ *this, "iEnableHighBoost", 0 };
    FxSetting<T> bass{ *this, "fBassGain_dB", -7.5, fxGlide, toDecibels },
        treble{ *this, "fTrebleGain_dB", 0, fxGlide, toDecibels },
        loMid{ *this, "fLoMidGain_dB", -8, fxGlide, toDecibels },
        hiMid{ *this, "fHiMidGain_dB", -8.5, fxGlide, toDecibels };
    FxSetting<T> master{ *this, "fMasterOutput_dB", 0, fxGlide, toDecibels };
    FxSetting<T> boost{ *this, "fBoostLevel", 1, fxGlide, toBoost };

    GK400RBPreamp<T> preamp;
    GK400RBEQ<T> equaliser;
    GK400RBPwrAmp<T> power;
};
} // namespace crvRD

void registerGk400rbCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<crvRD::GK400RBAmp> (registry, "gk400rb_circuit",
                                     { "GK400RB", "BrennerAmpModels", "GK400RB Model", "210809" });
}
