/*
 * Finds places and turns for the parts and ports of a plan by simulated annealing. placeParts
 * works out the poses of each item, scatters the items and lets a Placer cool them down with a
 * quick estimate of the wires. improve then refines one sheet with the wire measure that the
 * caller passes in, and judge makes sheets comparable by the same sum. All lengths are in cells,
 * and all chance comes from Dice, so a plan and a seed lead to the same moves.
 */
#include "drawings/placement.h"

#include <cmath>

namespace
{
// A high price rather than a ban: a pose that costs this much can still be chosen.
constexpr double forbidden = 60;

/** The same numbers on every machine. */
class Dice
{
public:
    // The large constant keeps the state from being 0, where the shifts below would stay forever.
    explicit Dice (juce::uint32 seed) : state (seed * 2654435761u + 88172645463325252ull) {}

    juce::uint32 next()
    {
        state ^= state << 13;
        state ^= state >> 7;
        state ^= state << 17;
        return (juce::uint32) (state >> 32);
    }
    // A limit of 0 or less counts as 1 and gives 0.
    int below (int limit) { return (int) (next() % (juce::uint32) std::max (1, limit)); }
    // Both ends can come up: -3 to 3 are seven numbers.
    int between (int least, int most) { return least + below (most - least + 1); }
    double unit() { return next() / 4294967296.0; }

private:
    juce::uint64 state;
};

bool isIn (const std::vector<int>& nets, int net) { return std::find (nets.begin(), nets.end(), net) != nets.end(); }

// Turns
std::vector<Turn> getTurns (const Symbol& symbol)
{
    using enum Turn;
    // Symbols are told apart by their address, so a plan has to point to the very objects in
    // symbols; a copy would miss these tests.
    if (&symbol == &symbols::potentiometer)
        return { R0, R90, R180, R270, M0, M90, M180, M270 };
    if (symbol.width == 2)
        return { R0, R90, R180, R270 };
    if (&symbol == &symbols::opamp)
        return { R0, M180 };
    if (&symbol == &symbols::transformer)
        return { R0, M180 };
    if (&symbol == &symbols::triode || &symbol == &symbols::tetrode || &symbol == &symbols::npn ||
        &symbol == &symbols::pnp || &symbol == &symbols::njfet)
        return { R0, M0 };
    return { R0 };
}

/** Draughtsmen have habits. */
double getTurnCost (const Symbol& symbol, Turn turn, const std::vector<Pin>& pins, const std::vector<int>& nets,
                    const CircuitPlan& plan)
{
    double cost = 0;
    const bool isPassive = symbol.width == 2 || &symbol == &symbols::potentiometer;
    // The pins and nets run in parallel and must be equally many. A resistor from a supply to
    // ground costs 0.5 upright with the supply on top, 32 lying, and 80.5 upside down.
    for (size_t i = 0; i < pins.size(); ++i)
    {
        const auto way = pins[i].way;
        if (nets[i] == CircuitPlan::groundNet)
            cost += way.y > 0 ? 0 : way.y < 0 ? forbidden : isPassive ? 20 : 1;
        else if (isPassive && isIn (plan.supplies, nets[i]))
            cost += way.y < 0 ? 0 : way.y > 0 ? 20 : 12;
    }
    // Small costs that decide when nets leave the choice open: a potentiometer stands with its
    // first pin up or down, other passive parts lie, and the rest avoid M0.
    if (&symbol == &symbols::potentiometer)
        cost += pins[0].way.x != 0 ? 3 : 0;
    else if (isPassive)
        cost += pins[0].way.y != 0 ? 0.5 : 0;
    else if (turn == Turn::M0)
        cost += 4;
    return cost;
}

// Works out all that depends on the turn once, so that a move only has to switch the index of a
// pose. Places are relative to the corner of the item.
Item::Pose makePose (const Symbol& symbol, Turn turn, const std::vector<int>& nets, const CircuitPlan& plan)
{
    Item::Pose pose{ .turn = turn, .size = symbol.getSize (turn) };
    pose.body = { 0, 0, pose.size.x, pose.size.y };
    for (size_t i = 0; i < symbol.pins.size(); ++i)
        pose.pins.push_back (symbol.getPin (i, turn));
    pose.cost = getTurnCost (symbol, turn, pose.pins, nets, plan);

    for (size_t i = 0; i < nets.size(); ++i)
        if (nets[i] == CircuitPlan::groundNet)
        {
            // At the side it hangs from a short wire.
            const auto& pin = pose.pins[i];
            // A ground pin at 4, 2 that points right gets its ground at 6, 2; one that points up
            // or down carries it directly.
            const auto place = pin.way.x == 0 ? pin.place : pin.place + Node{ 2 * pin.way.x, 0 };
            pose.grounds.push_back (place);
            // The ground symbol belongs to the body, so measureCrowding keeps others away from it
            // too.
            pose.body = pose.body.getUnion ({ place.x - 1, place.y, 2, 1 });
        }
    return pose;
}

// The way of the signal
/** Water that runs from the inputs to the outputs, through everything but supplies and ground. */
std::vector<double> findFlow (const CircuitPlan& plan)
{
    // 0 is the side of the inputs, 1 that of the outputs. In fixed, -1 marks a net that may still
    // move.
    std::vector<double> flow ((size_t) plan.netCount, 0.5), weight, sum;
    std::vector<double> fixed ((size_t) plan.netCount, -1);
    for (const auto& part : plan.parts)
        if (part.symbol == &symbols::sine) // the mains are where a supply begins
            for (const int net : part.nets)
                fixed[(size_t) net] = 0;
    // The outputs of a power supply follow each other.
    const auto isSignal = [&] (const Port& port)
    { return !isIn (plan.supplies, port.net) && port.net != CircuitPlan::groundNet; };
    const auto outputs = std::count_if (plan.ports.begin(), plan.ports.end(),
                                        [&] (const Port& port) { return isSignal (port) && !port.isInput; });
    // Only more than three outputs are spread out. Four get a step of 0.2 and lie at 0.4, 0.6, 0.8
    // and 1; up to three all lie at 1.
    const double step = outputs > 3 ? 0.8 / (double) outputs : 0;
    double next = 1 - step * (double) (outputs - 1);
    for (const auto& port : plan.ports)
        if (isSignal (port))
            fixed[(size_t) port.net] = port.isInput ? 0 : std::exchange (next, next + step);

    // Each round gives a free net the mean of its neighbours from the round before, which levels
    // out. In a chain from an input over two nets to an output they approach 1/3 and 2/3. Supplies
    // and ground pass nothing on, or they would pull everything together.
    for (int round = 0; round < 300; ++round)
    {
        weight.assign (flow.size(), 0);
        sum.assign (flow.size(), 0);
        for (const auto& part : plan.parts)
            for (const int a : part.nets)
                for (const int b : part.nets)
                    if (a != b && a != CircuitPlan::groundNet && b != CircuitPlan::groundNet &&
                        !isIn (plan.supplies, b))
                    {
                        sum[(size_t) a] += flow[(size_t) b];
                        weight[(size_t) a] += 1;
                    }
        for (size_t i = 0; i < flow.size(); ++i)
            flow[i] = fixed[i] >= 0 ? fixed[i] : weight[i] > 0 ? sum[i] / weight[i] : 0.5;
    }
    return flow;
}

double meanFlow (const std::vector<int>& nets, const std::vector<double>& flow, const CircuitPlan& plan)
{
    double sum = 0, count = 0;
    for (const int net : nets)
        if (net != CircuitPlan::groundNet && !isIn (plan.supplies, net))
        {
            sum += flow[(size_t) net];
            ++count;
        }
    // A part with nothing but supplies and ground is drawn to the middle.
    return count > 0 ? sum / count : 0.5;
}

// What a placement is worth
/** The cost of where an item stands by itself. */
double measurePlace (const Item& item, const Sheet& sheet)
{
    const auto& pose = item.getPose();
    // For a port the cost counts for each row: a supply with 0.4 pays 4 in row 10, a signal
    // nothing.
    if (item.part < 0)
        return pose.cost * item.place.y; // a supply enters above
    // With a flow of 0.5 on a sheet 40 wide, a centre at 30 is 10 cells off and costs 1.2.
    return pose.cost + 0.12 * std::abs (item.getBody().getCentreX() - item.flow * sheet.width);
}

/** Two parts need room between them for a wire, two ports for their names. */
double measureCrowding (const Item& first, const Item& second)
{
    const auto a = first.getBody(), b = second.getBody();
    const int across = std::max (a.getX() - b.getRight(), b.getX() - a.getRight());
    const int down = std::max (a.getY() - b.getBottom(), b.getY() - a.getBottom());
    // Negative when the bodies overlap. The cost then keeps growing with the depth, 41 for 2
    // cells, so that each step apart pays off.
    const int gap = std::max (across, down);
    if (first.part < 0 && second.part < 0)
        return gap >= 2 ? 0 : 30;
    return gap >= 3 ? 0 : gap == 2 ? 0.5 : gap == 1 ? 5 : 25 - 8.0 * gap;
}

// Moves the items of a sheet at random and keeps what its measure accepts. It holds references to
// the sheet and the dice, which must outlive it, and indexes into the items, so their number,
// order and nets must not change meanwhile.
class Placer
{
public:
    // The size of members comes from isSupply, which therefore needs an entry for each net
    // beforehand. Ground gets no members, as each of its pins has a symbol of its own instead of a
    // wire.
    Placer (Sheet& s, Dice& d) : sheet (s), dice (d), members (sheet.isSupply.size())
    {
        for (size_t i = 0; i < sheet.items.size(); ++i)
            for (size_t pin = 0; pin < sheet.items[i].nets.size(); ++pin)
                if (const int net = sheet.items[i].nets[pin]; net != CircuitPlan::groundNet)
                    members[(size_t) net].push_back ({ i, pin });
    }

