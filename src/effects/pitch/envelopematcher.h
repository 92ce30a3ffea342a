/*
 * Reshapes the input so that its loudness follows the side chain, with a follower for each
 * channel. The attack and release times are read at preparation; after that each sample goes
 * through match() with the side chain as the reference.
 */
#pragma once

#include "circuit/numericsetting.h"
#include "circuit/standard_digital.h"
#include "effects/pitch/envelopematchfollower.h"

#include <array>

/** Gives a signal the dynamics of another one. */
template <typename T>
class envelopematcher final : public standard_digital<T>
{
public:
    explicit envelopematcher (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "In", "InSideChain" });
        this->nameOutputs ({ "Out" });
    }

    void declareParameters() override
    {
        this->declareParameter ("fEnvelopeMatchingAttackMs", 1.0, false);
        this->declareParameter ("fEnvelopeMatchingReleaseMs", 10.0, false);
    }

    void initFromParameters() override
    {
        const double attackMs = numericSetting (*this, "fEnvelopeMatchingAttackMs");
        const double releaseMs = numericSetting (*this, "fEnvelopeMatchingReleaseMs");
        const auto lock = this->lockAudio();
        /* prepare() also sets the envelopes to zero, so a call amid a sound would lose the levels
           followed so far. */
        for (auto& follower : followers)
            follower.prepare (attackMs, releaseMs, this->sampleRate);
    }

    /** New times wait for the next preparation. */
    bool parameterChanged (const juce::String&, const juce::var&) override { return false; }

    /* The reference goes first: with envelopes of 0.5 in the side chain and 0.25 in the input the
       gain is 2, if the peaks allow it. */
    void processMono() override { this->out (0).set (followers[0].match (this->in (1).left, this->in (0).left)); }

    void processStereo() override
    {
        const auto audio = this->in (0), sideChain = this->in (1);
        this->out (0).set (followers[0].match (sideChain.left, audio.left),
                           followers[1].match (sideChain.right, audio.right));
    }

private:
    std::array<envelopeMatchFollower, 2> followers;
};
