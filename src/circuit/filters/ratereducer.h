#pragma once

#include <algorithm>
#include <array>

#include "dsp/filterdesign.h"

/** Runs costly work at a whole fraction of the sample rate.

    The means of each run of samples go to the work. From one result to the next the output goes in a straight line, and
    a low-pass at the full rate takes out what that leaves above half the lower rate. The owner designs the low-pass.
*/
template <typename T, int Channels, class LowPassDesign>
class RateReducer
{
public:
    using Frame = std::array<T, Channels>;

    DesignedFilter<LowPassDesign, Channels> lowPass;

    /** How many samples make one of the lower rate: up to 128. Starts from silence. */
    void setFactor (int newFactor)
    {
        factor = std::clamp (newFactor, 1, 128);
        inverse = T (1) / static_cast<T> (factor);
        rampStep = factor > 1 ? T (1) / static_cast<T> (factor - 1) : T (0);
        reset();
    }

    int getFactor() const { return factor; }

    void reset()
    {
        countdown = factor;
        sums = results = ramps = steps = {};
        lowPass.clear();
    }

    /** One frame at the full rate. `work` turns a frame of the lower rate into its result, in place. */
    template <class Work>
    Frame process (const Frame& input, Work&& work)
    {
        for (int i = 0; i < Channels; ++i)
        {
            sums[i] += input[i];
            ramps[i] += steps[i];
        }

        if (--countdown == 0)
        {
            countdown = factor;
            Frame frame;

            for (int i = 0; i < Channels; ++i)
                frame[i] = sums[i] * inverse;

            work (frame);

            for (int i = 0; i < Channels; ++i)
            {
                steps[i] = (frame[i] - results[i]) * rampStep;
                ramps[i] = factor > 1 ? results[i] : frame[i];
            }

            results = frame;
            sums = {};
        }

        Frame output = ramps;

        for (int i = 0; i < Channels; ++i)
            lowPass.processChannel (1, &output[i], i);

        return output;
    }

private:
    int factor = 1, countdown = 1;
    T inverse = 1, rampStep = 0;
    Frame sums{}, results{}, ramps{}, steps{};
};

/** The form for one channel that the convolution and the pitch shifter use, with factors up to 8. */
template <typename T>
class compositeConvolutionResamplerStage : public RateReducer<T, 1, chebyshev1LowPass>
{
public:
    /** Sets the low-pass to half the lower rate, whatever the rates are. */
    void setFactor (int newFactor)
    {
        if (newFactor > 1 && newFactor != this->getFactor())
            this->lowPass.setup (8, 1.0, 0.5 / newFactor, 1.0);

        RateReducer<T, 1, chebyshev1LowPass>::setFactor (newFactor);
    }

    template <class Work>
    T processSample (T input, Work&& work)
    {
        return this->process ({ input }, [&] (std::array<T, 1>& frame) { frame[0] = work (frame[0]); })[0];
    }
};
