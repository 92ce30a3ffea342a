/*
 * Turns a table of recovery levels into the tables that findPlace() and expose() read for each
 * sample: resistances, the slopes between them and the inverse widths for interpolation.
 */
#include "dsp/photoresistor.h"

#include "common/decibels.h"

namespace
{
/** Time after the light went off, and level of a divider against 6400 ohm. */
struct RecoveryPoint
{
    double milliseconds, dB;
};

constexpr RecoveryPoint recovery[Photoresistor::rowCount]{
    { 0, -0.5 },      { 10, -1.32 },    { 20, -2.16 },     { 30, -3.05 },    { 40, -4.0 },      { 50, -4.94 },
    { 100, -9.19 },   { 150, -12.66 },  { 200, -15.5 },    { 300, -19.87 },  { 500, -25.7 },    { 1000, -33.7 },
    { 1500, -38.2 },  { 2000, -41.33 }, { 2500, -43.57 },  { 3000, -45.17 }, { 4000, -47.33 },  { 5000, -48.65 },
    { 6000, -49.51 }, { 8000, -50.5 },  { 10000, -51.12 }, { 12000, -51.3 }, { 15000, -51.69 }, { 20000, -51.8 },
};
} // namespace

void Photoresistor::prepare (double sampleRate, double ohmCoefficient)
{
    for (size_t k = 0; k < rowCount; ++k)
    {
        // A level of -0.5 dB is a gain of 0.944, and 6400 * 0.056 / 0.944 gives about 379 ohm.
        const double gain = decibels::toGain (recovery[k].dB);
        resistances[k] = ohmCoefficient * 6400.0 * (1.0 - gain) / gain;
        if (k > 0)
        {
            const double samples = sampleRate * 0.001 * (recovery[k].milliseconds - recovery[k - 1].milliseconds);
            rises[k] = (resistances[k] - resistances[k - 1]) / samples;
            inverseWidths[k] = 1.0 / (resistances[k] - resistances[k - 1]);
        }
    }
    // The first row has no predecessor. Left at 0, its rise would hold a resistance at the bottom
    // of the curve there for ever.
    rises[0] = rises[1];
    pull = 44100.0 / sampleRate;
    channels = {};
}
