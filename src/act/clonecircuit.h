#pragma once

#include "circuit/circuitinterface.h"
#include <functional>
#include <vector>

/** A circuit that clones the sound of a real amplifier, as the pages of the cloning wizard see it. The rest of what
   they want goes by name through II_circuit. Message thread only. */
class clonecircuit
{
public:
    virtual ~clonecircuit() = default;

    virtual II_circuit& getCircuit() = 0;

    /** Hears whether the analysis runs; if it doesn't, also why, with no reason when the player changed their mind. */
    using decision = std::function<void (bool isRunning, const juce::String& reason)>;

    /** The player chooses recordings of the amplifier, and their analysis begins. */
    virtual void chooseRecordedClips (decision whenDecided) = 0;
    /** The same for recordings that are known. */
    virtual void analyseClips (const juce::StringArray& paths, decision whenDecided) = 0;
    /** The same for one that must be a recording of the test tones. */
    virtual void analyseTestRecording (const juce::File& file, decision whenDecided) = 0;

    /** The player chooses where to save the clip that is played through the amplifier. */
    virtual void saveTestTone (bool forBass, std::function<void (bool wasSaved)> whenDone) = 0;

    virtual bool isAnalysing() const = 0;
    /** Lets the whole rig sound again. For whoever shows the analysis and goes. */
    virtual void cancelAnalysis() = 0;
    /** On the message thread, before the module goes on any other. */
    virtual void closeWizard() = 0;

    /** One comparison of the simulation with the recording. */
    struct pass
    {
        double gain = 0.0;       ///< of the knobs, in dB, since the first pass
        double distanceDb = 0.0; ///< how far the simulation is driven too hard, or too softly
    };
    /** Of the last analysis. */
    virtual const std::vector<pass>& getPasses() const = 0;

    /** Null for a circuit that clones nothing. */
    static clonecircuit* find (II_circuit& circuit);

private:
    JUCE_DECLARE_WEAK_REFERENCEABLE (clonecircuit)
};

/** A circuit that has a cloner at work in it. */
class clonerowner
{
public:
    virtual ~clonerowner() = default;
    virtual clonecircuit& getCloner() = 0;
};

inline clonecircuit* clonecircuit::find (II_circuit& circuit)
{
    auto* const owner = dynamic_cast<clonerowner*> (&circuit);
    return owner != nullptr ? &owner->getCloner() : nullptr;
}
