/*
 * Turns the measured circuits of an amplifier into the settings, tapers and curves of one record
 * for the engine. build() first sets plain defaults and works out the power stage, whose units,
 * splitter gain and remainders the later steps need. It then fits the filters between the stages
 * in three rounds, the last of which also places the gains and tapers. Each way is measured with
 * measureWay(), relieved of what is fixed, and fitted by fitSections(), which writes its results
 * through pointers into the record. The vectors unit, polarity, fall, scale and left carry what
 * one way finds to the next, and the curves are drawn from them at the end.
 */
#include "ampmodels/recordbuilder.h"

#include "ampmodels/curvepoints.h"
#include "ampmodels/recordfields.h"
#include "ampmodels/stacks.h"
#include "amps/vexmoormodels.h"

#include "spice/pottapers.h"

#include <cstdio>
#include <numbers>

namespace
{
constexpr double coreInputGain = 0.5; // the amplifier core in front of the engine

// The sign is lost here, so callers that need the phase keep it apart. A gain of 0 becomes -240 dB
// instead of minus infinity, which keeps differences and fits finite.
double toDb (double gain) { return 20 * std::log10 (std::max (std::abs (gain), 1e-12)); }
double toGain (double dB) { return std::pow (10.0, dB / 20); }

// Index of the first fit frequency that is not below 900 Hz. The frequencies have to be in rising
// order and reach that far, or the index lies past the end.
size_t findMiddle()
{
    const auto frequencies = getFitFrequencies();
    return size_t (std::lower_bound (frequencies.begin(), frequencies.end(), 900.0) - frequencies.begin());
}

// dB needs at least as many values as from, whose length sets how many are read.
void subtract (std::vector<double>& from, const std::vector<double>& dB)
{
    std::transform (from.begin(), from.end(), dB.begin(), from.begin(), std::minus<>());
}
} // namespace

RecordBuilder::RecordBuilder (const AmpSheet& s, AmpNetwork& n)
    : sheet (s), network (n), record (tables.records[(size_t) s.record])
{
    // The last two stages are the splitter and the output pair. buildPowerStage() sets their
    // units, and the last entry of left too.
    const auto count = network.getTubes().size();
    unit.assign (count, 1);
    polarity.assign (count, 1);
    fall.assign (count, 1);
    scale.assign (count, 1);
    left.assign (count, Decibels (getFitFrequencies().size()));
    if (sheet.topology == 10) // the equaliser in front turns the phase
        polarity[0] = -1;

    // A follower takes what a plate swings; the other stages reckon in volts.
    for (size_t i = 0; i + 2 < count; ++i)
        if (const auto& model = network.getTubes()[i]->nominalModel; model.kind == followerStage)
        {
            // The span of the curve becomes 4.5 units wide at the input of the engine: one that
            // reaches over 90 volts gets a unit of 20.
            const auto [from, to] = findSpan (TubeCurve{ model.transferTableA }, 400);
            unit[i] = (to - from) / 4.5;
        }
}

