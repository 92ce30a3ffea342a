#pragma once

#include <juce_core/juce_core.h>

/** The recordings that a player has chosen together. They are cloned one by one, from the end. */
class ClipQueue
{
public:
    ClipQueue() = default;
    explicit ClipQueue (juce::StringArray paths) : clipFiles (std::move (paths)), clipBatchCount (clipFiles.size()) {}

    bool isEmpty() const { return clipFiles.isEmpty(); }
    juce::File takeNext()
    {
        const juce::File next (clipFiles[clipFiles.size() - 1]);
        clipFiles.remove (clipFiles.size() - 1);
        return next;
    }
    /** Several were chosen, however many still wait: nobody is asked about each of them, and each becomes a preset. */
    bool isBatch() const { return clipBatchCount > 1; }

private:
    juce::StringArray clipFiles;
    int clipBatchCount = 0;
};
