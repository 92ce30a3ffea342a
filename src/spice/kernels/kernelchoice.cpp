/*
 * Chooses the audio routine of a stage. chooseKernel() boils the ports and settings down to a
 * design, and makeKernelRoutine() looks that design up among the compiled routines and binds the
 * result to the stage. findStageDesign() works twice: at run time it answers a request, and during
 * compilation it fills the list from which the stage routines are made, so both follow the same
 * rules. A design without a routine ends as a wire from the first input to the first output.
 */
#include "spice/kernels/kernelchoice.h"

#include <algorithm>
#include <utility>

namespace
{
// One bit for each port, so a set of ports is a single number, such as 5 for inA and outA.
enum Port : unsigned
{
    inA = 1,
    inB = 2,
    outA = 4,
    outB = 8,
    outC = 16,
    outD = 32,
    outE = 64
};

/** The shapes that a stage with a curve can have. Those without outC, outD and outE serve linear stages too. */
constexpr std::array<unsigned, 10> knownPorts{
    inA | outA,
    inA | outA | outC,
    inA | outA | outB,
    inA | outA | outB | outD,
    inA | outA | outB | outC | outD,
    inA | inB | outA,
    inA | inB | outA | outC,
    inA | inB | outA | outB,
    inA | inB | outA | outB | outC | outD,
    inA | inB | outA | outB | outE,
};

/** What a stage kernel is chosen by. The option tells that the netlist has direct inputs. */
struct StageRequest
{
    // Requests are filled by position, both in stageDesigns and in chooseKernel(), so the order of
    // these fields must stay.
    int kind = 0;
    unsigned ports = 0;
    bool option = false, acOnly = false, sag = false, slew = false;
};

constexpr bool isLinear (int kind) { return kind == linearNetwork || kind == followerStage; }

/** The chain without its nonlinear part. */
constexpr StageDesign shapeOf (const StageRequest& request)
{
    const auto has = [&] (unsigned port) { return (request.ports & port) != 0; };

    StageDesign design;
    design.dual = has (inB);
    design.twin = has (outB);
    design.poleA = has (outC);
    design.poleB = has (outD);
    design.merge = has (outE);
    design.direct = design.merge && request.option;
    if (design.dual && !isLinear (request.kind))
    {
        // Two inputs with two outputs give flushInB and NodeSum::once, two inputs with one output
        // NodeSum::eachInput. Linear stages keep the defaults of both fields.
        design.flushInB = design.twin;
        design.sum = design.twin ? NodeSum::once : NodeSum::eachInput;
    }
    return design;
}

/** False when no kernel fits, which makes the stage a plain wire. */
constexpr bool findStageDesign (const StageRequest& request, StageDesign& design)
{
    // The design counts only when the result is true: a linear stage with outC returns false after
    // its shape was filled in.
    design = {};
    switch (request.kind)
    {
        case clipperStage: // whatever its ports and flags
            design.slew = request.slew;
            design.curve = stageCurve::tableDryClamp;
            return true;

        case opampStage: // of the ports only the second input counts
            design.dual = (request.ports & inB) != 0;
            design.sum = design.dual ? NodeSum::firstInput : NodeSum::once;
            // For an AC-only request the op-amp becomes linear, with neither slew limit nor clamp.
            design.slew = request.slew && !request.acOnly;
            design.curve = request.acOnly ? stageCurve::none : stageCurve::clamp;
            return true;

        case linearNetwork:
        case followerStage:
        case tubeStage:
        case diodeStage:
        case transistorStage:
            break;

        default:
            return false;
    }

    // The set must match as a whole: inA with outB but without outA isn't listed and gets no
    // kernel.
    if (std::find (knownPorts.begin(), knownPorts.end(), request.ports) == knownPorts.end())
        return false;

    design = shapeOf (request);
    if (isLinear (request.kind))
        return !design.poleA && !design.poleB && !design.merge;

    // An AC-only request keeps the shape but gets neither slew limit nor curve.
    if (!request.acOnly)
    {
        design.slew = request.slew;
        design.curve = request.sag ? stageCurve::table2D : stageCurve::table;
    }
    return true;
}

struct StageDesigns
{
    // More than 128 distinct designs would stop the compilation, since a constant expression can't
    // write past the end of an array.
    std::array<StageDesign, 128> list{};
    size_t count = 0;
};

/** Every design that some stage can ask for, each once. These are the kernels that get compiled. */
constexpr StageDesigns stageDesigns = []
{
    StageDesigns all;
    // These kinds cover the others: followerStage takes the path of linearNetwork, and diode and
    // transistor stages take that of tubeStage. A new kind with rules of its own has to be added
    // here, or its designs may be missing from the table and run as a wire.
    for (int kind : { linearNetwork, tubeStage, clipperStage, opampStage })
        for (unsigned ports : knownPorts)
            for (unsigned flags = 0; flags < 16; ++flags)
            {
                // Flags of 10, for example, are bits 2 and 8: acOnly and slew.
                const auto flag = [flags] (unsigned bit) { return (flags & bit) != 0; };
                const auto end = all.list.begin() + all.count;
                StageDesign design;
                if (findStageDesign ({ kind, ports, flag (1), flag (2), flag (4), flag (8) }, design) &&
                    std::find (all.list.begin(), end, design) == end)
                    all.list[all.count++] = design;
            }
    return all;
}();

constexpr std::array curves{ stageCurve::none, stageCurve::table, stageCurve::table2D };

// Three curves, four placements and two filter counts make 24 numbers. Number 13 is curves[1],
// placement 13 / 2 % 4 = 2 and four filters.
constexpr PushPullDesign pushPullNumber (size_t n) { return { curves[n / 8], LoadPlacement (n / 2 % 4), n % 2 == 1 }; }

template <typename T, int channels, size_t... n>
constexpr auto makeStageTable (std::index_sequence<n...>)
{
    // Routine n belongs to design n of the list, which lets KernelTable use a position in the list
    // as the index into this table.
    return std::array<processRoutine::Binder, sizeof...(n)>{ stageRoutine<stageDesigns.list[n], T, channels>... };
}

template <typename T, int channels, size_t... n>
constexpr auto makePushPullTable (std::index_sequence<n...>)
{
    return std::array<processRoutine::Binder, sizeof...(n)>{
        processRoutine::calling<runPushPull<pushPullNumber (n), T, channels>>...
    };
}

template <typename T, int channels>
void runWire (void* object)
{
    // The type is lost in the void pointer, so T must be that of the stage that was bound. In mono
    // the left sample goes to both sides.
    auto& stage = *static_cast<KernelStage<T>*> (object);
    const auto sample = *stage.inputs[0].source;
    stage.outputs[0].sample.set (sample.left, channels == 1 ? sample.left : sample.right);
}

/** Turns a design into its routine, for one precision and number of channels. */
template <typename T, int channels>
struct KernelTable
{
    static constexpr processRoutine::Binder wire = processRoutine::calling<runWire<T, channels>>;

