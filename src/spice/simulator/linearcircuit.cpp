#include "spice/simulator/linearcircuit.h"

#include <Eigen/Eigenvalues>
#include <Eigen/LU>

#include <cmath>

namespace
{
void add (Eigen::MatrixXd& matrix, int row, int column, double value)
{
    if (row >= 0 && column >= 0)
        matrix (row, column) += value;
}

/** A system of equations whose rows and columns are brought to one size before it is solved. Between a gigohm and an
    op-amp lie 14 decades, and a volume pot at 0 takes away some more: as it stands it would pass for singular. */
class EvenSystem
{
public:
    explicit EvenSystem (Eigen::MatrixXd matrix)
        : rows (Eigen::VectorXd::Ones (matrix.rows())), columns (Eigen::VectorXd::Ones (matrix.cols()))
    {
        const auto scaleFor = [] (double largest) { return largest > 0 ? 1 / std::sqrt (largest) : 1.0; };
        for (int pass = 0; pass < 8; ++pass)
        {
            const Eigen::VectorXd r = matrix.cwiseAbs().rowwise().maxCoeff().unaryExpr (scaleFor);
            const Eigen::VectorXd c = matrix.cwiseAbs().colwise().maxCoeff().transpose().unaryExpr (scaleFor);
            matrix = r.asDiagonal() * matrix * c.asDiagonal();
            rows.array() *= r.array();
            columns.array() *= c.array();
        }
        solver.compute (matrix);
    }

    bool isSolvable() const { return solver.isInvertible(); }
    Eigen::MatrixXd solve (const Eigen::MatrixXd& right) const
    {
        return columns.asDiagonal() * solver.solve (rows.asDiagonal() * right);
    }

private:
    Eigen::VectorXd rows, columns;
    Eigen::FullPivLU<Eigen::MatrixXd> solver;
};

double parameterOf (SimulatorRun& run, const juce::String& device, const char* parameter)
{
    const auto values = run.getReal ("@" + device + "[" + parameter + "]");
    return values.empty() || !std::isfinite (values.back()) ? 0.0 : values.back();
}
} // namespace

LinearCircuit::LinearCircuit (SimulatorRun& run)
{
    unknowns["0"] = unknowns["gnd"] = -1;
    for (const auto& element : run.getDeck().getElements())
        addElement (run, element);
}

int LinearCircuit::unknownOf (const juce::String& node)
{
    const auto found = unknowns.find (node);
    return found != unknowns.end() ? found->second : unknowns[node] = addUnknown();
}

int LinearCircuit::findUnknown (const juce::String& node) const
{
    const auto found = unknowns.find (node);
    return found != unknowns.end() ? found->second : -1;
}

void LinearCircuit::store (int a, int b, double farads)
{
    if (farads != 0 && a != b)
        capacitances.push_back ({ a, b, a, b, farads });
}

/** Holds both nodes at the same voltage. Returns the unknown for the current between them, which can add to that
    equation. */
int LinearCircuit::constrain (int a, int b)
{
    const int current = addUnknown();
    conductances.push_back ({ a, b, current, -1, 1 });
    conductances.push_back ({ current, -1, a, b, 1 });
    return current;
}

void LinearCircuit::addElement (SimulatorRun& run, const DeckElement& element)
{
    const auto& words = element.words;
    const auto node = [&] (int i) { return unknownOf (words[i]); };
    const auto value = [&] (int i) { return parseSpiceNumber (words[i]).value_or (0.0); };

    switch (element.type())
    {
        case 'r':
            resistors[element.name] = conductances.size();
            conduct (node (0), node (1), 1 / getResistance (element));
            break;
        case 'c':
            store (node (0), node (1), value (2));
            break;
        case 'l':
        {
            const int a = node (0), b = node (1), current = constrain (a, b);
            capacitances.push_back ({ current, -1, current, -1, -value (2) });
            break;
        }
        case 'v':
            if (words.contains ("ac"))
                node (0), node (1);
            else
                constrain (node (0), node (1));
            break;
        case 'g':
            control (node (0), node (1), node (2), node (3), value (4));
            break;
        case 'e':
        {
            const int a = node (0), b = node (1), plus = node (2), minus = node (3), current = constrain (a, b);
            conductances.push_back ({ current, -1, plus, minus, -value (4) });
            break;
        }
        case 'd':
            addDiode (run, element);
            break;
        case 'q':
            addBipolar (run, element);
            break;
        case 'j':
            addFieldEffect (run, element);
            break;
        default:
            break;
    }
}

namespace
{
/** The resistance between a device's terminal and its inside. */
double innerConductance (SimulatorRun& run, const juce::String& model, const char* parameter)
{
    const double ohms = parameterOf (run, model, parameter);
    return ohms > 0 ? 1 / ohms : 0.0;
}
} // namespace

int LinearCircuit::inside (int terminal, double siemens)
{
    if (siemens <= 0)
        return terminal;

    const int inner = addUnknown();
    conduct (terminal, inner, siemens);
    return inner;
}

void LinearCircuit::addDiode (SimulatorRun& run, const DeckElement& element)
{
    const int anode = unknownOf (element.words[0]), cathode = unknownOf (element.words[1]);
    const int inner = inside (anode, innerConductance (run, element.words[2], "rs"));

    conduct (inner, cathode, parameterOf (run, element.name, "gd"));
    store (inner, cathode, parameterOf (run, element.name, "cd"));
}

