#include "ampmodels/recordbuilder.h"

#include "ampmodels/stacks.h"
#include "amps/simulation/campsimalgorithmprocess.h"
#include "dsp/monotonecurve.h"
#include "spice/pottapers.h"

#include <cstdio>

namespace
{
constexpr double coreInputGain = 0.5; // the amplifier core in front of the engine
constexpr double plateVolts = 400;    // of the output transformer for an engine output of 1
constexpr double lowestPairInput = -10, highestPairInput = 1.25;

double toDb (double gain) { return 20 * std::log10 (std::max (std::abs (gain), 1e-12)); }
double toGain (double dB) { return std::pow (10.0, dB / 20); }

size_t findMiddle()
{
    const auto frequencies = getFitFrequencies();
    return size_t (std::lower_bound (frequencies.begin(), frequencies.end(), 900.0) - frequencies.begin());
}

/** The curve of a stage over the volts at its grid: rising, with a slope of 1 where it rests. */
struct TubeCurve
{
    const alut<double, 256>& table;

    double getInverseGain() const { return table.getXScale(); }
    double operator() (double volts) const { return table.evaluate (volts / getInverseGain()) * getInverseGain(); }
};

/** Where a curve begins and stops to bend. */
template <class Curve>
std::pair<double, double> findSpan (const Curve& curve, double furthest)
{
    const double low = curve (-furthest), high = curve (furthest), tolerance = 0.002 * (high - low);
    double from = -furthest, to = furthest;
    const double step = furthest / 2000;
    while (from < 0 && std::abs (curve (from + step) - low) < tolerance)
        from += step;
    while (to > 0 && std::abs (curve (to - step) - high) < tolerance)
        to -= step;
    return { from, to };
}

/** Picks points until the smooth curve through them stays close: closest where it rests, because that is where soft
   notes live. */
template <class Curve>
WaveshaperDescriptor makeShaper (ModelTables& tables, int size, double min, double max, const Curve& curve)
{
    constexpr int candidates = 512;
    constexpr size_t mostPoints = 48;
    constexpr double tolerance = 1e-4;
    std::vector<breakpoint> all, points;
    for (int i = 0; i <= candidates; ++i)
    {
        const double x = min + i * (max - min) / candidates;
        all.push_back ({ x, curve (x) });
    }
    const double swing = std::abs (all.back().y - all.front().y);
    for (size_t i = 0; i < all.size(); i += candidates / 8)
        points.push_back (all[i]);
    while (points.size() < mostPoints)
    {
        const auto error = [&] (const breakpoint& p)
        { return std::abs (interpolateMonotone (points, p.x) - p.y) / (0.05 * swing + std::abs (p.y)); };
        const auto worst = std::max_element (all.begin(), all.end(),
                                             [&] (const auto& a, const auto& b) { return error (a) < error (b); });
        if (error (*worst) < tolerance)
            break;
        points.insert (
            std::upper_bound (points.begin(), points.end(), worst->x, [] (double x, const auto& p) { return x < p.x; }),
            *worst);
    }
    return { size, min, max, tables.addTaper (std::move (points)) };
}
} // namespace

RecordBuilder::RecordBuilder (const AmpSheet& s, AmpNetwork& n)
    : sheet (s), network (n), record (tables.records[(size_t) s.record])
{
    const auto count = network.getTubes().size();
    unit.assign (count, 1);
    polarity.assign (count, 1);
    fall.assign (count, 1);
    scale.assign (count, 1);
}

