// What a moved knob changes. Many amplifiers have a way of their own to answer one; the model numbers are theirs.

#include "amps/simulation/campsimalgorithmprocess.h"

#include <initializer_list>

namespace
{
// Curves over the position of a knob, 0 to 1.

// The corner of the low-pass that a volume pot and the tube behind it make, Hz.
constexpr Breakpoint rolloffTweed[]{ { 0, 9000 }, { 0.3, 8000 }, { 0.5, 8000 }, { 1, 6000 } };
constexpr Breakpoint rolloffBlackPanel[]{ { 0, 16000 },  { 0.1, 14000 }, { 0.2, 12000 }, { 0.3, 8000 },
                                          { 0.4, 6000 }, { 0.5, 5000 },  { 0.7, 4000 },  { 1, 6000 } };
constexpr Breakpoint rolloffTopBoost[]{ { 0, 28000 },   { 0.2, 28000 }, { 0.3, 24000 }, { 0.4, 16000 },
                                        { 0.5, 12000 }, { 0.6, 6000 },  { 0.8, 3000 },  { 1, 3000 } };
constexpr Breakpoint rolloffCascadeInput[]{ { 0, 22000 },  { 0.1, 16000 }, { 0.2, 12000 }, { 0.3, 8500 },
                                            { 0.5, 5000 }, { 0.8, 6000 },  { 1, 14000 } };
constexpr Breakpoint rolloffCascadeDrive[]{ { 0, 20000 },  { 0.1, 12000 }, { 0.2, 7000 }, { 0.3, 5000 },
                                            { 0.5, 3000 }, { 0.7, 2000 },  { 1, 1500 } };
constexpr Breakpoint rolloffSecondGain[]{ { 0, 20000 }, { 0.5, 6000 }, { 1, 4000 } };

// The share of the gain pot of models 41 and 43.
constexpr Breakpoint gainPot[]{ { 0, 0.0006 },   { 0.1, 0.0056 },  { 0.2, 0.0096 }, { 0.3, 0.0122 },
                                { 0.4, 0.0192 }, { 0.45, 0.0276 }, { 0.5, 0.048 },  { 0.6, 0.14 },
                                { 0.7, 0.3 },    { 0.8, 0.5 },     { 0.9, 0.75 },   { 1, 1 } };

// The dip that the crunch gain of model 42 fills.
constexpr Breakpoint crunchFrequency[]{ { 0, 500 }, { 0.05, 480 }, { 0.1, 460 }, { 0.22, 400 }, { 1, 400 } };
constexpr Breakpoint crunchGainDb[]{ { 0, -28.6 },  { 0.22, -28.6 }, { 0.35, -25.8 }, { 0.5, -21 },
                                     { 0.65, -12 }, { 0.8, -7.8 },   { 1, -5.2 } };
constexpr Breakpoint crunchQ[]{ { 0, 0.4 },    { 0.22, 0.4 }, { 0.35, 0.5 }, { 0.5, 0.6 },
                                { 0.65, 0.7 }, { 0.8, 0.8 },  { 1, 0.9 } };
constexpr Breakpoint crunchOutputDb[]{ { 0, -50 },  { 0.05, -23.2 }, { 0.1, -16.6 }, { 0.22, -12 }, { 0.35, -9.6 },
                                       { 0.5, -4 }, { 0.65, -0.8 },  { 0.8, 0 },     { 1, 0 } };

// The shelf that the second gain of models 22 to 24 moves.
constexpr Breakpoint shelfGainCrunch[]{ { 0.5, 1 }, { 0.75, 0.71 }, { 1, 0.56 } };
constexpr Breakpoint shelfOutputCrunch[]{ { 0, 0.0625 }, { 0.25, 0.125 }, { 0.5, 0.25 }, { 0.75, 0.5 }, { 1, 1 } };
constexpr Breakpoint shelfGainLead[]{ { 0, 1 }, { 0.5, 0.52 }, { 1, 0.32 } };
constexpr Breakpoint shelfOutputLead[]{ { 0, 0.32 }, { 0.5, 0.52 }, { 1, 1 } };

// Masters: the share of the pot behind a splitter, and levels that keep an amplifier playable at low ones.
constexpr Breakpoint splitterPot[]{ { 0, 0 },       { 0.1, 0.035 }, { 0.2, 0.1 },  { 0.3, 0.21 },
                                    { 0.4, 0.36 },  { 0.5, 0.58 },  { 0.6, 0.75 }, { 0.7, 0.87 },
                                    { 0.8, 0.945 }, { 0.9, 0.98 },  { 1, 1 } };
constexpr Breakpoint levelSplitterMaster[]{ { 0, 6.30957 },   { 0.1, 5.62341 }, { 0.2, 3.54813 }, { 0.3, 2.51189 },
                                            { 0.4, 1.58489 }, { 0.5, 1.12202 }, { 0.6, 1 },       { 1, 1 } };
constexpr Breakpoint levelLead[]{ { 0, 11.2202 }, { 0.1, 10 }, { 0.2, 7.94328 }, { 0.3, 5.62341 }, { 1, 5.62341 } };
constexpr Breakpoint levelCrunch[]{ { 0, 10 },        { 0.1, 8.91251 }, { 0.2, 5.62341 },
                                    { 0.3, 5.30884 }, { 0.4, 5.01187 }, { 1, 5.01187 } };
constexpr Breakpoint levelClean[]{ { 0, 7.94328 },   { 0.1, 6.30957 }, { 0.2, 5.62341 }, { 0.3, 5.30884 },
                                   { 0.4, 5.12861 }, { 0.5, 5.01187 }, { 1, 5.01187 } };

// The cut of the models 8 and 21: what it takes away between splitter and pair.
constexpr Breakpoint cutFrequency[]{ { 0, 120 }, { 0.1, 330 }, { 1, 330 } };
constexpr Breakpoint cutFrequency21[]{ { 0, 240 }, { 0.1, 660 }, { 1, 660 } };
constexpr Breakpoint cutGain[]{
    { 0, 0.891251 }, { 0.2, 0.749894 }, { 0.5, 0.562341 }, { 0.8, 0.251189 }, { 1, 1e-05 }
};

// The shares of the pots in the negative feedback.
constexpr Breakpoint presencePot[]{ { 0, 0 },       { 0.1, 0.044 }, { 0.2, 0.088 }, { 0.3, 0.144 },
                                    { 0.4, 0.214 }, { 0.5, 0.304 }, { 0.6, 0.416 }, { 0.7, 0.548 },
                                    { 0.8, 0.694 }, { 0.9, 0.848 }, { 1, 1 } };
constexpr Breakpoint resonancePot[]{ { 0, 0.001 },   { 0.1, 0.022 }, { 0.2, 0.042 }, { 0.3, 0.062 },
                                     { 0.4, 0.092 }, { 0.5, 0.15 },  { 0.6, 0.26 },  { 0.7, 0.41 },
                                     { 0.8, 0.58 },  { 0.9, 0.78 },  { 1, 1 } };

// The equaliser of models 13 and 32.
constexpr Breakpoint midGainDb[]{
    { 0, -18 }, { 0.1, -12 }, { 0.2, -8 }, { 0.5, 0 }, { 0.8, 8 }, { 0.9, 12 }, { 1, 18 }
};
constexpr Breakpoint midQ[]{ { 0, 1.5 },    { 0.1, 0.6 }, { 0.2, 0.5 }, { 0.4, 0.25 },
                             { 0.6, 0.25 }, { 0.8, 0.5 }, { 0.9, 0.6 }, { 1, 1.5 } };
constexpr Breakpoint midGainDb32[]{ { 0, -20 }, { 0.5, 0 }, { 1, 14 } };
constexpr Breakpoint midQ32[]{ { 0, 2 }, { 0.5, 1 }, { 1, 1 } };
constexpr Breakpoint lowGainDb13[]{ { 0, 0 }, { 0.5, -6 }, { 1, -20 } };

bool isOneOf (int model, std::initializer_list<int> models)
{
    return std::find (models.begin(), models.end(), model) != models.end();
}

bool isBetween (int model, int first, int last) { return model >= first && model <= last; }
} // namespace

