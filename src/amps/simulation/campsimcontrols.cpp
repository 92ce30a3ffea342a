// What a moved knob changes. Where an amplifier has a way of its own to answer one, its record or its topology says so.

#include "amps/simulation/campsimalgorithmprocess.h"

namespace
{
// Curves over the position of a knob, 0 to 1, that belong to the networks below.

// The share of the gain pot of models 41 and 43.
constexpr Breakpoint gainPot[]{ { 0, 0 },        { 0.1, 0.0056 },  { 0.2, 0.0096 }, { 0.3, 0.0122 },
                                { 0.4, 0.0192 }, { 0.45, 0.0276 }, { 0.5, 0.048 },  { 0.6, 0.14 },
                                { 0.7, 0.3 },    { 0.8, 0.5 },     { 0.9, 0.75 },   { 1, 1 } };

// The dip that the crunch gain of model 42 fills.
constexpr Breakpoint crunchFrequency[]{ { 0, 500 }, { 0.05, 480 }, { 0.1, 460 }, { 0.22, 400 }, { 1, 400 } };
// derivePreampNetwork() reads these four tables at the same gain1 and makes a single low shelf of
// them, so a change in one shifts the balance of the others. The two in dB are of different kinds:
// this one is the gain of the shelf and goes in as dB, while crunchOutputDb is turned into a
// factor first.
constexpr Breakpoint crunchGainDb[]{ { 0, -28.6 },  { 0.22, -28.6 }, { 0.35, -25.8 }, { 0.5, -21 },
                                     { 0.65, -12 }, { 0.8, -7.8 },   { 1, -5.2 } };
constexpr Breakpoint crunchQ[]{ { 0, 0.4 },    { 0.22, 0.4 }, { 0.35, 0.5 }, { 0.5, 0.6 },
                                { 0.65, 0.7 }, { 0.8, 0.8 },  { 1, 0.9 } };
// The lowest entry is -50 dB, a factor of about 0.003, so with the knob at 0 this section still
// lets a trace through.
constexpr Breakpoint crunchOutputDb[]{ { 0, -50 },  { 0.05, -23.2 }, { 0.1, -16.6 }, { 0.22, -12 }, { 0.35, -9.6 },
                                       { 0.5, -4 }, { 0.65, -0.8 },  { 0.8, 0 },     { 1, 0 } };

// The share of the master pot behind a splitter.
constexpr Breakpoint splitterPot[]{ { 0, 0 },       { 0.1, 0.035 }, { 0.2, 0.1 },  { 0.3, 0.21 },
                                    { 0.4, 0.36 },  { 0.5, 0.58 },  { 0.6, 0.75 }, { 0.7, 0.87 },
                                    { 0.8, 0.945 }, { 0.9, 0.98 },  { 1, 1 } };

// The shares of the pots in the negative feedback.
constexpr Breakpoint presencePot[]{ { 0, 0 },       { 0.1, 0.044 }, { 0.2, 0.088 }, { 0.3, 0.144 },
                                    { 0.4, 0.214 }, { 0.5, 0.304 }, { 0.6, 0.416 }, { 0.7, 0.548 },
                                    { 0.8, 0.694 }, { 0.9, 0.848 }, { 1, 1 } };
// It starts at 0.001 and not at 0. In derivePresenceGain2Network() the last coefficient of the
// denominator is a multiple of this share and would vanish at 0. The table serves the presence
// knob as well, in derivePresenceResonanceNetwork().
constexpr Breakpoint resonancePot[]{ { 0, 0.001 },   { 0.1, 0.022 }, { 0.2, 0.042 }, { 0.3, 0.062 },
                                     { 0.4, 0.092 }, { 0.5, 0.15 },  { 0.6, 0.26 },  { 0.7, 0.41 },
                                     { 0.8, 0.58 },  { 0.9, 0.78 },  { 1, 1 } };
} // namespace

