#pragma once

#include <Eigen/Dense>

#include <vector>

/** A wooden box full of air, with holes in it: loudspeakers, ports, or most of its back. */
class Enclosure
{
public:
    struct Hole
    {
        Eigen::Vector3d place; ///< from a lower corner at the front: to the right, up and back
        double width, height;  ///< of a hole in the front or back
    };

    /** Inner measures in m. `loss` is the share of its energy that a standing wave loses in a radian. */
    Enclosure (Eigen::Vector3d size, double loss, std::vector<Hole> holes);

    /** The pressure at each hole for 1 m3/s that flows in through each. */
    Eigen::MatrixXcd findImpedance (double frequency) const;

private:
    struct Wave
    {
        double frequency;
        Eigen::VectorXd atHoles;
    };
    const double volume, loss;
    std::vector<Wave> waves;
};