void RecordBuilder::build()
{
    // The order counts: clearing after setFields() would wipe the fields of the sheet, and the
    // defaults below replace what the sheet says about the same fields.
    record = {};
    setFields (record, sheet.fields);
    record.topologyId = sheet.topology;
    record.toneStackId = sheet.stack;
    record.gain1Taper = record.gain2Taper = record.masterTaper = record.gain1CurveA = record.gain1CurveB =
        tables.addTaper ({ { 0, 1 }, { 1, 1 } });
    record.stageLowpassKhz.fill (200);
    record.stageHighpassHz.fill (1);
    record.stageShelfHz.fill (100);
    record.stageFilterHz.fill (1000);
    record.stageFilterType.fill (3);

    // addSection() treats the hp, lp and ls filters of such a record as given, so these values
    // stay and the fits work around them.
    if (isSettled())
    {
        record.stageLowpassKhz = { 50, 6, 20, 20, 20, 20 };
        record.stageHighpassHz[0] = 20;
        record.stageShelfHz = { 5, 2, 1, 1, 1, 1 };
        record.stageShelfGainDb[0] = -6;
    }

    std::printf ("record %d: %s\n", sheet.record, sheet.title.toRawUTF8());
    // What a bright switch does that the circuits don't have: a capacitor across the volume pot.
    record.brightFrequency = 1500;
    record.brightGainDb = -6;
    record.brightSecondGainDb = 6;
    if (getSecondGainDb() != 0)
        record.brightFrequency = 40; // the section belongs to the second gain, which turns all of the sound up
    if (hasShelfOnlyWhenBright())
    {
        record.gain1CurveA = tables.addTaper ({ { 0, 1500 }, { 1, 1500 } });
        const double depth = record.shelfWhileDark; // while it is dark the shelf has to be level
        // The division is guarded against 0. A depth of 0.5 gives a curve that stays at 2, and the
        // two multiply to 1.
        record.gain1CurveB =
            tables.addTaper (depth > 0 ? std::vector<Breakpoint>{ { 0, 1 / depth }, { 1, 1 / depth } }
                                       : std::vector<Breakpoint>{ { 0, 0.25 }, { 0.5, 0.5 }, { 1, 1 } });
    }

    if (sheet.topology == 10)
        record.filterSet[1] = { BiquadType::peak, 120, 3, 0, 0.7 };

    // Has to exist before the steps below, which ask it for the networks named in the ways, the
    // pots behind the splitter and the feedback.
    if (sheet.topology > 10)
        engine = std::make_unique<EngineNetworks> (sheet.record);
    if (sheet.topology == 12 || sheet.topology == 13)
        fitDarkSwitch();

    // These three build on each other: the feedback is reckoned with the input gain and the unit
    // that the power stage found, and the pair with the loop that the feedback makes.
    buildPowerStage();
    fitFeedback();
    buildPair (getPairTrim());
    // A fit takes into account what the others left over, and a loop may change the unit of its
    // stage, so the first two rounds let these numbers come to rest. The last round leaves the
    // units alone and writes gains and tapers with them.
    for (const bool isLastTime : { false, false, true })
        for (const auto& way : getEngineWays (sheet.topology))
            fitWay (way, isLastTime);
    if (record.shelfWhileBright == 0) // the bright switch turns the shelf of gain 1 off, which it has to make up for
    {
        // If the curve reads 0.5 at half, about -6 dB goes to the first gain and +6 dB to the
        // second, so their sum stays as it was.
        const double shelfDb = toDb (interpolateBreakpoints (record.gain1CurveB, 0.5));
        record.brightGainDb += shelfDb;
        record.brightSecondGainDb -= shelfDb;
    }
    // Needs the polarity, fall and scale that the last round has placed. The two stages left out
    // have their curves from buildPair().
    for (size_t i = 0; i + 2 < network.getTubes().size(); ++i)
        buildCurve (i);
    buildTremolo();
    buildGridCurrent();
    // Has to come after the curves, which it redraws, and after buildGridCurrent(), whose values
    // it replaces.
    if (isSettled())
        settle();
    // The measurements of the tapers leave their knobs fully up.
    for (const char* knob : { "gain1", "gain2", "master" })
        setKnob (knob, 0.5);
}

// The ways between the curves

void RecordBuilder::setKnob (const char* name, double position)
{
    // A knob that the circuits lack is passed over, so callers can set the usual ones without
    // asking.
    if (network.hasKnob (name))
        network.setKnob (name, position);
}

/** The bright section of some models is their second gain knob. At half it lets so much through. */
double RecordBuilder::getSecondGainDb() const
{
    // Without such a curve the answer is 0 dB, which build() takes as a sign that there is no
    // second gain here.
    return record.gain2ShelfOutput.empty() ? 0 : toDb (interpolateBreakpoints (record.gain2ShelfOutput, 0.5));
}

