/*
 * Turns the netlists of a stage into a circuit with parameters and keeps its measured data in step
 * with the knobs. The definition comes first, since the parameters, pin names and kernel are all
 * taken from nominalModel; sagModel starts as its copy. parameterChanged then decides what a
 * change costs: a number handed over under the audio lock, another routine, new transfer functions
 * or new curves as well. What other circuits ask for, such as an output impedance, is measured on
 * demand and cached until a control changes.
 */
#include "spice/spicecircuit.h"

#include "circuit/componentlimits.h"
#include "spice/componentcodes.h"
#include "spice/kernels/kernelchoice.h"
#include "spice/simulator/simulatorentry.h"
#include "spice/tubemodels.h"

template <typename T>
spicecircuit<T>::spicecircuit (const CircuitSetup& setup)
    : jcCircuit<T> (setup), KernelStage<T> (&this->getInputPin (0), &this->getOutputPin (0), this->nominalModel,
                                            this->sagModel)
{
    // A negative entry means not measured yet; getOutputProperty fills it on the first question.
    outzCache.fill (-1);
    buildTubeModelLibrary();
}

template <typename T>
void spicecircuit<T>::initModel()
{
    // Only the StageDefinition part is replaced. A type without a sheet goes on with the
    // definition that the model already has.
    if (const auto* sheet = stageSheets::find (this->getTypeName()))
        static_cast<StageDefinition&> (nominalModel) = sheet->definition;
    finishDefinition();
}

template <typename T>
void spicecircuit<T>::finishDefinition()
{
    nominalModel.acLines = juce::StringArray::fromLines (nominalModel.acNetlist);
    nominalModel.dcLines = juce::StringArray::fromLines (nominalModel.dcNetlist);
    nominalModel.opLines = juce::StringArray::fromLines (nominalModel.opNetlist);
    for (const auto& entry : nominalModel.switches)
        this->declareParameter (entry.name, entry.defaultPosition, false);
    // The copy is taken after the netlists are split, so both models hold the same lines. What is
    // set in nominalModel later doesn't reach sagModel by itself.
    sagModel = nominalModel;

    // The names are more than labels: standsInFeedback looks for "InB", and getInputProperty
    // builds the name of an expression from them.
    for (int i = 0; i < std::min (nominalModel.inputPorts.size(), II_circuit::numPins); ++i)
        this->getInputPin (i).name = nominalModel.inputPorts[i];
    for (int i = 0; i < std::min (nominalModel.outputPorts.size(), II_circuit::numPins); ++i)
        this->getOutputPin (i).name = nominalModel.outputPorts[i];

    // Other methods test this pointer rather than the kind, so it stays null for other stages.
    if (nominalModel.kind == phaserStage)
        this->phaserBlock = std::make_unique<phaserWorkBlock<T>>();
}

template <typename T>
void spicecircuit<T>::declareParameters()
{
    if (nominalModel.kind == powerStage)
    {
        // fFeedbackGain is also the mark by which standsInFeedback recognises a power stage from
        // outside.
        for (const auto* name :
             { "fTransformerSaturation", "fTransformerLeakage", "fFeedbackGain", "fSpeakerInteraction" })
            this->declareParameter (name, 1.0, false);
        this->declareParameter ("iImpedanceAlgorithm", 2, false);
    }
    else if (nominalModel.kind == phaserStage)
    {
        this->declareParameter ("fSweepFromHz", 80.0, false);
        this->declareParameter ("fSweepToHz", 320.0, false);
        this->declareParameter ("fHz", 1.0, false);
        this->declareParameter ("iOscillatorType", 0, false);
        this->declareParameter ("iAllPassStages", 4, false);
        this->declareParameter ("iFeedbackToStage", 1, false);
        this->declareParameter ("fFeedback", -0.33, false);
    }
    declareNetlistParameters();
}

