// Plays a signal through a part of the system, without a window or a sound card.

#include "act/registration.h"
#include "audio/audiofile.h"
#include "common/atomicfile.h"
#include "common/smallrandom.h"
#include "render/player.h"
#include "storage/sharedfolder.h"
#include "terminal.h"
#include <chrono>
#include <cstdio>
#include <iostream>
#include <juce_audio_formats/juce_audio_formats.h>
#include <juce_events/juce_events.h>

namespace
{
// Fills the buffer as far as the recording reaches. A shorter one leaves silence at the end, a
// longer one is cut.
void readInputFile (const RenderOptions& options, juce::AudioBuffer<float>& buffer)
{
    alignedbuffer<float> left, right;
    // The cast drops part of a millisecond, and the added one makes up for it: 0.0105 seconds give
    // 10 + 1 = 11 ms, enough to fill the buffer.
    const int count = loadAudioFileToBuffers (
        getFile (options.inputFile).getFullPathName(), left, right, options.rate,
        { .mono = !options.stereo, .maxMs = (int) (1000 * options.seconds) + 1, .antiAlias = false });
    if (count == 0)
        throw RenderError ("Can't read " + options.inputFile);

    const int used = std::min (count, buffer.getNumSamples());
    buffer.copyFrom (0, 0, left.data(), used);
    // A recording with one channel plays on both sides.
    if (options.stereo)
        buffer.copyFrom (1, 0, right.length() > 0 ? right.data() : left.data(), used);
}

juce::AudioBuffer<float> createSignal (const RenderOptions& options)
{
    juce::AudioBuffer<float> buffer (options.getChannelCount(), options.getSampleCount());
    // A new AudioBuffer holds whatever was in memory, which would be heard after the end of a
    // short recording.
    buffer.clear();
    if (options.input == RenderOptions::Signal::file)
    {
        readInputFile (options, buffer);
        return buffer;
    }

    SmallRandom random;
    for (int i = 0; i < buffer.getNumSamples(); ++i)
    {
        double sample = 0.0;
        // At 48000 Hz, a sine of 1000 Hz reaches its top at sample 12, a quarter of its 48
        // samples.
        if (options.input == RenderOptions::Signal::sine)
            sample = std::sin (juce::MathConstants<double>::twoPi * options.frequency * i / options.rate);
        else if (options.input == RenderOptions::Signal::noise)
            sample = random.next() * 2.0 / SmallRandom::largest - 1.0;
        else if (options.input == RenderOptions::Signal::impulse)
            sample = i == 0 ? 1.0 : 0.0;

        for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
            buffer.setSample (channel, i, (float) (sample * options.peak));
    }
    return buffer;
}

/** Plays the whole buffer and returns the time it took. A change starts a new block at its own sample. */
double playAll (RenderPlayer& player, const RenderOptions& options, juce::AudioBuffer<float>& buffer)
{
    using Clock = std::chrono::steady_clock;
    // Tails that fade to almost nothing would otherwise be computed with denormal numbers, which
    // are slow on many processors and would spoil the measured time.
    const juce::ScopedNoDenormals noDenormals;

    auto change = options.changes.begin();
    // With no change left, this is the end of the buffer, so it no longer shortens a block.
    const auto getNextChange = [&]
    { return change == options.changes.end() ? buffer.getNumSamples() : (int) (change->seconds * options.rate); };

    // Changes at sample 0 come before prepare, so that the player is prepared with their values
    // rather than changed while it plays. The cast drops fractions: 0.00001 seconds at 44100 Hz
    // are 0.441 samples and count as 0.
    while (change != options.changes.end() && getNextChange() == 0)
    {
        player.change (change->name, change->value);
        ++change;
    }
    player.prepare();

    Clock::duration playing{};
    for (int start = 0; start < buffer.getNumSamples();)
    {
        // Expects the changes in order of time, as only the next one is looked at. A change at or
        // after the end of the buffer isn't made.
        for (; change != options.changes.end() && getNextChange() <= start; ++change)
            player.change (change->name, change->value);

        // With blocks of 512 and a change at sample 700, the blocks are 512, 188 and then 512
        // again. The loop above has used up the changes due by now, so the distance to the next is
        // at least 1.
        const int count = std::min ({ options.block, buffer.getNumSamples() - start, getNextChange() - start });
        float* channels[2] = { buffer.getWritePointer (0, start),
                               options.stereo ? buffer.getWritePointer (1, start) : nullptr };
        // Only the playing itself is timed; preparing and changes are left out.
        const auto begin = Clock::now();
        player.play (channels, count);
        playing += Clock::now() - begin;
        start += count;
    }
    return std::chrono::duration<double> (playing).count();
}

void writeFile (const RenderOptions& options, const juce::AudioBuffer<float>& buffer)
{
    juce::MemoryBlock wave;
    {
        // The writer owns the stream and completes the WAV header when it is destroyed, so this
        // scope must end before wave is saved. With 32 bits JUCE writes floating point, which
        // keeps samples beyond 1.
        const std::unique_ptr<juce::AudioFormatWriter> writer (
            juce::WavAudioFormat().createWriterFor (new juce::MemoryOutputStream (wave, false), options.rate,
                                                    (unsigned int) buffer.getNumChannels(), 32, {}, 0));
        if (writer == nullptr || !writer->writeFromAudioSampleBuffer (buffer, 0, buffer.getNumSamples()))
            throw RenderError ("A WAV file can't hold this signal");
    }
    if (const auto written = writeFileAtomically (getFile (options.outputFile), wave); written.failed())
        throw RenderError (written.getErrorMessage());
}

void printLevels (const juce::AudioBuffer<float>& buffer)
{
    const int count = buffer.getNumSamples();
    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
    {
        double peak = 0.0, squares = 0.0, sum = 0.0;
        for (int i = 0; i < count; ++i)
        {
            const double sample = buffer.getSample (channel, i);
            // Written so that "not a number" shows.
            if (!(std::abs (sample) <= peak))
                peak = std::abs (sample);
            squares += sample * sample;
            sum += sample;
        }
        // A sine with a peak of 0.5 over whole periods shows an rms of about 0.353553 and a dc
        // close to 0.
        std::printf ("%s peak %.6g rms %.6g dc %.6g\n", channel == 0 ? "left" : "right", peak,
                     std::sqrt (squares / count), sum / count);
    }
}

void render (const RenderOptions& options)
{
    if (options.sharedFolder.isNotEmpty())
    {
        const auto folder = getFile (options.sharedFolder);
        if (!folder.isDirectory())
            throw RenderError ("There is no folder " + options.sharedFolder);
        setSharedFolder (folder);
    }
    // Must come before a player is made, for circuits are created by the name of their type.
    registerEveryCircuitType();

    auto buffer = createSignal (options);
    const auto player =
        options.what == RenderOptions::Source::preset ? createPresetPlayer (options) : createModulePlayer (options);
    // The buffer is both input and output: the player replaces the signal with what it makes of
    // it.
    const double seconds = playAll (*player, options, buffer);

    if (options.outputFile.isNotEmpty())
        writeFile (options, buffer);
    else
        printLevels (buffer);
    // Ten seconds of signal played in half a second give 20.0.
    if (options.showTime)
        std::printf ("%.1f times real time\n", options.seconds / seconds);
}
} // namespace

int main (int argc, char** argv)
{
    // Nothing is drawn here, and losing a display would end the program. Without a name, the first screen would be
    // taken.
    setenv ("DISPLAY", "none", 1);
    const juce::ScopedJuceInitialiser_GUI juceIsUp;
    setUserDoor (std::make_unique<TerminalDoor>());
    // Declared after juceIsUp and so run before JUCE shuts down, after an error too: messages
    // still waiting in the queue get a moment to be delivered.
    const juce::ScopeGuard lastWords{ [] { juce::MessageManager::getInstance()->runDispatchLoopUntil (1); } };
    try
    {
        juce::StringArray words;
        for (int i = 1; i < argc; ++i)
            words.add (juce::String::fromUTF8 (argv[i]));
        render (RenderOptions::parse (words));
        return 0;
    }
    catch (const RenderError& error)
    {
        std::cerr << error.what() << "\n\n" << RenderOptions::usage << std::endl;
        return 1;
    }
}
