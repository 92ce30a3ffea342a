#include "paint/lettering.h"
#include "paint/shared.h"

namespace
{
/** The letters of Europe's languages, and signs that skins use. */
juce::String characters()
{
    juce::String text;
    for (juce::juce_wchar c = ' '; c < 0x180; ++c)
        if (c < 0x7f || c > 0x9f)
            text << juce::String::charToString (c);
    return text + juce::String::fromUTF8 ("–—‘’“”•…€Ω←↑→↓−∞♭♯");
}
} // namespace

Paintings makeTypefaces()
{
    Paintings result;
    for (const auto& [font, name] :
         { std::pair ("Inter-Regular", "Inter Regular"), std::pair ("Inter-Bold", "Inter Bold") })
        result.push_back ({ "shared", name,
                            [font = font, name = name] (Gallery& gallery)
                            {
                                juce::MemoryOutputStream stream;
                                makeTypeface (font, characters())->writeToStream (stream);
                                gallery.data (juce::String (name) + ".ctf", stream.getMemoryBlock());
                            } });
    return result;
}
