#pragma once

#include "spice/kernels/kernelstage.h"

/** What bends the signal between the first and the second filter of a branch. */
enum class stageCurve
{
    none,
    table,        // the DC transfer curve
    table2D,      // the same, between the curves of the nominal and the sagged supply
    clamp,        // an op-amp that reaches its supply
    tableDryClamp // a clipper around an op-amp: the unfiltered input joins the curve
};

/** Where a float stage rounds the sum of its two inputs. The double form never does. */
enum class nodeSum
{
    once,
    eachInput,
    firstInput
};

/** The chain of blocks that a stage runs for every sample:

        InA filter (+ InB filter) (+ direct input) > slew limiter > curve > second filter > output

    once for output A, and once more for output B when the stage is a twin. */
struct stageDesign
{
    bool twin = false;                 // there is a second branch, to OutB
    bool dual = false;                 // there is a second signal input, InB
    bool poleA = false, poleB = false; // second filters, OutA to OutC and OutB to OutD
    bool merge = false;                // both branches go on to OutE and meet there
    bool direct = false;               // two more inputs join the branches in front of the limiters
    bool slew = false;
    stageCurve curve = stageCurve::none;
    bool flushInB = false;
    nodeSum sum = nodeSum::once;

    constexpr bool operator== (const stageDesign&) const = default;
};

template <typename T>
T readInput (const kernelStage<T>& stage, int pin, int channel)
{
    const auto& sample = *stage.inputs[pin].source;
    return channel == 0 ? sample.left : sample.right;
}

template <typename T, size_t channels>
void writeOutput (kernelStage<T>& stage, int pin, const std::array<T, channels>& samples)
{
    stage.outputs[pin].sample.set (samples.front(), samples.back());
}

/** Symmetric; whatever is no number ends at the lower limit instead of staying in the filters behind. */
template <typename T>
T clampTo (T limit, T v)
{
    return v >= -limit ? std::min (limit, v) : -limit;
}

/** The nonlinear part of one branch. */
template <stageDesign design, typename T>
T bend (T v, T dry, T supply, T limit, slewRateLimiter<T>& limiter, alut<T, 256>& table, int channel)
{
    if constexpr (design.slew)
        v = limiter.processSample (v, channel);

    switch (design.curve)
    {
        case stageCurve::none:
            return v;
        case stageCurve::table:
            return table.evaluate (v);
        case stageCurve::table2D:
            return table.evaluateBlend (v, supply);
        case stageCurve::clamp:
            return clampTo (limit, v);
        case stageCurve::tableDryClamp:
            return clampTo (limit, table.evaluate (v) + dry);
    }
    return v;
}

/** One sample of a stage: mono with one channel, whose result goes to both sides, or stereo with two. */
template <stageDesign design, typename T, int channels>
void runStage (void* object)
{
    auto& stage = *static_cast<kernelStage<T>*> (object);
    auto& path = stage.nominalPath;
    const T supply = design.curve == stageCurve::table2D ? readInput (stage, design.dual ? 2 : 1, 1) : T (1);

    std::array<T, size_t (channels)> resultA{}, resultB{};
    for (int c = 0; c < channels; ++c)
    {
        const T x = readInput (stage, 0, c);
        T inB = design.dual ? readInput (stage, 1, c) : T (0);
        if constexpr (design.flushInB)
            inB = (inB + T (0.1)) - T (0.1);

        const auto node = [&] (auto& fromA, auto& fromB, int directPin)
        {
            const double a = fromA.processSample (x, c);
            T sum = T (a);
            if constexpr (design.dual)
            {
                const double b = fromB.processSample (inB, c);
                sum = design.sum == nodeSum::once        ? T (a + b)
                      : design.sum == nodeSum::eachInput ? T (a) + T (b)
                                                         : T (double (T (a)) + b);
            }
            return design.direct ? sum + readInput (stage, directPin, c) : sum;
        };

        const auto limit = path.dcInputHalfRange;
        const T a = bend<design> (node (path.pathInA_OutA, path.pathInB_OutA, 3), x, supply, limit, path.slewLimiterA,
                                  path.transferTableA, c);
        T b = 0;
        if constexpr (design.twin)
            b = bend<design> (node (path.pathInA_OutB, path.pathInB_OutB, 4), x, supply, limit, path.slewLimiterB,
                              path.transferTableB, c);

        const auto i = size_t (c);
        if constexpr (design.merge)
            resultA[i] = T (path.pathOutA_OutE.processSample (a, c) + path.pathOutB_OutE.processSample (b, c));
        else
        {
            resultA[i] = design.poleA ? T (path.pathOutA_OutC.processSample (a, c)) : a;
            resultB[i] = design.poleB ? T (path.pathOutB_OutD.processSample (b, c)) : b;
        }
    }

    writeOutput (stage, 0, resultA);
    if constexpr (design.twin && !design.merge)
        writeOutput (stage, 1, resultB);
}

/** One sample of a diode noise gate, always mono. The gate blends the two switch positions of its netlist; the weight
    follows the level that the diodes see. */
template <typename T>
void runGate (void* object)
{
    auto& stage = *static_cast<kernelStage<T>*> (object);
    auto &nominal = stage.nominalPath, &other = stage.sagPath;
    const T x = readInput (stage, 0, 0);

    const T open = stage.gateState;
    const T closedLevel = T (other.pathInA_DcIn.processSample (x, 0));
    const T openLevel = T (nominal.pathInA_DcIn.processSample (x, 0));
    const T level = (1 - open) * closedLevel + open * openLevel;
    const T gain = stage.gateBypassed ? T (1) : nominal.transferTableA.evaluate (level);
    const T next = stage.gateState = stage.gateLowPass.processSample (gain, 0);

    // The other way round than above: an open gate plays the netlist's second switch position.
    const T closedSignal = T (nominal.pathInA_OutA.processSample (x, 0));
    const T openSignal = T (other.pathInA_OutA.processSample (x, 0));
    stage.outputs[0].sample.set ((1 - next) * closedSignal + next * openSignal);
}

template <bool sine, typename T, int channels>
void runPhaser (void* object)
{
    auto& stage = *static_cast<kernelStage<T>*> (object);
    std::array<T, size_t (channels)> samples{};
    for (int c = 0; c < channels; ++c)
        samples[size_t (c)] = readInput (stage, 0, c);

    stage.phaserBlock->template processSample<sine> (samples);
    writeOutput (stage, 0, samples);
}
