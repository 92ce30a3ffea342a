#pragma once

#include "storage/simplearchive.h"

#include <functional>

/** The pictures of skins, decoded once for all controls that show them: ten knobs of a panel share one filmstrip, as do
    all panels of a module. Message thread only.

    Who changes such a picture copies it first (juce::Image::duplicateIfShared). */
juce::Image loadSharedImage (const jSimpleArchive& archive, const juce::String& name, double extraScale = 1.0);

/** Only a filmstrip that has frames. */
std::optional<Filmstrip> loadSharedFilmstrip (const jSimpleArchive& archive, const juce::String& name,
                                              double extraScale = 1.0);

/** A picture that controls make of another one, such as the glow of a lamp: made once for all that ask for the same. */
juce::Image deriveSharedImage (const juce::Image& source, const juce::String& recipe,
                               const std::function<juce::Image()>& make);

/** The picture as large as fits. */
juce::Image loadFittedImage (const jSimpleArchive& archive, const juce::String& name, int maxWidth, int maxHeight);

/** Forgets the pictures that nobody has shown for that long. The next preset often has knobs of the last one. */
void forgetUnusedPictures (int milliseconds);
