#include "storage/foreignsvg.h"

#include "storage/foreignxml.h"

namespace
{
/** JUCE follows references wherever they lead. So that none leads back to itself, clips aren't clipped in turn, and
    nothing uses a "use". */
void removeLoops (juce::XmlElement& xml, bool isInClip = false)
{
    isInClip = isInClip || xml.hasTagNameIgnoringNamespace ("clipPath");
    if (isInClip)
        xml.setAttribute ("clip-path", "");
    if (xml.hasTagNameIgnoringNamespace ("use"))
        xml.removeAttribute ("id");
    for (auto* child : xml.getChildIterator())
        removeLoops (*child, isInClip);
}
} // namespace

std::unique_ptr<juce::DrawableComposite> parseForeignSvg (const juce::String& text)
{
    const auto xml = parseForeignXml (text);
    if (xml == nullptr || !xml->hasTagNameIgnoringNamespace ("svg"))
        return nullptr;
    removeLoops (*xml);

    auto drawable = juce::Drawable::createFromSVG (*xml);
    auto* page = dynamic_cast<juce::DrawableComposite*> (drawable.get());
    if (page != nullptr)
        drawable.release();
    return std::unique_ptr<juce::DrawableComposite> (page);
}