// Splits a word into a name and the stage given by its last digit: "lp2" is the low-pass in
// stageLowpassKhz[2]. A word without a digit gets stage 0, and a name not known here adds nothing.
// A set section counts with the value it has, a free one is left to the fit.
void RecordBuilder::addSection (Parts& parts, const juce::String& word, bool isSet)
{
    const auto i = (size_t) word.getLastCharacters (1).getIntValue();
    const auto name = word.trimCharactersAtEnd ("0123456789");
    if (isSettled() && (name == "hp" || name == "lp" || name == "ls"))
        isSet = true;
    const auto add = [&] (FreeSection section, double start)
    {
        // The start value is given once for each field. Later rounds go on from what the round
        // before has found.
        if (!isSet && started.insert (section.frequency).second)
            *section.frequency = start;
        (isSet ? parts.set : parts.free).push_back (section);
    };

    if (name == "hp")
        add ({ FreeSection::highPass, &record.stageHighpassHz[i], nullptr, 1, 1000 }, 10);
    else if (name == "lp" || name == "loop")
        add ({ FreeSection::lowPass, &record.stageLowpassKhz[i], nullptr, 1, 40 }, 20);
    else if (name == "ls")
        add ({ FreeSection::lowShelf, &record.stageShelfHz[i], &record.stageShelfGainDb[i], 5, 5000 }, 200);
    else if (name == "f")
        add ({ FreeSection::highShelf, &record.stageFilterHz[i], &record.stageFilterGainDb[i], 20, 10000 }, 500);
    else if (name == "out")
        add ({ FreeSection::highPass, &record.outputHighpassHz, nullptr, 1, 1000 }, 10);
    else if (name == "drive")
        add ({ FreeSection::lowPass, &record.masterOnePoleKhz, nullptr, 1, 60 }, 20);

    // A free gain word tells where placeGain() puts the gain of the way. If several words name a
    // place, the last one stays.
    if (!isSet && (name == "g" || name == "loop"))
        parts.signedGain = &record.shaperGainDb[i];
    if (!isSet && name == "drive")
        parts.signedGain = &record.masterExtra;
}

// Reads the words of a way. One that begins with "=" stands for a section that this way has to
// take as it is, so the fit doesn't move it.
RecordBuilder::Parts RecordBuilder::getParts (const char* words)
{
    Parts parts;
    for (const auto& word : juce::StringArray::fromTokens (words, " ", ""))
    {
        const bool isSet = word.startsWithChar ('=');
        const bool isInput = word == "lp0", isLoop = word == "loop1";
        const auto rolloff = isInput ? record.gain1InputRolloff : isLoop ? record.gain1StageRolloff : TaperCurve();
        const auto secondRolloff = isInput  ? record.gain2InputRolloff
                                   : isLoop ? record.gain2StageRolloff
                                            : TaperCurve();
        // The curves are in Hz and the field in kHz: 5000 at half becomes 5. If both curves exist,
        // the second one decides the field.
        for (const auto& curve : { rolloff, secondRolloff })
            if (!curve.empty())
                record.stageLowpassKhz[isInput ? 0 : 1] = interpolateBreakpoints (curve, 0.5) / 1000;
        // A corner that moves with gain 1 is kept as a curve and applied by getSetResponse() for
        // each position, so it gets no section of its own. A corner that moves with gain 2 alone
        // becomes a set section at its value for half.
        if (!rolloff.empty())
            parts.rolloff = rolloff;
        else
            addSection (parts, isSet ? word.substring (1) : word, isSet || !secondRolloff.empty());
        // addSection() may have been skipped, or called with the corner as set, and then it names
        // no gain. The loop needs one in either case.
        if (word == "loop1")
            parts.signedGain = &record.shaperGainDb[1];
        if (word.startsWith ("net"))
            parts.network = word.toStdString();
        if (word == "bright")
            parts.set.push_back ({ FreeSection::highShelf, &record.brightFrequency, &record.brightGainDb });
        parts.stack = parts.stack || word == "stack";
        parts.shelf = parts.shelf || word == "shelf";
        parts.level1 = parts.level1 || word == "level1";
        parts.level2 = parts.level2 || word == "level2";
        parts.drive = parts.drive || word == "drive";
    }
    return parts;
}

RecordBuilder::Decibels RecordBuilder::getStackResponse (double gain1) const
{
    // The sheet has to name a stack that has a row, as the result isn't checked.
    const auto* row = findStackRow (sheet.stack);
    const auto solver = row->makeSolver();
    std::array<double, 4> shares{};
    for (size_t i = 0; i < shares.size(); ++i)
    {
        const auto& pot = row->pots[i];
        // Pots that follow the gain move with gain 1, the others stay at half. With a straight
        // taper, a scale of 0.8 and an offset of 0.2, half gives a share of 0.6. A fixed pot gives
        // its offset alone.
        const double position = pot.followsGain ? gain1 : 0.5;
        const auto& law = getPotTaper ((juce::uint8) StackRow::getPotLaw (pot.taper));
        const double tapered = pot.taper == 0 ? position : std::clamp (law.evaluate (position), 0.0, 1.0);
        shares[i] = pot.fixed ? pot.offset : tapered * pot.scale + pot.offset;
    }

    Decibels dB;
    for (const double hz : getFitFrequencies())
        dB.push_back (toDb (row->gain * std::abs (solver.respond (shares, hz))));
    return dB;
}