    processRoutine::Binder operator() (std::monostate) const { return wire; }

    processRoutine::Binder operator() (const StageDesign& design) const
    {
        static constexpr auto table = makeStageTable<T, channels> (std::make_index_sequence<stageDesigns.count>());
        const auto end = stageDesigns.list.begin() + stageDesigns.count;
        const auto found = std::find (stageDesigns.list.begin(), end, design);
        return found == end ? wire : table[size_t (found - stageDesigns.list.begin())];
    }

    processRoutine::Binder operator() (const PushPullDesign& design) const
    {
        // Must stay the number of combinations that pushPullNumber() can make; a larger one would
        // index past the end of curves.
        static constexpr auto table = makePushPullTable<T, channels> (std::make_index_sequence<24>());
        for (size_t n = 0; n < table.size(); ++n)
            if (pushPullNumber (n) == design)
                return table[n];
        return wire;
    }

    processRoutine::Binder operator() (GateDesign) const { return processRoutine::calling<runGate<T, channels>>; }

    processRoutine::Binder operator() (PhaserDesign design) const
    {
        return design.sine ? processRoutine::calling<runPhaser<true, T, channels>>
                           : processRoutine::calling<runPhaser<false, T, channels>>;
    }
};

struct KernelNames
{
    juce::String operator() (std::monostate) const { return "bypass"; }
    juce::String operator() (GateDesign) const { return "kernelGateBlend"; }
    juce::String operator() (PhaserDesign d) const { return d.sine ? "kernelPhaserSine" : "kernelPhaserTriangle"; }

