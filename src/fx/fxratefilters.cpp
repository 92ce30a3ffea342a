#include "fx/fxratefilters.h"

#include "fx/fxfilters.h"

#include <cmath>
#include <cstdint>
#include <vector>

namespace
{
/** A low-pass that leads up to a multiple of a rate, by phase. */
struct PhaseTaps
{
    double rate;
    std::size_t phases;
    double taps[4][8];
};

constexpr PhaseTaps measured[] = {
    { 44100,
      2,
      { { 0.113887534, 0.826710224, 0.212353259, -0.264699459, 0.199146256, -0.116917357, 0.0667221397, -0.022644449 },
        { 0.453689486, 0.77727133, -0.305960804, 0.0931780189, 0.00149638881, -0.0230304375, 0.0320511758,
          -0.0204629358 } } },
    { 48000,
      2,
      { { 0.109876014, 0.808146656, 0.245034799, -0.283275604, 0.197693616, -0.1093136, 0.0559146516, -0.00891401898 },
        { 0.43864423, 0.781088173, -0.282339871, 0.0593537949, 0.0262243971, -0.0402431525, 0.0417218544,
          -0.0156119224 } } },
    { 88200,
      2,
      { { 0.0417580046, 0.448893458, 0.603155911, -0.0191627089, -0.101454832, 0.0244075172 },
        { 0.193304732, 0.650075436, 0.305533916, -0.154996827, -0.00826617144, 0.0119462768 } } },
    { 44100,
      4,
      { { 0.0964353159, 0.934128225, 0.0195928756, -0.0944143087, 0.0644100085, -0.0366271026 },
        { 0.259898692, 0.940548241, -0.263148129, 0.0860072598, -0.0331086293, 0.00700709829 },
        { 0.502390206, 0.745924115, -0.363232017, 0.176594675, -0.0851107091, 0.0283451285 },
        { 0.758834839, 0.399979323, -0.280851334, 0.156269446, -0.0788827389, 0.0358823091 } } },
    { 48000,
      4,
      { { 0.0799425542, 0.876294315, 0.148195326, -0.174917027, 0.10721761, -0.0500969663 },
        { 0.222069293, 0.927901626, -0.159253627, -0.00108528836, 0.0248019677, -0.0194391403 },
        { 0.440698087, 0.796431124, -0.321857303, 0.123498596, -0.0414185859, 0.00405250024 },
        { 0.685905099, 0.506410778, -0.311822653, 0.155824035, -0.0650297403, 0.0217579231 } } },
};

/** Samples of the fast rate. */
using Response = std::vector<double>;

Response convolve (const Response& a, const Response& b)
{
    Response result (a.size() + b.size() - 1);
    for (std::size_t i = 0; i < a.size(); ++i)
        for (std::size_t k = 0; k < b.size(); ++k)
            result[i + k] += a[i] * b[k];
    return result;
}

/** The one that was measured for the nearest rate. */
Response getLowPass (double sampleRate, std::size_t phases)
{
    const PhaseTaps* nearest = nullptr;
    for (const auto& filter : measured)
        if (filter.phases == phases &&
            (nearest == nullptr || std::abs (filter.rate - sampleRate) < std::abs (nearest->rate - sampleRate)))
            nearest = &filter;

    Response result;
    for (std::size_t i = 0; i < std::size (nearest->taps[0]); ++i)
        for (std::size_t phase = 0; phase < phases; ++phase)
            result.push_back (nearest->taps[phase][i]);
    return result;
}

/** Holds each sample until the next one, which leaves little around the multiples of the rate, and gives the treble
   that this takes in front. */
Response makeHold (std::size_t phases)
{
    constexpr double lift = 0.14;
    const double share = 1 / (double) phases;
    Response result (2 * phases, -lift * share);
    std::fill_n (result.begin(), phases, (1 + lift) * share);
    return result;
}

/** Takes the overtones that would fold back into the highest octave, where the measured low-pass is still half open. */
Response makeSteepEdge (std::size_t phases)
{
    constexpr double twoPi = 6.283185307179586, gap = 0.615 * twoPi, corner = 0.5 * twoPi, q = 1.2; // of the low rate
    FxBiquad filter;
    filter.designAnalog ((double) phases, { 1, 0, 1 / (gap * gap) }, { 1, 1 / (corner * q), 1 / (corner * corner) });

    Response result (6 * phases + 1); // by then it is silent
    result[0] = 1;
    for (auto& sample : result)
        sample = filter.process (sample);
    return result;
}
} // namespace

FxRateFilters::FxRateFilters (double lowRate, std::size_t phases)
{
    if (phases == 1)
    {
        up[0][0] = down[0][0] = 1;
        return;
    }

    const auto lowPass = getLowPass (lowRate, phases);
    const auto upwards = convolve (lowPass, makeHold (phases));
    const auto downwards = convolve (lowPass, makeSteepEdge (phases));
    for (std::size_t i = 0; i < upwards.size(); ++i)
        up[i / phases][i % phases] = upwards[i];
    for (std::size_t i = 0; i < downwards.size(); ++i)
        down[i / phases][phases - 1 - i % phases] = downwards[i] / (double) phases;
}