TaperCurve findGainRolloff (int model)
{
    if (isOneOf (model, { 0, 6, 33 }))
        return rolloffTweed;
    if (isBetween (model, 2, 5) || isOneOf (model, { 9, 24 }))
        return rolloffBlackPanel;
    if (isOneOf (model, { 8, 21 }))
        return rolloffTopBoost;
    return {};
}

TaperCurve findInputRolloff (int model)
{
    if (isOneOf (model, { 15, 38 }))
        return rolloffCascadeInput;
    return {};
}

void CAmpSimAlgorithmProcess::setControl (AmpControl control)
{
    switch (control)
    {
        case AmpControl::inputGain:
            inputLevel.setTargets ({ inputGain });
            setControl (AmpControl::outputLevel);
            break;
        case AmpControl::modelSelect:
            loadModel();
            break;
        case AmpControl::presence:
            derivePresence();
            break;
        case AmpControl::master:
            deriveMaster();
            break;
        case AmpControl::tremoloRate:
            tremoloIncrement = tremoloRate * blockLength / sampleRate;
            break;
        case AmpControl::outputLevel:
            deriveOutputLevel();
            break;
        case AmpControl::gain1:
            derivePreampInput();
            deriveGain2Stage();
            break;
        case AmpControl::gain2:
            deriveGain2Stage();
            derivePreampInput();
            break;
        case AmpControl::treble:
        case AmpControl::bass:
            deriveToneStack (gain1);
            break;
        case AmpControl::middle:
            deriveToneStack (gain1);
            if (record->topologyId == 10)
                deriveMidPeak();
            break;
        case AmpControl::midFrequency:
            if (modelNumber == 13)
                deriveMidPeak();
            break;
        case AmpControl::bright:
            deriveBright();
            setControl (AmpControl::gain1);
            break;
        case AmpControl::bottom:
            if (isBetween (modelNumber, 46, 47))
                deriveDriveSection();
            if (isBetween (modelNumber, 48, 49))
                deriveToneStack (gain1);
            break;
        case AmpControl::midBoost:
            if (isBetween (modelNumber, 46, 49))
                deriveToneStack (gain1);
            break;
        case AmpControl::tremoloDepth:
            if (tremoloOn)
                tremoloDepthUsed.setTargets ({ record->tremolo.empty() ? 0 : tremoloDepth });
            break;
        case AmpControl::tremoloOn:
            if (tremoloOn)
                return setControl (AmpControl::tremoloDepth);
            tremoloDepth = 0;
            tremoloDepthUsed.setTargets ({ 0 });
            break;
        case AmpControl::resonance:
            if (isBetween (modelNumber, 41, 43))
                derivePresenceGain2Network();
            if (isBetween (modelNumber, 46, 49))
                derivePresenceResonanceNetwork();
            break;
    }
}

