/*
 * Offers the regular and the bold typeface as data files: each painting builds its typeface with
 * the characters the program needs, serialises it into memory and hands the bytes to the gallery.
 */
#include "paint/lettering.h"
#include "paint/shared.h"

Paintings makeTypefaces()
{
    Paintings result;
    for (const auto& [font, name] :
         { std::pair ("Inter-Regular", "Inter Regular"), std::pair ("Inter-Bold", "Inter Bold") })
        result.push_back ({ "shared", name,
                            [font = font, name = name] (Gallery& gallery)
                            {
                                juce::MemoryOutputStream stream;
                                makeTypeface (font, programCharacters())->writeToStream (stream);
                                gallery.data (juce::String (name) + ".ctf", stream.getMemoryBlock());
                            } });
    return result;
}
