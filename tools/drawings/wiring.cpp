/*
 * Leads the wires of a circuit drawing over a grid of nodes. drawWires has a Wirer mark parts,
 * pins and port names in its grids and then connect net after net, and what is laid leaves less
 * room for the nets that follow. Each wire comes from a search by cost that starts at what the net
 * has so far and ends at its nearest open pin. Nets that failed go first in the next attempt, and
 * the cheapest attempt wins. removeGaps works on a finished wiring and moves it together with its
 * sheet, so that both still fit.
 */
#include "drawings/wiring.h"

#include <bit>
#include <numeric>

namespace
{
// One unit for all, so that ways can be weighed: six steps from a pin with one corner and one
// crossing cost 6 * 2 + 5 + 8 = 25 and win over thirteen plain steps at 26.
constexpr int stepCost = 2, cornerCost = 5, crossingCost = 8, branchCost = 3, nameCost = 60, missingCost = 2000;
// Wires may also run above and below the sheet; the outermost of the three rows is wall, so two
// are left.
constexpr int none = -1, margin = 3;
// The place in this list is the number of a way. opposite, isAcross and Wirer::offsets rely on the
// order.
constexpr std::array<Node, 4> ways{ { { 1, 0 }, { 0, 1 }, { -1, 0 }, { 0, -1 } } };

constexpr int opposite (int way) { return (way + 2) % 4; }
constexpr bool isAcross (int way) { return way % 2 == 0; }

struct Step
{
    int cost, index, way;
};

/** Hands out first what promises the shortest way. */
class Steps
{
public:
    void clear()
    {
        for (; next < used; ++next)
            waiting[next].clear();
        next = used = 0;
    }
    // The promise is the place in the array, so it must not be negative.
    void push (Step step, int promise)
    {
        const auto place = (size_t) promise;
        if (place >= waiting.size())
            waiting.resize (place + 256);
        waiting[place].push_back (step);
        next = used == 0 ? place : std::min (next, place);
        used = std::max (used, place + 1);
    }
    bool findNext()
    {
        while (next < used && waiting[next].empty())
            ++next;
        return next < used;
    }
    // Call it only after findNext has returned true, which leaves next at a list that holds
    // something. Of equal promises the latest comes first.
    Step take()
    {
        const auto step = waiting[next].back();
        waiting[next].pop_back();
        return step;
    }

private:
    std::vector<std::vector<Step>> waiting;
    size_t next = 0, used = 0; // all between them may hold something
};

/** How a place was reached, on one of four ways. */
struct Trace
{
    int search = 0; // it counts only in the search that left it
    // The node and way before this one; fromWay is none on the first step away from the tree.
    int cost = 0, from = none, fromWay = none;
};

/** What each search needs, kept from one to the next. */
struct SearchMemory
{
    // Four for each node, at index * 4 + way, since the way of arrival decides which next step is
    // a corner.
    std::vector<Trace> traces;
    Steps steps;
    // Only ever counted up, so old traces lapse without being cleared; a new one holds 0, which no
    // search uses.
    int search = 0;
    std::vector<Node> nodes; // of the sheet's size that was asked for last
    int columns = 0;

    void setSize (int newColumns, int rows)
    {
        const auto size = (size_t) (newColumns * rows);
        if (columns == newColumns && nodes.size() == size)
            return;
        columns = newColumns;
        nodes.resize (size);
        for (size_t i = 0; i < size; ++i)
            nodes[i] = { (int) i % columns, (int) i / columns - margin };
        traces.resize (std::max (traces.size(), size * 4));
    }
};

/** Finds the shortest ways between the pins, net by net, round the parts and the wires that are there. */
class Wirer
{
public:
    explicit Wirer (const Sheet& s)
        : sheet (s), columns (s.width + 1), rows (s.height + 2 * margin + 1), offsets{ 1, columns, -1, -columns }
    {
        // nodeAt reads this shared table, so no two Wirers of different size may be at work on one
        // thread.
        memory.setSize (columns, rows);
        const auto size = (size_t) (columns * rows);
        wall.resize (size);
        name.resize (size);
        pinWay.assign (size, none);
        for (auto* grid : { &across, &down })
            grid->assign (size, none);
        fixed.assign (size, none);
        open.resize (size);
        // The right neighbour of the last column would be the first node of the next row, so the
        // sides need walls as much as top and bottom.
        for (int y = 0; y < rows; ++y) // so that no wire has to ask whether it leaves the sheet
            for (int x = 0; x < columns; x += y == 0 || y == rows - 1 ? 1 : columns - 1)
                wall[(size_t) (y * columns + x)] = true;
        for (const auto& item : sheet.items)
            addItem (item);
    }

