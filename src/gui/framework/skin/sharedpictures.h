#pragma once

#include "storage/simplearchive.h"

/** The pictures of skins, decoded once for all controls that show them: ten knobs of a panel share one filmstrip, as do
    all panels of a module. Message thread only.

    Who changes such a picture copies it first (juce::Image::duplicateIfShared). */
juce::Image loadSharedImage (const jSimpleArchive& archive, const juce::String& name, double extraScale = 1.0);

/** Only a filmstrip that has frames. */
std::optional<Filmstrip> loadSharedFilmstrip (const jSimpleArchive& archive, const juce::String& name,
                                              double extraScale = 1.0);

/** Forgets the pictures that nobody has shown for that long. The next preset often has knobs of the last one. */
void forgetUnusedPictures (int milliseconds);
