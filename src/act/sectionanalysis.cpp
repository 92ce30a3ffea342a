#include "act/sectionanalysis.h"

#include "common/numbers.h"
#include "dsp/fftreal.h"
#include <complex>
#include <limits>
#include <numbers>
#include <numeric>

namespace
{
/** What is softer says more about the room. */
constexpr double softestDb = -30.0;

double toDb (double power) { return 10.0 * std::log10 (power); }

/** The sample of the answer at which the playing begins: nowhere else do both fit so well, though the answer is bent
   and may be turned over. */
int findPlaying (const alignedbuffer<float>& played, const alignedbuffer<float>& answer)
{
    const int size = nextPowerOfTwo (played.length() + answer.length()), half = size / 2;
    ffft::FFTReal<float> fft (size);
    alignedbuffer<float> padded (size), a (size), b (size);
    std::copy (played.begin(), played.end(), padded.begin());
    fft.doFft (a.data(), padded.data());
    padded.fill (0.0f);
    std::copy (answer.begin(), answer.end(), padded.begin());
    fft.doFft (b.data(), padded.data());

    // The correlation of both for every delay
    b[0] *= a[0];
    b[half] *= a[half];
    for (int i = 1; i < half; ++i)
    {
        const std::complex<float> product =
            std::complex (b[i], b[half + i]) * std::conj (std::complex (a[i], a[half + i]));
        b[i] = product.real();
        b[half + i] = product.imag();
    }
    fft.doIfft (b.data(), padded.data());

    const auto best =
        std::max_element (padded.begin(), padded.end(), [] (float x, float y) { return std::abs (x) < std::abs (y); });
    const int delay = (int) (best - padded.begin());
    return delay < answer.length() ? delay : delay - size;
}
} // namespace

sectionanalysis::sectionanalysis (const alignedbuffer<float>& played, const alignedbuffer<float>& answer,
                                  double sampleRate)
    : answered (measure (answer, findPlaying (played, answer), played.length(), sampleRate))
{
    for (const auto& bands : measure (played, 0, played.length(), sampleRate))
        playedDb.push_back (toDb (std::accumulate (bands.begin(), bands.end(), 0.0)));
    if (!playedDb.empty())
        for (const double loudest = *std::max_element (playedDb.begin(), playedDb.end()); auto& dB : playedDb)
            dB -= loudest;
}

/** Frames that overlap, from a sample that may lie before the sound. What is missing is silent. */
std::vector<sectionanalysis::Bands> sectionanalysis::measure (const alignedbuffer<float>& sound, int first, int length,
                                                              double sampleRate)
{
    const int size = nextPowerOfTwo (std::max (2, (int) std::floor (sampleRate * 5.0 / 63.0) - 1));
    alignedbuffer<float> frame (size), transform (size);
    ffft::FFTReal<float> fft (size);
    std::vector<Bands> moments;
    for (int start = first; start + size <= first + length; start += size / 4)
    {
        for (int i = 0; i < size; ++i)
        {
            const bool isThere = start + i >= 0 && start + i < sound.length();
            const double window = 0.5 - 0.5 * std::cos (2.0 * std::numbers::pi * i / size);
            frame[i] = isThere ? sound[start + i] * (float) window : 0.0f;
        }
        fft.doFft (transform.data(), frame.data());

        auto& bands = moments.emplace_back();
        for (int band = 0; band < bandCount; ++band)
        {
            const auto findBin = [&] (int edge)
            { return std::min (size / 2, (int) std::ceil (80.0 * std::exp2 (edge / 3.0) * size / sampleRate)); };
            for (int i = findBin (band); i < findBin (band + 1); ++i)
                bands[(size_t) band] += std::norm (std::complex<double> (transform[i], transform[size / 2 + i]));
        }
    }
    return moments;
}

double sectionanalysis::compareDynamics (const sectionanalysis& other) const
{
    // In the same tone: the pick is heard more through a bright loudspeaker.
    Bands tone{}, otherTone{}, correction{};
    const size_t count = std::min (answered.size(), other.answered.size());
    for (size_t i = 0; i < count; ++i)
        for (size_t band = 0; band < bandCount; ++band)
        {
            tone[band] += answered[i][band];
            otherTone[band] += other.answered[i][band];
        }
    for (size_t band = 0; band < bandCount; ++band)
        correction[band] = tone[band] > 0.0 ? otherTone[band] / tone[band] : 0.0;

    struct Moment
    {
        double played, here, there;
    };
    std::vector<Moment> moments;
    Moment mean{};
    for (size_t i = 0; i < count; ++i)
    {
        const double here = std::inner_product (correction.begin(), correction.end(), answered[i].begin(), 0.0);
        const double there = std::accumulate (other.answered[i].begin(), other.answered[i].end(), 0.0);
        if (!(playedDb[i] > softestDb && here > 0.0 && there > 0.0))
            continue;
        const auto& moment = moments.emplace_back (Moment{ playedDb[i], toDb (here), toDb (there) });
        mean.played += moment.played;
        mean.here += moment.here;
        mean.there += moment.there;
    }
    const auto total = (double) moments.size();
    double here = 0.0, there = 0.0;
    for (const auto& moment : moments)
    {
        const double played = moment.played - mean.played / total;
        here += played * (moment.here - mean.here / total);
        there += played * (moment.there - mean.there / total);
    }
    return there > 0.0 ? std::max (here, 0.001 * there) / there : std::numeric_limits<double>::quiet_NaN();
}
