#pragma once

#include "ampmodels/enginenetworks.h"
#include "ampmodels/modeltables.h"
#include "ampmodels/network.h"
#include "ampmodels/sectionfit.h"
#include "ampmodels/topologyplan.h"

#include <set>

/** Makes the record of an amplifier out of the network of its sheet: curves from the tubes, filters from what lies
   between them, tapers from the pots. */
class RecordBuilder
{
public:
    RecordBuilder (const AmpSheet&, AmpNetwork&);

    /** Fills the record of the sheet's number and tells on the terminal how near its filters come. */
    void build();

    /** What the tables of the circuits can't tell of the output pair, since they don't show the way from one to the
        next. */
    struct PairTrim
    {
        double headroom = 1; // of the pair, against its own table
        double sagged = 0;   // how far its supply has given way when it is loud
        double uneven = 0;   // how much more it is driven upwards than downwards
        double common = 1;   // the share of what both plates of the splitter do that the coupling capacitors let past
    };
    PairTrim getPairTrim();
    void buildPair (const PairTrim&);

private:
    using Decibels = std::vector<double>; // at the frequencies of the fits

    /** The words of a way as sections of the record. */
    struct Parts
    {
        std::vector<FreeSection> free, set;
        bool stack = false, shelf = false, level1 = false, level2 = false, drive = false;
        std::string network;  // that the engine gives
        TaperCurve rolloff{}; // a low-pass that moves with gain 1, Hz
        double* signedGain = nullptr;
    };

    Parts getParts (const char* words);
    void addSection (Parts&, const juce::String& word, bool isSet);
    bool hasShelfOnlyWhenBright() const { return record.shelfWhileDark != 1; }
    double getSecondGainDb() const;

    Decibels measureWay (const EngineWay&, double& sign);
    Decibels getStackResponse (double gain1) const;
    Decibels getSetResponse (const Parts&, double gain1) const;
    void setKnob (const char* name, double position);

    void fitWay (const EngineWay&, bool isLastTime);
    double fitLevel1 (const EngineWay&, const Parts&);
    TaperCurve measureTaper (const EngineWay&, const char* knob);
    void fitBright (const EngineWay&, const Parts&);
    void placeGain (const EngineWay&, const Parts&, double gainDb, double sign);
    void buildCurve (size_t index);
    void settle();

    void buildPowerStage();
    double getSplitterSwing (double volts, int sign) const;
    void fitFeedback();
    void buildSupply();
    void buildTremolo();
    void buildGridCurrent();

    void fitDarkSwitch();
    /** The first record has numbers that are settled. What they leave out, its curves make up for. */
    bool isSettled() const { return sheet.record == 0; }

    const AmpSheet& sheet;
    AmpNetwork& network;
    ModelTables& tables = ModelTables::get();
    AmpModelRecord& record;
    std::unique_ptr<EngineNetworks> engine;

    std::vector<double> unit;           // volts at the grid that one unit of each curve stands for
    std::vector<double> polarity;       // -1 where the signal arrives upside down
    std::vector<double> fall;           // -1 for curves that fall, as the plate does
    std::vector<double> scale;          // what the curves' outputs are multiplied by
    std::vector<Decibels> left;         // what the filters in front of each curve couldn't do: others make up for it
    std::set<double*> started;          // settings that a fit has found before
    std::array<double, 2> plateGains{}; // of the splitter
    double sharedPlateGain = 0;         // of a driver whose plates meet; another stage makes the second phase
    double splitterGain = 1;            // from the grid to half the difference of the plates
    double feedback = 0;                // from the output to the grid of the splitter, at 1 kHz
    double sagDrop = 1;                 // what a steady load leaves of the gain of the pair
};
