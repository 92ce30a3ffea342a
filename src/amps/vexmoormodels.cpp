/*
 * Holds what tells the amplifiers apart: the names and start values of the knobs, the groups of
 * models that are channels of one amplifier, and a record for each model that an amplifier begins
 * with. The full parameter list and that of a single record both come from makeParameter, so their
 * names agree. Lookups go from a model number to its record, or through the groups from one
 * channel to another. The lists are built on first use and never change, so references and
 * pointers into them stay valid.
 */
#include "amps/vexmoormodels.h"

namespace
{
using enum AmpKnob;

struct Knob
{
    const char* name;
    double start;
};

// Indexed by AmpKnob, so the rows have to keep the order of the enum; two swapped rows would
// exchange the names and start values of their knobs.
constexpr std::array<Knob, ampKnobCount> knobs{ {
    { "fGain1", 0.5 },
    { "fGain2", 0.5 },
    { "fMaster", 0.5 },
    { "fPresence", 0.5 },
    { "fTreble", 0.5 },
    { "fMid", 0.5 },
    { "fBass", 0.5 },
    { "fMidFrequency", 220 },
    { "fResonance", 0.5 },
    { "iBrightSwitch", 0 },
    { "iBottomSwitch", 0 },
    { "iMidBoostSwitch", 0 },
    { "fInputGain", 0.5 },
    { "fOutputGain", 0.5 },
    { "fTremoloSpeed", 5.5 },
    { "fTremoloDepth", 1 },
    { "iTremoloSync", 0 },
    { "iTremoloOnOff", 0 },
    { "iTremoloSyncIndex", 10 },
    { "fTempo", 120 },
    { "fCRVOutputLevelTweak", 0 },
    { "iChannelSwitch", 0 },
    { "fCRVReverb", 0 },
    { "fCRVReverbDecay", 0.5 },
    { "fCRVReverbDamping", 8000 },
} };

// Channel 0 has no suffix: gain1 becomes fGain1, and for the other channels fGain1_ch1 to
// fGain1_ch3.
AmpParameter makeParameter (AmpKnob knob, int channel = 0)
{
    const auto& [name, start] = knobs[(size_t) knob];
    juce::String full (name);
    if (channel > 0)
        full << "_ch" << channel;
    // Gives iiMidBoostSwitch_ch2. setParameter compares the whole name, so the second i has to
    // stay.
    if (knob == midBoost && channel == 2)
        full = "i" + full; // as presets have it
    // The first letter decides the type: iTremoloSyncIndex starts as the integer 10, fTremoloSpeed
    // as the double 5.5.
    return { knob, channel, full, full.startsWithChar ('i') ? juce::var ((int) start) : juce::var (start) };
}

// The numbers of the models that belong together, by channel.
constexpr std::array<std::array<int, ampChannelCount>, 10> channelGroups{ {
    { 18, 17, 16, -1 },
    { 11, 12, 10, -1 },
    { 39, 14, 37, -1 },
    { 15, 38, -1, -1 },
    { 25, 27, -1, -1 },
    { 19, 40, 20, -1 },
    { 22, 23, 24, -1 },
    { 41, 42, 43, -1 },
    { 44, 45, -1, -1 },
    { 46, 47, 48, 49 },
} };

// The knobs of a record are in the order in which getParameters lists them. With separateChannels
// the channel knobs have to stand before the first common one, such as level, or they aren't
// repeated for the further channels. An entry like { gain1, 2 } gives just that channel a knob of
// its own.
const std::vector<VexmoorModelRecord>& getModels()
{
    static const std::vector<VexmoorModelRecord> models{
        { 30,
          { 4.43, 1, 1, 1 },
          { gain1, presence, master, treble, mid, bass, tremoloOn, tremoloSpeed, tremoloDepth, tremoloSync, tremoloNote,
            bright, level } },
        { 11, { 5, 5, 6.1, 1 }, { gain1, gain2, presence, treble, mid, bass, channel, level } },
        { 18,
          { 3, 1, 1, 1 },
          { gain1,
            { gain1, 2 },
            presence,
            master,
            { master, 2 },
            treble,
            mid,
            bass,
            bright,
            channel,
            resonance,
            level },
          0,
          true },
        { 26,
          { 12.86, 1, 1, 1 },
          { gain1, presence, master, treble, mid, bass, bright, tremoloOn, tremoloSpeed, tremoloDepth, tremoloSync,
            tremoloNote, level } },
        { 29,
          { 6.9, 1, 1, 1 },
          { gain1, presence, master, treble, mid, bass, bright, tremoloOn, tremoloSpeed, tremoloDepth, tremoloSync,
            tremoloNote, level } },
        { 0, { 4, 1, 1, 1 }, { gain1, gain2, treble, level } },
        { 33, { 2.6, 1, 1, 1 }, { gain1, treble, level } },
        { 1, { 3.4, 1, 1, 1 }, { gain1, gain2, presence, treble, mid, bass, level } },
        { 2,
          { 5.2, 1, 1, 1 },
          { gain1, treble, bass, tremoloOn, tremoloSpeed, tremoloDepth, tremoloSync, tremoloNote, reverb, reverbDecay,
            reverbDamping, level } },
        { 3,
          { 6.8, 1, 1, 1 },
          { gain1, treble, bass, tremoloOn, tremoloSpeed, tremoloDepth, tremoloSync, tremoloNote, reverb, reverbDecay,
            reverbDamping, level } },
        { 4,
          { 7.75, 1, 1, 1 },
          { gain1, treble, mid, bass, bright, tremoloOn, tremoloSpeed, tremoloDepth, tremoloSync, tremoloNote, reverb,
            reverbDecay, reverbDamping, level } },
        { 5,
          { 4.3, 1, 1, 1 },
          { gain1, treble, mid, bass, bright, tremoloOn, tremoloSpeed, tremoloDepth, tremoloSync, tremoloNote, reverb,
            reverbDecay, reverbDamping, level } },
        { 6,
          { 6.8, 1, 1, 1 },
          { gain1, treble, bass, tremoloOn, tremoloSpeed, tremoloDepth, tremoloSync, tremoloNote, level } },
        { 34,
          { 5.3, 1, 1, 1 },
          { gain1, treble, bass, tremoloOn, tremoloSpeed, tremoloDepth, tremoloSync, tremoloNote, reverb, reverbDecay,
            reverbDamping, level } },
        { 35,
          { 9.05, 1, 1, 1 },
          { gain1, treble, bass, tremoloOn, tremoloSpeed, tremoloDepth, tremoloSync, tremoloNote, reverb, reverbDecay,
            reverbDamping, level } },
        { 9,
          { 10.25, 1, 1, 1 },
          { gain1, treble, mid, bass, tremoloSpeed, tremoloDepth, tremoloOn, tremoloSync, tremoloNote, reverb,
            reverbDecay, reverbDamping, bright, level } },
        { 28,
          { 36, 1, 1, 1 },
          { gain1, master, presence, treble, mid, bass, tremoloSpeed, tremoloDepth, tremoloOn, tremoloSync, tremoloNote,
            reverb, reverbDecay, reverbDamping, bright, level } },
        { 7, { 3.7, 1, 1, 1 }, { gain1, gain2, presence, treble, mid, bass, level } },
        { 8,
          { 4.9, 1, 1, 1 },
          { gain1, gain2, treble, presence, bass, tremoloSpeed, tremoloDepth, tremoloOn, tremoloSync, tremoloNote,
            level } },
        { 31,
          { 20, 1, 1, 1 },
          { gain1, master, presence, treble, mid, bass, tremoloSpeed, tremoloDepth, tremoloOn, tremoloSync, tremoloNote,
            bright, level } },
        { 36, { 6.5, 1, 1, 1 }, { gain1, treble, bass, level } },
        { 13, { 4.1, 1, 1, 1 }, { gain1, gain2, master, treble, mid, bass, midFrequency, bright, level } },
        { 32,
          { 15, 1, 1, 1 },
          { gain1, master, presence, treble, mid, bass, tremoloSpeed, tremoloDepth, tremoloOn, tremoloSync, tremoloNote,
            bright, level } },
        { 15,
          { 4.9, 4.48, 1, 1 },
          { gain1, gain2, master, presence, treble, mid, bass, reverb, reverbDecay, reverbDamping, bright, level,
            channel } },
        { 19, { 5.93, 6.82, 5.2, 1 }, { gain1, master, presence, treble, mid, bass, level, channel } },
        { 21, { 6.88, 1, 1, 1 }, { gain1, master, presence, treble, mid, bass, level } },
        { 22, { 6.2, 8.6, 15, 1 }, { gain1, gain2, master, presence, treble, mid, bass, bright, level, channel } },
        { 41,
          { 8.55, 10.5, 8.5, 1 },
          { gain1, master, presence, treble, mid, bass, resonance, bright, level, channel },
          2 },
        { 44, { 4.1, 4.33, 1, 1 }, { gain1, master, treble, mid, bass, level, channel } },
        { 46,
          { 8, 6.6, 5.7, 5.9 },
          { gain1, gain2, master, presence, treble, mid, bass, resonance, bright, midBoost, bottom, level, channel },
          3 },
        { 39, { 7.85, 7.4, 6.35, 1 }, { gain1, master, presence, treble, mid, bass, channel, level } },
        { 25,
          { 6.98, 5.92, 1, 1 },
          { gain1, master, presence, treble, mid, bass, tremoloSpeed, tremoloDepth, tremoloOn, tremoloSync, tremoloNote,
            bright, channel, level } },
        { 10, { 6.1, 1, 1, 1 }, { gain1, gain2, presence, treble, mid, bass, level } },
        { 12, { 5, 1, 1, 1 }, { gain1, gain2, presence, treble, mid, bass, level } },
        { 14, { 7.4, 1, 1, 1 }, { gain1, master, presence, treble, mid, bass, level } },
        { 27,
          { 5.92, 1, 1, 1 },
          { gain1, master, presence, treble, mid, bass, tremoloSpeed, tremoloDepth, tremoloOn, tremoloSync, tremoloNote,
            bright, level } },
        { 37, { 6.35, 1, 1, 1 }, { gain1, master, presence, treble, mid, bass, level } },
    };
    return models;
}
} // namespace

