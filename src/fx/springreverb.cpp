/*
 * A reverb of two springs, each a group of eight delay lines that feed back into each other.
 * process() collects a group of samples, and once the group is full, playTank() runs the springs
 * for one step at the lower tankRate; the pickups turn each step into a group of output samples
 * again. In a step, the last outputs of the lines are mixed with the new input, two lines of each
 * spring pass through the dispersion, and runLines() stores and reads. prepare() lays out the
 * memory, reset() puts the places at its starts, and design() needs the lengths and tankRate from
 * prepare().
 */
#include "fx/springreverb.h"

#include "dsp/fourlanes.h"
#include "fx/fxmixlaw.h"
#include "fx/fxratescale.h"

namespace
{
// A filter of second order, with its numbers scaled so that the output itself has the factor 1.
// The signs are those of a denominator: a1 and a2 are subtracted.
struct Section
{
    double b0, b1, b2, a1, a2;
};

/** Delays each frequency by another time. */
constexpr Section pass (double a1, double a2) { return { a2, a1, 1, a1, a2 }; }
/** Takes a narrow band out. */
constexpr Section cut (double b0, double b1, double b2, double a2) { return { b0, b1, b2, b1, a2 }; }

// The dispersion along the springs: a row is a section, a column one of the four chains.
constexpr Section chainSections[SpringDispersion::sections][SpringDispersion::chains] = {
    { pass (-1.99016902, 0.990230401), cut (0.999527774, -1.99729878, 0.999210958, 0.998738733),
      pass (-1.9890549, 0.989150758), cut (0.999495246, -1.99700654, 0.999156607, 0.998651854) },
    { pass (-1.81896562, 0.879875288), cut (0.999023851, -1.99465545, 0.998368953, 0.997392804),
      pass (-1.84214158, 0.891554698), cut (0.998975158, -1.99424508, 0.998287592, 0.997262751) },
    { pass (-1.83233253, 0.924997558), cut (0.999170348, -1.99333393, 0.998613735, 0.997784083),
      pass (-1.85798301, 0.932617061), cut (0.999449438, -1.99336375, 0.998721126, 0.998170563) },
    { pass (-1.81836749, 0.94194051), pass (-1.83166589, 0.95614264), pass (-1.85783715, 0.960222696),
      pass (-1.85783715, 0.960222696) },
    { pass (-1.80236256, 0.951923187), pass (-1.81107215, 0.961355505), pass (-1.83973643, 0.964761645),
      pass (-1.83973643, 0.964761645) },
    { pass (-1.78494968, 0.958463094), pass (-1.79115101, 0.965267246), pass (-1.82338837, 0.968327364),
      pass (-1.82338837, 0.968327364) },
    { pass (-1.76747183, 0.963162259), pass (-1.77213567, 0.968342461), pass (-1.81022628, 0.971336296),
      pass (-1.81022628, 0.971336296) },
    { pass (-1.75195502, 0.968898214), pass (-1.75516657, 0.972507448), pass (-1.79931608, 0.976569254),
      pass (-1.79931608, 0.976569254) },
    { pass (-1.73626111, 0.972882078), pass (-1.73861875, 0.975561022), pass (-1.7862417, 0.979028162),
      pass (-1.7862417, 0.979028162) },
    { pass (-1.72139576, 0.975859126), pass (-1.72399715, 0.97884506), pass (-1.77318767, 0.980929828),
      pass (-1.77318767, 0.980929828) },
    { pass (-1.70797293, 0.978204466), pass (-1.7100437, 0.980602868), pass (-1.76045555, 0.982459043),
      pass (-1.76045555, 0.982459043) },
    { pass (-1.69364897, 0.980032429), pass (-1.69534166, 0.982011342), pass (-1.74699911, 0.9836841),
      pass (-1.74699911, 0.9836841) },
    { pass (-1.68068847, 0.981561461), pass (-1.68209834, 0.983223715), pass (-1.73549515, 0.984765668),
      pass (-1.73549515, 0.984765668) },
    { pass (-1.66901324, 0.983353363), pass (-1.6701404, 0.984692816), pass (-1.72517813, 0.986087424),
      pass (-1.72517813, 0.986087424) },
    { pass (-1.65674284, 0.984770294), pass (-1.65794526, 0.986210791), pass (-1.71438483, 0.987152546),
      pass (-1.71438483, 0.987152546) },
    { pass (-1.64622807, 0.986880117), pass (-1.64711013, 0.9879447), pass (-1.70401202, 0.989001022),
      pass (-1.70401202, 0.989001022) },
    { pass (-1.63539078, 0.987977429), pass (-1.63611933, 0.98886305), pass (-1.69387481, 0.989822399),
      pass (-1.69387481, 0.989822399) },
    { pass (-1.62588044, 0.989096806), pass (-1.62647158, 0.989819999), pass (-1.68496606, 0.990684199),
      pass (-1.68496606, 0.990684199) },
    { pass (-1.61629912, 0.990311421), pass (-1.61675983, 0.990878747), pass (-1.67598825, 0.991642045),
      pass (-1.67598825, 0.991642045) },
    { pass (-1.60809532, 0.991509973), pass (-1.60844547, 0.99194361), pass (-1.66829622, 0.992609726),
      pass (-1.66829622, 0.992609726) },
};

// What the driver and the pickup leave of the sound.
constexpr Section voicingSections[] = {
    { 0.967814756, -1.93562951, 0.967814756, -1.93461343, 0.93664559 },
    { 0.44844613, -0.611099147, 0.233022981, -1.58820735, 0.658577316 },
    { 0.133352143, 0.160773805, 0.0768985776, -1.20563345, 0.576657981 },
    { 0.953586978, -1.25099152, 0.9025383, -1.25099152, 0.856125278 },
    { 0.678757317, -0.225335968, 0.557752236, -0.225335968, 0.236509553 },
    { 1.02318654, -1.06709225, 0.897528758, -1.06709225, 0.920715299 },
    { 1.01901618, -1.56723057, 0.834098407, -1.56723057, 0.85311459 },
    { 1.18177955, 0.525460393, 0.452930709, 0.525460393, 0.634710264 },
};

// Milliseconds of the two halves, and the share of each line.
constexpr double halves[] = { 28.8, 37.2 };
constexpr double shares[] = { 0.465, 0.5, 0.535, 0.515, 1.573, 1.773, 2.113, 2.413,
                              0.455, 0.5, 0.545, 0.53,  1.413, 1.613, 1.873, 2.373 };

/** Lines without damping. */
constexpr bool isBright (int line) { return line % 8 == 0 || line % 8 == 3; }

// Two equal inputs of 1 make a sum of 2 and so enter with 0.707.
constexpr double loudness = 0.70710678 * 0.5; // of the sum of both inputs
} // namespace

