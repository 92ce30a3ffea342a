#pragma once

#include "audio/irconvolutionengine.h"
#include "dsp/filterdesign.h"
#include "engine/matching/frequencymatcher.h"

class II_circuit;

/** What a cloning circuit does sample by sample. While it measures, its output is played into the simulated amplifier,
    and its input is what comes back. At other times it stands behind the amplifier and turns its sound into that of the
    real one. */
class ClonePlayer
{
public:
    enum class Phase
    {
        clone, ///< before there is one, a plain cabinet
        silent,
        dynamics, ///< records how the amplifier answers the playing
        response, ///< records its tone
        loudness, ///< records how loud the clone is
        demo,     ///< records what the clone makes of the demonstration
        playback  ///< lets the player compare
    };

    explicit ClonePlayer (II_circuit& owner);

    /** While a phase runs, the next one is already decided on the message thread, so the end of a run is told there:
       the dialog of the run closes with "Next". */
    float process (float x);

    /** It starts at its beginning. Any thread but the audio thread. */
    void setPhase (Phase newPhase);
    Phase getPhase() const { return phase; }
    void prepare (double newSampleRate);
    void loadCabinet (double sampleRate);

    /** The identifier of the dialog that shows a run. */
    static const char* getDialogId (Phase run);

    /** In volts, as a guitar plays. */
    struct Passage
    {
        alignedbuffer<float> played, answer;
    };

    // Change only while silent.
    Passage dynamics, loudness, demo;
    alignedbuffer<float> responseSignal, demoClipBuffer;
    frequencymatcher::Profile response; ///< of the amplifier, until it is long enough
    frequencymatcher matcher{ "amp_profiler" };

private:
    float record (Passage& run, float x, double progressFrom, double progressTo);
    void report (double progress);
    void finish();
    float playClone (float x);

    II_circuit& circuit;
    std::atomic<Phase> phase{ Phase::clone };
    int position = 0;
    double sampleRate = 44100.0;
    int progressInterval = 2205, sinceReport = 0;
    irConvolutionEngine cabinet;
    monoEllipticLowPassFilter bandLimit;
};
