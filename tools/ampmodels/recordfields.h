#pragma once

#include "amps/simulation/ampmodelrecord.h"

#include <juce_core/juce_core.h>
#include <map>

/** Calls an action with the name and the place of each field of a record, in the order of their declaration. */
template <typename Action>
void forEachField (Action&& action)
{
#define FIELD(name) action (#name, &AmpModelRecord::name)
    FIELD (topologyId);
    FIELD (inputShelfFrequency);
    FIELD (inputShelfGainDb);
    FIELD (gain1ScaleDb);
    FIELD (gain1Taper);
    FIELD (gain2ScaleDb);
    FIELD (gain2Taper);
    FIELD (masterScaleDb);
    FIELD (masterTaper);
    FIELD (toneStackId);
    FIELD (midBoostStack);
    FIELD (bottomStack);
    FIELD (brightFrequency);
    FIELD (brightGainDb);
    FIELD (brightSecondGainDb);
    FIELD (gain1CurveA);
    FIELD (gain1CurveB);
    FIELD (shelfWhileBright);
    FIELD (shelfWhileDark);
    FIELD (shelfFollowsPresence);
    FIELD (stageGainDb);
    FIELD (gain1InputRolloff);
    FIELD (gain2InputRolloff);
    FIELD (gain1StageRolloff);
    FIELD (gain2StageRolloff);
    FIELD (gain2ShelfGain);
    FIELD (gain2ShelfOutput);
    FIELD (gain2PeakDb);
    FIELD (midPeakDb);
    FIELD (midPeakQ);
    FIELD (midPeakFrequency);
    FIELD (midPeakOutput);
    FIELD (preampFilter);
    FIELD (driveNetwork);
    FIELD (driveCoupling);
    FIELD (driveCouplingDb);
    FIELD (shaper);
    FIELD (shaperGainDb);
    FIELD (shaperBias);
    FIELD (couplingGain);
    FIELD (polarityA);
    FIELD (polarityB);
    FIELD (couplingFrequency);
    FIELD (stageLowpassKhz);
    FIELD (stageHighpassHz);
    FIELD (stageShelfHz);
    FIELD (stageShelfGainDb);
    FIELD (stageFilterHz);
    FIELD (stageFilterGainDb);
    FIELD (stageFilterType);
    FIELD (powerDriveScale);
    FIELD (masterExtra);
    FIELD (powerBias);
    FIELD (powerSmoothingGain);
    FIELD (powerFactorA);
    FIELD (powerFactorB);
    FIELD (powerInputGainDb);
    FIELD (powerFactorC);
    FIELD (powerFactorD);
    FIELD (powerFactorE);
    FIELD (powerFactorF);
    FIELD (powerFactorG);
    FIELD (powerFactorH);
    FIELD (powerShaper);
    FIELD (outputHighpassHz);
    FIELD (masterOnePoleKhz);
    FIELD (outputHighpass2Hz);
    FIELD (powerSmoothingFrequency);
    FIELD (sagFrequency);
    FIELD (powerShelfFrequency);
    FIELD (powerShelfGainDb);
    FIELD (outputHighpass3Hz);
    FIELD (presenceFrequency);
    FIELD (presenceGainDb);
    FIELD (presenceBaseFrequency);
    FIELD (presenceDepth);
    FIELD (outputShelfFrequency);
    FIELD (outputShelfGainDb);
    FIELD (masterBehindSplitter);
    FIELD (presenceBehindPair);
    FIELD (cutFrequency);
    FIELD (cutGain);
    FIELD (masterLevel);
    FIELD (masterEvenedBelow);
    FIELD (masterSilentBelow);
    FIELD (masterEvenedSoftly);
    FIELD (envelopeFrequency);
    FIELD (envelopeGainADb);
    FIELD (envelopeGainBDb);
    FIELD (envelopeFactor);
    FIELD (envelopeFlag);
    FIELD (floorDb);
    FIELD (outputLevelDb);
    FIELD (filterSet);
    FIELD (tremolo);
    FIELD (tremoloSmoothingFrequency);
#undef FIELD
}

/** Reads the curves that fields may name, one a line: NAME X:Y X:Y... */
void readKnobCurves (const juce::File&);
const std::map<juce::String, TaperCurve>& getKnobCurves();

/** Sets fields to what no circuit can tell, as text: a number, the name of a curve, a filter as TYPE,HZ,DB,Q or a
   network as two lists of coefficients, NUMERATOR/DENOMINATOR. Throws a std::runtime_error that says what is wrong. */
void setFields (AmpModelRecord&, const juce::StringPairArray&);
