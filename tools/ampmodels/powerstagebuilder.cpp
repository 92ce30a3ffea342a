// The part of a record that belongs to the power stage and its supply.

#include "ampmodels/comparison.h"
#include "ampmodels/curvepoints.h"
#include "ampmodels/recordbuilder.h"
#include "amps/vexmoormodels.h"

#include <cstdio>
#include <numbers>
#include <numeric>

namespace
{
constexpr double plateVolts = 400; // of the output transformer for an engine output of 1
constexpr double lowestPairInput = -10, highestPairInput = 1.25;
constexpr std::array middleHz{ 1000.0 };

size_t findMiddle()
{
    const auto frequencies = getFitFrequencies();
    return size_t (std::lower_bound (frequencies.begin(), frequencies.end(), 900.0) - frequencies.begin());
}

void subtract (std::vector<double>& from, const std::vector<double>& dB)
{
    std::transform (from.begin(), from.end(), dB.begin(), from.begin(), std::minus<>());
}

double toDb (double gain) { return 20 * std::log10 (std::max (std::abs (gain), 1e-12)); }
double toGain (double dB) { return std::pow (10.0, dB / 20); }
} // namespace

/** What couples the output pair to the splitter, and where the bias of its devices lies in their curve. */
void RecordBuilder::buildPowerStage()
{
    auto &splitter = network.getSplitter(), &power = network.getPowerStage();
    const auto measureGain = [&] (const char* node)
    { return network.measureOpenLoop (splitter, middleHz, node)[0].real(); };
    plateGains = { measureGain ("OutA"), measureGain ("OutB") };
    sharedPlateGain = splitter.hasOutputPin ("OutE") ? measureGain ("OutE") : 0;
    splitterGain = sharedPlateGain != 0 ? sharedPlateGain : (plateGains[0] - plateGains[1]) / 2;
    const auto [from, to] = findSpan ([&] (double volts) { return getSplitterSwing (volts, -1) / splitterGain; }, 200);
    unit[unit.size() - 2] = std::max (-from, to) / 2;

    const TubeCurve device{ power.nominalModel.transferTableA };
    const auto [cutOff, full] = findSpan (device, 200);
    unit.back() = (full - cutOff) / (highestPairInput - lowestPairInput);
    record.powerFactorC = lowestPairInput - cutOff / unit.back();

    Decibels target;
    const auto coupling = network.measurePlateCoupling (splitter, getFitFrequencies());
    const auto responses = network.measureOpenLoop (power, getFitFrequencies());
    for (size_t i = 0; i < responses.size(); ++i)
        target.push_back (toDb (std::abs (responses[i] * coupling[i] * device.getInverseGain() * splitterGain) *
                                unit[unit.size() - 2] / unit.back()));
    record.outputHighpass2Hz = 10;
    record.powerShelfFrequency = 5000;
    const FreeSection shelf{
        FreeSection::highShelf, &record.powerShelfFrequency, &record.powerShelfGainDb, 100, 20000, -60, 0
    };
    std::vector<FreeSection> sections{ { FreeSection::gain, nullptr, &record.powerInputGainDb },
                                       { FreeSection::highPass, &record.outputHighpass2Hz, nullptr, 1, 200 } };
    if (!record.cutFrequency.empty()) // the knob moves the shelf
    {
        record.powerShelfFrequency = interpolateBreakpoints (record.cutFrequency, 0.5);
        record.powerShelfGainDb = toDb (interpolateBreakpoints (record.cutGain, 0.5));
        for (size_t i = 0; i < target.size(); ++i)
            target[i] -= shelf.respond (getFitFrequencies()[i]);
    }
    else if (record.hasPotsBehindSplitter())
    {
        record.powerInputGainDb = 0;
        const auto pots = engine->measure ("pots").dB;
        std::transform (target.begin(), target.end(), pots.begin(), target.begin(), std::minus<>());
        sections.resize (1);
    }
    else
        sections.push_back (shelf);
    const double deviation = fitSections (sections, target);
    for (size_t i = 0; i < target.size(); ++i) // the ways in front make up for what these can't
        left.back()[i] =
            std::accumulate (sections.begin(), sections.end(), -target[i],
                             [&] (double dB, const auto& s) { return dB + s.respond (getFitFrequencies()[i]); });
    std::printf ("  splitter > pair %+.1f dB, off by %.2f dB\n", record.powerInputGainDb, deviation);
}

/** Half the difference of the splitter's plates for a voltage at its grid, or half their sum. */
double RecordBuilder::getSplitterSwing (double volts, int sign) const
{
    const auto& model = network.getSplitter().nominalModel;
    const double a = model.transferTableA.evaluate (plateGains[0] * volts),
                 b = model.transferTableB.evaluate (plateGains[1] * volts);
    if (sharedPlateGain != 0)
        return sign > 0 ? 0 : (a + b) * sharedPlateGain / (plateGains[0] + plateGains[1]);
    return (a + sign * b) / 2;
}

