// What a cloning circuit is asked for by name, and the player's commands.

#include "act/amplifiercloner.h"

#include "act/cliptools.h"
#include "act/testtone.h"
#include "common/safepaths.h"
#include "common/userdoor.h"
#include "storage/sharedfolder.h"

namespace
{
constexpr auto instrumentOption = "ActComboPersistentProfile", useInstrumentOption = "ActComboPersistentProfileUse";
constexpr auto unknownRate = "The target sample rate is unknown so the sequence can't start.";

/** Buttons of the front panel. They come back up by themselves, so that a saved preset presses none. */
const juce::StringArray& getCommands (knobfitting::Rules generation)
{
    // The generation decides which names count as commands. parameterChanged() finds no index for
    // a name that is not in its list, so iInitiateStaticTest does nothing on the third generation
    // although runCommand() has a branch for it.
    static const juce::StringArray first{ "iInitiateStaticTest", "iInitiateStaticTestRefine", "iInitiateLiveTest",
                                          "iConcludeLiveTest" };
    static const juce::StringArray third{
        "iOpenCloningWizard", "getFilesAndProcess", "createAndSaveLiveWavefileGuitar", "createAndSaveLiveWavefileBass",
        "iInitiateLiveTest",  "iConcludeLiveTest",  "iInitiateStaticTestRefine"
    };
    return generation == knobfitting::Rules::first ? first : third;
}
} // namespace

// Guards the choice of amplifier while the wizard is open: the character is noted at the beginning
// and compared with the module's own at the end. It holds a plain reference, so it must not
// outlive its cloner.
class AmplifierCloner::wizard : public circuitwizardcallback
{
public:
    explicit wizard (AmplifierCloner& c) : circuitwizardcallback (c), cloner (c) {}
    void wizardBegins() override { cloner.rememberCharacter(); }
    void wizardEnded() override
    {
        // Whoever only looked at the other kinds of amplifiers keeps his clone as it was. Before there is one, the
        // choice waits for the recording.
        if (cloner.hasState() && cloner.character != cloner.circuit.getModuleParameter ("CHARACTER"))
            cloner.circuit.setModuleParameter ("CHARACTER", cloner.character, true, true);
        // The panel is refreshed whether or not the character had to be put back.
        cloner.circuit.refreshModulePanel();
    }

private:
    AmplifierCloner& cloner;
};

AmplifierCloner::AmplifierCloner (II_circuit& owner, Rules generationOfCircuit)
    : circuit (owner), generation (generationOfCircuit), player (owner)
{
    circuit.getModule()->setNotifiesAlways (true);
}

AmplifierCloner::~AmplifierCloner()
{
    // The wizard goes here and not with the members, because it refers to this cloner, and members
    // declared after it, such as the character, would be destroyed before it.
    running = nullptr;
    stopTimer();
    pages.reset();
}

// Parameters

void AmplifierCloner::declareParameters()
{
    circuit.declareParameter ("fZpeakHz", 115.0, false);
    circuit.declareParameter ("fZpeakDb", 12.0, false);
    circuit.declareParameter ("fZpeakQ", 2.0, false);
    for (const auto* control : { "iPrimaryGainEngaged", "iSecondaryGainEngaged", "iMasterEngaged", "iNoisegateEngaged",
                                 "iBassEngaged", "iMidEngaged", "iTrebleEngaged" })
        circuit.declareParameter (control, 0, false);
    // Each command starts at 0, the same value to which runCommand() returns it after a press.
    for (const auto& command : getCommands (generation))
        circuit.declareParameter (command, 0, true);

    // A new profiler goes on with the instrument that was chosen last, in any module.
    circuit.declareParameter ("cGuitarProfile", readOptionString (instrumentOption, {}), true);
    circuit.declareParameter ("bUsesGuitarProfile", readOptionFlag (useInstrumentOption, false) ? 1 : 0, true);
}

// Channel 2 has it in both generations; the other one is channel 4 on the third and channel 3 on
// the first. So channel 3 gives true on the first and false on the third.
bool AmplifierCloner::hasSecondaryGain() const
{
    const int channel = getChannel();
    return channel == 2 || channel == (isThird() ? 4 : 3);
}

bool AmplifierCloner::isReadyToBegin() const
{
    // One engaged control is enough, but the secondary gain counts only where the channel has one.
    // With nothing but that engaged on channel 1 the answer is false, and startStaticTest() asks
    // before it goes on.
    return isEngaged ("iPrimaryGainEngaged") || isEngaged ("iMasterEngaged") ||
           (isEngaged ("iSecondaryGainEngaged") && hasSecondaryGain());
}

