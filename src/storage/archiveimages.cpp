#include "storage/foreignsvg.h"
#include "storage/imagedecoder.h"
#include "storage/images.h"
#include "storage/simplearchive.h"

namespace
{
struct Variant
{
    juce::String name;
    double factor;
};

/** Looks for the picture drawn at two, three or four times its size. */
Variant findVariant (const jSimpleArchive& archive, const juce::String& name)
{
    for (int size = 2; size <= 4; ++size)
    {
        const auto drawnLarger = "GUIx" + juce::String (size) + " " + name;
        if (archive.fileExists (drawnLarger))
            return { drawnLarger, 1.0 / size };
    }
    return { name, 1.0 };
}

juce::Image drawSvg (const juce::String& text, float scale)
{
    const auto page = parseForeignSvg (text);
    if (page == nullptr)
        return {};

    // The drawable's own bounds reach only as far as its shapes, which would cut off the margins.
    const auto area = page->getContentArea();
    const auto width = area.getWidth() * scale, height = area.getHeight() * scale;
    if (!isReasonableImageSize (width, height))
        return {};

    auto image = createBlankImage ((int) width, (int) height);
    juce::Graphics g (image);
    page->draw (g, 1.0f, juce::AffineTransform::translation (-area.getPosition()).scaled (scale));
    return image;
}
} // namespace

juce::Image jSimpleArchive::loadImage (const juce::String& askedName, bool nativeSize, float extraScale) const
{
    if (askedName.isEmpty())
        return {};

    Variant picture{ askedName.replaceCharacter ('\\', '/'), 1.0 };
    const juce::StringArray extensions{ ".jpg", ".png", ".svg" };
    if (!extensions.contains (picture.name.getLastCharacters (4), true))
        for (const auto& extension : extensions)
            if (fileExists (picture.name + extension))
            {
                picture.name += extension;
                break;
            }

    const auto drawnScale = (float) getScale() * extraScale;
    if (!nativeSize && drawnScale > 1.0f)
        picture = findVariant (*this, picture.name);

    if (picture.name.endsWithIgnoreCase (".svg"))
        return drawSvg (loadFileAsString (picture.name), drawnScale);

    juce::MemoryBlock data;
    loadFileAsData (picture.name, data);
    const auto image = decodeImage (data);
    const auto factor = drawnScale * picture.factor;
    return nativeSize || drawnScale == 1.0f || factor == 1.0 ? image : scaleImage (image, factor);
}

std::optional<Filmstrip> jSimpleArchive::loadFilmstrip (const juce::String& askedName, double extraScale) const
{
    Variant picture{ askedName.replaceCharacter ('\\', '/'), 1.0 };
    const auto drawnScale = (double) (float) (getScale() * extraScale);
    if (drawnScale > 1.0 || !fileExists (picture.name))
        picture = findVariant (*this, picture.name);

    constexpr size_t headerSize = 3;
    juce::MemoryBlock data;
    if (!loadFileAsData (picture.name, data) || data.getSize() <= headerSize)
        return {};

    const int frameWidth = (juce::uint8) data[0], frameCount = (juce::uint8) data[2];
    int frameHeight = (juce::uint8) data[1];
    data.removeSection (0, headerSize);
    const auto image = decodeImage (data);
    if (frameHeight == 0 && frameCount > 0) // more than a byte can hold: the picture tells
        frameHeight = image.getHeight() / frameCount;
    Filmstrip strip{ image, frameCount, frameWidth, frameHeight };

    const auto factor = drawnScale * picture.factor;
    strip.frameWidth = (int) (frameWidth * factor);
    strip.frameHeight = (int) (frameHeight * factor);
    if (strip.image.isValid() && (strip.frameWidth != frameWidth || strip.frameHeight != frameHeight))
    {
        const auto sets = strip.image.getHeight() == 2 * strip.frameCount * frameHeight ? 2 : 1;
        if (!isReasonableImageSize (strip.frameWidth, (double) sets * strip.frameHeight * strip.frameCount))
            return {};
        strip.image = resampleImage (strip.image, strip.frameWidth, sets * strip.frameHeight * strip.frameCount);
    }
    return strip;
}

const jSimpleArchive& jSimpleArchive::findPictureSource (const juce::String& name) const
{
    // It may be drawn larger, or asked for without its ending. What has no index may hold anything.
    const auto plainName = name.replaceCharacter ('\\', '/');
    const bool mayHaveIt = entries.empty()
                               ? isValid()
                               : std::any_of (entries.begin(), entries.end(),
                                              [&] (const auto& entry) { return entry.name.contains (plainName); });
    return mayHaveIt || next == nullptr ? *this : next->findPictureSource (name);
}
