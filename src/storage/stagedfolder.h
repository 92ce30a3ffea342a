#pragma once

#include <juce_core/juce_core.h>

/** A folder that is made ready beside its place and then takes it as a whole. Whatever fails before, a full disk or a
    damaged archive, leaves the old folder as it was.

    The work lies in a hidden folder next to the place, ".saving-..." with "new" and "old" in it, and in these the
   folder under its own name. So whoever finds one knows what was going on. */
class StagedFolder
{
public:
    explicit StagedFolder (const juce::File& place);
    ~StagedFolder();

    /** Where the new content is written. */
    const juce::File& getFolder() const { return folder; }

    /** Takes over what is there now, if any, unless the new content has it already. */
    juce::Result keepOldContent() const;
    juce::Result copyFrom (const juce::File& source) const;

    /** When this succeeds, the new content is on the disk and stays there, even if the power fails now. */
    juce::Result takePlace() const;

private:
    juce::File place, workshop, folder, old;

    JUCE_DECLARE_NON_COPYABLE (StagedFolder)
};

/** The copy appears under its new name when it is complete. */
juce::Result copyFolder (const juce::File& source, const juce::File& copy);

/** Removes a folder at once, before its files are deleted one by one. Needs no room on the disk. One that holds what
    only another user may delete stays. */
juce::Result removeFolder (const juce::File& folder);

/** Whether a file or folder of this name is work that isn't finished. */
bool isUnfinishedWork (const juce::String& name);

/** Whether nothing in a folder is unfinished. */
bool isTidy (const juce::File& folder);

/** Finishes or undoes what programs that ended in the middle left in a folder. For that moment nobody else may save or
    delete there. */
void tidyUp (const juce::File& folder);