/** The same numbers, side by side for the four chains. Sections that only delay have two numbers, and float is fine
   enough for them. */
struct SpringSections
{
    struct Cut
    {
        SpringDispersion::Lanes b0, b1, b2, a1, a2;
    };
    struct Delay
    {
        // Aligned to 16 bytes because Four::load() takes all four chains at once.
        alignas (16) float a1[SpringDispersion::chains], a2[SpringDispersion::chains];
    };
    std::array<Cut, SpringDispersion::cuts> cuts{};
    std::array<Delay, SpringDispersion::sections - SpringDispersion::cuts> delays{};

    // Turns the table from one section per chain into one number for all chains. The delays keep
    // only a1 and a2, so a cut() may stand only in the first `cuts` rows.
    constexpr SpringSections()
    {
        for (size_t k = 0; k < SpringDispersion::chains; ++k)
        {
            for (size_t i = 0; i < cuts.size(); ++i)
            {
                const auto& section = chainSections[i][k];
                cuts[i].b0[k] = section.b0;
                cuts[i].b1[k] = section.b1;
                cuts[i].b2[k] = section.b2;
                cuts[i].a1[k] = section.a1;
                cuts[i].a2[k] = section.a2;
            }
            for (size_t i = 0; i < delays.size(); ++i)
            {
                delays[i].a1[k] = (float) chainSections[cuts.size() + i][k].a1;
                delays[i].a2[k] = (float) chainSections[cuts.size() + i][k].a2;
            }
        }
    }
};
static constexpr SpringSections dispersionSections;

