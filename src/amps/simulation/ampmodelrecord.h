#pragma once

#include "amps/simulation/biquadsection.h"
#include "amps/simulation/glidingiirfilter.h"
#include "amps/simulation/tapercurve.h"

#include <array>

inline constexpr size_t preampStageCount = 6;

/** The curve of a tube: what comes out of it for what goes in. A stage without one has no size. */
struct WaveshaperDescriptor
{
    int size = 0;                         // entries of the table that the engine draws of it
    double inputMin = 0, inputMax = 0;    // one unit is about a volt at the grid
    std::span<const Breakpoint> points{}; // in ascending x, a smooth curve runs through them
};

struct FilterParameterSet
{
    BiquadType type = BiquadType::unity;
    double frequency = 10000, gainDb = 0, outputGainDb = 0, q = 0.7;
};

/** Everything that makes one amplifier differ from another. Frequencies are in Hz where the name doesn't say kHz; in
   the lists of six each preamp stage has its entry. A gain of -1000000 dB is silence. An empty curve belongs to a knob
   that doesn't do such a thing. */
struct AmpModelRecord
{
    template <typename T>
    using Stages = std::array<T, preampStageCount>;

    int topologyId = 0; // the way of the signal through the stages
    double inputShelfFrequency = 20, inputShelfGainDb = -1000000;
    double gain1ScaleDb = 0;
    TaperCurve gain1Taper{};
    double gain2ScaleDb = 0;
    TaperCurve gain2Taper{};
    double masterScaleDb = 0;
    TaperCurve masterTaper{};
    int toneStackId = 0;
    int midBoostStack = 0, bottomStack = 0; // what these switches add to its number
    double brightFrequency = 1, brightGainDb = 0, brightSecondGainDb = 0;
    TaperCurve gain1CurveA{}, gain1CurveB{};         // corner and depth of the shelf that moves with gain 1
    double shelfWhileBright = 1, shelfWhileDark = 1; // times that depth; 0 takes the shelf away
    bool shelfFollowsPresence = false;
    double stageGainDb = 0; // of that shelf

    // The corner that a gain pot makes with the tube behind it, Hz over its position.
    TaperCurve gain1InputRolloff{}, gain2InputRolloff{}; // in front of the first stage
    TaperCurve gain1StageRolloff{}, gain2StageRolloff{}; // within the second one

    // What else gain 2 moves: the bright section, which is a switch's otherwise, and the peak in front of the tubes.
    TaperCurve gain2ShelfGain{}, gain2ShelfOutput{}, gain2PeakDb{};

    // The middle control of those with an equaliser. One without a frequency has a knob for it.
    TaperCurve midPeakDb{}, midPeakQ{};
    double midPeakFrequency = 0, midPeakOutput = 1;

    FilterParameterSet preampFilter{}; // behind the first stage
    int driveNetwork = 0;              // of the drive section
    AnalogNetwork<4> driveCoupling{};  // behind the drive stage
    double driveCouplingDb = 0;

    Stages<WaveshaperDescriptor> shaper{};
    Stages<double> shaperGainDb{}; // in front of the stage; a negative value turns the phase, too
    Stages<double> shaperBias{};

    // The grid current of the stage behind the gain control charges its capacitor and shifts the bias.
    double couplingGain = 0, polarityA = 0, polarityB = 1, couplingFrequency = 6;

    Stages<double> stageLowpassKhz{}, stageHighpassHz{};
    Stages<double> stageShelfHz{}, stageShelfGainDb{};
    Stages<double> stageFilterHz{}, stageFilterGainDb{}, stageFilterType{};

    double powerDriveScale = 0; // strength of the negative feedback, times the gain that the pair is driven with
    double masterExtra = 0;     // dB in front of the splitter
    double powerBias = 0;       // of the splitter
    double powerSmoothingGain = 0, powerFactorA = 0, powerFactorB = 0; // its shift of bias, limit and slope
    double powerInputGainDb = 0;                                       // from the splitter to the output pair
    double powerFactorC = 0;                                           // bias of the pair
    double powerFactorD = 0;                                           // how far down the grids of the pair can swing
    double powerFactorE = 0, powerFactorF = 0;                         // shift of bias by a device's own grid current
    double powerFactorG = 0, powerFactorH = 0;                         // and by the other one's
    std::array<WaveshaperDescriptor, 2> powerShaper{};                 // splitter, one device of the pair
    double outputHighpassHz = 0, masterOnePoleKhz = 0, outputHighpass2Hz = 0;
    double powerSmoothingFrequency = 0, sagFrequency = 0; // how fast splitter and pair shift their bias
    double powerShelfFrequency = 0, powerShelfGainDb = 0;
    double outputHighpass3Hz = 0;
    double presenceFrequency = 0, presenceGainDb = 0;
    double presenceBaseFrequency = 0, presenceDepth = 0; // of the feedback that the presence control takes away, dB
    double outputShelfFrequency = 0, outputShelfGainDb = 0;

    bool masterBehindSplitter = false;    // not in front of it
    bool presenceBehindPair = false;      // tilts the sound there, by the depth in all
    TaperCurve cutFrequency{}, cutGain{}; // of a shelf that the presence control moves between splitter and pair

    // Some stay playable at low masters: what that does to the output level, or the position below which it rises by up
    // to 9 dB, softly or not.
    TaperCurve masterLevel{};
    double masterEvenedBelow = 0, masterSilentBelow = 0;
    bool masterEvenedSoftly = false;

    // The supply: how fast it sags, and how far.
    double envelopeFrequency = 0, envelopeGainADb = 0, envelopeGainBDb = 0, envelopeFactor = 0;
    int envelopeFlag = 0;
    double floorDb = -1000000; // ripple

    double outputLevelDb = 0;
    std::array<FilterParameterSet, 2> filterSet{}; // of the loudspeaker's resonance, and in front of the first stage

    TaperCurve tremolo{}; // its waveform over one turn, 0 to 1; none for a model without tremolo
    double tremoloSmoothingFrequency = 100;

    // What belongs to a topology, whichever amplifier has it.
    bool startsAtSampleRate() const { return topologyId == 11; } // the first stage and the network behind it
    bool hasPotsBehindSplitter() const { return topologyId == 14 || topologyId == 15; }
    bool hasDriveSection() const { return topologyId >= 16; }
    bool hasFeedbackNetwork() const { return topologyId >= 11 && !hasPotsBehindSplitter(); }
};

inline constexpr int ampModelCount = 50;

/** The record of a model number, which must be one of them. tools/ampmodels makes these and the tone stacks. */
const AmpModelRecord& getAmpModelRecord (int modelNumber);
