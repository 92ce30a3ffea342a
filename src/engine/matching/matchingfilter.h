#pragma once

#include "audio/irconvolutionengine.h"
#include "dsp/alignedbuffer.h"
#include "engine/matching/frequencyprofile.h"

/** The correction that makes one sound like another: a gain for every frequency, played as a minimum-phase impulse, so
    without delay. It knows the whole correction and plays the amount of it that the player wants. Made once and never
    changed; a new match is a new filter. */
class matchingfilter
{
public:
    /** Between two different pieces of music the tone is left, and hardly anything of their notes. */
    static constexpr double usualSmoothing = 0.2;

    /** From two complete profiles of one sample rate and length; with an incomplete one the filter lets the signal pass
        as it is. `amount` goes from 0, no correction, to 1. `smoothing` evens the correction out. */
    matchingfilter (const frequencyprofile& recorded, const frequencyprofile& target, double amount, double smoothing,
                    const juce::String& settingsName, bool isFullLevel = true);

    /** From the impulse that a preset keeps: packed 32-bit floats. Matches used to play at half their level, and the
        rigs that hold one of those are balanced with it. */
    matchingfilter (double sampleRate, const juce::MemoryBlock& storedImpulse, double amount, bool isFullLevel,
                    const juce::String& targetPath, const juce::String& settingsName);

    // The same correction in another form, always made from the first impulse
    std::shared_ptr<matchingfilter> withSampleRate (double newSampleRate) const;
    std::shared_ptr<matchingfilter> withAmount (double newAmount) const;

    bool isLoaded() const { return convolution.isLoaded(); }
    float processSample (float x, int channel) { return convolution.processSample (x, channel); }
    void reset() { convolution.reset(); }

    double getSampleRate() const { return sampleRate; }
    double getAmount() const { return amount; }
    /** Linear gains from 0 Hz to below half the sample rate. Empty for an empty impulse. */
    const alignedbuffer<double>& getCurve() const { return curve; }
    int getChangeNumber() const { return changeNumber; }
    /** The file whose sound is the target. */
    const juce::String& getTargetPath() const { return targetPath; }

    // What a preset keeps, beside the amount
    double getStoredRate() const { return originalRate; }
    bool isAtFullLevel() const { return fullLevel; }
    juce::MemoryBlock getStoredImpulse() const;

private:
    struct Settings
    {
        bool normalizeImpulse = false, perceptualNormalization = true, extremeDamping = false;
        int lowerClipHz = 0, upperClipHz = 0, playerChunkSize = 512;
        double extremeDampingDb = 20.0;
    };

    matchingfilter (const matchingfilter& source, double newSampleRate, double newAmount);

    static Settings loadSettings (const juce::String& settingsName);
    void computeCurve (const frequencyprofile& recorded, const frequencyprofile& target, double smoothing);
    void dampExtremes();
    void clipEnds();
    void normaliseLoudness();
    void computeMinimumPhaseImpulse();
    void shape();
    void installImpulse();
    int findBin (double hz) const;

    const juce::String settingsName, targetPath;
    const Settings settings;
    const double sampleRate, originalRate, amount;
    const bool fullLevel;
    alignedbuffer<double> curve;
    alignedbuffer<float> impulse;  ///< what plays, at the sample rate
    alignedbuffer<float> original; ///< the whole correction, at the rate where it was made first
    irConvolutionEngine convolution;
    const int changeNumber = nextInstanceNumber();
};