SpringDispersion::Lanes SpringDispersion::process (const Lanes& input)
{
    auto cut = input;
    for (size_t i = 0; i < cutMemory.size(); ++i)
    {
        auto& [one, two] = cutMemory[i];
        const auto& section = dispersionSections.cuts[i];
        for (size_t k = 0; k < chains; ++k)
        {
            const double x = cut[k], y = section.b0[k] * x + one[k];
            one[k] = section.b1[k] * x - section.a1[k] * y + two[k];
            two[k] = section.b2[k] * x - section.a2[k] * y;
            cut[k] = y;
        }
    }

    // In a pass() the numbers b0, b1 and b2 are a2, a1 and 1. So a1 is needed just once, for the
    // difference of input and output, and b2 needs no multiplication.
    const auto delay = [this] (size_t i, Four x)
    {
        auto& [one, two] = memory[i];
        const auto& section = dispersionSections.delays[i];
        const Four a1 = Four::load (section.a1), a2 = Four::load (section.a2), y = a2 * x + Four::load (one);
        (a1 * (x - y) + Four::load (two)).store (one);
        (x - a2 * y).store (two);
        return y;
    };

    // Each section waits for the one in front. So the second half works on the sample before, side by side with the
    // first one.
    constexpr size_t half = (sections - cuts) / 2;
    // The loop covers two equal halves and the last call the one section left over, so the number
    // of delays has to be odd: 17 make two halves of 8 and the one at index 16.
    alignas (16) float lanes[chains];
    std::copy (cut.begin(), cut.end(), lanes);
    Four x = Four::load (lanes), y = Four::load (halfway);
    for (size_t i = 0; i < half; ++i)
    {
        x = delay (i, x);
        y = delay (half + i, y);
    }
    // Only now, after the old value has gone into y, may the first half's result replace it. This
    // makes the dispersion one sample later than its sections alone.
    x.store (halfway);
    delay (2 * half, y).store (lanes);

    Lanes output;
    std::copy (std::begin (lanes), std::end (lanes), output.begin());
    return output;
}

template <typename T>
void SESP_SpringReverb<T>::reset()
{
    std::fill (memory.begin(), memory.end(), T (0));
    // prepare() moves the starts but not the places, so a reset has to come between it and the
    // next sample.
    places = starts;
    outputs = {};
    voicing = {};
    dispersion.reset();
    driver.reset();
    for (auto& pickup : pickups)
        pickup.reset();
    played = heard[0] = heard[1] = {};
    phase = 0;
    // At 1 the input enters with its full level; below that, playTank() fades it in.
    awake = 1;
}

template <typename T>
void SESP_SpringReverb<T>::prepare()
{
    const double rate = (double) this->getSampleRate();
    phases = (std::size_t) getRateScale (rate);
    tankRate = rate / (double) phases;
    const FxRateFilters filters (tankRate, phases);
    driver.design (filters);
    for (auto& pickup : pickups)
        pickup.design (filters);

    int end = 0;
    for (int i = 0; i < lines; ++i)
    {
        starts[i] = end;
        lengths[i] = std::max (1, (int) (T (tankRate) * T (halves[i / 8]) * T (0.001) * T (shares[i])));
        end += lengths[i];
    }
    memory.assign ((size_t) end, T (0));
}

template <typename T>
void SESP_SpringReverb<T>::design()
{
    if (!decay.hasChanged() && !damping.hasChanged())
        return;

    // A decay of 0 lasts 1 second, one of 1 lasts 5.4 seconds. The lower limit keeps the division
    // below from reaching zero or turning the gain into a boost.
    const double seconds = std::max (1 + 4.4 * (double) decay.get(), 0.05); // until 60 dB are gone
    const double pole = std::exp (-6.283185307179586 * std::max ((double) damping.get(), 0.0) / tankRate);
    for (int i = 0; i < lines; ++i)
    {
        // What is left after one pass, so that short and long lines fade equally fast. With 642
        // samples, 1 second and 48000 Hz it is 0.912, or 0.8 dB less on each of about 75 passes,
        // which makes 60 dB.
        const double gain = std::pow (10.0, -3 * lengths[i] / (seconds * tankRate));
        poles[i] = T (isBright (i) ? 0 : pole);
        // The factor 1 - pole makes up for the filter in runLines(), which would otherwise raise
        // low frequencies by 1 / (1 - pole) and could let the tail grow.
        gains[i] = T (isBright (i) ? gain : (1 - pole) * gain);
    }
}

template <typename T>
double SESP_SpringReverb<T>::processVoicing (double x)
{
    for (size_t i = 0; i < voicing.size(); ++i)
    {
        // The sections run in a row, each one fed with the output of the one before, and keep two
        // numbers of memory each.
        const auto& section = voicingSections[i];
        const double y = section.b0 * x + voicing[i].one;
        voicing[i].one = section.b1 * x - section.a1 * y + voicing[i].two;
        voicing[i].two = section.b2 * x - section.a2 * y;
        x = y;
    }
    return x;
}

