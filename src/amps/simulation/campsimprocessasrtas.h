#pragma once

#include "amps/simulation/campsimalgorithmprocess.h"
#include "amps/simulation/updownconverter.h"

#include <variant>

/** The signal path of a simulated amplifier: input, stages at a multiple of the sample rate, a push-pull power stage at
    twice as much, and a supply that sags under it. */
class CAmpSimProcessASRTAS : public CAmpSimAlgorithmProcess
{
public:
    static constexpr int longestBlock = 16;

    void setControl (AmpControl) override;
    void prepare (int newSampleRate, int newBlockLength) override;
    void reset() override;
    void updateControls() override;

    /** Plays as many samples as prepare() was told. */
    void processBlock (const float* input, float* output);

private:
    template <size_t K>
    using Block = std::array<float, K>;

    /** What brings the signal to K times the rate and back. */
    template <size_t K>
    struct Converters
    {
        static constexpr size_t factor = K;
        UpDownConverter<K> up;
        UpDownConverter<K, 16> down;
        UpDownConverter<2> half; // behind the power stage
    };

    /** The coefficients of the power stage that its sections, each run with b0 = 1, leave. */
    enum PowerValue
    {
        fbSectionA1,
        fbGain0,
        fbGain1,
        piA1,
        piB1,
        piA1b,
        piGain0,
        piGain1,
        outGain,
        outA1,
        outB1,
        out2A1,
        out2B1,
        fbA1,
        fbB1,
        numPowerValues
    };

    /** The bias shifts that grid current leaves behind, for one sample at the rate of the input. */
    struct PowerBias
    {
        float driver, upper, lower;
    };

    /** How far the splitter moves the grids of the pair: what its capacitors still hold, and what it adds now. */
    struct Swing
    {
        float known = 0, added = 0;
    };

    void derivePowerStageValues();
    void glideControls();
    void advanceTremolo();
    void followSag (float beforeSag, float afterSag, int position);

    template <size_t K>
    float processOne (Converters<K>&, float x, int position);
    template <size_t K>
    void processOversampled (Converters<K>&, Block<K>&, float tremolo);
    template <size_t K>
    void limit (Block<K>&);
    template <size_t K>
    void processFedBackStage (Block<K>&);

    PowerBias shiftBias (float driverInput, float upperSwing, float lowerSwing);
    Swing split (const StageCurve& driver, float place, float gainNow, float gainLater);
    template <size_t K>
    void runPowerStageIir (Converters<K>&, Block<K>&);
    template <bool masterBehindSplitter, size_t K>
    void runPowerStageRipple (Converters<K>&, Block<K>&);

    std::variant<Converters<1>, Converters<2>, Converters<4>> converters;
    bool moving = true; // something glides

    std::array<float, longestBlock> inputSag, outputSag, tremoloGains{};
    float fedBackOutput = 0;

    GlidingCoefficients<float, numPowerValues> powerValues;
    float lastPowerInput = 0, driverInput = 0, splitterOutput = 0, powerOutput = 0;
    float splitterState1 = 0, splitterState2 = 0, outputState1 = 0, outputState2 = 0; // of the power stage's networks
    float feedbackSource = 0, feedbackState1 = 0, feedbackState2 = 0;
    float ripplePhaseA = 0, ripplePhaseB = 1;
};
