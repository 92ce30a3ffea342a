/*
 * Measures filters inside the engine by sending a single click through them and transforming what
 * comes out. The constructor chooses the model and prepares the engine. measure then brings the
 * controls up to date, finds the filters by name or by the topology of the record, and hands them
 * to click with the rate at which they run.
 */
#include "ampmodels/enginenetworks.h"

#include "ampmodels/comparison.h"
#include "ampmodels/sectionfit.h"

#include <complex>
#include <numbers>

namespace
{
/** What filters in a row make of a click. */
template <typename... Filters>
EngineNetworks::Response click (double rate, Filters&... filters)
{
    std::vector<double> heard;
    std::array<float, 1> x{ 1 };
    (filters.clear(), ...);
    // A third of a second of sound. Only the first sample is 1; x is set to 0 after each turn
    // because the filters write their output into it.
    for (int i = 0; i < (int) rate / 3; ++i)
    {
        (filters.process (x), ...);
        heard.push_back (x[0]);
        x[0] = 0;
    }

    EngineNetworks::Response response;
    for (const double hz : getFitFrequencies())
    {
        // A click holds all frequencies at a strength of 1, so the sum is the gain itself and
        // needs no scaling.
        std::complex<double> sum, turn = 1;
        const auto step = std::polar (1.0, -2 * std::numbers::pi * hz / rate);
        for (const double y : heard)
        {
            sum += y * turn;
            turn *= step;
        }
        response.dB.push_back (20 * std::log10 (std::abs (sum) + 1e-12));
        // Each frequency below 1 kHz overwrites the answer, so the last of them decides.
        if (hz < 1000)
            response.inverts = sum.real() < 0;
    }
    return response;
}
} // namespace

EngineNetworks::EngineNetworks (int model)
{
    modelNumber = model;
    prepare ((int) comparisonRate, 1);
}

EngineNetworks::Response EngineNetworks::measure (const std::string& name, double gain1Position)
{
    gain1 = gain1Position;
    setControl (AmpControl::modelSelect);
    setControl (AmpControl::gain1);
    setControl (AmpControl::resonance);
    updateControls();

    // click derives its frequencies from this rate, so a wrong one would shift the whole curve.
    const double stageRate = comparisonRate * oversampling;
    if (name == "pots")
        return click (2 * stageRate, masterNetwork, powerSectionG);
    if (name == "back")
        return click (2 * stageRate, presenceNetwork);
    if (name == "net2")
        return click (stageRate, driveFilterModels46To49);
    // Every other name ends here, "net" among them.
    switch (record->topologyId)
    {
        case 11:
            return click (comparisonRate, feedbackNetworkModel43);
        case 12:
            return click (stageRate, fixedEqModels41And42, inputNetworkModel41);
        case 13:
            return click (stageRate, model42Peak, fixedEqModels41And42);
        case 14:
        case 15:
            return click (stageRate, inputNetworkModels44And45);
        default:
            return click (stageRate, driveSection);
    }
}
