#pragma once

#include "cabinets/enclosure.h"
#include "cabinets/loudspeaker.h"

/** Where a microphone stands in front of a loudspeaker. In m and radians. */
struct MicrophonePlace
{
    double beside;   ///< the middle of the cone
    double distance; ///< from the front of the cone
    double turned;   ///< away from the cone
};

/** A cabinet on the floor of a room without walls, and what is heard in front of it. */
class Cabinet
{
public:
    using Complex = std::complex<double>;

    Cabinet (const juce::XmlElement& row, const juce::XmlElement& loudspeaker);

    struct Sound
    {
        std::vector<Complex> atPlaces; ///< the pressure for 1 V, in front of one of the loudspeakers
        Complex atPort;                ///< and close to a port
        double impedance;              ///< of that loudspeaker, in parts of its resistance
    };
    Sound play (double frequency, const std::vector<MicrophonePlace>& places) const;

    double getConeRadius() const { return loudspeakers[0].getRadius(); }

private:
    struct Outside
    {
        double width, height, depth, stand;
    };
    Complex hearNearCone (const std::vector<Eigen::VectorXcd>& parts, double k, const MicrophonePlace& place) const;
    Complex hearFrom (const Enclosure::Hole& hole, double radius, double k, const Eigen::Vector3d& ear) const;
    Complex hearFromBehind (const Enclosure::Hole& hole, double k, const Eigen::Vector3d& ear) const;
    Complex hearEdges (const Enclosure::Hole& hole, double radius, double k, const Eigen::Vector3d& ear) const;

    std::vector<Loudspeaker> loudspeakers;
    std::vector<Enclosure::Hole> holes; ///< first those of the loudspeakers
    Outside outside;
    std::unique_ptr<Enclosure> box;
};
