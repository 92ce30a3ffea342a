/*
 * Tests get a complete processor whose engine finds real module archives on disk. The first rig
 * writes these archives into a temporary folder and has the catalogue scan it, and later rigs in
 * the same program use them again. Each rig has its own processor and circuits. Tests insert
 * modules with add() and then send blocks through the processor as a host would.
 */
#pragma once

#include "engine/core/audioprocessor.h"
#include "engine/hosting/jcmodule3rdparty.h"
#include "engine/jcengine/jcengine.h"
#include "engine/modules/modulecatalogue.h"
#include "engine/modules/moduleworld.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchivecreate.h"

/** A shared folder with a few modules, a processor that finds them, and a host that plays through it. */
class EngineRig
{
public:
    // The modules: each multiplies by its "GAIN2".
    static constexpr const char* gainModule = "10000000000000000000000000000001";
    static constexpr const char* openerA = "10000000000000000000000000000002";
    static constexpr const char* openerB = "10000000000000000000000000000003";
    static constexpr const char* merger = "10000000000000000000000000000004"; ///< adds two branches
    static constexpr const char* fader = "10000000000000000000000000000005";  ///< a smooth switch before a circuit
    static constexpr const char* heavy = "10000000000000000000000000000006";  ///< takes half a second to prepare
    static constexpr const char* slow = "10000000000000000000000000000007";   ///< waits for a fade before it follows

    EngineRig()
    {
        // Without monoize the sides stay apart, so play() can tell left from right.
        processor.getEngine().setValue ("monoize", 0, true, true);
        processor.prepareToPlay (48000.0, 64);
    }

    jcEngine& engine() { return processor.getEngine(); }

    jcModule* add (const char* uuid, int chain = 0, int subChain = 0, double gain = 1.0)
    {
        auto* const module = engine().insertModule (uuid, chain, subChain);
        // The gain is written even when it is 1, so a module does not depend on its own default.
        module->setParameter ("GAIN2", gain);
        return module;
    }

    /** Plays one block of a constant, and returns its last samples. */
    std::pair<float, float> play (float left, float right, int count = 64)
    {
        juce::AudioBuffer<float> block (2, count);
        for (int i = 0; i < count; ++i)
        {
            block.setSample (0, i, left);
            block.setSample (1, i, right);
        }
        // The block is processed in place, and the MIDI events are then dropped so that the next
        // block does not repeat them. The last sample is returned because a ramp within the block
        // has come furthest there.
        processor.processBlock (block, midi);
        midi.clear();
        return { block.getSample (0, count - 1), block.getSample (1, count - 1) };
    }

    /** Plays a sine through the left input. */
    void playSine (double hz, double seconds, float peak = 0.5f)
    {
        juce::AudioBuffer<float> block (2, 64);
        // The length is rounded up to whole blocks, and each call starts the sine at phase zero.
        for (int start = 0; start < (int) (seconds * 48000.0); start += 64)
        {
            // The processor has left its output in the block, which would otherwise come back as
            // input on the right.
            block.clear();
            for (int i = 0; i < 64; ++i)
                block.setSample (
                    0, i, peak * (float) std::sin (juce::MathConstants<double>::twoPi * hz * (start + i) / 48000.0));
            processor.processBlock (block, midi);
        }
    }

    juce::MidiBuffer midi;

private:
    struct Installation
    {
        Installation()
        {
            const auto modules = folder.getChildFile ("modules");
            install (modules, gainModule, "Gain", ModuleWorld::wire());
            install (modules, openerA, "Split [1]", ModuleWorld::wire());
            install (modules, openerB, "Split [2]", ModuleWorld::wire());
            // The second branch enters through the secondary input as b, and the test circuit
            // joins it with a.
            install (modules, merger, "Merge",
                     ModuleWorld::network ({ "moduleinput:MODULEINPUT=a", "test:InA=a InB=b Out=out",
                                             "moduleoutput:MODULEOUTPUT=out", "moduleinput secondary:MODULEINPUT=b" }));
            // Two test circuits share one input and feed the two sides of the switch, and a third
            // one follows it.
            install (modules, fader, "Fader",
                     ModuleWorld::network ({ "moduleinput:MODULEINPUT=in", "test:InA=in Out=a", "test:InA=in Out=b",
                                             "switch_2_smooth_digital:In_0=a In_1=b Out=c", "test:InA=c Out=out",
                                             "moduleoutput:MODULEOUTPUT=out" }));
            install (modules, jcModule3rdParty::uuid, "Plug-in", "<circuitnetwork/>");
            // The quotes belong to the search text, so only the complete type name is replaced.
            install (modules, heavy, "Heavy", ModuleWorld::wire().replace ("'test'", "'test heavy'"));
            install (modules, slow, "Slow", ModuleWorld::wire().replace ("'test'", "'test slow'"));
            // The catalogue scans last, when the archives are all written.
            setSharedFolder (folder);
            moduleCatalogue::getInstance().scan (modules);
        }
        // The one installation is static, so the folder goes only when the program ends.
        ~Installation() { folder.deleteRecursively(); }

        static void install (const juce::File& folder, const char* uuid, const juce::String& name,
                             const juce::String& network)
        {
            jSimpleArchiveCreate archive (folder.getChildFile (name + ".sa"));
            const auto add = [&archive] (const char* entry, const juce::String& text) {
                // The size leaves out the terminating zero, so the entry holds just the text.
                archive.addItem (entry, { text.toRawUTF8(), text.getNumBytesAsUTF8() });
            };
            add ("meta.xml", "<module name='" + name + "' UUID='" + uuid + "'/>");
            add ("circuitnetwork.xml", network);
            // Failing here stops the rig from being built, instead of letting tests run without
            // their modules.
            if (const auto written = archive.write(); written.failed())
                throw std::runtime_error (written.getErrorMessage().toStdString());
        }

        const juce::File folder = juce::File::createTempFile ("corvane");
    };

    static int installOnce()
    {
        // A static local is built once however many rigs there are. If its constructor throws, the
        // next call tries again.
        static const Installation installation;
        return 1;
    }

protected:
    ModuleWorld circuits; // registers the circuits that the modules are made of, and hears the notices

private:
    // The number itself means nothing; initialising it runs the installation. Members are built in
    // the order of declaration, so the circuits are registered and the modules installed before
    // the processor exists, and the processor is destroyed first.
    const int installed = installOnce();

public:
    jAudioProcessor processor;
};