std::vector<RecordBuilder::Segment> RecordBuilder::getSegments (int topology)
{
    constexpr const char* input = "input ls0 lp0 g0";
    switch (topology)
    {
        case 0:
            return { { -1, 0, input }, { 0, 1, "stack G1 loop1" }, { 1, 2, "hp1 f1 g2" }, { 2, 3, "hp2 out drive" } };
        case 2:
            return {
                { -1, 0, input }, { 0, 1, "hp0 lp1 G1" }, { 1, 2, "hp1 f1 ls2 loop2" }, { 2, 3, "hp2 stack out drive" }
            };
        case 3:
            return { { -1, 0, input },
                     { 0, 1, "hp0 f0 ls1 G1 loop1" },
                     { 1, 2, "hp1 g2" },
                     { 2, 3, "hp2 f2 ls3 loop3" },
                     { 3, 4, "stack out drive" } };
        case 4:
            return { { -1, 0, input }, { 0, 1, "hp0 f0 G1" }, { 1, 2, "hp1 f1 lp2 g2" }, { 2, 3, "stack out drive" } };
        default:
            throw std::runtime_error ("No plan for topology " + std::to_string (topology));
    }
}

RecordBuilder::Parts RecordBuilder::getParts (const char* text)
{
    Parts parts;
    const auto add = [&] (FreeSection::Kind kind, double* hz, double* dB, double lowest, double highest) {
        parts.sections.push_back ({ kind, hz, dB, lowest, highest });
    };

    for (const auto& word : juce::StringArray::fromTokens (text, " ", ""))
    {
        const auto i = (size_t) word.getLastCharacters (1).getIntValue();
        const auto name = word.trimCharactersAtEnd ("0123456789");
        if (name == "hp")
            add (FreeSection::highPass, &(record.stageHighpassHz[i] = 10), nullptr, 1, 1000);
        else if (word == "loop1" && !findGainRolloff (sheet.record).empty())
            record.stageLowpassKhz[i] = interpolateBreakpoints (findGainRolloff (sheet.record), 0.5) / 1000;
        else if (name == "lp" || name == "loop")
            add (FreeSection::lowPass, &(record.stageLowpassKhz[i] = 20), nullptr, 1, 40);
        else if (name == "ls")
            add (FreeSection::lowShelf, &(record.stageShelfHz[i] = 200), &record.stageShelfGainDb[i], 5, 5000);
        else if (name == "f")
        {
            record.stageFilterType[i] = 3;
            add (FreeSection::highShelf, &(record.stageFilterHz[i] = 500), &record.stageFilterGainDb[i], 20, 10000);
        }
        else if (name == "out")
            add (FreeSection::highPass, &(record.outputHighpassHz = 10), nullptr, 1, 1000);
        else if (name == "drive")
            add (FreeSection::lowPass, &(record.masterOnePoleKhz = 20), nullptr, 1, 60);
        else if (word == "G1")
            parts.hasGain1 = true;
        else if (word == "G2")
            parts.hasGain2 = true;
        else if (name == "stack")
            parts.hasStack = true;

        parts.hasLoop1 = parts.hasLoop1 || word == "loop1";
        if (name == "g" || name == "loop")
            parts.signedGain = &record.shaperGainDb[i];
        if (name == "drive")
            parts.signedGain = &record.masterExtra;
    }
    return parts;
}

std::vector<double> RecordBuilder::getStackResponse (double gain1) const
{
    const auto* row = findStackRow (sheet.stack);
    const auto solver = row->makeSolver();
    std::array<double, 4> shares{};
    for (size_t i = 0; i < shares.size(); ++i)
    {
        const auto& pot = row->pots[i];
        const double position = 0.5;
        const double tapered =
            pot.taper == 0
                ? position
                : std::clamp (getPotTaper ((juce::uint8) StackRow::getPotLaw (pot.taper)).evaluate (position), 0.0,
                              1.0);
        shares[i] = pot.fixed ? pot.offset : tapered * pot.scale + pot.offset;
    }
    juce::ignoreUnused (gain1);

    std::vector<double> dB;
    for (const double hz : getFitFrequencies())
        dB.push_back (toDb (row->gain * std::abs (solver.respond (shares, hz))));
    return dB;
}

