/*
 * The treadle becomes a place, the place becomes a gain, either directly or through a taper, and
 * the gain is smoothed and multiplied with the sound. design() only sets the target; process()
 * moves the gain towards it.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxpointtable.h"

#include <utility>

static constexpr FxPoint volumeTaper[] = { { 0, 0 },
                                           { 0.055f, 0.001f },
                                           { 0.11f, 0.0090157f },
                                           { 0.22f, 0.01216186f },
                                           { 0.33f, 0.017579f },
                                           { 0.44f, 0.023988f },
                                           { 0.55f, 0.04315f },
                                           { 0.66f, 0.1047f },
                                           { 0.77f, 0.23174f },
                                           { 0.825f, 0.44668f },
                                           { 0.88f, 0.6998f },
                                           { 0.935f, 0.912f },
                                           { 1, 1 } };

/** A treadle for the volume. */
template <typename T>
class SESP_Volume final : public FxMonoCore<T>
{
public:
    // The sound leaves no memory here, and the gain stays where the treadle has put it.
    void reset() override {}

private:
    void prepare() override
    {
        timing = makeSmootherTiming (this->getSampleRate(), 1, T (fxGlide));
        isFresh = true;
    }

    void design() override
    {
        // The lowest volume squeezes the treadle's way before the taper is applied: with 0.2 and
        // the treadle at 0.5 the place is 0.2 + 0.8 * 0.5 = 0.6. A lowest place of 0.55 thus
        // leaves a gain of 0.04315 on the taper.
        const T place = lowest.get() + (1 - lowest.get()) * treadle.get();
        gain.aimAt (isLinear.isOn() ? place : T (lookupBreakpointTable (volumeTaper, (float) place)));
    }

    T process (T x) override
    {
        // The first sample after prepare() takes the target at once, or the sound would begin with
        // a glide from an old gain. Waiting until here lets design() set the target first.
        if (std::exchange (isFresh, false))
            gain.jumpTo (gain.getTarget());
        if (gain.isMoving())
            gain.tick (timing);
        return x * gain.get();
    }

    FxSetting<T> treadle{ *this, "fVolume", 1 }, lowest{ *this, "fMinVolume", 0 }, isLinear{ *this, "iLinear", 0 };

    FxSmoothedValue<T> gain{ 1 };
    FxSmootherTiming<T> timing;
    bool isFresh = true;
};

void registerVolumeCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Volume> (registry, "Volume_circuit",
                               { "Volume Pedal", "SESPFXModels", "Volume Pedal Circuit", "220906" });
}
