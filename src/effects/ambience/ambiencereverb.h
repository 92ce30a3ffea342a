#pragma once

#include "circuit/standard_digital.h"
#include "common/glide.h"
#include "dsp/genfilter.h"
#include "effects/ambience/reducedratestage.h"

#include <array>
#include <vector>

/** The air of a small room: many early reflections at random places, which two short loops pass on to each other. It
    is added to the dry signal. */
template <typename T>
class reverb_ambience_a final : public standard_digital<T>
{
public:
    explicit reverb_ambience_a (const CircuitSetup& setup);

    void declareParameters() override;
    void initFromParameters() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;
    void reset() override;

    processRoutine getProcessRoutine (bool mono) override;
    void processMono() override;
    void processStereo() override;

private:
    /** What comes out is what went in a whole length ago. */
    class ambienceDelayLine
    {
    public:
        void allocate (int length);
        void clear() { std::fill (samples.begin(), samples.end(), T (0)); }

        T oldest() const { return samples[position]; }
        void push (T x)
        {
            samples[position] = x;
            if (++position == samples.size())
                position = 0;
        }
        /** 1 is the newest sample; 0 means the oldest, a length ago. */
        T at (size_t age) const { return samples[age <= position ? position - age : position + samples.size() - age]; }

    private:
        std::vector<T> samples{ T (0) };
        size_t position = 0;
    };

    static constexpr int maximumTaps = 128;

    struct Side
    {
        struct Tap
        {
            int delay;  ///< in a room of full size
            size_t age; ///< at the present size
            T gain;
        };

        T readTaps() const;
        void placeTaps (T size);

        std::array<Tap, maximumTaps> taps;
        size_t tapCount = 0;
        ambienceDelayLine input, shortLoop, longLoop;
    };

    using Frame = std::array<T, 2>;

    void processPassThroughMono() { this->out (0).set (this->in (0).left); }
    T readAmount();
    T readSize();
    void drawTaps();
    void processWetMono (Frame& frame);
    void processWetStereo (Frame& frame);
    void listen (const Frame& frame);

    reducedRateStage<T> stage;
    double internalRate = 0;
    std::array<Side, 2> sides;
    genfilter<T> shelf;
    glide<T> amount, size; ///< the size moves at the internal rate
    bool enabled = false;
};

extern template class reverb_ambience_a<float>;
extern template class reverb_ambience_a<double>;
