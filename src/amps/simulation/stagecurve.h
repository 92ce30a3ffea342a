#pragma once

#include "amps/simulation/onepolesection.h"

#include <bit>
#include <span>
#include <utility>

/** A curve that bends the signal, drawn in short lines. It stays level beyond its ends. */
class StageCurve
{
public:
    /** It runs through start where the input is 0, or would do so if it were longer. */
    struct Line
    {
        float start, slope;
        double area; ///< under the curve between 0 and this line, less what the line would have there if it were longer

        double getArea (double place) const { return area + place * (start + 0.5 * slope * place); }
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
            memory[i] = { (float) ((left + right) / 2 - place * rise), (float) rise, 0 };
            left = right;
        }
        memory.front() = { (float) atMin, 0, 0 };
        memory.back() = { (float) function (max), 0, 0 };
        for (size_t i = 1; i < memory.size(); ++i)
        {
            const double border = first + (double) i - 0.5;
            memory[i].area = memory[i - 1].getArea (border) - memory[i].getArea (border);
        }
        last = (int) memory.size() - 1;
        origin = std::bit_cast<int> (rounder) + first;
        const double areaAtZero = getArea (0);
        for (auto& line : memory)
            line.area -= areaAtZero;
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
        const auto& line = getLine (place);
        return gain * line.start + line.slope * (gain * place);
    }

    /** Under the curve, from 0 on. */
    double getArea (float place) const { return getLine (place).getArea (place); }

    template <size_t K>
    void process (std::array<float, K>& block) const
    {
        for (auto& x : block)
            x = (*this) (x);
    }

private:
    const Line& getLine (float place) const
    {
        const int bits = std::bit_cast<int> (place + rounder); // held first: far below zero the difference has no room
        return lines[(unsigned) (std::clamp (bits, origin, origin + last) - origin)];
    }

    // A sum with this number ends in the nearest whole one. That is faster than a conversion, for which the feedback of
    // a stage would have to wait.
    static constexpr float rounder = 12582912;
    static constexpr std::array<Line, 1> silence{ { { 0, 0, 0 } } };

    const Line* lines = silence.data();
    float scale = 1;
    int first = 0, last = 0, origin = std::bit_cast<int> (rounder); ///< where the first line lies, as a sum's bits
};

/** Reads a curve as its mean on the way from one sample to the next. Overtones that no sample can hold are weak there,
    before they fold back into what is heard. */
class MeanReader
{
public:
    /** `place` is counted in lines. */
    float next (const StageCurve& curve, float place)
    {
        const float before = std::exchange (lastPlace, place), way = place - before, perWay = 1 / way;
        const double area = curve.getArea (place), passed = area - std::exchange (lastArea, area);
        return std::abs (way) > 1 ? (float) passed * perWay : curve.readAt ((before + place) / 2);
    }

private:
    float lastPlace = 0;
    double lastArea = 0;
};

/** The curve of a stage that nothing leads back into. The treble that the mean takes is given in front. */
class MeanStageCurve
{
public:
    StageCurve curve;

    void clear()
    {
        reader = {};
        last = 0;
    }

    template <size_t K>
    void process (std::array<float, K>& block)
    {
        const auto f = curve;
        auto r = reader;
        float before = last;
        for (auto& x : block)
        {
            const float place = x * f.getScale(), lift = 0.20710678f * (place - std::exchange (before, place));
            x = r.next (f, place + lift);
        }
        reader = r;
        last = before;
    }

private:
    MeanReader reader;
    float last = 0;
};

/** A stage whose plate acts back on its grid: the last output joins the input. The loop is a low-pass that bends the
    signal in itself, like the Miller capacitance of a tube that clips. */
class FeedbackCurve
{
public:
    OnePoleSection loop;
    StageCurve curve;

    void clear()
    {
        reader = {};
        last = 0;
    }

    /** Where the loop loses its treble. The mean takes some of it already, on every round. */
    void design (double lowPassHz, double gain)
    {
        loop.designOnePoleCoefficients (OnePoleType::lowPass, lowPassHz, gain, false);
        const double pole = -loop.getTargetA1(), rest = 1 - pole;
        const double ownPole = std::max (0.0, 1 - 4.5 / (2 + std::sqrt (4 + 9 * pole / (rest * rest))));
        loop.setOnePoleCoefficients (-ownPole, loop.getTargetB0() * (1 - ownPole) / rest);
    }

    template <size_t K>
    void process (std::array<float, K>& block)
    {
        const auto f = curve;
        const float inputGain = loop.getB0() * f.getScale(), feedbackGain = -loop.getA1() * f.getScale();
        auto r = reader;
        float y = last;
        for (auto& x : block)
            x = y = r.next (f, inputGain * x + feedbackGain * y);
        reader = r;
        last = y;
    }

private:
    MeanReader reader;
    float last = 0;
};
