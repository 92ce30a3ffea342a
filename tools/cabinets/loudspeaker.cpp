/*
 * Builds the shell of a loudspeaker from a row of the table and works out how it moves under a
 * voltage and under a pressure from behind. The constructor derives the spring, the friction and
 * the magnet from the resonance and the Q values; later calls only read them. For each frequency,
 * answer() solves order 0 for a push at the coil and for a pressure, and joins both through the
 * electric side. findMotion() then turns movements into flows of air and adds the higher orders.
 */
#include "cabinets/loudspeaker.h"

#include <cmath>
#include <stdexcept>

namespace
{
constexpr double around = 2 * M_PI, millimetre = 0.001, gram = 0.001, gigapascal = 1e9;

/** From the table, in SI units. */
double read (const juce::XmlElement& row, const char* name, double unit = 1)
{
    if (!row.hasAttribute (name))
        throw std::runtime_error (std::string ("A loudspeaker has no column ") + name);
    return row.getDoubleAttribute (name) * unit;
}

/** `otherwise` is the share by which the paper differs from that of the table. */
ConeShell buildShell (const juce::XmlElement& row, double otherwise)
{
    Sheet paper;
    // With 0.04 for `otherwise`, the paper gets 2 % thicker and 4 % less stiff. The cap is copied
    // from it afterwards and shares the changed stiffness, but not the thickness.
    paper.thickness = read (row, "paper", millimetre) * (1 + 0.5 * otherwise);
    paper.young = read (row, "stiffness", gigapascal) * (1 - otherwise);
    paper.density = read (row, "density");
    paper.loss = read (row, "loss");
    auto dome = paper, edge = paper;
    dome.thickness = read (row, "cappaper", millimetre);
    dome.loss = read (row, "caploss");
    edge.thickness = 0.0003;
    edge.young = read (row, "edge", gigapascal);
    edge.loss = read (row, "edgeloss");

    const double outer = read (row, "cone", millimetre), fold = read (row, "surround", millimetre),
                 coil = read (row, "coil", millimetre), cap = read (row, "cap", millimetre),
                 depth = read (row, "depth", millimetre), flare = read (row, "flare");
    // Runs from -depth at the coil to 0 at the outer edge. Halfway, a flare of 0 leaves half the
    // depth and a flare of 1 a quarter.
    const auto heightAt = [=] (double r) { return -depth * std::pow ((outer - r) / (outer - coil), 1 + flare); };

    // From the coil up to where the cap is glued on, the cap from its middle, then from there to the frame.
    ConeShell shell;
    // Nodes 0 to 5 lead from the coil to the joint, 6 to 17 over the cap, 18 is the joint, 60 the
    // outer edge and 68 the frame. The coil has to be at node 0, where surround() leaves the neck.
    constexpr int within = 6, domed = 12, cone = 42, folds = 8, joint = within + domed;
    for (int i = 0; i < within; ++i)
    {
        const double r = coil + (cap - coil) * i / within;
        shell.addNode (r, heightAt (r));
    }
    for (int i = 0; i < domed; ++i)
    {
        constexpr double middle = 0.0015; // a ring needs some width
        const double r = middle + (cap - middle) * i / domed;
        shell.addNode (r, heightAt (cap) + 0.35 * cap * (1 - r * r / (cap * cap)));
    }
    for (int i = 0; i <= cone; ++i)
    {
        const double r = cap + (outer - cap) * i / cone;
        shell.addNode (r, heightAt (r));
    }
    for (int i = 1; i <= folds; ++i)
        shell.addNode (outer + fold * i / folds, 0);

    for (int i = 0; i + 1 < shell.getNodeCount(); ++i)
    {
        const auto& sheet = i >= joint + cone ? edge : i >= within && i < joint ? dome : paper;
        // Node 5 jumps over the cap to the joint, where node 17 arrives as well; both still lead
        // to a higher number, as the shell requires.
        shell.addRing (i, i == within - 1 ? joint : i + 1, sheet);
    }
    return shell;
}
} // namespace

Loudspeaker::Loudspeaker (const juce::XmlElement& row, double otherwise)
    : shell (buildShell (row, otherwise)),
      radius (read (row, "cone", millimetre) + read (row, "surround", millimetre) / 2),
      coilMass (read (row, "coilmass", gram)), inductance (read (row, "inductance")), unevenness (read (row, "uneven"))
{
    // The column is a frequency, at which the coil alone would swing on the glue: 3000 Hz and 5 g
    // make 1.8e6 N/m. This has to come before surround(), which needs the glue for the grip.
    glue = std::pow (around * read (row, "neck"), 2) * coilMass * Complex (1, 0.35);

    // The spider adds what is missing to the resonance in free air, which is measured without a magnet.
    const double resonance = read (row, "resonance") * (1 + 0.7 * otherwise), omega = around * resonance;
    auto forces = ConeShell::Movement::Zero (shell.getNodeCount(), 4).eval();
    forces (0, ConeShell::forwards) = 1 / around;
    // Stiffness and friction are still 0 here, so the shell moves as it would without a spider.
    // One over the movement for 1 N is a dynamic stiffness, whose real part should vanish at
    // resonance: if it is -1200 N/m, a spring of 1200 N/m is missing.
    const double missing = -(1.0 / shell.move (0, surround (resonance), forces) (0, ConeShell::forwards)).real();
    if (missing <= 0)
        throw std::runtime_error ("The edge of a loudspeaker is too stiff for its resonance");
    stiffness = missing;
    friction = missing / omega / read (row, "qm");
    strength2 = missing / omega / read (row, "qe");
}