    // One Wirer draws once, as cost and grids carry on from where they are. Above the limit only
    // the cost comes back, with no wires, dots or faults.
    Wiring draw (const std::vector<int>& order, double limit, std::vector<int>& missing)
    {
        Wiring result;
        for (const int net : order)
        {
            if (!connect (net))
                missing.push_back (net);
            result.cost = cost;
            if (cost > limit)
                return result;
        }
        result.faults = faults;
        collect (result);
        return result;
    }

    std::vector<std::vector<int>> getPinsByNet() const { return pins; }

private:
    // With 11 columns the node (4, -3) has index 4 and (4, 0) has 3 * 11 + 4 = 37.
    int indexOf (Node node) const { return (node.y + margin) * columns + node.x; }
    Node nodeAt (int index) const { return memory.nodes[(size_t) index]; }
    int neighbour (int index, int way) const { return index + offsets[(size_t) way]; }

    // Both borders count: width 2 and height 0 block three nodes in a row. The area must lie
    // within the grid.
    void block (juce::Rectangle<int> area)
    {
        for (int y = area.getY(); y <= area.getBottom(); ++y)
            for (int x = area.getX(); x <= area.getRight(); ++x)
                wall[(size_t) indexOf ({ x, y })] = true;
    }

    void addItem (const Item& item)
    {
        pins.resize (sheet.isSupply.size());
        const auto& pose = item.getPose();
        if (item.part >= 0)
        {
            const auto size = pose.size;
            block ({ item.place.x, item.place.y, size.x, size.y });
        }
        for (const auto& ground : pose.grounds)
            block ({ item.place.x + ground.x - 1, item.place.y + ground.y, 2, 1 });
        for (size_t i = 0; i < item.nets.size(); ++i)
        {
            const auto pin = item.getPin (i);
            const auto index = indexOf (pin.place);
            const auto way = item.port >= 0 ? Node{ item.place.x == 0 ? 1 : -1, 0 } : pin.way;
            // Ground pins are no goals: they go into neither pins nor pinWay. A pin at x 10 with
            // way -1 blocks 8, 9 and 10.
            if (item.nets[i] == CircuitPlan::groundNet)
            {
                if (way.x != 0) // the short wire to the ground symbol
                    block ({ std::min (pin.place.x, pin.place.x + 2 * way.x), pin.place.y, 2, 0 });
                continue;
            }
            pinWay[(size_t) index] = (int) (std::find (ways.begin(), ways.end(), way) - ways.begin());
            fixed[(size_t) index] = item.nets[i];
            pins[(size_t) item.nets[i]].push_back (index);
            for (int x = 0; x <= Sheet::edge && item.port >= 0; ++x)
                name[(size_t) indexOf ({ item.place.x + x * way.x, item.place.y - 1 })] = true;
        }
    }

    bool isPin (int index) const { return pinWay[(size_t) index] != none; }

    /** Whether a net may come to a node on a way, and what is crossed there. */
    bool mayEnter (int net, int index, int way, bool& crosses) const
    {
        const auto i = (size_t) index;
        crosses = false;
        // Asked before the walls, since a pin at the edge stands on one. A pin with way 0 can only
        // be entered with way 2.
        if (isPin (index))
            return fixed[i] == net && pinWay[i] == opposite (way);
        if (wall[i] || (fixed[i] != none && fixed[i] != net))
            return false;
        if ((isAcross (way) ? across : down)[i] != none)
            return false;
        // A foreign wire may be crossed, the own net not: that would close a loop, and the search
        // starts from the tree anyway.
        const int other = (isAcross (way) ? down : across)[i];
        crosses = other != none;
        return other != net;
    }

    // Grows a tree from the first pin, each time by the pin that is cheapest to reach. When a
    // search finds nothing the rest is given up, but what is laid stays: with five pins and one
    // joined to the first, three are missing and cost 6000.
    bool connect (int net)
    {
        auto waiting = pins[(size_t) net];
        if (waiting.size() == 1)
            drawStump (net, waiting.front());
        if (waiting.size() < 2)
            return true;
        std::vector<int> tree{ waiting.front() };
        waiting.erase (waiting.begin());
        while (!waiting.empty())
        {
            const int reached = extend (net, tree, waiting);
            if (reached == none)
            {
                faults += (int) waiting.size();
                cost += missingCost * (int) waiting.size();
                return false;
            }
            waiting.erase (std::find (waiting.begin(), waiting.end(), reached));
        }
        return true;
    }

    /** Shows a port that leads to no part. */
    void drawStump (int net, int index)
    {
        const int x = nodeAt (index).x, way = pinWay[(size_t) index];
        bool crosses = false;
        for (int i = 0; i < 2 && (x == 0 || x == sheet.width); ++i, index = neighbour (index, way))
            if (mayEnter (net, neighbour (index, way), way, crosses) && !crosses)
                lay (net, index, neighbour (index, way), way);
    }

