/*
 * Turns the small-signal netlist of a stage into its transfer function, with the pot positions
 * left as variables. getElements reads the netlist for one set of positions, evaluate makes a
 * matrix of the elements and takes two determinants of it, and their quotient is the response at
 * OutA. respond does this once, for one frequency; solve does it for a grid of positions and
 * points of s and gets the coefficients of both polynomials back from the samples. Values,
 * switches, shorts and removed elements are read at the time of the call, so they have to be set
 * before it.
 */
#include "ampmodels/stacksolver.h"

#include "common/foreignexpression.h"
#include "spice/simulator/simulatordeck.h"

#include <Eigen/Dense>

namespace
{
// Sampling s at this size rather than at 1 keeps the coefficients of low and high powers of like
// magnitude; solve divides the factor out again at the end.
constexpr double scaleOfS = 2e4; // rad/s, about the middle of what a tone stack does
// Twelve points tell the powers 0 to 11 apart. A term in s^12 would land on power 0.
constexpr int sPoints = 12;      // more than any network has capacitors

/** The names of a netlist line's braces. */
struct ValueScope : juce::Expression::Scope
{
    // Holds a reference, so the map has to live as long as the scope does.
    explicit ValueScope (const StackSolver::Values& v) : values (v) {}

    juce::Expression getSymbolValue (const juce::String& symbol) const override
    {
        // The keys were stored in lower case, so the case of a name in the netlist doesn't matter.
        const auto found = values.find (symbol.toLowerCase());
        return found == values.end() ? Scope::getSymbolValue (symbol) : juce::Expression (found->second);
    }

    double evaluateFunction (const juce::String& name, const double* arguments, int count) const override
    {
        // JUCE's own scope has no exp; the functions it does have are left to it.
        return count == 1 && name == "exp" ? std::exp (arguments[0]) : Scope::evaluateFunction (name, arguments, count);
    }

    const StackSolver::Values& values;
};

double evaluateText (const juce::String& text, const StackSolver::Values& values)
{
    // Text without a brace is a plain SPICE number and counts as 0 when it can't be read.
    // Otherwise the first and last characters, the braces, are cut off before parsing.
    if (!text.startsWithChar ('{'))
        return parseSpiceNumber (text).value_or (0);
    juce::String error;
    const auto expression = parseForeignExpression (text.substring (1, text.length() - 1), error);
    return expression.evaluate (ValueScope (values), error);
}
} // namespace

// The definition is kept by reference and has to outlive the solver. Its values and switch
// positions are copied, so that setValue and setSwitch change this solver alone.
StackSolver::StackSolver (const StageDefinition& d, const std::array<juce::String, 4>& potNames)
    : definition (d), pots (potNames)
{
    for (const auto& entry : definition.values)
        values[entry.name.toLowerCase()] = entry.value;
    for (const auto& entry : definition.switches)
        switches[entry.name.toLowerCase()] = entry.defaultPosition;
}

bool StackSolver::isRemoved (const juce::String& element) const
{
    // A listed subcircuit takes along whatever is inside it: X1 matches an element ending in
    // ".X1", and U1 one ending in ".XU1". Other names have to match as a whole.
    const auto matches = [&] (const juce::String& listed)
    {
        if (listed.startsWithIgnoreCase ("X"))
            return element.endsWithIgnoreCase ("." + listed);
        if (listed.startsWithIgnoreCase ("U"))
            return element.endsWithIgnoreCase (".X" + listed);
        return element.equalsIgnoreCase (listed);
    };
    if (std::any_of (removed.begin(), removed.end(), matches))
        return true;
    // The constructor entered each of these switches, so at() finds them. A position outside 0 to
    // 3 removes nothing.
    for (const auto& entry : definition.switches)
        if (const int position = switches.at (entry.name.toLowerCase()); position >= 0 && position < 4)
            if (const auto& list = entry.removedAt[(size_t) position]; std::any_of (list.begin(), list.end(), matches))
                return true;
    return false;
}