    /** Cools down from a wild mixture to an order that nothing improves. */
    void settle (int moves)
    {
        // The temperature falls by the same factor with each move and is about 1.9 halfway. The
        // reach shrinks from half the width of the sheet to a single cell.
        const double hottest = 25, coolest = 0.15;
        for (int move = 0; move < moves; ++move)
        {
            const double done = (double) move / moves;
            tryMove (hottest * std::pow (coolest / hottest, done),
                     std::max (1, (int) (sheet.width * (1 - done) * 0.5)));
        }
    }

    /** Turns an item, moves it by a few cells, or puts it in line with what it is wired to. */
    void change (Item& item, int reach)
    {
        // Of ten throws, two turn the item, four line it up and four shift it. An item with one
        // pose lines up instead of turning.
        const auto choice = dice.below (10);
        if (choice < 2 && item.poses.size() > 1)
            item.pose = dice.below ((int) item.poses.size());
        else if (choice < 6)
            lineUp (item);
        else
            item.place = item.place + Node{ dice.between (-reach, reach), dice.between (-reach, reach) };
        // Needed after a turn as well, since the new body may stick out.
        keepInside (item);
    }

private:
    struct Member
    {
        size_t item, pin;
    };

    void tryMove (double temperature, int reach)
    {
        const int first = dice.below ((int) sheet.items.size());
        // One move in six is meant to swap two items. If the same one comes up twice, it is
        // changed instead.
        const int second = dice.below (6) == 0 ? dice.below ((int) sheet.items.size()) : first;
        auto &a = sheet.items[(size_t) first], &b = sheet.items[(size_t) second];
        // Ports live on the edges and parts between them, so they can't trade places.
        if ((a.part < 0) != (b.part < 0))
            return;

        const double before = measure (first, second);
        const auto oldA = std::pair (a.place, a.pose), oldB = std::pair (b.place, b.pose);
        if (first != second)
        {
            std::swap (a.place, b.place);
            keepInside (a);
            keepInside (b);
        }
        else
            change (a, reach);

        const double after = measure (first, second);
        // A worse result passes by chance: a rise of 5 has odds of 0.82 at temperature 25, and
        // practically none at 0.15. This lets items leave a poor arrangement early on.
        if (after <= before || dice.unit() < std::exp ((before - after) / temperature))
            return;
        std::tie (b.place, b.pose) = oldB;
        std::tie (a.place, a.pose) = oldA;
    }