template <typename T>
void spicecircuit<T>::declareNetlistParameters()
{
    for (const auto& entry : nominalModel.values)
    {
        const auto& name = entry.name;
        // Has to be noted before any entry is skipped. It decides whether parameterChanged reacts
        // when the impedance in front of the stage changes.
        usesSourceImpedance = usesSourceImpedance || name.startsWithIgnoreCase ("META_OUTZ_R");

        // Not for the user to set. The names in angle brackets are expressions that
        // evaluateMeasuredExpression looks up in the same list.
        if (name.contains ("_POS_") || name.containsAnyOf ("<>"))
            continue;
        // The first match decides: a text goes in as it is, even for a resistor or capacitor.
        // Otherwise resistors become a code that includes their taper, and capacitors a code of
        // their own. A "CPOT_" entry starts with C too but stays a plain number.
        if (entry.text.isNotEmpty())
            this->declareParameter (name, entry.text, false);
        else if (name.startsWithIgnoreCase ("R"))
            this->declareParameter (
                name, withTaper (resistorComponentCode (entry.value), static_cast<juce::uint8> (entry.taper)), false);
        else if (name.startsWithIgnoreCase ("C") && !name.startsWithIgnoreCase ("CPOT_"))
            this->declareParameter (name, capacitorComponentCode (entry.value), false);
        else
            this->declareParameter (name, entry.value, false);
    }
}

template <typename T>
void spicecircuit<T>::initFromParameters()
{
    reset();
    if (nominalModel.kind == diodeNoiseGate)
    {
        // The gate starts with the present switch position and without a remembered signal at its
        // DC input, in both models.
        this->gateBypassed = this->getParameter ("SWITCH_BYPASSED");
        nominalModel.pathInA_DcIn.clearHistory();
        sagModel.pathInA_DcIn.clearHistory();
    }
    if (this->phaserBlock != nullptr)
        this->phaserBlock->setStageCount (this->getParameter ("iAllPassStages"));
}

template <typename T>
void spicecircuit<T>::reset()
{
    nominalModel.resetForSampleRate (this->sampleRate);
    sagModel.resetForSampleRate (this->sampleRate);
    // A fade that was under way is dropped, and the stage goes on without the old curves.
    this->fadingCurves.reset();
    this->bent = {};
}

/** True for a phase splitter that hears the power stage at its second input, and for a stage right behind one. */
static bool standsInFeedback (II_circuit& circuit, bool looksBefore = true)
{
    // The stage that feeds a pin, or null when nothing is connected or the source is another sort
    // of circuit.
    const auto hears = [&] (int pin) -> II_circuit*
    {
        const auto* source = circuit.getInputPin (pin).sourcePin;
        return source != nullptr && source->owner->isSpiceCircuit() ? source->owner : nullptr;
    };
    // The second input counts only under the name "InB"; on other stages it may carry something
    // else.
    auto* second = circuit.getInputPinName (1).equalsIgnoreCase ("InB") ? hears (1) : nullptr;
    if (second != nullptr && !second->getParameterRaw ("fFeedbackGain").isVoid())
        return true;
    auto* first = hears (0);
    // Looks back one stage and no further. Without the flag, circuits connected in a ring could
    // call each other for ever.
    return looksBefore && first != nullptr && standsInFeedback (*first, false);
}

template <typename T>
processRoutine spicecircuit<T>::getProcessRoutine (bool mono)
{
    // Set before the routine is made, so that the kernel finds it up to date. A power stage is
    // never counted itself, though it is what closes the loop.
    this->isInFeedback = nominalModel.kind != powerStage && standsInFeedback (*this);
    KernelSettings settings;
    settings.acOnly = this->acOnly;
    settings.sag = this->sagActive && this->saggy;
    settings.slew = nominalModel.slewLimiterA.isActive() || nominalModel.slewLimiterB.isActive();
    settings.fourFilters = this->speakerFiltersActive;
    // Asked only of the kinds that declare these parameters; others keep the defaults of the
    // settings.
    if (nominalModel.kind == powerStage)
        settings.impedanceAlgorithm = this->getParameter ("iImpedanceAlgorithm");
    if (nominalModel.kind == phaserStage)
        settings.oscillatorType = this->getParameter ("iOscillatorType");
    return makeKernelRoutine<T> (*this, chooseKernel (nominalModel, settings), mono);
}

template <typename T>
void spicecircuit<T>::refreshRoutine()
{
    const auto lock = this->lockAudio();
    this->getModule()->refreshProcessRoutine (*this);
}

// Changes

/** True when knobs may bend the curves of such a stage, which its kernel then fades. Those of tubes stay: a pot in
   front of the grid, behind a capacitor or with its whole track in the way of the current doesn't move the voltages. */