/** What is on a way that no fit may move. */
RecordBuilder::Decibels RecordBuilder::getSetResponse (const Parts& parts, double gain1) const
{
    const auto frequencies = getFitFrequencies();
    Decibels dB = parts.stack ? getStackResponse (gain1) : Decibels (frequencies.size());
    // The second gain knob stands at half during the fit. Its share is counted here, or the fit
    // would put it into the gain of the way as well.
    if (parts.level1)
        for (auto& value : dB)
            value += getSecondGainDb();
    if (!parts.network.empty())
    {
        const auto response = engine->measure (parts.network, gain1).dB;
        std::transform (dB.begin(), dB.end(), response.begin(), dB.begin(), std::plus<>());
    }
    // Without a curve the corner lies at 1e6 kHz, so far up that the low-pass does next to
    // nothing.
    double rolloffKhz = parts.rolloff.empty() ? 1e6 : interpolateBreakpoints (parts.rolloff, gain1) / 1000;
    const FreeSection rolloff{ FreeSection::lowPass, &rolloffKhz };
    for (size_t i = 0; i < dB.size(); ++i)
    {
        dB[i] += rolloff.respond (frequencies[i]);
        for (const auto& section : parts.set)
            dB[i] += section.respond (frequencies[i]);
    }
    return dB;
}

/** What lies between two curves, in the units of the engine. */
RecordBuilder::Decibels RecordBuilder::measureWay (const EngineWay& way, double& sign)
{
    // The response is turned from volts into engine units: it grows with the unit of the stage it
    // comes from and shrinks with the unit of the stage it goes to. With 2 in front and 4 behind,
    // it loses 6 dB. Ways from the input have no unit in front. For the splitter the gain found by
    // buildPowerStage() stands in for the scale of the table.
    const auto& tubes = network.getTubes();
    const auto inverseGain = [&] (int i)
    {
        return (size_t) i + 2 < tubes.size() ? tubes[(size_t) i]->nominalModel.transferTableA.getXScale()
                                             : 1 / splitterGain;
    };

    const auto net = way.from < 0 ? juce::String ("in") : network.getPlateNet (*tubes[(size_t) way.from]);
    double factor = inverseGain (way.to) / unit[(size_t) way.to];
    if (way.from >= 0)
        factor *= unit[(size_t) way.from] / inverseGain (way.from);

    Decibels dB;
    const auto responses =
        network.measure (net, *tubes[(size_t) way.to], getFitFrequencies(),
                         tubes[(size_t) way.to] == &network.getSplitter() && sharedPlateGain != 0 ? "OutE" : "OutA");
    for (const auto& response : responses)
        dB.push_back (toDb (std::abs (response) * factor));
    // The phase is judged at one frequency near 1 kHz, as filters turn it further at the ends of
    // the range.
    sign = responses[findMiddle()].real() * factor < 0 ? -1 : 1;
    return dB;
}

