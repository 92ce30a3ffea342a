// Makes the records of the simulated amplifiers out of the circuits that they follow.

#include "ampmodels/engineplayer.h"
#include "ampmodels/pairtuner.h"
#include "ampmodels/stacks.h"
#include "ampmodels/tablewriter.h"
#include "models/stagefamilies.h"

#include <cstdio>
#include <iostream>

namespace
{
constexpr const char* usage = R"(ampmodels [--tune] [--compare] [RECORD]...
Run it at the top of the repository. It reads the sheets in tools/ampmodels, all or those of the given numbers, and
writes src/amps/simulation/ampmodeldata.cpp when all were read.
  --tune     finds the numbers of the output pair that distort most like the circuits; copy them into the sheets
  --compare  plays each record and its circuits and prints how they differ)";

void printDifference (const juce::String& name, const std::vector<double>& a, const std::vector<double>& b,
                      double offset)
{
    std::printf ("  %-14s", name.toRawUTF8());
    for (size_t i = 0; i < a.size(); ++i)
        std::printf (" %5.1f", a[i] - b[i] - offset);
    std::puts ("");
}

void printPoint (const char* name, const Distortion::Point& point)
{
    std::printf ("  %s %6.1f dB in, %6.1f dB out, harmonics", name, point.inputDb, point.outputDb);
    for (const double dB : point.harmonicsDb)
        std::printf (" %6.1f", dB);
    std::puts ("");
}

void compare (const AmpSheet& sheet, AmpNetwork& network)
{
    EnginePlayer engine (sheet.record);
    const Player playEngine = [&] (std::span<float> samples) { engine.play (samples); };
    const Player playNetwork = [&] (std::span<float> samples) { network.play (samples); };

    const auto wanted = measureResponse (playNetwork), found = measureResponse (playEngine);
    const double offset = found[found.size() / 2] - wanted[found.size() / 2];
    printDifference ("all at half", found, wanted, offset);
    const auto a = measureDistortion (playEngine), b = measureDistortion (playNetwork);
    printPoint ("engine    1 %", a.onePercent);
    printPoint ("circuits  1 %", b.onePercent);
    printPoint ("engine   10 %", a.tenPercent);
    printPoint ("circuits 10 %", b.tenPercent);

    for (const char* knob : { "gain1", "gain2", "master", "presence", "resonance", "treble", "middle", "bass" })
        if (network.hasKnob (knob))
            for (const double position : { 0.2, 0.8, 0.5 })
            {
                network.setKnob (knob, position);
                engine.setKnob (knob, position);
                if (position != 0.5)
                    printDifference (knob + juce::String (" ") + juce::String (position), measureResponse (playEngine),
                                     measureResponse (playNetwork), offset);
            }
}

void run (juce::StringArray words)
{
    const auto takeOption = [&] (const char* option)
    {
        const bool found = words.contains (option);
        words.removeString (option);
        return found;
    };
    const bool tunes = takeOption ("--tune"), compares = takeOption ("--compare");

    const auto top = juce::File::getCurrentWorkingDirectory(), folder = top.getChildFile ("tools/ampmodels");
    readStackRows (folder.getChildFile ("stacks.txt"));
    auto& tables = ModelTables::get();
    tables.addStacks();

    auto files = folder.getChildFile ("records").findChildFiles (juce::File::findFiles, false, "*.txt");
    files.sort();
    for (const auto& file : files)
    {
        const auto sheet = AmpSheet::read (file);
        if (!words.isEmpty() && !words.contains (juce::String (sheet.record)))
            continue;
        AmpNetwork network (sheet);
        network.prepare (comparisonRate);
        RecordBuilder builder (sheet, network);
        builder.build();
        if (tunes)
            std::printf ("  numbers %s\n", tunePair (sheet, network, builder).toRawUTF8());
        if (compares)
            compare (sheet, network);
    }
    for (auto& record : tables.records) // models without a sheet yet play like this one
        if (record.powerShaper[0].size == 0)
            record = tables.records[3];
    if (words.isEmpty() &&
        !top.getChildFile ("src/amps/simulation/ampmodeldata.cpp").replaceWithText (writeModelTables (tables)))
        throw std::runtime_error ("The tables can't be written");
}
} // namespace

int main (int argc, char** argv)
{
    auto& registry = circuitTypeRegistry::getInstance();
    registerToneStackCircuits (registry);
    registerTubeStageCircuits (registry);
    registerPowerStageCircuits (registry);
    registerPowerSupplyCircuits (registry);
    try
    {
        run ({ argv + 1, argc - 1 });
        return 0;
    }
    catch (const std::exception& error)
    {
        std::cerr << error.what() << "\n\n" << usage << std::endl;
        return 1;
    }
}
