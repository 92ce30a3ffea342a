/*
 * Converts value trees to XML and back without losing the type of a value. Both directions share
 * the table of types and readValue(): the writer first tries the plain text, reads it back under
 * the same name, and adds the type's mark only if something else comes out. A change to how plain
 * text is read therefore also changes which values get a mark. Reading accepts any text, whereas
 * writing gives up on the whole tree if one part can't be expressed.
 */
#include "storage/valuetreexml.h"

#include "common/numbers.h"

#include <charconv>
#include <cmath>
#include <optional>

namespace
{
template <typename Number>
std::optional<juce::var> readNumber (const juce::String& text)
{
    Number number{};
    const auto* end = text.toRawUTF8() + text.getNumBytesAsUTF8();
    const auto result = std::from_chars (text.toRawUTF8(), end, number);
    // The whole text has to be the number: "5x" is refused, and so is "3000000000" for an int,
    // which is out of range.
    if (text.isEmpty() || result.ec != std::errc() || result.ptr != end)
        return {};
    return juce::var (number);
}

/** As people write it: "+6" is a number, while "Infinity" is the name of a pedal. */
std::optional<juce::var> readPlainNumber (const juce::String& text)
{
    // std::from_chars takes no leading "+", so it is removed first. It does take "inf" and "nan",
    // which the next line turns away. Behind the mark "double:" they are still read.
    const auto number = readNumber<double> (text.startsWithChar ('+') ? text.substring (1) : text);
    return number && std::isfinite ((double) *number) ? number : std::nullopt;
}

std::optional<juce::var> readBool (const juce::String& text)
{
    if (text == "true" || text == "1")
        return juce::var (true);
    if (text == "false" || text == "0")
        return juce::var (false);
    return {};
}

std::optional<juce::var> readText (const juce::String& text) { return juce::var (text); }

std::optional<juce::var> readBinary (const juce::String& text)
{
    juce::MemoryOutputStream data;
    if (!juce::Base64::convertFromBase64 (data, text))
        return {};
    return juce::var (data.getMemoryBlock());
}

struct ValueType
{
    const char* mark;
    bool (juce::var::*matches)() const noexcept;
    std::optional<juce::var> (*read) (const juce::String&);
};

// The colon belongs to the mark, so "int64:5" isn't mistaken for an "int:". Void values, arrays
// and objects match no row and can't be written.
const ValueType valueTypes[] = {
    { "int:", &juce::var::isInt, readNumber<int> }, { "int64:", &juce::var::isInt64, readNumber<juce::int64> },
    { "bool:", &juce::var::isBool, readBool },      { "double:", &juce::var::isDouble, readNumber<double> },
    { "text:", &juce::var::isString, readText },    { "binary:", &juce::var::isBinaryData, readBinary },
};

bool hasPrefix (const juce::String& name, juce::juce_wchar prefix)
{
    // "iSync" has the prefix, "input" has not. For a name of one letter name[1] is the terminating
    // null, which is no capital.
    return name[0] == prefix && juce::CharacterFunctions::isUpperCase (name[1]);
}

juce::var readValue (const juce::String& name, const juce::String& text)
{
    // A mark counts only if the rest can be read as its type. "int:abc" falls through and ends as
    // text, mark included.
    for (const auto& type : valueTypes)
        if (text.startsWith (type.mark))
            if (const auto value = type.read (text.substring ((int) std::strlen (type.mark))))
                return *value;

    // The text "5" becomes the int 5 under "iSync" and the double 5.0 under "gain". What doesn't
    // fit stays text.
    const auto plain = hasPrefix (name, 'i')   ? readNumber<int> (text)
                       : hasPrefix (name, 'b') ? readBool (text)
                                               : readPlainNumber (text);
    return plain.value_or (juce::var (text));
}

juce::String writePlain (const juce::var& value)
{
    if (value.isBool())
        return value ? "true" : "false";
    if (value.isDouble())
        return numberText (value);
    if (const auto* data = value.getBinaryData())
        return juce::Base64::toBase64 (data->getData(), data->getSize());
    return value.toString();
}
} // namespace

juce::ValueTree valueTreeFromXml (const juce::XmlElement& xml)
{
    juce::ValueTree tree (xml.getTagName());
    for (int i = 0; i < xml.getNumAttributes(); ++i)
        tree.setProperty (xml.getAttributeName (i), readValue (xml.getAttributeName (i), xml.getAttributeValue (i)),
                          nullptr);
    for (const auto* child : xml.getChildIterator())
        if (!child->isTextElement())
            tree.appendChild (valueTreeFromXml (*child), nullptr);
    return tree;
}

std::unique_ptr<juce::XmlElement> valueTreeToXml (const juce::ValueTree& tree)
{
    // This also catches an invalid tree, whose type is empty.
    if (!juce::XmlElement::isValidXmlName (tree.getType().toString()))
        return nullptr;

    auto xml = std::make_unique<juce::XmlElement> (tree.getType());
    for (int i = 0; i < tree.getNumProperties(); ++i)
    {
        const auto name = tree.getPropertyName (i);
        const auto& value = tree[name];
        const auto* type = std::find_if (std::begin (valueTypes), std::end (valueTypes),
                                         [&] (const auto& t) { return (value.*t.matches)(); });
        if (type == std::end (valueTypes) || !juce::XmlElement::isValidXmlName (name.toString()))
            return nullptr;

        const auto text = writePlain (value);
        // The int 5 is written as "5" under "iSync", but under "count" it would come back as a
        // double, so it becomes "int:5". A text that happens to be "int:5" is written as
        // "text:int:5".
        const auto readsBack = readValue (name.toString(), text).equalsWithSameType (value);
        xml->setAttribute (name, readsBack ? text : type->mark + text);
    }

    for (const auto& child : tree)
    {
        auto element = valueTreeToXml (child);
        // One child that can't be written fails the whole tree, so nothing is dropped silently.
        if (element == nullptr)
            return nullptr;
        xml->addChildElement (element.release());
    }
    return xml;
}
