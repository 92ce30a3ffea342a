#pragma once

#include "amps/simulation/glidingiirfilter.h"
#include "amps/simulation/tapercurve.h"

#include <cstdint>

/** How the share of a pot follows its knob: one of thirteen tapers, from 1. */
TaperCurve getStackTaper (int number);

/** What a formula takes for the share of a pot. */
struct StackPosition
{
    enum Source : std::uint8_t
    {
        fixed,
        treble,
        middle,
        bass,
        presence,
        fifth
    };

    Source source = fixed;
    std::uint8_t taper = 0; // 0: the position itself
    double scale = 1, offset = 0;
};

/** value x t^2 m^0 l^1 x^0 is one term of a coefficient: t, m and l are the shares of the three pots, x is one more
    resistance. */
struct StackTerm
{
    bool denominator;
    std::uint8_t power; // of s
    std::uint8_t t, m, l, x;
    double value;
};

/** A passive tone network: its transfer function for every position of its knobs. */
struct ToneStackFormula
{
    int topologyId;
    bool useSlot2;
    double gain; // that makes up for the loss
    StackPosition t, m, l, x;
    std::span<const StackTerm> terms;
};

/** Null for a number that no network has. */
const ToneStackFormula* findToneStackFormula (int topologyId);

/** The tone controls of an amplifier. */
class CToneStackCoefs
{
public:
    struct Positions
    {
        double treble = 0.5, middle = 0.5, bass = 0.5, presence = 0.5, fifth = 1;
    };

    void setCoefficientRate (double newRate) { rate = newRate; }

    /** Whether something besides the three tone controls moves a pot of the network. */
    static bool follows (int topologyId, StackPosition::Source);

    /** Keeps the last network when no other has this number. */
    void computeToneStack (const Positions&, int topologyId);

    void setGlide (double glideRate);
    void glide();
    void jump();
    bool isMoving() const { return slot1.isMoving() || slot2.isMoving(); }
    void clear();

    GlidingIirFilter<4> slot1; // most amplifiers
    GlidingIirFilter<5> slot2; // the lead channels of the four-channel amplifier

private:
    double rate = 44100;
};
