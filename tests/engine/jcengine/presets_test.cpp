/*
 * Saves, damages, moves and restores presets, and checks that the engine ends up with the right
 * modules, settings, names and messages. A preset travels either as a block of memory through the
 * processor, as a host does it, or through the store with its banks. Two engines or two moments
 * are compared by the text of describe(), and what the user would be told is collected in notices.
 * Part of the work waits for the message thread, so some tests must run its loop before they look
 * at the result.
 */
#include "engine/core/enginerig.h"
#include "storage/jpresetmanager.h"
#include <filesystem>
#include <gtest/gtest.h>
#include <thread>

struct EnginePresets : testing::Test, EngineRig
{
    juce::MemoryBlock getState()
    {
        juce::MemoryBlock state;
        processor.getStateInformation (state);
        return state;
    }

    /** Every module with its place and its gain, and some settings. */
    static juce::String describe (jcEngine& engine)
    {
        juce::String text;
        for (int chain = 0; chain < 2; ++chain)
            for (int sub = 0; sub < 3; ++sub)
                for (int i = 0; i < engine.getModuleCount (chain, sub); ++i)
                {
                    auto& module = *engine.getModule (chain, sub, i);
                    // The last character of the id is enough to tell the kinds of test modules
                    // apart.
                    text << chain << sub << module.getUuid().getLastCharacters (1) << "x"
                         << module.getParameter ("GAIN2").toString() << (module.isEnabled() ? "" : " off")
                         << (module.isFoldedUp() ? " folded" : "") << " " << module.getChannelsInUse() << ", ";
                }
        for (const char* name : { "chain_mix", "bEnableAmpsB", "outputfilter_2_db", "a panel's own" })
            text << engine.getValue (name).toString() << " ";
        return text;
    }

    // Deviates in each respect that describe() prints: gain, switch, folding, place and the four
    // settings. What a restored state loses then shows in the text.
    void build()
    {
        add (gainModule, 0, 0, 0.5);
        add (openerA, 0, 0, 0.25)->setEnabled (false);
        add (gainModule, 1, 2, 2.0)->setFoldedUp (true);
        engine().setValue ("chain_mix", 0.75, true, true);
        engine().setValue ("bEnableAmpsB", 0, true, true);
        engine().setValue ("outputfilter_2_db", 3.0, true, true);
        engine().setValue ("a panel's own", "text", true, true);
    }

    // Messages pile up during a test. One that looks at notices[0] clears them beforehand, or
    // relies on there having been none.
    juce::StringArray& notices = circuits.complaints;
};

TEST_F (EnginePresets, StateMovesToAnotherProcessor)
{
    build();
    const auto state = getState();
    // Handing the state to the host counts as saving, so the changes made by build() no longer
    // mark the preset as modified.
    EXPECT_FALSE (engine().isPresetModified());

    jAudioProcessor other;
    other.prepareToPlay (44100.0, 512);
    other.setStateInformation (state.getData(), (int) state.getSize());
    EXPECT_EQ (describe (other.getEngine()), describe (engine()));
    EXPECT_FALSE (other.getEngine().isPresetModified());
    EXPECT_TRUE (notices.isEmpty()) << notices.joinIntoString ("; ");
}

TEST_F (EnginePresets, TakesAStateWhileTheHostHoldsTheMessageThread)
{
    build();
    const auto state = getState();
    const auto before = describe (engine());
    engine().clearEverythingRelatedToPreset();

    const std::unique_ptr<juce::AudioProcessorEditor> editor (processor.createEditorIfNeeded());
    // The message thread is blocked in join() until the call is through. If loading waited for
    // that thread, neither would ever go on.
    std::thread ([&] { processor.setStateInformation (state.getData(), (int) state.getSize()); }).join();
    EXPECT_EQ (getState(), state) << "a host that saves at once gets what it gave";
    // Now the message thread gets its turn, and after that the modules must be there as well.
    juce::MessageManager::getInstance()->runDispatchLoopUntil (50);
    EXPECT_EQ (describe (engine()), before);
}

