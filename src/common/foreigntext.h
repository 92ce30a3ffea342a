#pragma once

#include <juce_core/juce_core.h>

/** Makes text of bytes that may come from anywhere, up to the first zero. juce::String trusts its bytes to be UTF-8 and
    runs past their end when they aren't; such bytes count as Latin letters here. */
inline juce::String readForeignText (const char* bytes, size_t size)
{
    return juce::String::createStringFromData (bytes, (int) strnlen (bytes, size));
}

inline juce::String readForeignText (const juce::String& text)
{
    return readForeignText (text.toRawUTF8(), text.getNumBytesAsUTF8());
}
