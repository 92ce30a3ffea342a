/*
 * Gates that close a signal by a level given on a second input. A shared base turns that level
 * into an opening between 0 and 1; one gate lets it pull a gain, the others use it to pick one of
 * many prepared first-order low-passes. The inverse threshold and the filter table are replaced
 * under the audio lock, and the process methods read them for each sample. They leave in `closed`
 * what getParameterRaw reports.
 */
#pragma once

#include "circuit/numericsetting.h"
#include "circuit/standard_digital.h"
#include "common/decibels.h"
#include "dsp/genfilter.h"

#include <array>
#include <limits>
#include <vector>

/** What all gates share. They don't listen to the signal: the second input tells them its level, which a follower
    measures. */
template <typename T>
class FollowedGate : public standard_digital<T>
{
public:
    explicit FollowedGate (const CircuitSetup& setup, const char* levelInput) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "In", levelInput });
        this->nameOutputs ({ "Out" });
    }

    void declareParameters() override
    {
        this->declareParameter ("fThresoldDB", -71.0, false); // spelled as all stored modules have it
        this->declareParameter ("bLink", 0, false);
    }

    /** How far the gate is closed: 0 to 1. */
    juce::var getParameterRaw (const juce::String& name) override
    {
        return name.equalsIgnoreCase ("fOutGateLin01") ? juce::var (closed) : II_circuit::getParameterRaw (name);
    }

protected:
    // The inverse lets opening() multiply for each sample instead of dividing. At -40 dB it is
    // 100: a level of 0.005 opens the gate half, 0.01 and above fully.
    double readInverseThreshold()
    {
        const double dB = numericSetting (*this, "fThresoldDB", -120.0, 16.0);
        return 1.0 / decibels::toGain (dB);
    }

    /** How far a level opens the gate: 0 to 1, from the threshold up. */
    double opening (float level) const { return withinLimits (level * inverseThreshold, 0.0, 1.0); }

    struct Openings
    {
        double left, right;
    };

    Openings openings (const SamplePair& level) const
    {
        // A link averages the openings, not the levels: 1 and 0.5 give both channels 0.75.
        const double left = opening (level.left), right = opening (level.right), mean = 0.5 * (left + right);
        return isLinked ? Openings{ mean, mean } : Openings{ left, right };
    }

    double inverseThreshold = 1.0, closed = 0.0;
    bool isLinked = false;
};

/** Turns the signal down. */
template <typename T>
class noisegate_1 final : public FollowedGate<T>
{
public:
    explicit noisegate_1 (const CircuitSetup& setup) : FollowedGate<T> (setup, "InEnvelope") {}

    void initFromParameters() override
    {
        takeSettings();
        reset();
    }

    bool parameterChanged (const juce::String&, const juce::var&) override
    {
        takeSettings();
        return false;
    }

    void reset() override { this->closed = leftGain = rightGain = 0.0; }

    void processMono() override
    {
        // An opening of 1 brings the gain to 1 in one sample. From there an opening of 0.1 leads
        // to 1 - 0.1 * 0.9 = 0.91, and one of exactly 0 leaves the gain where it is.
        follow (leftGain, this->opening (this->in (1).left));
        this->closed = 1.0 - leftGain;
        this->out (0).set (leftGain * this->in (0).left);
    }

    void processStereo() override
    {
        const auto open = this->openings (this->in (1));
        follow (leftGain, open.left);
        follow (rightGain, open.right);
        this->closed = 1.0 - 0.5 * (leftGain + rightGain);
        this->out (0).set (leftGain * this->in (0).left, rightGain * this->in (0).right);
    }

private:
    void takeSettings()
    {
        // A threshold of silence opens for whatever is there.
        const bool opensForAll = double (this->getParameter ("fThresoldDB")) <= decibels::silence;
        // The test above uses the raw parameter, because readInverseThreshold doesn't go below
        // -120 dB. Infinity times any level above 0 is limited to 1.
        const double inverse = opensForAll ? std::numeric_limits<double>::infinity() : this->readInverseThreshold();
        const bool link = isSwitchedOn (*this, "bLink");
        const auto lock = this->lockAudio();
        this->inverseThreshold = inverse;
        this->isLinked = link;
    }

    /** Opens at once and closes ever more slowly: the pace is the opening itself. */
    static void follow (double& gain, double open) { gain += open * (open - gain); }

    double leftGain = 0, rightGain = 0;
};

/** Closes from the treble down: the level moves the cutoff of a low-pass, in steps that are designed beforehand. */
template <typename T>
class LowpassGate : public FollowedGate<T>
{
public:
    using FollowedGate<T>::FollowedGate;

    void declareParameters() override
    {
        FollowedGate<T>::declareParameters();
        this->declareParameter ("iSteps", 512, false);
        this->declareParameter ("fFreqHigh", 15000.0, false);
        this->declareParameter ("fFreqLow", 1000.0, false);
    }

    void initFromParameters() override
    {
        // This call and reset() are virtual, so a derived gate has its own settings and state
        // handled from here.
        takeSettings();
        this->closed = 0.0;
        reset();
    }

    bool parameterChanged (const juce::String& name, const juce::var&) override
    {
        // A new threshold needs no new filters, so it skips the design of up to 1024 steps.
        if (name == "fThresoldDB")
            takeThreshold();
        else
            takeSettings();
        return false;
    }

