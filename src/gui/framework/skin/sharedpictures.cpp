#include "gui/framework/skin/sharedpictures.h"

#include "gui/framework/lookandfeel/imageoperations.h"

#include <map>
#include <tuple>

namespace
{
/** Every module opens its own archive, but a picture of the same file is the same. Only an archive without a file
   stands for itself. */
using PictureKey = std::tuple<const jSimpleArchive*, juce::String, juce::int64, juce::String, double>;

PictureKey getKey (const jSimpleArchive& archive, const juce::String& name, double extraScale)
{
    const auto& source = archive.findPictureSource (name);
    const auto path = source.getPath();
    const auto scale = archive.getScale() * extraScale;
    if (path.isEmpty())
        return { &source, path, 0, name, scale };
    return { nullptr, path, juce::File (path).getLastModificationTime().toMilliseconds(), name, scale };
}

struct KeptPicture
{
    Filmstrip picture;
    juce::uint32 lastUse;
    juce::Image source{}; ///< that it was made of
};

template <typename Key>
using PictureMap = std::map<Key, KeptPicture>;

PictureMap<PictureKey> images, strips;
PictureMap<std::pair<const juce::ImagePixelData*, juce::String>> derivedImages;

template <typename Key, typename Make>
std::optional<Filmstrip> find (PictureMap<Key>& pictures, const Key& key, Make make, const juce::Image& source = {})
{
    const auto now = juce::Time::getMillisecondCounter();
    if (const auto known = pictures.find (key); known != pictures.end())
    {
        known->second.lastUse = now;
        return known->second.picture;
    }
    std::optional<Filmstrip> picture = make();
    if (picture.has_value() && picture->image.isValid())
        pictures[key] = { *picture, now, source };
    return picture;
}

template <typename Key>
void forgetUnused (PictureMap<Key>& pictures, juce::uint32 milliseconds)
{
    const auto now = juce::Time::getMillisecondCounter();
    for (auto kept = pictures.begin(); kept != pictures.end();)
    {
        auto& [picture, lastUse, source] = kept->second;
        const bool isShown = picture.image.getReferenceCount() > 1;
        if (isShown)
            lastUse = now;
        kept = !isShown && now - lastUse >= milliseconds ? pictures.erase (kept) : std::next (kept);
    }
}
} // namespace

juce::Image loadSharedImage (const jSimpleArchive& archive, const juce::String& name, double extraScale)
{
    return find (images, getKey (archive, name, extraScale),
                 [&] { return Filmstrip{ archive.loadImage (name, false, (float) extraScale) }; })
        ->image;
}

std::optional<Filmstrip> loadSharedFilmstrip (const jSimpleArchive& archive, const juce::String& name,
                                              double extraScale)
{
    const auto strip =
        find (strips, getKey (archive, name, extraScale), [&] { return archive.loadFilmstrip (name, extraScale); });
    if (!strip.has_value() || !strip->image.isValid() || strip->frameCount < 1 || strip->frameWidth < 1 ||
        strip->frameHeight < 1)
        return {};
    return strip;
}

juce::Image deriveSharedImage (const juce::Image& source, const juce::String& recipe,
                               const std::function<juce::Image()>& make)
{
    if (!source.isValid())
        return {};
    return find (
               derivedImages, { source.getPixelData(), recipe }, [&] { return Filmstrip{ make() }; }, source)
        ->image;
}

juce::Image loadFittedImage (const jSimpleArchive& archive, const juce::String& name, int maxWidth, int maxHeight)
{
    const auto picture = loadSharedImage (archive, name);
    return deriveSharedImage (picture, "as large as " + juce::String (maxWidth) + " " + juce::String (maxHeight),
                              [&] { return fitImage (picture, maxWidth, maxHeight); });
}

void forgetUnusedPictures (int milliseconds)
{
    forgetUnused (derivedImages, (juce::uint32) milliseconds); // they hold those that they were made of
    forgetUnused (images, (juce::uint32) milliseconds);
    forgetUnused (strips, (juce::uint32) milliseconds);
}
