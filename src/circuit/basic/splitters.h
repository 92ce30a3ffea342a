#pragma once

#include "circuit/standard_digital.h"

#include <algorithm>

/** Sends its input to the first output, to both, or to the second. */
template <typename T>
class splitter : public standard_digital<T>
{
public:
    explicit splitter (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "In" });
        this->nameOutputs ({ "OutA", "OutB" });
    }

    void declareParameters() override { this->declareParameter ("iSelect", 0, false); }

    void initFromParameters() override
    {
        const int select = this->getParameter ("iSelect");
        const auto lock = this->lockAudio();
        gainA = select == 0 || select == 1 ? T (1) : T (0);
        gainB = select == 1 || select == 2 ? T (1) : T (0);
    }

    bool parameterChanged (const juce::String& name, const juce::var& value) override
    {
        initFromParameters();
        return standard_digital<T>::parameterChanged (name, value);
    }

    void processMono() override
    {
        const auto x = this->in (0).left;
        this->out (0).set (x * gainA);
        this->out (1).set (x * gainB);
    }

    void processStereo() override
    {
        const auto x = this->in (0);
        this->out (0).set (x.left * gainA, x.right * gainA);
        this->out (1).set (x.left * gainB, x.right * gainB);
    }

private:
    T gainA = 1, gainB = 0;
};

/** Blends two streams into one, each with a balance of its own. The second may enter with its polarity inverted. */
template <typename T>
class splittermerger : public standard_digital<T>
{
public:
    explicit splittermerger (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "InA", "InB" });
        this->nameOutputs ({ "Out" });
    }

    void declareParameters() override
    {
        this->declareParameter ("fPanLeftPercent", 50.0, false);
        this->declareParameter ("fPanRightPercent", 50.0, false);
        this->declareParameter ("m_fBlend", 0.5, false);
        this->declareParameter ("m_isBInverted", 0, false);
    }

    void initFromParameters() override
    {
        blend = static_cast<T> (double (this->getParameter ("m_fBlend")));
        inverted = int (this->getParameter ("m_isBInverted")) == 1;
        updateGains();
        updateBalance();
    }

    bool parameterChanged (const juce::String& name, const juce::var& value) override
    {
        const auto lock = this->lockAudio();
        if (name.equalsIgnoreCase ("fPanLeftPercent") || name.equalsIgnoreCase ("fPanRightPercent"))
        {
            updateBalance();
            return false;
        }

        if (name == "m_fBlend")
            blend = static_cast<T> (double (value));
        else if (name == "m_isBInverted")
            inverted = int (value) == 1;
        updateGains();
        return false;
    }

    /** The shares of both inputs, for the panel. */
    juce::var getParameterRaw (const juce::String& name) override
    {
        const int percentOfA = static_cast<int> (std::clamp (a.gain * 100, T (0), T (100)));
        if (name.equalsIgnoreCase ("textLeftPercent"))
            return juce::String (percentOfA);
        if (name.equalsIgnoreCase ("textRightPercent"))
            return juce::String (100 - percentOfA);
        return II_circuit::getParameterRaw (name);
    }

    void processMono() override { this->out (0).set (this->in (0).left * a.gain + this->in (1).left * b.gain); }

    void processStereo() override
    {
        const auto &inA = this->in (0), &inB = this->in (1);
        this->out (0).set (a.left * inA.left * a.gain + b.left * inB.left * b.gain,
                           a.right * inA.right * a.gain + b.right * inB.right * b.gain);
    }

private:
    /** What becomes of one input. In the middle of its balance both channels pass unchanged. */
    struct Share
    {
        T gain = T (0.5), left = 1, right = 1;

        void setBalance (double percent)
        {
            const auto position = static_cast<T> (std::clamp (percent * 0.01, 0.0, 1.0));
            left = 2 * (1 - position);
            right = 2 * position;
        }
    };

    void updateGains()
    {
        a.gain = 1 - blend;
        b.gain = inverted ? -blend : blend;
    }

    void updateBalance()
    {
        a.setBalance (this->getParameter ("fPanLeftPercent"));
        b.setBalance (this->getParameter ("fPanRightPercent"));
    }

    T blend = T (0.5);
    bool inverted = false;
    Share a, b;
};
