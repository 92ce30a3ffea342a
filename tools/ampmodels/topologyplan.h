#pragma once

#include <vector>

/** A way of the signal from one curve of the engine to the next, and what stands on it. Curve -1 is the input; behind
   the preamp curves come the splitter and the output pair. The words:

        hp0 lp0 ls0 f0 g0  high-pass, low-pass, low shelf, typed filter and gain of a stage
        loop1              the low-pass inside a fed-back stage, with its gain
        level1 level2      the gain knobs, shelf what gain 1 does to the lows
        stack              the tone stack
        net net2 bright    networks that the engine gives, and the switch of two models that takes highs away
        out drive          the coupling to the splitter, and the gain and master in front of it

    A word with = was set by a way before, and then the way is a branch of that one. */
struct EngineWay
{
    int from, to;
    const char* parts;
    const char* closed = ""; // the knob that shuts another way between the same curves
};

std::vector<EngineWay> getEngineWays (int topology);

/** The stages that play as fed-back curves: their curves have to rise. */
bool isFedBack (int topology, int stage);

/** What the topology itself multiplies the input with. */
double getInputPad (int topology);