void LinearCircuit::addBipolar (SimulatorRun& run, const DeckElement& element)
{
    const auto model = element.words[element.words.size() - 1];
    const auto get = [&] (const char* parameter) { return parameterOf (run, element.name, parameter); };
    const int base = unknownOf (element.words[1]);
    const int c = inside (unknownOf (element.words[0]), innerConductance (run, model, "rc"));
    const int b = inside (base, parameterOf (run, model, "rb") > 0 ? get ("gx") : 0.0);
    const int e = inside (unknownOf (element.words[2]), innerConductance (run, model, "re"));

    conduct (b, e, get ("gpi"));
    conduct (b, c, get ("gmu"));
    conduct (c, e, get ("go"));
    control (c, e, b, e, get ("gm"));
    store (b, e, get ("cpi"));
    store (b, c, get ("cmu"));
    store (base, c, get ("cbx"));
    if (element.words.size() > 4)
        store (c, unknownOf (element.words[3]), get ("csub"));
}

void LinearCircuit::addFieldEffect (SimulatorRun& run, const DeckElement& element)
{
    const auto& model = element.words[3];
    const auto get = [&] (const char* parameter) { return parameterOf (run, element.name, parameter); };
    int drain = unknownOf (element.words[0]), source = unknownOf (element.words[2]);
    const int gate = unknownOf (element.words[1]);
    drain = inside (drain, innerConductance (run, model, "rd"));
    source = inside (source, innerConductance (run, model, "rs"));

    conduct (drain, source, get ("gds"));
    conduct (gate, source, get ("ggs"));
    conduct (gate, drain, get ("ggd"));
    control (drain, source, gate, source, get ("gm"));
    store (gate, source, get ("qgs")); // after an AC analysis these two hold capacitances
    store (gate, drain, get ("qgd"));
}

void LinearCircuit::setResistor (const juce::String& name, double ohms)
{
    if (const auto found = resistors.find (name.toLowerCase()); found != resistors.end())
        conductances[found->second].value = 1 / ohms;
}

ComplexList LinearCircuit::findRoots (const NodePair& driven, const NodePair& silent) const
{
    // The system with one more unknown, the driving current, and one more equation: no voltage across the silent pair.
    const int n = size + 1, current = size, condition = size;
    Eigen::MatrixXd g = Eigen::MatrixXd::Zero (n, n);
    const auto stamp = [] (Eigen::MatrixXd& matrix, const Stamp& s)
    {
        add (matrix, s.to, s.from, s.value);
        add (matrix, s.to, s.fromReturn, -s.value);
        add (matrix, s.toReturn, s.from, -s.value);
        add (matrix, s.toReturn, s.fromReturn, s.value);
    };
    for (const auto& s : conductances)
        stamp (g, s);
    add (g, findUnknown (driven.first), current, 1);
    add (g, findUnknown (driven.second), current, -1);
    add (g, condition, findUnknown (silent.first), 1);
    add (g, condition, findUnknown (silent.second), -1);

    Eigen::MatrixXd c = Eigen::MatrixXd::Zero (n, n);
    for (const auto& s : capacitances)
        stamp (c, s);

    // A root s satisfies (G + s C) v = 0. Around a shift z that is no root itself: with M = (G + z C)^-1 C the
    // eigenvalues of M are 1 / (z - s). Only the few nodes with capacitors matter: C = P P' with one column for each.
    const auto m = (Eigen::Index) capacitances.size();
    Eigen::MatrixXd p = Eigen::MatrixXd::Zero (n, m), q = Eigen::MatrixXd::Zero (n, m);
    for (Eigen::Index k = 0; k < m; ++k)
    {
        const auto& s = capacitances[(size_t) k];
        const double weight = std::sqrt (std::abs (s.value));
        add (p, s.to, (int) k, s.value < 0 ? -weight : weight);
        add (p, s.toReturn, (int) k, s.value < 0 ? weight : -weight);
        add (q, s.from, (int) k, weight);
        add (q, s.fromReturn, (int) k, -weight);
    }

    constexpr double shift = 613.0; // rad/s: in the middle of what is heard, and no round number
    const EvenSystem system (g + shift * c);
    if (m == 0 || !system.isSolvable())
        return {};

    const Eigen::MatrixXd reduced = q.transpose() * system.solve (p);
    const Eigen::EigenSolver<Eigen::MatrixXd> eigen (reduced, false);
    if (eigen.info() != Eigen::Success)
        return {};

    ComplexList roots;
    constexpr double fastest = 1e12; // rad/s; what lies beyond is rounding error of roots at infinity
    for (Eigen::Index k = 0; k < m; ++k)
    {
        const std::complex<double> value = eigen.eigenvalues()[k];
        if (std::abs (value) * fastest < 1)
            continue;
        // Coinciding real roots, such as those of several coupling capacitors at 0, come out as a narrow pair.
        auto root = shift - 1.0 / value;
        if (std::abs (root.imag()) < 1e-4 * std::abs (root) || std::abs (root) < 1)
            root = root.real();
        if (root.imag() >= 0) // of a conjugate pair the upper one
            roots.push_back (root);
    }
    return roots;
}
