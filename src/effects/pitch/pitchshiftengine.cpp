/*
 * Shifts the pitch frame by frame. processSample() collects new samples, hands out finished ones
 * from ready and calls processFrame() once the input is full. A frame is windowed, transformed,
 * split into magnitudes and true frequencies, moved to other bins, turned back and added to the
 * output. lastPhases and phases carry over from one frame to the next, so frames depend on their
 * order. setup() has to come first, as it makes the transform and the buffers.
 */
#include "effects/pitch/pitchshiftengine.h"

#include <algorithm>
#include <numbers>

namespace
{
constexpr double twoPi = 2.0 * std::numbers::pi;

/** The same angle between -pi and pi. Phases that only grow would lose their precision within minutes. */
double wrapped (double angle) { return angle - twoPi * std::round (angle / twoPi); }
} // namespace

template <typename T>
void stft_pitchshift_engine<T>::setup (double sampleRate, const PitchShiftSettings& settings)
{
    length = std::clamp (settings.fftLength, 4, 65536);
    hop = std::max (1, int (length / withinLimits (settings.oversampling, 1.0, 10.0)));
    // New samples go into the last hop places of the input: with a length of 1024 and a hop of
    // 128, position runs from 896 to 1023.
    position = length - hop;
    fft = std::make_unique<ffft::FFTReal<T>> (length);

    const auto size = size_t (length), half = size / 2;
    for (auto* buffer : { &input, &frame, &spectrum, &output })
        buffer->assign (size, T (0));
    ready.assign (size_t (hop), T (0));
    lastPhases.assign (half, 0.0);
    phases.assign (half, 0.0);
    analysed.assign (half, {});
    shifted.assign (half, {});

    window.resize (size);
    // The window is applied twice, before the transform and after the way back, hence the square
    // root.
    const double scale = std::sqrt (2.0 / (double (half) * length / hop));
    for (size_t i = 0; i < size; ++i)
        window[i] = T ((0.5 - 0.5 * std::cos (twoPi * double (i) / length)) * scale);

    matchesEnvelope = settings.matchesEnvelope;
    follower.prepare (settings.attackMs, settings.releaseMs, sampleRate);
    dryLine.assign (size_t (std::max (length - hop, 1)), T (0));
    dryPosition = 0;
}

template <typename T>
T stft_pitchshift_engine<T>::processSample (T x)
{
    input[size_t (position)] = x;
    T y = ready[size_t (position - (length - hop))];
    if (matchesEnvelope)
        y = matchEnvelope (x, y);

    if (++position == length)
    {
        position = length - hop;
        processFrame();
    }
    return y;
}

/** Raises the wet signal to the envelope of the dry one, which waits for it in a line. */
template <typename T>
T stft_pitchshift_engine<T>::matchEnvelope (T dry, T wet)
{
    // Stores the new sample in the place of the oldest one and takes that out.
    std::swap (dry, dryLine[dryPosition]);
    if (++dryPosition == dryLine.size())
        dryPosition = 0;
    const double matched = follower.match (dry, wet);
    return std::abs (matched) > std::abs (wet) ? T (matched) : wet;
}

template <typename T>
void stft_pitchshift_engine<T>::processFrame()
{
    std::transform (input.begin(), input.end(), window.begin(), frame.begin(), std::multiplies<T>());
    fft->doFft (spectrum.data(), frame.data());
    analyse();
    shift();
    synthesise();
    fft->doIfft (spectrum.data(), frame.data());

    for (size_t i = 0; i < output.size(); ++i)
        output[i] += frame[i] * window[i];
    // These samples are complete: the next frame begins one hop later and adds nothing to them.
    std::copy_n (output.begin(), hop, ready.begin());
    std::fill (std::copy (output.begin() + hop, output.end(), output.begin()), output.end(), T (0));
    std::copy (input.begin() + hop, input.end(), input.begin());
}

/** The phase that a bin gained since the last frame tells how far its frequency lies from the middle of the bin. */
template <typename T>
void stft_pitchshift_engine<T>::analyse()
{
    const double overlap = double (length) / hop;
    for (size_t k = 0; k < analysed.size(); ++k)
    {
        // For bin 0 that place holds the value at half the sample rate instead, so it is not read.
        const T real = spectrum[k], imaginary = k > 0 ? -spectrum[analysed.size() + k] : T (0);
        const double phase = std::atan2 (imaginary, real);
        // Takes off the phase that the middle of the bin gains in one hop. With an overlap of 8, a
        // bin 10 that is pi / 8 ahead has a frequency of 10.5 bins.
        const double deviation = wrapped (phase - lastPhases[k] - twoPi * double (k) / overlap);
        lastPhases[k] = phase;
        analysed[k] = { 2 * std::hypot (real, imaginary), double (k) + deviation * overlap / twoPi };
    }
}

template <typename T>
void stft_pitchshift_engine<T>::shift()
{
    std::fill (shifted.begin(), shifted.end(), Bin{});
    for (size_t k = 0; k < analysed.size(); ++k)
    {
        const double target = double (k) * pitchFactor;
        if (target >= 0.0 && target < double (shifted.size()))
        {
            // Rounded down: at a factor of 0.5 bins 4 and 5 meet in bin 2, where their magnitudes
            // add up and the frequency from bin 5 stays.
            auto& bin = shifted[size_t (target)];
            bin.magnitude += analysed[k].magnitude;
            bin.frequency = analysed[k].frequency * pitchFactor;
        }
    }
}

template <typename T>
void stft_pitchshift_engine<T>::synthesise()
{
    const double advance = twoPi * hop / length;
    for (size_t k = 0; k < shifted.size(); ++k)
    {
        phases[k] = wrapped (phases[k] + shifted[k].frequency * advance);
        spectrum[k] = T (std::cos (phases[k])) * shifted[k].magnitude;
        spectrum[shifted.size() + k] = T (-std::sin (phases[k])) * shifted[k].magnitude;
    }
    // Has to follow the loop, which wrote the imaginary part of bin 0 to this place.
    spectrum[shifted.size()] = 0; // half the sample rate
}

template class stft_pitchshift_engine<float>;
template class stft_pitchshift_engine<double>;