std::vector<StackSolver::Element> StackSolver::getElements (const std::array<double, 4>& shares) const
{
    // A copy, because the shares hold for this call only and mustn't pile up in the members.
    auto scope = values;
    // A name found among the values is a plain resistor and is scaled: 100000 with a share of 0.5
    // becomes 50000. A real pot gets its share under a name that the expressions in the netlist
    // can use.
    for (size_t i = 0; i < pots.size(); ++i)
        if (const auto value = scope.find (pots[i].toLowerCase()); value != scope.end()) // a resistor that isn't a pot
            value->second *= shares[i];
        else if (pots[i].isNotEmpty())
            scope["position_rpot_" + pots[i].toLowerCase()] = shares[i];

    std::vector<Element> elements;
    for (const auto& line : juce::StringArray::fromLines (definition.acNetlist))
    {
        auto words = juce::StringArray::fromTokens (line, " ", "");
        words.removeEmptyStrings();
        if (words.isEmpty() || isRemoved (words[0]))
            continue;
        const auto name = words[0].toLowerCase();
        switch (name[0])
        {
            case 'r':
            case 'c':
                // A wire is a resistor of 0 ohms. That works because resistors get an equation of
                // their own in evaluate, where nothing is divided by the resistance.
                if (shorts.contains (name))
                    elements.push_back ({ "r", { words[1], words[2] }, 0 });
                else
                    elements.push_back ({ name, { words[1], words[2] }, evaluateText (words[3], scope) });
                break;
            case 'v':
                // Only the source marked AC drives the network, with 1 V, so the voltage at OutA
                // is the gain itself. Other sources hold their nodes at 0 V for the signal.
                elements.push_back ({ name, { words[1], words[2] }, words.contains ("AC", true) ? 1.0 : 0.0 });
                break;
            case 'x':
                elements.push_back ({ "g", { words[1], words[2], words[3] }, transconductance });
                break;
            default:
                break;
        }
    }
    return elements;
}

StackSolver::Determinants StackSolver::evaluate (const std::vector<Element>& elements, std::complex<double> s) const
{
    std::map<juce::String, int> nodes;
    // Ground gets -1, which add() leaves out; other nodes are numbered as they first turn up.
    const auto nodeOf = [&] (const juce::String& name)
    { return name == "0" ? -1 : nodes.emplace (name.toLowerCase(), (int) nodes.size()).first->second; };
    int branches = 0;
    // Nodes and branches are counted in a pass of their own, since the size of the matrix and the
    // first branch row depend on both.
    for (const auto& element : elements)
    {
        for (const auto& node : element.nodes)
            nodeOf (node);
        branches += element.name[0] == 'r' || element.name[0] == 'v';
    }

    const int size = (int) nodes.size() + branches;
    Eigen::MatrixXcd matrix = Eigen::MatrixXcd::Zero (size, size);
    Eigen::VectorXcd driven = Eigen::VectorXcd::Zero (size);
    const auto add = [&] (int row, int column, std::complex<double> value)
    {
        if (row >= 0 && column >= 0)
            matrix (row, column) += value;
    };

    // A row of a node sums currents times this value, so conductances are multiplied by it and
    // resistances divided.
    constexpr double ohms = 1e5; // currents are counted in volts across this, to keep the numbers alike
    int branch = (int) nodes.size();
    for (const auto& [name, pins, value] : elements)
    {
        const int a = nodeOf (pins[0]), b = nodeOf (pins[1]);
        if (name[0] == 'c')
        {
            const auto y = s * value * ohms;
            add (a, a, y), add (b, b, y), add (a, b, -y), add (b, a, -y);
        }
        else if (name[0] == 'g') // plate, grid, cathode
        {
            const int grid = b, cathode = nodeOf (pins[2]);
            // The plate draws value times (grid minus cathode) and the cathode gives the same
            // current back, hence the opposite signs. The grid draws nothing and gets no row
            // entries.
            add (a, grid, value * ohms), add (a, cathode, -value * ohms);
            add (cathode, grid, -value * ohms), add (cathode, cathode, value * ohms);
        }
        else
        {
            // The branch current is an unknown of its own: it leaves a, enters b, and its row says
            // a - b - R * i = 0, or a - b = value for a source. So R enters the determinant as a
            // factor and never as 1 / R.
            add (a, branch, 1), add (b, branch, -1), add (branch, a, 1), add (branch, b, -1);
            if (name[0] == 'r')
                matrix (branch, branch) = -value / ohms;
            else
                driven (branch) = value;
            ++branch;
        }
    }

    // Has to come before the next line, which overwrites a column of the same matrix.
    const auto denominator = matrix.fullPivLu().determinant();
    // Cramer's rule: with the column of OutA replaced by the sources, the determinant divided by
    // the first one is the voltage at OutA.
    matrix.col (nodeOf ("OutA")) = driven;
    return { matrix.fullPivLu().determinant(), denominator };
}

