// The static behaviour of a stage: its operating point and the curves that bend the signal.

#include "common/userdoor.h"
#include "spice/simulator/simulatorentry.h"
#include "spice/spicecircuit.h"
#include "storage/simplearchive.h"

#include <algorithm>
#include <cmath>
#include <functional>

// Callers pass the hash of their last successful run and store lastDeckHash in its place once the
// simulator has succeeded, so a deck that failed is tried again. The composed lines go into the
// model even when the result is false. While isHopeless is set, the result is false for any deck.
template <typename T>
bool spicecircuit<T>::buildAnalysisDeck (spiceStageModel<T>& model, unsigned flags, juce::uint64 previousHash,
                                         double supplyScale)
{
    // The kinds are ranked: a sweep goes before an impedance, and that before the other
    // small-signal decks. Flags that name none of them give an operating point deck.
    const bool sweep = (flags & deckDcSweep) != 0, impedance = (flags & deckOutputImpedance) != 0;
    const bool smallSignal = sweep || impedance || (flags & (deckAc | deckPoleZero)) != 0;
    const auto& source = sweep ? model.dcLines : smallSignal ? model.acLines : model.opLines;
    auto deck = composeDeck (*this, model, source, flags, supplyScale, model.acOverrides);

    // The slew rates come out of composing the deck, not out of running it, so they are set even
    // when the hash turns out to be unchanged. They go to nominalModel whichever model was passed,
    // and under the lock because they are part of the signal path that plays.
    if ((flags & deckAc) != 0)
    {
        const auto lock = this->lockAudio();
        nominalModel.slewLimiterA.configure (this->sampleRate, deck.slewRateA, false);
        nominalModel.slewLimiterB.configure (this->sampleRate, deck.slewRateB, false);
    }

    // Decks of every kind overwrite this hash, so a caller has to copy it before it composes the
    // next one.
    model.lastDeckHash = deck.getHash();
    auto& lines = sweep                            ? model.dcDeckLines
                  : impedance                      ? model.outzDeckLines
                  : !smallSignal                   ? model.opDeckLines
                  : (flags & deckSecondInput) != 0 ? model.acDeckLinesB
                                                   : model.acDeckLinesA;
    lines = std::move (deck.lines);
    return model.lastDeckHash != previousHash && !isHopeless;
}

// The first matching pin wins. A power stage needs the exact name "HT", which keeps "HT2" out;
// other stages take any name that begins with "V". Case doesn't matter in either.
template <typename T>
int spicecircuit<T>::supplyInputIndex() const
{
    for (int i = 0; i < II_circuit::numPins; ++i)
        if (const auto& name = this->getInputPinName (i);
            nominalModel.kind == powerStage ? name.equalsIgnoreCase ("HT") : name.startsWithIgnoreCase ("V"))
            return i;
    return -1;
}

template <typename T>
void spicecircuit<T>::pullSupplyVoltages()
{
    const auto pull = [this] (int pin, std::initializer_list<const char*> names)
    {
        // Without a pin or a voltage of type double the parameters keep their values. A supply
        // that reports less than 0.1 V is replaced by 100 V, so 0.05 gives 100 and 250 stays 250.
        const auto voltage = pin >= 0 ? this->getUpstreamOutputProperty (pin, "V") : juce::var();
        if (voltage.isDouble())
            for (const auto* name : names)
                this->declareParameter (name, static_cast<double> (voltage) >= 0.1 ? voltage : juce::var (100.0), true);
    };

    if (nominalModel.kind != powerStage)
    {
        pull (supplyInputIndex(), { "VPP", "VHT", "VHT2" });
        return;
    }
    // A power stage may have two separate supplies, so VHT2 comes from a pin of its own and is
    // left alone when there is none. The other stages take all three values from one pin.
    pull (supplyInputIndex(), { "VHT" });
    for (int i = 0; i < II_circuit::numPins; ++i)
        if (this->getInputPinName (i).equalsIgnoreCase ("HT2"))
            pull (i, { "VHT2" });
}