// Finds the filters and the gain of one way with the knobs at half. What is fixed on the way and
// what other ways left over comes off the target first. Main ways then note their own remainder
// for the others, and the last round hands the gain on to the knobs, the curves and the gain
// fields.
void RecordBuilder::fitWay (const EngineWay& way, bool isLastTime)
{
    constexpr double usual = 0.5; // position of all knobs while the filters are found
    for (const char* knob : { "gain1", "gain2", "master" })
        setKnob (knob, usual);
    // Comes after the loop, which would open this knob again.
    setKnob (way.closed, 0);
    // The way through gain 2 has no counterpart in circuits without that knob. A taper that stays
    // at 0 shuts it, and its remainders are not touched.
    if (juce::String (way.closed) == "gain1" && !network.hasKnob ("gain2"))
    {
        record.gain2Taper = tables.addTaper ({ { 0, 0 }, { 1, 0 } });
        return;
    }

    const auto parts = getParts (way.parts);
    double sign = 1, gainDb = 0, shelfHz = 300, shelfDb = 0;
    const auto own = measureWay (way, sign);
    // The network of the engine turns the phase itself, so it must not be turned a second time by
    // placeGain().
    if (!parts.network.empty() && engine->measure (parts.network).inverts)
        sign = -sign;
    auto target = own;
    subtract (target, getSetResponse (parts, usual));
    // A way with "=" words shares sections that another way has fitted. It makes up just for the
    // way into its own first stage and the one into the splitter, and leaves no remainder itself.
    // A main way makes up for every entry but its own.
    const bool isMainWay = !juce::String (way.parts).containsChar ('=');
    for (size_t i = 0; i < left.size(); ++i)
        if (isMainWay ? i != (size_t) way.to : (int) i == way.from || i + 2 == left.size())
            subtract (target, left[i]);
    auto sections = parts.free;
    sections.push_back ({ FreeSection::gain, nullptr, &gainDb });
    // The limits let the shelf take lows away but not add them. Its values serve this fit alone;
    // fitLevel1() finds them anew for each position of the knob.
    if (parts.shelf && !hasShelfOnlyWhenBright())
        sections.push_back ({ FreeSection::lowShelf, &shelfHz, &shelfDb, 50, 5000, -25, 0 });
    const double deviation = fitSections (sections, target);
    if (isMainWay)
    {
        // The remainder is what the engine gives minus what the circuits give. Where it is +1 dB,
        // the next way to be fitted aims 1 dB lower there.
        auto& rest = left[(size_t) way.to] = getSetResponse (parts, usual);
        for (size_t i = 0; i < rest.size(); ++i)
            for (const auto& section : sections)
                rest[i] += section.respond (getFitFrequencies()[i]);
        subtract (rest, own);
        const double middle = rest[findMiddle()]; // a gain is never left to others
        for (auto& dB : rest)
            dB -= middle;
    }
    if (!isLastTime)
    {
        // A loop plays as it should only if its curve rises by 1. So the gain that is too much behind it moves in front
        // of it, by a larger unit.
        if (isMainWay && way.from >= 0 && isFedBack (sheet.topology, way.from) && gainDb < 0)
            unit[(size_t) way.from] *= toGain (-gainDb);
        // A gain of -6 dB about doubles the unit. In the next round measureWay() then finds 6 dB
        // more behind the stage and 6 dB less in front of it.
        return;
    }
    std::printf ("  %d > %d %-30s %+6.1f dB%s, off by %.2f dB\n", way.from, way.to, way.parts, gainDb,
                 sign < 0 ? " inverted" : "", deviation);

    if (parts.level1)
    {
        record.gain1ScaleDb = fitLevel1 (way, parts);
        // This gain is already there before the engine: with a pad of 1, toDb (0.5) is about -6
        // dB, so the scale rises by 6 dB.
        if (way.from < 0)
            record.gain1ScaleDb -= toDb (coreInputGain * getInputPad (sheet.topology));
        fitBright (way, parts);
        // The gain is in gain1ScaleDb now. Left in place, it would be counted again by
        // placeGain().
        gainDb = 0;
    }
    if (parts.level2)
    {
        record.gain2Taper = measureTaper (way, "gain2");
        // The taper is 1 when the knob is up, but the gain was found at half. If the taper lets
        // 0.1 through there, which is -20 dB, a gain of 10 dB needs a scale of 30 dB.
        record.gain2ScaleDb = gainDb - toDb (interpolateBreakpoints (record.gain2Taper, usual));
        gainDb = 0;
    }
    if (parts.drive)
    {
        record.masterTaper = measureTaper (way, "master");
        // The same for the master, except that the rest of the gain goes on to placeGain().
        gainDb -= toDb (interpolateBreakpoints (record.masterTaper, usual));
    }
    placeGain (way, parts, gainDb, sign);
}

