#pragma once

#include "circuit/processroutine.h"
#include "spice/kernels/powerkernels.h"
#include "spice/stagedefinition.h"

#include <variant>

struct gateDesign
{
    constexpr bool operator== (const gateDesign&) const = default;
};

struct phaserDesign
{
    bool sine = false; // or a triangle
    constexpr bool operator== (const phaserDesign&) const = default;
};

/** Any kernel there is; without a design the stage is a plain wire. */
using kernelDesign = std::variant<std::monostate, stageDesign, pushPullDesign, gateDesign, phaserDesign>;

/** What decides between the kernels, besides the stage's definition. */
struct kernelSettings
{
    bool acOnly = false;        // play the small-signal response alone
    bool sag = false;           // use the curves of the sagged supply
    bool slew = false;          // some op-amp of the stage has a slew rate
    bool fourFilters = false;   // the speaker's impedance came with more than two filters
    int impedanceAlgorithm = 2; // power stages
    int oscillatorType = 0;     // phasers
};

/** The ports of a stage must match a known set exactly: any other set is a plain wire. */
kernelDesign chooseKernel (const stageDefinition& stage, const kernelSettings& settings);

/** The kernel's name tells its chain: "kernelTwinPoleSlewTablePoleB". */
juce::String kernelName (const kernelDesign& design);

/** The kernel as a module calls it, once per sample. The stage must outlive it. */
template <typename T>
processRoutine makeKernelRoutine (kernelStage<T>& stage, const kernelDesign& design, bool mono);

extern template processRoutine makeKernelRoutine (kernelStage<float>&, const kernelDesign&, bool);
extern template processRoutine makeKernelRoutine (kernelStage<double>&, const kernelDesign&, bool);
