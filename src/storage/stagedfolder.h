#pragma once

#include <juce_core/juce_core.h>

/** A folder that is made ready beside its place and then takes it as a whole. Whatever fails before, a full disk or a
    damaged archive, leaves the old folder as it was. */
class stagedfolder
{
public:
    explicit stagedfolder (const juce::File& place);
    ~stagedfolder();

    /** Where the new content is written. */
    const juce::File& getFolder() const { return folder; }

    /** Starts with the content that is there now, if any. */
    juce::Result copyOldContent() const;
    juce::Result copyFrom (const juce::File& source) const;
    juce::Result takePlace() const;

private:
    juce::File place, workshop, folder;

    JUCE_DECLARE_NON_COPYABLE (stagedfolder)
};

/** The copy appears under its new name when it is complete. */
juce::Result copyFolder (const juce::File& source, const juce::File& copy);

/** Removes a folder at once, before its files are deleted one by one. */
juce::Result removeFolder (const juce::File& folder);
