#pragma once

#include <juce_core/juce_core.h>
#include <stdexcept>
#include <vector>

/** What was wrong, in words for whoever typed the command. */
struct RenderError : std::runtime_error
{
    explicit RenderError (const juce::String& text) : std::runtime_error (text.toStdString()) {}
};

/** A parameter that changes at some moment of the recording. */
struct ParameterChange
{
    double seconds = 0.0;
    juce::String name, value;
};

/** What is played, through what, and where it goes. */
struct RenderOptions
{
    enum class Source
    {
        none,
        circuit,
        network,
        module,
        preset
    };
    enum class Signal
    {
        none,
        file,
        sine,
        impulse,
        noise,
        silence
    };

    Source what = Source::none;
    juce::String name;
    juce::String inPin, outPin;
    bool doublePrecision = false;

    Signal input = Signal::none;
    juce::String inputFile;
    double frequency = 0.0, peak = 0.0;

    double seconds = 0.0, rate = 48000.0;
    int block = 512;
    bool stereo = false;

    juce::String sharedFolder, outputFile;
    bool showTime = false;
    std::vector<ParameterChange> changes; ///< in the order of time

    int getSampleCount() const { return juce::roundToInt (seconds * rate); }
    int getChannelCount() const { return stereo ? 2 : 1; }

    /** Throws a RenderError. */
    static RenderOptions parse (const juce::StringArray& arguments);
    static const char* const usage;
};

/** The text as a value of the kind that the parameter has now. */
juce::var readValueLike (const juce::var& current, const juce::String& text);
