#include "gui/framework/skin/sharedpictures.h"

#include <map>
#include <tuple>

namespace
{
/** An archive may be closed and another one opened in its place, so its path counts, too. */
using picturekey = std::tuple<const jSimpleArchive*, juce::String, juce::String, double>;

template <typename function>
std::optional<filmstrip> load (const jSimpleArchive& archive, const juce::String& name, double extraScale,
                               std::map<picturekey, filmstrip>& pictures, function decode)
{
    for (auto picture = pictures.begin(); picture != pictures.end();)
        picture = picture->second.image.getReferenceCount() > 1 ? std::next (picture) : pictures.erase (picture);

    const picturekey key{ &archive, archive.getPath(), name, archive.getScale() * extraScale };
    if (const auto known = pictures.find (key); known != pictures.end())
        return known->second;

    std::optional<filmstrip> picture = decode();
    if (picture.has_value() && picture->image.isValid())
        pictures[key] = *picture;
    return picture;
}
} // namespace

juce::Image loadSharedImage (const jSimpleArchive& archive, const juce::String& name, double extraScale)
{
    static std::map<picturekey, filmstrip> images;
    return load (archive, name, extraScale, images,
                 [&] { return filmstrip{ archive.loadImage (name, false, (float) extraScale) }; })
        ->image;
}

std::optional<filmstrip> loadSharedFilmstrip (const jSimpleArchive& archive, const juce::String& name,
                                              double extraScale)
{
    static std::map<picturekey, filmstrip> strips;
    const auto strip =
        load (archive, name, extraScale, strips, [&] { return archive.loadFilmstrip (name, extraScale); });
    if (!strip.has_value() || !strip->image.isValid() || strip->frameCount < 1 || strip->frameWidth < 1 ||
        strip->frameHeight < 1)
        return {};
    return strip;
}
