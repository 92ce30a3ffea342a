/*
 * Parses XML text with JUCE after a scan has turned away what nests deeper than deepestLevel.
 * JUCE's parser calls itself for nested elements, so the scan, a plain loop, has to come first.
 * Text that fails at either stage gives null.
 */
#include "storage/foreignxml.h"

#include <algorithm>
#include <string_view>

namespace
{
constexpr int deepestLevel = 200;

/** The position of a tag's ">"; those within quotes don't end it. */
size_t findEndOfTag (std::string_view xml, size_t position)
{
    // A quote that is never closed moves the position to the end of the text, and the result is
    // then npos.
    while ((position = xml.find_first_of ("\"'>", position)) < xml.size() && xml[position] != '>')
        position = std::min (xml.find (xml[position], position + 1), xml.size() - 1) + 1;
    return position;
}

bool isTooDeep (std::string_view xml)
{
    int level = 0;
    for (auto position = xml.find ('<'); position < xml.size(); position = xml.find ('<', position + 1))
    {
        const auto rest = xml.substr (position);
        if (rest.starts_with ("<!--"))
            position = xml.find ("-->", position);
        else if (rest.starts_with ("<![CDATA["))
            position = xml.find ("]]>", position);
        else if (rest.starts_with ("<?"))
            position = xml.find ("?>", position);
        else if (rest.starts_with ("</"))
            level = std::max (level - 1, 0);
        else if (!rest.starts_with ("<!"))
        {
            position = findEndOfTag (xml, position);
            // A tag ending in "/>" opens no level. 200 open elements pass, the 201st ends the
            // scan.
            if (position < xml.size() && xml[position - 1] != '/' && ++level > deepestLevel)
                return true;
        }

        // A missing end mark leaves npos here; adding 1 would wrap to 0 and start the scan over.
        if (position >= xml.size())
            return false;
    }
    return false;
}
} // namespace

std::unique_ptr<juce::XmlElement> parseForeignXml (const juce::String& text, juce::String* error)
{
    // Entities stay as they are written: two that hold each other would be expanded for ever.
    juce::XmlDocument document (text.replace ("<!ENTITY", "<!IGNORED", true));
    auto xml = isTooDeep ({ text.toRawUTF8(), text.getNumBytesAsUTF8() }) ? nullptr : document.getDocumentElement();
    if (xml == nullptr && error != nullptr)
        *error = document.getLastParseError();
    return xml;
}
