/*
 * Ties a frequencymatcher to one place in the engine and puts a row of tone filters behind its
 * correction. A recording fills the matcher's recorded profile and a target path its loaded one;
 * computeMatch() turns both into the filter that process() plays. The place, fixed at
 * construction, selects the bands, the tone table, the record id and the property names. For
 * presets, describe() writes the current correction, load() builds a filter from a record without
 * touching what plays, and restore() puts that filter in place.
 */
#include "engine/matching/enginematching.h"

/** A filter behind the correction, and what it takes of its band's value. */
struct EngineMatching::Tone
{
    // An index into getBands(). Several filters may follow the same band.
    size_t band;
    const char* type;
    double hz, q, share; ///< a share of 0: the value is the frequency
    bool firstOrder;
};

const std::vector<const char*>& EngineMatching::getBands (Place where)
{
    static const std::vector<const char*> instrument{ "IM_LOW", "IM_MID", "IM_HIGH", "IM_LPF" };
    static const std::vector<const char*> preset{ "OM_LOW", "OM_MID", "OM_HIGH" };
    return where == Place::instrument ? instrument : preset;
}

juce::String EngineMatching::getSettingName (const juce::String& name)
{
    // Compares the end of the name and ignores case, so "panel_im_low" gives "IM_LOW". A name that
    // ends with no band comes back unchanged.
    for (const auto where : { Place::instrument, Place::preset })
        for (const char* band : getBands (where))
            if (name.endsWithIgnoreCase (band))
                return band;
    return name;
}

const std::vector<EngineMatching::Tone>& EngineMatching::getTones() const
{
    static const std::vector<Tone> instrument{
        { 0, "ls", 80.0, 0.5, 0.66, true },  { 0, "ls", 300.0, 0.5, 0.33, true }, { 1, "eq", 1200.0, 0.2, 0.5, false },
        { 2, "hs", 5000.0, 0.5, 0.5, true }, { 2, "hs", 2000.0, 0.5, 0.5, true }, { 3, "lp", 15000.0, 0.7, 0.0, false },
    };
    static const std::vector<Tone> preset{
        { 0, "ls", 50.0, 0.5, 1.0, true },   { 0, "ls", 250.0, 0.5, 0.33, true }, { 1, "eq", 600.0, 0.2, 0.5, false },
        { 2, "hs", 5500.0, 0.5, 0.5, true }, { 2, "hs", 2500.0, 0.5, 0.5, true },
    };
    return isInstrument() ? instrument : preset;
}

EngineMatching::EngineMatching (Place p, juce::CriticalSection& lock)
    : where (p), audioLock (lock), matcher (isInstrument() ? "input_options" : "output_options")
{
    // Keeps the order of the table, because setBand() uses one index for both the filter and its
    // description.
    for (const auto& tone : getTones())
        tones.push_back ({ tone.type, { tone.hz, 0.0, tone.q }, tone.firstOrder });
}

void EngineMatching::startRecording (double sampleRate, bool shouldFollowUp)
{
    constexpr double seconds = 10.0, thresholdDb = -36.0;
    matcher.beginRecordedProfile (sampleRate, seconds, thresholdDb);
    followUp = shouldFollowUp;
    // Raised last, so that whoever sees the flag finds the new profile and the follow-up wish in
    // place.
    recording = true;
}

bool EngineMatching::stopRecording()
{
    // No block that still records may be on its way.
    const juce::ScopedLock audio (audioLock);
    // Reports the old state and clears it in one step, so a second call returns false.
    return recording.exchange (false);
}

void EngineMatching::setAmount (double newAmount)
{
    // Stored before the matcher is told: a match that is being computed reads it again at its end
    // and so ends up with the latest value.
    amount = newAmount;
    matcher.setAmount (newAmount, &audioLock);
}

void EngineMatching::computeMatch (double sampleRate)
{
    if (sampleRate <= 0.0)
        return;
    matcher.computeMatch (amount, matchingfilter::usualSmoothing, sampleRate, &audioLock, true);
    matcher.setAmount (amount, &audioLock); // the player may have turned it meanwhile
}

void EngineMatching::setTargetPath (const juce::String& path, double sampleRate)
{
    // Without a known rate 44100 Hz stands in. computeMatch() later converts a complete profile to
    // the rate of the match.
    matcher.beginLoadedProfile (sampleRate > 0.0 ? sampleRate : 44100.0, path);
}

