#pragma once

#include <algorithm>
#include <array>

/** The light-dependent resistor of an optical compressor, for two channels. Light pulls the resistance down at once; in
    the dark it recovers slowly along a measured curve, from about 380 ohm towards 2.5 megohm. */
class Photoresistor
{
public:
    static constexpr int rowCount = 24;
    using Table = std::array<double, rowCount>;

    static constexpr double lightPerVolt = 0.01 * 0.0312479;

    /** The usual divider around the resistor: in parallel with a fixed one, against a series resistor. 1 in the dark.
     */
    static double dividerGain (double ohm)
    {
        const double parallel = 50000.0 * ohm / (ohm + 50000.0);
        return 2.36 * parallel / (parallel + 68000.0);
    }

    /** Builds the curve and puts both channels in the dark. */
    void prepare (double sampleRate, double ohmCoefficient = 1.0);

    double resistanceAt (int row) const { return resistances[(size_t) row]; }
    double getResistance (int channel) const { return channels[(size_t) channel].resistance; }

    /** Where a resistance lies on the curve. */
    struct Place
    {
        size_t upper;
        double weightBelow;

        double mix (const Table& table) const
        {
            return weightBelow * table[upper - 1] + (1.0 - weightBelow) * table[upper];
        }
    };

    Place findPlace (int channel)
    {
        // The resistance moves slowly: the row of the last sample is almost always the right one.
        auto& [r, row] = channels[(size_t) channel];
        while (row < rowCount - 1 && r > resistances[row])
            ++row;
        while (row > 1 && r <= resistances[row - 1])
            --row;
        return { row, std::clamp ((resistances[row] - r) * inverseWidths[row], 0.0, 1.0) };
    }

    /** One sample of light (0 is dark) and of recovery at `speed` times the curve's pace. */
    void expose (int channel, const Place& place, double light, double speed)
    {
        auto& r = channels[(size_t) channel].resistance;
        r = (1.0 - std::min (0.99, light * pull)) * r + speed * place.mix (rises);
    }

private:
    struct Channel
    {
        double resistance = 1e7;
        size_t row = rowCount - 1;
    };

    Table resistances{}, inverseWidths{}, rises{}; // rises in ohm per sample
    std::array<Channel, 2> channels;
    double pull = 1; ///< of the light in one sample; the cells are tuned at 44100 Hz
};