/** What lies between two curves, in the units of the engine. */
std::vector<double> RecordBuilder::measureSegment (const Segment& segment, double& sign)
{
    const auto& tubes = network.getTubes();
    auto& to = *tubes[(size_t) segment.to];
    const auto inverseGain = [&] (size_t i)
    {
        if (i + 2 < tubes.size())
            return tubes[i]->nominalModel.transferTableA.getXScale();
        constexpr std::array hz{ 1000.0 };
        return 1 / network.measureOpenLoop (*tubes[i], hz)[0].real();
    };

    const auto net = segment.from < 0 ? juce::String ("in") : network.getPlateNet (*tubes[(size_t) segment.from]);
    const auto responses = network.measure (net, to, getFitFrequencies());
    double factor = inverseGain ((size_t) segment.to) / unit[(size_t) segment.to];
    if (segment.from >= 0)
        factor *= unit[(size_t) segment.from] / inverseGain ((size_t) segment.from);

    std::vector<double> dB;
    for (const auto& response : responses)
        dB.push_back (toDb (std::abs (response) * factor));
    sign = responses[findMiddle()].real() * factor < 0 ? -1 : 1;
    return dB;
}

/** What the sections of a way do that aren't free. */
std::vector<double> RecordBuilder::getFixedResponse (const Parts& parts, double gain1) const
{
    std::vector<double> dB (getFitFrequencies().size());
    if (parts.hasStack)
        dB = getStackResponse (gain1);
    if (const auto rolloff = findGainRolloff (sheet.record); parts.hasLoop1 && !rolloff.empty())
    {
        double kHz = interpolateBreakpoints (rolloff, gain1) / 1000;
        const FreeSection loop{ FreeSection::lowPass, &kHz };
        for (size_t i = 0; i < dB.size(); ++i)
            dB[i] += loop.respond (getFitFrequencies()[i]);
    }
    return dB;
}

void RecordBuilder::fitSegment (const Segment& segment)
{
    auto parts = getParts (segment.parts);
    const auto to = (size_t) segment.to;
    double sign = 1, gainDb = 0, shelfHz = 300, shelfDb = 0;

    const auto measure = [&] (double gain1)
    {
        if (parts.hasGain1 && network.hasKnob ("gain1"))
            network.setKnob ("gain1", gain1);
        auto target = measureSegment (segment, sign);
        const auto fixed = getFixedResponse (parts, gain1);
        for (size_t i = 0; i < target.size(); ++i)
            target[i] -= fixed[i];
        return target;
    };

    auto sections = parts.sections;
    sections.push_back ({ FreeSection::gain, nullptr, &gainDb });
    if (parts.hasGain1 && hasGainShelf())
        sections.push_back ({ FreeSection::lowShelf, &shelfHz, &shelfDb, 50, 5000, -25, 6 });
    const double deviation = fitSections (sections, measure (1));
    std::printf ("  %-24s %+6.1f dB%s, off by %.2f dB\n", segment.parts, gainDb, sign < 0 ? " inverted" : "",
                 deviation);

    if (parts.hasGain1)
    {
        // The volume pot over its whole travel, with the bright capacitor that it may have.
        std::vector<breakpoint> level, corner, depth;
        for (int i = 0; i <= 10; ++i)
        {
            const double position = i / 10.0;
            auto target = measure (position);
            for (size_t k = 0; k < target.size(); ++k)
                for (const auto& section : parts.sections)
                    target[k] -= section.respond (getFitFrequencies()[k]);
            std::vector<FreeSection> moving{ { FreeSection::gain, nullptr, &gainDb } };
            shelfDb = 0;
            if (hasGainShelf())
                moving.push_back ({ FreeSection::lowShelf, &shelfHz, &shelfDb, 50, 5000, -25, 6 });
            fitSections (moving, target);
            level.push_back ({ position, toGain (gainDb + shelfDb) });
            corner.push_back ({ position, shelfHz });
            depth.push_back ({ position, toGain (shelfDb) });
        }
        const double top = level.back().y;
        for (auto& point : level)
            point.y /= top;
        record.gain1Taper = tables.addTaper (level);
        record.gain1CurveA = tables.addTaper (corner);
        record.gain1CurveB = tables.addTaper (depth);
        record.gain1ScaleDb = toDb (top);
        gainDb = 0;
        if (network.hasKnob ("gain1"))
            network.setKnob ("gain1", 0.5);
    }

    // Who gives the gain, and who turns the phase.
    if (segment.from < 0)
        gainDb -= toDb (coreInputGain * 0.7);
    polarity[to] = segment.from < 0 ? 1 : polarity[(size_t) segment.from];
    if (parts.signedGain != nullptr)
    {
        if (gainDb < 0 && segment.from >= 0)
            scale[(size_t) segment.from] = toGain (std::exchange (gainDb, 0));
        *parts.signedGain = sign < 0 ? -std::max (gainDb, 1e-6) : gainDb;
    }
    else
    {
        scale[(size_t) segment.from] = toGain (gainDb);
        fall[(size_t) segment.from] = sign;
    }
}