/** The volume pot over its whole travel, with what it does to the lows. Returns the gain when it is up. */
double RecordBuilder::fitLevel1 (const EngineWay& way, const Parts& parts)
{
    // Needs the free sections as fitWay() has just found them at half: they are taken off at each
    // position, so what remains is the work of the pot. The corner of the shelf is kept from one
    // position to the next as the start of its fit, while gain and depth begin at 0 again.
    const bool hasShelf = parts.shelf && !hasShelfOnlyWhenBright();
    std::vector<Breakpoint> level, corner, depth;
    double ignored = 1, shelfHz = 300;
    for (int i = 0; i <= 10; ++i)
    {
        const double position = i / 10.0;
        setKnob ("gain1", position);
        auto target = measureWay (way, ignored);
        subtract (target, getSetResponse (parts, position));
        for (size_t k = 0; k < target.size(); ++k)
            for (const auto& section : parts.free)
                target[k] -= section.respond (getFitFrequencies()[k]);

        double gainDb = 0, shelfDb = 0;
        std::vector<FreeSection> moving{ { FreeSection::gain, nullptr, &gainDb } };
        if (hasShelf)
            moving.push_back ({ FreeSection::lowShelf, &shelfHz, &shelfDb, 50, 5000, -25, 0 });
        fitSections (moving, target);
        // The level is the one below the shelf. A gain of -10 dB with a shelf of -6 dB gives -16
        // dB, or 0.16, and a depth of 0.5.
        level.push_back ({ position, toGain (gainDb + shelfDb) });
        corner.push_back ({ position, shelfHz });
        depth.push_back ({ position, toGain (shelfDb) });
    }
    // At 0 the target is one near-silence minus another, which says nothing about the level. The
    // next position has to stand in for it.
    if (parts.stack &&
        findStackRow (sheet.stack)->pots.back().followsGain) // which lets nothing through when it is down
        level.front().y = level[1].y;
    // The taper ends at 1, and what was divided out is returned for the scale of gain 1.
    const double top = level.back().y;
    for (auto& point : level)
        point.y /= top;
    record.gain1Taper = tables.addTaper (level);
    // Otherwise both curves belong to the bright switch and are left to fitBright().
    if (!hasShelfOnlyWhenBright())
    {
        record.gain1CurveA = tables.addTaper (corner);
        record.gain1CurveB = tables.addTaper (depth);
    }
    return toDb (top);
}

/** The highs that a bright switch lets past the volume pot. */
void RecordBuilder::fitBright (const EngineWay& way, const Parts& parts)
{
    // Without the switch the record keeps what build() has put in.
    if (!network.hasKnob ("bright"))
        return;

    double ignored = 1, hz = 1500, dB = 0, gainDb = 0;
    // Expects the switch to be off and leaves it off. All else stands still between the two
    // measurements, so units and filters cancel and the effect of the switch remains.
    const auto measureEffect = [&]
    {
        const auto off = measureWay (way, ignored);
        setKnob ("bright", 1);
        auto effect = measureWay (way, ignored);
        setKnob ("bright", 0);
        subtract (effect, off);
        return effect;
    };

    // Highs let through are written as a gain with a shelf that takes the lows back: 6 dB more
    // highs become a gain of 6 dB and a shelf of -6 dB.
    const std::array shelf{ FreeSection{ FreeSection::gain, nullptr, &gainDb },
                            FreeSection{ FreeSection::lowShelf, &hz, &dB, 50, 8000, -30, 3 } };
    // Here the effect is drawn over the travel of gain 1, and the shelf has to say it all, as the
    // curves hold no gain.
    if (parts.shelf && hasShelfOnlyWhenBright())
    {
        std::vector<Breakpoint> corner, depth;
        for (int i = 0; i <= 10; ++i)
        {
            setKnob ("gain1", i / 10.0);
            fitSections (shelf, measureEffect());
            corner.push_back ({ i / 10.0, hz });
            depth.push_back ({ i / 10.0, toGain (dB) });
        }
        record.gain1CurveA = tables.addTaper (corner);
        record.gain1CurveB = tables.addTaper (depth);
        return;
    }
    // fitLevel1() has left the knob fully up.
    setKnob ("gain1", 0.5);
    fitSections (shelf, measureEffect());
    record.brightFrequency = hz;
    record.brightGainDb = dB;
    record.brightSecondGainDb = gainDb;
}

/** The switch of the models 41 and 42 takes highs away when it is off. */
void RecordBuilder::fitDarkSwitch()
{
    // Start values for the fit, and at 0 dB a level shelf for circuits without the switch.
    record.brightFrequency = 2000;
    record.brightGainDb = 0;
    if (!network.hasKnob ("bright"))
        return;
    double ignored = 1;
    // Both measurements carry the same units, which cancel in the difference. That is why this can
    // run before the power stage is known.
    const EngineWay way{ 0, 1, "" };
    setKnob ("bright", 1);
    const auto on = measureWay (way, ignored);
    setKnob ("bright", 0);
    auto effect = measureWay (way, ignored);
    subtract (effect, on);
    // Takes up a change in overall level, so that it doesn't bend the shelf. It isn't kept.
    double gainDb = 0;
    fitSections (std::array{ FreeSection{ FreeSection::gain, nullptr, &gainDb },
                             FreeSection{ FreeSection::highShelf, &record.brightFrequency, &record.brightGainDb, 200,
                                          9000, -20, 0 } },
                 effect);
}

