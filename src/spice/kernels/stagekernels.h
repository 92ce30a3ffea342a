#pragma once

#include "spice/kernels/kernelstage.h"

#include <utility>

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
enum class NodeSum
{
    once,
    eachInput,
    firstInput
};

/** The chain of blocks that a stage runs for every sample:

        InA filter (+ InB filter) (+ direct input) > slew limiter > curve > second filter > output

    once for output A, and once more for output B when the stage is a twin. */
struct StageDesign
{
    bool twin = false;                 // there is a second branch, to OutB
    bool dual = false;                 // there is a second signal input, InB
    bool poleA = false, poleB = false; // second filters, OutA to OutC and OutB to OutD
    bool merge = false;                // both branches go on to OutE and meet there
    bool direct = false;               // two more inputs join the branches in front of the limiters
    bool slew = false;
    stageCurve curve = stageCurve::none;
    bool flushInB = false;
    NodeSum sum = NodeSum::once;

    constexpr bool operator== (const StageDesign&) const = default;
};

template <typename T>
T readInput (const KernelStage<T>& stage, int pin, int channel)
{
    const auto& sample = *stage.inputs[pin].source;
    return channel == 0 ? sample.left : sample.right;
}

template <typename T, size_t channels>
void writeOutput (KernelStage<T>& stage, int pin, const std::array<T, channels>& samples)
{
    stage.outputs[pin].sample.set (samples.front(), samples.back());
}

/** Symmetric; whatever is no number ends at the lower limit instead of staying in the filters behind. */
template <typename T>
T clampTo (T limit, T v)
{
    return v >= -limit ? std::min (limit, v) : -limit;
}

/** The mean of clampTo() on the way from one value to another. */
template <typename T>
T clampBetween (T limit, T from, T to)
{
    const double way = double (to) - double (from);
    if ((std::abs (from) <= limit && std::abs (to) <= limit) || !(std::abs (way) > 1e-4))
        return clampTo (limit, (from + to) / 2);
    const auto area = [limit] (double x)
    { return std::abs (x) <= limit ? x * x / 2 : limit * (std::abs (x) - limit / 2.0); };
    return clampTo (limit, T ((area (to) - area (from)) / way));
}

/** What comes in at a pin during a block: a sample each time, or the same one all along. */
struct PinReader
{
    const SamplePair* samples;
    size_t step;

    float at (size_t i, int channel) const
    {
        const auto& sample = samples[i * step];
        return channel == 0 ? sample.left : sample.right;
    }
};

/** Runs the chain of a stage, for mono with one channel, whose result goes to both sides, or for stereo with two.

    Each filter works through the whole block before the next one begins, so that what it remembers stays in the
    processor's registers. In a feedback loop the blocks have one sample. */
template <StageDesign design, typename T, int channels, int longest>
class StageChain
{
public:
    StageChain (KernelStage<T>& s, const BlockWires& w, int sampleCount)
        : stage (s), wires (w), count (size_t (sampleCount))
    {
    }

    void run()
    {
        auto& path = stage.nominalPath;
        for (channel = 0; channel < channels; ++channel)
        {
            const auto input = readerOf (0);
            forEach ([&] (size_t i) { dry[i] = input.at (i, channel); });

            Row a = node (path.pathInA_OutA, path.pathInB_OutA, 3), b;
            bendRow (a, path.slewLimiterA, path.transferTableA, 0);
            if constexpr (design.twin)
            {
                b = node (path.pathInA_OutB, path.pathInB_OutB, 4);
                bendRow (b, path.slewLimiterB, path.transferTableB, 1);
            }

            if constexpr (design.merge)
            {
                const auto fromA = filtered (path.pathOutA_OutE, a), fromB = filtered (path.pathOutB_OutE, b);
                write (0, [&] (size_t i) { return T (fromA[i] + fromB[i]); });
                continue;
            }
            writeThrough<design.poleA> (0, path.pathOutA_OutC, a);
            if constexpr (design.twin)
                writeThrough<design.poleB> (1, path.pathOutB_OutD, b);
        }
    }

private:
    using Row = std::array<T, size_t (longest)>;
    using DoubleRow = std::array<double, size_t (longest)>;
    using Filter = typename StageSignalPath<T>::PathFilter;

    template <class Work>
    void forEach (const Work& work) const
    {
        for (size_t i = 0; i < (longest == 1 ? 1 : count); ++i)
            work (i);
    }