// Takes the value from the public field that the caller has written and hands it to the derive
// functions. Some controls call setControl() again for another one whose result depends on them,
// so a new dependency belongs here or in the derive function, not with the caller.
void CAmpSimAlgorithmProcess::setControl (AmpControl control)
{
    switch (control)
    {
        case AmpControl::inputGain:
            inputLevel.setTargets ({ inputGain });
            // The input gain has no part in the output level. Deriving it here also brings in a
            // scale that setLevelScale() has only stored.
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
            // The part of a turn that passes in one block: 1 Hz with blocks of 441 at 44100 Hz
            // gives 0.01. It depends on the block length and the sample rate, so it has to be
            // derived again when either changes.
            tremoloIncrement = tremoloRate * blockLength / sampleRate;
            break;
        case AmpControl::outputLevel:
            deriveOutputLevel();
            break;
        case AmpControl::gain1:
            // Both functions can design lowPass[0] and feedbackCurve[1] through deriveRolloffs(),
            // and the later call holds. For a record that fills the curves of both knobs, the
            // order here and under gain2 decides which one is heard.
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
            deriveMidPeak();
            break;
        case AmpControl::midFrequency:
            // Only a record that leaves its own frequency at 0 listens to this knob;
            // deriveMidPeak() makes the same choice when it picks the frequency.
            if (record->midPeakFrequency == 0)
                deriveMidPeak();
            break;
        case AmpControl::bright:
            deriveBright();
            // The switch also selects the share of the shelf in derivePreampInput() and is a
            // parameter of the drive section, and both are reached by way of gain1.
            setControl (AmpControl::gain1);
            break;
        case AmpControl::bottom:
            // The switch either selects another tone stack or changes the drive section. For a
            // record with neither, deriveDriveSection() does nothing.
            if (record->bottomStack != 0)
                deriveToneStack (gain1);
            else
                deriveDriveSection();
            break;
        case AmpControl::midBoost:
            if (record->midBoostStack != 0)
                deriveToneStack (gain1);
            break;
        case AmpControl::tremoloDepth:
            // While the tremolo is off, a new depth just stays in its field, and switching on
            // picks it up from there. A record without a tremolo curve gets depth 0 whatever the
            // knob says.
            if (tremoloOn)
                tremoloDepthUsed.setTargets ({ record->tremolo.empty() ? 0 : tremoloDepth });
            break;
        case AmpControl::tremoloOn:
            if (tremoloOn)
                return setControl (AmpControl::tremoloDepth);
            // This clears the caller's own field too, so the depth must be written again for the
            // tremolo to be heard after the next switching on.
            tremoloDepth = 0;
            tremoloDepthUsed.setTargets ({ 0 });
            break;
        case AmpControl::resonance:
            deriveFeedbackNetwork();
            break;
    }
}

void CAmpSimAlgorithmProcess::deriveToneStack (double fifth)
{
    // The switches add offsets to the number of the stack. With 10 as the base, 1 for the mid
    // boost and 2 for the bottom, both switches together give 13, so the sum has to be a valid
    // stack as well. An offset of 0 means that the switch has no effect here.
    const int id = record->toneStackId + (midBoost ? record->midBoostStack : 0) + (bottom ? record->bottomStack : 0);
    toneStack.computeToneStack ({ treble, middle, bass, presence, fifth }, id);
}

void CAmpSimAlgorithmProcess::deriveOutputLevel()
{
    // With the lock on, outputLevel stays as the caller wrote it, and neither the record nor
    // levelScale nor masterScale has a say. Otherwise the field is overwritten: at 0 dB and with
    // both scales at 1 it becomes about 0.284.
    if (!outputLevelLocked)
        outputLevel = decibelsToGain (record->outputLevelDb) * 0.631 * 0.45 * levelScale * masterScale;
    glidingOutputLevel.setTargets ({ outputLevel });
}

