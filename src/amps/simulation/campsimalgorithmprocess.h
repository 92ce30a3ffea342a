#pragma once

#include "amps/simulation/ampmodelrecord.h"
#include "amps/simulation/drivesection.h"
#include "amps/simulation/firstordersection.h"
#include "amps/simulation/stagecurve.h"
#include "amps/simulation/tonestackcoefs.h"

#include <cstdint>

/** The controls of a simulated amplifier, by the numbers that setControl() takes. */
enum class AmpControl
{
    inputGain = 0,
    modelSelect = 1,
    presence = 2,
    master = 3,
    tremoloRate = 4,
    outputLevel = 5,
    gain1 = 6,
    gain2 = 7,
    treble = 8,
    middle = 9,
    bass = 10,
    midFrequency = 11,
    bright = 12,
    bottom = 13,
    midBoost = 14,
    tremoloDepth = 15,
    tremoloOn = 17,
    resonance = 18
};

/** One simulated amplifier: its controls, and the filters and curves that they and the model record make. The signal
    runs through them in the derived class.

    Write a value, then call setControl() with its number. A new model needs all controls once more, then reset() and
    updateControls(), so that it doesn't glide in from the old one. The caller sees to it that nothing of this happens
    at once with the processing. */
class CAmpSimAlgorithmProcess
{
public:
    CAmpSimAlgorithmProcess() = default;
    virtual ~CAmpSimAlgorithmProcess() = default;
    CAmpSimAlgorithmProcess (const CAmpSimAlgorithmProcess&) = delete;
    CAmpSimAlgorithmProcess& operator= (const CAmpSimAlgorithmProcess&) = delete;

    int modelNumber = 0;
    bool outputLevelLocked = false; ///< keeps the level that the caller wrote
    double inputGain = 1, outputLevel = 1;
    double gain1 = 0.5, gain2 = 0.5, master = 0.5;
    double midFrequency = 400; // Hz
    double presence = 0.5, resonance = 0.5;
    bool bright = false, bottom = false, midBoost = false;
    double treble = 0.5, middle = 0.5, bass = 0.5;
    bool tremoloOn = false;
    double tremoloRate = 1; // Hz
    double tremoloDepth = 0;

    virtual void setControl (AmpControl);
    virtual void prepare (int newSampleRate, int newBlockLength);
    virtual void setLevelScale (float scale) { levelScale = scale; } ///< heard from the next output level on
    virtual void reset();                                            ///< silence; coefficients stay
    virtual void updateControls();                                   ///< lets everything that glides arrive

protected:
    static constexpr size_t stages = preampStageCount;

    void loadModel();
    void derivePreampInput();
    void deriveGain2Stage();
    void deriveBright();
    void deriveMaster();
    void derivePresence();
    void turnSplitterPots();
    double getMasterLevel (double position) const;
    void derivePairInput (double gain);
    void deriveOutputLevel();
    void deriveRolloffs (TaperCurve ofInput, TaperCurve ofStage, double position);
    void deriveFeedbackNetwork();
    void derivePresenceGain2Network();
    void derivePresenceResonanceNetwork();
    void derivePreampNetwork();
    void deriveDriveSection();
    void deriveToneStack (double fifth);
    void deriveMidPeak();
    void deriveLowPeak();
    void deriveFixedEq();

    /** Everything that a knob moves gradually. */
    template <typename Action>
    void forEachGliding (Action&& action)
    {
        for (auto* section : { &brightSection, &gain1Shelf })
            action (*section);
        for (auto* biquad : { &lowPeak, &midPeak, &model42Peak })
            action (*biquad);
        action (presenceNetwork);
        action (masterPosition);
        action (feedbackNetworkModel43);
        action (inputNetworkModel41);
        action (inputNetworkModels44And45);
        action (driveSection);
        action (driveFilterModels46To49);
        for (auto* onePole : { &feedbackCurve[1].loop, &lowPass[0], &powerInputLowPass })
            action (*onePole);
        action (toneStack);
        for (auto* level : { &gain1Level, &gain2Level, &inputLevel, &glidingOutputLevel, &tremoloDepthUsed })
            action (*level);
    }

    /** A value that moves like the coefficients. */
    using Level = GlidingCoefficients<float, 1>;

    const AmpModelRecord* record = &getAmpModelRecord (0);
    int sampleRate = 44100, blockLength = 1;
    int oversampling = 1; // the stages run at so many times the sample rate, the power stage at twice as many
    double smoothCoeff80 = 1, smoothCoeff150 = 1; // part of the way per block: 90 % in so many ms

    // The chain in front of the power stage. Which stage plays what is up to the topology.
    std::array<float, stages> stageGains{};
    std::array<MeanStageCurve, stages> stageCurve;
    std::array<FeedbackCurve, stages> feedbackCurve;
    FirstOrderSection inputSection;
    std::array<OnePoleSection, stages> lowPass; // the first one in front of the first stage
    std::array<FirstOrderSection, stages> highPass, lowShelf, stageFilter;
    FirstOrderSection brightSection, gain1Shelf;
    BiquadSection lowPeak, midPeak, shelfProduct, model42Peak, fixedEqModels41And42;
    CToneStackCoefs toneStack;
    DriveSectionWithMillerRolloff driveSection;
    GlidingIirFilter<4> feedbackNetworkModel43, driveFilterModels46To49;
    GlidingIirFilter<6> inputNetworkModel41;
    GlidingIirFilter<2> inputNetworkModels44And45;
    Level gain1Level, gain2Level, inputLevel, glidingOutputLevel, tremoloDepthUsed;

    OnePoleSection limiterLowPass;
    float limiterGain = 0, limiterCeiling = 1;

    // The power stage.
    FirstOrderSection outputSection; // in front of the splitter
    FirstOrderSection powerSectionA, powerSectionB, powerSectionC, powerSectionD, powerSectionE, powerSectionF,
        powerSectionG;
    OnePoleSection powerInputLowPass, biasFollower, upperBiasFilter, lowerBiasFilter;
    StageCurve driverCurve, powerCurve;
    GlidingIirFilter<4> presenceNetwork; // the way of the negative feedback
    GlidingIirFilter<2> masterNetwork;   // between splitter and pair
    Level masterPosition;                // of the pots there
    double powerOutputGain = 1, feedbackGain = 0;
    double powerShelfFrequency = 1, powerShelfGain = 1;
    float gridLimit = 1, gridSlope = 1, swingLimit = 1;
    float upperBiasDepth = 0, lowerBiasDepth = 0, upperBiasCross = 0, lowerBiasCross = 0;

    // The supply and the loudspeaker.
    OnePoleSection sagFollower;
    bool sagFollowsPeaks = false;
    float sagOffset = 0, sagScaleIn = 0, sagScaleOut = 0;
    float rippleDepth = 0, rippleStep = 0; // 2 sin (w/2) of 120 Hz
    BiquadSection supplyFilter;

    // The tremolo.
    StageCurve tremoloWave; // over one turn, 0 to 1
    OnePoleSection tremoloSmoother;
    double tremoloPhase = 0, tremoloIncrement = 0;
    float tremoloRamp = 0;

private:
    void designStageSections();
    void buildStageShapers();
    void designPowerStage();
    double getStageRate() const { return (double) sampleRate * oversampling; }

    float levelScale = 1, masterScale = 1;
    std::array<StageCurve::Line, 16384> waveshaperArena{}; // the curves of the model, end to end
    std::array<StageCurve::Line, 512> tremoloLines{};
};