static bool hasFadingCurves (int kind) { return kind == clipperStage || kind == diodeStage || kind == transistorStage; }

template <typename T>
bool spicecircuit<T>::parameterChanged (const juce::String& name, const juce::var& value)
{
    isHopeless = false; // with another value it may be easy
    const auto is = [&] (const char* wanted) { return name.equalsIgnoreCase (wanted); };
    // The notice that forgetOutputImpedance sends to the stages behind it.
    const bool isImpedanceNotice = value.toString() == "outz";

    if (auto* phaser = this->phaserBlock.get())
    {
        // Held for this block only. The measurements further down must not run under it, as they
        // can take long.
        const auto lock = this->lockAudio();
        // Both values are read again, whichever of them changed, because they are set together.
        if (is ("iFeedbackToStage") || is ("fFeedback"))
            phaser->setPhaserFeedback (this->getParameter ("iFeedbackToStage"), T (getNumber ("fFeedback", 0)), 1024);
        else if (is ("fSweepFromHz") || is ("fSweepToHz"))
            phaser->updatePhaserSweepRange (getNumber ("fSweepFromHz", 80), getNumber ("fSweepToHz", 320));
        else if (is ("fHz"))
            phaser->setSpeed (getNumber ("fHz", 1), this->sampleRate);
    }

    // The impedance in front isn't part of this netlist, so measuring again would give the same
    // results.
    if (!usesSourceImpedance && name.contains ("<meta>") && isImpedanceNotice)
        return false;

    const auto change = name.contains ("SWITCH") ? FilterChange::switched : FilterChange::glide;
    if (nominalModel.kind == diodeNoiseGate)
    {
        if (is ("SWITCH_BYPASSED"))
        {
            const auto lock = this->lockAudio();
            this->gateBypassed = this->getParameter ("SWITCH_BYPASSED");
        }
        else if (is ("SWITCH_USE_PRE_DIODE_RESISTOR") || is ("POSITION_RPOT_AMOUNT"))
        {
            measureCurvesAnew(); // how far the diodes open depends on what lies beside them
            computeGateStates (change);
        }
    }

    if (nominalModel.kind == powerStage && (is ("SpeakerImpedanceGen2") || is ("fSpeakerInteraction")))
    {
        // Kept, so that a later change of fSpeakerInteraction alone can apply the same speaker
        // again.
        if (is ("SpeakerImpedanceGen2"))
            speakerImpedance = value.toString();
        applySpeakerImpedance();
        refreshRoutine();
    }
    else if (is ("iImpedanceAlgorithm") || is ("iOscillatorType"))
        refreshRoutine();
    else if (is ("fFeedbackGain"))
    {
        // The gain is a plain factor for the kernel, so nothing needs measuring; the lock keeps
        // the audio from reading it halfway.
        const auto lock = this->lockAudio();
        this->feedbackGain = T (getNumber ("fFeedbackGain", 1));
    }
    else if (name.startsWithIgnoreCase ("CPOT_") || name.contains ("POSITION") || name.contains ("SWITCH") ||
             name.contains ("<meta>"))
    {
        // The gate has computed its states above, so it skips the general way and merely drops its
        // cached impedance, without telling the stages behind it.
        if (nominalModel.kind == diodeNoiseGate)
        {
            forgetOutputImpedance (false);
            return false;
        }
        // A control named in the DC netlist shifts the operating point, and the empty text then
        // stands for all paths. Other controls get by with the paths listed for them.
        const bool isSwept = nominalModel.dcNetlist.contains (name); // then it moves all ways through the stage
        if (isSwept && hasFadingCurves (nominalModel.kind))
            measureCurvesAnew();
        computeTransferFunctions (nominalModel, change, isSwept ? juce::String() : pathsForParameter (name));
        // A notice from in front ends here: only a control of this stage makes it announce a new
        // impedance to those behind.
        if (!name.contains ("<meta>"))
        {
            forgetOutputImpedance (true);
            // The flag is cleared as it is read, so the rewiring is requested once and not again
            // with each further turn of the knob.
            if (std::exchange (isShut, false))
                this->getModule()->requestRewire (*this);
        }
    }
    return false;
}

