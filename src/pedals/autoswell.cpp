/*
 * Hands each sample to a swell state that holds the whole effect; the class around it just
 * translates the three settings.
 */
#include "fx/autoswellstate.h"
#include "fx/fxcorecircuit.h"

/** Notes that come in as if they were bowed. */
template <typename T>
class SESP_Auto_Swell final : public FxMonoCore<T>
{
public:
    void reset() override { swell.reset(); }

private:
    void prepare() override { swell.prepare (this->getSampleRate()); }

    void design() override
    {
        // More sensitivity means a lower threshold: the default 0.8 gives 0.2. Any mode but 0
        // takes the long window of 100 ms, which is also the default.
        swell.design ({ .threshold = 1 - sensitivity.get(),
                        .riseMs = rise.get(),
                        .windowMs = T (mode.getKind() != 0 ? 100 : 46) });
    }

    T process (T x) override { return swell.process (x); }

    FxSetting<T> sensitivity{ *this, "fThreshold", 0.8 }, rise{ *this, "fAttack", 400 }, mode{ *this, "iMode", 1 };

    AutoSwellState<T> swell;
};

void registerAutoSwellCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Auto_Swell> (registry, "AutoSwell_circuit",
                                   { "Auto Swell Gate", "SESPFXModels", "Auto Swell Circuit", "220706" });
}