/** Writes the next sample of each line and takes the oldest one. */
template <typename T>
void SESP_SpringReverb<T>::runLines (const Lines& inputs)
{
    Lines taps;
    for (int i = 0; i < lines; ++i)
    {
        memory[(size_t) places[i]] = inputs[i];
        // Stepping on before reading gives the sample from length - 1 calls ago. The feedback uses
        // it in the next step, so a full turn takes exactly the line's length.
        if (++places[i] == starts[i] + lengths[i])
            places[i] = starts[i];
        taps[i] = memory[(size_t) places[i]];
    }
    for (int i = 0; i < lines; ++i)
        outputs[i] = gains[i] * taps[i] + poles[i] * outputs[i];
}

template <typename T>
void SESP_SpringReverb<T>::process (T& left, T& right)
{
    played[phase] = left + right;
    // With groups of 2, the second sample runs the tank and hears the first of its two results at
    // once; the other one follows with the next call. The sound is thus late by one sample less
    // than a group.
    if (++phase == phases)
    {
        phase = 0;
        playTank (driver.process (played));
    }

    // At a width of 0 both sides hear a + b alike; at 1 each one hears the other spring at half
    // level.
    const T blend = 1 - T (0.5) * width.get(), a = heard[0][phase], b = heard[1][phase];
    const auto law = FxMixLaw<T>::linear (dryWet.get());
    left = law.mix (left, a + blend * b);
    right = law.mix (right, b + blend * a);
}

template <typename T>
void SESP_SpringReverb<T>::playTank (T x)
{
    // Three turns of the lines into each other. Each keeps the energy as it is, so only the gains make the tail end.
    constexpr T C1 = T (0.98868), S1 = T (0.15), C2 = T (0.3), S2 = T (0.9539), C3 = T (0.2), S3 = T (0.97979);

    double input = loudness * double (x);
    if (awake < 1)
    {
        // A smooth curve without corners at its ends, which passes 0.5 at half the way. Only the
        // input is faded, so a tail that is still in the lines goes on.
        input *= awake * awake * (3 - 2 * awake);
        awake = std::min (1.0, awake + 1 / (fxGlide * tankRate));
    }
    const T driven = T (processVoicing (input));
    Lines inputs;
    SpringDispersion::Lanes sources;
    for (int spring = 0; spring < 2; ++spring)
    {
        const T* const s = outputs.data() + 8 * spring;
        T* const in = inputs.data() + 8 * spring;
        // Half the sum of four lines, not a quarter: subtracting it mirrors them and keeps their
        // energy. 1, 0, 0, 0 becomes 0.5, -0.5, -0.5, -0.5, whose squares add up to 1 again.
        const T mean = T (0.5) * (s[4] + s[5] + s[6] + s[7]);
        const T p4 = s[4] - mean, p5 = s[5] - mean, p6 = s[6] - mean, p7 = s[7] - mean;

        // The turns pair line inputs 0 with 6, 1 with 2 and 3 with 5, and the squares of C and S
        // add up to 1 in each pair. Changing one sign or number alone would let the tail grow or
        // die early. New sound enters each spring only here.
        in[0] = C3 * p7 - S3 * s[1] + driven;
        in[1] = C1 * s[3] - S1 * s[0];
        in[2] = C1 * s[0] + S1 * s[3];
        in[3] = C2 * p4 - S2 * s[2];
        in[4] = p5;
        in[5] = S2 * p4 + C2 * s[2];
        in[6] = C3 * s[1] + S3 * p7;
        in[7] = p6;
        sources[2 * spring] = (double) in[0];
        sources[2 * spring + 1] = (double) in[3];
    }

    // At 0 the dispersion is skipped to save its work. Its memory is cleared once on the way
    // there, so that no old sound comes out when the setting is raised again.
    if (const T share = diffusion.get(); share > 0)
    {
        const auto dispersed = dispersion.process (sources);
        for (int i = 0; i < SpringDispersion::chains; ++i)
        {
            T& in = inputs[8 * (i / 2) + 3 * (i % 2)];
            in += share * (T (dispersed[i]) - in);
        }
        isDispersing = true;
    }
    else if (std::exchange (isDispersing, false))
        dispersion.reset();
    runLines (inputs);
    // Each spring is heard at its third line alone. This has to follow runLines(), which renews
    // the outputs.
    heard[0] = pickups[0].process (outputs[2]);
    heard[1] = pickups[1].process (outputs[10]);
}

template class SESP_SpringReverb<float>;
template class SESP_SpringReverb<double>;
