#pragma once

#include "gui/act/wizardcomponentadvanced.h"

class jControlAnywhere;

/** The second page: it gives out the test tone, takes the recording of the amplifier, and shows how the clone comes to
    be. Whoever leaves it ends the analysis. */
class wizard_actprofiler_v3_analyze : public wizardComponentAdvanced, private juce::Timer
{
public:
    wizard_actprofiler_v3_analyze (CloneCircuit& cloner, genericlistener* wizard);
    ~wizard_actprofiler_v3_analyze() override;

    void paint (juce::Graphics&) override;
    /** 50 to 53: what the circuit tells of its work. */
    void handleCommandMessage (int commandId) override;

private:
    void timerCallback() override;
    void loadClip();
    void writeTestToneClip (bool forBass);
    void updateButtons();
    void takeMessage();

    bool analysisRunning = false, analysisDone = false;
    II_circuit::RealtimeState progress;

    jControlAnywhere& graph;
    juce::Label& status;
    juce::TextButton &cancel, &back, &guitar, &bass, &load, &next;
};