/** The switches of the four-channel amplifier choose a network of their own. */
void CAmpSimAlgorithmProcess::deriveToneStack (double fifth)
{
    int id = record->toneStackId;
    if (isBetween (modelNumber, 46, 47))
        id = midBoost ? 37 : 36;
    if (isBetween (modelNumber, 48, 49))
        id = (modelNumber == 48 ? 38 : 42) + (midBoost ? 2 : 0) + (bottom ? 1 : 0);
    toneStack.computeToneStack ({ treble, middle, bass, presence, fifth }, id);
}

void CAmpSimAlgorithmProcess::deriveOutputLevel()
{
    if (!outputLevelLocked)
        outputLevel = decibelsToGain (record->outputLevelDb) * 0.631 * 0.45 * levelScale * masterScale;
    glidingOutputLevel.setTargets ({ outputLevel });
}

void CAmpSimAlgorithmProcess::derivePreampInput()
{
    const int m = modelNumber;
    const double shelfPosition = m == 13 ? (1 - gain1) * presence : gain1;
    const double shelfFrequency = interpolateBreakpoints (record->gain1CurveA, shelfPosition);
    double shelfGain = interpolateBreakpoints (record->gain1CurveB, shelfPosition);
    if (bright ? m == 16 : isOneOf (m, { 4, 5, 9, 15, 22, 23, 24, 27, 30, 38 }))
        shelfGain = 1;
    else if (!bright && m == 32)
        shelfGain *= 2;

    if (isOneOf (m, { 0, 6, 33 })) // the gain is a part of the tone stack
        deriveToneStack (gain1);
    if (const auto rolloff = findInputRolloff (m); !rolloff.empty())
        lowPass[0].designOnePoleCoefficients (OnePoleType::lowPass, interpolateBreakpoints (rolloff, gain1));
    if (const auto rolloff = findGainRolloff (m); !rolloff.empty())
        feedbackCurve[1].loop.designOnePoleCoefficients (OnePoleType::lowPass, interpolateBreakpoints (rolloff, gain1),
                                                         stageGains[1], false);

    // The networks that hold a gain pot themselves leave only the scale.
    const double scale = decibelsToGain (record->gain1ScaleDb) / shelfGain;
    const double taper = isBetween (m, 41, 45) ? 1 : interpolateBreakpoints (record->gain1Taper, gain1);
    gain1Level.setTargets ({ taper * scale });
    gain1Shelf.designFirstOrderSection (FirstOrderType::lowShelf, shelfFrequency, shelfGain,
                                        decibelsToGain (record->stageGainDb));
    derivePreampNetwork();
}