// The 12 channel knobs with 4 channels each and the 13 common ones make 61 entries.
const std::vector<AmpParameter>& getAmpParameters()
{
    static const auto all = []
    {
        std::vector<AmpParameter> list;
        for (int knob = 0; knob < ampKnobCount; ++knob)
            for (int channel = 0; channel < (knob < ampChannelKnobCount ? ampChannelCount : 1); ++channel)
                list.push_back (makeParameter ((AmpKnob) knob, channel));
        return list;
    }();
    return all;
}

// Counts a knob whatever channel it is listed for. In the methods of the record, knobs is its own
// list and hides the table above.
bool VexmoorModelRecord::has (AmpKnob knob) const
{
    return std::any_of (knobs.begin(), knobs.end(), [=] (const auto& k) { return k.knob == knob; });
}

// Channel 0 always has its own, as separateChannels is at least 0 in the records. Beyond that
// number only a listed pair counts: in model 18 channel 2 has its own gain1 and master and shares
// the rest.
bool VexmoorModelRecord::hasOwn (AmpKnob knob, int channel) const
{
    return channel <= separateChannels ||
           std::any_of (knobs.begin(), knobs.end(),
                        [=] (const auto& k) { return k.knob == knob && k.channel == channel; });
}

// Model 46 has 11 channel knobs and 3 separate channels, which makes 44 parameters; level, channel
// and the tempo bring it to 47.
std::vector<AmpParameter> VexmoorModelRecord::getParameters() const
{
    std::vector<AmpParameter> list;
    const auto isOfChannel = [] (const ChannelKnob& k) { return (int) k.knob < ampChannelKnobCount; };
    // Channel knobs behind this point aren't lost: bright in model 30 stands behind the tremolo
    // and comes with the last loop.
    const auto firstOther = std::find_if_not (knobs.begin(), knobs.end(), isOfChannel);
    for (auto k = knobs.begin(); k != firstOther; ++k)
        list.push_back (makeParameter (k->knob, k->channel));
    for (int channel = 1; channel <= separateChannels; ++channel)
        for (auto k = knobs.begin(); k != firstOther; ++k)
            list.push_back (makeParameter (k->knob, channel));
    for (auto k = firstOther; k != knobs.end(); ++k)
        list.push_back (makeParameter (k->knob, k->channel));
    // Every amplifier gets the tempo, even one without a tremolo, so the records don't list it.
    list.push_back (makeParameter (tempo));
    return list;
}

