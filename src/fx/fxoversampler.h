#pragma once

/** Runs the part of a pedal that distorts several times for each sample. Its two filters were only ever heard as a gain
    for each of these phases, so those gains are all that it keeps. */
class FxOversampler
{
public:
    /** Goes up by the factor, 4 or 2, as long as that doesn't lead above 192 kHz. */
    void design (double sampleRate, int factor = 4);

    /** The rate that the distorting part runs at. */
    double getRate() const { return rate; }
    int getFactor() const { return phases; }

    /** stage (x) is called once for each phase. */
    template <typename T, class Stage>
    T process (T x, Stage&& stage) const
    {
        T sum = 0;
        for (int i = 0; i < phases; ++i)
            sum += stage (x * T (up[i])) * T (down[i]);
        return sum;
    }

private:
    static constexpr int maxPhases = 4;

    double rate = 44100;
    int phases = 1;
    double up[maxPhases] = { 1 }, down[maxPhases] = { 1 };
};
