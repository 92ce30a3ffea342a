/*
 * Fits filter settings to a response in dB by damped least squares. Fit gathers the free settings
 * as pointers and changes them in place, so each trial is written straight to where the sections
 * point. FreeSection::respond gives the response of one section, and the sum over the sections is
 * compared with the target. fitSections runs the fit from several starts and leaves the best
 * settings behind.
 */
#include "ampmodels/sectionfit.h"

#include <Eigen/Dense>

namespace
{
constexpr double lowestHeard = 80, highestHeard = 8000;

// Steps of a third of an octave: 26 frequencies from 40 Hz to about 12902 Hz. A target needs a
// value for each, in this order.
std::vector<double> makeFrequencies()
{
    std::vector<double> frequencies;
    for (double hz = 40; hz < 13000; hz *= std::pow (2.0, 1.0 / 3))
        frequencies.push_back (hz);
    return frequencies;
}

// The margin of a tenth keeps 80 Hz in despite rounding, and also 8127 Hz, the last step before
// 10240 Hz. Points outside count a quarter, which is a sixteenth once squared.
double weigh (double hz) { return hz < lowestHeard * 0.9 || hz > highestHeard * 1.1 ? 0.25 : 1; }

struct Parameter
{
    double* value;
    double low, high;
    bool logarithmic;
    double neutral, stiffness; // pulls what the response doesn't decide

    // Frequencies are searched in octaves, so that a step means the same at 100 Hz as at 5 kHz.
    // They must be above zero for this.
    double get() const { return logarithmic ? std::log2 (*value) : *value; }
    void set (double v) const { *value = std::clamp (logarithmic ? std::exp2 (v) : v, low, high); }
};

class Fit
{
public:
    Fit (std::span<const FreeSection> s, std::span<const double> t) : sections (s), target (t)
    {
        for (const auto& section : sections)
        {
            // The frequency found at the start is the neutral one. The pull is weak: an octave
            // away from it adds a residual of only 0.02.
            if (section.frequency != nullptr)
                parameters.push_back (
                    { section.frequency, section.lowest, section.highest, true, std::log2 (*section.frequency), 0.02 });
            // A plain gain is free within 200 dB either way and isn't pulled. The gain of a shelf
            // keeps to its limits and is drawn towards 0 dB, so that a shelf the target doesn't
            // need goes flat.
            if (section.gainDb != nullptr)
                parameters.push_back ({ section.gainDb, section.kind == FreeSection::gain ? -200.0 : section.deepest,
                                        section.kind == FreeSection::gain ? 200.0 : section.strongest, false, 0,
                                        section.kind == FreeSection::gain ? 0 : 0.01 });
        }
    }

    double run()
    {
        const int n = (int) parameters.size();
        double damping = 0.01;
        auto residuals = getResiduals();
        for (int step = 0; step < 60 && damping < 1e6; ++step)
        {
            Eigen::MatrixXd jacobian (residuals.size(), n);
            for (int i = 0; i < n; ++i)
            {
                const auto& p = parameters[(size_t) i];
                // Nudges downwards near the upper limit, since set() would clamp a nudge upwards
                // and the slope would come out too small.
                const double kept = *p.value, at = p.get(),
                             nudge = at + 0.01 < (p.logarithmic ? std::log2 (p.high) : p.high) ? 0.01 : -0.01;
                p.set (at + nudge);
                jacobian.col (i) = (getResiduals() - residuals) / nudge;
                *p.value = kept;
            }
            const Eigen::MatrixXd normal = jacobian.transpose() * jacobian;
            const Eigen::VectorXd gradient = jacobian.transpose() * residuals;
            Eigen::MatrixXd damped = normal;
            // The small constant keeps the diagonal above zero for a setting that changes nothing
            // at the moment, so that the system can still be solved.
            damped.diagonal() += damping * (normal.diagonal() + Eigen::VectorXd::Constant (n, 1e-6));
            const Eigen::VectorXd move = damped.ldlt().solve (-gradient);

            std::vector<double> kept;
            for (int i = 0; i < n; ++i)
            {
                const auto& p = parameters[(size_t) i];
                kept.push_back (*p.value);
                // One step goes at most six octaves or 6 dB, as the slopes hold only near the
                // point where they were taken.
                p.set (p.get() + std::clamp (move (i), -6.0, 6.0));
            }
            const auto next = getResiduals();
            if (next.squaredNorm() < residuals.squaredNorm())
            {
                const bool done = residuals.squaredNorm() - next.squaredNorm() < 1e-7;
                residuals = next;
                damping *= 0.3;
                if (done)
                    break;
            }
            else
            {
                // A step that doesn't help is taken back and tried again shorter, with more
                // damping. Twelve failures in a row from the start bring the damping from 0.01
                // past 1e6 and end the search.
                for (int i = 0; i < n; ++i)
                    *parameters[(size_t) i].value = kept[(size_t) i];
                damping *= 5;
            }
        }
        return residuals.squaredNorm();
    }

