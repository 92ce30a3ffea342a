// The demonstration that follows an analysis: the real amplifier and its clone, one after the other.

#include "act/amplifiercloner.h"
#include "act/cliptools.h"
#include "common/userdoor.h"
#include "engine/core/optionstore.h"
#include "storage/sharedfolder.h"

// Ends the measuring runs of one clone. The settled values are kept before anything can fail, and
// the clip is written even if nobody is asked about it. The question needs a single recording, the
// player's consent in the options, a written clip and an open editor; otherwise the sequence goes
// straight on.
void AmplifierCloner::finishDemo()
{
    player.setPhase (Phase::silent);
    keepForPresets (findSettledValues (*running));
    const auto written = writeAbDemoClip();
    if (written.failed())
        notifyUser ("The A/B demo clip could not be written. " + written.getErrorMessage());

    const bool isWanted = isThird() ? readOptionFlag ("AC_demo", true) : getAllowActComboAbDemo();
    if (!clips.isBatch() && isWanted && written.wasOk() && running->editor != nullptr)
        askAboutComparison (false);
    else
        continueBatch();
}

// Closes the current run, for a single recording too, and goes on to the next one. In a batch the
// clone is first saved under the name of its recording, and a failure to save is told but doesn't
// hold up the rest.
void AmplifierCloner::continueBatch()
{
    // Copied before stopSequence, so that nothing below depends on the run that has ended.
    const auto clipFile = running->clipFile;
    stopSequence();
    bool isSaved = false;
    if (clips.isBatch())
    {
        const auto batchProfileName = clipFile.getFileNameWithoutExtension();
        const auto saved = circuit.createFolderModule (batchProfileName);
        isSaved = saved.wasOk();
        if (!isSaved)
            notifyUser ("The clone of " + clipFile.getFileName() + " could not be saved. " + saved.getErrorMessage() +
                        "\nThe recording is unharmed, so it can be cloned again.");
    }
    tellWhyNot (isAnalysing(), importNextClip (Request::clone));
    // While another recording is being analysed the message waits. It also stays away when this
    // clone wasn't saved, and after a single recording, where isSaved remains false.
    if (isSaved && !isAnalysing())
        notifyUser ("The clones are saved by their names. To play one, choose \"Module presets...\", \"Load...\" in the "
                    "menu of this module.");
}

// Silencing the player first also stops a comparison that is still playing. The button labels must
// match the strings in answerAboutComparison, where "Skip" falls to the last branch.
void AmplifierCloner::askAboutComparison (bool isAgain)
{
    player.setPhase (Phase::silent);
    const auto text =
        isAgain && isThird()
            ? juce::String ("Do you wish to play or save this demo clip?")
            : "An A/B demo clip was created for you to compare the original with the simulation. Do you wish to play "
              "it now? You may want to connect your monitors or headphones.\nThe most common differences are due to "
              "gain. If you are not happy with the " +
                  juce::String (isThird()
                                    ? "result, most likely you need only adjust the gain & volume before analysis."
                                    : "simulation, most likely you need only adjust the gain & volume of the "
                                      "simulation.");
    circuit.showRealtimeDialog (
        { .id = "actprofiler_play_demo", .text = text, .button1 = "Skip", .button2 = "Save...", .button3 = "Play" });
}

void AmplifierCloner::answerAboutComparison (const juce::String& answer)
{
    if (answer == "Play")
        playComparison();
    else if (answer == "Save...")
        saveComparison();
    else
        continueBatch();
}

