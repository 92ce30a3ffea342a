#pragma once

#include <Eigen/Dense>

#include <complex>
#include <vector>

/** A thin sheet: the paper of a cone, its dust cap or its surround. In SI units. */
struct Sheet
{
    double young = 2.5e9, density = 600, thickness = 0.0004;
    double loss = 0.05; ///< the share of its energy that a movement loses in a radian
};

/** A turned body of thin sheets, as a cone with its cap and its surround: how it moves when it is pushed at some
    frequency. It bends and stretches in finite elements, conical rings that hold together at their nodes.

    A movement has an order: 0 is the same all around, others go around as the cosine of as many periods. */
class ConeShell
{
public:
    using Complex = std::complex<double>;
    using Movement = Eigen::Matrix<Complex, Eigen::Dynamic, 4, Eigen::RowMajor>; ///< a row for each node

    static constexpr int orders = 4;

    /** What moves at a node. */
    enum Direction
    {
        outwards,
        forwards,
        around,
        tilting
    };

    /** A node at which nothing hangs yet. Returns its number. */
    int addNode (double radius, double height);
    /** A ring between two nodes, or between a node and the frame if `to` is the last node of all. Rings form a tree:
       each node but the last is the first end of exactly one ring, and `from` is the lower number. */
    void addRing (int from, int to, const Sheet& sheet);
    int getNodeCount() const { return (int) nodes.size(); }

    struct Ring
    {
        int from, to;
        double radius, height;              ///< of its middle
        Eigen::Matrix<double, 8, 1> volume; ///< what its ends' movement pushes forwards, for each radian
    };
    const std::vector<Ring>& getRings() const { return rings; }

    /** The springs, masses and air that hang on the shell at one frequency, for each radian. */
    struct Surroundings
    {
        double frequency = 0;
        Complex air;                       ///< impedance of the air for each square metre
        int neck = 0;                      ///< the node at which the voice coil hangs
        Eigen::Matrix<Complex, 4, 1> held; ///< dynamic stiffness of what hangs there
    };
    /** The movement (in m) of an order under forces at the nodes (in N for each radian). */
    Movement move (int order, const Surroundings& surroundings, const Movement& forces) const;

    /** Forces of a pressure of 1 Pa behind the whole shell. */
    Movement pressForwards() const;
    /** Forces with which a movement of the same order 0 drives others, when the paper is unevenly heavy. */
    Movement findUnevenness (const Movement& movement, double frequency) const;

private:
    using Matrix8 = Eigen::Matrix<double, 8, 8>;
    struct Node
    {
        double radius, height;
    };
    struct Element
    {
        Sheet sheet;
        Matrix8 mass, air;
        std::vector<Matrix8> stiffness; ///< for each order
    };
    std::vector<Node> nodes;
    std::vector<Ring> rings;
    std::vector<Element> elements;
};