    void reset() override { memory = {}; }

    void processMono() override
    {
        const double open = this->opening (this->in (1).left);
        this->closed = 1.0 - open;
        this->out (0).set (filter (this->in (0).left, open, 0));
    }

    void processStereo() override
    {
        const auto open = this->openings (this->in (1));
        this->closed = 1.0 - 0.5 * (open.left + open.right);
        const auto x = this->in (0);
        this->out (0).set (filter (x.left, open.left, 0), filter (x.right, open.right, 1));
    }

protected:
    virtual void takeSettings()
    {
        const int count = wholeSetting (*this, "iSteps", 2, 1024);
        const double a = numericSetting (*this, "fFreqHigh", 1.0, 20000.0);
        const double b = numericSetting (*this, "fFreqLow", 1.0, 20000.0);
        // The two frequencies may come in either order. The steps are even in pitch: from 1000 to
        // 15000 Hz in 512 steps the ratio is about 1.0053, step 256 lies near 3873 Hz, and the
        // last one is a single ratio below 15000.
        const double lowHz = std::min (a, b), ratio = std::pow (std::max (a, b) / lowHz, 1.0 / count);
        const bool link = isSwitchedOn (*this, "bLink");

        std::vector<typename genfilter<T>::FirstOrder> newSteps;
        newSteps.reserve ((size_t) count);
        genfilter<T> design;
        for (int i = 0; i < count; ++i)
        {
            design.setLowPass (this->sampleRate, lowHz * std::pow (ratio, i), 0.7);
            newSteps.push_back (design.coefficients());
        }

        // The design is done before the lock is taken, so the lock is held only for the swap, the
        // link and the threshold. newSteps was declared earlier and therefore frees the old steps
        // after the lock is gone.
        const auto lock = this->lockAudio();
        steps.swap (newSteps);
        this->isLinked = link;
        // Takes the lock a second time on the same thread, so lockAudio has to allow nesting.
        takeThreshold();
    }

private:
    void takeThreshold()
    {
        const double inverse = this->readInverseThreshold();
        const auto lock = this->lockAudio();
        this->inverseThreshold = inverse;
    }

    T filter (T x, double open, size_t channel)
    {
        // An opening of 1 gives an index equal to the size, which is cut to the last step. An
        // opening of 0 picks the lowest cutoff, so a closed gate still passes the bass.
        const auto& c = steps[std::min ((size_t) (open * (double) steps.size()), steps.size() - 1)];
        auto& m = memory[channel];
        // The memory holds plain input and output, nothing scaled by a step's coefficients, so the
        // step may change from one sample to the next.
        m.y = withoutDenormals (c.c0 * x + c.c1 * m.x + c.p * m.y);
        m.x = x;
        return m.y;
    }

    struct Memory
    {
        double x = 0, y = 0;
    };

    // Holds one element from the start, as filter() subtracts 1 from the size.
    std::vector<typename genfilter<T>::FirstOrder> steps{ 1 }; ///< from the lowest cutoff to the highest
    std::array<Memory, 2> memory;
};

template <typename T>
class noisegate_lp final : public LowpassGate<T>
{
public:
    explicit noisegate_lp (const CircuitSetup& setup) : LowpassGate<T> (setup, "InEnvelope") {}
};

/** A low-pass gate that also offers an envelope of its control signal, which rises with every movement of it. */
template <typename T>
class noisegate_nine final : public LowpassGate<T>
{
public:
    explicit noisegate_nine (const CircuitSetup& setup) : LowpassGate<T> (setup, "InControl")
    {
        this->nameOutputs ({ "Out", "OutEnvelope" });
    }

    void declareParameters() override
    {
        LowpassGate<T>::declareParameters();
        this->declareParameter ("fDiffComponent", 1.0, false);
    }

    void initFromParameters() override
    {
        controlFilter.setLowPass (this->sampleRate, 100.0, 0.7);
        LowpassGate<T>::initFromParameters();
    }

    void reset() override
    {
        LowpassGate<T>::reset();
        controlFilter.clearHistory();
        lastControl = 0.0;
    }

    void processMono() override
    {
        followControl();
        LowpassGate<T>::processMono();
    }

    void processStereo() override
    {
        followControl();
        LowpassGate<T>::processStereo();
    }

private:
    void takeSettings() override
    {
        LowpassGate<T>::takeSettings();
        // The sample rate turns a difference between two samples into a change per second, so
        // equal movements weigh about the same at different rates.
        movementWeight = numericSetting (*this, "fDiffComponent") * this->sampleRate;
    }

    /** The left control speaks for both channels. */
    void followControl()
    {
        // The smoothed control serves the envelope output alone; the gate reads the input as it
        // comes.
        const double control = controlFilter.processSample (this->in (1).left, 0);
        const double movement = (control - lastControl) * movementWeight;
        lastControl = control;
        // hypot squares the movement, so a fall counts like a rise. A step of 0.00001 at 48000 Hz
        // with fDiffComponent at 1 is a movement of 0.48, which with a control of 0.5 gives about
        // 0.69.
        this->out (1).set (std::hypot (movement, control));
    }

    genfilter<double> controlFilter;
    double lastControl = 0, movementWeight = 0;
};