void CAmpSimAlgorithmProcess::derivePreampNetwork()
{
    const double stageRate = getStageRate();
    switch (modelNumber)
    {
        case 41:
        {
            const double p = std::min (interpolateBreakpoints (gainPot, gain1) * 0.99, 0.99), q = p * p;
            const double top = 2.127697874e-21 * (p - q);
            inputNetworkModel41.setNetwork (
                { { 0, 0.0002486961285 * p, 1.92987201e-6 * p - 1.691133674e-6 * q,
                    1.698900783e-9 * p - 1.623420682e-9 * q, 5.223857856e-13 * p - 5.13264688e-13 * q,
                    6.233636033e-17 * p - 6.202346359e-17 * q, top },
                  { 1.666508953 * p - 1.631152733 * q + 1.566518416,
                    0.02686129827 * p - 0.02679788609 * q + 0.01548828698,
                    0.000130448271 * p - 0.0001320741923 * q + 2.68041365e-5,
                    1.758873823e-7 * p - 1.769239415e-7 * q + 4.911306281e-9,
                    2.637121467e-11 * p - 2.650822168e-11 * q + 2.807960893e-13,
                    9.69184013e-16 * p - 9.738077433e-16 * q + 4.936627039e-18, top } },
                stageRate, stageGains[1]);
            break;
        }
        case 42:
            model42Peak.designBiquadCoefficients ({ BiquadType::lowShelf,
                                                    interpolateBreakpoints (crunchFrequency, gain1),
                                                    interpolateBreakpoints (crunchGainDb, gain1),
                                                    decibelsToGain (interpolateBreakpoints (crunchOutputDb, gain1)),
                                                    interpolateBreakpoints (crunchQ, gain1) },
                                                  false);
            break;
        case 43:
        {
            const double p = interpolateBreakpoints (gainPot, gain1), q = p * p;
            feedbackNetworkModel43.setNetwork (
                { { 0, 0, 0.02300517241 * q - 0.04601034483 * p, 2.300517241e-5 * q - 2.300517241e-5 * p, 0 },
                  { 2224.871607 * q - 6674.61482, 54.09323663 * q - 2.053556493 * p - 153.7228537,
                    0.09341553242 * q - 0.04726569726 * p - 0.08387413004,
                    3.928275937e-5 * q - 3.573476574e-5 * p - 5.180670716e-6,
                    1.632677086e-9 * q - 1.632677086e-9 * p } },
                sampleRate, stageGains[1]);
            break;
        }
        case 44:
        {
            const double p = std::clamp (gain1, 0.0, 0.99), q = p * p;
            inputNetworkModels44And45.setNetwork (
                { { 0, -868.0555556 * p, 0.02083333333 * (q - p) },
                  { -1162515.928, 23.6815301 * q - 33.11932561 * p - 886.5248227, 0.0529822695 * (q - p) } },
                stageRate, stageGains[1]);
            break;
        }
        case 45:
        {
            const double p = gain1, q = p * p;
            inputNetworkModels44And45.setNetwork (
                { { 0, -p, 0 }, { -2861.057382, 0.03507156673 * q - 0.1037533849 * p - 1, 3.6264e-5 * (q - p) } },
                stageRate, stageGains[1]);
            break;
        }
        case 46:
        case 47:
        case 48:
        case 49:
            deriveDriveSection();
            break;
        default:
            break;
    }
}

