#pragma once

#include "act/circuitwizardcallback.h"
#include "act/clipmarkers.h"
#include "act/clipqueue.h"
#include "act/cloneplayer.h"
#include "act/knobfitting.h"
#include "act/sectionanalysis.h"
#include "act/spectrumfetch.h"
#include "act/storedmatch.h"
#include "common/windowowner.h"

/** Clones a real amplifier on the simulated one of its module. It plays the test recording through the simulation again
    and again, and turns the gain until both answer the playing alike; then it corrects the tone. Everything but
    processSample() belongs to the message thread, which hears of the end of each run. */
class AmplifierCloner : public CloneCircuit, private juce::Timer
{
public:
    using Rules = knobfitting::Rules;

    AmplifierCloner (II_circuit& owner, Rules generationOfCircuit);
    ~AmplifierCloner() override;

    // The circuit's own part
    void declareParameters();
    void applyParameters();
    void initFromParameters();
    void parameterChanged (const juce::String& name, const juce::var& value);
    /** Void for names that are no read-outs. */
    juce::var getReadOut (const juce::String& name);
    /** While the analysis tries other settings, a preset keeps the old clone, or the new one once that is ready. */
    juce::NamedValueSet getValuesAtRest() const;
    bool hasState() const { return player.matcher.isMatchingActive(); }
    void getState (juce::MemoryBlock& destination);
    void setState (const juce::MemoryBlock& source) { storedMatch.read (source); }
    /** The impedance of the real loudspeaker, as power stages want to hear of it under that name. */
    juce::String buildSpeakerImpedanceEq() const;
    static constexpr auto speakerImpedance = "SpeakerImpedanceGen2";
    float processSample (float x) { return player.process (x); }

    // As the wizard and tools see it
    II_circuit& getCircuit() override { return circuit; }
    void chooseRecordedClips (Decision whenDecided) override;
    void analyseClips (const juce::StringArray& paths, Decision whenDecided) override;
    void analyseTestRecording (const juce::File& file, Decision whenDecided) override;
    void writeTestToneClip (bool forBass, std::function<void (bool)> whenDone) override;
    bool isAnalysing() const override { return running != nullptr; }
    void cancelAnalysis() override;
    void closeWizard() override { pages.reset(); }
    const std::vector<Pass>& getPasses() const override { return passes; }

private:
    using Phase = ClonePlayer::Phase;
    class wizard;

    // Commands
    void runCommand (const juce::String& command, const juce::var& value);
    void startStaticTest();
    void refineLastClip();
    void loadLiveClip();
    void rememberInstrument (const juce::String& name, const juce::var& value);
    /** For those who have no better place to show the reason. */
    static void tellWhyNot (bool isRunning, const juce::String& reason);

    // Recordings
    enum class Request
    {
        clone,
        cloneAgain,     ///< the one that was loaded last: whoever has set the gain by ear keeps it
        cloneTestTones, ///< a recording of anything else won't do
        refine          ///< the tone of the last clone, with the gain as it is
    };
    /** These two return why it didn't work, or nothing. */
    juce::String importNextClip (Request request);
    juce::String importClip (const juce::File& file, Request request);
    void forgetClips();
    void findSpeakerResonance();
    void setSpeakerResonance (double hz);
    juce::File getTestTonePath (bool isNew);
    static bool renderProfiledTemplate (const juce::File& source, const juce::File& profile, const juce::File& target);

    // The sequence
    struct Material
    {
        alignedbuffer<float> response, dynamics, demo;
        juce::String profileName;
        double thresholdDb = -36.0;
        bool needsStreaming = false, isForBass = false;
    };
    Material loadTestTones (const ClipSections& sections) const;
    Material loadOtherMusic();
    /** The analysis of one recording, and all that is only known until its end. */
    struct Sequence
    {
        juce::File clipFile;
        bool refining = false, isForBass = false;
        double sampleRate = 0.0;
        struct Settings
        {
            knobfitting::Knobs knobs;
            juce::var speakerHz, name, level;
        };
        Settings before; ///< of the old clone, which comes back unless there is a new one
        juce::WeakReference<juce::Component> editor; ///< null from the start where there is none

