#include "gui/framework/skin/sharedpictures.h"

#include <map>
#include <tuple>

namespace
{
/** An archive may be closed and another one opened in its place, so its path counts, too. */
using picturekey = std::tuple<const jSimpleArchive*, juce::String, juce::String, double>;

struct keptpicture
{
    filmstrip picture;
    juce::uint32 lastUse;
};
using picturemap = std::map<picturekey, keptpicture>;

/** The next preset often has knobs of the last one. */
constexpr juce::uint32 keptMilliseconds = 60000;

void forgetUnused (picturemap& pictures)
{
    const auto now = juce::Time::getMillisecondCounter();
    for (auto kept = pictures.begin(); kept != pictures.end();)
    {
        if (kept->second.picture.image.getReferenceCount() > 1)
            kept->second.lastUse = now;
        kept = now - kept->second.lastUse > keptMilliseconds ? pictures.erase (kept) : std::next (kept);
    }
}

template <typename function>
std::optional<filmstrip> load (const jSimpleArchive& archive, const juce::String& name, double extraScale,
                               picturemap& pictures, function decode)
{
    forgetUnused (pictures);

    const auto& source = archive.findPictureSource (name);
    const picturekey key{ &source, source.getPath(), name, archive.getScale() * extraScale };
    if (const auto known = pictures.find (key); known != pictures.end())
        return known->second.picture;

    std::optional<filmstrip> picture = decode();
    if (picture.has_value() && picture->image.isValid())
        pictures[key] = { *picture, juce::Time::getMillisecondCounter() };
    return picture;
}
} // namespace

juce::Image loadSharedImage (const jSimpleArchive& archive, const juce::String& name, double extraScale)
{
    static picturemap images;
    return load (archive, name, extraScale, images,
                 [&] { return filmstrip{ archive.loadImage (name, false, (float) extraScale) }; })
        ->image;
}

std::optional<filmstrip> loadSharedFilmstrip (const jSimpleArchive& archive, const juce::String& name,
                                              double extraScale)
{
    static picturemap strips;
    const auto strip =
        load (archive, name, extraScale, strips, [&] { return archive.loadFilmstrip (name, extraScale); });
    if (!strip.has_value() || !strip->image.isValid() || strip->frameCount < 1 || strip->frameWidth < 1 ||
        strip->frameHeight < 1)
        return {};
    return strip;
}