// Keeps two results and swaps them. Say deck A is the nominal one and B the one under load: the
// first preparation runs both and ends with B current and A before. The next one asks for A, finds
// its hash in opDeckHashBefore and only swaps, then does the same for B. No simulator run is
// needed until a part or a voltage changes.
template <typename T>
void spicecircuit<T>::runOperatingPoint (spiceStageModel<T>& model, double supplyScale)
{
    if (!buildAnalysisDeck (model, deckOperatingPoint, model.opDeckHash, supplyScale))
        return;

    // Every preparation goes from the nominal voltages of the supply to those under load, so both results are kept.
    if (model.lastDeckHash != model.opDeckHashBefore)
    {
        std::vector<spiceNamedValue> results;
        // Leaving before the swap keeps both results and their hashes matched.
        if (const int error = spiceRunOperatingPoint (model.opDeckLines, results, model.nodeAliases); error != 0)
            return reportFailure (error);
        model.opResultsBefore = std::move (results);
    }
    // Results and hashes have to change places together, or a hash would vouch for the wrong
    // voltages.
    std::swap (model.opResults, model.opResultsBefore);
    model.opDeckHashBefore = std::exchange (model.opDeckHash, model.lastDeckHash);
}

// Failures are forgotten first, since buildAnalysisDeck() turns down every deck while isHopeless
// is set. Transistor stages get their operating point in prepareStage3(), just before their sweep.
template <typename T>
void spicecircuit<T>::prepareStage1()
{
    forgetFailures();
    forgetOutputImpedance (false);
    const int kind = nominalModel.kind;
    if (kind != tubeStage && kind != followerStage && kind != powerStage && kind != powerSupply)
        return;
    pullSupplyVoltages();
    runOperatingPoint (nominalModel, 1.0);
}

template <typename T>
void spicecircuit<T>::prepareStage3()
{
    const auto range = this->getParameter ("fVPeakToPeak");
    const double volts = range.isDouble() ? static_cast<double> (range) : 0.0;
    // The parameter is a peak-to-peak voltage and the kernel's range is half of it, so 12 V gives
    // 6. A value that is missing, not a double, not positive or not finite gives 4.5.
    nominalModel.dcInputHalfRange = T (volts > 0 && std::isfinite (volts) ? volts / 2 : 4.5);

    switch (nominalModel.kind)
    {
        case tubeStage:
        case powerStage:
        case followerStage:
        {
            // The supply may report another voltage by now than it did in prepareStage1(). The
            // operating point has to follow it before the sweep, which takes its bias from there.
            pullSupplyVoltages();
            runOperatingPoint (nominalModel, 1.0);
            sweepTubeStage (nominalModel, 1.0, 0, 0);
            // Blending stays off unless the sagged curves are installed further down, so each
            // early break leaves the stage with its nominal curves alone.
            this->sagActive = false;
            if (nominalModel.kind == followerStage)
                break;

            const int supply = supplyInputIndex();
            const auto drop = supply >= 0 ? this->getUpstreamOutputProperty (supply, "Vdrop") : juce::var();
            // The drop is the fraction of the voltage that is left under load. At 0.97 or more the
            // second set of curves isn't made; 0.9 would analyse the stage with a supply scale of
            // 0.9.
            if (!drop.isDouble() || static_cast<double> (drop) >= 0.97)
                break;

            // The sagged curves keep the input scale of the nominal ones, so that the kernel can blend between them.
            auto &tableA = nominalModel.transferTableA, &tableB = nominalModel.transferTableB;
            // The sagged copy has deck hashes of its own, so an unchanged drop costs no new run.
            // Its operating point has to come first, as it gives the bias of its sweep.
            runOperatingPoint (sagModel, drop);
            sweepTubeStage (sagModel, drop, tableA.getXScale(), tableB.getXScale());

            // The simulator has finished by now, so the audio thread waits only for the
            // resampling. The flag is set under the same lock, after both second banks are filled.
            const auto lock = this->lockAudio();
            if (nominalModel.hasOutA)
                tableA.resampleSecondBank (sagModel.transferTableA);
            if (nominalModel.hasOutB)
                tableB.resampleSecondBank (sagModel.transferTableB);
            this->sagActive = true;
            break;
        }
        case clipperStage:
            sweepDcStage (nominalModel, dcSweepMode::clipper);
            break;
        case diodeStage:
        case spareDiodeStage:
            sweepDcStage (nominalModel, dcSweepMode::diode);
            break;
        case diodeNoiseGate:
            // The switch has to be a parameter while the deck is composed and is taken away again
            // after the sweep.
            this->declareParameter (gateSwitch, 2, true);
            sweepDcStage (nominalModel, dcSweepMode::gate);
            this->removeParameter (gateSwitch);
            // The second copy of a gate holds its other position, not a sagged curve, so there is
            // nothing to blend with.
            this->sagActive = false;
            break;
        case transistorStage:
            // The sweep subtracts the bias that this finds, so the order matters.
            runOperatingPoint (nominalModel, 1.0);
            sweepDcStage (nominalModel, dcSweepMode::transistor);
            break;
        default:
            break;
    }
}

