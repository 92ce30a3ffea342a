/*
 * Turns the XML description of a module's network into a tree of levels. Each circuit or section
 * becomes an entry of its level, and a section also gets a child node, built by the same
 * constructor from the section's own element.
 */
#include "gui/circuiteditor/circuitnetwork.h"

namespace
{
circuitNetworkEntry readEntry (const juce::XmlElement& element)
{
    circuitNetworkEntry entry;
    // Any tag but "circuit" counts as a section, so the caller must sort out texts and maps
    // itself. Missing attributes become 0, false or empty.
    entry.isSection = !element.hasTagName ("circuit");
    // A tag "filter" gives "section_filter".
    entry.stockname = entry.isSection ? "section_" + element.getTagName() : element.getStringAttribute ("stockname");
    entry.SUID = element.getIntAttribute ("SUID");
    entry.x = element.getIntAttribute ("x");
    entry.y = element.getIntAttribute ("y");
    entry.bAConly = element.getBoolAttribute ("bAConly");
    entry.bIs64bit = element.getBoolAttribute ("bIs64bit");
    entry.bIsSaggy = element.getBoolAttribute ("bIsSaggy");
    entry.bSimplified = element.getBoolAttribute ("bSimplified");
    entry.bObfuscatedUI = element.getBoolAttribute ("bObfuscatedUI");
    entry.bIsOversampled = element.getBoolAttribute ("bIsOversampled");
    entry.iPostLp_kHz = element.getIntAttribute ("iPostLp_kHz");
    return entry;
}

/** The list that a map element adds to; null for anything else. */
circuitNetworkEntry::NamePairs* findMap (circuitNetworkEntry& entry, const juce::XmlElement& element)
{
    if (element.hasTagName ("nodemap"))
        return &entry.nodemap;
    if (element.hasTagName ("parametermap"))
        return &entry.parametermap;
    return element.hasTagName ("parametertransformation") ? &entry.parametertransformation : nullptr;
}
} // namespace

circuitNetworkNode::circuitNetworkNode (const juce::XmlElement& level, circuitNetworkNode* parentLevel, int suid)
    : parent (parentLevel), sectionSuid (suid)
{
    for (const auto* element : level.getChildIterator())
    {
        auto entry = readEntry (*element);
        if (element->isTextElement() || findMap (entry, *element) != nullptr)
            continue; // a map belongs to the level itself
        // Just the first attribute of a map element is read: a nodemap with in="n1" adds the pair
        // ("in", "n1").
        for (const auto* child : element->getChildIterator())
            if (auto* const map = findMap (entry, *child); map != nullptr && child->getNumAttributes() > 0)
                map->emplace_back (child->getAttributeName (0), child->getAttributeValue (0));
        // Children are added in the order of the section entries, so the second section's inside
        // is children[1]. Each child keeps a pointer to this node, which therefore has to stay
        // where it is in memory.
        if (entry.isSection)
            children.push_back (std::make_unique<circuitNetworkNode> (*element, this, entry.SUID));
        // The entry is moved away last, since its maps and SUID are still used above.
        entries.push_back (std::move (entry));
    }
}