void CAmpSimAlgorithmProcess::deriveDriveSection()
{
    if (isBetween (modelNumber, 46, 47))
        driveSection.design (gain1, modelNumber == 47 ? 4 : 0, bright, bottom);
    else
        driveSection.design (gain1, 8, false, false);
}

void CAmpSimAlgorithmProcess::deriveGain2Stage()
{
    gain2Level.setTargets (
        { interpolateBreakpoints (record->gain2Taper, gain2) * decibelsToGain (record->gain2ScaleDb) });

    switch (modelNumber)
    {
        case 13:
            deriveLowPeak();
            break;
        case 15:
        case 38:
            feedbackCurve[1].loop.designOnePoleCoefficients (
                OnePoleType::lowPass, interpolateBreakpoints (rolloffCascadeDrive, gain2), stageGains[1], false);
            break;
        case 22:
        case 23:
            brightSection.designFirstOrderSection (FirstOrderType::lowShelf, record->brightFrequency,
                                                   interpolateBreakpoints (shelfGainCrunch, gain2),
                                                   interpolateBreakpoints (shelfOutputCrunch, gain2), false, true, 1);
            break;
        case 24:
            brightSection.designFirstOrderSection (FirstOrderType::lowShelf, record->brightFrequency,
                                                   interpolateBreakpoints (shelfGainLead, gain2),
                                                   interpolateBreakpoints (shelfOutputLead, gain2), false, true, 1);
            lowPass[0].designOnePoleCoefficients (OnePoleType::lowPass,
                                                  interpolateBreakpoints (rolloffSecondGain, gain2));
            break;
        default:
            break;
    }
}

void CAmpSimAlgorithmProcess::deriveBright()
{
    const int m = modelNumber;
    if (isOneOf (m, { 41, 42 })) // the switch takes highs away
    {
        brightSection.designFirstOrderSection (FirstOrderType::highShelf, record->brightFrequency,
                                               bright ? 1 : decibelsToGain (record->brightGainDb), 1, false, true, 1);
        return;
    }
    if (isBetween (m, 46, 49))
        return deriveDriveSection();
    if (isOneOf (m, { 22, 23 }))
        return;

    brightSection.designFirstOrderSection (FirstOrderType::lowShelf, record->brightFrequency,
                                           bright ? decibelsToGain (record->brightGainDb) : 1,
                                           bright ? decibelsToGain (record->brightSecondGainDb) : 1, false, true, 1);
    if (isOneOf (m, { 15, 38 }))
        lowShelf[0].designFirstOrderSection (FirstOrderType::lowShelf, record->stageShelfHz[0],
                                             bright ? decibelsToGain (record->stageShelfGainDb[0]) : 1);
}