// Compares names without regard to case and answers flags as 1 or 0. A name that falls through all
// tests gives void, which tells the circuit to look among its ordinary parameters.
juce::var AmplifierCloner::getReadOut (const juce::String& name)
{
    const auto is = [&] (const char* wanted) { return name.equalsIgnoreCase (wanted); };
    // Needs both an active match and the clone phase, so it reads 0 while the player is in another
    // phase, even if a clone exists.
    if (is ("ACT_IS_ENABLED_AND_RUNNING"))
        return player.matcher.isMatchingActive() && player.getPhase() == Phase::clone ? 1 : 0;
    if (is ("IS_READY_TO_BEGIN"))
        return isReadyToBegin() ? 1 : 0;
    if (is ("ENABLE_SEC_ENG_BUTTON"))
        return getChannel() == 2 || (isThird() && getChannel() == 4) ? 1 : 0;
    if (is ("ENABLE_NOISEGATE_BUTTON"))
        return getChannel() == 2 ? 1 : 0;
    if (is ("iCanRefineStatic"))
        return iterationClipPath.isNotEmpty() ? 1 : 0;
    // On the first generation this name falls through to void.
    if (isThird() && is ("FETCH_TARGET"))
        return targetFetch.fetch (player.matcher.getLoadedProfile().get(), circuit.sampleRate);

    // Which controls of the panel have a say on the present channel
    if (is ("ENABLE_GAIN_PRIMARY") || is ("ENABLE_MASTER"))
        return 1;
    if (is ("ENABLE_GAIN_SECONDARY"))
        return isEngaged ("iSecondaryGainEngaged") && hasSecondaryGain() ? 1 : 0;
    if (is ("ENABLE_NOISEGATE"))
        return isEngaged ("iNoisegateEngaged") && (getChannel() == 2 || (!isThird() && getChannel() == 3)) ? 1 : 0;
    return {};
}

void AmplifierCloner::parameterChanged (const juce::String& name, const juce::var& value)
{
    // The search ignores case and gives -1 for other names. The index is kept instead of the name,
    // so that runCommand() gets the spelling of the list and can compare exactly.
    const int command = getCommands (generation).indexOf (name, true);
    const bool isStep =
        name.startsWith ("actprofiler_") || name == "act_profiler_demo_playback" || name == "iInitiateStaticTest_2";
    const bool isInstrument = name.equalsIgnoreCase ("cGuitarProfile") || name.equalsIgnoreCase ("bUsesGuitarProfile");
    // Most parameters of the module are no business of the cloner and end here, before anything is
    // queued.
    if (command < 0 && !isStep && !isInstrument)
        return;

    // Name and value are copied because the call may run later, when the caller's references are
    // gone. It runs at once on the message thread, or where there is no message manager to queue
    // it.
    const auto act = [this, name, value, command, isStep]
    {
        if (command >= 0)
            runCommand (getCommands (generation)[command], value);
        else if (isStep)
            finishStep (name, value.toString());
        else
            rememberInstrument (name, value);
    };
    // A pedal board presses buttons too, on a thread of its own.
    if (auto* const messages = juce::MessageManager::getInstanceWithoutCreating();
        messages == nullptr || messages->isThisTheMessageThread())
        act();
    else
        juce::MessageManager::callAsync (
            [cloner = juce::WeakReference<CloneCircuit> (this), act]
            {
                // The circuit may have been deleted while the call was waiting. The copied this
                // pointer may be used only after this test.
                if (cloner != nullptr)
                    act();
            });
}

void AmplifierCloner::runCommand (const juce::String& command, const juce::var& value)
{
    // The button comes up before anything else happens, also when the command turns out to be
    // impossible. The press itself is still in value, and any value but 1, such as the 0 of a
    // release, ends here.
    circuit.declareParameter (command, 0, true);
    if ((int) value != 1)
        return;

    if (command == "iOpenCloningWizard")
    {
        // The pages are made at the first opening and used again until closeWizard() drops them.
        if (pages == nullptr)
            pages = std::make_unique<wizard> (*this);
        pages->openWizard();
    }
    else if (command == "getFilesAndProcess")
        chooseRecordedClips (tellWhyNot);
    else if (command == "iInitiateLiveTest" || command.startsWith ("createAndSaveLiveWavefile"))
        writeTestToneClip (command.endsWith ("Bass"), {});
    else if (command == "iConcludeLiveTest")
        loadLiveClip();
    else if (command == "iInitiateStaticTest")
        startStaticTest();
    else if (command == "iInitiateStaticTestRefine")
        refineLastClip();
}

