// The wizard that leads from a recording of an amplifier to its clone.

#include "act/cliptools.h"
#include "act/clonecircuit.h"
#include "act/testtone.h"
#include "gui/act/wizard_actprofiler_v3_analyze.h"
#include "gui/act/wizard_actprofiler_v3_finalize.h"
#include "gui/act/wizard_actprofiler_v3_start.h"
#include "gui/editor/editorfixture.h"

namespace
{
// The fields at the end are set up before the constructor body runs, so the module is already in
// the rig when the processor is prepared and the editor opens.
class Wizard : public EditorFixture
{
protected:
    Wizard()
    {
        // The same 48 kHz that writeRecording writes and the same 512 samples per block that
        // play() hands over.
        processor->prepareToPlay (48000.0, 512);
        folder.createDirectory();
        open();
        wait (300);
    }
    ~Wizard() override
    {
        // The editor closes before the folder goes, so that no page is left open on a file that is
        // being deleted.
        close();
        folder.deleteRecursively();
    }

    /** Half a minute of an amplifier with gaps, a click at each end. */
    juce::File writeRecording() const
    {
        juce::AudioBuffer<float> sound (1, 25 * 48000);
        sound.clear();
        juce::Random random (1);
        // Noise of at most 0.2 from second 1 to second 24, counted in half seconds of 24000
        // samples. Each third half second is silent: i = 48000 gives 2 and sounds, i = 72000 gives
        // 3 % 3 = 0 and is a gap. The fixed seed makes every run the same.
        for (int i = 48000; i < 24 * 48000; ++i)
            sound.setSample (0, i, i / 24000 % 3 == 0 ? 0.0f : 0.4f * (random.nextFloat() - 0.5f));
        for (const int click : { 0, sound.getNumSamples() - 1 })
            sound.setSample (0, click, 1.0f);

        const auto file = folder.getChildFile ("amplifier.wav");
        // The writer owns the stream and completes the file when it is destroyed on return, so the
        // caller gets a finished recording.
        std::unique_ptr<juce::AudioFormatWriter> writer (
            juce::WavAudioFormat().createWriterFor (new juce::FileOutputStream (file), 48000.0, 1, 16, {}, 0));
        writer->writeFromAudioSampleBuffer (sound, 0, sound.getNumSamples());
        return file;
    }

    // Pages come up some time after the button, hence the waiting. It throws because an ASSERT
    // can't stand in a function that returns something.
    template <typename Page>
    Page& turnTo (const juce::String& button)
    {
        press (button);
        if (!waitUntil ([this] { return findDialog<Page>() != nullptr; }))
            throw std::runtime_error ((button + " leads to no page").toStdString());
        return *findDialog<Page>();
    }

    void openWizard()
    {
        mouse.click (getControl (module, "iOpenCloningWizard"));
        // A failed ASSERT leaves this helper but not the test that called it.
        ASSERT_TRUE (waitUntil ([this] { return findDialog<wizard_actprofiler_v3_start>() != nullptr; }));
    }

    void load (const juce::File& clip)
    {
        press ("LOAD CLIP");
        chooseFile (clip);
        wait (50);
    }

    /** What is heard of a player within a second. */
    float play()
    {
        juce::AudioBuffer<float> block (2, 512);
        juce::MidiBuffer noMidi;
        juce::Random random (2);
        float loudest = 0;
        // 94 blocks of 512 are 48128 samples, a little more than a second. processBlock writes its
        // output over the input, so the noise is made anew for each block.
        for (int i = 0; i < 94; ++i)
        {
            for (int n = 0; n < 512; ++n)
                for (int channel = 0; channel < 2; ++channel)
                    block.setSample (channel, n, 0.2f * (random.nextFloat() - 0.5f));
            processor->processBlock (block, noMidi);
            loudest = block.getMagnitude (0, 512); // the last block counts
            wait (1);
        }
        return loudest;
    }

    CloneCircuit& getCloner() { return getCloner (module); }
    // Takes the first circuit in which CloneCircuit::find sees a cloner. It looks again at each
    // call, so no test holds on to a circuit that has been replaced.
    static CloneCircuit& getCloner (jcModule& owner)
    {
        for (auto* const circuit : owner.getCircuits())
            if (auto* const cloner = CloneCircuit::find (*circuit))
                return *cloner;
        throw std::runtime_error ("nothing clones");
    }

