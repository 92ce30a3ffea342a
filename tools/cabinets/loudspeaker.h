#pragma once

#include "cabinets/coneshell.h"

#include <juce_core/juce_core.h>

/** The air, in SI units. */
namespace air
{
inline constexpr double density = 1.2, sound = 343;
}

/** A loudspeaker as it is built: a coil in a magnet drives a paper cone, which bends more and more towards the treble.
 */
class Loudspeaker
{
public:
    using Complex = std::complex<double>;

    /** Reads a row of the table of loudspeakers. `otherwise` makes each one a little different from its neighbours:
       paper varies by some percent. */
    Loudspeaker (const juce::XmlElement& row, double otherwise);

    /** How much air each part of the cone moves, in m3/s, for 1 V or for 1 Pa behind it: for each order, one value for
        each ring, all around for order 0, for each radian else. */
    struct Motion
    {
        std::vector<Eigen::VectorXcd> parts;
        Complex whole; ///< of order 0
    };
    struct Answer
    {
        Motion toVoltage, toPressure;
        Complex currentByVoltage, currentByPressure; ///< with a resistance of 1 ohm
    };
    Answer answer (double frequency) const;

    const ConeShell& getShell() const { return shell; }
    double getRadius() const { return radius; }

private:
    ConeShell::Surroundings surround (double frequency) const;
    Complex findCoilStiffness (double frequency) const;
    /** How much of a force on the coil reaches the cone: the glue between them gives way at the top. */
    Complex findGrip (double frequency) const;
    Motion findMotion (const ConeShell::Movement& movement, double frequency) const;

    ConeShell shell;
    double radius; ///< of the cone with half its surround
    double coilMass, stiffness = 0, friction = 0;
    Complex glue;         ///< between the coil and the cone
    double strength2 = 0; ///< of the magnet: the square of its force for each ampere, in parts of the resistance
    double inductance;
    double unevenness;
};
