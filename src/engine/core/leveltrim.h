#pragma once

#include "common/glide.h"
#include <atomic>

/** The gain knob at the engine's input or output. It can learn its own position from the loudest notes of five seconds
    of playing. */
class LevelTrim
{
public:
    /** How far below full scale a learned level ends, in dB. */
    explicit LevelTrim (double learnedHeadroomDb) : headroomDb (learnedHeadroomDb) {}

    // Under the audio lock
    void setDb (double dB, double sampleRate);
    /** Jumps to where the knob stands. */
    void settle() { gain.jumpTo (gain.getTarget()); }
    void startLearning (double sampleRate) { learnPeak = 0.0f, learnRemaining = (int) (sampleRate * 5.0); }
    void stopLearning() { learnRemaining = 0; }

    // Any thread
    bool isLearning() const { return learnRemaining > 0; }
    double getDb() const { return db; }
    /** True once after the knob has moved by itself. */
    bool takeLearned() { return learned.exchange (false); }

    // The audio thread
    /** Moves a tenth of the way each block. True when the knob has moved. */
    bool learn (const float* left, const float* right, int count, double sampleRate);
    /** Channels may be null. Returns the gain of the last sample. */
    float process (float* left, float* right, int count);

private:
    const double headroomDb;
    std::atomic<double> db{ 0.0 };
    glide<float> gain{ 1.0f };
    std::atomic<int> learnRemaining{ 0 };
    std::atomic<bool> learned{ false };
    float learnPeak = 0.0f;
};

/** The largest absolute sample of a block. Channels may be null. */
float findBlockPeak (const float* left, const float* right, int count);