void CAmpSimAlgorithmProcess::deriveMaster()
{
    const int m = modelNumber;
    const double masterGain =
        interpolateBreakpoints (record->masterTaper, master) * decibelsToGain (record->masterScaleDb);
    if (m == 21) // its master sits behind the splitter
        powerSectionB.designFirstOrderSection (FirstOrderType::highShelf, powerShelfFrequency, powerShelfGain,
                                               powerOutputGain * masterGain, false, true, 6);
    const double drive = isOneOf (m, { 21, 44, 45 }) ? 1 : masterGain;
    powerInputLowPass.designOnePoleCoefficients (OnePoleType::lowPass, record->masterOnePoleKhz * 1000,
                                                 getSignedGain (record->masterExtra) * drive, true, 4);

    constexpr double silentBelow = 0.01;
    masterScale = 1;
    if (isBetween (m, 41, 43) && master < silentBelow)
        masterScale = 0;
    else if (m == 43 && master <= 0.5)
        masterScale = std::pow (10.0, 0.45 * (1 - 2 * master) * (1 - 2 * master));
    else if (m == 41 && master <= 0.65)
        masterScale = std::pow (10.0, 0.45 * (1 - master / 0.65));
    else if (isOneOf (m, { 44, 45 }))
    {
        const double o = interpolateBreakpoints (splitterPot, master);
        masterNetwork.setNetwork ({ { 0, 0, 0.1 * o }, { 100, 10 * o + 11, o - o * o + 0.1 } }, 2 * getStageRate());
        masterScale = interpolateBreakpoints (levelSplitterMaster, master);
    }
    else if (isBetween (m, 46, 49))
        masterScale = interpolateBreakpoints (m == 46   ? TaperCurve (levelClean)
                                              : m == 47 ? TaperCurve (levelCrunch)
                                                        : TaperCurve (levelLead),
                                              master);
    deriveOutputLevel();
}

void CAmpSimAlgorithmProcess::derivePresence()
{
    const int m = modelNumber;
    double depth = decibelsToGain (record->presenceDepth);
    if (isOneOf (m, { 8, 21 }))
    {
        powerShelfFrequency = interpolateBreakpoints (m == 21 ? TaperCurve (cutFrequency21) : cutFrequency, presence);
        powerShelfGain = interpolateBreakpoints (cutGain, presence);
        powerSectionB.designFirstOrderSection (FirstOrderType::highShelf, powerShelfFrequency, powerShelfGain,
                                               powerOutputGain, false, true, 6);
        if (m == 21)
            deriveMaster();
    }

    if (record->toneStackId == 26) // the knob belongs to the tone stack
    {
        deriveToneStack (gain1);
        depth = 1;
    }
    else if (isOneOf (m, { 29, 31 })) // and here behind the power stage
    {
        const double dB = record->presenceDepth * presence + record->presenceGainDb;
        powerSectionD.designFirstOrderSection (FirstOrderType::highShelf, record->presenceFrequency,
                                               decibelsToGain (dB), decibelsToGain (-dB / 2), false, true, 2);
        depth = 0;
    }
    else if (isBetween (m, 41, 43))
        derivePresenceGain2Network();
    else if (isBetween (m, 46, 49))
        derivePresenceResonanceNetwork();

    powerSectionE.designFirstOrderSection (FirstOrderType::highShelf, record->presenceBaseFrequency,
                                           1 - (1 - depth) * presence, 1, false, true, 1);
    if (m == 13)
        derivePreampInput();
}

void CAmpSimAlgorithmProcess::derivePresenceGain2Network()
{
    const double b = interpolateBreakpoints (presencePot, 1 - presence),
                 c = interpolateBreakpoints (resonancePot, resonance);
    presenceNetwork.setNetwork ({ { 0, 1, 0.00133 * b + 0.0068 * c, 9.044e-6 * b * c },
                                  { 9.671179884, 214.1179884 * c + 0.01286266925 * b + 9.34803675,
                                    (0.2830661896 * b + 0.1965666499) * c + 0.01236617021 * b + 0.005187,
                                    (8.408995745e-5 * b + 3.52716e-5) * c } },
                                2 * getStageRate(), feedbackGain);
}