void AmplifierCloner::startStaticTest()
{
    if (isReadyToBegin())
        return chooseRecordedClips (tellWhyNot);

    // The id of the dialog is one of the names that parameterChanged() takes for a step, so an
    // answer under that name ends in finishStep() and not in runCommand().
    circuit.showRealtimeDialog (
        { .id = "iInitiateStaticTest_2",
          .text = "You have not set any of the GAIN, VOLUME or MASTER controls.\n\nTo increase the quality of the "
                  "profile, please engage & set the controls to match the sound of the recording. The positions need "
                  "only be approximate.",
          .button1 = "Cancel",
          .button2 = "Continue like this" });
}

void AmplifierCloner::refineLastClip()
{
    // Does nothing without an earlier clip or while an analysis is running. tellWhyNot() ignores
    // its first argument, so it doesn't matter whether that is read before or after the import.
    if (iterationClipPath.isNotEmpty() && !isAnalysing())
        tellWhyNot (isAnalysing(), importClip (iterationClipPath, Request::refine));
}

void AmplifierCloner::tellWhyNot (bool, const juce::String& reason)
{
    // An empty reason stands for success and shows nothing.
    if (reason.isNotEmpty())
        notifyUser (reason);
}

// Files

void AmplifierCloner::chooseFile (const juce::String& title, const juce::String& folderKey, const juce::String& name,
                                  int flags, std::function<void (const juce::Array<juce::File>&)> whenChosen)
{
    // Opens the chooser and returns at once; the answer comes through whenChosen. That gets an
    // empty array when the player cancels, so every caller has to deal with one. If the cloner is
    // gone by then, it isn't called at all.
    const auto folder = cliptools::readLastFolder (folderKey);
    const bool isSaving = (flags & juce::FileBrowserComponent::saveMode) != 0;
    auto* const window = getCloneWindow();
    // The chooser gets only a bare pointer to the preview. The callback holds a share in it, which
    // keeps the preview alive for as long as the callback exists.
    const std::shared_ptr<juce::FilePreviewComponent> preview (
        window != nullptr && !isSaving ? window->createAuditionPreview (circuit.getEngineListener()) : nullptr);

    // The chooser is a member because it has to outlive this method while its window is open.
    chooser.reset (new juce::FileChooser (title, name.isNotEmpty() ? folder.getChildFile (name) : folder,
                                          isSaving ? "*.wav" : "*.wav;*.ogg;*.opus", false, false,
                                          circuit.getGuiComponent()));
    chooser->launchAsync (
        flags | juce::FileBrowserComponent::canSelectFiles,
        [cloner = juce::WeakReference<CloneCircuit> (this), folderKey, whenChosen,
         preview] (const juce::FileChooser& closed)
        {
            const auto files = closed.getResults();
            if (cloner == nullptr)
                return;
            // The folder is remembered under its own key for each purpose, and cancelling leaves
            // it as it was.
            if (!files.isEmpty())
                writeOptionString (folderKey, files[0].getParentDirectory().getFullPathName());
            whenChosen (files);
        },
        preview.get());
}

/** The question about an older file is asked for the name that is really written. */
void AmplifierCloner::chooseWavToSave (const juce::String& title, const juce::String& folderKey,
                                       const juce::String& suggestedName,
                                       std::function<void (const juce::File&)> whenChosen)
{
    // Hands over the file to write, or an empty File when the player gives up.
    chooseFile (title, folderKey, suggestedName, juce::FileBrowserComponent::saveMode,
                [=, this, cloner = juce::WeakReference<CloneCircuit> (this)] (const juce::Array<juce::File>& files)
                {
                    if (files.isEmpty())
                        return whenChosen ({});
                    // The extension is settled before the test for an older file: a choice of
                    // "tones.mp3" becomes "tones.wav", and it is that name which must be free.
                    const auto file = files[0].withFileExtension ("wav");
                    if (!file.exists())
                        return whenChosen (file);
                    askUser (
                        { "Corvane", file.getFileName() + " exists already. Replace it?", { "Replace", "Cancel" } },
                        [=, this] (int button)
                        {
                            if (cloner == nullptr)
                                return;
                            // Cancel refuses only this name, so the chooser opens again with the
                            // same suggestion. A question closed without either button gives up
                            // the saving.
                            if (button == 1)
                                return chooseWavToSave (title, folderKey, suggestedName, whenChosen);
                            whenChosen (button == 0 ? file : juce::File());
                        });
                });
}

