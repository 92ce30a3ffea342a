#pragma once

/** How the front panel follows the measured gain of a real amplifier. */
namespace knobfitting
{
enum class Rules
{
    first, ///< of the first profiler
    third  ///< of the one with the wizard: a volume says less about the gain
};

/** One number for each of the knobs that set the gain: their positions, or what they are multiplied by. */
struct Knobs
{
    double primary = 1.0, secondary = 1.0, master = 1.0;

    double getProduct() const { return primary * secondary * master; }
    bool operator== (const Knobs&) const = default;
};

/** Shares a factor of the gain among the knobs. The weights say how much each of them takes part; when none does, all
   do. A channel without a rule keeps its knobs. */
Knobs shareFactor (Rules rule, int channel, double factor, Knobs weights);

/** The new positions, within what a knob can do. */
Knobs turn (const Knobs& positions, const Knobs& factors);

/** Positions on the way from one to another, which is 1 long. */
Knobs findBetween (const Knobs& from, const Knobs& to, double share);
} // namespace knobfitting
