#pragma once

#include <algorithm>
#include <array>
#include <complex>

struct poleZeroLayout;

/** A second-order section H(z) = (b0 + b1/z + b2/z^2) / (1 + a1/z + a2/z^2). */
struct biquadStage
{
    double a1 = 0, a2 = 0, b0 = 1, b1 = 0, b2 = 0;

    void setOnePole (std::complex<double> pole, std::complex<double> zero);
    void setTwoPole (std::complex<double> pole1, std::complex<double> zero1, std::complex<double> pole2,
                     std::complex<double> zero2);
    void applyScale (double factor);
};

/** What one channel remembers of its way through a cascade. */
struct biquadCascadeState
{
    struct Memory
    {
        double w1 = 0, w2 = 0;
    };

    /** Changes its sign on every sample and keeps the sections out of denormal numbers. */
    double offset = 1e-8;
    std::array<Memory, 8> memory;

    /** The offset goes on alternating. */
    void clear() { memory = {}; }
};

/** A designed run of second-order sections, one after the other. */
class biquadCascade
{
public:
    static constexpr int capacity = 8;

    int stageCount = 0;
    std::array<biquadStage, capacity> stages;

    /** Takes over digital poles and zeros and sets the gain that their layout asks for. */
    void setLayout (const poleZeroLayout& digital);

    /** The complex response at f cycles per sample. */
    std::complex<double> response (double f) const;

    /** Filters n samples of one channel in place, in double precision. */
    template <typename T>
    void process (int n, T* samples, biquadCascadeState& state) const
    {
        // Through a whole block, the sections of the usual resampling filters stay in the processor's registers.
        if (n >= 8 && stageCount == 2)
            return runInRegisters<2> (n, samples, state);
        if (n >= 8 && stageCount == 3)
            return runInRegisters<3> (n, samples, state);
        if (n >= 8 && stageCount == 4)
            return runInRegisters<4> (n, samples, state);
        run (n, samples, state.memory.data(), (size_t) stageCount, state.offset);
    }

private:
    template <size_t count, typename T>
    void runInRegisters (int n, T* samples, biquadCascadeState& state) const
    {
        std::array<biquadCascadeState::Memory, count> memory;
        std::copy_n (state.memory.begin(), count, memory.begin());
        run (n, samples, memory.data(), count, state.offset);
        std::copy_n (memory.begin(), count, state.memory.begin());
    }

    template <typename T>
    [[gnu::always_inline]] void run (int n, T* samples, biquadCascadeState::Memory* memory, size_t count,
                                     double& stateOffset) const
    {
        double offset = stateOffset;
        for (int i = 0; i < n; ++i)
        {
            offset = -offset;
            double x = samples[i];
            for (size_t s = 0; s < count; ++s)
            {
                const auto& c = stages[s];
                auto& m = memory[s];
                // What comes from the past is added up first: the next section waits for little behind x.
                const double w = x + ((s == 0 ? offset : 0.0) - (c.a1 * m.w1 + c.a2 * m.w2));
                x = c.b0 * w + (c.b1 * m.w1 + c.b2 * m.w2);
                m.w2 = m.w1;
                m.w1 = w;
            }
            samples[i] = (T) x;
        }
        stateOffset = offset;
    }
};