TEST_F (EnginePresets, DamagedStateChangesNothing)
{
    build();
    const auto state = getState();
    const auto before = describe (engine());

    // Each shortened state must be refused. It begins at 1 because an empty state is valid and
    // clears the engine, as the end of this test shows.
    for (size_t length = 1; length < state.getSize(); ++length)
        ASSERT_FALSE (engine().setPresetToEngine ({ state.getData(), length })) << length;
    // Turns one bit in every seventh byte. Such a state may be accepted and may change the rig, so
    // the good one is loaded again before anything is compared.
    for (size_t i = 0; i < state.getSize(); i += 7)
    {
        auto changed = state;
        changed[i] = (char) (changed[i] ^ 0x40);
        engine().setPresetToEngine (changed); // whatever it answers, it survives
    }
    engine().setPresetToEngine (state);
    notices.clear();

    // 48 is the length of the text without its closing zero.
    EXPECT_FALSE (engine().setPresetToEngine ({ "something else entirely, long enough for a frame", 48 }));
    EXPECT_EQ (notices[0], "Corvane: Incorrect preset version.");
    EXPECT_EQ (describe (engine()), before);

    EXPECT_TRUE (engine().setPresetToEngine ({}));
    EXPECT_EQ (engine().getModuleCount (0, 0), 0);
    EXPECT_EQ ((double) engine().getValue ("chain_mix"), 0.5);
}

TEST_F (EnginePresets, WhatIsMissingIsToldOnceForEachPreset)
{
    const auto state = getState();
    processor.setNonRealtime (true); // so that blocks wait for the news
    // The second round shows that loading a preset makes the engine forget what it has told
    // already.
    for (int loads = 1; loads <= 2; ++loads)
    {
        {
            const juce::ScopedLock loading (engine().getLocks().analysis);
            // The cabinet is reported twice but must appear once, with the names in the order in
            // which they first came.
            for (const char* const what : { "the cabinet A", "the microphone B", "the cabinet A" })
                engine().reportMissing (what);
        }
        play (0, 0);
        // Reporting a known name again after the message must not bring up a second one.
        engine().reportMissing ("the cabinet A"); // it is looked for whenever the host starts
        play (0, 0);
        juce::MessageManager::getInstance()->runDispatchLoopUntil (20);
        ASSERT_EQ (notices.size(), loads);
        EXPECT_TRUE (notices[loads - 1].contains ("the cabinet A\nthe microphone B\n")) << notices[loads - 1];
        engine().setPresetToEngine (state);
    }
}

TEST_F (EnginePresets, LeavesOutWhatIsNotInstalledAndRunsNoActions)
{
    // Two modules of unknown kinds, one of a known kind in a chain that doesn't exist, and one
    // that can be loaded.
    std::vector<PresetBlock> blocks{
        { juce::Uuid ("99999999999999999999999999999999"), { "module", { { "iChain", 0 }, { "iSubChain", 0 } } }, {} },
        { juce::Uuid ("99999999999999999999999999999998"), { "module", { { "iChain", 0 }, { "iSubChain", 0 } } }, {} },
        { juce::Uuid (gainModule), { "module", { { "iChain", 7 }, { "iSubChain", 0 } } }, {} },
        { juce::Uuid (gainModule), { "module", { { "iChain", 1 }, { "iSubChain", 0 } } }, {} },
    };
    // The first block of a saved state holds the engine's own settings. It is taken from a real
    // state and has to stay in front of the modules.
    std::vector<PresetBlock> own;
    readPresetBlocks (getState(), own);
    // These two names are actions. Found in a state they must be ignored, or opening a project
    // would change the routing or load another preset.
    own.front().tree.setProperty ("globalclean", 1, nullptr);
    own.front().tree.setProperty ("LOAD_PRESET_FROM_CURRENT_BANK", 0, nullptr);
    own.front().tree.setProperty ("monoize", 0, nullptr);
    blocks.insert (blocks.begin(), own.front());

    juce::MemoryBlock state;
    writePresetBlocks (blocks, state);
    EXPECT_TRUE (engine().setPresetToEngine (state));
    EXPECT_EQ ((int) engine().getValue ("globalclean"), 0);
    EXPECT_EQ (engine().getModuleCount (0, 0), 0);
    EXPECT_EQ (engine().getModuleCount (1, 0), 1);
    // One message covers both unknown modules.
    ASSERT_EQ (notices.size(), 1);
    EXPECT_TRUE (notices[0].contains ("not compatible with, or installed in, Corvane"));

    // Whoever opens and saves a preset without all its modules must not take them away from the others.
    add (gainModule, 0, 0);
    std::vector<PresetBlock> saved;
    readPresetBlocks (getState(), saved);
    juce::StringArray ids;
    for (const auto& block : saved)
        ids.add (block.id.toString().getLastCharacters (1));
    // The first character belongs to the settings and is cut off. 9 and 8 are the unknown modules,
    // kept although they couldn't be loaded; the two 1s are the module just added and the one in
    // the second chain. The one from chain 7 is gone.
    EXPECT_EQ (ids.joinIntoString ("").substring (1), "9811");
}

