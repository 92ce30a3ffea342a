#pragma once

#include "circuit/circuitinterface.h"
#include <functional>
#include <vector>

/** A circuit that clones the sound of a real amplifier, as the pages of the cloning wizard see it. The rest of what
   they want goes by name through II_circuit. Message thread only. */
class CloneCircuit
{
public:
    virtual ~CloneCircuit() = default;

    virtual II_circuit& getCircuit() = 0;

    /** Hears whether the analysis runs; if it doesn't, also why, with no reason when the player changed their mind. */
    using Decision = std::function<void (bool isRunning, const juce::String& reason)>;

    /** The player chooses recordings of the amplifier, and their analysis begins. */
    virtual void chooseRecordedClips (Decision whenDecided) = 0;
    /** The same for recordings that are known. */
    virtual void analyseClips (const juce::StringArray& paths, Decision whenDecided) = 0;
    /** The same for one that must be a recording of the test tones. */
    virtual void analyseTestRecording (const juce::File& file, Decision whenDecided) = 0;

    /** The player chooses where to save the clip that is played through the amplifier. */
    virtual void writeTestToneClip (bool forBass, std::function<void (bool wasSaved)> whenDone) = 0;

    virtual bool isAnalysing() const = 0;
    /** Lets the whole rig sound again. For whoever shows the analysis and goes. */
    virtual void cancelAnalysis() = 0;
    /** On the message thread, before the module goes on any other. */
    virtual void closeWizard() = 0;

    /** One comparison of the simulation with the recording. */
    struct Pass
    {
        double gain = 0.0;       ///< of the knobs, in dB, since the first pass
        double distanceDb = 0.0; ///< how far the simulation is driven too hard, or too softly
    };
    /** Of the last analysis. */
    virtual const std::vector<Pass>& getPasses() const = 0;

    /** Null for a circuit that clones nothing. */
    static CloneCircuit* find (II_circuit& circuit);

private:
    JUCE_DECLARE_WEAK_REFERENCEABLE (CloneCircuit)
};

/** A circuit that has a cloner at work in it. */
class ClonerOwner
{
public:
    virtual ~ClonerOwner() = default;
    virtual CloneCircuit& getCloner() = 0;
};

inline CloneCircuit* CloneCircuit::find (II_circuit& circuit)
{
    auto* const owner = dynamic_cast<ClonerOwner*> (&circuit);
    return owner != nullptr ? &owner->getCloner() : nullptr;
}