    // This gives only an unused name in the temporary directory; the constructor makes a folder of
    // it.
    const juce::File folder = juce::File::createTempFile ("clips");
    jcModule& module = add ("Rig Mirror", jEngineGUI::amps);
};
} // namespace

TEST_F (Wizard, LeadsFromTheKindOfAmplifierToTheName)
{
    openWizard();
    // Set to 0 before the page is turned, so the 1 that is found afterwards shows that the wizard
    // wrote its own position into the module.
    module.handleParameter ("CHARACTER", 0, false);
    turnTo<wizard_actprofiler_v3_analyze> ("Continue...");
    EXPECT_EQ ((int) module.getParameter ("CHARACTER"), 1) << "the knob says where it stands";
    EXPECT_TRUE (findButton ("GUITAR")->isEnabled());
    EXPECT_FALSE (findButton ("BASS")->isEnabled());
    EXPECT_FALSE (findButton ("FINALIZE...")->isEnabled());
    turnTo<wizard_actprofiler_v3_start> ("BACK");
    press ("Cancel");
    EXPECT_EQ (findDialog(), nullptr);

    openWizard();
    // Answers in place of the page, which leads straight to the naming page without any recording.
    findDialog()->closeWithResult ("jControl", "finalize");
    auto* const name =
        findComponent<juce::TextEditor> ([this] (auto& field) { return findDialog()->isParentOf (&field); });
    ASSERT_NE (name, nullptr);
    name->setText ("The one from the attic");
    press ("DONE");
    EXPECT_EQ (module.getParameter ("MODULE_FRIENDLY_NAME").toString(), "The one from the attic");
    EXPECT_TRUE (module.getParameter ("text_and_vector_colour").isVoid()) << "nobody asked for black letters";
}

TEST_F (Wizard, DressesTheCloneAtOnce)
{
    openWizard();
    findDialog()->closeWithResult ("jControl", "finalize");
    press ("KNOB BACK...");
    wait (300);
    using Key = juce::KeyPress;
    // The menu is the modal component. Two steps down and return choose its second line, the first
    // that names a picture.
    for (const int code : { Key::downKey, Key::downKey, Key::returnKey }) // the first line stands for none
        juce::Component::getCurrentlyModalComponent()->keyPressed (Key (code));
    ASSERT_TRUE (waitUntil ([this] { return module.getParameter ("ck_back").toString().isNotEmpty(); }));
    press ("DONE");
    // The choice has to reach the panel that is drawn and not just the module's parameter.
    EXPECT_TRUE (waitUntil (
        [this] { return getPanel (module).knobs.background == module.getParameter ("ck_back").toString(); }));
}

TEST_F (Wizard, PlaysOriginalAndCloneUntilThePlayerHasHeardEnough)
{
    openWizard();
    press ("Continue...");
    module.handleParameter ("CHARACTER", 0, false);
    load (writeRecording());
    // The three buttons appear one after the other while the analysis is still running; the last
    // answer ends it.
    for (const auto* const answer : { "Play", "Done", "Skip" })
    {
        // Every round lasts as long as waitUntil is willing to wait, and the test gives up after
        // the fortieth round in vain.
        int patience = 40; // it takes as long as the machine is busy
        while (!waitUntil ([&] { return findButton (answer) != nullptr; }))
            ASSERT_GT (--patience, 0) << answer;
        EXPECT_TRUE (getCloner().isAnalysing());
        press (answer);
    }
    EXPECT_FALSE (getCloner().isAnalysing());
    EXPECT_TRUE (findButton ("FINALIZE...")->isEnabled());

    // A look at the other kinds leaves the clone as it is.
    genericlistener& start = turnTo<wizard_actprofiler_v3_start> ("BACK");
    // Turning the knob to 5 changes the module at once, but Cancel must bring back the 0 with
    // which the clone was made.
    start.say ({}, "POSITION", 5, {});
    EXPECT_EQ ((int) module.getParameter ("CHARACTER"), 5);
    press ("Cancel");
    EXPECT_EQ ((int) module.getParameter ("CHARACTER"), 0);
}

