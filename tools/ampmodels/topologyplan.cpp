/*
 * Holds the signal plan of each amplifier topology as a table: which curve feeds which, and what
 * lies between them. getEngineWays gives the ways of one topology, isFedBack reads the words of
 * those ways to find the stages with a loop, and getInputPad gives the factor in front of it all.
 * The three have to agree, so a new topology needs its ways here and, if its input differs, a case
 * in getInputPad.
 */
#include "ampmodels/topologyplan.h"

#include <stdexcept>
#include <string>

// Ways are listed so that a word with = comes after the way that sets it; changing their order
// would break that. The texts are literals, so the pointers stay valid after the return. A number
// without a plan, such as 7 or 9, throws.
std::vector<EngineWay> getEngineWays (int topology)
{
    constexpr const char* input = "ls0 lp0 g0";
    switch (topology)
    {
        case 0:
            return {
                { -1, 0, input }, { 0, 1, "stack shelf level1 loop1" }, { 1, 2, "hp1 f1 g2" }, { 2, 3, "hp2 out drive" }
            };
        case 1:
            // Two ways lead from curve 0 to curve 1, each with a gain knob of its own, so each
            // names the knob that shuts the other. They share hp0, ls1 and loop1.
            return { { -1, 0, input },
                     { 0, 1, "hp0 stack level1 ls1 loop1", "gain2" },
                     { 0, 1, "=hp0 level2 =ls1 =loop1", "gain1" },
                     { 1, 2, "out drive" } };
        case 2:
            return { { -1, 0, input },
                     { 0, 1, "hp0 lp1 level1" },
                     { 1, 2, "hp1 f1 ls2 loop2" },
                     { 2, 3, "hp2 stack out drive" } };
        case 3:
            return { { -1, 0, input },
                     { 0, 1, "hp0 f0 shelf ls1 level1 loop1" },
                     { 1, 2, "hp1 g2" },
                     { 2, 3, "hp2 f2 ls3 loop3" },
                     { 3, 4, "stack out drive" } };
        case 4:
            return { { -1, 0, input },
                     { 0, 1, "hp0 f0 shelf level1" },
                     { 1, 2, "hp1 f1 lp2 g2" },
                     { 2, 3, "stack out drive" } };
        case 5:
            // The input splits at once, into curves 0 and 1, which meet again at curve 2 with one
            // shelf and one loop in common.
            return { { -1, 0, "ls0 lp0 ls1 g0" },
                     { -1, 1, "=ls0 =lp0 lp1 g1" },
                     { 0, 2, "hp0 f0 shelf level1 ls2 loop2" },
                     { 1, 2, "hp1 f1 level2 =ls2 =loop2" },
                     { 2, 3, "stack out drive" } };
        case 6:
            // The last way goes around curve 1 and joins at curve 2. It stands behind the way from
            // 1 to 2 because that one sets out and drive.
            return { { -1, 0, input },
                     { 0, 1, "hp0 f0 shelf level1 loop1" },
                     { 1, 2, "stack out drive" },
                     { 0, 2, "=hp0 level2 =out =drive" } };
        case 8:
            // Without the common input: stack and level come before the first curve here.
            return { { -1, 0, "lp0 stack shelf level1" },
                     { 0, 1, "hp0 level2 loop1" },
                     { 1, 2, "hp1 ls2 loop2" },
                     { 2, 3, "hp2 g3" },
                     { 3, 4, "hp3 drive" } };
        case 10:
            return { { -1, 0, "ls0 lp0 shelf level1" },
                     { 0, 1, "hp0 stack loop1" },
                     { 1, 2, "hp1 f1 loop2" },
                     { 2, 3, "hp2 f2 drive" } };
        case 11:
            return { { -1, 0, input },
                     { 0, 1, "net ls1 g1" },
                     { 1, 2, "hp1 lp2 g2" },
                     { 2, 3, "hp2 lp3 ls3 g3" },
                     { 3, 4, "hp3 lp4 g4" },
                     { 4, 5, "hp4 lp5 g5" },
                     { 5, 6, "hp5 f4 stack f0 f5 drive" } };
        case 12:
            return { { -1, 0, input },
                     { 0, 1, "net ls1 g1" },
                     { 1, 2, "hp1 lp2 ls2 g2" },
                     { 2, 3, "hp2 bright stack f0 f5 drive" } };
        case 13:
            return { { -1, 0, input },
                     { 0, 1, "hp0 net lp1 ls1 g1" },
                     { 1, 2, "hp1 lp2 ls2 g2" },
                     { 2, 3, "hp2 f2 bright stack f3 f5 drive" } };
        case 14:
        // Both have the same ways and differ only in getInputPad.
        case 15:
            return { { -1, 0, input }, { 0, 1, "net ls1 g1" }, { 1, 2, "stack drive" } };
        case 16:
            // The digit of a word need not be that of the curve it leads to: the last way has hp2,
            // g3 and lp4.
            return { { -1, 0, input },
                     { 0, 1, "hp0 net ls1 g1" },
                     { 1, 2, "hp1 net2 lp2 ls2 g2" },
                     { 2, 3, "hp2 stack g3 lp4 ls3 out f5 drive" } };
        case 17:
            return { { -1, 0, input },
                     { 0, 1, "hp0 net ls1 g1" },
                     { 1, 2, "hp1 net2 ls2 g2" },
                     { 2, 3, "hp2 lp3 ls3 g3" },
                     { 3, 4, "hp3 stack g4 ls4 out f5 drive" } };
        default:
            throw std::runtime_error ("There is no plan for topology " + std::to_string (topology));
    }
}

bool isFedBack (int topology, int stage)
{
    // A stage is fed back if a way into it holds "loop" with its own number. In topology 3 that is
    // so for stages 1 and 3 but not for 2. A word with = counts too, since the search ignores what
    // stands before it.
    for (const auto& way : getEngineWays (topology))
        if (way.to == stage && std::string (way.parts).find ("loop" + std::to_string (stage)) != std::string::npos)
            return true;
    return false;
}

double getInputPad (int topology)
{
    constexpr double common = 0.7;
    switch (topology)
    {
        case 8:
        case 10: // the volume knob stands in front of everything
            return 1;
        case 14:
            // 0.7 * 0.7079 * 0.5 is about 0.248, half of what topology 15 gets.
            return common * 0.7079 * 0.5;
        case 15:
            return common * 0.7079;
        case 16:
        case 17:
            return common * 0.25;
        // Also reached by numbers that have no plan; nothing is thrown here.
        default:
            return common;
    }
}