/** One hears the curve of the pair when it is loud. By then the supply has given way. */
RecordBuilder::PairTrim RecordBuilder::getPairTrim()
{
    PairTrim trim;
    if (network.getPowerStage().sagActive)
    {
        playTone (network, findDistortion (measureDistortion (network), -20).inputDb);
        trim.sagged = 1 - network.getSupply().getOutputPin (0).sample.right;
    }
    return trim;
}

/** The output pair as it plays when it is loud. What comes and goes with the supply is left to the sag of the engine.
 */
void RecordBuilder::buildPair (const PairTrim& trim)
{
    const auto& power = network.getPowerStage();
    const auto& table = power.nominalModel.transferTableA;
    const double toTable = unit.back() / table.getXScale();
    const auto readTable = [&] (double x, double sag)
    { return power.sagActive ? table.evaluateBlend (x * toTable, 1 - sag) : table.evaluate (x * toTable); };
    const auto getSlope = [&] (double sag) { return (readTable (0.02, sag) - readTable (-0.02, sag)) / 0.04; };

    // Soft notes get the whole gain of the pair. What the supply takes from it is less within the feedback.
    const double softer = std::clamp (getSlope (trim.sagged) / getSlope (0), 0.2, 1.0),
                 loop = feedback * toGain (record.powerInputGainDb) * std::abs (getSlope (0)) * 2 / plateVolts;
    sagDrop = softer * (1 + loop) / (1 + softer * loop);
    const double room = trim.headroom * softer / sagDrop;
    const auto conduct = [&] (double x) // by one device, for an input beside its bias
    { return -2 / plateVolts / softer * room * readTable (x / room, trim.sagged); };
    record.powerShaper[1] = makeShaper (tables, 2048, lowestPairInput, highestPairInput,
                                        [&] (double x) { return conduct (x - record.powerFactorC); });
    record.powerFactorD = 0.1;

    // The engine drives both devices alike. What the plates of the splitter do in common moves both, so the drive is
    // the one that makes the pair put out the same.
    const double splitterUnit = unit[unit.size() - 2],
                 gain = toGain (record.powerInputGainDb) / splitterUnit / splitterGain;
    const auto putOut = [&] (double up, double down) { return conduct (up) - conduct (down); };
    const auto drive = [&] (double x)
    {
        const double apart = getSplitterSwing (x * splitterUnit, -1) * gain;
        const double common = getSplitterSwing (x * splitterUnit, 1) * std::abs (gain) * trim.common;
        const double wanted = putOut (apart + common, common - apart), rise = putOut (1, -1);
        double low = apart - std::abs (common), high = apart + std::abs (common);
        for (int i = 0; i < 40; ++i)
        {
            const double middle = (low + high) / 2;
            ((putOut (middle, -middle) - wanted) * rise < 0 ? low : high) = middle;
        }
        return high * (1 + trim.uneven * x) / toGain (record.powerInputGainDb);
    };
    record.powerShaper[0] = makeShaper (tables, 2048, -2, 2, drive);
    buildSupply();
}

