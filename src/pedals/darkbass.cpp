/*
 * Sends a bass signal down two ways, one clean and one through two oversampled clippers, blends
 * them and runs the sum through four tone controls. process() drives the chain once a sample,
 * distort() is the part that runs at the raised rate, and shape() filters the distorted way
 * afterwards at the normal rate. design() follows the knobs directly, but later turns of the bite
 * and growl switches reach takeSwitches() through switching, from within process(). bitePlace and
 * growlPlace hold the positions last taken, and a difference from the settings is what asks for a
 * change.
 */
#include "dsp/breakpoints.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxdecibels.h"
#include "fx/fxfilters.h"
#include "fx/fxmeancurve.h"
#include "fx/fxmutedchange.h"
#include "fx/fxoversampler.h"

#include <functional>

// From -54 dB to -14 dB. This gain sits between the two clippers, so the knob changes how hard the
// second is hit and leaves the first alone.
static constexpr Breakpoint driveTaper[] = { { 0, 0.001995262314968879 }, { 1, 0.19952623149688792 } };
// The tone knobs, in linear gain.
static constexpr Breakpoint bassGain[] = { { 0, 0.22387211385683395 },
                                           { 0.25, 0.47315125896148047 },
                                           { 0.5, 1 },
                                           { 0.75, 2.113489039836647 },
                                           { 1, 4.466835921509632 } };
// Both mid bands share this curve, from -12 dB to +12 dB in steps of 6 dB. At the middle the gain
// is 1 and the peak filter is flat.
static constexpr Breakpoint midGain[] = { { 0, 0.25118864315095796 },
                                          { 0.25, 0.5011872336272722 },
                                          { 0.5, 1 },
                                          { 0.75, 1.9952623149688797 },
                                          { 1, 3.981071705534973 } };
// Reaches 18.9 dB either way, with 10 dB at the quarter marks, where the bass stops at 13 dB.
static constexpr Breakpoint trebleGain[] = { { 0, 0.11350108156723152 },
                                             { 0.25, 0.31622776601683794 },
                                             { 0.5, 1 },
                                             { 0.75, 3.1622776601683795 },
                                             { 1, 8.81048873008014 } };
// By the position of the two frequency switches.
static constexpr Breakpoint lowMidHz[] = { { 0, 537 }, { 1, 1098 }, { 2, 346 } };
// The frequency switches glide, so a turn sweeps through the values between two entries. From 0 to
// 2 the low mids pass 1098 Hz on their way to 346 Hz.
static constexpr Breakpoint lowMidQ[] = { { 0, 0.489 }, { 1, 0.469 }, { 2, 0.485 } };
static constexpr Breakpoint highMidHz[] = { { 0, 780 }, { 1, 2516 }, { 2, 1577 } };
static constexpr Breakpoint highMidQ[] = { { 0, 0.538 }, { 1, 0.526 }, { 2, 0.508 } };
// By the position of the bite switch.
static constexpr Breakpoint bitePeakGain[] = { { 0, 1 }, { 1, 2.8183829312644537 }, { 2, 2.23872113856834 } };
static constexpr Breakpoint bitePeakLevel[] = { { 0, 0.31622776601683794 },
                                                { 1, 0.5623413251903491 },
                                                { 2, 0.31622776601683794 } };
// The gains before and after the clippers lean against each other. Position 1 drives them 5 dB
// harder than the other two, and biteAfter takes 6 dB back.
static constexpr Breakpoint biteBefore[] = { { 0, 3.548133892335755 },
                                             { 1, 6.309573444801933 },
                                             { 2, 3.548133892335755 } };
static constexpr Breakpoint biteAfter[] = { { 0, 1 }, { 1, 0.5011872336272722 }, { 2, 1 } };
static constexpr Breakpoint biteTreble[] = { { 0, 1 }, { 1, 1 }, { 2, 0.43401026364474377 } };
// By the position of the growl switch.
static constexpr Breakpoint growlPeakGain[] = { { 0, 1 }, { 1, 1.9952623149688797 }, { 2, 1 } };
static constexpr Breakpoint growlPeakLevel[] = { { 0, 1.4125375446227544 }, { 1, 1 }, { 2, 1.7782794100389228 } };
// Growl works the same way: +12, -6 and +18 dB before the clippers are met by -10, 0 and -15 dB in
// growlAfter.
static constexpr Breakpoint growlBefore[] = { { 0, 3.981071705534973 },
                                              { 1, 0.5011872336272722 },
                                              { 2, 7.943282347242816 } };
