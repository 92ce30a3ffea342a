#pragma once

#include "drawings/circuitplan.h"

/** Something that has its place on the sheet: a part, or a port at the left or right edge. */
struct Item
{
    /** The item in one of its turns, from its top left corner. What is grounded has its ground symbols with it. */
    struct Pose
    {
        Turn turn = Turn::R0;
        Node size{};
        juce::Rectangle<int> body{}; ///< with the grounds
        std::vector<Pin> pins{};
        std::vector<Node> grounds{}; ///< where the ground symbols hang
        double cost = 0;             ///< how unusual the turn looks
    };

    int part = -1, port = -1; ///< in the plan; the other one is -1
    std::vector<int> nets{};
    std::vector<Pose> poses{};
    double flow = 0.5; ///< where it belongs, from the inputs (0) to the outputs (1)

    Node place{}; ///< of the top left corner
    int pose = 0;

    const Pose& getPose() const { return poses[(size_t) pose]; }
    juce::Rectangle<int> getBody() const { return getPose().body.translated (place.x, place.y); }
    Pin getPin (size_t index) const
    {
        const auto& pin = getPose().pins[index];
        return { pin.place + place, pin.way };
    }
};

/** A sheet of paper with everything on it that wires have to connect. */
struct Sheet
{
    static constexpr int edge = 4; ///< at both sides there is room for the names of the ports

    std::vector<Item> items{};    ///< the parts, then the ports
    std::vector<bool> isSupply{}; ///< by net: wires of supplies may be long, those of signals are short
    int width = 0, height = 0;    ///< in cells; the ports stand at x = 0 and x = width
};

/** Spreads the parts of a circuit: close to what they are wired to, the signal from left to right, supplies above and
    ground below. Each seed finds another way. */
Sheet placeParts (const CircuitPlan& plan, juce::uint32 seed);

/** Measures the wires of a sheet, lower is better. What costs more than the limit needn't be known exactly. */
using WireMeasure = std::function<double (const Sheet& sheet, double limit)>;

/** What a sheet costs: its wires, and everything that a draughtsman would do in another way. */
double judge (const Sheet& sheet, const WireMeasure& measureWires);

/** Moves single parts as long as the sheet becomes better. */
void improve (Sheet& sheet, juce::uint32 seed, int attempts, const WireMeasure& measureWires);