        alignedbuffer<float> loadedClip;   ///< empty for a recording of the test tones,
        alignedbuffer<float> recordedDemo; ///< of which this is the demonstration
        std::unique_ptr<sectionanalysis> recordedAnalysis;
        std::vector<knobfitting::Knobs> passKnobs;
        bool isMatched = false; ///< there is a new clone
        /** Other players and programs on this machine have theirs beside it. */
        std::shared_ptr<juce::TemporaryFile> demoClipFile;
    };
    /** Returns why it didn't start, or nothing. */
    juce::String startSequence (const juce::File& clipFile, bool refining, Material played);
    /** False when too little of the recording is heard. */
    bool learnTestRecording (const alignedbuffer<float>& clip, const ClipSections& sections);
    bool learnOtherRecording (const alignedbuffer<float>& clip);
    void stopSequence();
    void finishStep (const juce::String& id, const juce::String& result);
    void startRun (Phase run, const juce::String& text);
    void judgeDynamics();
    void startResponse();
    void matchTone();
    void startPostAnalysis (Phase run, int number);
    void rememberCharacter() { character = circuit.getModuleParameter ("CHARACTER"); }
    juce::NamedValueSet findSettledValues (const Sequence& sequence) const;
    /** From now on, presets keep the present clone with these values, or with the module's own ones. */
    void keepForPresets (std::optional<juce::NamedValueSet> values);
    void finishDemo();
    void askAboutComparison (bool isAgain);
    void answerAboutComparison (const juce::String& answer);
    void playComparison();
    void saveComparison();
    void continueBatch();
    juce::Result writeAbDemoClip();
    static juce::NamedValueSet getRouting (bool muted, bool clonerInputExternal, bool moduleInputExternal);
    void setRouting (bool muted, bool clonerInputExternal, bool moduleInputExternal);
    void timerCallback() override;

    // The gain
    double compareDynamics();
    knobfitting::Knobs chooseNextKnobs() const;
    knobfitting::Knobs readKnobs() const;
    void setKnobs (const knobfitting::Knobs& positions);

    int getChannel() const { return circuit.getParameter ("CHANNEL"); }
    bool isEngaged (const char* control) const { return (int) circuit.getParameterRaw (control) == 1; }
    bool isThird() const { return generation == Rules::third; }
    bool isReadyToBegin() const;
    bool hasSecondaryGain() const;
    bool isBassAmplifier() const { return isThird() && getChannel() == 3; }
    bool isCleanOrBassChannel() const;
    juce::String getProfileName() const;
    void chooseFile (const juce::String& title, const juce::String& folderKey, const juce::String& name, int flags,
                     std::function<void (const juce::Array<juce::File>&)> whenChosen);
    void chooseWavToSave (const juce::String& title, const juce::String& folderKey, const juce::String& suggestedName,
                          std::function<void (const juce::File&)> whenChosen);

    II_circuit& circuit;
    const Rules generation;
    ClonePlayer player;
    StoredMatch storedMatch{ circuit };
    SpectrumFetch targetFetch;
    std::unique_ptr<circuitwizardcallback> pages;
    WindowOwner<juce::FileChooser> chooser;

    ClipQueue clips;
    std::unique_ptr<Sequence> running; ///< null while nothing is analysed

    // What remains of the last recordings
    juce::String iterationClipPath; ///< that can be refined
    juce::File namesake;            ///< that the last clone was named after
    std::vector<Pass> passes;
    juce::var character; ///< that the clone is built on

    /** What a preset that is saved during the sequence holds. Hosts save on any thread. */
    struct AtRest
    {
        juce::NamedValueSet values;
        std::shared_ptr<matchingfilter> filter;
    };
    juce::CriticalSection atRestLock;
    std::optional<AtRest> atRest;
};