// Runs in three steps, each started by the answer to the one before: the notice, the choice of a
// file, and the saving.
void AmplifierCloner::writeTestToneClip (bool forBass, std::function<void (bool)> whenDone)
{
    // Uses nothing of the cloner, only the copied flag and callback.
    const auto save = [forBass, whenDone] (const juce::File& file)
    {
        bool wasSaved = false;
        if (file != juce::File())
        {
            // A clip without samples means that there were no test recordings to build it from.
            // This becomes a failure with its own text, so no empty file is written.
            const auto clip = testtone::make (forBass);
            const auto written = clip.length() > 0 ? cliptools::writeWav (file, clip, testtone::sampleRate, 24)
                                                   : juce::Result::fail ("The data folder holds no test recordings.");
            wasSaved = written.wasOk();
            if (!wasSaved)
                notifyUser ("The test tones could not be saved. " + written.getErrorMessage());
        }
        // Cancelling reports false as a failure does, but without a message. The test is needed
        // because the buttons of the panel pass no callback, and calling an empty std::function
        // throws.
        if (whenDone)
            whenDone (wasSaved);
    };
    // A notice that is still open when the file chooser comes could not be closed any more.
    askUser ({ "Corvane",
               "An audio file containing various test tones will be saved. Please play this file (using your favourite "
               "DAW) through the amp to be tested. At the same time, record the output of the amp with a mic of your "
               "choice. When done, please import the recorded file to proceed with software amp modeling.",
               { "OK" } },
             [this, cloner = juce::WeakReference<CloneCircuit> (this), forBass, save] (int)
             {
                 if (cloner != nullptr)
                     chooseWavToSave ("Save wave clip (*.wav)", "coract_save_live_clip",
                                      forBass ? "Bass test tones.wav" : "Guitar test tones.wav", save);
             });
}

void AmplifierCloner::chooseRecordedClips (Decision whenDecided)
{
    // Written as a negation so that NaN is refused along with zero and negative rates.
    if (!(circuit.sampleRate > 0.0))
        return whenDecided (false, unknownRate);

    chooseFile (isThird() ? "Load audio file containing the desired amp sound."
                          : "Load audio file containing only the desired amp sound.",
                "coract_import_folder", {},
                juce::FileBrowserComponent::openMode | juce::FileBrowserComponent::canSelectMultipleItems,
                [this, whenDecided] (const juce::Array<juce::File>& files)
                {
                    // An empty choice is passed on as well, so whenDecided hears of a cancelled
                    // chooser too. The bare this is good here because chooseFile() has tested its
                    // weak reference before calling.
                    juce::StringArray paths;
                    for (const auto& file : files)
                        paths.add (file.getFullPathName());
                    analyseClips (paths, whenDecided);
                });
}

void AmplifierCloner::analyseClips (const juce::StringArray& paths, Decision whenDecided)
{
    // Compared before forgetClips(), so that the answer can't depend on what is dropped there.
    // Only a single file can count as loaded again; a batch is always cloned afresh.
    const bool isLoadedAgain = paths.size() == 1 && paths[0] == iterationClipPath;
    forgetClips();
    clips = ClipQueue (paths);
    // The import has its own statement because the order in which arguments are evaluated is not
    // fixed: isAnalysing() must be asked after it, to tell whether the sequence has started.
    const auto problem = importNextClip (isLoadedAgain ? Request::cloneAgain : Request::clone);
    whenDecided (isAnalysing(), problem);
}

void AmplifierCloner::analyseTestRecording (const juce::File& file, Decision whenDecided)
{
    // This recording goes straight to importClip() and not through the queue, so the clips of an
    // earlier batch are dropped first.
    forgetClips();
    const auto problem = importClip (file, Request::cloneTestTones);
    whenDecided (isAnalysing(), problem);
}

void AmplifierCloner::loadLiveClip()
{
    // Tested before the question, so that nobody picks a file for an analysis that can't start.
    if (!(circuit.sampleRate > 0.0))
        return notifyUser ("Unknown sample rate. Please make sure audio is running.");

    // Holds a bare this, so it is called only after the answer below has found the cloner alive.
    const auto choose = [this]
    {
        chooseFile ("Load wave clip (*.wav)", "coract_load_live_clip", {}, juce::FileBrowserComponent::openMode,
                    [this] (const juce::Array<juce::File>& files)
                    {
                        if (!files.isEmpty())
                            analyseTestRecording (files[0], tellWhyNot);
                    });
    };
    askUser (
        { "Corvane",
          "When importing a recording that is based on the test tones created by this module, the best results are "
          "usually achieved when mimicking the various Gain & Tone controls between the hardware and the "
          "module's front panel.\n\nContinue with the controls at current settings?",
          { "Yes", "No" } },
        [cloner = juce::WeakReference<CloneCircuit> (this), choose] (int button)
        {
            if (cloner != nullptr && button == 0)
                choose();
        });
}