    juce::String operator() (const StageDesign& d) const
    {
        // Indexed by the value of the curve, so the order must follow that enum. A tube stage with
        // inA, inB and outA, a table and a slew limit is "kernelDualPoleSlewTable". Designs that
        // differ only in sum or flushInB share a name.
        const char* curve[]{ "", "Table", "Table2D", "Clamp", "TableDryClamp" };
        juce::String name ("kernel");
        name << (d.twin ? "Twin" : "") << (d.dual ? "Dual" : "") << "Pole" << (d.direct ? "Direct" : "")
             << (d.slew ? "Slew" : "") << curve[int (d.curve)] << (d.poleA ? "Pole" : "") << (d.poleB ? "PoleB" : "")
             << (d.merge ? "Merge" : "");
        return name == "kernelPole" ? "kernelPoleOnly" : name;
    }

    juce::String operator() (const PushPullDesign& d) const
    {
        const char* curve[]{ "Linear", "Table", "Table2D" };
        const char* placement[]{ "IronLoad", "SplitLoad", "LoadIron", "IronTapLoad" };
        juce::String name ("kernelPushPull");
        return name << curve[int (d.curve)] << placement[int (d.placement)] << (d.fourFilters ? "4" : "2");
    }
};

unsigned portsOf (const StageDefinition& stage)
{
    return (stage.hasInA ? inA : 0u) | (stage.hasInB ? inB : 0u) | (stage.hasOutA ? outA : 0u) |
           (stage.hasOutB ? outB : 0u) | (stage.hasOutC ? outC : 0u) | (stage.hasOutD ? outD : 0u) |
           (stage.hasOutE ? outE : 0u);
}
} // namespace

KernelDesign chooseKernel (const StageDefinition& stage, const KernelSettings& settings)
{
    switch (stage.kind)
    {
        case diodeNoiseGate:
            return GateDesign{};
        case phaserStage:
            return PhaserDesign{ settings.oscillatorType == 1 };

        case powerStage:
            // Checked before the number is cast to a LoadPlacement, as only 0 to 3 have routines
            // and names.
            if (!juce::isPositiveAndBelow (settings.impedanceAlgorithm, 4))
                return {};
            return PushPullDesign{ settings.acOnly ? stageCurve::none
                                   : settings.sag  ? stageCurve::table2D
                                                   : stageCurve::table,
                                   LoadPlacement (settings.impedanceAlgorithm), settings.fourFilters };
        default:
            break;
    }

    StageDesign design;
    // Either option is enough, but shapeOf() heeds it only for a stage with outE.
    const auto option = stage.kernelOptionA || stage.kernelOptionB;
    if (findStageDesign ({ stage.kind, portsOf (stage), option, settings.acOnly, settings.sag, settings.slew }, design))
        return design;
    return {};
}

juce::String kernelName (const KernelDesign& design) { return std::visit (KernelNames{}, design); }

template <typename T>
processRoutine makeKernelRoutine (KernelStage<T>& stage, const KernelDesign& design, bool mono)
{
    // The routine works on the address of the stage, so the stage must stay in place for as long
    // as the routine is used.
    return (mono ? std::visit (KernelTable<T, 1>{}, design) : std::visit (KernelTable<T, 2>{}, design)) (&stage);
}

// The template is defined here and not in a header, so other code can link only these two
// precisions.
template processRoutine makeKernelRoutine (KernelStage<float>&, const KernelDesign&, bool);
template processRoutine makeKernelRoutine (KernelStage<double>&, const KernelDesign&, bool);
