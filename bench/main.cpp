// Runs the benchmarks and says how each compares with its reference from the same run: the machine's speed and its load
// stay out of these ratios.

#include "storage/sharedfolder.h"

#include <benchmark/benchmark.h>

#include <cstdio>
#include <juce_events/juce_events.h>
#include <map>
#include <utility>

namespace
{
struct Comparison
{
    const char* name;
    const char* reference;
    double most; ///< the ratio that we hold ourselves to; 0 for none
};

constexpr Comparison comparisons[] = {
    { "gainsInANetwork/channels:1", "gainsInALoop", 0 },     { "convolutionWithoutDelay", "zitaConvolver", 1.0 },
    { "fourLaneTransform/512", "fftwTransform/512", 1.3 },   { "fourLaneTransform/1024", "fftwTransform/1024", 1.3 },
    { "fourLaneTransform/2048", "fftwTransform/2048", 1.3 }, { "fourLaneTransform/4096", "fftwTransform/4096", 1.3 },
    { "fourLaneTransform/8192", "fftwTransform/8192", 1.3 }, { "tubeStageKernel<float>/channels:1", "tenBiquads", 1.0 },
};

/** Prints as usual and remembers the times. */
class Reporter : public benchmark::ConsoleReporter
{
public:
    Reporter() : benchmark::ConsoleReporter (OO_Tabular) {}

    void ReportRuns (const std::vector<Run>& runs) override
    {
        benchmark::ConsoleReporter::ReportRuns (runs);
        for (const auto& run : runs)
            if (run.run_type == Run::RT_Iteration && run.iterations > 0) // none when it failed
                times[run.benchmark_name()] = run.GetAdjustedCPUTime();
    }

    void printComparisons() const
    {
        const char* title = "\nCost against a reference of the same run:\n";
        for (const auto& [name, reference, most] : comparisons)
            if (times.count (name) > 0 && times.count (reference) > 0)
            {
                std::printf ("%s%-36s %5.2f times %s", std::exchange (title, ""), name,
                             times.at (name) / times.at (reference), reference);
                std::printf (most > 0 ? " (at most %.1f)\n" : "\n", most);
            }
    }

private:
    std::map<std::string, double> times;
};
} // namespace

int main (int argc, char** argv)
{
    const juce::ScopedJuceInitialiser_GUI juceIsUp;
    setSharedFolder (juce::File (juce::String::fromUTF8 (CORVANE_BUILD_DIR "/content")));

    benchmark::Initialize (&argc, argv);
    if (benchmark::ReportUnrecognizedArguments (argc, argv))
        return 1;
    Reporter reporter;
    if (benchmark::RunSpecifiedBenchmarks (&reporter) == 0)
        return 1; // the library has said that none has this name
    reporter.printComparisons();
    return 0;
}