    PinReader readerOf (int pin) const
    {
        const auto* source = stage.inputs[pin].source;
        for (const auto& wire : wires.inputs)
            if (wire.now == source)
                return { wire.block, 1 };
        return { source, 0 };
    }

    DoubleRow filtered (Filter& filter, const Row& row) const
    {
        DoubleRow result;
        forEach ([&] (size_t i) { result[i] = row[i]; });
        if constexpr (longest == 1)
            result[0] = filter.processSample (result[0], channel);
        else
            filter.processBlock (result.data(), count, channel);
        return result;
    }

    /** Where the inputs meet, in front of the curve. */
    Row node (Filter& fromA, Filter& fromB, int directPin) const
    {
        Row sum;
        const auto a = filtered (fromA, dry);
        if constexpr (design.dual)
        {
            Row second;
            const auto input = readerOf (1);
            forEach (
                [&] (size_t i)
                {
                    second[i] = input.at (i, channel);
                    if constexpr (design.flushInB)
                        second[i] = (second[i] + T (0.1)) - T (0.1);
                });
            const auto b = filtered (fromB, second);
            forEach (
                [&] (size_t i)
                {
                    sum[i] = design.sum == NodeSum::once        ? T (a[i] + b[i])
                             : design.sum == NodeSum::eachInput ? T (a[i]) + T (b[i])
                                                                : T (double (T (a[i])) + b[i]);
                });
        }
        else
            forEach ([&] (size_t i) { sum[i] = T (a[i]); });

        if constexpr (design.direct)
        {
            const auto direct = readerOf (directPin);
            forEach ([&] (size_t i) { sum[i] += direct.at (i, channel); });
        }
        return sum;
    }

    void bendRow (Row& row, slewRateLimiter<T>& limiter, alut<T, 256>& table, size_t branch) const
    {
        if constexpr (design.slew)
            forEach ([&] (size_t i) { row[i] = limiter.processSample (row[i], channel); });

        if constexpr (design.curve != stageCurve::none)
        {
            const auto limit = stage.nominalPath.dcInputHalfRange;
            auto& past = stage.bent[branch][size_t (channel)];
            if (!stage.isInFeedback)
            {
                T input = past.input;
                forEach ([&] (size_t i) { row[i] = liftTreble (input, row[i]); });
                past.input = input;
            }

            if constexpr (design.curve == stageCurve::clamp)
            {
                T last = past.place.x;
                forEach (
                    [&] (size_t i)
                    {
                        const T from = std::exchange (last, row[i]);
                        row[i] = clampBetween (limit, stage.isInFeedback ? row[i] : from, row[i]);
                    });
                past.place = { last };
            }
            else
            {
                if (auto* fading = stage.fadingCurves.get();
                    fading != nullptr && fading->branches[branch].samplesLeft[size_t (channel)] > 0)
                    fadeCurves (row, past.place, table, *fading, fading->branches[branch]);
                else
                    throughCurve (row, past.place, table);
            }

            if constexpr (design.curve == stageCurve::tableDryClamp)
                forEach (
                    [&] (size_t i)
                    {
                        const T now = liftTreble (past.dryInput, dry[i]);
                        row[i] = clampTo (limit, row[i] + (std::exchange (past.dry, now) + now) / 2);
                    });
        }
    }

    void throughCurve (Row& row, CurvePlace<T>& place, const alut<T, 256>& table) const
    {
        constexpr bool blends = design.curve == stageCurve::table2D;
        const auto supply = readerOf (design.dual ? 2 : 1);
        const auto weight = [&] (size_t i) { return blends ? T (supply.at (i, 1)) : T (1); };
        if (stage.isInFeedback)
        {
            auto& segment = place.segment;
            forEach (
                [&] (size_t i)
                {
                    segment = table.findSegment (row[i], segment);
                    row[i] = blends ? table.blendAt (row[i], weight (i), segment) : table.valueAt (row[i], segment);
                });
            return;
        }
        MeanCurve<T, blends> curve (table, place);
        forEach ([&] (size_t i) { row[i] = curve.next (row[i], weight (i)); });
        place = curve.getPlace();
    }