/** The negative feedback, as the grid of the splitter feels it. */
void RecordBuilder::fitFeedback()
{
    record.outputHighpass3Hz = 2;
    record.presenceFrequency = 5000;
    record.outputShelfFrequency = 1000;
    record.presenceBaseFrequency = 1200;
    record.presenceDepth = -12;
    if (record.presenceBehindPair) // the knob tilts the sound, and is level at half
    {
        record.presenceFrequency = 2500;
        record.presenceGainDb = -5;
        record.presenceDepth = 10;
        return;
    }
    auto &splitter = network.getSplitter(), &power = network.getPowerStage();
    const char* plate = sharedPlateGain != 0 ? "OutE" : "OutA";
    const bool hasFeedback = network.measure ("feedback", splitter, middleHz, plate)[0] != 0.0;

    // Some output transformers lose their highs early. In a loop every one does, or it would sing.
    double hz = 0;
    power.evaluateMeasuredExpression ("<postlphz>", power.nominalModel, hz);
    const bool isDull = hz > 1 && hz < 20000;
    if (isDull || (hasFeedback && !record.hasFeedbackNetwork()))
    {
        record.presenceFrequency = isDull ? hz : 16000;
        record.presenceGainDb = -60;
    }
    if (!hasFeedback)
        return;

    double transformer = 0;
    power.evaluateMeasuredExpression ("<TransformerGain>", power.nominalModel, transformer);
    const double factor = transformer * double (power.getParameter ("fFeedbackGain")) * plateVolts /
                          network.measureOpenLoop (splitter, middleHz, plate)[0].real() / unit[unit.size() - 2];
    const auto measureFeedback = [&]
    {
        Decibels dB;
        for (const auto& response : network.measure ("feedback", splitter, getFitFrequencies(), plate))
            dB.push_back (toDb (std::abs (response) * factor));
        return dB;
    };

    if (record.hasFeedbackNetwork())
    {
        record.powerDriveScale = toGain (record.powerInputGainDb);
        const auto own = measureFeedback();
        feedback = toGain (own[findMiddle()]);
        const auto given = engine->measure ("back");
        double gainDb = 0;
        std::vector<double> target (own.size());
        std::transform (own.begin(), own.end(), given.dB.begin(), target.begin(), std::minus<>());
        const double off = fitSections (std::array{ FreeSection{ FreeSection::gain, nullptr, &gainDb } }, target);
        record.powerDriveScale *= toGain (gainDb) * (given.inverts ? -1 : 1);
        std::printf ("  feedback %+.1f dB, off by %.2f dB\n", gainDb, off);
        return;
    }

    // The engine's knob takes highs out of the feedback, also where the circuits have none.
    FreeSection knob{ FreeSection::highShelf, &record.presenceBaseFrequency, &record.presenceDepth, 50, 9000, -40, 0 };
    if (network.hasKnob ("presence"))
    {
        setKnob ("presence", 0);
        const auto flat = measureFeedback();
        setKnob ("presence", 1);
        auto effect = measureFeedback();
        subtract (effect, flat);
        const double off = fitSections (std::array{ knob }, effect);
        std::printf ("  presence %+.1f dB above %.0f Hz, off by %.2f dB\n", record.presenceDepth,
                     record.presenceBaseFrequency, off);
        setKnob ("presence", 0.5);
    }
    else if (!findVexmoorModel (findModelOfChannel (sheet.record, 0))->has (AmpKnob::presence))
        record.presenceDepth = 0;

    auto target = measureFeedback();
    feedback = toGain (target[findMiddle()]);
    double gainDb = 0, depthAtHalf = toDb ((1 + toGain (record.presenceDepth)) / 2);
    knob.gainDb = &depthAtHalf;
    for (size_t i = 0; i < target.size(); ++i)
        target[i] -= knob.respond (getFitFrequencies()[i]);
    const double deviation = fitSections (std::array{ FreeSection{ FreeSection::gain, nullptr, &gainDb },
                                                      FreeSection{ FreeSection::lowShelf, &record.outputShelfFrequency,
                                                                   &record.outputShelfGainDb, 20, 9000 } },
                                          target);
    record.powerDriveScale = toGain (gainDb + record.powerInputGainDb);
    std::printf ("  feedback %+.1f dB, off by %.2f dB\n", gainDb, deviation);
}

void RecordBuilder::buildSupply()
{
    record.powerSmoothingFrequency = 20;
    record.sagFrequency = 20;

    auto& supply = network.getSupply();
    const auto measureHz = [&] (const char* name)
    {
        double hz = 1;
        supply.evaluateMeasuredExpression (name, supply.nominalModel, hz);
        return hz;
    };
    const double draining = measureHz ("<drainHz>");
    record.envelopeFrequency = draining;
    record.envelopeFlag = 1;
    constexpr double gridHz = 120, idle = 0.25; // of the full current
    record.floorDb = toDb (idle * std::numbers::pi * draining / gridHz);

    record.envelopeGainADb = record.envelopeGainBDb = -1000000; // the tubes in front don't notice
    record.envelopeFactor = 0;
    if (constexpr double heard = 0.99; sagDrop > heard)
        return;

    // The engine's curve is level where it begins. A supply gives way at once, as the curve does from here on.
    constexpr double start = 1;
    const auto getLevel = [] (double x) { return std::tanh (x) / x; };
    double end = start;
    while (getLevel (end) > sagDrop * getLevel (start))
        end += 0.01;
    const auto pair = record.powerShaper[1].points;
    const double fullPower = 0.375 * std::abs (pair.back().y - pair.front().y), // mean of the output without its sign
        depth = (end - start) / fullPower;
    record.envelopeGainBDb = toDb (depth);
    record.envelopeFactor = -start / depth;
}

/** The grid of the stage behind the volume knob conducts when it is driven hard, which charges the capacitor in front
    of it. */
void RecordBuilder::buildGridCurrent()
{
    constexpr std::array<int, 11> limitedStages{ 2, 1, 0, 0, 2, 2, 1, 0, 0, 0, 2 };
    if ((size_t) sheet.topology >= limitedStages.size() || limitedStages[(size_t) sheet.topology] == 0)
        return;

    const auto stage = (size_t) limitedStages[(size_t) sheet.topology];
    const auto& model = network.getTubes()[stage]->nominalModel;
    if (model.kind == followerStage) // its cathode gets out of the way
        return;

    // Behind the resistors at the grid the current rises slowly.
    const double gridVolts = 2 * (findOperatingPointValue (model.opResults, "Vcathode") -
                                  findOperatingPointValue (model.opResults, "Vdcinput"));
    const double gain = isFedBack (sheet.topology, (int) stage) ? getSignedGain (record.shaperGainDb[stage]) : 1;
    const double up = std::copysign (1.0, polarity[stage] * gain);
    record.couplingGain = -0.6 * up;
    record.polarityA = -up;
    record.polarityB = gridVolts / unit[stage] / std::abs (gain);
}
