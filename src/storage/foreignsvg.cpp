#include "storage/foreignsvg.h"

#include "common/foreignxml.h"
#include "storage/imagedecoder.h"

#include <algorithm>
#include <functional>
#include <map>

namespace
{
/** Beyond these a drawing is no part of a panel. JUCE's work grows with the square of some. */
constexpr size_t longestText = 4 << 20;
constexpr int mostElements = 10000, longestTransform = 1000;
constexpr double mostCopiedText = 5e7, mostDashes = 1e5, mostEmbeddedPixels = 1 << 24;

constexpr auto dashArray = "stroke-dasharray";

void forEachElement (juce::XmlElement& xml, const std::function<void (juce::XmlElement&)>& action)
{
    action (xml);
    for (auto* child : xml.getChildIterator())
        forEachElement (*child, action);
}

/** Sets what "fill: red; stroke: blue" says, except what the element says itself. */
void applyStyle (juce::XmlElement& xml, const juce::String& declarations)
{
    for (const auto& declaration : juce::StringArray::fromTokens (declarations, ";", "\"'"))
    {
        const auto name = declaration.upToFirstOccurrenceOf (":", false, false).trim();
        if (juce::XmlElement::isValidXmlName (name) && !xml.hasAttribute (name))
            xml.setAttribute (name, declaration.fromFirstOccurrenceOf (":", false, false).trim());
    }
}

/** Writes every style to the elements that it is for, so that all that follows has one place to look at. */
void resolveStyles (juce::XmlElement& svg)
{
    std::map<juce::String, juce::String> classes;
    forEachElement (svg,
                    [&] (juce::XmlElement& xml)
                    {
                        if (!xml.hasTagNameIgnoringNamespace ("style"))
                            return;
                        for (const auto& rule : juce::StringArray::fromTokens (xml.getAllSubText(), "}", ""))
                            for (const auto& selector : juce::StringArray::fromTokens (
                                     rule.upToFirstOccurrenceOf ("{", false, false), ",", ""))
                                if (selector.trim().startsWithChar ('.'))
                                    classes[selector.trim().substring (1).toLowerCase()]
                                        << rule.fromFirstOccurrenceOf ("{", false, false) << ";";
                        xml.deleteAllChildElements();
                    });
    forEachElement (svg,
                    [&] (juce::XmlElement& xml)
                    {
                        applyStyle (xml, xml.getStringAttribute ("style"));
                        for (const auto& name : juce::StringArray::fromTokens (xml.getStringAttribute ("class"), false))
                            if (const auto found = classes.find (name.toLowerCase()); found != classes.end())
                                applyStyle (xml, found->second);
                        xml.removeAttribute ("style");
                        xml.removeAttribute ("class");
                    });
}

/** JUCE follows references wherever they lead. So that none leads back to itself, clips aren't clipped in turn, and
    nothing uses a "use". Only the shapes of a clip count, not their outlines. */
void removeLoops (juce::XmlElement& xml, bool isInClip = false)
{
    isInClip = isInClip || xml.hasTagNameIgnoringNamespace ("clipPath");
    if (isInClip)
    {
        xml.setAttribute ("clip-path", "");
        xml.setAttribute ("stroke", "none");
    }
    if (xml.hasTagNameIgnoringNamespace ("use"))
        xml.removeAttribute ("id");
    for (auto* child : xml.getChildIterator())
        removeLoops (*child, isInClip);
}

/** Whatever refers to a shape, clip or gradient copies it: a small file could ask for more than there is memory. */
bool copiesTooMuch (juce::XmlElement& svg)
{
    double shapes = 0, uses = 0, largestShape = 0, largestDefinition = 0;
    const std::function<double (juce::XmlElement&)> measure = [&] (juce::XmlElement& xml)
    {
        const auto shape = xml.getStringAttribute ("d").length() + xml.getStringAttribute ("points").length();
        double size = 100 + shape;
        for (auto* child : xml.getChildIterator())
            size += measure (*child);

        ++shapes;
        uses += xml.hasTagNameIgnoringNamespace ("use");
        largestShape = std::max (largestShape, (double) shape);
        for (const auto* definition : { "clipPath", "linearGradient", "radialGradient" })
            if (xml.hasTagNameIgnoringNamespace (definition))
                largestDefinition = std::max (largestDefinition, size);
        return size;
    };
    measure (svg);
    return shapes > mostElements || shapes * largestDefinition + uses * largestShape > mostCopiedText;
}

/** A picture within the drawing goes through our own decoder. The name of a file leads nowhere. */
void replaceImage (juce::XmlElement& xml)
{
    const auto link = xml.getStringAttribute ("xlink:href");
    const auto base64 = link.fromFirstOccurrenceOf (",", false, false).removeCharacters ("\t\n\r ");
    juce::MemoryOutputStream data, png;
    juce::Image image;
    if (link.startsWith ("data:") && juce::Base64::convertFromBase64 (data, base64))
        image = decodeImage (data.getMemoryBlock());

    const auto width = xml.getDoubleAttribute ("width", image.getWidth());
    const auto height = xml.getDoubleAttribute ("height", image.getHeight());
    const bool isUsable = image.isValid() && width >= 1 && height >= 1 && width * height <= mostEmbeddedPixels &&
                          juce::PNGImageFormat().writeImageToStream (image, png);
    xml.setAttribute ("xlink:href",
                      isUsable ? "data:image/png;base64," + juce::Base64::toBase64 (png.getData(), png.getDataSize())
                               : juce::String ("data:"));
}

void removeTraps (juce::XmlElement& xml)
{
    // JUCE looks for the number of a last "h" or "v" beyond the end of the text, unless something else stands there.
    if (xml.hasAttribute ("d"))
        xml.setAttribute ("d", xml.getStringAttribute ("d") + " x");
    if (xml.hasTagNameIgnoringNamespace ("image"))
        replaceImage (xml);
    for (const auto* transform : { "transform", "gradientTransform" })
        if (xml.getStringAttribute (transform).length() > longestTransform)
            xml.removeAttribute (transform);
}

double measureOutlines (const juce::Component& drawing)
{
    const auto* path = dynamic_cast<const juce::DrawablePath*> (&drawing);
    double length = path != nullptr ? path->getPath().getLength() : 0;
    for (const auto* child : drawing.getChildren())
        length += measureOutlines (*child);
    return length;
}

/** Dashes that are too short for the lines that they divide leave whole lines. */
void removeTinyDashes (juce::XmlElement& svg)
{
    std::vector<juce::XmlElement*> dashed;
    forEachElement (svg,
                    [&] (juce::XmlElement& xml)
                    {
                        if (xml.hasAttribute (dashArray))
                            dashed.push_back (&xml);
                    });
    if (dashed.empty())
        return;

    auto withoutStrokes = svg;
    forEachElement (withoutStrokes, [] (juce::XmlElement& xml) { xml.removeAttribute ("stroke"); });
    const auto drawing = juce::Drawable::createFromSVG (withoutStrokes);
    const auto length = drawing != nullptr ? measureOutlines (*drawing) : 0.0;
    for (auto* xml : dashed)
    {
        const auto dashes = juce::StringArray::fromTokens (xml->getStringAttribute (dashArray), ", ", "");
        double sum = 0;
        for (const auto& dash : dashes)
            sum += std::max (0.0, dash.getDoubleValue());
        if (!(length * dashes.size() <= sum * mostDashes))
            xml->removeAttribute (dashArray);
    }
}
} // namespace

std::unique_ptr<juce::DrawableComposite> parseForeignSvg (const juce::String& text)
{
    const auto svg = text.getNumBytesAsUTF8() <= longestText ? parseForeignXml (text) : nullptr;
    if (svg == nullptr || !svg->hasTagNameIgnoringNamespace ("svg") || copiesTooMuch (*svg))
        return nullptr;

    resolveStyles (*svg);
    removeLoops (*svg);
    forEachElement (*svg, removeTraps);
    removeTinyDashes (*svg);

    auto drawable = juce::Drawable::createFromSVG (*svg);
    auto* page = dynamic_cast<juce::DrawableComposite*> (drawable.get());
    if (page != nullptr)
        drawable.release();
    return std::unique_ptr<juce::DrawableComposite> (page);
}
