#pragma once

#include "circuit/processroutine.h"
#include "spice/kernels/powerkernels.h"
#include "spice/stagedefinition.h"

#include <variant>

struct GateDesign
{
    constexpr bool operator== (const GateDesign&) const = default;
};

struct PhaserDesign
{
    bool sine = false; // or a triangle
    constexpr bool operator== (const PhaserDesign&) const = default;
};

/** Any kernel there is; without a design the stage is a plain wire. */
using KernelDesign = std::variant<std::monostate, StageDesign, PushPullDesign, GateDesign, PhaserDesign>;

/** What decides between the kernels, besides the stage's definition. */
struct KernelSettings
{
    bool acOnly = false;        // play the small-signal response alone
    bool sag = false;           // use the curves of the sagged supply
    bool slew = false;          // some op-amp of the stage has a slew rate
    bool fourFilters = false;   // the speaker's impedance came with more than two filters
    int impedanceAlgorithm = 2; // power stages
    int oscillatorType = 0;     // phasers
};

/** The ports of a stage must match a known set exactly: any other set is a plain wire. */
KernelDesign chooseKernel (const StageDefinition& stage, const KernelSettings& settings);

/** The kernel's name tells its chain: "kernelTwinPoleSlewTablePoleB". */
juce::String kernelName (const KernelDesign& design);

/** The kernel as a module calls it, once per sample. The stage must outlive it. */
template <typename T>
processRoutine makeKernelRoutine (KernelStage<T>& stage, const KernelDesign& design, bool mono);

extern template processRoutine makeKernelRoutine (KernelStage<float>&, const KernelDesign&, bool);
extern template processRoutine makeKernelRoutine (KernelStage<double>&, const KernelDesign&, bool);
