/*
 * Computes what microphones hear of a loudspeaker cabinet, one frequency at a time. The
 * constructor turns the sizes into cones, holes and an enclosure; play then solves for the air
 * that moves through all the holes at once, since they share the pressure in the box. From these
 * flows it sums the near cone, the other holes, the edges of the front, the floor and the open
 * back at each microphone. Cones come first in the list of holes, under the same index as in the
 * list of loudspeakers, and play relies on it.
 */
#include "cabinets/cabinet.h"

#include <cmath>

namespace
{
// In metres. The attributes of the row are in centimetres.
constexpr double wood = 0.018, centimetre = 0.01;
using Complex = std::complex<double>;

// The delay alone, as a phase; whoever calls it divides by the distance for the loss.
Complex wave (double k, double way) { return std::polar (1.0, -k * way); }

/** How a stiff disc beams: 1 ahead, less beside. */
double beam (double x) { return x < 1e-3 ? 1 : 2 * std::cyl_bessel_j (1, x) / x; }
} // namespace

Cabinet::Cabinet (const juce::XmlElement& row, const juce::XmlElement& loudspeaker)
{
    const auto read = [&] (const char* name) { return row.getDoubleAttribute (name) * centimetre; };
    const Eigen::Vector3d inside (read ("width"), read ("height"), read ("depth"));
    // The attributes give the inner sizes, so a board is added on both sides. Places are measured
    // from the inner corner at the bottom of the front, with z going into the box.
    outside = { inside.x() + 2 * wood, inside.y() + 2 * wood, inside.z() + 2 * wood, read ("stand") };

    // No two cones are the same. The microphone stands before the first.
    const int columns = row.getIntAttribute ("columns", 1), rows = row.getIntAttribute ("rows", 1);
    for (int i = 0; i < columns * rows; ++i)
    {
        // The sine gives each cone a deviation of at most 0.05, the same on each run, and 0 for
        // the first.
        loudspeakers.emplace_back (loudspeaker, 0.05 * std::sin (2.4 * i));
        const double width = 1.6 * loudspeakers[0].getRadius();
        // Cones sit in the middle of equal cells: two columns put them at a quarter and three
        // quarters of the width.
        const double x = inside.x() * (0.5 + (i % columns)) / columns, y = inside.y() * (0.5 + (i / columns)) / rows;
        holes.push_back ({ { x, y, 0 }, width, width });
    }
    // This is a share of the height and not a length, so it isn't read in centimetres. A z above 0
    // marks the hole as one at the back.
    if (const double open = row.getDoubleAttribute ("open"); open > 0)
        holes.push_back ({ { inside.x() / 2, inside.y() / 2, inside.z() }, inside.x(), open * inside.y() });
    // Added last, because play takes the last hole for atPort. Without a port that is the open
    // back, or else the last cone.
    if (const double port = read ("port"); port > 0) // a slot at the bottom of the front
        holes.push_back ({ { inside.x() / 2, port / 2, 0 }, 0.7 * inside.x(), port });
    box = std::make_unique<Enclosure> (inside, row.getDoubleAttribute ("loss", 0.06), holes);
}

Complex Cabinet::hearNearCone (const std::vector<Eigen::VectorXcd>& parts, double k, const MicrophonePlace& place) const
{
    const auto& rings = loudspeakers[0].getShell().getRings();
    // Shorter waves need finer steps: k = 100 and a radius of 0.13 give 8 + 18 = 26.
    const int steps = 8 + (int) (k * getConeRadius() * 1.4);
    constexpr double seam = 0.6; // where the paper was glued, seen from the microphone
    std::vector<double> cosines, weights[ConeShell::orders];
    for (int i = 0; i < steps; ++i)
    {
        // Half the circle is enough, since the distance to the microphone is the same on both
        // sides of it.
        const double angle = M_PI * (i + 0.5) / steps;
        cosines.push_back (std::cos (angle));
        // A pattern turned by the seam is cos (order * (angle - seam)). Its sine part cancels
        // between the two halves of the circle, which leaves the product of two cosines. The
        // weights of order 0 add up to 1.
        for (int order = 0; order < ConeShell::orders; ++order)
            weights[order].push_back (std::cos (order * angle) * std::cos (order * seam) *
                                      (order == 0 ? 1.0 : 2 * M_PI) / steps);
    }

    Complex sum;
    for (int ring = 0; ring < (int) rings.size(); ++ring)
    {
        const auto& [from, to, r, height, volume] = rings[(size_t) ring];
        const double ahead = place.distance - height, apart = r * r + place.beside * place.beside + ahead * ahead,
                     across = 2 * r * place.beside;
        for (int i = 0; i < steps; ++i)
        {
            const auto step = (size_t) i;
            // The law of cosines. The lower limit keeps the distance at 1 mm or more, so that the
            // division below can't blow up.
            const double way = std::sqrt (std::max (apart - across * cosines[step], 1e-6));
            Complex moved;
            for (int order = 0; order < ConeShell::orders; ++order)
                moved += parts[(size_t) order](ring) * weights[order][step];
            sum += moved * wave (k, way) / way;
        }
    }
    return sum;
}

Complex Cabinet::hearFrom (const Enclosure::Hole& hole, double radius, double k, const Eigen::Vector3d& ear) const
{
    // The second value is the sine of the angle off the axis, which beam needs.
    const double way = (ear - hole.place).norm(), aside = (ear - hole.place).head<2>().norm() / way;
    return wave (k, way) / way * beam (k * radius * aside);
}

