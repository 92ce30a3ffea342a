#pragma once

#include "circuit/standard_digital.h"

#include <algorithm>

/** What the selector switches share: N inputs "In_0" ..., of which one reaches the output. A position without an input
    is silent. */
template <typename T, int N>
class SelectorCircuit : public standard_digital<T>
{
public:
    explicit SelectorCircuit (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        for (int i = 0; i < N; ++i)
            this->getInputPin (i).name = "In_" + juce::String (i);
        this->nameOutputs ({ "Out" });
    }

    void declareParameters() override { this->declareParameter (indexParameter, 0, false); }

    /** The netlists behind are analysed with the impedance of the input that will play. */
    void prepareStage1() override { index = readIndex(); }

    int getImpedanceInput() override { return index; }

protected:
    static constexpr auto indexParameter = "iSwitchIndex";

    /** Positions beyond the eight pins count as the nearest one. */
    static int toPinIndex (int position) { return std::clamp (position, 0, II_circuit::numPins - 1); }

    int readIndex() { return toPinIndex (this->getParameter (indexParameter)); }

    void changeOver (int newIndex)
    {
        index = newIndex;
        this->getModule()->requestRewire (*this);
    }

    int index = 0;
};

/** A relay: changes over at once, and lets the module leave out the circuits behind the other inputs. */
template <typename T, int N>
class switch_N : public SelectorCircuit<T, N>
{
public:
    using SelectorCircuit<T, N>::SelectorCircuit;

    void initFromParameters() override { this->index = this->readIndex(); }

    bool parameterChanged (const juce::String& name, const juce::var& value) override
    {
        if (name != this->indexParameter)
            return standard_digital<T>::parameterChanged (name, value);

        const auto lock = this->lockAudio();
        this->changeOver (this->toPinIndex (value));
        return true;
    }

    int getUpstreamInputFilter() override { return this->index; }

    void processMono() override { this->out (0).set (this->in (this->index).left); }
    void processStereo() override { this->out (0) = this->in (this->index); }
};

/** Fades the old input out, changes over, and fades the new input in as soon as the module runs what is behind it. The
    knob that moves it may switch other stages, too: nobody hears how they change. */
template <typename T, int N>
class switch_N_smooth_digital : public SelectorCircuit<T, N>
{
public:
    using SelectorCircuit<T, N>::SelectorCircuit;

    void initFromParameters() override
    {
        this->index = pendingIndex = this->readIndex();
        gain = 1;
        fade = Fade::none;
    }

    bool parameterChanged (const juce::String& name, const juce::var& value) override
    {
        if (name != this->indexParameter)
            return standard_digital<T>::parameterChanged (name, value);

        const auto lock = this->lockAudio();
        pendingIndex = this->toPinIndex (value);
        fade = Fade::out;
        return false;
    }

    /** Asked when the module builds its run order: from then on the selected input carries sound. */
    int getUpstreamInputFilter() override
    {
        if (fade != Fade::out)
        {
            fade = Fade::in;
            samplesToWait = gain > 0 ? 0 : static_cast<int> (this->getModule()->getFadeSeconds() * this->sampleRate);
        }
        return this->index;
    }

    void processMono() override
    {
        const auto sample = this->in (this->index);
        moveFade();
        this->out (0).set (sample.left * gain);
    }

    void processStereo() override
    {
        const auto sample = this->in (this->index);
        moveFade();
        this->out (0).set (sample.left * gain, sample.right * gain);
    }

private:
    enum class Fade
    {
        none,
        out,
        in
    };

    void moveFade()
    {
        constexpr double step = 0.01;
        if (fade == Fade::out)
        {
            gain = static_cast<T> (gain - step);
            if (!(gain > 0))
            {
                gain = 0;
                fade = Fade::none;
                this->changeOver (pendingIndex);
            }
        }
        else if (fade == Fade::in && samplesToWait > 0)
            --samplesToWait;
        else if (fade == Fade::in)
        {
            gain = static_cast<T> (gain + step);
            if (gain >= 1)
            {
                gain = 1;
                fade = Fade::none;
            }
        }
    }

    int pendingIndex = 0, samplesToWait = 0;
    T gain = 1;
    Fade fade = Fade::none;
};

template <typename T>
using switch_2 = switch_N<T, 2>;
template <typename T>
using switch_3 = switch_N<T, 3>;
template <typename T>
using switch_4 = switch_N<T, 8>; // the name is older than its last four inputs
template <typename T>
using switch_2_smooth_digital = switch_N_smooth_digital<T, 2>;
template <typename T>
using switch_3_smooth_digital = switch_N_smooth_digital<T, 3>;
template <typename T>
using switch_4_smooth_digital = switch_N_smooth_digital<T, 8>;
