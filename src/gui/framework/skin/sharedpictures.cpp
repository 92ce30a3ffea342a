/*
 * Keeps decoded pictures in two maps, one for images and one for filmstrips, so that a picture is
 * decoded at its first request only and later ones share it. Both loaders build a key and hand a
 * decoder to `find`, which runs it when the key is new. The sweep at the end drops entries whose
 * pixels nobody else holds.
 */
#include "gui/framework/skin/sharedpictures.h"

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
    // Without a path, the address of the source tells two archives apart.
    if (path.isEmpty())
        return { &source, path, 0, name, scale };
    // The modification time is part of the key, so a file that was written again is decoded anew.
    return { nullptr, path, juce::File (path).getLastModificationTime().toMilliseconds(), name, scale };
}

struct KeptPicture
{
    Filmstrip picture;
    juce::uint32 lastUse;
};
using PictureMap = std::map<PictureKey, KeptPicture>;

PictureMap images, strips;

template <typename Decode>
std::optional<Filmstrip> find (PictureMap& pictures, const PictureKey& key, Decode decode)
{
    const auto now = juce::Time::getMillisecondCounter();
    if (const auto known = pictures.find (key); known != pictures.end())
    {
        known->second.lastUse = now;
        return known->second.picture;
    }
    std::optional<Filmstrip> picture = decode();
    // A failed decoding isn't kept, so the next request tries again.
    if (picture.has_value() && picture->image.isValid())
        pictures[key] = { *picture, now };
    return picture;
}
} // namespace

juce::Image loadSharedImage (const jSimpleArchive& archive, const juce::String& name, double extraScale)
{
    // The decoder gives a `Filmstrip` even around an invalid image, so the optional has a value
    // here.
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

void forgetUnusedPictures (int milliseconds)
{
    const auto now = juce::Time::getMillisecondCounter();
    for (auto* pictures : { &images, &strips })
        for (auto kept = pictures->begin(); kept != pictures->end();)
        {
            auto& [picture, lastUse] = kept->second;
            // The map itself holds one reference; a second one means that somebody still has the
            // picture.
            const bool isShown = picture.image.getReferenceCount() > 1;
            if (isShown)
                lastUse = now;
            // Unsigned subtraction stays right when the millisecond counter wraps to 0.
            const bool isOld = !isShown && now - lastUse >= (juce::uint32) milliseconds;
            kept = isOld ? pictures->erase (kept) : std::next (kept);
        }
}
