#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

class jcEngine;

/** Lets the player play while the engine records the sound of an instrument or of the preset, and shows how much of it
    is there. When it is complete, the dialog closes and the engine goes on with it; closed before, nothing is
    matched. */
class profilingprogress : public jpseudomodaldialog, private juce::Timer
{
public:
    /** The engine outlives the dialog. */
    profilingprogress (juce::Component* parent, jcEngine& engine, bool ofInstrument);
    ~profilingprogress() override;

    void paint (juce::Graphics&) override;

private:
    void timerCallback() override;
    void finish (bool goesOn);

    jcEngine& engine;
    const bool isInstrument;
    int routingBefore = 0;
    double level = 0;
    bool isTooQuiet = false, isShownComplete = false, isFinished = false;
};