std::complex<double> StackSolver::respond (const std::array<double, 4>& shares, double hz) const
{
    const auto [n, d] = evaluate (getElements (shares), { 0, juce::MathConstants<double>::twoPi * hz });
    return n / d;
}

StackSolution StackSolver::solve() const
{
    // The coefficients of s from points on a circle, and those of each share from the positions 0, 1/2 and 1.
    constexpr std::array<std::array<double, 3>, 3> quadratic{ { { 1, 0, 0 }, { -3, 4, -1 }, { 2, -4, 2 } } };
    constexpr std::array<double, 3> positions{ 0, 0.5, 1 };
    using Coefficients = std::array<std::array<double, sPoints>, 2>;

    // Three positions for each of four pots make 81 cells. Those of absent pots stay zero and
    // don't disturb the maximum below.
    std::array<Coefficients, 81> grid{};
    const auto indexOf = [] (const std::array<int, 4>& i)
    { return size_t (((i[0] * 3 + i[1]) * 3 + i[2]) * 3 + i[3]); };
    const auto forEachCombination = [&] (auto&& action)
    {
        std::array<int, 4> i{};
        // An absent pot stays at index 0, so it adds no work and gets no exponent but 0.
        const auto last = [&] (size_t pot) { return pots[pot].isEmpty() ? 0 : 2; };
        for (i[0] = 0; i[0] <= last (0); ++i[0])
            for (i[1] = 0; i[1] <= last (1); ++i[1])
                for (i[2] = 0; i[2] <= last (2); ++i[2])
                    for (i[3] = 0; i[3] <= last (3); ++i[3])
                        action (i);
    };

    forEachCombination (
        [&] (const std::array<int, 4>& i)
        {
            std::array<double, 4> shares;
            for (size_t pot = 0; pot < 4; ++pot)
                shares[pot] = positions[(size_t) i[pot]];
            const auto elements = getElements (shares);
            auto& coefficients = grid[indexOf (i)];
            for (int point = 0; point < sPoints; ++point)
            {
                const double angle = juce::MathConstants<double>::twoPi * point / sPoints;
                const auto found = evaluate (elements, std::polar (scaleOfS, angle));
                for (size_t side = 0; side < 2; ++side)
                    for (int power = 0; power < sPoints; ++power)
                        coefficients[side][(size_t) power] +=
                            (found[side] * std::polar (1.0 / sPoints, -angle * power)).real();
            }
        });

    StackSolution solution;
    std::array<double, 2> largest{};
    for (const auto& coefficients : grid)
        for (size_t side = 0; side < 2; ++side)
            for (const double c : coefficients[side])
                largest[side] = std::max (largest[side], std::abs (c));
    // Numerator and denominator are divided by the same number, which leaves their quotient as it
    // was.
    const double common = largest[1];

    forEachCombination (
        [&] (const std::array<int, 4>& exponents)
        {
            Coefficients sum{};
            forEachCombination (
                [&] (const std::array<int, 4>& i)
                {
                    // The product of one row of quadratic per pot picks out the wanted exponents.
                    // For a share squared the samples are 0, 0.25 and 1: exponent 1 gives 4 * 0.25
                    // - 1 = 0, exponent 2 gives -4 * 0.25 + 2 = 1.
                    double weight = 1;
                    for (size_t pot = 0; pot < 4; ++pot)
                        if (pots[pot].isNotEmpty())
                            weight *= quadratic[(size_t) exponents[pot]][(size_t) i[pot]];
                    for (size_t side = 0; side < 2; ++side)
                        for (size_t power = 0; power < sPoints; ++power)
                            sum[side][power] += weight * grid[indexOf (i)][side][power];
                });
            for (size_t side = 0; side < 2; ++side)
                for (int power = 0; power < sPoints; ++power)
                    if (const double c = sum[side][(size_t) power]; std::abs (c) > 1e-9 * largest[side])
                    {
                        solution.order = std::max (solution.order, power);
                        solution.terms.push_back (
                            { side == 1, exponents, power, c / common / std::pow (scaleOfS, power) });
                    }
        });
    return solution;
}
