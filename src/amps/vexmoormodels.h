#pragma once

#include <juce_core/juce_core.h>

#include <array>
#include <vector>

/** The knobs and switches of the simulated amplifiers. */
enum class AmpKnob
{
    gain1, // the first of those that each channel has its own value of
    gain2,
    master,
    presence,
    treble,
    mid,
    bass,
    midFrequency,
    resonance,
    bright,
    bottom,
    midBoost, // the last
    inputGain,
    outputGain,
    tremoloSpeed,
    tremoloDepth,
    tremoloSync,
    tremoloOn,
    tremoloNote,
    tempo,
    level,
    channel,
    reverb,
    reverbDecay,
    reverbDamping
};

inline constexpr int ampKnobCount = (int) AmpKnob::reverbDamping + 1;
inline constexpr int ampChannelKnobCount = (int) AmpKnob::midBoost + 1, ampChannelCount = 4;

/** A parameter of an amplifier. */
struct AmpParameter
{
    AmpKnob knob;
    int channel = 0;
    juce::String name;
    juce::var start;
};

/** Every parameter that an amplifier may have. */
const std::vector<AmpParameter>& getAmpParameters();

/** A knob as the list of an amplifier names it; without a channel it is that of the first. */
struct ChannelKnob
{
    ChannelKnob (AmpKnob k, int c = 0) : knob (k), channel (c) {}

    AmpKnob knob;
    int channel;
};

/** One of the amplifiers, as the player gets it. */
struct VexmoorModelRecord
{
    int modelNumber;                                   ///< of the engine
    std::array<double, ampChannelCount> channelLevels; ///< gain behind the engine, for each channel
    std::vector<ChannelKnob> knobs;
    int separateChannels = 0;           ///< so many further channels have all of the knobs once more
    bool resonatesBehindEngine = false; ///< the resonance knob is a shelf there

    bool has (AmpKnob) const;
    bool hasOwn (AmpKnob, int channel) const; ///< otherwise the channel shares the knob of the first
    std::vector<AmpParameter> getParameters() const;
};

/** Null for a number that no amplifier begins with. */
const VexmoorModelRecord* findVexmoorModel (int modelNumber);

/** The model that an amplifier changes to with its channel. A channel that it doesn't have changes nothing. */
int findModelOfChannel (int modelNumber, int channel);

/** The gain that a model gets as a channel of its amplifier. */
double getVexmoorLevel (int modelNumber);