void CAmpSimAlgorithmProcess::derivePreampInput()
{
    // A stack whose fifth pot is the gain knob has to be computed anew whenever this knob turns;
    // for the others that work is spared.
    if (CToneStackCoefs::follows (record->toneStackId, StackPosition::fifth))
        deriveToneStack (gain1);
    deriveRolloffs (record->gain1InputRolloff, record->gain1StageRolloff, gain1);

    // With shelfFollowsPresence, two knobs share one position: gain1 at 0.25 and presence at 0.8
    // give 0.75 * 0.8 = 0.6. That is why derivePresence() comes back to this function for such
    // records.
    const double position = record->shelfFollowsPresence ? (1 - gain1) * presence : gain1;
    const double frequency = interpolateBreakpoints (record->gain1CurveA, position);
    const double share = bright ? record->shelfWhileBright : record->shelfWhileDark;
    // A share of 0 means a flat shelf, and the 1 keeps the division below valid. Where the share
    // is above 0, gain1CurveB must stay above 0 for the same reason.
    const double shelfGain = share > 0 ? share * interpolateBreakpoints (record->gain1CurveB, position) : 1;
    // The shelf's gain is divided out of the level: a taper of 0.5 at 0 dB with a shelf gain of 2
    // gives 0.25.
    const double level =
        interpolateBreakpoints (record->gain1Taper, gain1) * (decibelsToGain (record->gain1ScaleDb) / shelfGain);
    gain1Level.setTargets ({ level });
    // What the bright capacitor lets past the pot is part of its level: two glides, one up and one down, would swell in
    // the middle.
    gain1Shelf.designFirstOrderSection (FirstOrderType::lowShelf, frequency, shelfGain,
                                        level * decibelsToGain (record->stageGainDb), false, false);
    derivePreampNetwork();
}

void CAmpSimAlgorithmProcess::deriveRolloffs (TaperCurve ofInput, TaperCurve ofStage, double position)
{
    // An empty curve leaves the filter as it was designed before, so a record without rolloffs
    // keeps the fixed corner from designStageSections().
    if (!ofInput.empty())
        lowPass[0].designOnePoleCoefficients (OnePoleType::lowPass, interpolateBreakpoints (ofInput, position));
    if (!ofStage.empty())
        feedbackCurve[1].design (interpolateBreakpoints (ofStage, position), stageGains[1]);
}

