// Makes the records of the simulated amplifiers out of the circuits that they follow.

#include "ampmodels/engineplayer.h"
#include "ampmodels/outputfilter.h"
#include "ampmodels/pairtuner.h"
#include "ampmodels/recordbuilder.h"
#include "ampmodels/recordfields.h"
#include "ampmodels/stacks.h"
#include "ampmodels/tablewriter.h"
#include "circuit/basic/digitalbasic.h"
#include "circuit/basic/summation.h"
#include "circuit/filters/iirfiltercircuits.h"
#include "models/stagefamilies.h"
#include "spice/spicecircuit.h"
#include "spice/stagesheetreader.h"

#include <cstdio>
#include <iostream>
#include <numeric>

namespace
{
constexpr const char* usage = R"(ampmodels [--compare | --networks FOLDER] [RECORD]...
Run it at the top of the repository. It reads the sheets in tools/ampmodels, all or those of the given numbers, and
writes src/amps/simulation/ampmodeldata.cpp when all were read.
  --compare   plays each record and its circuits and prints how they differ
  --networks  only writes the circuits, one file for each record, which "render --network" plays: 400 V are too loud
              for a WAV player, so turn it down)";

/** How far a record is from its circuits. */
struct Difference
{
    double response = 0; // dB, with all knobs at half
    double knobs = 0;    // the worst of their other positions
    juce::String worstKnob;
    double onePercent = 0, tenPercent = 0, harmonics = 0; // dB of input, and of the second to fifth harmonic
    double breakUp = 0;                                   // the circuits reach 10 % here
    double fullPeak = 0;                                  // of a guitar with everything up, dBFS

    /** And the output tubes are the limit of the amplifier. */
    bool isSmall() const
    {
        // The differences in input carry a sign, hence the abs: too early is as bad as too late.
        // breakUp is only printed and doesn't count.
        return fullPeak <= 5 && response <= 3 && knobs <= 3 && std::abs (onePercent) <= 4 &&
               std::abs (tenPercent) <= 4 && harmonics <= 6;
    }
};

double findOffset (const std::vector<double>& a, const std::vector<double>& b)
{
    // The mean of a - b, with plus and minus in place of the usual sum of products: {3, 5} against
    // {1, 1} gives 3. Both need the same length, and not 0.
    return std::inner_product (a.begin(), a.end(), b.begin(), 0.0, std::plus<>(), std::minus<>()) / (double) a.size();
}

double findWorst (const std::vector<double>& a, const std::vector<double>& b, double offset, bool prints,
                  const juce::String& name)
{
    double worst = 0;
    // The offset goes first, so a mere difference in loudness costs nothing. With an offset of 3,
    // differences of 2 and 4 leave a worst of 1.
    for (size_t i = 0; i < a.size(); ++i)
        worst = std::max (worst, std::abs (a[i] - b[i] - offset));
    if (prints)
    {
        std::printf ("  %-14s", name.toRawUTF8());
        for (size_t i = 0; i < a.size(); ++i)
            std::printf (" %5.1f", a[i] - b[i] - offset);
        std::puts ("");
    }
    return worst;
}

double compareHarmonics (const ToneResult& a, const ToneResult& b, bool prints)
{
    double worst = 0;
    // Judges by what is heard, so two harmonics that both lie under the floor of getHeardHarmonic
    // don't count; the lines below print them as measured.
    for (size_t i = 0; i < a.harmonicsDb.size(); ++i)
        worst = std::max (worst, std::abs (a.getHeardHarmonic (i) - b.getHeardHarmonic (i)));
    if (prints)
        for (const auto* point : { &a, &b })
        {
            std::printf ("  %s %6.1f dB in, %6.1f dB out, harmonics", point == &a ? "engine  " : "circuits",
                         point->inputDb, point->outputDb);
            for (const double dB : point->harmonicsDb)
                std::printf (" %6.1f", dB);
            std::puts ("");
        }
    return worst;
}

