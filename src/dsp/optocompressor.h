#pragma once

#include "common/glide.h"
#include "dsp/genfilter.h"
#include "dsp/photoresistor.h"

struct OptoSettings
{
    float threshold = 0.08f; ///< how strongly the output drives the light
    float gainDb = 4.0f;
    float amount = 0.0f;  ///< 0 to 1: hides some of the reduction from the side chain, which compresses harder
    float bassHz = 80.0f; ///< the side chain hears nothing below
    float attackMs = 20.0f;
};

/** Optical feedback compressor for two channels: the light follows the output, and the resistor that it shines on
    divides the input. */
class simpleOptoCompressor
{
public:
    virtual ~simpleOptoCompressor() = default;

    /** Sets everything up, with the resistors in the dark. */
    virtual void prepare (double rate, bool isEnabled, const OptoSettings&);

    virtual void setThreshold (float newThreshold) { threshold = newThreshold; }
    virtual void setAttackMs (float ms);
    void setGainDb (float dB);
    void setAmount (float amount);
    void setBassHz (float hz);
    void setEnabled (bool shouldBeEnabled) { enabled = shouldBeEnabled; }

    float processSample (float x, int channel);

    /** Compresses a block in place while enabled; the right buffer only with two channels. */
    void processBlock (float* left, float* right, int count, int channels);

    /** Positive, and 0 while disabled. */
    double getGainReductionDb() const;

    /** Clears the filters and keeps the present gain reduction and output level. */
    virtual void reset();

protected:
    struct Dividers
    {
        float output, sideChain;
    };

    /** Lights the resistor with the channel's last feedback. */
    Dividers followLight (int channel, float sensitivity);

    static void setHz (genfilter<double>& filter, double hz);

    double sampleRate = 44100.0;
    float threshold = 0.0f, outputGain = 1.0f;
    genfilter<double> gainSmoother;
    std::array<float, 2> feedback{};

private:
    Photoresistor resistor;
    Photoresistor::Table outputDividers{}, sideChainDividers{};
    genfilter<double> attackFilter, bassFilter;
    float lastDivider = 1.0f;
    bool enabled = false;
};

/** Adds colour: the more gain is taken away, the more of a boxy path is heard, with a bright one while it falls. */
class simpleOptoCompressor2 final : public simpleOptoCompressor
{
public:
    void prepare (double rate, bool isEnabled, const OptoSettings&) override;
    void setThreshold (float newThreshold) override;
    void setAttackMs (float ms) override;
    void reset() override;

    float processSample (float x, int channel);

private:
    float makeup = 1.0f;
    genfilter<double> slowDivider, brightHighPass, boxShelf, boxLowPass, boxPeak;
    genfilter<double> mainHighPass, mainLowPass, mainSecondHighPass;
};

/** Adds a touch of colour that grows with the threshold. */
class simpleOptoCompressor3 final : public simpleOptoCompressor
{
public:
    void prepare (double rate, bool isEnabled, const OptoSettings&) override;
    void setThreshold (float newThreshold) override;
    void reset() override;

    float processSample (float x, int channel);

private:
    genfilter<double> shelf, lowPass;
};

struct FlatOptoSettings
{
    float compressor = 0.5f, gain = 0.5f; ///< 0 to 1
    float speed = 1.0f, ohmCoefficient = 10.0f, luminosity = 1.0f;
    float gainOhm = 500000.0f, inputOhm = 110000.0f;
};

/** Optical cell without colour: the resistor lies in the feedback path of an amplifier stage, and a signal of its own
    drives the light. */
class flatOptoCompressor
{
public:
    void prepare (double rate, const FlatOptoSettings&);

    void setCompressor (float position);
    void setGain (float position);
    void setLdrSpeed (float coefficient) { speed = 3.0f * coefficient; }
    void setLdrLuminosity (float coefficient) { luminosity = coefficient; }

    float processSample (float x, float sideChain, int channel);

    /** Ends the glides of the controls. */
    void reset();

private:
    int glideLength() const { return (int) (sampleRate / 20.0); }

    Photoresistor resistor;
    double sampleRate = 0.0;
    float speed = 3.0f, luminosity = 1.0f, gainOhm = 0.0f, inputOhm = 0.0f;
    glide<float> inputConductance, gainResistance;
};