void CAmpSimAlgorithmProcess::derivePresenceResonanceNetwork()
{
    const double b = interpolateBreakpoints (resonancePot, presence), c = resonance, d = 1 - b, e = d * d;
    presenceNetwork.setNetwork (
        { { 0, 1, 0.001656 * c + 0.0032283 * d + 4.1689e-4,
            5.6164464e-6 * c * d - 8.312796e-7 * e + 2.2011792e-7 * c + 1.44577452e-6 * d,
            7.633689466e-10 * c * d - 4.389156288e-10 * c * e },
          { 312.8911139, 1.010106383 * d + 56.68836045 * c + 9.066611389,
            0.1653826979 * c * d - 2.601e-4 * e + 0.04065231124 * c + 0.02686602957 * d + 0.005248946809,
            6.054548762e-5 * c * d - 4.25856528e-5 * c * e - 6.8447916e-6 * e + 7.952880715e-6 * c + 7.47558612e-6 * d +
                7.1244756e-7,
            3.947109471e-9 * c * d - 3.614049965e-9 * c * e + 3.761723117e-10 * c } },
        2 * getStageRate(), -feedbackGain);
}

/** The coupling behind the drive stage of the four-channel amplifier. */
void CAmpSimAlgorithmProcess::deriveDriveFilter()
{
    const double rate = getStageRate();
    switch (modelNumber)
    {
        case 46:
            driveFilterModels46To49.setNetwork (
                { { 0, 1.124744376, 0.0001247443763 }, { 35632.3976, 37.6955537, 0.001066555078, 3.398977505e-9 } },
                rate, 7.07945784384138);
            break;
        case 47:
            driveFilterModels46To49.setNetwork (
                { { 0, 0, 0.0022 }, { 2520.661157, 13.37959091, 0.005219442, 7.31324e-8 } }, rate, 2.23872113856834);
            break;
        case 48:
            driveFilterModels46To49.setNetwork (
                { { 0, 0, 0.00022 }, { 2066.115702, 5.327772727, 0.0021128807, 1.188122518e-7, 1.615494716e-12 } },
                rate, 8.912509381337456);
            break;
        case 49:
            driveFilterModels46To49.setNetwork (
                { { 0, 0, 0.00022 }, { 6673.11412, 7.933440426, 0.00218087591, 1.269112856e-7, 1.857192216e-12 } },
                rate, 8.912509381337456);
            break;
        default:
            break;
    }
}

void CAmpSimAlgorithmProcess::deriveMidPeak()
{
    const bool fixedFrequency = modelNumber == 32;
    const auto at = [&] (TaperCurve curve) { return interpolateBreakpoints (curve, middle); };
    if (fixedFrequency)
        midPeak.designBiquadCoefficients ({ BiquadType::peak, 600, at (midGainDb32), 1, at (midQ32) });
    else
        midPeak.designBiquadCoefficients ({ BiquadType::peak, midFrequency, at (midGainDb), -1, at (midQ) });
}

void CAmpSimAlgorithmProcess::deriveLowPeak()
{
    const auto& set = record->filterSet[1];
    const double gainDb = modelNumber == 13 ? interpolateBreakpoints (lowGainDb13, gain2) : set.gainDb;
    lowPeak.designBiquadCoefficients ({ set.type, set.frequency, gainDb, -1, set.q });
}

/** Models 15 and 38 end their preamp in an equaliser without knobs. */
void CAmpSimAlgorithmProcess::deriveFixedEq()
{
    FirstOrderSection presenceShelf, topShelf;
    for (auto* section : { &presenceShelf, &topShelf })
        section->setSampleRate (getStageRate());
    presenceShelf.designFirstOrderSection (FirstOrderType::highShelf, 1500, 0.71, 1, false, false);
    topShelf.designFirstOrderSection (FirstOrderType::highShelf, 16000, 0, 1, false, false);
    const auto& a = presenceShelf;
    const auto& b = topShelf;
    shelfProduct.setBiquadFromPolynomials (
        { 1, a.getA1() + b.getA1(), a.getA1() * b.getA1() },
        { a.getB0() * b.getB0(), a.getB0() * b.getB1() + a.getB1() * b.getB0(), a.getB1() * b.getB1() }, true, 0, 1);

    lowPeak.designBiquadCoefficients ({ BiquadType::peak, 100, 2.5, 1, 1 }, true, 1, 1);
    midPeak.designBiquadCoefficients ({ BiquadType::peak, 570, -12.5, -1, 0.75 }, true, 1, 1);
}
