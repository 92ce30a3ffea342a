#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

/** The slow swing behind vibratos, panners and moving filters. It counts in double precision: a float rounds each small
    step the same way, and the swing would leave the beat within minutes. */
class FxLfo
{
public:
    enum Kind : std::uint8_t
    {
        sine,
        triangle,
        ramp,
        square,        ///< width is the share of the time at the top
        shapedSine,    ///< shape 0 is a ramp, 1 a sine
        rampTriangle,  ///< shape 0 is a ramp, 1 a triangle
        trapezoid,     ///< shape 1 is a triangle, near 0 a square; width is the share of the time at the top
        roundTriangle, ///< the rounder the higher the shape
    };

    /** Any other number is the sine. */
    void setKind (int newKind) { kind = newKind >= 0 && newKind <= roundTriangle ? Kind (newKind) : sine; }
    /** The rate is that of advance(). */
    void setFrequency (double stepRate, double hz) { increment = std::clamp (hz / stepRate, 0.0, 1.0); }
    void setWidth (float newWidth) { width = newWidth; }
    void setShape (float newShape) { shape = newShape; }

    void reset() { phase = 0; }
    void advance()
    {
        phase += increment;
        if (phase > 1)
            phase -= 1;
    }

    /** The value from -1 to 1, now or for a tap that is some turns ahead. */
    float get() const { return evaluate ((float) phase); }
    float get (double ahead) const { return evaluate ((float) (phase + ahead - std::floor (phase + ahead))); }
    float getPhase() const { return (float) phase; }
    /** The way from one advance() to the next, in turns. */
    double getIncrement() const { return increment; }

private:
    float evaluate (float p) const;

    double phase = 0, increment = 0;
    float width = 0.5f, shape = 1;
    Kind kind = sine;
};
