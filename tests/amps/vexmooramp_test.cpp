#include "amps/amps.h"
#include "amps/vexmoormodels.h"
#include "fx/fxtests.h"

namespace
{
juce::String getType (int number) { return "vexmoor_model" + juce::String (number).paddedLeft ('0', 2); }

FxPlayer makeAmp (int number, double rate = 48000, FxPlayer::Precision precision = FxPlayer::floats)
{
    return { registerVexmoorAmpModels, getType (number), rate, precision };
}

juce::String getParameterNames (int number)
{
    auto amp = makeAmp (number);
    juce::StringArray names;
    const auto& list = amp.getCircuit().getParameterTree();
    for (int i = 0; i < list.getNumProperties(); ++i)
        names.add (list.getPropertyName (i).toString());
    return names.joinIntoString (" ");
}
} // namespace

TEST (VexmoorAmp, HasTheKnobsOfItsType)
{
    EXPECT_EQ (getParameterNames (36), "fGain1 fMaster fTreble fMid fBass fCRVOutputLevelTweak iChannelSwitch fTempo");
    EXPECT_EQ (getParameterNames (8), "fGain1 fGain2 fTreble fCRVOutputLevelTweak fTempo");
    const auto names = getParameterNames (37);
    EXPECT_TRUE (names.contains ("iMidBoostSwitch_ch1") && names.contains ("iiMidBoostSwitch_ch2")) << names;
}

TEST (VexmoorAmp, AllFortySoundAndFallSilent)
{
    for (int number = 1; number <= 40; ++number)
        for (const auto precision : { FxPlayer::floats, FxPlayer::doubles })
        {
            auto amp = makeAmp (number, 48000, precision);
            const auto tone = amp.playSine (220, 0.1, 0.2);
            EXPECT_GT (measureRms (getEnd (tone)), 0.01) << getType (number);
            EXPECT_LT (measureRms (getEnd (tone)), 2) << getType (number);
            const auto rest = amp.playSine (220, 1, 0);
            EXPECT_LT (measureRms (getEnd (rest, 0.05)), 0.0001) << getType (number);
        }
}