/** Some knobs also bend the curves. The old ones play until the new ones are there, and then fade into them. */
template <typename T>
void spicecircuit<T>::measureCurvesAnew()
{
    // Without a sample rate there is nothing playing to prepare for.
    if (this->sampleRate <= 0)
        return;
    if (!hasFadingCurves (nominalModel.kind))
        return prepareStage3();

    // An earlier fade has to run out first, or replacing its tables would make a jump. Only
    // running audio counts the samples down, so without it this would wait in vain. The lock is
    // taken anew for each look, which lets the audio go on in between.
    if (this->getModule()->isAudioStreaming())
        curveFade.wait (
            [this]
            {
                const auto lock = this->lockAudio();
                return this->fadingCurves != nullptr ? this->fadingCurves->branches[0].samplesLeft[0] : 0;
            });

    // Allocated before the lock is taken. After the swap it holds the fade before this one, which
    // is freed when the method ends and the lock has been released, so the audio never waits for
    // the heap.
    auto old = std::make_unique<FadingCurves<T>>();
    {
        const auto lock = this->lockAudio();
        old->branches[0].table = nominalModel.transferTableA;
        old->branches[1].table = nominalModel.transferTableB;
        std::swap (this->fadingCurves, old);
    }
    prepareStage3();
    const auto lock = this->lockAudio();
    // Lets the fade begin. Any earlier, it would lead into tables that prepareStage3 hasn't
    // replaced yet.
    this->fadingCurves->isHeld = false;
}

template <typename T>
juce::String spicecircuit<T>::pathsForParameter (const juce::String& name) const
{
    for (const auto& [parameter, paths] : nominalModel.pathsByParameter)
        if (parameter.equalsIgnoreCase (name))
            return paths;
    // Nothing listed for it: parameterChanged passes the empty text on, and all paths are
    // computed.
    return {};
}

template <typename T>
bool spicecircuit<T>::acceptsParameter (const juce::String& name)
{
    // Asks the decks as they were built, not the netlist, so an element that was left out of both
    // is no control.
    return isControlOfNetlist (name, nominalModel.acDeckLinesA) || isControlOfNetlist (name, nominalModel.acDeckLinesB);
}

/** A pot is found through the two resistors that its position moves, anything else by the name of its element. */
template <typename T>
bool spicecircuit<T>::isControlOfNetlist (const juce::String& name, const juce::StringArray& deckLines) const
{
    juce::StringArray candidates;
    // For "RPOT_TONE", a line "X.Rtop a b {POSITION_RPOT_TONE}" yields "Rtop": the text between
    // the first dot and the next space.
    if (name.startsWith ("RPOT"))
    {
        for (const auto& line : nominalModel.acLines)
            if (line.contains ("POSITION_" + name))
                candidates.addIfNotAlreadyThere (
                    line.fromFirstOccurrenceOf (".", false, false).upToFirstOccurrenceOf (" ", false, false));
    }
    else
        candidates.add (name);

    for (const auto& line : deckLines)
    {
        const auto element = line.upToFirstOccurrenceOf (" ", false, false);
        // Parts inside a subcircuit end in the name of its instance. So "U1" finds "R5.XU1" and
        // "X2" finds "R5.X2", and the dot keeps "X2" from matching "R5.XX2".
        for (const auto& candidate : candidates)
            if (element.equalsIgnoreCase (candidate) ||
                (candidate.startsWith ("U") && element.endsWithIgnoreCase (".X" + candidate)) ||
                (candidate.startsWith ("X") && element.endsWithIgnoreCase ("." + candidate)))
                return true;
    }
    return false;
}

// Questions of other circuits and of the player

template <typename T>
double spicecircuit<T>::getNumber (const char* parameter, double fallback)
{
    const auto value = this->getParameter (parameter);
    const double number = value.isVoid() ? fallback : static_cast<double> (value);
    // A missing parameter gives the fallback, held within the limits like a set value. A number
    // that isn't finite is replaced before it can get into the filters.
    return std::isfinite (number) ? ComponentLimits::of (*this, parameter).hold (number) : fallback;
}