// The player's instrument

void AmplifierCloner::rememberInstrument (const juce::String& name, const juce::var& value)
{
    // Kept as options outside the preset, from which declareParameters() takes the starting values
    // of the next profiler.
    if (name.equalsIgnoreCase ("cGuitarProfile"))
        writeOptionString (instrumentOption, value.toString());
    else
        writeOptionFlag (useInstrumentOption, (int) value == 1);
    // The path is not needed here. The call renders the filtered template now, so that a later
    // analysis finds it ready.
    getTestTonePath (true);
}

/** What the simulation plays for a recording of unknown music. */
juce::File AmplifierCloner::getTestTonePath (bool isNew)
{
    // The bass template belongs to channel 3 of the third generation; all else gets the guitar
    // one.
    const auto standard = cliptools::getTemplateFile (isBassAmplifier() ? "basstest.opus" : "test.opus");
    if (!isEngaged ("bUsesGuitarProfile"))
        return standard;

    const auto name = circuit.getParameterRaw ("cGuitarProfile").toString();
    // The name becomes part of two file names, so it has to be one that safeName() leaves
    // unchanged. Empty names, those beginning with '<' and those containing '|' don't count as
    // instruments.
    const bool isName =
        name.isNotEmpty() && !name.startsWithChar ('<') && !name.containsChar ('|') && safeName (name) == name;
    const auto profile =
        isName ? getSharedFile ("profiles/input_options").getChildFile (name + ".actprofile") : juce::File();
    // An unusable name leads here too, as an empty File never exists.
    if (!profile.existsAsFile())
    {
        // A proper name whose profile has disappeared also switches the option off. Without a
        // proper name the option stays on and only the name is cleared, so the player can still
        // choose one.
        if (isName)
            circuit.declareParameter ("bUsesGuitarProfile", 0, true);
        circuit.declareParameter ("cGuitarProfile", "", true);
        return standard;
    }

    // Each pair of template and instrument has its own file beside the template: test.opus and an
    // instrument "Strat" give test.opus.Strat.wav.
    const auto filtered = standard.getSiblingFile (standard.getFileName() + "." + name + ".wav");
    // Either source being newer makes the file old. A file that doesn't exist yet has the time 0,
    // so it counts as old and is rendered.
    const bool isOld = filtered.getLastModificationTime() <
                       std::max (standard.getLastModificationTime(), profile.getLastModificationTime());
    // Without a rendering the analysis can still go on with the plain template.
    if ((isNew || isOld) && !renderProfiledTemplate (standard, profile, filtered))
        return standard;
    return filtered;
}

/** Makes the guitar of a template sound like the player's. */
bool AmplifierCloner::renderProfiledTemplate (const juce::File& source, const juce::File& profile,
                                              const juce::File& target)
{
    constexpr double rate = 96000.0;
    auto samples = cliptools::loadClipMono (source.getFullPathName(), rate);
    if (samples.length() == 0)
        return false;

    frequencymatcher matcher ("coract_rack");
    // The template's own spectrum is gathered on one side and the instrument's profile loaded on
    // the other. Both must be there before computeMatch() can derive the filter that leads from
    // the first to the second.
    matcher.beginRecordedProfile (rate, 10.0, -120.0);
    for (const float x : samples)
        matcher.getRecordedProfile()->addSample (x);
    matcher.beginLoadedProfile (rate, profile.getFullPathName());
    matcher.computeMatch (1.0, matchingfilter::usualSmoothing, rate, nullptr, true);
    const auto filter = matcher.getMatchingFilter();
    // Leaves before anything is written, so an earlier rendering stays untouched.
    if (filter == nullptr || !filter->isLoaded())
        return false;
    for (auto& x : samples)
        x = filter->processSample (x, 0);
    // The filter may lift peaks beyond full scale, which a 24-bit file could not hold. A peak of
    // 2.0 halves all samples, which leaves the tone as it is.
    samples.normaliseToPeak (1.0f);

    const auto written = cliptools::writeWav (target, samples, rate, 24);
    if (written.failed())
        notifyUser ("The test recording for your instrument could not be saved. " + written.getErrorMessage());
    // On false, getTestTonePath() returns the standard template, so the message is all that the
    // player notices of the failure.
    return written.wasOk();
}