juce::String EngineMatching::getTargetPath() const
{
    // The filter comes first, so after setTargetPath() this still names the old target until the
    // next match is installed.
    if (const auto filter = matcher.getMatchingFilter())
        return filter->getTargetPath();
    const auto loaded = matcher.getLoadedProfile();
    return loaded != nullptr ? loaded->getPath() : juce::String();
}

void EngineMatching::setBand (size_t band, double value)
{
    for (size_t i = 0; i < tones.size(); ++i)
    {
        const auto& tone = getTones()[i];
        if (tone.band != band)
            continue;
        // The share splits one control over several filters: 6 dB on band 0 of the instrument
        // gives 3.96 dB at 80 Hz and 1.98 dB at 300 Hz.
        if (tone.share > 0.0)
            tones[i].setGain (value * tone.share);
        else
            tones[i].setFrequency (value);
    }
}

void EngineMatching::prepare (double sampleRate)
{
    // Exchanges the correction only if its rate differs, whereas the tone filters are given the
    // rate in any case.
    matcher.resampleMatchingFilter (sampleRate, &audioLock);
    for (auto& tone : tones)
        tone.setSampleRate (sampleRate);
}

void EngineMatching::restart()
{
    for (auto& tone : tones)
        tone.clearHistory();
}

void EngineMatching::reset()
{
    // Ends the recording before its profile is dropped. The tone controls keep their values.
    stopRecording();
    followUp = false;
    amount = 1.0;
    matcher.resetProfiles (&audioLock);
}

juce::Uuid EngineMatching::getRecordId() const
{
    // describe() puts this id into the block that a preset keeps, so a changed id would no longer
    // fit records saved before.
    return juce::Uuid (isInstrument() ? "5b0d3ef1a7764c62b1c94b2f60d7a302" : "5b0d3ef1a7764c62b1c94b2f60d7a303");
}

PresetBlock EngineMatching::describe() const
{
    const auto filter = matcher.getMatchingFilter();
    if (filter == nullptr || !filter->isLoaded())
        return {};

    // The rate belongs to the stored impulse and may differ from the one the filter plays at.
    // load() needs the two together to rebuild the same correction.
    const juce::ValueTree tree (isInstrument() ? "pickupprofiler" : "profiler",
                                { { isInstrument() ? "pickupprofileenable" : "profileenable", matcher.isEnabled() },
                                  { "sr", filter->getStoredRate() },
                                  { "amount", filter->getAmount() },
                                  { "fullLevel", filter->isAtFullLevel() },
                                  { "source", filter->getTargetPath() } });
    return { getRecordId(), tree, filter->getStoredImpulse() };
}

std::shared_ptr<matchingfilter> EngineMatching::load (const PresetBlock& block, double sampleRate) const
{
    // Older records hold what was heard, whatever the amount.
    const double storedRate = block.tree["sr"], storedAmount = block.tree.getProperty ("amount", 1.0);
    // A missing rate reads as 0 and is refused, while a missing amount counts as 1. Written as
    // negations, the tests also refuse values that are not numbers.
    if (!(storedRate >= 1000.0 && storedRate <= 1000000.0) || !(storedAmount >= 0.0 && storedAmount <= 1.0))
        return nullptr;

    auto filter = std::make_shared<matchingfilter> (storedRate, block.data, storedAmount, block.tree["fullLevel"],
                                                    block.tree["source"].toString(), matcher.getName());
    // While the engine's rate is unknown the filter stays at its stored rate, and prepare()
    // converts it once it is installed.
    return sampleRate > 0.0 && sampleRate != storedRate ? filter->withSampleRate (sampleRate) : filter;
}

void EngineMatching::restore (const PresetBlock& block, std::shared_ptr<matchingfilter> loaded)
{
    // A damaged record leaves the correction, the amount and the switch as they were.
    if (loaded == nullptr)
        return;
    amount = loaded->getAmount();
    matcher.installMatchingFilter (std::move (loaded), &audioLock);
    // Switched after the new filter is in place; the other way round, the old correction could be
    // heard for a moment.
    setEnabled (block.tree[isInstrument() ? "pickupprofileenable" : "profileenable"]);
}

void EngineMatching::process (stereobuffer& block, int count)
{
    // Channel 0 has to come first, since the matcher takes up a waiting filter only there and
    // starts the fade for both channels.
    for (int channel = 0; channel < block.channelsInUse; ++channel)
        matcher.processBlock (block.getChannels()[(size_t) channel], count, channel);
    playSwept (tones, block, count);
}
