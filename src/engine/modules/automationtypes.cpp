/*
 * Names the host's slots from one table, whose length is also their number. A name's position is
 * its slot, so entries that are inserted or reordered change what a saved automation_type refers
 * to.
 */
#include "engine/modules/automationtypes.h"

#include <iterator>

static constexpr const char* automationTypeNames[] = {
    "Amp gain", "Bass",     "Mid",      "Treble",   "Volume",   "Stomp gain", "Stomp tone", "Stomp volume",
    "Eq 1",     "Eq 2",     "Eq 3",     "Knob 1",   "Knob 2",   "Knob 3",     "Knob 4",     "Knob 5",
    "Switch 1", "Switch 2", "Switch 3", "Switch 4", "Switch 5", "Misc 1",     "Misc 2",     "Misc 3",
    "Misc 4",   "Misc 5",   "Enable 1", "Enable 2", "Enable 3", "Enable 4",   "Enable 5",
};

int getAutomationTypeCount() { return (int) std::size (automationTypeNames); }

juce::String getAutomationTypeName (int slot)
{
    // Valid slots run from 0 to 30.
    return juce::isPositiveAndBelow (slot, getAutomationTypeCount()) ? automationTypeNames[slot]
                                                                     : "Un-named automation type";
}