    /** Leads a wire from the tree to the nearest of the pins. */
    int extend (int net, std::vector<int>& tree, const std::vector<int>& goals)
    {
        auto& traces = memory.traces;
        auto& queue = memory.steps;
        // A supply net pays 1 instead of 2 for a step, so length weighs less against corners and
        // crossings.
        const int search = ++memory.search, step = sheet.isSupply[(size_t) net] ? stepCost / 2 : stepCost;
        queue.clear();
        // The least that can remain: straight to the nearest goal with no corner. It never exceeds
        // the real cost, so the first goal taken from the queue is the cheapest. For that it must
        // use the same step as go.
        const auto stillToGo = [&] (int index)
        {
            const auto node = nodeAt (index);
            int least = std::numeric_limits<int>::max();
            for (const int goal : goals)
            {
                const auto way = nodeAt (goal) - node;
                least = std::min (least, std::abs (way.x) + std::abs (way.y));
            }
            return least * step;
        };
        // Only a cheaper way replaces a trace. The dearer entry stays in the queue and is passed
        // over when its turn comes.
        const auto push = [&] (int costSoFar, int index, int way, int from, int fromWay)
        {
            auto& trace = traces[(size_t) (index * 4 + way)];
            if (trace.search == search && costSoFar >= trace.cost)
                return;
            trace = { search, costSoFar, from, fromWay };
            queue.push ({ costSoFar, index, way }, costSoFar + stillToGo (index));
        };

        const auto go = [&] (int index, int way, int costSoFar, int fromWay)
        {
            const int next = neighbour (index, way);
            bool crosses = false;
            if (mayEnter (net, next, way, crosses))
                push (costSoFar + step + (crosses ? crossingCost : 0) + (name[(size_t) next] ? nameCost : 0), next, way,
                      index, fromWay);
        };

        for (const int index : tree)
            for (int way = 0; way < 4; ++way)
                if (mayBranch (net, index, way))
                    go (index, way, isPin (index) ? 0 : branchCost, none);

        while (queue.findNext())
        {
            const auto [costSoFar, index, way] = queue.take();
            if (costSoFar > traces[(size_t) (index * 4 + way)].cost)
                continue;
            if (isPin (index))
            {
                if (std::find (goals.begin(), goals.end(), index) == goals.end())
                    continue;
                cost += costSoFar;
                int at = index, by = way;
                tree.push_back (at);
                // Lays the wire backwards, from the goal to the tree. The last node belongs to the
                // tree already, so it isn't added twice.
                while (by != none)
                {
                    const auto& trace = traces[(size_t) (at * 4 + by)];
                    lay (net, trace.from, at, by);
                    faults += name[(size_t) at];
                    at = trace.from;
                    by = trace.fromWay;
                    if (by != none)
                        tree.push_back (at);
                }
                return index;
            }
            // Where another wire is crossed the way must go straight on, or a corner would lie on
            // the crossing.
            const bool isCrossing = (isAcross (way) ? down : across)[(size_t) index] != none;
            for (int turn = 0; turn < 4; ++turn)
                if (turn == way || (turn != opposite (way) && !isCrossing))
                    go (index, turn, costSoFar + (turn == way ? 0 : cornerCost), way);
        }
        return none;
    }

    /** A pin has its one way. A wire branches where nobody crosses it, and never into four. */
    bool mayBranch (int net, int index, int way) const
    {
        const auto i = (size_t) index;
        if (isPin (index))
            return pinWay[i] == way && open[i] == 0;
        const auto isOwn = [&] (int other) { return other == none || other == net; };
        return isOwn (across[i]) && isOwn (down[i]) && (open[i] & (1 << way)) == 0 &&
               std::popcount ((unsigned) open[i]) < 3;
    }

    // A step has to be marked at both ends: from 4 to 5 on way 0 sets bit 0 at 4 and bit 2 at 5.
    void lay (int net, int from, int to, int way)
    {
        for (const int index : { from, to })
            (isAcross (way) ? across : down)[(size_t) index] = net;
        open[(size_t) from] |= 1 << way;
        open[(size_t) to] |= 1 << opposite (way);
        for (const int index : { from, to })
        {
            const auto i = (size_t) index;
            // Nobody crosses a corner or a branch.
            const bool isStraight = across[i] == none || down[i] == none || across[i] != down[i];
            if (!isStraight && fixed[i] == none)
                fixed[i] = net;
        }
    }

