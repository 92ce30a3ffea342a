// Makes a juce::CustomTypeface stream (".ctf") from a font file.   maketypeface FONT.otf TYPEFACE.ctf

#include <iostream>
#include <juce_gui_basics/juce_gui_basics.h>

int main (int argc, char** argv)
{
    if (argc != 3)
    {
        std::cerr << "Use: maketypeface FONT.otf TYPEFACE.ctf\n";
        return 2;
    }

    const juce::ScopedJuceInitialiser_GUI juceIsUp;
    const auto folder = juce::File::getCurrentWorkingDirectory();
    juce::MemoryBlock data;
    if (!folder.getChildFile (argv[1]).loadFileAsData (data))
    {
        std::cerr << argv[1] << " could not be read.\n";
        return 1;
    }
    const auto font = juce::Typeface::createSystemTypefaceFor (data.getData(), data.getSize());

    juce::CustomTypeface typeface;
    typeface.setCharacteristics (font->getName(), font->getStyle(), font->getAscent(), '?');
    // Latin, Greek and Cyrillic letters, punctuation, currencies, letterlike signs and arrows.
    for (const auto& [first, last] : { std::pair{ 0x20, 0x7e },
                                       { 0xa0, 0x17f },
                                       { 0x391, 0x3c9 },
                                       { 0x400, 0x45f },
                                       { 0x2010, 0x2044 },
                                       { 0x20ac, 0x20ac },
                                       { 0x2122, 0x2126 },
                                       { 0x2190, 0x2193 } })
        typeface.addGlyphsFromOtherTypeface (*font, (juce::juce_wchar) first, last - first + 1);

    juce::MemoryOutputStream stream;
    typeface.writeToStream (stream);
    if (!folder.getChildFile (argv[2]).replaceWithData (stream.getData(), stream.getDataSize()))
    {
        std::cerr << argv[2] << " could not be written.\n";
        return 1;
    }
    return 0;
}
