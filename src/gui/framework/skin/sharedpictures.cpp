#include "gui/framework/skin/sharedpictures.h"

#include <map>
#include <tuple>

namespace
{
/** An archive may be closed and another one opened in its place, so its path counts, too. */
using PictureKey = std::tuple<const jSimpleArchive*, juce::String, juce::String, double>;

struct KeptPicture
{
    Filmstrip picture;
    juce::uint32 lastUse;
};
using PictureMap = std::map<PictureKey, KeptPicture>;

/** The next preset often has knobs of the last one. */
constexpr juce::uint32 keptMilliseconds = 60000;

void forgetUnused (PictureMap& pictures)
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
std::optional<Filmstrip> load (const jSimpleArchive& archive, const juce::String& name, double extraScale,
                               PictureMap& pictures, function decode)
{
    forgetUnused (pictures);

    const auto& source = archive.findPictureSource (name);
    const PictureKey key{ &source, source.getPath(), name, archive.getScale() * extraScale };
    if (const auto known = pictures.find (key); known != pictures.end())
        return known->second.picture;

    std::optional<Filmstrip> picture = decode();
    if (picture.has_value() && picture->image.isValid())
        pictures[key] = { *picture, juce::Time::getMillisecondCounter() };
    return picture;
}
} // namespace

juce::Image loadSharedImage (const jSimpleArchive& archive, const juce::String& name, double extraScale)
{
    static PictureMap images;
    return load (archive, name, extraScale, images,
                 [&] { return Filmstrip{ archive.loadImage (name, false, (float) extraScale) }; })
        ->image;
}

std::optional<Filmstrip> loadSharedFilmstrip (const jSimpleArchive& archive, const juce::String& name,
                                              double extraScale)
{
    static PictureMap strips;
    const auto strip =
        load (archive, name, extraScale, strips, [&] { return archive.loadFilmstrip (name, extraScale); });
    if (!strip.has_value() || !strip->image.isValid() || strip->frameCount < 1 || strip->frameWidth < 1 ||
        strip->frameHeight < 1)
        return {};
    return strip;
}
