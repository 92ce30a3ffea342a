/*
 * Answers each kind of question about a deck along one path. The question is written out as text
 * and looked up; only when it is unknown does a SimulatorRun load the deck and an analysis fill a
 * copy of the record. A success is remembered and handed to the caller, an error code is returned
 * instead otherwise. Whatever influences a result must therefore be part of the question text, or
 * a different request would get an old answer.
 */
#include "spice/simulator/simulatorentry.h"

#include "common/numbers.h"
#include "spice/simulator/dcsweep.h"
#include "spice/simulator/polezero.h"
#include "spice/simulator/simulatoranswers.h"
#include "spice/simulator/smallsignal.h"

#include <cmath>

namespace
{
/** Whatever an answer depends on, as one text. The title of a deck isn't among it. */
template <typename... Number>
juce::String describe (const char* task, const juce::StringArray& deck, const std::vector<spiceNodeAlias>& aliases,
                       Number... details)
{
    auto question = task + ("\n" + deck.joinIntoString ("\n", 1));
    for (const auto& [node, port] : aliases)
        question << "\n" << node << "=" << port;
    ((question << "\n" << numberText (double (details))), ...);
    return question;
}

/** Has the simulator work on a deck, unless this process knows already what comes of it: presets share amplifiers, and
    players come back to presets. A record changes only when the work succeeds. */
template <class Record, typename Work>
int answer (const juce::String& question, const juce::StringArray& deck, const std::vector<spiceNodeAlias>& aliases,
            Record& record, const Work& work)
{
    auto& answers = SimulatorAnswers::getInstance();
    if (answers.find (question, record))
        return 0;

    // The work gets a copy, so a failure halfway can't leave the caller with half a result.
    auto found = record;
    {
        // The run ends with this block, before keep() is called: nothing may take another lock
        // while the simulator's is held.
        SimulatorRun run (deck, aliases);
        const int error = run.isLoaded() ? work (run, found) : spiceDeckRefused;
        // Asked before the error code, because some analyses below return 0 whatever happened.
        // Without this, an interrupted run would be remembered as an answer.
        if (run.tookTooLong())
            return spiceTookTooLong;
        if (error != 0)
            return error;
    }
    // Only successes get here; a deck that failed is tried again the next time.
    answers.keep (question, found);
    record = std::move (found);
    return 0;
}

/** The voltages of all nodes and the currents of all resistors at rest. */
int runOperatingPointAnalysis (SimulatorRun& run, std::vector<spiceNamedValue>& results)
{
    run.command ("op");
    std::map<juce::String, double> voltages;
    for (const auto& node : run.getNodes())
    {
        const auto values = run.getReal (node);
        // One node without a finite voltage makes the whole operating point worthless, so this is
        // settled before any result is written.
        if (values.empty() || !std::isfinite (values.front()))
            return spiceNoSolution;
        voltages[node] = values.front();
    }

    results.clear();
    for (const auto& node : run.getNodes())
        results.push_back ({ "V" + node, voltages[node] });
    // A node that isn't in the map counts as 0 V. Example: 12 V and 2 V at the ends of 10k give 10
    // / 10000 = 1 mA.
    for (const auto& element : run.getDeck().getElements())
        if (element.type() == 'r')
            results.push_back (
                { "I" + element.name,
                  std::abs (voltages[element.words[0]] - voltages[element.words[1]]) / getResistance (element) });
    return 0;
}
} // namespace

void spiceInitialise() { SimulatorRun::initialise(); }

int getSpiceRunCount() { return SimulatorRun::getRunCount(); }

int spiceRunTransferFunctions (const juce::StringArray& deck, const juce::String& inputName, spiceAcResult& responses,
                               spicePoleZeroResult& roots, const std::vector<spiceNodeAlias>& aliases)
{
    // The input, the options and the wanted paths decide what is calculated, so they join the
    // question.
    auto question =
        describe ("transfer functions", deck, aliases) + "\n" + inputName + " " + roots.options.joinIntoString (" ");
    // Each path adds a space and its flags: " az" for responses and roots, " z" for roots alone, "
    // " for neither. The space keeps the paths apart.
    for (size_t i = 0; i < numTransferPaths; ++i)
        question << (responses.paths[i].wanted ? " a" : " ") << (roots.paths[i].wanted ? "z" : "");

    // One record for both, since the roots need the AC analysis of the same run and are remembered
    // together with it.
    auto both = std::make_pair (responses, roots);
    const int error = answer (question, deck, aliases, both,
                              [&] (SimulatorRun& run, auto& found)
                              {
                                  const int result = runAcNodePairs (run, inputName, found.first);
                                  // Without responses there is nothing to find roots for, and the
                                  // small-signal values would be missing.
                                  if (result == 0)
                                      runPoleZeroAnalysis (run, inputName, found.first, found.second);
                                  return result;
                              });
    // Also right after an error: answer() has left the pair as it was, so the caller gets the old
    // values back.
    std::tie (responses, roots) = std::move (both);
    return error;
}

int spiceRunPoleZero (const juce::StringArray& deck, spicePhaserSweep& sweep,
                      const std::vector<spiceNodeAlias>& aliases)
{
    return answer (describe ("phaser", deck, aliases, sweep.steps, sweep.taper), deck, aliases, sweep,
                   [] (SimulatorRun& run, spicePhaserSweep& found)
                   {
                       measureNodes (run, 1000); // brings the transistors to their operating point
                       runPhaserSweep (run, found);
                       // A sweep that found no points is a success, too, and is remembered like
                       // any other.
                       return 0;
                   });
}

int spiceRunDcSweep (const juce::StringArray& deck, spiceDcSweep& sweep, const std::vector<spiceNodeAlias>& aliases)
{
    // These are the settings that tell sweeps apart. A new one that affects the analysis has to be
    // added here.
    return answer (describe ("sweep", deck, aliases, int (sweep.mode), sweep.bias, sweep.start, sweep.end,
                             sweep.stepFactor, sweep.stepsPerRange, sweep.pointLimit, sweep.fixedStep),
                   deck, aliases, sweep, runDcAnalysis);
}

int spiceRunOperatingPoint (const juce::StringArray& deck, std::vector<spiceNamedValue>& results,
                            const std::vector<spiceNodeAlias>& aliases)
{
    results.clear();
    return answer (describe ("operating point", deck, aliases), deck, aliases, results, runOperatingPointAnalysis);
}

int spiceRunOutputImpedance (const juce::StringArray& deck, spiceOutputImpedanceRequest& request,
                             const std::vector<spiceNodeAlias>& aliases)
{
    // The test frequency is part of the question because the impedance depends on it.
    return answer (describe ("output impedance", deck, aliases, request.testFrequency), deck, aliases, request,
                   [] (SimulatorRun& run, spiceOutputImpedanceRequest& found)
                   {
                       runOutputImpedance (run, found);
                       return 0;
                   });
}