/** How loud a knob lets the middle through. */
TaperCurve RecordBuilder::measureTaper (const EngineWay& way, const char* knob)
{
    // A flat taper at 1 adds 0 dB wherever its value at half is taken off a gain.
    if (!network.hasKnob (knob))
        return tables.addTaper ({ { 0, 1 }, { 1, 1 } });

    double ignored = 1;
    std::vector<Breakpoint> level;
    for (int i = 0; i <= 10; ++i)
    {
        setKnob (knob, i / 10.0);
        level.push_back ({ i / 10.0, toGain (measureWay (way, ignored)[findMiddle()]) });
    }
    // Can't be 0, as toDb() has a floor. The knob stays up afterwards.
    const double top = level.back().y;
    for (auto& point : level)
        point.y /= top;
    return tables.addTaper (level);
}

/** Who gives the gain of a way, and who turns the phase. */
void RecordBuilder::placeGain (const EngineWay& way, const Parts& parts, double gainDb, double sign)
{
    // Works on what fitWay() has not yet given to a knob. A turned phase goes to one place: the
    // curve of the stage in front, the sign of a gain field, or the polarity of the stage behind.
    // The polarity is handed on from stage to stage, so the ways have to come in the order of the
    // sound.
    const auto to = (size_t) way.to;
    if (way.from < 0)
    {
        if (parts.signedGain != nullptr)
            *parts.signedGain = gainDb - toDb (coreInputGain * getInputPad (sheet.topology));
        return;
    }

    const auto from = (size_t) way.from;
    polarity[to] = polarity[from];
    const bool isSubtracted = sheet.topology == 6; // the other branch behind this stage
    const bool isLoop = isFedBack (sheet.topology, way.to);
    // The curve in front takes the sign, and 1 is left for the steps below. In a loop this would
    // turn the feedback too.
    if (!isFedBack (sheet.topology, way.from) && !isSubtracted)
        fall[from] = std::exchange (sign, 1);
    // A cut goes into the height of the curve in front: -6 dB makes it half as high. So a gain
    // that reaches the field is not below 0, and the sign of the field is free to tell the phase:
    // -12 means 12 dB, inverted.
    if (gainDb < 0 || parts.signedGain == nullptr)
        scale[from] *= toGain (std::exchange (gainDb, 0));
    if (parts.signedGain != nullptr && sheet.topology == 10 && isLoop)
    {
        *parts.signedGain = gainDb / 2; // counts twice, and turns the phase twice
        polarity[to] *= std::exchange (sign, 1);
    }
    else if (parts.signedGain != nullptr)
        *parts.signedGain = sign < 0 ? -std::max (gainDb, 1e-6) : gainDb; // the sign of 0 would be lost
    else if (sign < 0)
        polarity[to] = -polarity[to];
    if (record.midPeakOutput < 0 && way.from == 0) // its equaliser turns the phase
        polarity[to] = -polarity[to];
}

// A curve in engine units: the input is multiplied by the unit to get volts, and the output is
// divided by it. polarity mirrors input and output alike, while fall and scale act on the output.
void RecordBuilder::buildCurve (size_t i)
{
    const TubeCurve curve{ network.getTubes()[i]->nominalModel.transferTableA };
    const double up = polarity[i], u = unit[i];
    const auto [from, to] = findSpan (curve, 20 * u);
    if (sheet.topology == 11 && i == 5)
    {
        // This one hears itself, so its curve is the one that makes the right curve of the loop.
        constexpr double loopGain = 0.25;
        std::vector<Breakpoint> points;
        for (int k = 0; k <= 400; ++k)
        {
            // The stage gets its input with its own output added. If 2 shall give -0.5, the curve
            // is read at 1.5, so the point is (1.5, -0.5). The sums have to rise along the points,
            // as the first and last become the ends of the range.
            const double x = (from + k * (to - from) / 400) / u, y = fall[i] * up * loopGain * curve (up * x * u) / u;
            points.push_back ({ x + y, y });
        }
        record.shaper[i] = makeShaper (tables, 2048, points.front().x, points.back().x,
                                       [&] (double x) { return interpolateMonotone (points, x); });
        return;
    }
    // For a mirrored stage the range is mirrored as well: -1 to 3 becomes -3 to 1, so min stays
    // below max.
    double min = from / u, max = to / u;
    if (up < 0)
        std::swap (min = -min, max = -max);
    record.shaper[i] = makeShaper (tables, 2048, min, max,
                                   [&] (double x) { return fall[i] * up * scale[i] * curve (up * x * u) / u; });
}