// Plays the clip as it was written, read back from its file at the circuit's rate. If nothing can
// be read, the sequence goes on as if the player had skipped it.
void AmplifierCloner::playComparison()
{
    auto clip = cliptools::loadClipMono (running->demoClipFile->getFile().getFullPathName(), circuit.sampleRate);
    if (clip.length() == 0)
        return continueBatch();

    // Taken before the move below empties the clip: 1323000 samples at 44100 Hz are 30 seconds.
    const double seconds = clip.length() / circuit.sampleRate;
    {
        // The audio thread reads this buffer. Loading is done by now, so the engine is held for
        // the move alone.
        const EngineHold hold (circuit.getModule());
        player.demoClipBuffer = std::move (clip);
    }
    const juce::String id = ClonePlayer::getDialogId (Phase::playback);
    circuit.showRealtimeDialog (
        { .id = id, .text = "A/B comparison between original and simulated amp", .button1 = "Done" });
    // In seconds, as ClonePlayer reports the playback position. The phase starts last, when the
    // dialog for these reports is there.
    circuit.setRealtimeProgress (id, "Playback position", 0.0, seconds, "s");
    setRouting (false, false, false);
    player.setPhase (Phase::playback);
}

void AmplifierCloner::saveComparison()
{
    // The rig needn't be silent while the player looks for a folder.
    const auto source = running->demoClipFile;
    continueBatch();
    // The lambda shares ownership of the temporary file, which would otherwise be deleted with its
    // last owner before a folder is chosen. An empty file means that the player chose none.
    chooseWavToSave ("Save A/B demo audio clip (*.wav)", "coract_democlip_folder", "A-B demo.wav",
                     [source] (const juce::File& file)
                     {
                         if (file != juce::File() && !source->getFile().moveFileTo (file))
                             notifyUser ("The A/B demo clip could not be saved as " + file.getFullPathName() + ".");
                     });
}

// Joins four parts: an announcement, the original, a second announcement and the clone. An
// announcement that isn't installed is an empty buffer and simply drops out. The sounds are
// copies, so the buffers of the run and of the player keep their levels.
juce::Result AmplifierCloner::writeAbDemoClip()
{
    const double rate = circuit.sampleRate;
    const auto seconds = [rate] (double length) { return (int) (length * rate); };
    const auto say = [rate] (const char* name) { return cliptools::loadTemplate (name, rate); };

    const bool isMusic = running->loadedClip.length() > 0, isWholeDemo = !isMusic && !isThird();
    auto original = isMusic ? running->loadedClip : running->recordedDemo;
    if (!isWholeDemo && original.length() > seconds (10.0))
    {
        alignedbuffer<float> beginning;
        // Appending to an empty buffer serves to fade: at 44100 Hz, 441000 samples remain and the
        // last 44100 of them die away.
        cliptools::append (beginning, cliptools::cut (original, 0, seconds (10.0)), 0, seconds (1.0));
        original = std::move (beginning);
    }

    struct Part
    {
        alignedbuffer<float> sound;
        double fadeIn = 0.01;
    };
    Part parts[] = { { say (isWholeDemo ? "say_source_amp.opus" : "say_original_recording.opus") },
                     { std::move (original), isWholeDemo ? 0.1 : 0.01 },
                     { say ("say_modeled_amp.opus") },
                     { player.demo.answer } };
    alignedbuffer<float> clip;
    for (auto& [sound, fadeIn] : parts)
    {
        // Equal RMS keeps a difference in loudness from passing for a difference in tone. It can
        // push peaks far above 1, so the whole clip is scaled to 0.9 afterwards, by one factor
        // that keeps the balance and fits 16 bits.
        cliptools::normaliseToRms (sound, 1.0);
        cliptools::append (clip, sound, seconds (fadeIn), seconds (0.1));
    }
    clip.normaliseToPeak (0.9f);

    const auto name = "act_profiler_" + juce::String (passes.size()) + ".wav";
    // The shared pointer lets saveComparison keep the file beyond this run.
    running->demoClipFile = std::make_shared<juce::TemporaryFile> (
        juce::File::getSpecialLocation (juce::File::tempDirectory).getChildFile (name));
    return cliptools::writeWav (running->demoClipFile->getFile(), clip, rate, 16);
}
