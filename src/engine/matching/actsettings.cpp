/*
 * Looks up one named child of a shared XML file and returns a copy, because the parsed document is
 * freed when the function returns.
 */
#include "engine/matching/actsettings.h"

#include "common/foreignxml.h"
#include "storage/sharedfolder.h"

std::unique_ptr<juce::XmlElement> readActSettings (const juce::String& name)
{
    const auto file = parseForeignXml (getSharedFile ("K5_act.xml"));
    if (file == nullptr || !file->getTagName().equalsIgnoreCase ("act"))
        return nullptr;

    const auto* const entry = name.isNotEmpty() ? file->getChildByName (name) : nullptr;
    return entry != nullptr ? std::make_unique<juce::XmlElement> (*entry) : nullptr;
}
