/*
 * Turns XML text into a tree of juce::XmlElement in one pass from front to back. The reader moves
 * a single position over the bytes: each part is taken where it stands and the position left
 * behind it, and readElement() calls itself for children. What can't be read is thrown as Damage
 * and caught in parseForeignXml(), which finds the line from where the position stopped. The
 * variant for files makes a string of the bytes and hands it to the variant for text.
 */
#include "common/foreignxml.h"

#include "common/foreignnames.h"
#include "common/readfile.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

namespace
{
// Each level is one more call of readElement() on the stack. The root is level 1, so a 201st level
// is damage.
constexpr int deepestLevel = 200;
// Each new attribute is looked up among those before it, so the work grows with the square of
// their number.
constexpr int mostAttributes = 10000;

struct Damage
{
    juce::String what;
};

juce::String toText (std::string_view bytes) { return juce::String::fromUTF8 (bytes.data(), (int) bytes.size()); }

/** Takes what people write: closing tags are counted, not compared, and a lone "&" is text. */
class XmlReader
{
public:
    explicit XmlReader (std::string_view text) : xml (text) {}

    // Reads the root element; what follows it isn't looked at.
    std::unique_ptr<juce::XmlElement> read()
    {
        skip ("\xef\xbb\xbf"); // the mark that some editors put in front
        skipSpaceAndComments();
        if (skip ("<!DOCTYPE"))
            skipDefinitions();
        skipSpaceAndComments();
        if (!skip ("<"))
            throw Damage{ "there is no element" };
        return readElement (1);
    }

    // Counts the line feeds before the position, from the start each time, which is fine for
    // something asked only after a failure.
    int getLine() const { return 1 + (int) std::count (xml.begin(), xml.begin() + (std::ptrdiff_t) position, '\n'); }

private:
    bool isAtEnd() const { return position >= xml.size(); }
    // The zero at the end lets callers compare a character without asking isAtEnd() first.
    char peek() const { return isAtEnd() ? '\0' : xml[position]; }
    bool startsWith (std::string_view word) const { return xml.substr (position).starts_with (word); }

    bool skip (std::string_view word)
    {
        const bool isHere = startsWith (word);
        position += isHere ? word.size() : 0;
        return isHere;
    }

    /** Takes everything up to a word, and skips the word. */
    std::string_view takeUpTo (std::string_view word, const char* nameOfPart)
    {
        const auto end = xml.find (word, position);
        // The position hasn't moved yet, so the error names the line where the part begins, not
        // the last one.
        if (end == std::string_view::npos)
            throw Damage{ juce::String (nameOfPart) + " doesn't end" };
        const auto part = xml.substr (position, end - position);
        position = end + word.size();
        return part;
    }

    /** A comment or processing instruction, wherever it stands. */
    bool skipComment()
    {
        if (skip ("<!--"))
            takeUpTo ("-->", "a comment");
        else if (skip ("<?"))
            takeUpTo ("?>", "an instruction");
        else
            return false;
        return true;
    }

    // At the end of the text the search gives npos, which min() turns into the size.
    void skipSpace() { position = std::min (xml.find_first_not_of (" \t\r\n\f\v", position), xml.size()); }

    void skipSpaceAndComments()
    {
        do
            skipSpace();
        while (skipComment());
    }

    void skipDefinitions()
    {
        // Counts angle brackets, starting with the one of the DOCTYPE itself. In <!DOCTYPE a
        // [<!ENTITY b "c">]> the count goes 1, 2, 1, 0, and the last step still moves behind the
        // final bracket.
        for (int open = 1; open > 0; ++position)
        {
            position = std::min (xml.find_first_of ("<>", position), xml.size());
            if (isAtEnd())
                throw Damage{ "the document type doesn't end" };
            open += xml[position] == '<' ? 1 : -1;
        }
    }

    juce::String readName()
    {
        // A byte with its top bit set is part of a letter of several bytes, so names in other
        // alphabets stay whole.
        const auto isNameCharacter = [] (char c) {
            return juce::CharacterFunctions::isLetterOrDigit (c) || (c & 0x80) != 0 ||
                   std::strchr ("_-:.", c) != nullptr;
        };

        const auto start = position;
        while (!isAtEnd() && isNameCharacter (xml[position]))
            ++position;
        if (start == position)
            throw Damage{ "a name is missing" };
        const auto name = toText (xml.substr (start, position - start));
        // Still a plain string here: XmlElement makes the shared identifier of it later, so a
        // refusal comes in time. A name that returns counts once.
        if (!names.add (name))
            throw Damage{ "there are too many names" };
        return name;
    }

    /** What stands for a character behind its "&"; when nothing does, the "&" is itself. */
    void readEntity (std::string& text)
    {
        ++position;
        // The names include their semicolon, so "&lt" without one stays as it is written.
        for (const auto& [name, character] : { std::pair ("amp;", '&'), std::pair ("lt;", '<'), std::pair ("gt;", '>'),
                                               std::pair ("quot;", '"'), std::pair ("apos;", '\'') })
            if (skip (name))
            {
                text += character;
                return;
            }

        constexpr size_t longestNumber = 10;
        // The longest number that can be valid, "#x10FFFF;", has nine bytes. A semicolon further
        // off isn't found, and the digits can't overflow 64 bits.
        const auto number = xml.substr (position, longestNumber);
        const auto end = number.find (';');
        const bool isHex = number.starts_with ("#x") || number.starts_with ("#X");
        // For "&#x41;" the number starts with "#x41;", end is 4, digits are "41" and code is 65:
        // the text gets an "A" and the position moves on by 5.
        const auto digits = toText (number.substr (0, end)).substring (isHex ? 2 : 1);
        const auto code = isHex ? digits.getHexValue64() : digits.getLargeIntValue();
        // Zero would end the string, and surrogates are no characters. The digits are checked as
        // well because JUCE's conversions pass over or stop at what isn't a digit. An empty number
        // gives 0 and fails too.
        const bool isCharacter = number.starts_with ("#") && end != std::string_view::npos && code > 0 &&
                                 code < 0x110000 && !(code >= 0xd800 && code < 0xe000) &&
                                 digits.containsOnly (isHex ? "0123456789abcdefABCDEF" : "0123456789");
        if (!isCharacter)
        {
            // The position is just behind the "&", so the rest is read as ordinary text.
            text += '&';
            return;
        }
        text += juce::String::charToString ((juce::juce_wchar) code).toRawUTF8();
        position += end + 1;
    }