// Works on the bias in model.opResults, so runOperatingPoint() has to be called for the same model
// before. When the deck is unchanged, the tables, derivatives and measured values of the last
// sweep stay in place.
template <typename T>
void spicecircuit<T>::sweepTubeStage (spiceStageModel<T>& model, double supplyScale, double inverseGainA,
                                      double inverseGainB)
{
    if (!buildAnalysisDeck (model, deckDcSweep, model.dcDeckHash, supplyScale))
        return;

    const bool isFollower = model.kind == followerStage;
    spiceDcSweep sweep;
    sweep.mode = isFollower ? dcSweepMode::follower : dcSweepMode::tube;
    sweep.bias = findOperatingPointValueOr (model.opResults, "Vgridu2", "Vdcinput");
    sweep.start = isFollower ? -300 : -250;
    const int error = spiceRunDcSweep (model.dcDeckLines, sweep, model.nodeAliases);
    if (error != 0 || sweep.inputs.empty())
        return reportFailure (error);
    // Stored only after a sweep that gave points, so that a failed one isn't mistaken for a
    // finished one.
    model.dcDeckHash = model.lastDeckHash;

    // The input of a table is the deviation from the bias.
    alut<T, 256> tableA, tableB;
    // With a bias of -1.5 V, an input of -3.5 V is entered at -2 and the bias itself at 0. Table B
    // gets points only if the second output has a value for every input.
    for (size_t i = 0; i < sweep.inputs.size(); ++i)
    {
        tableA.addPoint (sweep.inputs[i] - sweep.bias, sweep.outputsA[i], true);
        if (sweep.outputsB.size() == sweep.inputs.size())
            tableB.addPoint (sweep.inputs[i] - sweep.bias, sweep.outputsB[i], true);
    }
    constexpr unsigned flags = tableNormaliseSlope | tableCentre | tableExtendFlat | tableAkima;
    const auto builtA = tableA.conditionAndBuild (flags, inverseGainA);
    const auto builtB = tableB.conditionAndBuild (flags, inverseGainB);
    {
        // The tables are built as locals and only copied under the lock, which keeps the audio
        // thread's wait short.
        const auto lock = this->lockAudio();
        model.transferTableA = tableA;
        model.transferTableB = tableB;
    }

    // A curve without slope is installed all the same; the user is only told. Followers give no
    // notice.
    const bool hasGain = builtA != TableResult::noSlope && builtB != TableResult::noSlope;
    if (!hasGain && model.kind == powerStage)
        notifyUser (this->getModule()->getDisplayText() +
                    ": The poweramp stage has zero gain. The bias is possibly incorrect for these tubes.");
    if (!hasGain && model.kind == tubeStage)
        notifyUser ("A gain stage has zero gain: " + this->getTypeName());

    // The measured values are worked out from the model, so the new derivatives have to be in it
    // first.
    model.sweepResults = std::move (sweep.derivatives);
    updateMeasuredValues (model);
}

// Renews the list that later AC decks are composed with. An entry "<gm.v1a>" is evaluated and
// stored as "gm.v1a", with the brackets cut off. The value is 1 unless the evaluation sets
// another.
template <typename T>
void spicecircuit<T>::updateMeasuredValues (spiceStageModel<T>& model)
{
    model.acOverrides.clear();
    for (const auto& entry : model.values)
        if (entry.name.startsWithChar ('<'))
        {
            double value = 1;
            evaluateMeasuredExpression (entry.name, model, value);
            model.acOverrides.push_back ({ entry.name.substring (1, entry.name.length() - 1), value });
        }
}

