/*
 * Makes a chorus from a short delay whose length, loss and distortion sway together with one
 * oscillator, and offers it as a pedal. JC120ChorusFX first blends in the voicing filter, then
 * sends the sound through the chorus, then sets the level. setSampleRate has to run before
 * setMotion and before any sound, since both the oscillator and the delay count in samples.
 */
#include "amps/jc120chorus.h"

#include "amps/smoothbypassswitch.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxhold.h"

namespace crvRD
{
template <typename T>
void JC120Chorus<T>::setSampleRate (T rate)
{
    // Leaves room to spare: with reach at 1 and hump at 0 the delay is 0.8 + 3.45 = 4.25 ms. At 48
    // kHz the line gets 482 samples, of which that takes 205.
    constexpr T longestSeconds = T (0.01);
    sampleRate = rate;
    line.prepare ((size_t) (rate * longestSeconds) + 2);
    lowCut.designCoefficients (rate, { FilterKind::highpass2, 90, 1 });
    highCut.designCoefficients (rate, { FilterKind::lowpass2, 12000, 0.51 });
}

template <typename T>
void JC120Chorus<T>::setMotion (T speed, T newDepth, T fixed, int glideLength)
{
    // Speed runs from 0.611 Hz at 0 to about 4.49 Hz at 1. A fixed of 1 cancels both knobs and
    // leaves 0.611 Hz at full depth. With the depth knob at 0 there is still 0.07 of the motion.
    lfo.setFrequency (sampleRate, T (0.611) + T (3.8753) * speed * (1 - fixed));
    depth.glideTo (1 - T (0.93) * (1 - newDepth) * (1 - fixed), glideLength);
}

/** A chain of charges loses some of its level on the way, and gives way on one side. */
template <typename T>
T JC120Chorus<T>::sway (T x)
{
    // Oscillator and glide advance here, so this must run once a sample. A higher hump shortens
    // the delay and raises the level.
    const T hump = lfo.next(), reach = depth.next(), level = reach * hump;
    const T milliseconds = T (0.8) + T (3.45) * reach * (1 - hump);
    T y = line.readLinear (milliseconds * T (0.001) * sampleRate + 1);
    line.store (x);
    line.advance();

    // No loss at a level of 1, about 2.3 dB at 0.
    y *= std::pow (T (10), T (0.115) * (level - 1));
    if (y < 0)
    {
        // Lies between 0.3 and 0.8 for levels from 1 to 0, so the divisor below is never 0.
        // Dividing by it keeps -1 at -1, while at a drive of 0.8 an input of -0.5 swells to about
        // -0.57.
        const T drive = T (0.8) - T (0.5) * level;
        y = std::tanh (y * drive) / std::tanh (drive);
    }
    return highCut.process (lowCut.process (y));
}

template <typename T>
void JC120Chorus<T>::clearState()
{
    line.reset();
    lfo.resetPhase();
    lowCut.clearHistory();
    highCut.clearHistory();
}

// The members are defined in this source file, so other files can link to these two types only
// because they are made here.
template class JC120Chorus<float>;
template class JC120Chorus<double>;

/** The chorus of the combo as a pedal, with the combo's colour if you want it. */
template <typename T>
class JC120ChorusFX final : public DigitalFXCore<T>
{
public:
    T processSample (T x) override
    {
        this->followControls();
        const T colour = advanceVoicing();
        return chorus.processSample (addColour (x, voicing[0], colour)) * getLevel (colour);
    }

    void processStereo (T& left, T& right) override
    {
        this->followControls();
        // Taken once for both sides, so that they fade together and the fade keeps its length in
        // stereo.
        const T colour = advanceVoicing();
        left = addColour (left, voicing[0], colour);
        right = addColour (right, voicing[1], colour);
        chorus.processStereo (left, right);
        left *= getLevel (colour);
        right *= getLevel (colour);
    }

    void reset() override
    {
        chorus.clearState();
        for (auto& filter : voicing)
            filter.clearHistory();
    }

private:
    void prepare() override
    {
        chorus.setSampleRate (this->getSampleRate());
        voicingSwitch.setFadeTime (this->getSampleRate(), T (0.06));
        for (auto& filter : voicing)
            filter.setSampleRate (this->getSampleRate());
    }

    void design() override
    {
        chorus.setMotion (speed.get(), depth.get(), isFixed.get(), this->getGlideLength());
        voicingSwitch.turn (hasVoicing.isOn(), this->isStarting());
    }

    T advanceVoicing() { return voicingSwitch.isBypassed() ? 0 : voicingSwitch.advance(); }
    static T addColour (T x, JCVoicingFilter& filter, T share)
    {
        // At a share of 0 the filter doesn't run at all and its memory stands still.
        return share > 0 ? x + share * (filter.process (x) - x) : x;
    }
    // The voicing at full share plays 2.818 times as loud, about 9 dB; the level fades along with
    // the colour.
    static T getLevel (T colour) { return 1 + T (1.818) * colour; }

    FxSetting<T> speed{ *this, "fChorusRate", 0, fxGlide, holdKnob },
        depth{ *this, "fChorusDepth", 1, fxGlide, holdKnob };
    FxSetting<T> isFixed{ *this, "iFixedChorusMode", 0, fxGlide, holdSwitch }, hasVoicing{ *this, "iJCVoicingMode", 0 };

    JC120Chorus<T> chorus;
    SmoothBypassSwitch<T> voicingSwitch;
    JCVoicingFilter voicing[2];
};
} // namespace crvRD

void registerJc120ChorusCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<crvRD::JC120ChorusFX> (registry, "jc120chorus_circuit",
                                        { "JC120 Chorus", "BrennerFXModels", "JC120 Chorus Ckt", "211109" });
}