    /** Puts a pin straight in front of, or level with, another one of its net. */
    void lineUp (Item& item)
    {
        // Needs an item with at least one net. Ground, a net with a single pin, or the item itself
        // as partner leave it where it is.
        const auto pin = (size_t) dice.below ((int) item.nets.size());
        const auto net = item.nets[pin];
        if (net == CircuitPlan::groundNet || members[(size_t) net].size() < 2)
            return;
        const auto& other = members[(size_t) net][(size_t) dice.below ((int) members[(size_t) net].size())];
        if (&sheet.items[other.item] == &item)
            return;
        const auto target = sheet.items[other.item].getPin (other.pin);
        const auto from = item.getPin (pin);
        const int choice = dice.below (3);
        if (choice == 0)
            item.place.x += target.place.x - from.place.x;
        else if (choice == 1)
            item.place.y += target.place.y - from.place.y;
        else
        {
            // With a target at 10, 4 that points up and a distance of 2, the pin arrives at 10, 2.
            // The pin of a port has no way and counts as pointing right.
            const int distance = dice.between (1, 3);
            const Node way = target.way == Node{} ? Node{ 1, 0 } : target.way;
            item.place = item.place + target.place + Node{ way.x * distance, way.y * distance } - from.place;
        }
    }

    void keepInside (Item& item) const
    {
        constexpr int edge = Sheet::edge;
        if (item.part < 0)
        {
            // A port can only slide up and down its side, whatever the move did to x.
            item.place = { item.flow < 0.5 ? 0 : sheet.width, juce::jlimit (0, sheet.height, item.place.y) };
            return;
        }
        const auto& body = item.getPose().body;
        // The body may begin left of the corner, at -1 with a ground symbol there, and that shifts
        // the limit. If the body is wider than the sheet, the max keeps the limits in order, as
        // jlimit needs.
        const int least = edge - body.getX(), most = sheet.width - edge - body.getRight();
        item.place.x = juce::jlimit (least, std::max (least, most), item.place.x);
        item.place.y = juce::jlimit (1 - body.getY(), std::max (1, sheet.height - body.getBottom()), item.place.y);
    }

