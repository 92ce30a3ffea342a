/*
 * Three filter bands are set by name and played in place over a block. A table ties each name to a
 * band, a member of its values and a range, and both reading and setting go through it, so a new
 * value needs only a row there. The sound passes the bands first and is then clipped to full
 * scale.
 */
#include "engine/core/roomequaliser.h"

namespace
{
/** The ranges hold whoever sends a value: nothing comes behind it but the loudspeakers. */
struct Value
{
    const char* name;
    size_t band;
    // A pointer to member, so one row can name the frequency, gain or q of whichever band it
    // belongs to.
    double SweptFilter::Values::*place;
    double lowest, highest;
};

// Only band 1 has a row for q; in the other two it can't be reached by name.
const Value values[] = {
    { "m_ls_freq", 2, &SweptFilter::Values::frequency, 30.0, 500.0 },
    { "m_ls_db", 2, &SweptFilter::Values::gainDb, -15.0, 15.0 },
    { "m_eq0_freq", 1, &SweptFilter::Values::frequency, 100.0, 8000.0 },
    { "m_eq0_db", 1, &SweptFilter::Values::gainDb, -15.0, 15.0 },
    { "m_eq0_q", 1, &SweptFilter::Values::q, 0.2, 5.0 },
    { "m_hs_freq", 0, &SweptFilter::Values::frequency, 1000.0, 12000.0 },
    { "m_hs_db", 0, &SweptFilter::Values::gainDb, -15.0, 15.0 },
};

const Value* findValue (const juce::String& name)
{
    for (const auto& value : values)
        if (name.equalsIgnoreCase (value.name))
            return &value;
    // Null for an unknown name, which callers have to check.
    return nullptr;
}
} // namespace

juce::StringArray RoomEqualiser::getValueNames()
{
    juce::StringArray names;
    for (const auto& value : values)
        names.add (value.name);
    return names;
}

std::optional<double> RoomEqualiser::getValue (const juce::String& name) const
{
    // Gives back the value as limited by setValue, and nothing for an unknown name.
    if (const auto* const value = findValue (name))
        return bands[value->band].wanted.*value->place;
    return {};
}

void RoomEqualiser::setValue (const juce::String& name, double newValue)
{
    // A gain of 20 for "m_eq0_db" is kept as 15. Unknown names are ignored.
    if (const auto* const value = findValue (name))
        bands[value->band].wanted.*value->place = withinLimits (newValue, value->lowest, value->highest);
}

void RoomEqualiser::setSampleRate (double sampleRate)
{
    for (auto& band : bands)
        band.setSampleRate (sampleRate);
}

void RoomEqualiser::clearHistory()
{
    for (auto& band : bands)
        band.clearHistory();
}

void RoomEqualiser::process (stereobuffer& block, int count)
{
    playSwept (bands, block, count);
    // The clamp has to follow the bands, as a boost can pass full scale: 15 dB is about 5.6 times,
    // which takes 0.5 to 2.8. Channels without a buffer are skipped.
    for (float* const samples : block.getChannels())
        for (int i = 0; samples != nullptr && i < count; ++i)
            samples[i] = std::clamp (samples[i], -1.0f, 1.0f); // as the limiter before it leaves them
}
