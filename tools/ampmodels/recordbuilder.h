#pragma once

#include "ampmodels/modeltables.h"
#include "ampmodels/network.h"
#include "ampmodels/sectionfit.h"

/** Makes the record of an amplifier out of the network of its sheet: curves from the tubes, filters from what lies
   between them. */
class RecordBuilder
{
public:
    RecordBuilder (const AmpSheet&, AmpNetwork&);

    /** Fills the record of the sheet's number and tells on the terminal how near its filters come. */
    void build();

    /** What the sag of the supply does to the output pair, as far as gains can't tell it. The sheet has these numbers;
       they are found by playing. */
    struct PairTrim
    {
        double sagged = 0;  // the share of the curve that the pair has on a sagged supply
        double cold = 0;    // how far the bias moves away from the signal while it is loud
        double skew = 0;    // how much farther that of one device moves
        double swing = 0.1; // signal below which nothing moves
    };
    void setPairTrim (const PairTrim&);

private:
    /** A way of the signal between two curves, with the engine's filters on it. Curve -1 is the input, and the last
       ones are the splitter and the output pair. */
    struct Segment
    {
        int from, to;
        const char* parts;
        const char* silenced = ""; // a knob that is at 0 while this way is measured, because it opens another one
    };

    struct Parts
    {
        std::vector<FreeSection> sections;
        bool hasStack = false, hasGain1 = false, hasGain2 = false, hasLoop1 = false;
        double* signedGain = nullptr;
    };

    static std::vector<Segment> getSegments (int topology);
    Parts getParts (const char* text);
    std::vector<double> measureSegment (const Segment&, double& sign);
    std::vector<double> getStackResponse (double gain1) const;
    void fitSegment (const Segment&);
    std::vector<double> getFixedResponse (const Parts&, double gain1) const;
    bool hasGainShelf() const;
    void buildCurve (size_t index);
    void buildPowerStage();
    void buildSupply();

    const AmpSheet& sheet;
    AmpNetwork& network;
    ModelTables& tables = ModelTables::get();
    AmpModelRecord& record;
    std::vector<double> unit;     // volts at the grid that one unit of each curve stands for
    std::vector<double> polarity; // -1 where the signal arrives upside down
    std::vector<double> fall;     // -1 for curves that fall, as the plate does
    double cutOff = 0, full = 0;  // of the output pair, in volts around the bias
    std::vector<double> scale;    // what the curves' outputs are multiplied by
};