    juce::String readQuotedText()
    {
        const char quote = peek();
        if (quote != '"' && quote != '\'')
            throw Damage{ "a value has no quotes" };

        ++position;
        // The zero ends the set for find_first_of() and isn't searched for itself.
        const char ends[] = { quote, '&', '\0' };
        std::string text;
        for (;;)
        {
            const auto end = xml.find_first_of (ends, position);
            if (end == std::string_view::npos)
                throw Damage{ "a value doesn't end" };
            text += xml.substr (position, end - position);
            position = end;
            if (peek() == quote)
                break;
            readEntity (text);
        }
        ++position;
        return toText (text);
    }

    // Stops in front of ">" or "/>" and leaves it to readElement(), which needs to know which it
    // was. At the end of the text readName() throws, so the loop can't go on for ever.
    void readAttributes (juce::XmlElement& element)
    {
        for (int count = 0;; ++count)
        {
            skipSpaceAndComments();
            if (peek() == '>' || startsWith ("/>"))
                return;
            if (count == mostAttributes)
                throw Damage{ "an element has too many attributes" };

            const auto name = readName();
            skipSpaceAndComments();
            if (!skip ("="))
                throw Damage{ "the attribute " + name + " has no value" };
            skipSpaceAndComments();
            const auto value = readQuotedText();
            // Of attributes with the same name the first one counts; setAttribute() alone would
            // let the last one win.
            if (!element.hasAttribute (name))
                element.setAttribute (name, value);
        }
    }

    // Expects the "<" to be taken already, and returns with the position behind the element's end.
    std::unique_ptr<juce::XmlElement> readElement (int level)
    {
        if (level > deepestLevel)
            throw Damage{ "there are too many levels" };

        auto element = std::make_unique<juce::XmlElement> (readName());
        readAttributes (*element);
        if (skip ("/>"))
            return element;
        // Succeeds each time, since readAttributes() returns only at this or at "/>".
        skip (">");

        // The list of children takes a new one quickly only at its front.
        std::vector<std::unique_ptr<juce::XmlElement>> children;
        // Each turn takes a text, a CDATA part or a child. In <a>x<b/></a> the first turn adds
        // "x", the second finds no text and reads b, then "</" ends the loop. Blank text between
        // tags is dropped, but a CDATA part is kept even when blank.
        while (!skip ("</"))
        {
            if (auto text = readText(); text.containsNonWhitespaceChars())
                children.emplace_back (juce::XmlElement::createTextElement (text));
            else if (skip ("<![CDATA["))
                children.emplace_back (juce::XmlElement::createTextElement (toText (takeUpTo ("]]>", "a text"))));
            else if (!startsWith ("</") && skip ("<"))
                children.push_back (readElement (level + 1));
        }
        takeUpTo (">", "a closing tag");
        // Backwards, so that putting each at the front leaves them in the order of the text.
        // release() hands them over to the element.
        for (auto child = children.rbegin(); child != children.rend(); ++child)
            element->prependChildElement (child->release());
        return element;
    }

    /** Up to the next tag. Comments in the middle leave no trace. */
    juce::String readText()
    {
        std::string text;
        for (;;)
        {
            // It also stops at carriage returns, because "\r\n" and a lone "\r" both become one
            // line feed. At a tag the position stays on its "<", where readElement() goes on.
            const auto end = xml.find_first_of ("<&\r", position);
            if (end == std::string_view::npos)
                throw Damage{ "an element isn't closed" };
            text += xml.substr (position, end - position);
            position = end;

            if (peek() == '&')
                readEntity (text);
            else if (skip ("\r\n") || skip ("\r"))
                text += '\n';
            else if (!skipComment())
                return toText (text);
        }
    }

    // Only a view: the string behind it has to outlive the reader.
    std::string_view xml;
    // Never beyond the size, or substr() would throw an exception that parseForeignXml() doesn't
    // catch.
    size_t position = 0;
    ForeignNames names;
};
} // namespace

std::unique_ptr<juce::XmlElement> parseForeignXml (const juce::String& text, juce::String* error)
{
    XmlReader reader ({ text.toRawUTF8(), text.getNumBytesAsUTF8() });
    try
    {
        return reader.read();
    }
    catch (const Damage& found)
    {
        // Written on failure only; after a success the caller's string is as it was.
        if (error != nullptr)
            *error = "line " + juce::String (reader.getLine()) + ": " + found.what;
        return nullptr;
    }
}

std::unique_ptr<juce::XmlElement> parseForeignXml (const juce::File& file, juce::String* error)
{
    juce::MemoryBlock data;
    if (!loadFile (file, data))
    {
        if (error != nullptr)
            *error = "it can't be read";
        return nullptr;
    }
    // Bytes that aren't valid UTF-8 are converted here, so the reader gets proper UTF-8 in any
    // case.
    return parseForeignXml (juce::String::createStringFromData (data.getData(), (int) data.getSize()), error);
}
