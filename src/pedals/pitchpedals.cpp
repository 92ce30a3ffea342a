#include "fx/fxcorecircuit.h"
#include "fx/fxpitchshifter.h"
#include "pedals/pedals.h"

#include <array>

/** A treadle that bends the pitch, by up to three octaves. */
template <typename T>
class SESP_Whammy final : public FxTwinCore<T, FxPitchShifter<T>>
{
public:
    void reset() override
    {
        for (auto& side : this->sides)
            side.reset();
    }

private:
    void prepare() override
    {
        for (auto& side : this->sides)
            side.prepare (this->getSampleRate(), 60);
    }

    void design() override
    {
        static constexpr std::array<int, 10> intervals = { 24, 12, 7, 5, -2, -5, -7, -12, -24, -36 };
        const auto choice = (size_t) kind.getKind();
        const T interval = T (intervals[choice < intervals.size() ? choice : 0]);

        // The treadle has some way to go before the pitch moves.
        const T place = pedal.get(), start = offset.get();
        const T bend = place > start && start < 1 ? (place - start) / (1 - start) : T (0);
        for (auto& side : this->sides)
            side.setRatio (std::exp2 (bend * interval / 12));
    }

    T process (T x, FxPitchShifter<T>& side) override { return side.process (x); }

    FxSetting<T> pedal{ *this, "fPitchShift", 0, fxGlide };
    FxSetting<T> offset{ *this, "fOffset", 0 };
    FxSetting<T> kind{ *this, "iWhammyKind", 7 };
};

void registerCapoDropTuneWhammySESPCircuits (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Whammy> (registry, "whammySESP_circuit",
                               { "Digital Whammy Pedal", "Misc", "Digital Whammy circuit", "220926" });
}