ConeShell::Surroundings Loudspeaker::surround (double frequency) const
{
    // size reaches 1 where a wave is as long as the way around the cone, near 390 Hz for a radius
    // of 0.14 m.
    const double omega = around * frequency, size = omega * radius / air::sound;
    ConeShell::Surroundings result;
    result.frequency = frequency;
    // Air goes along on both sides; towards the treble less of it, and it takes energy away.
    const double along = 2 * 0.85 * radius * air::density / std::sqrt (1 + size * size),
                 away = 0.3 * air::density * air::sound * size * size / (2 + size * size);
    result.air = { away, omega * along };
    constexpr double stiffTube = 1e8;
    // The tube keeps the neck from widening and turning but lets it tilt. Forwards, glue and coil
    // act in series; they count for the whole circle, hence the division.
    result.held << stiffTube, findGrip (frequency) * findCoilStiffness (frequency) / around, stiffTube, 0;
    return result;
}

Loudspeaker::Complex Loudspeaker::findCoilStiffness (double frequency) const
{
    const double omega = around * frequency;
    return { stiffness - omega * omega * coilMass, omega * friction };
}

Loudspeaker::Complex Loudspeaker::findGrip (double frequency) const
{
    // Leaving the spider aside, mass and glue cancel at the frequency of the neck except for the
    // loss, and the share rises to about 3; an octave higher it is down to 0.35.
    return glue / (glue + findCoilStiffness (frequency));
}

Loudspeaker::Motion Loudspeaker::findMotion (const ConeShell::Movement& movement, double frequency) const
{
    const Complex speed (0, around * frequency);
    Motion motion;
    auto surroundings = surround (frequency);
    for (int order = 0; order < ConeShell::orders; ++order)
    {
        auto moving = movement;
        if (order > 0)
        {
            // The seam makes the paper uneven; the tube of the coil doesn't give way to that.
            surroundings.held.head<3>().setConstant (1e8);
            // Order 1 gets the whole unevenness, order 2 half of it and order 3 a third.
            moving = shell.move (order, surroundings, unevenness / order * shell.findUnevenness (movement, frequency));
        }
        Eigen::VectorXcd parts (shell.getRings().size());
        for (size_t i = 0; i < shell.getRings().size(); ++i)
        {
            const auto& ring = shell.getRings()[i];
            const Eigen::Matrix<double, 4, 1> from = ring.volume.head<4>(), to = ring.volume.tail<4>();
            parts ((int) i) =
                speed *
                (moving.row (ring.from) * from.cast<Complex>() + moving.row (ring.to) * to.cast<Complex>()).value();
        }
        if (order == 0)
        {
            // Higher orders cancel out around the circle, so only order 0 counts for the whole
            // flow.
            parts *= around;
            motion.whole = parts.sum();
        }
        motion.parts.push_back (std::move (parts));
    }
    return motion;
}

Loudspeaker::Answer Loudspeaker::answer (double frequency) const
{
    const auto surroundings = surround (frequency);
    const auto grip = findGrip (frequency);
    auto push = ConeShell::Movement::Zero (shell.getNodeCount(), 4).eval();
    push (0, ConeShell::forwards) = grip / around;
    const auto pushed = shell.move (0, surroundings, push),
               pressed = shell.move (0, surroundings, shell.pressForwards());

    // Voltage makes a current, the current a force, and the coil's movement a voltage against it.
    const Complex speed (0, around * frequency),
        yields = speed * (grip / glue + grip * pushed (0, ConeShell::forwards)),
        follows = speed * grip * pressed (0, ConeShell::forwards),
        resistance = 1.0 + std::pow (Complex (0, frequency / inductance), 0.65), strength = std::sqrt (strength2),
        whole = resistance + strength2 * yields, force = strength / whole, braked = -strength2 * follows / whole;

    Answer answer;
    answer.toVoltage = findMotion (force * pushed, frequency);
    // Even without a voltage, the moving coil drives a current through the circuit, and the magnet
    // brakes what the pressure moves.
    answer.toPressure = findMotion (pressed + braked * pushed, frequency);
    answer.currentByVoltage = 1.0 / whole;
    answer.currentByPressure = -strength * follows / whole;
    return answer;
}
