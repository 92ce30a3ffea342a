#include "spice/kernels/phaserworkblock.h"

namespace
{
constexpr double roundedTwoPi = 6.28; // stored speeds and sweeps rely on it
} // namespace

template <typename T>
void phaserWorkBlock<T>::restart (double hz, double sampleRate)
{
    sinePhase = 0;
    triangle = 0.5;
    triangleIncrement = 0; // upwards
    chains = {};
    setSpeed (hz, sampleRate);
}

template <typename T>
void phaserWorkBlock<T>::setSpeed (double hz, double sampleRate)
{
    if (!std::isfinite (hz) || sampleRate <= 0.0)
        return;

    hz = std::clamp (hz, -sampleRate, sampleRate); // the phase of anything faster would run out of numbers
    sineIncrement = hz * roundedTwoPi / sampleRate;
    triangleIncrement = std::copysign (hz * 4.0 / sampleRate, triangleIncrement);
}

template <typename T>
void phaserWorkBlock<T>::updatePhaserSweepRange (double fromHz, double toHz)
{
    // The table is in Hz but read with rad/s, so a sweep lies 6.28 times higher than its settings say. Presets are made
    // for that.
    const auto positionOf = [this] (double hz)
    {
        const auto position = positionTable.evaluate (float (roundedTwoPi * hz));
        return std::isfinite (position) ? std::clamp (position, 0.01, 0.99) : 0.5;
    };
    const auto [low, high] = std::minmax ({ positionOf (fromHz), positionOf (toHz) });
    centre = T ((low + high) / 2);
    depth = T ((high - low) / 2);
}

template <typename T>
void phaserWorkBlock<T>::setPhaserFeedback (int stage, T gain, int glideLength)
{
    // The sections pass everything, so at 1 it would howl.
    feedbackGain.glideTo (std::clamp (gain, T (-0.98), T (0.98)), glideLength);
    if (stage == feedbackStage)
        return;

    feedbackStage = std::clamp (stage, 0, maxStages - 1);
    for (auto& chain : chains)
        for (auto& s : chain)
            s.feedback = 0;
}

template struct phaserWorkBlock<float>;
template struct phaserWorkBlock<double>;
