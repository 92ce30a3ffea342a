/*
 * Keeps the symbols of a page so that panels can share them. Drawings and pictures are stored by
 * name at their first use, and a picture's turned versions are made from the upright one when they
 * are first asked for.
 */
#include "gui/circuiteditor/symbolcache.h"

#include "gui/framework/lookandfeel/imageoperations.h"
#include "storage/foreignsvg.h"
#include "storage/sharedfolder.h"

const juce::Image& symbolImageSet::get (symbolOrientation orientation)
{
    using enum symbolOrientation;
    static const juce::Image nothing;
    if (orientation == ground)
        return turned[0];
    // The enum lists pins and none before R0, so they are sorted out here, as is a picture that
    // failed to load.
    if (orientation < R0 || !turned[0].isValid())
        return nothing;

    auto& image = turned[(size_t) orientation - (size_t) R0];
    if (!image.isValid())
        image = [&]
        {
            const auto& upright = turned[0];
            switch (orientation)
            {
                case R90:
                    return rotateImageClockwise (upright);
                case R180:
                    return rotateImage180 (upright);
                case R270:
                    return rotateImageCounterClockwise (upright);
                case M0:
                    return mirrorImageHorizontally (upright);
                // Turning clockwise and then mirroring amounts to swapping x and y, which is what
                // these two steps give together.
                case M90:
                    return rotateImage180 (antiTransposeImage (upright));
                case M180:
                    return mirrorImageVertically (upright);
                default:
                    return antiTransposeImage (upright);
            }
        }();
    return image;
}

symbolDrawableCache::symbolDrawableCache()
    : archive (openArchiveOrFolder (getSharedFile ("gui/circuits").getFullPathName()))
{
}

const juce::DrawableComposite* symbolDrawableCache::getDrawable (const juce::String& name)
{
    // The entry is made before loading, so a missing symbol stays null and isn't looked for again.
    const auto [entry, isNew] = drawables.try_emplace (name);
    if (isNew && archive != nullptr)
        entry->second = parseForeignSvg (archive->loadFileAsString (name + ".svg"));
    return entry->second.get();
}

symbolImageSet& symbolDrawableCache::getImages (const juce::String& fileName, const jSimpleArchive* source)
{
    const auto found = images.find (fileName);
    if (found != images.end())
        return found->second;
    // References into a std::map stay valid when more entries are added, so callers may keep the
    // result.
    return images.emplace (fileName, source != nullptr ? source->loadImage (fileName, true) : juce::Image())
        .first->second;
}
