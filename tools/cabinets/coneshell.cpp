/*
 * Integrates the stiffness, mass and air of conical rings and solves how a shell made of them
 * moves at one frequency. Nodes have to come first, since addRing() looks up both ends and works
 * out the ring's matrices at once; rings and elements then share the same index. move() puts these
 * matrices together for one order and solves them, while pressForwards() and findUnevenness() make
 * forces in the form it takes. Matrices and forces count for one radian, not for the whole circle.
 */
#include "cabinets/coneshell.h"

#include <array>
#include <cmath>

namespace
{
using Matrix8 = Eigen::Matrix<double, 8, 8>;
constexpr double poisson = 0.33;

/** Of a quadrature with four points between 0 and 1. */
constexpr std::array<std::pair<double, double>, 4> points{ { { 0.0694318442029737, 0.1739274225687269 },
                                                             { 0.3300094782075719, 0.3260725774312731 },
                                                             { 0.6699905217924281, 0.3260725774312731 },
                                                             { 0.9305681557970263, 0.1739274225687269 } } };
} // namespace

int ConeShell::addNode (double radius, double height)
{
    nodes.push_back ({ radius, height });
    return getNodeCount() - 1;
}

// Works along the ring's own slope first and turns the results into the nodes' directions at the
// end, so that rings of different slopes can be added up at a shared node. The ends must not
// coincide, because their distance is a divisor.
void ConeShell::addRing (int from, int to, const Sheet& sheet)
{
    const auto &a = nodes[(size_t) from], &b = nodes[(size_t) to];
    const double length = std::hypot (b.radius - a.radius, b.height - a.height);
    const double sine = (b.radius - a.radius) / length, rise = (b.height - a.height) / length;

    // Along the sheet, around it, away from it, and the slope of that: seen from the nodes' directions.
    Eigen::Matrix4d turned = Eigen::Matrix4d::Zero();
    turned (0, outwards) = sine;
    turned (0, forwards) = rise;
    turned (1, around) = 1;
    turned (2, outwards) = -rise;
    turned (2, forwards) = sine;
    // Rings that meet share the tilt of their node, so a kink between them keeps its angle while
    // it moves.
    turned (3, tilting) = 1;
    Matrix8 turn = Matrix8::Zero();
    turn.topLeftCorner<4, 4>() = turn.bottomRightCorner<4, 4>() = turned;
    // It is 0 for a flat ring and -1 for a tube that runs forwards, whose normal points inwards.
    const double cosine = -rise; // of the way out in that of the normal

    Element element{ sheet, Matrix8::Zero(), Matrix8::Zero(), std::vector<Matrix8> (orders, Matrix8::Zero()) };
    Ring ring{ from, to, (a.radius + b.radius) / 2, (a.height + b.height) / 2, {} };
    ring.volume.setZero();

    // Stretching grows with the thickness, bending with its cube: the default sheet has 2.5e9 *
    // 0.0004 / 0.8911 = 1.12e6 N/m, and that times 0.0004 * 0.0004 / 12 is 0.015 Nm.
    const double membrane = sheet.young * sheet.thickness / (1 - poisson * poisson),
                 bending = membrane * sheet.thickness * sheet.thickness / 12;
    Eigen::Matrix<double, 6, 6> elasticity = Eigen::Matrix<double, 6, 6>::Zero();
    Eigen::Matrix3d plane;
    plane << 1, poisson, 0, poisson, 1, 0, 0, 0, (1 - poisson) / 2;
    elasticity.topLeftCorner<3, 3>() = membrane * plane;
    elasticity.bottomRightCorner<3, 3>() = bending * plane;

    for (const auto& [x, weight] : points)
    {
        // The points lie inside the ring, so r stays above 0 even when one end touches the axis.
        // Four of them are exact up to the seventh power of x, just enough for the mass, where w
        // squared meets r.
        const double r = a.radius + x * (b.radius - a.radius), area = weight * length * r;

        // The sheet's shape between its ends, with slopes and curvatures.
        using Row = Eigen::Matrix<double, 1, 8>;
        // u and v run straight from end to end. w is a cubic that fits movement and slope at both
        // ends: at x = 0 only w (2) and dw (3) are 1, the others 0.
        Row u = Row::Zero(), du = u, v = u, dv = u, w = u, dw = u, ddw = u;
        u (0) = v (1) = 1 - x;
        u (4) = v (5) = x;
        du (0) = dv (1) = -1 / length;
        du (4) = dv (5) = 1 / length;
        w (2) = 1 - 3 * x * x + 2 * x * x * x;
        w (3) = length * (x - 2 * x * x + x * x * x);
        w (6) = 3 * x * x - 2 * x * x * x;
        w (7) = length * (x * x * x - x * x);
        dw (2) = (6 * x * x - 6 * x) / length;
        dw (3) = 1 - 4 * x + 3 * x * x;
        dw (6) = -dw (2);
        dw (7) = 3 * x * x - 2 * x;
        ddw (2) = (12 * x - 6) / (length * length);
        ddw (3) = (6 * x - 4) / length;
        ddw (6) = -ddw (2);
        ddw (7) = (6 * x - 2) / length;

        element.mass +=
            area * sheet.density * sheet.thickness * (u.transpose() * u + v.transpose() * v + w.transpose() * w);
        element.air += area * w.transpose() * w;
        ring.volume += area * w.transpose();

        for (int n = 0; n < orders; ++n)
        {
            Eigen::Matrix<double, 6, 8> strain;
            // Three stretches, then three curvatures, in the order of the elasticity. With n = 0,
            // v stands apart from u and w, so pushes that have no part around the axis don't twist
            // the shell.
            strain << du, (n * v + sine * u + cosine * w) / r, dv - (sine * v + n * u) / r, -ddw,
                (n * n * w + n * cosine * v) / (r * r) - sine / r * dw,
                2 * n * (dw - sine / r * w) / r + cosine * (dv - 2 * sine / r * v) / r;
            element.stiffness[(size_t) n] += area * strain.transpose() * elasticity * strain;
        }
    }

    for (auto* matrix : { &element.mass, &element.air })
        *matrix = turn.transpose() * *matrix * turn;
    for (auto& matrix : element.stiffness)
        matrix = turn.transpose() * matrix * turn;
    ring.volume = turn.transpose() * ring.volume;
    elements.push_back (std::move (element));
    rings.push_back (ring);
}

