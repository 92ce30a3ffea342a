#pragma once

#include "engine/core/sweptfilter.h"
#include "engine/modules/stereobuffer.h"
#include <optional>

/** Fits the gig slots to the room they play in: a low shelf, a peak and a high shelf. */
class RoomEqualiser
{
public:
    /** The names under which gig files and the panel know its values, in the order of the files. */
    static juce::StringArray getValueNames();

    /** Nothing for a name that isn't one of its own. */
    std::optional<double> getValue (const juce::String& name) const;

    // Under the callback lock
    /** The value stays within the range of its knob. Other names are ignored. */
    void setValue (const juce::String& name, double value);
    void setSampleRate (double sampleRate);
    void clearHistory();
    void process (stereobuffer& block, int count);

private:
    std::array<SweptFilter, 3> bands{
        { { "hs", { 2500.0, 0.0, 0.7 } }, { "eq", { 750.0, 0.0, 0.7 } }, { "ls", { 60.0, 0.0, 0.7 } } }
    };
};