TEST_F (Wizard, TellsWhyARecordingCantBeUsed)
{
    openWizard();
    auto& page = turnTo<wizard_actprofiler_v3_analyze> ("Continue...");
    // It has the name of a recording but holds plain text, so it fails when it is read. The page
    // must then offer loading again, name the file and leave the rig playing.
    const auto broken = folder.getChildFile ("broken.wav");
    broken.replaceWithText ("no sound");
    load (broken);
    EXPECT_TRUE (findButton ("LOAD CLIP")->isEnabled());
    EXPECT_NE (findComponent<juce::Label> (
                   [&] (juce::Label& label)
                   { return page.isParentOf (&label) && label.getText().containsIgnoreCase ("broken"); }),
               nullptr);
    EXPECT_GT (play(), 0.0f);
}

TEST_F (Wizard, WhoeverLeavesItHearsTheRigAgain)
{
    const auto recording = writeRecording();
    // Closing the editor comes second, because the next round would need it to open the wizard.
    // The module outlives the editor, so its cloner can still be asked afterwards.
    for (const bool closesEditor : { false, true })
    {
        openWizard();
        turnTo<wizard_actprofiler_v3_analyze> ("Continue...");
        load (recording);
        ASSERT_TRUE (waitUntil ([this] { return getCloner().isAnalysing(); })) << door->heard.joinIntoString ("; ");
        EXPECT_FALSE (findButton ("CANCEL")->isEnabled());

        if (closesEditor)
            close();
        else
            findDialog()->closeDone(); // a click beside the page
        EXPECT_FALSE (getCloner().isAnalysing());
        // The input reaches 0.1, so a rig that plays again is well above this limit.
        EXPECT_GT (play(), 0.001f);
    }
    // After leaving with the editor, a new editor must be able to open the wizard once more.
    open();
    wait (300);
    openWizard();
}

/** Without pages: the editor shows how far it is. */
TEST_F (Wizard, TheFirstProfilerDoesWithoutIt)
{
    const auto take = folder.getChildFile ("Attic.wav");
    auto tones = testtone::make (false);
    // Whatever is beyond 0.125 ends at full scale: 0.2 becomes 1.6 and is cut to 1.0. This brings
    // about the notice that is expected below.
    for (auto& x : tones)
        x = juce::jlimit (-1.0f, 1.0f, 8.0f * x); // the recorder was too loud
    ASSERT_TRUE (cliptools::writeWav (take, tones, testtone::sampleRate, 24).wasOk());
    // The fixture's own module goes too, so the rest of the test speaks to profiler instead.
    getEngine().clearEverythingRelatedToPreset();
    auto& profiler = add ("Amp Profiler", jEngineGUI::amps);
    wait (300);
    // Must be set before the click, so that a question asked on the way finds its answer, the
    // first button.
    door->answer = [] (const UserQuestion&) { return 0; };
    mouse.click (getControl (profiler, "iConcludeLiveTest"));
    chooseFile (take);
    ASSERT_TRUE (waitUntil ([&] { return getCloner (profiler).isAnalysing(); })) << door->heard.joinIntoString ("; ");
    // The clone is named after the file, without its extension.
    EXPECT_EQ (profiler.getParameter ("MODULE_FRIENDLY_NAME").toString(), "Attic");
    EXPECT_TRUE (door->heard.joinIntoString ("; ").contains ("clipped"));
    ASSERT_TRUE (waitUntil ([this] { return findButton ("Cancel") != nullptr; }));
    press ("Cancel");
    // The analysis may take a moment to stop after Cancel, so this waits instead of asking once.
    EXPECT_TRUE (waitUntil ([&] { return !getCloner (profiler).isAnalysing(); }));
    EXPECT_GT (play(), 0.001f);
}

TEST_F (Wizard, GoesWithItsModule)
{
    const auto recording = writeRecording();
    openWizard();
    press ("Continue...");
    load (recording);
    ASSERT_TRUE (waitUntil ([this] { return getCloner().isAnalysing(); }));
    // The module is removed in the middle of its analysis and must not be touched from here on.
    // Its dialog has to go with it, and the next amplifier must still sound.
    getEngine().clearEverythingRelatedToPreset();
    wait (300);
    EXPECT_EQ (findDialog(), nullptr);
    add ("Jackdaw 15", jEngineGUI::amps);
    EXPECT_GT (play(), 0.001f);
}