/** Draws the curves of the first record in the units that its settled gains want. */
void RecordBuilder::settle()
{
    constexpr double settledDb = 36, bias = -0.1;
    auto &first = record.shaper[0], &second = record.shaper[1];
    // Draws the old curve anew over another range: rest is the input that now meets the old 0, in
    // and out stretch the two axes. Beyond the old range the curve keeps its end value.
    const auto redraw = [&] (WaveshaperDescriptor& shaper, double min, double max, double rest, double in, double out)
    {
        const auto points = shaper.points;
        const double from = shaper.inputMin, to = shaper.inputMax;
        shaper = makeShaper (tables, 4096, min, max,
                             [&] (double x)
                             { return out * interpolateMonotone (points, std::clamp ((x - rest) * in, from, to)); });
    };

    constexpr double min = -0.87646824485563, max = 2.5425926417431;
    // How much narrower the second curve gets. For 2, the first curve puts out half as much, the
    // second reads its input twice as large and puts out half, and masterExtra gives the 6 dB
    // back.
    const double unitOfSecond = (second.inputMax - second.inputMin) / (max - min);
    // Takes in the gain that stood in front of it and whatever gain 1 has beyond its settled
    // scale: 42 dB against 36 makes the curve about twice as high. Both are read here before they
    // are overwritten below.
    redraw (first, -1.4120124744561, 3.05042357350854, 0, getSignedGain (record.shaperGainDb[0]),
            toGain (record.gain1ScaleDb - settledDb) / unitOfSecond);
    redraw (second, min, max, bias, unitOfSecond, 1 / unitOfSecond);
    std::printf ("  gains %.2f and %.2f dB, settled at %.0f\n", record.gain1ScaleDb, record.gain2ScaleDb, settledDb);
    record.gain1ScaleDb = record.gain2ScaleDb = settledDb;
    record.shaperGainDb = {};
    record.shaperBias[1] = bias;
    // The sign of this field tells the phase, so the gain is added away from 0: -8 with 6 dB more
    // becomes -14.
    record.masterExtra += std::copysign (toDb (unitOfSecond), record.masterExtra);

    record.brightFrequency = 1;
    record.brightGainDb = record.brightSecondGainDb = 0;
    record.stageLowpassKhz[1] = 6; // moves with gain 1
    record.couplingGain = -0.9;
    record.polarityA = -1;
    record.polarityB = 0.5;
}

/** Old amplifiers move the bias of their tubes, gently. Those with a reverb have a lamp that flashes at a photocell:
   the sound drops quickly and comes back slowly. */
void RecordBuilder::buildTremolo()
{
    const auto& amplifier = *findVexmoorModel (findModelOfChannel (sheet.record, 0));
    if (!amplifier.has (AmpKnob::tremoloOn))
        return;

    static const auto bias = [this]
    {
        std::vector<Breakpoint> wave;
        // Steps of 1/32 are exact in binary, so x meets 1 and the wave gets its last point. It is
        // 1 at both ends and 0 in the middle, and repeats without a jump.
        for (double x = 0; x <= 1; x += 1.0 / 32)
            wave.push_back ({ x, 0.5 + 0.5 * std::cos (2 * std::numbers::pi * x) });
        return tables.addTaper (wave);
    }();
    static const auto lamp = tables.addTaper ({ { 0, 1 },
                                                { 0.05, 0.9 },
                                                { 0.1, 0.55 },
                                                { 0.15, 0.25 },
                                                { 0.2, 0.1 },
                                                { 0.25, 0.03 },
                                                { 0.3, 0 },
                                                { 0.4, 0 },
                                                { 0.45, 0.04 },
                                                { 0.5, 0.12 },
                                                { 0.6, 0.38 },
                                                { 0.7, 0.67 },
                                                { 0.8, 0.88 },
                                                { 0.9, 0.97 },
                                                { 1, 1 } });
    record.tremolo = amplifier.has (AmpKnob::reverb) ? lamp : bias;
}
