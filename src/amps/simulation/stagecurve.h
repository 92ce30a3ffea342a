#pragma once

#include "amps/simulation/onepolesection.h"

#include <bit>
#include <span>

/** A curve that bends the signal, drawn in short lines. It stays level beyond its ends. */
class StageCurve
{
public:
    /** It runs through start where the input is 0, or would do so if it were longer. */
    struct Line
    {
        float start, slope;
    };

    StageCurve() = default;

    /** Draws a function over a range, with as many lines as there is memory. The middle of a line lies at 0, so that
       soft signals keep all their bits. */
    template <class Function>
    StageCurve (std::span<Line> memory, double min, double max, Function&& function)
        : lines (memory.data()), scale ((float) ((double) memory.size() / (max - min)))
    {
        const double step = (max - min) / (double) memory.size();
        first = (int) std::lround (min / step + 0.5);
        const double atMin = function (min);
        double left = function ((first - 0.5) * step);
        for (size_t i = 0; i < memory.size(); ++i)
        {
            const double place = first + (double) i, right = function ((place + 0.5) * step), rise = right - left;
            memory[i] = { (float) ((left + right) / 2 - place * rise), (float) rise };
            left = right;
        }
        memory.front() = { (float) atMin, 0 };
        memory.back() = { (float) function (max), 0 };
        last = (int) memory.size() - 1;
        origin = std::bit_cast<int> (rounder) + first;
    }

    /** Lines to one unit of the input. */
    float getScale() const { return scale; }
    double getMin() const { return (first - 0.5) / scale; }
    double getMax() const { return (first + last + 0.5) / scale; }

    float operator() (float x) const { return readAt (x * scale); }

    /** The same for an input that is counted in lines already. A gain behind it takes no time of its own: it is there
        before the line is found. */
    float readAt (float place, float gain = 1) const
    {
        const int i = std::bit_cast<int> (place + rounder) - origin;
        const auto& line = lines[(unsigned) std::clamp (i, 0, last)];
        return gain * line.start + line.slope * (gain * place);
    }

    template <size_t K>
    void process (std::array<float, K>& block) const
    {
        for (auto& x : block)
            x = (*this) (x);
    }

private:
    // A sum with this number ends in the nearest whole one. That is faster than a conversion, for which the feedback of
    // a stage would have to wait.
    static constexpr float rounder = 12582912;
    static constexpr std::array<Line, 1> silence{ { { 0, 0 } } };

    const Line* lines = silence.data();
    float scale = 1;
    int first = 0, last = 0, origin = std::bit_cast<int> (rounder); ///< where the first line lies, as a sum's bits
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
        const auto f = curve;
        const float inputGain = loop.getB0() * f.getScale(), feedbackGain = -loop.getA1() * f.getScale();
        float fedBack = feedbackGain * last;
        for (auto& x : block)
        {
            const float place = inputGain * x + fedBack;
            x = f.readAt (place);
            fedBack = f.readAt (place, feedbackGain);
        }
        last = block.back();
    }

private:
    float last = 0;
};
