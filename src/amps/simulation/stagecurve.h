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
        : table (entries), last ((float) (count - 1)), scale ((float) (count / (max - min))), low ((float) min)
    {
    }

    float getInputMin() const { return low; }
    float getScale() const { return scale; }
    float getLastIndex() const { return last; }

    float operator() (float x) const { return at ((x - low) * scale); }

    /** Reads between two entries. */
    float at (float index) const
    {
        index = std::min (index > 0 ? index : 0, last);
        const int i = (int) index;
        const float before = table[i];
        return before + (index - (float) i) * (table[i + 1] - before);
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
    float last = 0, scale = 1, low = 0;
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
