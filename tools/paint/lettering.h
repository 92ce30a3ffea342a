#pragma once

#include <juce_graphics/juce_graphics.h>

/** Sets a line of text as a typesetter would, with kerning and ligatures. The font is named by its file, without the
    extension ("Inter-Bold"); the line starts at (0, 0) on its baseline. Ends the program when the font is missing. */
juce::Path setLine (const juce::String& text, const juce::String& font, float size, float spacing = 0);

/** The same font as a typeface of the program: the given characters, kerned. */
juce::ReferenceCountedObjectPtr<juce::CustomTypeface> makeTypeface (const juce::String& font,
                                                                    const juce::String& characters);

/** The Latin, Greek and Cyrillic letters, and signs that skins use. */
juce::String programCharacters();

/** The file of a font that one of the build's packages installed. */
juce::File fontFile (const juce::String& name);

/** What a device is, in small capitals that are never wider than a room. */
juce::Path setSubtitle (const juce::String& text, float room);

/** Moves a line so that its baseline is at y and its middle, or another part of its length, at x. */
juce::Path placeLine (const juce::Path& line, float x, float y, float part = 0.5f);