template <typename T>
void spicecircuit<T>::sweepDcStage (spiceStageModel<T>& model, dcSweepMode mode)
{
    if (!buildAnalysisDeck (model, deckDcSweep, model.dcDeckHash, 1.0))
        return;

    spiceDcSweep sweep;
    sweep.mode = mode;
    switch (mode)
    {
        case dcSweepMode::clipper:
            sweep.start = -4.5, sweep.end = 4.5;
            break;
        case dcSweepMode::gate:
            sweep.start = -25, sweep.end = 25, sweep.stepFactor = 0.7;
            break;
        case dcSweepMode::transistor:
            sweep.start = -1, sweep.end = 10, sweep.fixedStep = true;
            break;
        default:
            sweep.start = -9, sweep.end = 9, sweep.stepFactor = 0.3;
            break;
    }
    // Only the transistor curve uses this bias. It is 0 when the results have neither name.
    const double bias = findOperatingPointValueOr (model.opResults, "Vgridu2", "Vdcinput");
    const int error = spiceRunDcSweep (model.dcDeckLines, sweep, model.nodeAliases);
    if (error != 0 || sweep.inputs.empty())
        return reportFailure (error);
    model.dcDeckHash = model.lastDeckHash;

    // A table holds 255 points, and some more are added beyond the ends.
    constexpr size_t mostPoints = 246;
    std::vector<size_t> chosen;
    // Thins the wanted points evenly to about the given number. With 492 points and room for 246
    // the stride is 2, which takes 0, 2, 4 and so on up to 490; with 100 points it stays at 1 and
    // all are taken. Sorting lets two calls add to the same list and still leaves it in sweep
    // order.
    const auto choose = [&] (size_t most, const auto& isWanted)
    {
        std::vector<size_t> wanted;
        for (size_t i = 0; i < sweep.inputs.size(); ++i)
            if (isWanted (i))
                wanted.push_back (i);
        const double stride = std::max (1.0, double (wanted.size()) / double (most));
        for (double i = 0; i < double (wanted.size()); i += stride)
            chosen.push_back (wanted[size_t (i)]);
        std::sort (chosen.begin(), chosen.end());
    };
    // A list shorter than the sweep reads as 0 beyond its end.
    const auto at = [] (const std::vector<double>& list, size_t i) { return i < list.size() ? list[i] : 0.0; };

    alut<T, 256> table;
    unsigned flags = tableExtendFlat | tableAkima;
    if (mode == dcSweepMode::gate)
    {
        // How much of the voltage in front of the diodes gets through, from the least to the most.
        const auto ratio = [&] (size_t i) { return at (sweep.dcOutputs, i) / sweep.dcInputs[i]; };
        // The limits start the wrong way round, so without a usable point high stays below low and
        // the table gets no points.
        double low = 1e30, high = -1e30;
        for (size_t i = 0; i < sweep.dcInputs.size(); ++i)
            if (sweep.dcInputs[i] != 0)
            {
                low = std::min (low, ratio (i));
                high = std::max (high, ratio (i));
            }

        // The diodes open within the first volt. With too few points there, the gate never closes.
        const auto isNear = [&] (size_t i) { return std::abs (at (sweep.dcInputs, i)) < 1; };
        // Each side of the limit gets up to 123 points, so the long outer range can't crowd out
        // the short stretch where the gate opens. A sweep point without an entry in dcInputs reads
        // as 0, counts as near and is dropped when the table is filled.
        choose (mostPoints / 2, isNear);
        choose (mostPoints / 2, std::not_fn (isNear));
        // Around zero they let nothing through, and the ratio is that of two rounding errors.
        const auto share = [&] (size_t i)
        {
            // The ratio is stretched to the range from 0 to 1: with low 0.2 and high 0.8, a ratio
            // of 0.65 becomes 0.75.
            return std::abs (sweep.dcInputs[i]) < 0.1 ? 0.0
                                                      : juce::jlimit (0.0, 1.0, (ratio (i) - low) / (high - low));
        };
        // Equal limits would divide by zero in share(), and an input of exactly 0 has no ratio.
        for (const size_t i : chosen)
            if (at (sweep.dcInputs, i) != 0 && high > low)
                table.addPoint (sweep.dcInputs[i], share (i), true);
    }
    else
    {
        // These curves bend the signal itself, so they are centred and their slope is normalised.
        // The gate's table holds a share between 0 and 1, which either step would shift or scale.
        flags |= tableNormaliseSlope | tableCentre;
        const bool fromCathode = mode == dcSweepMode::transistor;
        choose (mostPoints, [] (size_t) { return true; });
        for (const size_t i : chosen)
        {
            // A transistor is driven by the difference between its input and its cathode. With 2.0
            // V at the input, 1.4 V at the cathode and a bias of 0.6 V the point lies at 0.
            const double x = fromCathode ? at (sweep.dcInputs, i) - at (sweep.cathodes, i) - bias : sweep.inputs[i];
            table.addPoint (x, sweep.outputsA[i], true);
        }
    }
    if (model.options.contains ("dcmonotonic", true))
        flags |= tableMonotonic;
    table.conditionAndBuild (flags);

    const auto lock = this->lockAudio();
    model.transferTableA = table;
}