Difference compare (const AmpSheet& sheet, AmpNetwork& network, bool prints)
{
    EnginePlayer engine (sheet.record);

    Difference result;
    // Leaves the gains and the master at half, which is where the distortion is measured next.
    result.fullPeak = engine.measureFullPeak();
    const auto tonesA = measureDistortion (engine), tonesB = measureDistortion (network);
    const auto one = findDistortion (tonesA, -40), wantedOne = findDistortion (tonesB, -40);
    const auto ten = findDistortion (tonesA, -20), wantedTen = findDistortion (tonesB, -20);
    // Positive if the engine needs more input than the circuits: 1 % at -20 dB against -23 dB
    // gives +3.
    result.onePercent = one.inputDb - wantedOne.inputDb;
    result.tenPercent = ten.inputDb - wantedTen.inputDb;
    result.breakUp = wantedTen.inputDb;
    result.harmonics = std::max (compareHarmonics (one, wantedOne, prints), compareHarmonics (ten, wantedTen, prints));

    // 35 dB under the earlier of the two 1 % points, so that both play without audible distortion
    // and only their frequency response is compared. With -20 and -23 dB that is -58 dB.
    const double softDb = std::min (one.inputDb, wantedOne.inputDb) - 35;
    const auto wanted = measureResponse (network, softDb), found = measureResponse (engine, softDb);
    // Found once with all knobs at half and kept for the other positions, so that a knob which
    // changes the loudness by a different amount in the engine shows up as a difference.
    const double offset = findOffset (found, wanted);
    result.response = findWorst (found, wanted, offset, prints, "all at half");
    for (const char* knob : EnginePlayer::knobNames)
        if (network.hasKnob (knob))
            for (const double position : { 0.2, 0.8, 0.5 })
            {
                // Half comes last and isn't measured again: it only puts the knob back in both
                // before the next one is turned.
                network.setKnob (knob, position);
                engine.setKnob (knob, position);
                if (position == 0.5)
                    continue;
                const auto name = knob + juce::String (" ") + juce::String (position);
                const auto a = measureResponse (engine, softDb), b = measureResponse (network, softDb);
                // An evened knob has an output level of its own in the engine, so here each
                // position gets its own offset and only the shape of the response is judged.
                const double worst =
                    findWorst (a, b, engine.isEvened (knob) ? findOffset (a, b) : offset, prints, name);
                if (worst > result.knobs)
                {
                    result.knobs = worst;
                    result.worstKnob = name;
                }
            }
    return result;
}

/** All amplifiers come equally loud, each channel with its own level behind it. */
void setOutputLevel (int record)
{
    constexpr double wantedDb = -12;
    auto& tables = ModelTables::get();
    auto& amplifier = tables.records[(size_t) record];
    const bool isSettled = record == 0;
    // Has to be written before the measurement, because the new EnginePlayer plays the record as
    // it stands. From 0 dB the missing level is the setting itself: a guitar at -20 dB needs +8.
    amplifier.outputLevelDb = isSettled ? -5 : 0;
    const double missingDb = wantedDb - EnginePlayer (record).measureGuitar();
    if (!isSettled)
    {
        amplifier.outputLevelDb = missingDb;
        return;
    }

    // The output pair makes up for it.
    auto& pair = amplifier.powerShaper[1].points;
    // Record 0 keeps its -5 dB, so the curve of its pair is stretched instead: 6 dB missing makes
    // every y about twice as high. The points are copied and stored as a new taper rather than
    // changed in place.
    std::vector<Breakpoint> louder (pair.begin(), pair.end());
    for (auto& point : louder)
        point.y *= std::pow (10.0, missingDb / 20);
    pair = tables.addTaper (std::move (louder));
}