    // The deviation in plain dB, without the pulls and without the points of lower weight, so it
    // isn't the error that run() minimises.
    double getLargestDeviation() const
    {
        double largest = 0;
        const auto frequencies = getFitFrequencies();
        for (size_t i = 0; i < frequencies.size(); ++i)
            if (weigh (frequencies[i]) == 1)
                largest = std::max (largest, std::abs (respond (frequencies[i]) - target[i]));
        return largest;
    }

    std::vector<double> getValues() const
    {
        std::vector<double> values;
        for (const auto& p : parameters)
            values.push_back (*p.value);
        return values;
    }

    void setValues (const std::vector<double>& values) const
    {
        for (size_t i = 0; i < values.size(); ++i)
            *parameters[i].value = values[i];
    }

private:
    double respond (double hz) const
    {
        double dB = 0;
        for (const auto& section : sections)
            dB += section.respond (hz);
        return dB;
    }

    // One row for each frequency, then one for each setting with its pull. The Jacobian relies on
    // this order staying the same between calls.
    Eigen::VectorXd getResiduals() const
    {
        const auto frequencies = getFitFrequencies();
        Eigen::VectorXd residuals (frequencies.size() + parameters.size());
        for (size_t i = 0; i < frequencies.size(); ++i)
            residuals ((int) i) = weigh (frequencies[i]) * (respond (frequencies[i]) - target[i]);
        for (size_t i = 0; i < parameters.size(); ++i)
            residuals ((int) (frequencies.size() + i)) =
                parameters[i].stiffness * (parameters[i].get() - parameters[i].neutral);
        return residuals;
    }

    std::span<const FreeSection> sections;
    std::span<const double> target;
    std::vector<Parameter> parameters;
};
} // namespace

double FreeSection::respond (double hz) const
{
    // The corner of a low-pass stands in kHz, the others in Hz.
    const double r = frequency != nullptr ? hz / (*frequency * (kind == lowPass ? 1000 : 1)) : 0;
    const double g = gainDb != nullptr ? std::pow (10.0, *gainDb / 20) : 1;
    // Squared magnitudes of first-order filters, hence 10 times the logarithm below. At the corner
    // r is 1, so a high-pass gives 1/2, or about -3 dB.
    const auto power = [&]
    {
        switch (kind)
        {
            case highPass:
                return r * r / (1 + r * r);
            case lowPass:
                return 1 / (1 + r * r);
            case lowShelf:
                return (r * r + g * g) / (r * r + 1);
            case highShelf:
                return (g * g * r * r + 1) / (r * r + 1);
            case gain:
                break;
        }
        return g * g;
    };
    return 10 * std::log10 (power());
}

std::span<const double> getFitFrequencies()
{
    static const auto frequencies = makeFrequencies();
    return frequencies;
}

double fitSections (std::span<const FreeSection> sections, std::span<const double> targetDb)
{
    // From a few starts, because a shelf can end on either side of a bend.
    Fit fit (sections, targetDb);
    const auto start = fit.getValues();
    double best = 1e30;
    std::vector<double> bestValues = start;
    // Only shelves move between the starts: one at 200 Hz is tried from 200, 50, 800 and 2400 Hz,
    // within its limits. The neutral values remain those of the first start, because the Fit is
    // made once.
    for (const double scale : { 1.0, 0.25, 4.0, 12.0 })
    {
        fit.setValues (start);
        for (const auto& section : sections)
            if (section.kind == FreeSection::lowShelf || section.kind == FreeSection::highShelf)
                *section.frequency = std::clamp (*section.frequency * scale, section.lowest, section.highest);
        if (const double error = fit.run(); error < best)
        {
            best = error;
            bestValues = fit.getValues();
        }
    }
    // The last run has left its own values in the record, so the best ones must go back before the
    // deviation is measured.
    fit.setValues (bestValues);
    return fit.getLargestDeviation();
}
