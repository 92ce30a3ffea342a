#pragma once

#include "amps/simulation/onepolesection.h"

/** A curve that bends the signal, read from a table over a range of inputs. The last entry holds beyond the end, the
    first one below the start and for whatever is no number. */
class StageCurve
{
public:
    StageCurve() = default;

    /** The table has one entry more than it counts, which is never heard. */
    StageCurve (const float* entries, int count, double min, double max)
        : table (entries), scale ((float) (count / (max - min))), zero ((float) (-min * count / (max - min))),
          lowest (-zero), highest ((float) (count - 1) - zero)
    {
    }

    int getCount() const { return (int) std::lround (highest + zero) + 1; }
    double getInput (int entry) const { return ((double) entry - zero) / scale; }

    /** Measures from the middle of the table, so that soft signals keep all their bits. */
    float operator() (float x) const
    {
        const float offset = std::min (std::max (lowest, x * scale), highest);
        const int i = (int) (offset + zero);
        return table[i] + (offset - ((float) i - zero)) * (table[i + 1] - table[i]);
    }

    template <size_t K>
    void process (std::array<float, K>& block) const
    {
        for (auto& x : block)
            x = (*this) (x);
    }

private:
    static constexpr std::array<float, 2> silence{};

    const float* table = silence.data();
    float scale = 1, zero = 0, lowest = 0, highest = 0; // in entries, the last two from where the input is 0
};

/** A stage whose plate acts back on its grid: the last output joins the input. The loop is a low-pass that bends the
    signal in itself, like the Miller capacitance of a tube that clips. */
class FeedbackCurve
{
public:
    OnePoleSection loop;
    StageCurve curve;

    void clear() { last = 0; }

    template <size_t K>
    void process (std::array<float, K>& block)
    {
        const float inputGain = loop.getB0(), feedbackGain = -loop.getA1();
        const auto f = curve;
        float y = last;
        for (auto& x : block)
            x = y = f (inputGain * x + feedbackGain * y);
        last = y;
    }

private:
    float last = 0;
};