TEST_F (EnginePresets, SavesAndLoadsThroughTheStore)
{
    auto& store = jPresetManager::getInstance();
    const auto bank = store.createBank ("Stage");
    EXPECT_TRUE (engine().getPresetNameWithModifiedMark().startsWith ("New preset *^"));

    add (gainModule, 0, 0, 0.5);
    // The two presets differ in their number of modules, one and two, which later tells which of
    // them is loaded.
    const auto first = engine().savePresetToBank (bank, "Half", true);
    add (gainModule, 0, 0, 0.5);
    const auto second = engine().savePresetToBank (bank, "Quarter", true);
    EXPECT_NE (first, second);
    EXPECT_EQ (engine().getCurrentPresetTitle(), "\"Quarter\" (Bank: \"Stage\")");
    EXPECT_TRUE (engine().isPresetKnown());

    ASSERT_TRUE (engine().loadPreset ({ bank, first }));
    EXPECT_EQ (engine().getModuleCount (0, 0), 1);
    // The order within the bank isn't taken for granted: from the first place the way to the other
    // preset is 1, from the second it is -1.
    engine().loadNeighbourPreset (store.getPresetIdAt (bank, 0) == first ? 1 : -1);
    EXPECT_EQ (engine().getCurrentPresetIds(), (PresetIds{ bank, second }));
    EXPECT_EQ (engine().getModuleCount (0, 0), 2);

    engine().setValue ("chain_mix", 0.1, true, true);
    // A bank that doesn't exist gives an empty id. The change made above must still count as
    // unsaved.
    EXPECT_EQ (engine().savePresetToBank ("no such bank", "Lost", false), "");
    EXPECT_EQ (engine().getCurrentPresetIds(), (PresetIds{ bank, second }))
        << "a refused save leaves everything as it was";
    EXPECT_TRUE (engine().isPresetModified());
    EXPECT_TRUE (engine().saveOverCurrentPreset());

    notices.clear();
    EXPECT_FALSE (engine().loadPreset ({ bank, "missing" }));
    EXPECT_EQ (notices[0], "Corvane: Error loading preset. File probably not found.");
    EXPECT_EQ (engine().getModuleCount (0, 0), 2);

    // A program change loads from the same bank, on the parameter thread, while the message thread waits.
    const int index = store.getPresetIdAt (bank, 0) == first ? 0 : 1;
    midi.addEvent (juce::MidiMessage::programChange (1, index), 0);
    play (0, 0);
    // Running the message loop here lets the load get through; it is given up to a second.
    for (int i = 0; i < 100 && engine().getModuleCount (0, 0) != 1; ++i)
        juce::MessageManager::getInstance()->runDispatchLoopUntil (10);
    EXPECT_EQ (engine().getCurrentPresetIds().preset, first);
}

