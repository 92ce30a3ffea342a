#pragma once

#include "dsp/polezeroset.h"
#include "spice/stagedefinition.h"

#include <array>
#include <vector>

/** What the runs return besides 0 for success: the circuit has no solution; the deck is no circuit (or there is no
    simulator); the simulator didn't come to an end. */
inline constexpr int spiceNoSolution = 1, spiceDeckRefused = 2, spiceTookTooLong = 3;

/** The ways of a signal through a stage, each between two nodes that its netlist names. */
enum class TransferPath
{
    InA_OutA,
    InA_OutB,
    InB_OutA,
    InB_OutB,
    OutA_OutC,
    InA_DcIn,
    DcIn_DcOut,
    OutB_OutD,
    OutA_OutE,
    OutB_OutE
};

inline constexpr size_t numTransferPaths = 10;

/** The paths that a run from one input measures. */
bool isMeasuredFrom (TransferPath path, const juce::String& inputName);

/** Small-signal responses: the ratio of two node voltages at a few frequencies. */
struct spiceAcResult
{
    struct Path
    {
        bool wanted = false;
        ComplexList responses; // one for each frequency, or none when a node is missing or silent
    };

    std::vector<double> frequencies; // Hz
    std::array<Path, numTransferPaths> paths;

    Path& operator[] (TransferPath path) { return paths[static_cast<size_t> (path)]; }
};

/** The roots of the transfer functions, in radians per second, one for each conjugate pair. */
struct spicePoleZeroResult
{
    struct Path
    {
        bool wanted = false;
        ComplexList poles, zeros;
    };

    std::array<Path, numTransferPaths> paths;
    juce::StringArray options; // words that choose other node pairs for some paths

    Path& operator[] (TransferPath path) { return paths[static_cast<size_t> (path)]; }
};

enum class dcSweepMode
{
    clipper = 1, // what the clipper adds to its input
    tube = 2,    // from cut-off to saturation, points where the curve bends
    diode = 3,
    follower = 4, // even steps around the bias
    gate = 5,
    transistor = 6
};

/** A DC sweep of the source "Vdcinput": first what to sweep, then the recorded points. A list of a node that the
    circuit doesn't have stays empty. */
struct spiceDcSweep
{
    dcSweepMode mode = dcSweepMode::tube;
    double bias = 0;           // volts at the swept node when the stage is at rest
    double start = 0, end = 0; // volts; for tubes and followers the far end of the sweep
    double stepFactor = 1;
    int stepsPerRange = 100;
    int pointLimit = 256; // of a tube sweep
    bool fixedStep = false;

    std::vector<double> inputs, outputsA, outputsB, dcInputs, dcOutputs, cathodes; // volts

    /** Around the bias: the change of each node voltage ("dV" + node) and of the magnitude of each resistor current
        ("dI" + resistor) per volt of the source. */
    std::vector<spiceNamedValue> derivatives;
};

struct spiceOutputImpedanceRequest
{
    double testFrequency = 1000; // Hz
    double impedance = 0;        // ohms; stays when the deck has no probe resistor
};

/** The corner of an all-pass section while its variable resistor moves. */
struct spicePhaserSweep
{
    struct Point
    {
        double position = 0;   // 0 to 1
        double corner = 0;     // rad/s
        double resistance = 0; // ohms
    };

    int steps = 40;
    double taper = 1;
    std::vector<Point> points;
};
