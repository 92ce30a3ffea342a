/*
 * Cuts a recording into pieces of 20 ms, divides the mean fourth power of each by its squared mean
 * power, and returns the median of the pieces that are loud enough. A sine has a mean square of
 * 1/2 and a mean fourth power of 3/8, hence 1.5. An incomplete piece at the end is left out.
 */
#include "act/peakiness.h"

#include <algorithm>
#include <vector>

double findPeakiness (const alignedbuffer<float>& recording, double sampleRate)
{
    // So short that the string hardly fades meanwhile.
    const int length = std::max (1, (int) (0.02 * sampleRate));
    struct Moment
    {
        double power, peakiness;
    };
    std::vector<Moment> moments;
    double loudest = 0.0;
    for (int start = 0; start + length <= recording.length(); start += length)
    {
        double squares = 0.0, fourths = 0.0;
        for (int i = start; i < start + length; ++i)
        {
            const double square = (double) recording[i] * recording[i];
            squares += square / length;
            fourths += square * square / length;
        }
        // A silent piece would divide by zero.
        if (squares > 0.0)
            moments.push_back ({ squares, fourths / (squares * squares) });
        loudest = std::max (loudest, squares);
    }

    constexpr double quiet = 0.03; // -15 dB: what is softer says more about the room
    std::erase_if (moments, [&] (const Moment& m) { return m.power < quiet * loudest; });
    if (moments.empty())
        return 0.0;
    // With an even count this is the upper of the two middle ones: index 2 of 4.
    const auto middle = moments.begin() + (std::ptrdiff_t) moments.size() / 2;
    std::nth_element (moments.begin(), middle, moments.end(),
                      [] (const Moment& a, const Moment& b) { return a.peakiness < b.peakiness; });
    return middle->peakiness;
}
