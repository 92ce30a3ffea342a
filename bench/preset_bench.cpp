#include "blocktimes.h"
#include "common/smallrandom.h"
#include "engine/core/audioprocessor.h"
#include "engine/jcengine/jcengine.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchive.h"

#include <benchmark/benchmark.h>

// Whole presets of the starter bank, mono at 48 kHz in blocks of 64. "real time" says how many of them one core could
// play; "slowest / deadline" is how much of its time the slowest block takes.

namespace
{
constexpr int blockSize = 64;
constexpr double sampleRate = 48000;

void playPreset (benchmark::State& state, int index)
{
    const jSimpleArchive bank (getSharedFolder().getChildFile ("presets_packed/Starter.sa").getFullPathName());
    juce::MemoryBlock preset;
    bank.loadFileAsData (bank.loadFileAsLines ("sort.txt")[index] + "/preset.dat", preset);

    jAudioProcessor processor;
    if (!processor.getEngine().setPresetToEngine (preset))
        return state.SkipWithError ("The preset can't be loaded");
    processor.setPlayConfigDetails (2, 2, sampleRate, blockSize);
    processor.prepareToPlay (sampleRate, blockSize);

    BlockTimes times;
    SmallRandom random;
    juce::AudioBuffer<float> buffer (1, blockSize);
    juce::MidiBuffer noMidi;

    for (auto _ : state)
    {
        for (int i = 0; i < blockSize; ++i)
            buffer.setSample (0, i, 0.4f * ((float) random.next() / SmallRandom::largest - 0.5f));
        times.measure ([&] { processor.processBlock (buffer, noMidi); });
    }

    state.counters["real time"] =
        benchmark::Counter (double (state.iterations()) * blockSize / sampleRate, benchmark::Counter::kIsRate);
    state.counters["slowest / deadline"] = times.getSlowest() * sampleRate / blockSize;
}
} // namespace

BENCHMARK_CAPTURE (playPreset, crunch, 0);
BENCHMARK_CAPTURE (playPreset, twoAmplifiers, 3);
BENCHMARK_CAPTURE (playPreset, highGain, 7);
