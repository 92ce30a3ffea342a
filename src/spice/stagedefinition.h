#pragma once

#include <juce_core/juce_core.h>

#include <array>
#include <utility>
#include <vector>

/** What sort of circuit a stage is. It decides which analyses run and which kernel plays the stage. */
enum stageKind : int
{
    undefinedStage = 0,
    linearNetwork = 1,   // tone stacks, passive networks, buffers: transfer functions only
    tubeStage = 2,       // triode stages on a supply that may sag
    clipperStage = 3,    // diode clippers, swept over -4.5 to 4.5 V
    diodeStage = 4,      // clippers with a wider swing, swept over -9 to 9 V
    opampStage = 5,      // op-amp stages: transfer functions and slew-rate limiters
    spareDiodeStage = 6, // analysed like diodeStage; no stage uses it
    followerStage = 7,   // drivers and cathode followers
    powerStage = 8,      // push-pull power stages
    powerSupply = 9,     // supplies run their own analyses
    diodeNoiseGate = 10,
    phaserStage = 11,
    transistorStage = 12 // single-supply transistor stages, swept over -1 to 10 V
};

/** A value of a stage: a component in ohms or farads, a plain number, the name of a device model, or a measured
    expression such as {VVPP/IR4}. The prefix of the name says how it is declared and read. */
struct stageValueEntry
{
    juce::String name;
    double value = 0;
    juce::String text{}; // a model name or an expression; empty for numbers
    double taper = 0;    // taper id of a potentiometer
};

/** A switch that leaves parts of the netlist out. */
struct stageSwitchEntry
{
    juce::String name;                          // the parameter that holds the position, "SWITCH_..."
    std::array<juce::StringArray, 4> removedAt; // element names that position 0, 1, 2, 3 leaves out
    int defaultPosition = 0;
    int position = -1; // read from the parameter whenever a deck is composed
};

/** Two names of one node. A name that the circuit doesn't have is looked up under its partner. */
using spiceNodeAlias = std::pair<juce::String, juce::String>;

struct spiceNamedValue
{
    juce::String name;
    double value = 0;
};

/** Everything that makes one stage differ from another: its netlists, values, switches, ports and kind. */
struct StageDefinition
{
    juce::String acNetlist; // the whole circuit, test sources "VA" and "VB" on its inputs
    juce::String dcNetlist; // the part that the source "VDCINPUT" sweeps
    juce::String opNetlist; // the circuit without its capacitors

    // For a changed parameter: the words that select the transfer paths it affects. Without an entry: all paths.
    std::vector<std::pair<juce::String, juce::String>> pathsByParameter;
    std::vector<stageSwitchEntry> switches;
    std::vector<stageValueEntry> values; // in the order in which the circuit declares its parameters

    bool hasInA = false, hasInB = false;
    bool hasOutA = false, hasOutB = false, hasOutC = false, hasOutD = false, hasOutE = false;
    bool nonlinear = false;                            // it has a curve that a DC sweep finds
    bool kernelOptionA = false, kernelOptionB = false; // there are inputs "DirectInA", "DirectInB" behind the filters
    bool jitterAlways = false;                         // vary the component values in the first pole-zero search too
    bool announceOutzOnChange = false; // tell the circuits downstream when a control moved the output impedance

    juce::StringArray inputPorts, outputPorts; // in pin order
    std::vector<spiceNodeAlias> nodeAliases;
    int kind = undefinedStage;
    juce::StringArray options; // "dcmonotonic", or words that choose other node pairs for a transfer path
};