    void collect (Wiring& result) const
    {
        for (int index = 0; index < (int) wall.size(); ++index)
        {
            const auto i = (size_t) index;
            if (across[i] != none && across[i] == down[i] && std::popcount ((unsigned) open[i]) > 2)
                result.dots.push_back (nodeAt (index));
            for (const int way : { 0, 1 })
            {
                if ((open[i] & (1 << way)) == 0 || (open[i] & (1 << opposite (way))) != 0)
                    continue; // a wire is written down from where it begins
                // Open steps from 3 to 4, 5 and 6 come out as one wire from 3 to 6. As only ways 0
                // and 1 are followed, none is written twice.
                int end = index;
                while ((open[(size_t) end] & (1 << way)) != 0)
                    end = neighbour (end, way);
                result.wires.push_back ({ nodeAt (index), nodeAt (end) });
            }
        }
    }

    const Sheet& sheet;
    const int columns, rows;
    const std::array<int, 4> offsets; // of the neighbours on each way
    std::vector<char> wall;           // a part is there, or the edge
    std::vector<char> name;           // of a port: no wire should cross it
    std::vector<int> pinWay;          // the way on which a wire leaves a pin
    std::vector<int> across, down;    // the net that passes
    std::vector<int> fixed;           // the net that has a pin, corner or branch here
    std::vector<int> open;            // a bit for each way that a wire goes on
    std::vector<std::vector<int>> pins;
    int cost = 0, faults = 0;

    static inline thread_local SearchMemory memory;
};
} // namespace

Wiring drawWires (const Sheet& sheet, double limit)
{
    // This Wirer only collects the pins. Each attempt needs a new one, because draw fills the
    // grids.
    const auto pins = Wirer (sheet).getPinsByNet();
    std::vector<int> order (pins.size());
    std::iota (order.begin(), order.end(), 0);
    std::stable_sort (order.begin(), order.end(),
                      [&] (int a, int b) { return pins[(size_t) a].size() < pins[(size_t) b].size(); });

    Wiring best;
    for (int attempt = 0; attempt < 4; ++attempt)
    {
        std::vector<int> missing;
        auto wiring = Wirer (sheet).draw (order, limit, missing);
        // An attempt that was given up costs more than the limit, so it can't replace one that
        // kept to it.
        if (attempt == 0 || wiring.cost < best.cost)
            best = std::move (wiring);
        // Only the first attempt can end here by the limit, since best never gets dearer; it then
        // has a cost but no wires.
        if (missing.empty() || best.cost > limit)
            break;
        // What found no way goes first.
        std::stable_partition (order.begin(), order.end(),
                               [&] (int net)
                               { return std::find (missing.begin(), missing.end(), net) != missing.end(); });
    }
    return best;
}

namespace
{
/** Where each column or row goes when of several empty ones side by side only one stays. */
class Folding
{
public:
    // Both first and last are included. Mark with use, then fold once, and only then ask for
    // places.
    Folding (int first, int last) : start (first), isBusy ((size_t) (last - first + 1)) {}

    void use (int from, int to)
    {
        for (int i = std::min (from, to); i <= std::max (from, to); ++i)
            isBusy[(size_t) (i - start)] = true;
    }
    // An empty one moves the place on only if a busy one or the end follows: with 0 and 4 busy, 0
    // to 4 go to 0, 1, 1, 1, 2.
    void fold()
    {
        int place = start;
        for (size_t i = 0; i < isBusy.size(); ++i)
        {
            places.push_back (place);
            place += isBusy[i] || i + 1 == isBusy.size() || isBusy[i + 1] ? 1 : 0;
        }
    }
    int operator[] (int i) const { return places[(size_t) (i - start)]; }

private:
    int start;
    std::vector<char> isBusy;
    std::vector<int> places;
};
} // namespace

void removeGaps (Sheet& sheet, Wiring& wiring)
{
    Folding columns (0, sheet.width), rows (-margin, sheet.height + margin);
    columns.use (0, Sheet::edge);
    columns.use (sheet.width - Sheet::edge, sheet.width);
    for (const auto& item : sheet.items)
    {
        const auto body = item.getBody();
        columns.use (body.getX(), body.getRight());
        rows.use (body.getY(), body.getBottom());
    }
    for (const auto& [from, to] : wiring.wires)
        if (from.x == to.x)
            columns.use (from.x, from.x);
        else
            rows.use (from.y, from.y);
    columns.fold();
    rows.fold();

    // The tables are asked for old places, so each node may be moved only once.
    const auto move = [&] (Node& node) { node = { columns[node.x], rows[node.y] }; };
    for (auto& item : sheet.items)
        move (item.place);
    for (auto& [from, to] : wiring.wires)
    {
        move (from);
        move (to);
    }
    for (auto& dot : wiring.dots)
        move (dot);
    // The old width is the last column and moves like any other; the height stays as it is.
    sheet.width = columns[sheet.width];
}
