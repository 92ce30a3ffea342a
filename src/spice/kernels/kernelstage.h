#pragma once

#include "circuit/pins.h"
#include "dsp/alut.h"
#include "dsp/genfilter.h"
#include "dsp/polefilter.h"
#include "spice/kernels/feedbacktap.h"
#include "spice/kernels/irontransformer.h"
#include "spice/kernels/meancurve.h"
#include "spice/kernels/phaserworkblock.h"
#include "spice/kernels/slewratelimiter.h"

#include <algorithm>
#include <array>
#include <memory>

/** What the analyses of one netlist leave for the audio thread: the small-signal responses between its nodes, the
    curves that bend the signal, and the slew-rate limits of its op-amps. */
template <typename T>
struct StageSignalPath
{
    using PathFilter = polefilter<double, 6>;

    PathFilter pathInA_OutA, pathInB_OutA, pathInA_OutB, pathInB_OutB;
    PathFilter pathOutA_OutC, pathOutB_OutD, pathOutA_OutE, pathOutB_OutE;
    PathFilter pathInA_DcIn, pathDcIn_DcOut;

    /** True while a path still glides to new coefficients. */
    bool isChanging() const
    {
        return pathInA_OutA.isChanging() || pathInB_OutA.isChanging() || pathInA_OutB.isChanging() ||
               pathInB_OutB.isChanging() || pathOutA_OutC.isChanging() || pathOutB_OutD.isChanging() ||
               pathOutA_OutE.isChanging() || pathOutB_OutE.isChanging() || pathInA_DcIn.isChanging();
    }

    /** The longest crossfade of a path that a kernel plays. In samples. */
    int getCrossfadeLeft() const
    {
        return std::max (
            { pathInA_OutA.getCrossfadeLeft(), pathInB_OutA.getCrossfadeLeft(), pathInA_OutB.getCrossfadeLeft(),
              pathInB_OutB.getCrossfadeLeft(), pathOutA_OutC.getCrossfadeLeft(), pathOutB_OutD.getCrossfadeLeft(),
              pathOutA_OutE.getCrossfadeLeft(), pathOutB_OutE.getCrossfadeLeft(), pathInA_DcIn.getCrossfadeLeft() });
    }

    slewRateLimiter<T> slewLimiterA, slewLimiterB;
    alut<T, 256> transferTableA, transferTableB; // the second bank holds the curve of the sagged supply
    T dcInputHalfRange = T (4.5);                // volts
};

/** The curves that a stage had before a knob moved them. They are heard alone while the new ones are measured, and fade
    out when those are in place. */
template <typename T>
struct FadingCurves
{
    struct Curve
    {
        alut<T, 256> table;
        std::array<int, 2> samplesLeft{ length, length }; // of each channel
    };

    static constexpr int length = 1024;
    std::array<Curve, 2> branches;
    bool isHeld = true; // until the new curves are there
};

/** What one channel of a curve remembers. */
template <typename T>
struct BentSignal
{
    CurvePlace<T> place;
    T dry = 0;                 // what joined it behind the curve
    T input = 0, dryInput = 0; // both in front of the treble's lift
};

/** Everything that a kernel reads and writes for one sample of one stage. The circuit that owns the stage derives from
    it, fills it while preparing and hands out a kernel that runs on it. */
template <typename T>
struct KernelStage
{
    /** The two signal paths belong to the owner: one at the nominal supply, one for the sagged supply, or for the other
        switch position of a noise gate. */
    KernelStage (InputPin* in, OutputPin* out, StageSignalPath<T>& nominal, StageSignalPath<T>& sag)
        : inputs (in), outputs (out), nominalPath (nominal), sagPath (sag)
    {
    }

    InputPin* const inputs; // eight of each
    OutputPin* const outputs;
    StageSignalPath<T>&nominalPath, &sagPath;
    std::array<std::array<BentSignal<T>, 2>, 2> bent; // by branch, or phase of a power stage, and by channel
    bool isInFeedback = false; // a phase splitter in the loop of a power stage: its curves are played as they are
    bool sagActive = false;    // the tables hold the curves of a sagged supply
    std::unique_ptr<FadingCurves<T>> fadingCurves; // none at rest

    // Power stages.
    irontransformer<T> outputTransformer;
    T transformerGain = 1, feedbackGain = 1;
    std::array<std::array<genfilter<T>, 4>, 2> speakerFilters; // for the left and the right channel
    bool speakerFiltersActive = false;                         // all four of a channel shape the sound, not only two
    genfilter<T> postLowPass;
    FeedbackTap<T> feedbackTap;

    // Noise gates.
    T gateState = 0; // 0 closed, 1 open
    genfilter<T> gateLowPass;
    bool gateBypassed = false;

    std::unique_ptr<phaserWorkBlock<T>> phaserBlock; // phasers only
};