/** Some models have the shelf only while the bright switch is on. */
bool RecordBuilder::hasGainShelf() const
{
    constexpr std::array needBright{ 4, 5, 9, 15, 22, 23, 24, 27, 30, 38 };
    return sheet.topology != 1 && sheet.topology != 2 &&
           std::find (needBright.begin(), needBright.end(), sheet.record) == needBright.end();
}

void RecordBuilder::buildCurve (size_t i)
{
    const TubeCurve curve{ network.getTubes()[i]->nominalModel.transferTableA };
    const auto [from, to] = findSpan (curve, 20);
    const double up = polarity[i], u = unit[i];
    double min = from / u, max = to / u;
    if (up < 0)
        std::swap (min = -min, max = -max);
    record.shaper[i] = makeShaper (tables, 2048, min, max,
                                   [&] (double x) { return fall[i] * up * scale[i] * curve (up * x * u) / u; });
}

void RecordBuilder::build()
{
    record = {};
    record.topologyId = sheet.topology;
    record.toneStackId = sheet.stack;
    record.gain1Taper = record.gain2Taper = record.masterTaper = record.gain1CurveA = record.gain1CurveB =
        tables.addTaper ({ { 0, 1 }, { 1, 1 } });
    record.stageLowpassKhz.fill (200);
    record.stageHighpassHz.fill (1);
    record.stageShelfHz.fill (100);
    record.stageFilterHz.fill (1000);
    record.stageFilterType.fill (3);
    record.polarityA = 0;

    std::printf ("record %d\n", sheet.record);
    buildPowerStage();
    for (const auto& segment : getSegments (sheet.topology))
        fitSegment (segment);
    for (size_t i = 0; i + 2 < network.getTubes().size(); ++i)
        buildCurve (i);
    buildSupply();
}