TEST_F (EnginePresets, KnowsItsPresetWhileThePlayerTidiesUp)
{
    auto& store = jPresetManager::getInstance();
    const auto stage = store.createBank ("Stage"), studio = store.createBank ("Studio");
    engine().savePresetToBank (stage, "Rhythm", true);
    const auto old = engine().savePresetToBank (stage, "Lead", true);
    const auto project = getState();

    // A second processor opened from the same project refers to the same preset. Its changed mix
    // puts the star on its title and not on the first one's.
    jAudioProcessor otherWindow;
    otherWindow.setStateInformation (project.getData(), (int) project.getSize());
    auto& other = otherWindow.getEngine();
    other.setValue ("chain_mix", 0.1, true, true);
    // Joins the first title, cut off before its tip, with the whole second one, so that one
    // comparison covers both engines.
    const auto getTitles = [&]
    {
        return engine().getPresetNameWithModifiedMark().upToFirstOccurrenceOf ("^", false, false) + ", " +
               other.getPresetNameWithModifiedMark();
    };
    const juce::String origin ("^The preset originates from the bank:\n");

    // The preset gets a new id in its new bank. Looking it up by the old pair still finds it, and
    // both engines follow.
    ASSERT_TRUE (store.copyOrMovePreset ({ stage, old }, studio, "", true));
    EXPECT_EQ (getTitles(), "Lead, Lead *" + origin + "Studio");
    auto moved = *store.findPreset ({ stage, old });
    EXPECT_EQ (engine().getCurrentPresetIds(), (PresetIds{ studio, moved.id }));
    // An empty name is shown as "Unnamed preset", in the title as well as in the window's text.
    store.setPresetName (moved, "");
    store.renameBank (*store.findBank (studio), "Home");
    EXPECT_EQ (getTitles(), "Unnamed preset, Unnamed preset *" + origin + "Home");
    EXPECT_EQ (other.getCurrentPresetTitle(), "\"Unnamed preset\" (Bank: \"Home\")");
    store.setPresetName (moved, "1^2");
    EXPECT_EQ (other.getPresetNameWithModifiedMark(), "1^^2 *" + origin + "Home") << "a single one begins the tip";
    store.setPresetName (moved, "Solo");
    // Saving goes to the place the preset was moved to. A count of 1 shows that it was written
    // over and not added a second time.
    EXPECT_TRUE (other.saveOverCurrentPreset());
    EXPECT_EQ (getTitles(), "Solo, Solo" + origin + "Home");
    EXPECT_EQ (store.getPresets (studio).size(), 1u) << "the one that it was";

    // The host brings back what it saved before.
    store.deleteBank (store.findBank (stage)->path);
    other.clearEverythingRelatedToPreset();
    otherWindow.setStateInformation (project.getData(), (int) project.getSize());
    EXPECT_EQ (getTitles(), "Solo, Solo" + origin + "Home");

    notices.clear();
    engine().savePresetToBank (studio, "Clean", true);
    // Takes away the preset that the second engine still has loaded. Saving over it must fail with
    // a message, not bring it back.
    store.deletePreset ({ studio, moved.id });
    EXPECT_TRUE (getTitles().startsWith ("Clean, Unknown name^"));
    EXPECT_FALSE (other.isPresetKnown());
    EXPECT_FALSE (other.saveOverCurrentPreset());
    EXPECT_EQ (notices.size(), 1) << "nothing is written over";
    // The preset is gone but its bank isn't, so place 0 of that bank is loaded, which is now
    // "Clean".
    other.setValue ("LOAD_PRESET_FROM_CURRENT_BANK", 0, false, true);
    EXPECT_EQ (getTitles(), "Clean, Clean" + origin + "Home");

    // A footswitch still does something when the whole bank has gone.
    const auto first = store.createBank ("Another");
    engine().savePresetToBank (first, "Crunch", true);
    store.deleteBank (store.findBank (studio)->path);
    // Puts the new bank in front of the others, since the first bank is where the search goes on
    // when the current one is gone.
    store.setOrder (store.findBank (first)->path.getParentDirectory(), first, store.getBanks().front().getId());
    other.setValue ("LOAD_PRESET_FROM_CURRENT_BANK", 0, false, true);
    EXPECT_EQ (getTitles(), "Crunch, Crunch" + origin + "Another");
}

TEST_F (EnginePresets, ModulePresetsFitTheirModule)
{
    const auto file = getSharedFolder().getChildFile ("module presets/Crunch.kormodule");
    const auto images = getSharedFolder().getChildFile ("presets/customizations");
    std::filesystem::create_directories (images.getFullPathName().toStdString()); // the store may be at it, too
    images.getChildFile ("knob").replaceWithText ("picture");

    auto* module = add (gainModule, 0, 0, 0.5);
    // The property names a picture in the customizations folder, and the preset file has to carry
    // the picture along.
    module->setStateProperty ("cb_knob", "knob");
    // A name that leads out of that folder must not make the saving fail.
    module->setStateProperty ("cb_panel", "../outside");
    ASSERT_TRUE (engine().saveModulePreset (module, file));

    // With the folder gone, the picture found at the end can have come from nowhere but the preset
    // file.
    images.deleteRecursively();
    module->setParameter ("GAIN2", 3.0);
    module->setEnabled (false);
    // A module of another kind at index 1, used below as a target that the preset doesn't fit.
    add (openerA);
    ASSERT_TRUE (engine().loadModulePreset (module, file));
    // Loading may put another module in this place, so the pointer is fetched again before it is
    // used.
    module = engine().getModule (0, 0, 0);
    EXPECT_EQ ((double) module->getParameter ("GAIN2"), 0.5);
    EXPECT_EQ (module->getParameter ("MODULE_FRIENDLY_NAME").toString(), "Crunch");
    EXPECT_FALSE (module->isEnabled()) << "the place in the rig keeps its switch";
    EXPECT_EQ (images.getChildFile ("knob").loadFileAsString(), "picture");

    // Expects the load to fail and returns the reason, without the program's name in front. The
    // list is emptied first, so that the entry read is from this call.
    const auto load = [&] (jcModule* target)
    {
        notices.clear();
        EXPECT_FALSE (engine().loadModulePreset (target, file));
        return notices[0].fromFirstOccurrenceOf (": ", false, false);
    };
    EXPECT_EQ (load (engine().getModule (0, 0, 1)), "UUID does not match this particular module.");

    juce::MemoryBlock data;
    file.loadFileAsData (data);
    // 100 bytes still hold a whole frame with a payload cut short, while 10 are too few for the
    // frame itself. Both are cut from the data read above, as the file is overwritten each time.
    file.replaceWithData (data.getData(), 100);
    EXPECT_EQ (load (module), "Bad payload in module preset.");
    file.replaceWithData (data.getData(), 10);
    EXPECT_EQ (load (module), "Corrupt module preset file.");
    file.replaceWithText ("text that is long enough to be taken for a frame");
    EXPECT_EQ (load (module), "Incorrect module preset version.");
    file.deleteFile();
    EXPECT_EQ (load (module), "Could not read module preset file.");
}