    /** All that the places of two items have a say in. */
    double measure (int first, int second)
    {
        double cost = measureItem (first) + (first != second ? measureItem (second) : 0);
        const auto &a = sheet.items[(size_t) first], &b = sheet.items[(size_t) second];
        for (const int net : a.nets)
            if (net != CircuitPlan::groundNet)
                cost += measureNet ((size_t) net);
        // Nets that both items share have been counted with the first one.
        if (first != second)
            for (const int net : b.nets)
                if (net != CircuitPlan::groundNet && !isIn (a.nets, net))
                    cost += measureNet ((size_t) net);
        return cost;
    }

    double measureItem (int index) const
    {
        const auto& item = sheet.items[(size_t) index];
        double cost = measurePlace (item, sheet);
        for (size_t i = 0; i < sheet.items.size(); ++i)
            if ((int) i != index)
                cost += measureCrowding (item, sheet.items[i]);
        return cost;
    }

    /** The length of a tree that connects the pins, and what its corners cost. */
    double measureNet (size_t net) const
    {
        const auto& pins = members[net];
        if (pins.size() < 2)
            return 0;
        // Fixed arrays spare an allocation in the innermost measure. Pins beyond the 64th of a net
        // aren't counted.
        std::array<Pin, 64> places;
        std::array<double, 64> distance; // to the tree; negative within it
        const auto count = std::min (pins.size(), places.size());
        for (size_t i = 0; i < count; ++i)
            places[i] = sheet.items[pins[i].item].getPin (pins[i].pin);
        distance.fill (1e9);

        double sum = 0;
        // Prim's method: the tree starts with pin 0 and always takes in the nearest pin outside.
        // Only the pin added last can shorten a distance, so one comparison for each pin is
        // enough.
        for (size_t last = 0, step = 1; step < count; ++step)
        {
            distance[last] = -1;
            auto next = count;
            for (size_t i = 0; i < count; ++i)
                if (distance[i] >= 0)
                {
                    distance[i] = std::min (distance[i], measureWire (places[last], places[i]));
                    if (next == count || distance[i] < distance[next])
                        next = i;
                }
            sum += distance[next];
            last = next;
        }
        // Half price for supplies lets the signal wires decide where parts go.
        return sheet.isSupply[net] ? 0.5 * sum : sum;
    }

    static double measureWire (const Pin& a, const Pin& b)
    {
        const auto d = b.place - a.place;
        // From 0, 0 pointing right to 5, 3 pointing left is 8 cells and a corner, so 10. If the
        // first pin pointed left, its wire would have to turn back, and the cost would be 14.
        double cost = std::abs (d.x) + std::abs (d.y) + (d.x != 0 && d.y != 0 ? 2 : 0);
        const int fromA = a.way.x * d.x + a.way.y * d.y, fromB = -b.way.x * d.x - b.way.y * d.y;
        cost += fromA < 0 ? 4 : 0;
        cost += fromB < 0 ? 4 : 0;
        return cost;
    }

    Sheet& sheet;
    Dice& dice;
    std::vector<std::vector<Member>> members;
};
} // namespace