// Models that are only a further channel have no record: 16 and 17 belong to 18 and give null.
const VexmoorModelRecord* findVexmoorModel (int modelNumber)
{
    const auto& models = getModels();
    const auto found = std::find_if (models.begin(), models.end(),
                                     [=] (const auto& model) { return model.modelNumber == modelNumber; });
    return found == models.end() ? nullptr : &*found;
}

// The number may stand anywhere in its group: (18, 2) gives 16, and (16, 0) leads back to 18. For
// a -1, as with (18, 3), or without a group the number stays as it is. The channel is used as an
// index and has to be from 0 to 3.
int findModelOfChannel (int modelNumber, int channel)
{
    for (const auto& group : channelGroups)
        if (std::find (group.begin(), group.end(), modelNumber) != group.end())
            return group[(size_t) channel] >= 0 ? group[(size_t) channel] : modelNumber;
    return modelNumber;
}

// Takes the record of the first model in the group, then looks for the channel that leads back to
// the number. Model 12 leads to 11, where it is channel 1 with a level of 5. The number needs a
// record or a group, as the pointer is dereferenced at once.
double getVexmoorLevel (int modelNumber)
{
    const auto& amplifier = *findVexmoorModel (findModelOfChannel (modelNumber, 0));
    // The first match counts: model 10 is channel 2 of 11, with a level of 6.1, though channel 3
    // would give 10 as well because of its -1.
    for (int channel = 0; channel < ampChannelCount; ++channel)
        if (findModelOfChannel (modelNumber, channel) == modelNumber)
            return amplifier.channelLevels[(size_t) channel];
    return 1;
}
