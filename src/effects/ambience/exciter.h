#pragma once

#include "circuit/standard_digital.h"
#include "dsp/polefilter.h"
#include "effects/ambience/reducedratestage.h"

/** Turns the phase of the low notes against that of the high ones and keeps all levels. Mixed with the dry signal it
    thins the bottom and brings the top forward. */
template <typename T>
class exciter_circuit final : public standard_digital<T>
{
public:
    explicit exciter_circuit (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "In" });
        this->nameOutputs ({ "Out" });
    }

    /** The amount is kept for the modules that store it; the filter has one shape. */
    void declareParameters() override { this->declareParameter ("fAmount", 1.0, false); }

    void initFromParameters() override
    {
        const auto lock = this->lockAudio();
        stage.setup (this->sampleRate, 22000.0);
        polefilter_base allpass;
        allpass.addAllpassSection (0.0, 0.9025);
        allpass.buildSections (0);
        filter.beginCoefficientChange (allpass, 0);
    }

    void reset() override
    {
        stage.reset();
        filter.clearHistory();
    }

    void processMono() override
    {
        const T x = this->in (0).left;
        this->out (0).set (process ({ x, x })[0]);
    }

    void processStereo() override
    {
        const auto x = this->in (0);
        const auto y = process ({ x.left, x.right });
        this->out (0).set (y[0], y[1]);
    }

private:
    using Frame = std::array<T, 2>;

    Frame process (const Frame& x)
    {
        return stage.process (x,
                              [this] (Frame& frame)
                              {
                                  for (size_t i = 0; i < frame.size(); ++i)
                                      frame[i] = filter.processAnyOrder (frame[i], int (i));
                              });
    }

    reducedRateStage<T> stage;
    polefilter<T, 1024> filter;
};