/** Some topologies have their gain pot in a network of its own. */
void CAmpSimAlgorithmProcess::derivePreampNetwork()
{
    const double stageRate = getStageRate();
    switch (record->topologyId)
    {
        case 12:
        {
            // The factor 0.99 keeps p - q above 0 at the full end: gain1 at 1 gives p = 0.99, q =
            // 0.9801 and a difference of 0.0099. With p at 1, the last coefficient of both
            // polynomials would vanish. With p at 0 the whole numerator is 0, and the network is
            // silent.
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
        case 13:
            // All five values follow gain1. At 0.5 they are a low shelf at 400 Hz with -21 dB, an
            // output of -4 dB, or 0.63, and a Q of 0.6.
            model42Peak.designBiquadCoefficients ({ BiquadType::lowShelf,
                                                    interpolateBreakpoints (crunchFrequency, gain1),
                                                    interpolateBreakpoints (crunchGainDb, gain1),
                                                    decibelsToGain (interpolateBreakpoints (crunchOutputDb, gain1)),
                                                    interpolateBreakpoints (crunchQ, gain1) },
                                                  false);
            break;
        case 11:
        {
            const double p = interpolateBreakpoints (gainPot, gain1), q = p * p;
            // Unlike the networks of the other cases, this one is designed for the plain sample
            // rate, so it has to run outside the oversampled part.
            feedbackNetworkModel43.setNetwork (
                { { 0, 0, 0.02300517241 * q - 0.04601034483 * p, 2.300517241e-5 * q - 2.300517241e-5 * p, 0 },
                  { 2224.871607 * q - 6674.61482, 54.09323663 * q - 2.053556493 * p - 153.7228537,
                    0.09341553242 * q - 0.04726569726 * p - 0.08387413004,
                    3.928275937e-5 * q - 3.573476574e-5 * p - 5.180670716e-6,
                    1.632677086e-9 * q - 1.632677086e-9 * p } },
                sampleRate, stageGains[1]);
            break;
        }
        case 14:
        {
            // The limit of 0.99 keeps q - p away from 0 at the full end, as the last coefficients
            // of both polynomials hang on it. The knob's position is the share itself here,
            // without a taper.
            const double p = std::clamp (gain1, 0.0, 0.99), q = p * p;
            // Numerator and denominator are both negative throughout, so the signs cancel. Turning
            // the sign of only one of them would flip the polarity of the stage.
            inputNetworkModels44And45.setNetwork (
                { { 0, -868.0555556 * p, 0.02083333333 * (q - p) },
                  { -1162515.928, 23.6815301 * q - 33.11932561 * p - 886.5248227, 0.0529822695 * (q - p) } },
                stageRate, stageGains[1]);
            break;
        }
        case 15:
        {
            // Here p may reach 1. Only the last coefficient of the denominator becomes 0 then,
            // which leaves a network of lower order with about -1.07 in the middle.
            const double p = gain1, q = p * p;
            inputNetworkModels44And45.setNetwork (
                { { 0, -p, 0 }, { -2861.057382, 0.03507156673 * q - 0.1037533849 * p - 1, 3.6264e-5 * (q - p) } },
                stageRate, stageGains[1]);
            break;
        }
        default:
            deriveDriveSection();
            break;
    }
}

void CAmpSimAlgorithmProcess::deriveDriveSection()
{
    if (record->hasDriveSection())
        driveSection.design (gain1, record->driveNetwork, bright, bottom);
}

void CAmpSimAlgorithmProcess::deriveGain2Stage()
{
    // Taper and scale multiply: a taper of 0.1 with a scale of 20 dB gives a level of 1.
    gain2Level.setTargets (
        { interpolateBreakpoints (record->gain2Taper, gain2) * decibelsToGain (record->gain2ScaleDb) });
    deriveRolloffs (record->gain2InputRolloff, record->gain2StageRolloff, gain2);
    // lowPeak also serves the fixed equaliser of topology 8. Without this check, turning gain2
    // would overwrite what deriveFixedEq() has put there.
    if (!record->gain2PeakDb.empty())
        deriveLowPeak();
    // With this curve in the record, gain2 alone designs brightSection, and deriveBright() returns
    // early so that the two don't overwrite each other.
    if (!record->gain2ShelfGain.empty())
        brightSection.designFirstOrderSection (
            FirstOrderType::lowShelf, record->brightFrequency, interpolateBreakpoints (record->gain2ShelfGain, gain2),
            interpolateBreakpoints (record->gain2ShelfOutput, gain2), false, true, 1);
}

void CAmpSimAlgorithmProcess::deriveBright()
{
    if (!record->gain2ShelfGain.empty()) // the section belongs to that knob
        return;

    switch (record->topologyId)
    {
        case 8: // a shelf in front of all tubes
            // designStageSections() gives this shelf its full gain whatever the switch says, so
            // loadModel() has to set the bright control after it. A gain of 1 makes the shelf
            // flat.
            lowShelf[0].designFirstOrderSection (FirstOrderType::lowShelf, record->stageShelfHz[0],
                                                 bright ? decibelsToGain (record->stageShelfGainDb[0]) : 1);
            break;
        case 12:
        case 13: // the switch takes highs away
            // The switch works the other way round here: off applies brightGainDb, and on leaves
            // the section flat.
            brightSection.designFirstOrderSection (FirstOrderType::highShelf, record->brightFrequency,
                                                   bright ? 1 : decibelsToGain (record->brightGainDb), 1, false, true,
                                                   1);
            break;
        case 16:
        case 17:
            deriveDriveSection();
            break;
        default: // a capacitor across the volume pot
            brightSection.designFirstOrderSection (
                FirstOrderType::lowShelf, record->brightFrequency, bright ? decibelsToGain (record->brightGainDb) : 1,
                bright ? decibelsToGain (record->brightSecondGainDb) : 1, false, true, 1);
            break;
    }
}

void CAmpSimAlgorithmProcess::deriveMaster()
{
    const double gain = interpolateBreakpoints (record->masterTaper, master) * decibelsToGain (record->masterScaleDb);
    // The gain goes in at one place only. Behind the splitter it is part of powerSectionB, and
    // powerInputLowPass gets 1; otherwise powerInputLowPass carries it. With pots behind the
    // splitter neither has it, as masterNetwork does the work.
    if (record->masterBehindSplitter)
        derivePairInput (gain);
    const bool isBehind = record->masterBehindSplitter || record->hasPotsBehindSplitter();
    powerInputLowPass.designOnePoleCoefficients (OnePoleType::lowPass, record->masterOnePoleKhz * 1000,
                                                 getSignedGain (record->masterExtra) * (isBehind ? 1 : gain), true, 4);

    // The target has to be set first, because turnSplitterPots() reads the gliding position and
    // not the knob.
    masterPosition.setTargets ({ master });
    if (record->hasPotsBehindSplitter())
        return turnSplitterPots();
    // masterScale must be there before deriveOutputLevel() multiplies by it.
    masterScale = (float) getMasterLevel (master);
    deriveOutputLevel();
}

/** These pots and the level that makes up for them move together: if each had its own way to its end, a master that
    jumps would swell. */
void CAmpSimAlgorithmProcess::turnSplitterPots()
{
    // Uses the position as far as it has glided, so this function must run again for as long as it
    // moves. A position of 0.5 gives o = 0.58, and the coefficients become 0.058 over 100, 16.8
    // and 0.3436.
    const double position = masterPosition[0], o = interpolateBreakpoints (splitterPot, position);
    // The term o - o * o + 0.1 doesn't fall below 0.1 for a share from 0 to 1, so the last
    // coefficient of the denominator stays. At o = 0 the numerator is 0 and the pair gets no
    // signal.
    masterNetwork.setNetwork ({ { 0, 0, 0.1 * o }, { 100, 10 * o + 11, o - o * o + 0.1 } }, 2 * getStageRate());
    masterScale = (float) getMasterLevel (position);
    deriveOutputLevel();
    // masterNetwork isn't among the members in forEachGliding(); its smoothness comes from
    // masterPosition. A level with a glide of its own would lag behind it.
    glidingOutputLevel.jump();
}

double CAmpSimAlgorithmProcess::getMasterLevel (double position) const
{
    if (position < record->masterSilentBelow)
        return 0;
    // Lifts the level at low settings by up to 10^0.45, about 2.8, and runs out to 1 at the edge.
    // With the edge at 0.5, a position of 0.25 gives down = 0.5 and a factor of 1.68, or 1.30 with
    // the soft form, which squares down. An edge of 0 never gets here, so nothing is divided by 0.
    if (position < record->masterEvenedBelow)
    {
        const double down = 1 - position / record->masterEvenedBelow;
        return std::pow (10.0, 0.45 * down * (record->masterEvenedSoftly ? down : 1));
    }
    return record->masterLevel.empty() ? 1 : interpolateBreakpoints (record->masterLevel, position);
}

void CAmpSimAlgorithmProcess::derivePairInput (double gain)
{
    // One section carries the shelf, powerOutputGain and, for some records, the master. Whoever
    // changes one of these has to call this function again with the right gain.
    powerSectionB.designFirstOrderSection (FirstOrderType::highShelf, powerShelfFrequency, powerShelfGain,
                                           powerOutputGain * gain, false, true, 6);
}

/** The knob has its place in the feedback, unless a record or a topology gives it another one. */
void CAmpSimAlgorithmProcess::derivePresence()
{
    if (!record->cutFrequency.empty())
    {
        // These overwrite the fixed values that designPowerStage() took from the record, so that a
        // later derivePairInput() from the master keeps the knob's cut.
        powerShelfFrequency = interpolateBreakpoints (record->cutFrequency, presence);
        powerShelfGain = interpolateBreakpoints (record->cutGain, presence);
        derivePairInput (1);
        // The call above has put the gain at 1, so a master in the same section has to be put
        // back.
        if (record->masterBehindSplitter)
            deriveMaster();
    }
    if (CToneStackCoefs::follows (record->toneStackId, StackPosition::presence))
        deriveToneStack (gain1);
    if (record->presenceBehindPair)
    {
        // Half of the shelf's gain is taken back in the output. A depth of 10, presence at 0.4 and
        // a base of 2 make a shelf of 6 dB with an output of -3 dB.
        const double dB = record->presenceDepth * presence + record->presenceGainDb;
        powerSectionD.designFirstOrderSection (FirstOrderType::highShelf, record->presenceFrequency,
                                               decibelsToGain (dB), decibelsToGain (-dB / 2), false, true, 2);
    }
    const double depth = decibelsToGain (record->presenceDepth);
    // The knob moves the gain in a straight line as a factor, not in dB. A depth of -20 dB is 0.1,
    // so presence at 0.5 gives 0.55 and at 1 the full 0.1.
    powerSectionE.designFirstOrderSection (FirstOrderType::highShelf, record->presenceBaseFrequency,
                                           1 - (1 - depth) * presence, 1, false, true, 1);
    deriveFeedbackNetwork();
    if (record->shelfFollowsPresence)
        derivePreampInput();
}

/** Some topologies have presence and resonance in one network. */
void CAmpSimAlgorithmProcess::deriveFeedbackNetwork()
{
    // The order counts: a record with a drive section gets the joint network even if it has a
    // feedback network too. With neither, resonance has no effect.
    if (record->hasDriveSection())
        derivePresenceResonanceNetwork();
    else if (record->hasFeedbackNetwork())
        derivePresenceGain2Network();
}

void CAmpSimAlgorithmProcess::derivePresenceGain2Network()
{
    // The presence pot is read from its other end: the knob at 1 gives b = 0, and at 0.5 it gives
    // 0.304. With b = 0 the denominator still keeps all its terms, since c is at least 0.001.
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
    // Presence uses the curve called resonancePot here, while resonance goes in without a taper.
    // The knob at 1 gives d = 0, and at 0 it gives d = 0.999.
    const double b = interpolateBreakpoints (resonancePot, presence), c = resonance, d = 1 - b, e = d * d;
    // The feedback gain goes in with a minus sign, opposite to derivePresenceGain2Network(). The
    // sign belongs to this set of coefficients and must not be carried over to the other.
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

void CAmpSimAlgorithmProcess::deriveMidPeak()
{
    // Without a curve midPeak stays as it is, which keeps the fixed peak of topology 8 when the
    // middle knob turns.
    if (record->midPeakDb.empty())
        return;
    midPeak.designBiquadCoefficients ({ BiquadType::peak,
                                        record->midPeakFrequency > 0 ? record->midPeakFrequency : midFrequency,
                                        interpolateBreakpoints (record->midPeakDb, middle), record->midPeakOutput,
                                        interpolateBreakpoints (record->midPeakQ, middle) });
}

void CAmpSimAlgorithmProcess::deriveLowPeak()
{
    const auto& set = record->filterSet[1];
    // Only the gain can follow the knob; type, frequency and Q come from the record in both cases.
    const double gainDb =
        record->gain2PeakDb.empty() ? set.gainDb : interpolateBreakpoints (record->gain2PeakDb, gain2);
    lowPeak.designBiquadCoefficients ({ set.type, set.frequency, gainDb, -1, set.q });
}