void run (juce::StringArray words)
{
    // Takes the option out of the words, because whatever is left at the end is read as record
    // numbers, and an empty list means all records.
    const auto takeOption = [&] (const char* option)
    {
        const bool found = words.contains (option);
        words.removeString (option);
        return found;
    };
    const bool compares = takeOption ("--compare");
    const auto top = juce::File::getCurrentWorkingDirectory(), folder = top.getChildFile ("tools/ampmodels");
    juce::File networks;
    if (const int option = words.indexOf ("--networks"); option >= 0)
    {
        if (option + 1 == words.size())
            throw std::runtime_error ("--networks needs a folder");
        networks = top.getChildFile (words[option + 1]);
        // Both the option and its folder go, or they would pass for record numbers and no sheet
        // would match.
        words.removeRange (option, 2);
        if (const auto created = networks.createDirectory(); created.failed())
            throw std::runtime_error (created.getErrorMessage().toStdString());
    }

    const auto netlists = folder.getChildFile ("networks").findChildFiles (juce::File::findFiles, false, "*.cir");
    // Each netlist becomes a type of stage under its file name. This comes before the first
    // AmpNetwork is made, and one that can't be read ends the run.
    for (const auto& file : netlists)
    {
        StageSheet network;
        if (const auto result = readStageSheet (file.getFileNameWithoutExtension(), file.loadFileAsString(), network);
            result.failed())
            throw std::runtime_error (result.getErrorMessage().toStdString());
        registerStage<spicecircuit> (circuitTypeRegistry::getInstance(), std::move (network));
    }
    readStackRows (folder.getChildFile ("stacks.txt"));
    readKnobCurves (folder.getChildFile ("curves.txt"));
    auto& tables = ModelTables::get();
    tables.addStacks();

    auto files = folder.getChildFile ("records").findChildFiles (juce::File::findFiles, false, "*.txt");
    // The search promises no particular order. Sorting keeps the records, and the tapers they add
    // to the shared tables, in the same order from run to run.
    files.sort();
    for (const auto& file : files)
    {
        const auto sheet = AmpSheet::read (file);
        // Compared as text, so 5 finds record 5 but 05 doesn't.
        if (!words.isEmpty() && !words.contains (juce::String (sheet.record)))
            continue;
        AmpNetwork network (sheet);
        network.prepare();
        // A folder was given, so the circuits are only written out and the record isn't built.
        if (networks != juce::File())
        {
            const auto xml = network.toXml();
            for (const auto& netlist : netlists) // which the program doesn't know
            {
                auto* element = xml->createNewChildElement ("sheet");
                element->setAttribute ("stockname", netlist.getFileNameWithoutExtension());
                element->addTextElement (netlist.loadFileAsString());
            }
            if (!xml->writeTo (networks.getChildFile (file.getFileNameWithoutExtension() + ".xml")))
                throw std::runtime_error ("The networks can't be written");
            continue;
        }
        RecordBuilder builder (sheet, network);
        // The order matters: the pair and the output filter change how loud the record is, so
        // setOutputLevel measures it after both. The comparison then plays the finished record.
        builder.build();
        tunePair (sheet, network, builder);
        fitOutputFilter (sheet, network);
        setOutputLevel (sheet.record);
        if (compares)
        {
            // The single curves are printed only for records asked for by number; a run over all
            // of them gives one line each.
            const auto d = compare (sheet, network, !words.isEmpty());
            std::printf (
                "%s %2d: response %.1f dB, %s %.1f dB; 1 %% %+.1f dB, 10 %% %+.1f dB (at %.0f dB), harmonics %.1f dB; "
                "peaks up to %+.1f dBFS\n",
                d.isSmall() ? "ok " : "FAR", sheet.record, d.response, d.worstKnob.toRawUTF8(), d.knobs, d.onePercent,
                d.tenPercent, d.breakUp, d.harmonics, d.fullPeak);
        }
    }
    // Only a run over all records may write the file, since the tables hold nothing new for those
    // that were skipped. The conditions are tested from the left, so otherwise replaceWithText
    // isn't even called.
    if (words.isEmpty() && networks == juce::File() &&
        !top.getChildFile ("src/amps/simulation/ampmodeldata.cpp")
             .replaceWithText (writeModelTables (tables), false, false, "\n"))
        throw std::runtime_error ("The tables can't be written");
}
} // namespace

int main (int argc, char** argv)
{
    // The registry has to know the built-in circuits before run makes networks out of the sheets.
    auto& registry = circuitTypeRegistry::getInstance();
    registerDigitalBasicCircuits (registry);
    registerSummationCircuits (registry);
    registerFilterChains (registry);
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
        // Errors in sheets, netlists and options all end up here. They leave run before its last
        // step, so the old tables stay on the disk.
        std::cerr << error.what() << "\n\n" << usage << std::endl;
        return 1;
    }
}
