#pragma once

#include "circuit/circuit.h"
#include "circuit/circuitregistry.h"
#include "spice/deckcomposer.h"
#include "spice/fadewait.h"
#include "spice/simulator/simulatorrecords.h"
#include "spice/spicestagemodel.h"
#include "spice/stagesheet.h"
#include "spice/variablescope.h"

/** The two copies of a stage that every netlist circuit holds: as defined, and as it plays when the supply sags. The
    second copy of a noise gate holds the other position of the gate instead. */
template <typename T>
struct SpiceStagePair
{
    spiceStageModel<T> nominalModel, sagModel;
};

/** How new filters take over from the old ones. */
enum class FilterChange
{
    atOnce,   ///< while nothing plays, as when the module prepares
    switched, ///< a short fade
    glide     ///< after a pot: a ramp, or a slower fade where the filters differ too much for that
};

/** The circuit of every analog stage: pedals, tube stages, tone stacks, power stages. It takes its netlists and values
    from the sheet of its type, lets the simulator analyse them when the module prepares, and plays the filters and
    curves that come of it.

    A moved pot runs the small-signal analysis again, on the engine's parameter thread. Only the new filters are
    installed under the audio lock, and they glide in. */
template <typename T>
class spicecircuit : public jcCircuit<T>, public SpiceStagePair<T>, public KernelStage<T>, public NoticeMemory
{
public:
    using SpiceStagePair<T>::nominalModel;
    using SpiceStagePair<T>::sagModel;

    explicit spicecircuit (const CircuitSetup& setup);

    /** Takes the definition from the sheet of the circuit's type. A class with a definition of its own fills
        nominalModel instead and calls finishDefinition(). */
    void initModel() override;
    void declareParameters() override;
    void prepareStage1() override;   ///< operating point
    void prepareStage3() override;   ///< transfer curves, nominal and sagged
    void applyParameters() override; ///< transfer functions
    void initFromParameters() override;
    void reset() override;

    bool parameterChanged (const juce::String& name, const juce::var& value) override;
    bool acceptsParameter (const juce::String& name) override;
    bool needsAsyncRefresh() const override { return true; }
    juce::var getParameterRaw (const juce::String& name) override; ///< also "textStats": idle current, voltages

    juce::var getOutputProperty (int outputIndex, const juce::String& property) override; ///< "outz" in ohms
    juce::var getInputProperty (int inputIndex, const juce::String& property) override;   ///< "InZ", "InZmin"

    processRoutine getProcessRoutine (bool mono) override;

    /** What plays only for a volume that is shut may rest until somebody opens it. */
    int getUpstreamInputFilter() override { return isShut ? II_circuit::numPins - 1 : -1; }

    bool isSpiceCircuit() const override { return true; }
    double getFadeSeconds() const override
    {
        return this->sampleRate > 0 ? nominalModel.getCrossfadeLeft() / this->sampleRate : 0.0;
    }

    // The steps of an analysis, for supplies and stages that add some of their own.

    /** Composes a deck into the model. False when it is the deck that the hash stands for. */
    bool buildAnalysisDeck (spiceStageModel<T>& model, unsigned flags, juce::uint64 previousHash, double supplyScale);
    void runOperatingPoint (spiceStageModel<T>& model, double supplyScale);

    /** Installs new filters for the transfer paths that the words select, all of them without words. */
    void computeTransferFunctions (spiceStageModel<T>& model, FilterChange change, const juce::String& words = {});

    /** Evaluates a measured value such as "<VPPInZ>". False when the stage has none of that name. */
    bool evaluateMeasuredExpression (const juce::String& name, const spiceStageModel<T>& model, double& result);

    /** Takes the voltage of the supply that feeds this stage into the supply parameters. */
    void pullSupplyVoltages();

    /** The pin that the supply feeds, or -1. */
    int supplyInputIndex() const;

protected:
    /** The common end of every definition: both copies, the pins and the switches' parameters. */
    void finishDefinition();

    /** The player may have swapped a part, so a preparation begins by forgetting what was told and given up. */
    void forgetFailures();

    /** When the simulator took too long over the parts of a stage that has no sound yet, the stage takes its standard
        parts. True when it did: then it has to be analysed again. */
    bool takesStandardParts();

private:
    static constexpr const char* gateSwitch = "SWITCH_DIODE_OPENED_CLOSED";

    void declareNetlistParameters();
    juce::String pathsForParameter (const juce::String& name) const;
    bool isControlOfNetlist (const juce::String& name, const juce::StringArray& deckLines) const;

    void sweepTubeStage (spiceStageModel<T>& model, double supplyScale, double inverseGainA, double inverseGainB);
    void sweepDcStage (spiceStageModel<T>& model, dcSweepMode mode);
    void updateMeasuredValues (spiceStageModel<T>& model);

    struct Path;
    using Paths = std::vector<Path>;
    bool analyseFrom (const juce::String& input, spiceStageModel<T>& model, FilterChange change,
                      const juce::String& words);
    static Paths selectPaths (const juce::String& input, const juce::String& words);
    int fitFilters (const juce::String& input, spiceStageModel<T>& model, Paths& paths);
    void waitForFades (const spiceStageModel<T>& model, const Paths& paths, FilterChange change);
    bool installFilters (spiceStageModel<T>& model, const Paths& paths, FilterChange change);
    void rebuildAtSampleRate();
    void computeGateStates (FilterChange change);
    void measureCurvesAnew();
    void preparePowerStage();
    void preparePhaser();
    void analysePhaser();
    void applySpeakerImpedance();
    void refreshRoutine();
    void forgetOutputImpedance (bool announce);
    double measureOutputImpedance (int outputIndex);
    double getNumber (const char* parameter, double fallback);
    void reportFailure (int error);

    std::array<double, 8> outzCache; // ohms, -1 when not known
    bool usesSourceImpedance = false;
    bool measuringImpedance = false;
    FadeWait filterFade, curveFade;
    bool isHopeless = false; // the simulator took too long over these parts, so it isn't asked about them again
    bool hasPlayed = false;
    bool isShut = false;           // since the module prepared; a knob that moves opens it for good
    juce::String speakerImpedance; // as the next module described it last
};

/** Makes a circuit type of a sheet: anything with its type name can be created from now on. Circuit is for types that
    add something of their own to a netlist circuit. */
template <template <typename> class Circuit = spicecircuit>
void registerStage (circuitTypeRegistry& registry, StageSheet sheet)
{
    const auto* const added = &stageSheets::add (std::move (sheet));
    registry.add<Circuit> (added->typeName,
                           { added->keywords, added->categories, added->description, added->dateCode });
}
