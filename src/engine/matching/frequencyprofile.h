#pragma once

#include "dsp/alignedbuffer.h"
#include <atomic>
#include <juce_core/juce_core.h>
#include <memory>
#include <vector>

/** A number that nobody in this process had before: profiles and filters take a new one with every change, so that a
    display sees it. */
int nextInstanceNumber();

/** The long-term magnitude spectrum of one sound, for tone matching: recorded while it plays, read from a saved profile
    or a recording, or given outright.

    A recording is cut into chunks; those that are loud enough count. The sound is only kept until loadFromFile() works
    out the spectrum. */
class frequencyprofile
{
public:
    /** To be recorded with addSample(). The name selects the settings of the analysis. */
    frequencyprofile (const juce::String& name, double sampleRate, double requiredSeconds, double thresholdDb);
    /** To be read by loadFromFile(): a saved profile or a recording, by a path in the shared folder or a whole one. */
    frequencyprofile (const juce::String& name, double sampleRate, const juce::String& path);
    /** Complete at once. */
    frequencyprofile (double sampleRate, alignedbuffer<double> spectrum, const juce::String& path = {});

    /** Takes the next sample. It needs memory only beyond the required length. One thread at a time. */
    void addSample (float x);
    void clearChunks();
    void setThresholdDb (double dB);

    /** Makes the profile complete, unless it is: from what was recorded, else from its file. When neither gives a
        spectrum, it has the fallback level everywhere and stays incomplete. Takes a while, never on the audio thread.
     */
    void loadFromFile (double fallbackLevel, bool showMessages);

    /** The same spectrum for another sample rate and length of the transform. */
    std::shared_ptr<frequencyprofile> resampledCopy (double newSampleRate, int newFftSize) const;

    bool isComplete() const { return complete; }
    /** Bins from 0 Hz to below half the sample rate. */
    alignedbuffer<double> getSpectrum() const;
    double getSampleRate() const { return sampleRate; }
    /** The length of the transform behind the spectrum. */
    int getFftSize() const;
    juce::String getPath() const;
    int getChangeNumber() const { return changeNumber; }

    // The recording
    /** 1 and more when the required length is reached. */
    double getProgress() const;
    /** True when the last chunk didn't count. */
    bool isTooQuiet() const { return tooQuiet; }
    int getAcceptedChunks() const { return accepted; }
    /** The sum of the mean levels of the chunks that count. */
    double getLevelTotal() const { return levelTotal; }

private:
    struct Settings
    {
        bool perChunkSmoothing = false;
        int smoothingWidth = 40, upperSmoothingWidth = 40, smoothingDcHz = 30;
        int lowerSmoothingHz = 2000, upperSmoothingHz = 5000;
        double smoothing5Hz = 0.0, smoothing100Hz = 0.0, smoothing5kHz = 0.0;
        bool flatTopWindow = false;
    };

    void loadSettings (const juce::String& name);
    void finishChunk();
    void computeSpectrum();
    void smoothChunk (alignedbuffer<double>& magnitudes) const;
    bool loadPath (bool showMessages);
    bool loadRecording (const juce::String& file, bool showMessages);
    void setSpectrum (alignedbuffer<double> newSpectrum);

    juce::CriticalSection lock; ///< guards the finished chunks, the spectrum and the path
    Settings settings;
    std::atomic<double> sampleRate, threshold{ 0.0 };
    int chunkSize = 16384; ///< and length of the transform
    double requiredSeconds = 0.0;
    juce::String path;

    std::vector<float> samples; ///< the accepted chunks, then the one that fills
    std::atomic<int> position{ 0 }, accepted{ 0 };
    std::atomic<double> levelTotal{ 0.0 };
    double loudestDb = -200.0; ///< of all chunks
    std::atomic<bool> tooQuiet{ false }, complete{ false };
    alignedbuffer<double> spectrum;
    std::atomic<int> changeNumber{ nextInstanceNumber() };
};