/** Where the front ends, sound comes anew, upside down: so that below some 300 Hz half of it goes behind the box. */
Complex Cabinet::hearEdges (const Enclosure::Hole& hole, double radius, double k, const Eigen::Vector3d& ear) const
{
    constexpr int steps = 24;
    Complex sum;
    for (int i = 0; i < steps; ++i)
    {
        // The shift of 0.3 keeps the rays off the axes, where x or y would be 0 and be divided by.
        const double angle = 2 * M_PI * (i + 0.3) / steps, x = std::cos (angle), y = std::sin (angle);
        // Places count from the inside of the walls, so the board is added to reach the outer
        // edge. The nearer of the two edges is where the ray ends.
        const double toSide = (x > 0 ? outside.width - wood - hole.place.x() : hole.place.x() + wood) / std::abs (x),
                     toTop = (y > 0 ? outside.height - wood - hole.place.y() : hole.place.y() + wood) / std::abs (y);
        const double toEdge = std::min (toSide, toTop);
        const double way = (ear - hole.place - toEdge * Eigen::Vector3d (x, y, 0)).norm();
        // All rays together weigh -0.5. The phase covers the whole way over the front and on to
        // the ear.
        sum -= 0.5 / steps * wave (k, toEdge + way) / way;
    }
    // The edges lie at a right angle to the axis, where the sine is 1.
    return sum * beam (k * radius);
}

Complex Cabinet::hearFromBehind (const Enclosure::Hole& hole, double k, const Eigen::Vector3d& ear) const
{
    // Around the box through its depth and half its shorter side; a guess at the path, not a
    // traced one.
    const double around = outside.depth + std::min (outside.width, outside.height) / 2, way = around + ear.norm() / 2;
    const Complex dull = 1.0 / (1.0 + Complex (0, k * hole.height / 2));
    return 0.5 * wave (k, way) / way * dull;
}

Cabinet::Sound Cabinet::play (double frequency, const std::vector<MicrophonePlace>& places) const
{
    const double omega = 2 * M_PI * frequency, k = omega / air::sound;
    const auto count = (int) holes.size(), cones = (int) loudspeakers.size();

    // Each hole lets out what its loudspeaker or the air in it makes of the pressure in the box.
    std::vector<Loudspeaker::Answer> answers;
    Eigen::VectorXcd driven = Eigen::VectorXcd::Zero (count), yielding = driven;
    // driven is the flow per volt with no pressure in the box, yielding the flow per unit of
    // pressure. Holes without a cone are driven by the pressure alone.
    for (int i = 0; i < count; ++i)
        if (i < cones)
        {
            answers.push_back (loudspeakers[(size_t) i].answer (frequency));
            driven (i) = answers.back().toVoltage.whole;
            yielding (i) = answers.back().toPressure.whole;
        }
        else
        {
            const double area = holes[(size_t) i].width * holes[(size_t) i].height, r = std::sqrt (area / M_PI),
                         size = k * r;
            // Radiation and inertia of the air in the hole, with the board's thickness added to
            // its length. The constant 0.15 keeps the loss above zero at low frequencies, where
            // the radiation vanishes.
            const double away = size * size / (2 + size * size),
                         along = size * (0.6 + wood / r) / (1 + size * size / 4);
            yielding (i) = area / (air::density * air::sound * Complex (away + 0.15, along));
        }
    const auto impedance = box->findImpedance (frequency);
    // From outflow = driven + yielding * pressure and pressure = -impedance * outflow. The minus
    // is there because air that leaves the box lowers its pressure.
    const Eigen::VectorXcd outflow =
        (Eigen::MatrixXcd::Identity (count, count) + yielding.asDiagonal() * impedance).lu().solve (driven);
    const Eigen::VectorXcd pressure = -impedance * outflow;

    const auto& first = answers[0];
    // The microphone near the cone needs the motion of each ring, so the pressure behind the first
    // cone is added to the parts as well.
    auto parts = first.toVoltage.parts;
    for (size_t order = 0; order < parts.size(); ++order)
        parts[order] += pressure (0) * first.toPressure.parts[order];

    Sound sound;
    const Complex strength = Complex (0, omega) * air::density / (2 * M_PI);
    for (const auto& place : places)
    {
        const Eigen::Vector3d ear = holes[0].place + Eigen::Vector3d (-place.beside, 0, -place.distance);
        auto image = ear;
        // The mirror image below the floor: with a stand of 0.3, an ear at 0.25 has its image at
        // -0.85.
        image.y() = -2 * outside.stand - ear.y();
        const double floor = 0.6 / std::hypot (1, frequency / 3000);

        Complex heard = hearNearCone (parts, k, place);
        for (int i = 0; i < count; ++i)
        {
            const auto& hole = holes[(size_t) i];
            // The moving part of the cone shrinks as the frequency rises: at 4000 Hz, 1 / hypot
            // (1, 4/3) leaves 0.6 of the radius.
            const double radius = i < cones ? getConeRadius() / std::hypot (1, frequency / 3000) : hole.height / 2;
            if (hole.place.z() > 0)
            {
                heard += outflow (i) * hearFromBehind (hole, k, ear - holes[0].place);
                continue;
            }
            // hearNearCone already has the direct sound of the first cone, so only its edges and
            // floor are added.
            if (i > 0)
                heard += outflow (i) * hearFrom (hole, radius, k, ear);
            heard += outflow (i) * (hearEdges (hole, radius, k, ear) + floor * hearFrom (hole, radius, k, image));
        }
        constexpr double capsule = 0.012;
        sound.atPlaces.push_back (strength * heard * beam (k * capsule * std::sin (place.turned)));
    }
    sound.atPort = strength * outflow (count - 1);
    // Current per volt, with what the pressure in the box adds to it; its inverse is the impedance
    // of the first loudspeaker alone.
    sound.impedance = 1 / std::abs (first.currentByVoltage + pressure (0) * first.currentByPressure);
    return sound;
}
