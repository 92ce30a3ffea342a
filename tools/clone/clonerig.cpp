/*
 * Hosts one cloning module in an audio processor of its own, drives its analysis from a recorded
 * take and then renders sound through it. The constructor inserts the module, finds its cloning
 * circuit and attaches a page that answers the circuit's messages. start() begins the analysis,
 * and finish() runs the message loop until it has ended. load() puts a preset in place of all this
 * and leaves cloner null, so start() and finish() must not follow it. Failures leave as
 * CloneError, except in load(), which returns false.
 */
#include "clone/clonerig.h"

#include "engine/jcengine/jcengine.h"
#include "engine/modules/modulecatalogue.h"
#include <juce_gui_basics/juce_gui_basics.h>

/** The part of the wizard's page that leads from step to step. */
struct CloneRig::progresspage : juce::Component
{
    explicit progresspage (II_circuit& c) : circuit (c) { circuit.attachRealtimeDialog (this); }
    ~progresspage() override { circuit.attachRealtimeDialog (nullptr); }

    // The number of the command is ignored. Step and result are fetched from the circuit and
    // handed straight back to it as a parameter change.
    void handleCommandMessage (int) override
    {
        juce::String step, result;
        if (circuit.takeRealtimeMessage (step, result))
            circuit.parameterChanged (step, result);
    }

    II_circuit& circuit;
};

CloneRig::CloneRig (double sampleRate, const juce::String& moduleName)
{
    scanModuleCatalogue();
    const auto* const entry = moduleCatalogue::getInstance().findByName (moduleName);
    if (entry == nullptr)
        throw CloneError (moduleCatalogue::getInstance().explainMissing (moduleName) +
                          ". --shared names another folder.");
    processor.setPlayConfigDetails (2, 2, sampleRate, blockLength);
    processor.prepareToPlay (sampleRate, blockLength);
    module = processor.getEngine().insertModule (entry->uuid, 0, 1);
    if (module != nullptr)
        for (auto* circuit : module->getCircuits())
            if (auto* const found = CloneCircuit::find (*circuit))
                cloner = found;
    // A module that could not be inserted ends here too, since cloner is then still null. If
    // several circuits can clone, the last one found is used.
    if (cloner == nullptr)
        throw CloneError (moduleName + " can't clone");
    page = std::make_unique<progresspage> (cloner->getCircuit());
}

// Members are destroyed in reverse order, so the page detaches from the circuit before the
// processor takes the module down.
CloneRig::~CloneRig() = default;

void CloneRig::start (const juce::File& take, int character)
{
    module->setParameter ("CHARACTER", character);
    juce::String problem;
    cloner->analyseClips ({ take.getFullPathName() },
                          [&] (bool isRunning, const juce::String& reason)
                          {
                              if (!isRunning)
                                  problem = reason;
                          });
    if (problem.isNotEmpty())
        throw CloneError (problem);
}

void CloneRig::finish()
{
    // Command messages reach the page through this loop. Merely sleeping here would leave them
    // undelivered.
    while (cloner->isAnalysing())
        juce::MessageManager::getInstance()->runDispatchLoopUntil (5);
    if (!cloner->getCircuit().hasState())
        throw CloneError ("The tone could not be matched");
}

bool CloneRig::load (const juce::MemoryBlock& preset)
{
    // The page calls into the circuit when it is destroyed, so it has to go before the preset can
    // replace the module.
    page.reset();
    cloner = nullptr;
    const bool isLoaded = processor.getEngine().setPresetToEngine (preset);
    module = processor.getEngine().getModule (0, 1, 0);
    return isLoaded && module != nullptr;
}

void CloneRig::play (alignedbuffer<float>& sound)
{
    module->restart();
    for (int start = 0; start < sound.length(); start += blockLength)
    {
        // The last block may be shorter: 1200 samples are played as 512, 512 and 176. Each block
        // refers to the memory of the sound itself, which is why the result ends up in place.
        const int count = std::min (blockLength, sound.length() - start);
        stereobuffer block;
        block.left.referTo (sound.data() + start, count);
        block.channelsInUse = 1;
        const OptionalLock audio (module->getEngineAudioLock());
        module->processBlock (block, nullptr, nullptr, nullptr, nullptr, count, 1, true);
    }
}