Sheet placeParts (const CircuitPlan& plan, juce::uint32 seed)
{
    Dice dice (seed);
    const auto flow = findFlow (plan);
    Sheet sheet;
    // Comes before the Placer, which takes the number of nets from here.
    for (int net = 0; net < plan.netCount; ++net)
        sheet.isSupply.push_back (isIn (plan.supplies, net));

    double area = 0;
    for (size_t i = 0; i < plan.parts.size(); ++i)
    {
        const auto& part = plan.parts[i];
        Item item{ .part = (int) i, .nets = part.nets, .flow = meanFlow (part.nets, flow, plan) };
        for (const auto turn : getTurns (*part.symbol))
            item.poses.push_back (makePose (*part.symbol, turn, part.nets, plan));
        // Each part counts with 3 more cells in both directions, as room for wires.
        area += (part.symbol->width + 3) * (part.symbol->height + 3);
        sheet.items.push_back (std::move (item));
    }
    // Seeds differ in the shape of the sheet too: 1.2, 1.7 or 2.2. An area of 480 at 1.2 gives 24
    // cells plus both edges in width, and 20 + 6 in height.
    const double aspect = 1.2 + 0.5 * (seed % 3);
    sheet.width = std::max (10, (int) std::sqrt (area * aspect)) + 2 * Sheet::edge;
    sheet.height = std::max (12, (int) std::sqrt (area / aspect) + 6);

    for (size_t i = 0; i < plan.ports.size(); ++i)
    {
        const auto& port = plan.ports[i];
        Item item{ .port = (int) i, .nets = { port.net }, .flow = port.isInput ? 0.0 : 1.0 };
        // A port has one pose with one pin, right at its place. Only supplies pay for standing
        // low.
        item.poses.push_back ({ .pins = { { {}, {} } }, .cost = isIn (plan.supplies, port.net) ? 0.4 : 0.0 });
        sheet.items.push_back (std::move (item));
    }
    // The braces fix the order of the two throws, which a function call would leave to the
    // compiler.
    for (auto& item : sheet.items)
        item.place = { item.port >= 0 ? (item.flow < 0.5 ? 0 : sheet.width) : dice.between (2, sheet.width - 6),
                       dice.between (1, sheet.height - 6) };

    Placer (sheet, dice).settle (2000 * (int) sheet.items.size());
    return sheet;
}

// Place and pose are all that a move changes, so this is enough to bring a sheet back.
static std::vector<std::pair<Node, int>> getPlaces (const Sheet& sheet)
{
    std::vector<std::pair<Node, int>> places;
    for (const auto& item : sheet.items)
        places.emplace_back (item.place, item.pose);
    return places;
}

/** How far a sheet is from the habits of draughtsmen, and from having room for every part; 0 is best. */
static double measureHabits (const Sheet& sheet)
{
    double sum = 0;
    for (const auto& item : sheet.items)
    {
        sum += measurePlace (item, sheet);
        // Starts behind the item, so that each pair counts once.
        for (const auto* other = &item + 1; other != sheet.items.data() + sheet.items.size(); ++other)
            sum += measureCrowding (item, *other);
    }
    return 4 * sum;
}

double judge (const Sheet& sheet, const WireMeasure& measureWires)
{
    // The limit is so high that the wires are measured to the end.
    return measureHabits (sheet) + measureWires (sheet, 1e9);
}

void improve (Sheet& sheet, juce::uint32 seed, int attempts, const WireMeasure& measureWires)
{
    constexpr double mostPatience = 12, hopeless = 40; // shorter wires don't make up for more than that
    Dice dice (seed);
    Placer placer (sheet, dice);
    // Habits and cost are kept apart, because a change is checked by its habits first, which need
    // no wires.
    double habits = measureHabits (sheet), cost = judge (sheet, measureWires), best = cost;
    auto bestPlaces = getPlaces (sheet);
    for (int attempt = 0; attempt < attempts; ++attempt)
    {
        auto& item = sheet.items[(size_t) dice.below ((int) sheet.items.size())];
        const auto before = std::pair (item.place, item.pose);
        placer.change (item, 3);
        // Spares measuring the wires when the throw changed nothing.
        if (before == std::pair (item.place, item.pose))
            continue;

        // Patience falls from 12 through 5.4 halfway to below 0 in the last tenth or so, where
        // only a gain is accepted.
        const double newHabits = measureHabits (sheet), patience = mostPatience * (1 - 1.1 * attempt / attempts);
        const double limit = cost + patience * dice.unit();
        // The wires get what the habits leave of the limit, so their measure needn't go on beyond
        // it. If the habits alone rise by more than 40, the change is refused without looking at
        // wires.
        const double newCost =
            newHabits > habits + hopeless ? limit + 1 : newHabits + measureWires (sheet, limit - newHabits);
        if (newCost > limit)
        {
            std::tie (item.place, item.pose) = before;
            continue;
        }
        habits = newHabits;
        cost = newCost;
        // An accepted change may be worse than an earlier state, so the best one is remembered
        // separately.
        if (cost < best)
        {
            best = cost;
            bestPlaces = getPlaces (sheet);
        }
    }
    // Goes back to the best state found, which at worst is the one that came in. The items have
    // kept their order, so the indexes still fit.
    for (size_t i = 0; i < bestPlaces.size(); ++i)
        std::tie (sheet.items[i].place, sheet.items[i].pose) = bestPlaces[i];
}