static constexpr Breakpoint growlAfter[] = { { 0, 0.31622776601683794 }, { 1, 1 }, { 2, 0.1778279410038923 } };

/** A bass preamplifier that blends a distorted sound with the clean one. */
template <typename T>
class SESP_S7000BassPreamp final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        input.reset();
        blocker.reset();
        for (auto* filter :
             { &inputShelf, &driveShelf, &driveLow, &driveNotch, &bitePeak, &growlPeak, &midCut, &softener, &upperMid,
               &lowHill, &biteShelf, &midHill, &bassTone, &lowMidTone, &highMidTone, &trebleTone })
            filter->reset();
        for (auto* way : { &oversampler, &cleanWay })
            way->reset();
        firstClipper.reset();
        secondClipper.reset();
        switching.reset();
    }

private:
    void prepare() override
    {
        const double rate = this->getSampleRate();
        for (auto* way : { &oversampler, &cleanWay })
            way->design (rate);
        // Asked for only after the oversamplers are designed. The filters that distort() uses need
        // this raised rate, or their frequencies would be off.
        const double fast = oversampler.getRate();
        input.design ({ rate, FxFirstOrderFilter::highPass, 40 });
        inputShelf.design ({ rate, FxBiquad::highShelf, 1190, fxGain (-9.5), 0.7 });

        firstClipper.update ({ .kind = 6 });
        driveShelf.design ({ fast, FxBiquad::highShelf, 1550, fxGain (21.0), 0.5 });
        driveLow.design ({ fast, FxBiquad::peak, 164, fxGain (1.86), 0.61 });
        // With a Q of 10 this is a narrow slot, 24 dB deep, unlike the broad midCut behind the
        // clippers.
        driveNotch.design ({ fast, FxBiquad::peak, 333, fxGain (-24.0), 10 });
        secondClipper.update ({ .kind = 12 });

        blocker.design ({ rate, FxFirstOrderFilter::highPass, 40 });
        midCut.design ({ rate, FxBiquad::peak, 694, fxGain (-18.0), 0.6 });
        softener.design ({ rate, FxBiquad::lowPass, 4000, 1, 1 });
        upperMid.design ({ rate, FxBiquad::peak, 1784, fxGain (6.4), 0.3 });
        lowHill.design ({ rate, FxBiquad::peak, 159, fxGain (12.0), 0.5 });
        midHill.design ({ rate, FxBiquad::peak, 1190, fxGain (8.6), 0.6 });
        switching.prepare ((float) rate, 0.01f);
    }

    void design() override
    {
        const double rate = this->getSampleRate();
        const auto at = [] (std::span<const Breakpoint> curve, const FxSetting<T>& setting)
        { return interpolateBreakpoints (curve, setting.get()); };

        if (bass.hasChanged())
            bassTone.design ({ rate, FxBiquad::peak, 55, at (bassGain, bass), 0.8 });
        if (lowMids.hasChanged() || lowMidPlace.hasChanged())
            lowMidTone.design (
                { rate, FxBiquad::peak, at (lowMidHz, lowMidPlace), at (midGain, lowMids), at (lowMidQ, lowMidPlace) });
        if (highMids.hasChanged() || highMidPlace.hasChanged())
            highMidTone.design ({ rate, FxBiquad::peak, at (highMidHz, highMidPlace), at (midGain, highMids),
                                  at (highMidQ, highMidPlace) });
        if (treble.hasChanged())
            trebleTone.design ({ rate, FxBiquad::highShelf, 1500, at (trebleGain, treble), 0.5 });
        // At the start the switches are taken at once. If both stood at 0, process() would see no
        // difference from the initial places, and before and after would stay 0, which silences
        // the distorted way.
        if (this->isStarting())
            takeSwitches();
        between = T (at (driveTaper, drive));
    }

    // Takes over both positions together and redesigns what hangs on them. Storing the places also
    // ends the request in process(). The gains and filters change in one jump, which is why a
    // change during play goes through switching.
    void takeSwitches()
    {
        bitePlace = bite.getKind();
        growlPlace = growl.getKind();
        const double rate = this->getSampleRate(), fast = oversampler.getRate();
        const auto at = [] (std::span<const Breakpoint> curve, int place)
        { return interpolateBreakpoints (curve, place); };
        // bitePeak and growlPeak run inside distort() and take the raised rate, while biteShelf
        // runs in shape() and takes the normal one.
        bitePeak.design (
            { fast, FxBiquad::peak, 1263, at (bitePeakGain, bitePlace), 0.5, at (bitePeakLevel, bitePlace) });
        biteShelf.design ({ rate, FxBiquad::highShelf, 3614, at (biteTreble, bitePlace), 0.5 });
        growlPeak.design (
            { fast, FxBiquad::peak, 2450, at (growlPeakGain, growlPlace), 0.5, at (growlPeakLevel, growlPlace) });
        // With both switches at 1, before is 6.31 * 0.501 = 3.16 and after is 0.501 * 1 = 0.501:
        // +10 dB into the clippers and -6 dB behind them.
        before = T (at (biteBefore, bitePlace) * at (growlBefore, growlPlace));
        after = T (at (biteAfter, bitePlace) * at (growlAfter, growlPlace));
    }

    T process (T x) override
    {
        const T distorted =
            oversampler.process (before * inputShelf.process (input.process (x)), [this] (T u) { return distort (u); });
        const bool isSwitched = bite.getKind() != bitePlace || growl.getKind() != growlPlace;
        // The factor from switching reaches only the distorted way, so the clean sound plays on
        // through a change.
        const T heard = T (switching.advance (isSwitched, [this] { takeSwitches(); })) * distortion.get() * blend.get();
        // The clean way passes an oversampler with nothing in between, so that it picks up the
        // same delay and phase and the two add up without cancelling. With blend and distortion at
        // 0.5, the clean sound counts 0.5 and the distorted one 0.25, apart from the factor of
        // switching.
        x = cleanWay.process ((1 - blend.get()) * x, std::identity()) +
            heard * shape (after * blocker.process (distorted));
        return master.get() * trebleTone.process (highMidTone.process (lowMidTone.process (bassTone.process (x))));
    }

    // One step at the raised rate. The filters between the clippers decide which frequencies drive
    // the second one hardest.
    T distort (T x)
    {
        x = driveNotch.process (driveLow.process (driveShelf.process (firstClipper.process (x))));
        return secondClipper.process (growlPeak.process (between * bitePeak.process (x)));
    }

    // These filters are linear and stand behind the clippers, so they colour the harmonics without
    // adding new ones.
    T shape (T x)
    {
        for (auto* filter : { &midCut, &softener, &upperMid, &lowHill, &biteShelf, &midHill })
            x = filter->process (x);
        return x;
    }

    FxSetting<T> distortion{ *this, "fDistLev", 0.5, fxGlide }, drive{ *this, "fDrive", 0.5, fxGlide };
    FxSetting<T> blend{ *this, "fBlend", 0.5, fxGlide }, master{ *this, "fMaster", 0.5, fxGlide };
    FxSetting<T> bass{ *this, "fBass", 0.5, fxGlide }, lowMids{ *this, "fLoMids", 0.5, fxGlide };
    FxSetting<T> highMids{ *this, "fHiMids", 0.5, fxGlide }, treble{ *this, "fTreble", 0.5, fxGlide };
    FxSetting<T> lowMidPlace{ *this, "fLoMid_Freq", 0.5, fxGlide }, highMidPlace{ *this, "fHiMid_Freq", 0.5, fxGlide };
    FxSetting<T> bite{ *this, "iBite", 1 }, growl{ *this, "iGrowl", 1 };

    FxOversampler<T> oversampler, cleanWay;
    FxFirstOrderFilter input, blocker;
    FxBiquad inputShelf, driveShelf, driveLow, driveNotch, bitePeak, growlPeak;
    FxBiquad midCut, softener, upperMid, lowHill, biteShelf, midHill;
    FxBiquad bassTone, lowMidTone, highMidTone, trebleTone;
    FxMeanCurve<T> firstClipper, secondClipper;
    FxMutedChange switching; ///< on the way through a position the distortion would burst out
    // The positions the sound was last built with, which lag behind the settings while a change is
    // under way.
    int bitePlace = 0, growlPlace = 0;
    // The gains in front of the first clipper, between the two and behind the second. The outer
    // two change only in takeSwitches().
    T before = 0, between = 0, after = 0;
};

void registerDarkDistSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_S7000BassPreamp> (
        registry, "darkDistSESP_circuit",
        { "Dark Bass Distortion 7000", "SESPFXModels", "Dark Bass Distortion Circuit", "220422" });
}