    /** From the curve that a knob has moved to the new one. */
    template <class Fading>
    void fadeCurves (Row& row, CurvePlace<T>& place, const alut<T, 256>& table, const Fading& fading,
                     typename Fading::Curve& old) const
    {
        Row before = row;
        auto placeBefore = place;
        throughCurve (before, placeBefore, old.table);
        throughCurve (row, place, table);
        auto& left = old.samplesLeft[size_t (channel)];
        forEach (
            [&] (size_t i)
            {
                const T weight = T (left) / T (Fading::length);
                row[i] = fading.isHeld ? before[i] : weight * before[i] + (1 - weight) * row[i];
                left -= !fading.isHeld && left > 0 ? 1 : 0;
            });
    }

    template <bool hasPole>
    void writeThrough (int pin, Filter& filter, const Row& row) const
    {
        if constexpr (hasPole)
        {
            const auto result = filtered (filter, row);
            write (pin, [&] (size_t i) { return T (result[i]); });
        }
        else
            write (pin, [&] (size_t i) { return row[i]; });
    }

    template <class Sample>
    void write (int pin, const Sample& sample) const
    {
        auto& now = stage.outputs[pin].sample;
        auto* block = &now; // where nobody behind reads a block, the last sample stays
        for (const auto& wire : wires.outputs)
            if (wire.now == &now)
                block = wire.block;

        const size_t step = block == &now ? 0 : 1;
        forEach (
            [&] (size_t i)
            {
                auto& pair = block[i * step];
                if constexpr (channels == 1)
                    pair.set (sample (i));
                else
                    (channel == 0 ? pair.left : pair.right) = float (sample (i));
            });
        now = block[(count - 1) * step];
    }

    KernelStage<T>& stage;
    const BlockWires& wires;
    const size_t count;
    int channel = 0;
    Row dry;
};

/** The routine of a stage. While its filters change, both channels have to move on together. */
template <StageDesign design, typename T, int channels>
processRoutine stageRoutine (void* object)
{
    constexpr auto runSample = [] (void* o)
    { StageChain<design, T, channels, 1> (*static_cast<KernelStage<T>*> (o), {}, 1).run(); };

    return { runSample, object,
             [] (const processRoutine& routine, const BlockWires& wires, int count)
             {
                 auto& stage = *static_cast<KernelStage<T>*> (routine.object);
                 if (channels > 1 && stage.nominalPath.isChanging())
                     wires.forEachSample (count, routine);
                 else
                     StageChain<design, T, channels, BlockWires::longest> (stage, wires, count).run();
             } };
}

/** One sample of a diode noise gate. The gate blends the two switch positions of its netlist; the weight follows the
    level that the diodes see, on the louder side of two, so that both open and close together. */
template <typename T, int channels>
void runGate (void* object)
{
    auto& stage = *static_cast<KernelStage<T>*> (object);
    auto &nominal = stage.nominalPath, &other = stage.sagPath;

    const T open = stage.gateState;
    std::array<T, size_t (channels)> gains, samples;
    for (int c = 0; c < channels; ++c)
    {
        const T x = readInput (stage, 0, c);
        const T closedLevel = T (other.pathInA_DcIn.processSample (x, c));
        const T openLevel = T (nominal.pathInA_DcIn.processSample (x, c));
        gains[size_t (c)] = nominal.transferTableA.evaluate ((1 - open) * closedLevel + open * openLevel);
    }
    const T gain = stage.gateBypassed ? T (1) : *std::max_element (gains.begin(), gains.end());
    const T next = stage.gateState = stage.gateLowPass.processSample (gain, 0);

    // The other way round than above: an open gate plays the netlist's second switch position.
    for (int c = 0; c < channels; ++c)
    {
        const T x = readInput (stage, 0, c);
        const T closedSignal = T (nominal.pathInA_OutA.processSample (x, c));
        const T openSignal = T (other.pathInA_OutA.processSample (x, c));
        samples[size_t (c)] = (1 - next) * closedSignal + next * openSignal;
    }
    writeOutput (stage, 0, samples);
}

template <bool sine, typename T, int channels>
void runPhaser (void* object)
{
    auto& stage = *static_cast<KernelStage<T>*> (object);
    std::array<T, size_t (channels)> samples{};
    for (int c = 0; c < channels; ++c)
        samples[size_t (c)] = readInput (stage, 0, c);

    stage.phaserBlock->template processSample<sine> (samples);
    writeOutput (stage, 0, samples);
}
