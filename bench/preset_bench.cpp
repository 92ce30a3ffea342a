#include "common/smallrandom.h"
#include "engine/core/audioprocessor.h"
#include "engine/core/engine.h"
#include "engine/storage/sharedfolder.h"
#include "engine/storage/simplearchive.h"

#include <benchmark/benchmark.h>

#include <chrono>

// Whole presets of the starter bank, mono at 48 kHz in blocks of 64. "real time" says how many of them one core could
// play; "slowest / deadline" is the cost of the slowest of 128 neighbouring blocks, each taken at its fastest in many
// rounds, so that what else the machine does stays out.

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

    using Clock = std::chrono::steady_clock;
    constexpr size_t period = 128;
    std::vector<double> fastest (period, 1.0);
    size_t block = 0;
    smallrandom random;
    juce::AudioBuffer<float> buffer (1, blockSize);
    juce::MidiBuffer noMidi;

    for (auto _ : state)
    {
        for (int i = 0; i < blockSize; ++i)
            buffer.setSample (0, i, 0.4f * ((float) random.next() / smallrandom::largest - 0.5f));
        const auto start = Clock::now();
        processor.processBlock (buffer, noMidi);
        auto& time = fastest[block++ % period];
        time = std::min (time, std::chrono::duration<double> (Clock::now() - start).count());
    }

    state.counters["real time"] =
        benchmark::Counter (double (state.iterations()) * blockSize / sampleRate, benchmark::Counter::kIsRate);
    state.counters["slowest / deadline"] = *std::max_element (fastest.begin(), fastest.end()) * sampleRate / blockSize;
}
} // namespace

BENCHMARK_CAPTURE (playPreset, crunch, 0);
BENCHMARK_CAPTURE (playPreset, twoAmplifiers, 3);
BENCHMARK_CAPTURE (playPreset, highGain, 7);
