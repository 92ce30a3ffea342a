/*
 * Climbs from a wanted folder to one that exists.
 */
#include "common/startfolder.h"

juce::File findExistingFolder (juce::File folder)
{
    // The root is its own parent; without isRoot() a missing one would loop forever.
    while (!folder.isDirectory() && !folder.isRoot())
        folder = folder.getParentDirectory();
    return folder;
}

juce::File getDocumentsFolder()
{
    return findExistingFolder (juce::File::getSpecialLocation (juce::File::userDocumentsDirectory));
}
