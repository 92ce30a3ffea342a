#pragma once

#include "common/glide.h"
#include "dsp/alut.h"

#include <algorithm>
#include <array>
#include <cmath>

/** The phaser: up to sixteen first-order all-pass sections whose common corner an oscillator moves, with feedback to
    one of them. Both channels follow one oscillator. */
template <typename T>
struct phaserWorkBlock
{
    static constexpr int maxStages = 16;

    // Filled by the analysis of the stage's netlist.
    std::array<T, 1000> rows{};     // the pole of an all-pass section at every position of the sweep
    alut<double, 42> cornerTable;   // position in the sweep, 0 to 1, to corner frequency in rad/s
    alut<double, 42> positionTable; // corner frequency in Hz to position

    /** Starts the oscillator anew. */
    void restart (double hz, double sampleRate);

    void setSpeed (double hz, double sampleRate);
    void updatePhaserSweepRange (double fromHz, double toHz);
    void setStageCount (int stages) { stageCount = std::clamp (stages, 1, maxStages); }

    /** Feeds the output back to a section, 0 to 15. Another section starts without an echo of the old one. */
    void setPhaserFeedback (int stage, T gain, int glideLength = 0);

    /** Replaces one sample of each channel. */
    template <bool sine, size_t channels>
    void processSample (std::array<T, channels>& samples)
    {
        const auto position = float (1000 * (sine ? nextSine() : nextTriangle()));
        const auto row = size_t (position);
        const T weight = T (position - float (row));
        const T pole = (1 - weight) * rows[row] + weight * rows[row + 1], gain = feedbackGain.next();

        for (size_t channel = 0; channel < channels; ++channel)
        {
            auto& chain = chains[channel];
            T x = samples[channel];
            for (size_t i = 0; i < size_t (stageCount); ++i)
            {
                auto& stage = chain[i];
                x += stage.feedback;
                const T y = pole * (x + stage.lastOutput) - stage.lastInput; // as loud as x at any frequency
                stage.lastInput = x;
                stage.lastOutput = y;
                x = y;
            }
            chain[size_t (feedbackStage)].feedback = x * gain;
            samples[channel] = x;
        }
    }

private:
    struct Stage
    {
        T lastInput = 0, lastOutput = 0, feedback = 0;
    };

    /** Depth and centre keep the result inside 0.01 to 0.99, so there is always a next row. */
    T nextSine()
    {
        const auto position = T (std::sin (sinePhase) * depth + centre);
        sinePhase += sineIncrement;
        return position;
    }

    T nextTriangle()
    {
        triangle += triangleIncrement;
        if (const double top = std::copysign (1.0, triangleIncrement); triangle * top >= 1)
        {
            triangle = std::clamp (2 * top - triangle, -1.0, 1.0);
            triangleIncrement = -triangleIncrement;
        }
        return T (triangle) * depth + centre;
    }

    double sinePhase = 0, sineIncrement = 0;
    double triangle = 0.5, triangleIncrement = 0;
    T depth = 0, centre = T (0.5);
    int stageCount = 4;
    int feedbackStage = 0;
    glide<T> feedbackGain;
    std::array<std::array<Stage, maxStages>, 2> chains{};
};

extern template struct phaserWorkBlock<float>;
extern template struct phaserWorkBlock<double>;