ConeShell::Movement ConeShell::move (int order, const Surroundings& surroundings, const Movement& forces) const
{
    using Matrix4 = Eigen::Matrix<Complex, 4, 4>;
    const double omega = 2 * M_PI * surroundings.frequency;
    const Complex i (0, 1);
    const auto last = nodes.size() - 1; // the frame

    std::vector<Matrix4> own (nodes.size(), Matrix4::Zero()), coupling (nodes.size());
    std::vector<size_t> next (nodes.size(), last);
    own[(size_t) surroundings.neck].diagonal() += surroundings.held;
    for (size_t e = 0; e < rings.size(); ++e)
    {
        const auto& element = elements[e];
        // The loss grows with the frequency: at 5000 Hz, 0.05 counts as 0.1.
        const Eigen::Matrix<Complex, 8, 8> whole =
            (1.0 + i * element.sheet.loss * (1 + surroundings.frequency / 5000)) *
                element.stiffness[(size_t) order].cast<Complex>() -
            Complex (omega * omega) * element.mass.cast<Complex>() +
            i * omega * surroundings.air * element.air.cast<Complex>();
        const auto from = (size_t) rings[e].from, to = (size_t) rings[e].to;
        own[from] += whole.topLeftCorner<4, 4>();
        own[to] += whole.bottomRightCorner<4, 4>();
        // There is one slot for each node, so a second ring beginning here would overwrite the
        // first.
        coupling[from] = whole.topRightCorner<4, 4>();
        next[from] = to;
    }

    // Each node hands on what it feels, until only those are left that hang on the frame; then all follow.
    Movement rest = forces;
    std::vector<Matrix4> yielding (nodes.size());
    // A ring leads to a higher number, so everything that hangs on n has been folded into it
    // before its turn comes.
    for (size_t n = 0; n < last; ++n)
    {
        yielding[n] = own[n].inverse();
        // The matrix is complex but symmetric: the plain transpose, without conjugation, is its
        // lower left block.
        const Matrix4 passed = coupling[n].transpose() * yielding[n];
        own[next[n]] -= passed * coupling[n];
        rest.row ((int) next[n]) -= (passed * rest.row ((int) n).transpose()).transpose();
    }
    rest.row ((int) last).setZero();
    // next[n] is larger than n, so its movement is already final.
    for (size_t n = last; n-- > 0;)
        rest.row ((int) n) =
            (yielding[n] * (rest.row ((int) n).transpose() - coupling[n] * rest.row ((int) next[n]).transpose()))
                .transpose();
    return rest;
}

// The volume that an end's movement pushes is also the force that 1 Pa puts on that end, so one
// vector serves both.
ConeShell::Movement ConeShell::pressForwards() const
{
    Movement forces = Movement::Zero (getNodeCount(), 4);
    for (const auto& ring : rings)
    {
        forces.row (ring.from) += ring.volume.head<4>().transpose().cast<Complex>();
        forces.row (ring.to) += ring.volume.tail<4>().transpose().cast<Complex>();
    }
    return forces;
}

ConeShell::Movement ConeShell::findUnevenness (const Movement& movement, double frequency) const
{
    Movement forces = Movement::Zero (getNodeCount(), 4);
    const double omega = 2 * M_PI * frequency;
    for (size_t e = 0; e < rings.size(); ++e)
    {
        Eigen::Matrix<Complex, 8, 1> ends;
        ends << movement.row (rings[e].from).transpose(), movement.row (rings[e].to).transpose();
        // The inertia of the full mass of the paper; Loudspeaker::findMotion() scales it to the
        // uneven share.
        ends = omega * omega * elements[e].mass.cast<Complex>() * ends;
        forces.row (rings[e].from) += ends.head<4>().transpose();
        forces.row (rings[e].to) += ends.tail<4>().transpose();
    }
    return forces;
}