template <typename T>
juce::var spicecircuit<T>::getOutputProperty (int outputIndex, const juce::String& property)
{
    // A stage that is being measured asks the circuits in front of it, which may lead back here in a feedback loop.
    if (!property.equalsIgnoreCase ("outz") || measuringImpedance || !juce::isPositiveAndBelow (outputIndex, 8))
        return {};
    if (nominalModel.kind == powerStage)
        return 8.0;

    auto& cached = outzCache[size_t (outputIndex)];
    // A reference into the cache, so the result is kept for the next question. The flag goes back
    // by itself when the block is left.
    if (cached < 0)
    {
        const juce::ScopedValueSetter<bool> measuring (measuringImpedance, true);
        cached = measureOutputImpedance (outputIndex);
    }
    return cached;
}

template <typename T>
double spicecircuit<T>::measureOutputImpedance (int outputIndex)
{
    const auto index = size_t (outputIndex);
    // Outputs other than the first are measured with the deck for the second input.
    const unsigned flags = deckAc | deckOutputImpedance | (outputIndex == 0 ? 0u : deckSecondInput);
    auto& impedance = nominalModel.outzByOutput[index];
    if (buildAnalysisDeck (nominalModel, flags, nominalModel.outzDeckHash[index], 1.0))
    {
        spiceOutputImpedanceRequest request;
        const int error = spiceRunOutputImpedance (nominalModel.outzDeckLines, request, nominalModel.nodeAliases);
        // Only a run that took too long is reported. After any failure the last good impedance is
        // returned.
        if (error == spiceTookTooLong)
            reportFailure (error);
        if (error == 0 && std::isfinite (request.impedance))
        {
            // The hash is stored only with a usable result, so a deck that failed doesn't pass for
            // one that was measured.
            nominalModel.outzDeckHash[index] = nominalModel.lastDeckHash;
            impedance = request.impedance;
        }
    }
    return impedance;
}

template <typename T>
void spicecircuit<T>::forgetOutputImpedance (bool announce)
{
    // Nothing is measured here; the work waits until somebody asks.
    outzCache.fill (-1);
    if (announce)
        this->sendMetaDownstream ("outz");
}

template <typename T>
juce::var spicecircuit<T>::getInputProperty (int inputIndex, const juce::String& property)
{
    const bool smallest = property.equalsIgnoreCase ("InZmin");
    if (!smallest && !property.equalsIgnoreCase ("InZ"))
        return {};
    // Stays 1 when the stage has no such expression, since the call below leaves it alone then.
    // For a pin "InA" the names are "<InAInZ>" and "<InAInZmin>".
    double impedance = 1;
    evaluateMeasuredExpression ("<" + this->getInputPinName (inputIndex) + (smallest ? "InZmin>" : "InZ>"),
                                nominalModel, impedance);
    return impedance;
}

template <typename T>
bool spicecircuit<T>::evaluateMeasuredExpression (const juce::String& name, const spiceStageModel<T>& model,
                                                  double& result)
{
    for (const auto& entry : model.values)
        if (entry.name.equalsIgnoreCase (name))
        {
            // The first and last character enclose the expression and are cut off. It may use the
            // other values as well as the last operating point and sweep, so it is only as fresh
            // as those.
            result = evaluateSpiceExpression (*this, entry.text.substring (1, entry.text.length() - 1), model.values,
                                              &model.opResults, &model.sweepResults);
            return true;
        }
    return false;
}

template <typename T>
juce::var spicecircuit<T>::getParameterRaw (const juce::String& name)
{
    if (name != "textStats")
        return jcCircuit<T>::getParameterRaw (name);

    const auto lock = this->lockAudio(); // a preparation holds it while it replaces the results
    if (nominalModel.opResults.empty())
        return juce::String(); // nothing has been measured yet
    juce::StringArray lines;
    const auto add = [&] (const char* measured, const char* before, double factor, const char* behind)
    {
        // A line whose expression the sheet lacks is left out. A current of -0.0012 A times -1000
        // reads 1.2 mA.
        if (double value = 0; evaluateMeasuredExpression (measured, nominalModel, value))
            lines.add (before + juce::String (value * factor, 1) + behind);
    };
    add ("<idleCurrent>", "Idle current: ", -1000, "mA per tube through the plate."); // the sheets count it outwards
    add ("<idleHT>", "HT voltage: ", 1, "V");
    add ("<idleBias>", "Grid - Cathode (effective bias): ", 1, "V");
    return lines.joinIntoString ("\n");
}

// The member templates are defined in this source file, so other files can link only the types
// instantiated here.
template class spicecircuit<float>;
template class spicecircuit<double>;
