/*
 * Sets a fourth-order filter from a table of analogue networks whose coefficients depend on a pot.
 * The mode and two switches choose the network, the taper turns the knob position into the pot's
 * share t, and each coefficient is a quadratic in t. The finished network goes to setNetwork()
 * together with the rate.
 */
#include "amps/simulation/drivesection.h"

#include "amps/simulation/tonestackcoefs.h"

namespace
{
/** a t^2 + b t + c of the share t of the pot. */
struct Quadratic
{
    // The zeros let {} in the table stand for a power of s that is absent.
    double a = 0, b = 0, c = 0;

    double operator() (double t) const { return (a * t + b) * t + c; }
};

struct DriveNetwork
{
    // Entries left out at the end of a list are zero too, so the networks without bright have no
    // s^4 term.
    Quadratic numerator[5], denominator[5]; // of s^0 to s^4
};

// With c = 0 this is 0 at t = 0 and 0.0517 at t = 0.5. All numerators vanish at t = 0, so the pot
// turned down silences the section.
constexpr Quadratic pass{ 0, 0.1034, 0 };
constexpr Quadratic top{ -1.562374e-05, 1.7186114e-05, 0 };
// Negative for t from 0 to 1, as are the bright numerators above t = 0; the signs cancel, so
// change them only together.
constexpr Quadratic brightBase{ 45994.99374, -72212.14018, -23088.23529 };

// By bright switch + 2 x bottom switch, the second channel behind the first.
constexpr DriveNetwork networks[]{
    { { {}, {}, pass },
      { { -4436.39656, 6965.142598, 2226.950355 },
        { -476.7054987, 746.957633, 238.7156028 },
        { -0.3464197099, 0.3918099276, 0.11374 },
        top } },
    { { {}, {}, { 0, -1.072014706, 0 }, { 7.2897e-05, -8.3612859e-05, 0 } },
      { brightBase,
        { 4944.931362, -7746.670897, -2475.509908 },
        { 3.87167794, -4.327506003, -1.242289918 },
        { 0.000253934553, -0.0002796841515, -3.7687749e-06 },
        { 5.176926249e-10, -5.694618874e-10, 0 } } },
    { { {}, {}, pass },
      { { -2661.837936, 4179.085559, 1336.170213 },
        { -293.1304065, 458.7447382, 146.6089362 },
        { -0.3375551766, 0.3778926103, 0.11374 },
        top } },
    { { {}, {}, { 0, -1.786691176, 0 }, { 0.000121495, -0.000139354765, 0 } },
      { brightBase,
        { 5067.737995, -7929.317017, -2533.906966 },
        { 6.119172033, -6.801165112, -2.029758073 },
        { 0.0004178392727, -0.0004599866863, -6.2812915e-06 },
        { 8.628210415e-10, -9.491031457e-10, 0 } } },
    { { {}, {}, pass },
      { { -6654.594839, 10447.7139, 3340.425532 },
        { -706.174364, 1107.223751, 353.8489362 },
        { -0.3575003766, 0.4092065743, 0.11374 },
        top } },
    { { {}, {}, { 0, -0.7146764706, 0 }, { 4.8598e-05, -5.5741906e-05, 0 } },
      { brightBase,
        { 4883.528045, -7655.347837, -2446.311378 },
        { 2.747930894, -3.090676449, -0.8485558406 },
        { 0.0001719821932, -0.0001895328841, -2.5125166e-06 },
        { 3.451284166e-10, -3.796412583e-10, 0 } } },
    { { {}, {}, pass },
      { { -3327.29742, 5223.856949, 1670.212766 },
        { -361.9710661, 566.8245738, 181.1489362 },
        { -0.3408793766, 0.3831116043, 0.11374 },
        top } },
    { { {}, {}, { 0, -1.429352941, 0 }, { 9.7196e-05, -0.000111483812, 0 } },
      { brightBase,
        { 5006.334678, -7837.993957, -2504.708437 },
        { 4.995424987, -5.564335558, -1.636023995 },
        { 0.0003358869129, -0.0003698354189, -5.0250332e-06 },
        { 6.902568332e-10, -7.592825165e-10, 0 } } },
};
} // namespace

void DriveSectionWithMillerRolloff::design (double gainPosition, int mode, bool bright, bool bottom)
{
    // Any other mode keeps the network set before.
    if (mode != 0 && mode != 4 && mode != 8)
        return;

    // Mode 4 with both switches on gives 4 + 1 + 2 = 7. Mode 8 ignores the switches and takes
    // entry 4.
    const auto& source = networks[mode == 8 ? 4 : size_t (mode + (bright ? 1 : 0) + (bottom ? 2 : 0))];
    const double t = interpolateBreakpoints (getStackTaper (6), gainPosition);
    AnalogNetwork<4> network;
    for (size_t i = 0; i < 5; ++i)
    {
        network.numerator[i] = source.numerator[i](t);
        network.denominator[i] = source.denominator[i](t);
    }
    setNetwork (network, rate);
}