void RecordBuilder::buildPowerStage()
{
    auto &splitter = network.getSplitter(), &power = network.getPowerStage();
    const auto frequencies = getFitFrequencies();
    const auto middle = findMiddle();

    // The splitter: half the difference of its two plates.
    const auto gainA = network.measureOpenLoop (splitter, frequencies, 0)[middle].real(),
               gainB = network.measureOpenLoop (splitter, frequencies, 1)[middle].real();
    const auto &tableA = splitter.nominalModel.transferTableA, &tableB = splitter.nominalModel.transferTableB;
    const auto split = [&] (double volts)
    { return (tableA.evaluate (gainA * volts) - tableB.evaluate (gainB * volts)) / (gainA - gainB); };
    const auto [from, to] = findSpan (split, 200);
    auto& splitterUnit = unit[unit.size() - 2];
    splitterUnit = std::max (-from, to) / 2;
    record.powerShaper[0] =
        makeShaper (tables, 2048, -2, 2, [&] (double x) { return split (x * splitterUnit) / splitterUnit; });

    // One device of the pair, from cut-off to where it gives no more.
    const TubeCurve device{ power.nominalModel.transferTableA };
    std::tie (cutOff, full) = findSpan (device, 200);
    auto& pairUnit = unit.back();
    pairUnit = (full - cutOff) / (highestPairInput - lowestPairInput);
    record.powerFactorC = lowestPairInput - cutOff / pairUnit;
    setPairTrim ({ sheet.getNumber ("sagged", 0), sheet.getNumber ("cold", 0), sheet.getNumber ("skew", 0),
                   sheet.getNumber ("swing", 0.1) });

    // Between them.
    const double plates = std::abs (gainA - gainB) / 2 * splitterUnit;
    std::vector<double> target;
    for (const auto& response : network.measureOpenLoop (power, frequencies))
        target.push_back (toDb (std::abs (response * device.getInverseGain()) * plates / pairUnit));
    record.outputHighpass2Hz = 10;
    record.powerShelfFrequency = 5000;
    record.powerShelfGainDb = 0;
    const FreeSection sections[]{ { FreeSection::gain, nullptr, &record.powerInputGainDb },
                                  { FreeSection::highPass, &record.outputHighpass2Hz, nullptr, 1, 200 },
                                  { FreeSection::highShelf, &record.powerShelfFrequency, &record.powerShelfGainDb, 500,
                                    20000, -60, 0 } };
    const double deviation = fitSections (sections, target);
    std::printf ("  splitter -> pair %+.1f dB, off by %.2f dB, unit %.2f V, pair unit %.2f V, bias %.2f\n",
                 record.powerInputGainDb, deviation, splitterUnit, pairUnit, record.powerFactorC);

    record.outputHighpass3Hz = 2;
    record.presenceFrequency = 5000;
    record.outputShelfFrequency = 1000;
    record.presenceBaseFrequency = 1500;

    // The negative feedback, as the grid of the splitter feels it.
    if (const int pin = splitter.findInputPin ("InB"); pin >= 0 && splitter.getInputNetName (pin) == "feedback")
    {
        double transformer = 0;
        power.evaluateMeasuredExpression ("<TransformerGain>", power.nominalModel, transformer);
        const auto responses = network.measure ("feedback", splitter, frequencies);
        const double factor =
            transformer * double (power.getParameter ("fFeedbackGain")) * plateVolts / gainA / splitterUnit;
        std::vector<double> feedback;
        for (const auto& response : responses)
            feedback.push_back (toDb (std::abs (response) * factor));
        double gainDb = 0;
        const FreeSection feedbackSections[]{ { FreeSection::gain, nullptr, &gainDb },
                                              { FreeSection::lowShelf, &record.outputShelfFrequency,
                                                &record.outputShelfGainDb, 20, 9000 } };
        const double off = fitSections (feedbackSections, feedback);
        record.powerDriveScale = toGain (gainDb + record.powerInputGainDb);
        std::printf ("  feedback %+.1f dB, off by %.2f dB\n", gainDb, off);
    }
}

void RecordBuilder::setPairTrim (const PairTrim& trim)
{
    const auto& table = network.getPowerStage().nominalModel.transferTableA;
    const double inverseGain = table.getXScale(), pairUnit = unit.back(), bias = record.powerFactorC;
    const bool sags = network.getPowerStage().sagActive;
    record.powerShaper[1] = makeShaper (tables, 2048, lowestPairInput, highestPairInput,
                                        [&] (double x)
                                        {
                                            const double v = (x - bias) * pairUnit / inverseGain;
                                            const double plate =
                                                sags ? table.evaluateBlend (v, 1 - trim.sagged) : table.evaluate (v);
                                            return -2 * plate / plateVolts;
                                        });
    record.powerFactorD = trim.swing;
    record.powerFactorE = trim.cold * (1 + trim.skew);
    record.powerFactorF = 0;
    record.powerFactorG = 0;
    record.powerFactorH = trim.cold * (1 - trim.skew);
}

void RecordBuilder::buildSupply()
{
    record.powerSmoothingFrequency = 20;
    record.sagFrequency = 20;
    record.envelopeFrequency = 5;
    record.envelopeGainADb = record.envelopeGainBDb = -1000000;
    record.outputLevelDb = 0;
}
