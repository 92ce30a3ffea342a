/*
 * Supplies the typefaces: three that are built into the program as byte arrays, and those that a
 * stream brings. A typeface from a stream is read in packed form, looked up by its digest,
 * unpacked within limits and walked through by TypefaceCheck; only then does juce::CustomTypeface
 * get to see it. The built-in ones skip the check and can borrow letters from installed typefaces
 * while they are used.
 */
#include "gui/framework/lookandfeel/typefaces.h"

#include "common/answermemory.h"

#include <cmath>
#include <juce_cryptography/juce_cryptography.h>

extern const unsigned char interRegular[], interBold[], interItalic[];
extern const unsigned interRegularSize, interBoldSize, interItalicSize;

namespace
{
/** Inter, with letters of installed typefaces where it has none. What the typeface of a skin lacks, JUCE takes from
   here, too. */
class InterTypeface : public juce::CustomTypeface
{
public:
    using CustomTypeface::CustomTypeface;

private:
    bool loadGlyphIfPossible (juce::juce_wchar letter) override
    {
        if (letter < ' ' || isSearching) // the end of a line, say, or a letter that its own typeface can't draw
            return false;
        const juce::ScopedValueSetter<bool> searching (isSearching, true);

        // Asked once per run, so a typeface installed later is not noticed before the next start.
        static const auto installed = juce::Font::findAllTypefaceNames();
        std::pair<juce::Path, float> drawn;
        for (const auto* family : { "DejaVu Sans", "Droid Sans Fallback", "Unifont", "Unifont Upper" })
        {
            if (!installed.contains (family))
                continue;
            const auto typeface = juce::Font (family, 10, juce::Font::plain).getTypefacePtr(); // JUCE keeps it open
            drawn = draw (*typeface, letter);
            // A typeface draws the same outline for each letter that it lacks. 0xffff is no
            // letter, so whatever has its outline is missing here, and the search goes on with the
            // next family.
            if (constexpr juce::juce_wchar noLetter = 0xffff; drawn.first != draw (*typeface, noLetter).first)
                break;
        }
        // The glyph stays in this typeface, so the installed ones are not searched again for the
        // same letter.
        addGlyph (letter, drawn.first, drawn.second); // an empty box where none of them has it
        return true;
    }

    static std::pair<juce::Path, float> draw (juce::Typeface& typeface, juce::juce_wchar letter)
    {
        juce::Array<int> glyphs;
        juce::Array<float> places;
        typeface.getGlyphPositions (juce::String::charToString (letter), glyphs, places);
        // JUCE gives one position more than there are glyphs, and the last one is where the next
        // letter would start: the width of this one.
        std::pair<juce::Path, float> drawn ({}, places.getLast());
        typeface.getOutlineForGlyph (glyphs[0], drawn.first);
        return drawn;
    }

    // Set while other typefaces are asked. They may turn to this one for what they lack, and
    // without the flag the two would call each other without end.
    bool isSearching = false;
};

juce::Typeface::Ptr load (const unsigned char* data, unsigned size)
{
    // The bytes are not copied, which is fine for arrays that last as long as the program.
    juce::MemoryInputStream stream (data, size, false);
    return new InterTypeface (stream);
}

/** Reads a typeface as juce::CustomTypeface does, and looks only whether it holds what it says. */
class TypefaceCheck
{
public:
    explicit TypefaceCheck (juce::InputStream& unpacked) : in (unpacked) {}

    bool isSound()
    {
        // Name, bold, italic, ascent and default letter, then the letters and the kerning pairs.
        // The order must stay that of juce::CustomTypeface, or the check would look at other bytes
        // than JUCE does.
        in.readString();
        in.readBool();
        in.readBool();
        if (!readNumber() || !readCharacter())
            return false;

        const auto letters = in.readInt();
        if (letters < 1 || letters > mostLetters)
            return false;
        for (int i = 0; i < letters; ++i)
            if (!readCharacter() || !readNumber() || !readPath())
                return false;

        const auto pairs = in.readInt();
        if (pairs > mostPairs)
            return false;
        for (int i = 0; i < pairs; ++i)
            if (!readCharacter() || !readCharacter() || !readNumber())
                return false;
        return true;
    }

private:
    /** JUCE looks through all letters for each pair. */
    static constexpr int mostLetters = 10000, mostPairs = 100000;

    /** Letters are drawn in a square of side 1. What lies far outside would only keep the machine busy. */
    bool readNumber() { return !in.isExhausted() && std::abs (in.readFloat()) < 1000.0f; }

    bool readCharacter()
    {
        // Letters are stored in UTF-16: one beyond 0xffff takes two units, so U+1F600 comes as
        // d83d and de00. Something has to follow each letter, a number or a count, so reaching the
        // end here means that the data is cut off.
        const auto first = (juce::uint16) in.readShort();
        if (first >= 0xd800 && first <= 0xdfff)
            in.readShort();
        return !in.isExhausted();
    }

    bool readPath()
    {
        // Each step is a marker and its coordinates: two for a move or a line, four and six for
        // curves. Only 'e' ends a path well; running out of data or an unknown marker condemns the
        // whole typeface.
        while (!in.isExhausted())
        {
            int numbers = 0;
            switch (in.readByte())
            {
                case 'e':
                    return true;
                case 'm':
                case 'l':
                    numbers = 2;
                    break;
                case 'q':
                    numbers = 4;
                    break;
                case 'b':
                    numbers = 6;
                    break;
                case 'c':
                case 'n':
                case 'z':
                    break;
                default:
                    return false;
            }
            // A NaN is refused as well, since it compares false with the limit.
            while (numbers-- > 0)
                if (!readNumber())
                    return false;
        }
        return false;
    }

    juce::InputStream& in;
};
} // namespace

InterTypefaces loadInterTypefaces()
{
    // The order is that of the fields in InterTypefaces.
    return { load (interRegular, interRegularSize), load (interBold, interBoldSize),
             load (interItalic, interItalicSize) };
}

juce::Typeface::Ptr readTypeface (juce::InputStream& stream)
{
    // Bytes beyond these limits are not read. The second one is needed because a small packed file
    // can unpack to a huge one.
    constexpr int largestFile = 16 * 1024 * 1024, largestTypeface = 64 * 1024 * 1024;
    static AnswerMemory<juce::Typeface::Ptr> known (20); // every module brings its own copies

    juce::MemoryBlock packed, unpacked;
    stream.readIntoMemoryBlock (packed, largestFile);
    // Taken from the packed bytes, so a known typeface costs neither unpacking nor a check,
    // whatever skin it comes from.
    const auto digest = juce::MD5 (packed).toHexString();
    if (const auto typeface = known.find (digest))
        return *typeface;
    {
        juce::MemoryInputStream from (packed, false);
        juce::GZIPDecompressorInputStream gzip (from);
        gzip.readIntoMemoryBlock (unpacked, largestTypeface);
    }
    juce::MemoryInputStream content (unpacked, false);
    // A damaged typeface is not remembered, so it is checked anew each time it is asked for.
    if (!TypefaceCheck (content).isSound())
        return nullptr;

    // juce::CustomTypeface unpacks by itself, so it needs the packed bytes from their start.
    juce::MemoryInputStream again (packed, false);
    const juce::Typeface::Ptr typeface = new juce::CustomTypeface (again);
    known.keep (digest, typeface);
    return typeface;
}