// Callers leave before they store a hash or a result, so the old sound goes on. Only a timeout
// sets isHopeless, which then blocks every deck until forgetFailures() or takesStandardParts()
// clears it. The notice promises standard parts under the same condition that takesStandardParts()
// checks.
template <typename T>
void spicecircuit<T>::reportFailure (int error)
{
    isHopeless = isHopeless || error == spiceTookTooLong;
    notifyAbout (*this, "The circuit " + this->getTypeName() + " could not be analysed with these settings. " +
                            (isHopeless && !hasPlayed ? "It plays with its standard parts."
                                                      : "It keeps the sound it had before."));
}

template <typename T>
void spicecircuit<T>::forgetFailures()
{
    toldNotices.clear();
    isHopeless = false;
}

template <typename T>
bool spicecircuit<T>::takesStandardParts()
{
    if (!isHopeless || hasPlayed)
        return false;

    // Those of the module before anybody changes them. Knobs and switches stay where they are.
    const auto* const archive = this->getUserData();
    // The module's parts are found by the index of this circuit. Without an archive or a matching
    // entry the tree is invalid and has no properties, so the loop below only removes parameters.
    const auto parts = (archive != nullptr ? archive->loadValueTree ("default_preset.vt") : juce::ValueTree())
                           .getChildWithProperty ("suid", this->getInstanceIndex());
    for (const auto& entry : nominalModel.values)
        if (const auto& name = entry.name; !name.contains ("POSITION_") && !name.startsWithIgnoreCase ("CPOT_"))
        {
            // Removed first, so that a part which the preset doesn't list loses the player's value
            // too and is left to declareNetlistParameters().
            this->removeParameter (name);
            if (parts.hasProperty (name))
                this->declareParameter (name, parts[name], true);
        }
    declareNetlistParameters();
    // Without this, buildAnalysisDeck() would turn down the analysis that the caller has to run
    // next.
    isHopeless = false;
    return true;
}

// The definitions are in a source file, so a method that other sources call needs a line here, or
// linking fails. The sweeps and updateMeasuredValues() do without, as their callers are in this
// file.
#define INSTANTIATE(T)                                                                                                 \
    template bool spicecircuit<T>::buildAnalysisDeck (spiceStageModel<T>&, unsigned, juce::uint64, double);            \
    template int spicecircuit<T>::supplyInputIndex() const;                                                            \
    template void spicecircuit<T>::pullSupplyVoltages();                                                               \
    template void spicecircuit<T>::runOperatingPoint (spiceStageModel<T>&, double);                                    \
    template void spicecircuit<T>::prepareStage1();                                                                    \
    template void spicecircuit<T>::prepareStage3();                                                                    \
    template void spicecircuit<T>::reportFailure (int);                                                                \
    template void spicecircuit<T>::forgetFailures();                                                                   \
    template bool spicecircuit<T>::takesStandardParts();

INSTANTIATE (float)
INSTANTIATE (double)
