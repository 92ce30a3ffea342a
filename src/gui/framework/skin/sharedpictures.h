#pragma once

#include "storage/simplearchive.h"

/** The pictures of skins, decoded once for all controls that show them: ten knobs of a panel share one filmstrip. A
    picture is forgotten some time after the last one who held it. Message thread only.

    Who changes such a picture copies it first (juce::Image::duplicateIfShared). */
juce::Image loadSharedImage (const jSimpleArchive& archive, const juce::String& name, double extraScale = 1.0);

/** Only a filmstrip that has frames. */
std::optional<Filmstrip> loadSharedFilmstrip (const jSimpleArchive& archive, const juce::String& name,
                                              double extraScale = 1.0);