TEST_F (EnginePresets, ARestoredStateForgetsWhatWasTurnedJustBefore)
{
    // The gain of 0.5, mapped over the range from 0 to 1, makes the host's parameter read 0.5 as
    // well.
    auto* const module = add (gainModule, 0, 0, 0.5);
    auto state = module->getStateTree ({});
    juce::ValueTree map ("automationmap");
    map.appendChild (
        { "one", { { "automation_type", 4 }, { "param_map", "GAIN2" }, { "fMin", 0.0 }, { "fMax", 1.0 } } }, nullptr);
    state.appendChild (map, nullptr);
    engine().insertModule (gainModule, 0, 0, 0, true, state);
    const auto saved = getState();

    auto& parameter = *processor.getParameters()[4];
    const auto getGain = [&] { return (double) engine().getModule (0, 0, 0)->getParameter ("GAIN2"); };
    // The turned value is applied on its own way, while the state is restored here. Many rounds
    // give the two the chance to meet in different orders; in none may 0.9 survive.
    for (int i = 0; i < 1000; ++i)
    {
        parameter.setValue (0.9f);
        processor.setStateInformation (saved.getData(), (int) saved.getSize());
        ASSERT_EQ (parameter.getValue(), 0.5f) << i;
        ASSERT_EQ (getGain(), 0.5) << i;
    }
    // Leaves time for a late change that was still under way.
    juce::Thread::sleep (50);
    EXPECT_EQ (getGain(), 0.5) << "and nothing comes later";
    EXPECT_EQ (getState(), saved);
}

TEST_F (EnginePresets, BeginWithTheirOwnEqualiser)
{
    // Makes two states that differ in the frequency of the sixth band: the test tone passes with
    // 19000 and is cut off with 200.
    const auto equalise = [&] (double treble)
    {
        engine().setValue ("outputfilter_enable", 1, true, true);
        engine().setValue ("outputfilter_6_hz", treble, true, true);
        return getState();
    };
    const auto bright = equalise (19000), dull = equalise (200);
    // The lambda keeps its own time, so that the sine runs on from block to block without a jump.
    // At 0.4 radians per sample a cycle takes about 16 samples.
    auto play = [&, time = 0] (int count) mutable
    {
        juce::AudioBuffer<float> block (2, count);
        for (int i = 0; i < count; ++i, ++time)
            for (const int channel : { 0, 1 })
                block.setSample (channel, i, 0.3f * std::sin (0.4f * (float) time));
        processor.processBlock (block, midi);
        return block.getMagnitude (0, count);
    };
    // Going back and forth shows that neither preset keeps the filter of the one before. The first
    // block after each load holds the fade and isn't judged; the second must show the new filter
    // alone.
    for (int i = 0; i < 3; ++i)
    {
        EXPECT_TRUE (engine().setPresetToEngine (dull));
        play (480); // what played before fades out
        EXPECT_LT (play (480), 0.02f);
        EXPECT_TRUE (engine().setPresetToEngine (bright));
        play (480);
        EXPECT_GT (play (480), 0.25f);
    }
}
