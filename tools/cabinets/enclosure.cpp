/*
 * Sums up the standing waves of a closed box to tell how air that enters through one hole presses
 * on another. The constructor finds the waves and their strength at each hole once;
 * findImpedance() then weighs them for the frequency asked. Rows and columns of its result follow
 * the order of the holes.
 */
#include "cabinets/enclosure.h"

#include "cabinets/loudspeaker.h"

#include <cmath>

namespace
{
constexpr double highest = 2500; // above it, the box answers like open air

/** The mean of a standing wave over the width of a hole. */
double findMean (int periods, double place, double width, double length)
{
    // Without periods half is 0, and the limit of sin (half) / half is 1.
    const double k = M_PI * periods / length, half = k * width / 2;
    return std::cos (k * place) * (half > 0 ? std::sin (half) / half : 1);
}
} // namespace

Enclosure::Enclosure (Eigen::Vector3d size, double lossInBox, std::vector<Hole> holes)
    : volume (size.prod()), loss (lossInBox)
{
    // Counts half waves: along 0.6 m, 2 * 2500 * 0.6 / 343 = 8.7 leaves 8.
    const auto last = [&] (int axis) { return (int) (2 * highest * size (axis) / air::sound); };
    for (int x = 0; x <= last (0); ++x)
        for (int y = 0; y <= last (1); ++y)
            for (int z = 0; z <= last (2); ++z)
            {
                const double frequency =
                    air::sound / 2 * Eigen::Vector3d (x / size (0), y / size (1), z / size (2)).norm();
                if (frequency > highest)
                    continue;
                Wave wave{ frequency, Eigen::VectorXd ((int) holes.size()) };
                // Gives each wave a mean square of 1 over the box, as a squared cosine has a mean
                // of 1/2.
                const double strength = std::sqrt ((x > 0 ? 2.0 : 1.0) * (y > 0 ? 2.0 : 1.0) * (z > 0 ? 2.0 : 1.0));
                for (size_t i = 0; i < holes.size(); ++i)
                    wave.atHoles ((int) i) = strength * findMean (x, holes[i].place.x(), holes[i].width, size (0)) *
                                             findMean (y, holes[i].place.y(), holes[i].height, size (1)) *
                                             std::cos (M_PI * z * holes[i].place.z() / size (2));
                waves.push_back (std::move (wave));
            }
}

Eigen::MatrixXcd Enclosure::findImpedance (double frequency) const
{
    // The frequency has to be above 0: the wave without periods has an own frequency of 0, too,
    // and its answer would be 0 / 0.
    const std::complex<double> omega (0, 2 * M_PI * frequency);
    Eigen::MatrixXcd sum = Eigen::MatrixXcd::Zero (waves[0].atHoles.size(), waves[0].atHoles.size());
    for (const auto& wave : waves)
    {
        const double own = 2 * M_PI * wave.frequency;
        // The air in the box as a whole is a spring; wood and corners take a little from that, too.
        const auto answer = omega / (own * own + omega * omega + omega * loss * std::max (own, 200.0));
        sum += answer * (wave.atHoles * wave.atHoles.transpose()).cast<std::complex<double>>();
    }
    return sum * air::density * air::sound * air::sound / volume;
}
