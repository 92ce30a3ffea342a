#pragma once

#include "act/clonecircuit.h"
#include "dsp/alignedbuffer.h"
#include "engine/core/audioprocessor.h"
#include <stdexcept>

class jcModule;

/** What went wrong, in words for whoever typed the command. */
struct CloneError : std::runtime_error
{
    explicit CloneError (const juce::String& text) : std::runtime_error (text.toStdString()) {}
};

/** A rig with nothing but a module that clones, and a hand that leads through the analysis as the wizard does. */
class CloneRig
{
public:
    /** The data folder is known, and so are the circuits. */
    explicit CloneRig (double sampleRate, const juce::String& moduleName = "Rig Mirror");
    ~CloneRig();

    void start (const juce::File& take, int character);
    /** Until the analysis has ended. */
    void finish();
    void clone (const juce::File& take, int character)
    {
        start (take, character);
        finish();
    }

    /** Another rig takes the place of this one, which then only plays. */
    bool load (const juce::MemoryBlock& preset);

    /** Plays in place, from silence. */
    void play (alignedbuffer<float>& sound);

    jAudioProcessor processor;
    jcModule* module = nullptr;
    CloneCircuit* cloner = nullptr;

private:
    struct progresspage;
    static constexpr int blockLength = 512;
    std::unique_ptr<progresspage> page;
};
