#pragma once

#include "circuit/circuitinterface.h"
#include <functional>

/** A circuit that clones the sound of a real amplifier, as the pages of the cloning wizard see it. The rest of what they
    want goes by name through II_circuit. Message thread only. */
class clonecircuit
{
public:
    virtual ~clonecircuit() = default;

    virtual II_circuit& getCircuit() = 0;

    /** The player chooses recordings of the amplifier, and their analysis begins. `whenDecided` hears whether it runs;
        if it doesn't, also why, with no reason when the player changed their mind. */
    virtual void chooseRecordedClips (std::function<void (bool isRunning, const juce::String& reason)> whenDecided) = 0;

    /** The player chooses where to save the clip that is played through the amplifier. */
    virtual void saveTestTone (bool forBass, std::function<void (bool wasSaved)> whenDone) = 0;

    virtual bool isAnalysing() const = 0;
    /** Lets the whole rig sound again. For whoever shows the analysis and goes. */
    virtual void cancelAnalysis() = 0;

private:
    JUCE_DECLARE_WEAK_REFERENCEABLE (clonecircuit)
};
