// The pictures with which players dress their modules, and the lists of what a preset needs.

#include "common/atomicfile.h"
#include "common/readfile.h"
#include "common/safepaths.h"
#include "storage/banklist.h"
#include "storage/imagedecoder.h"
#include "storage/images.h"
#include "storage/jpresetmanager.h"

#include <juce_cryptography/juce_cryptography.h>

namespace
{
// Both list names occur twice: in a preset's folder for that preset alone, and in the bank's
// folder for all its presets together.
constexpr auto modulesName = "single_module.txt";
constexpr auto imagesName = "customization_images.txt";
constexpr auto imagesFolderName = "customizations";

/** Copies the pictures that the target lacks and the source has. */
juce::Result copyImages (const juce::StringArray& names, const juce::File& source, const juce::File& target)
{
    // The first failure ends the loop, and pictures copied before it stay.
    for (const auto& name : names)
    {
        const auto from = source.getChildFile (name), to = target.getChildFile (name);
        // A listed picture that the source lacks is passed over without an error. One that the
        // target already has is never overwritten, so running this again copies only what is still
        // absent.
        if (safeName (name).isEmpty() || !from.existsAsFile() || to.exists())
            continue;

        juce::MemoryBlock data;
        if (!loadFile (from, data))
            return juce::Result::fail ("Could not read " + from.getFullPathName());
        if (const auto written = writeFileAtomically (to, data); written.failed())
            return written;
    }
    return juce::Result::ok();
}
} // namespace

// Copies from the shared pictures into the bank's own folder, going by the bank's list, which must
// therefore be up to date. Unless forced, a bank without meta.xml is left alone, and that counts
// as success.
juce::Result jPresetManager::gatherBankCustomizations (const juce::File& bankFolder, bool forced) const
{
    if (!forced && !bankFolder.getChildFile ("meta.xml").existsAsFile())
        return juce::Result::ok();
    return copyImages (banklist::readLines (bankFolder.getChildFile (imagesName)),
                       getPresetsFolder().getChildFile (imagesFolderName), bankFolder.getChildFile (imagesFolderName));
}

// The opposite way to gatherBankCustomizations: the bank's pictures go to the shared folder, from
// which loadCustomizationImage reads.
juce::Result jPresetManager::installBankCustomizations (const juce::File& bankFolder) const
{
    return copyImages (banklist::readLines (bankFolder.getChildFile (imagesName)),
                       bankFolder.getChildFile (imagesFolderName), getPresetsFolder().getChildFile (imagesFolderName));
}

juce::Result jPresetManager::rebuildBankCustomizationLists (const juce::File& bankFolder) const
{
    const auto presets = banklist::findFolders (bankFolder);
    // Going on with an incomplete listing would drop the lines of the unread presets from the
    // bank's lists.
    if (!presets.has_value())
        return juce::Result::fail ("Could not read the presets of the bank.");
    for (const auto* name : { modulesName, imagesName })
    {
        juce::StringArray lines;
        for (const auto& preset : *presets)
            for (const auto& line : banklist::readLines (bankFolder.getChildFile (preset + "/" + name)))
                lines.addIfNotAlreadyThere (line, true);
        if (const auto written = banklist::writeLines (bankFolder.getChildFile (name), lines); written.failed())
            return written;
    }
    return juce::Result::ok();
}

bool jPresetManager::setCustomizationLists (const PresetIds& ids, const juce::StringArray& modules,
                                            const juce::StringArray& images)
{
    return workBesideList (
        [&]
        {
            const auto* bank = findWritableBank (ids.bank);
            if (bank == nullptr || !banklist::isUsableId (ids.preset))
                return juce::Result::fail ("Error trying to update meta data of a Read-Only preset.");

            auto result = juce::Result::ok();
            auto isChanged = false;
            // Without a preset folder nothing is written or rebuilt, but the pictures are still
            // gathered below.
            if (const auto preset = bank->path.getChildFile (ids.preset); preset.isDirectory())
                for (const auto& [name, lines] : { std::pair (modulesName, modules), { imagesName, images } })
                    if (const auto file = preset.getChildFile (name); result.wasOk())
                    {
                        // The old lines must be compared before the next statement overwrites
                        // them. Either list being different is enough to rebuild both of the
                        // bank's lists.
                        isChanged |= banklist::readLines (file) != lines;
                        result = banklist::writeLines (file, lines);
                    }
            if (result.wasOk() && isChanged) // a large bank takes a while
                result = rebuildBankCustomizationLists (bank->path);
            // Gathering comes last, as it reads the list that the rebuild has just written.
            return result.wasOk() ? gatherBankCustomizations (bank->path, false) : result;
        });
}

// The copy is named after the MD5 of its content, so importing the same picture twice gives the
// same name and writes one file. An empty name means failure.
juce::String jPresetManager::importCustomizationImage (const juce::File& image)
{
    juce::MemoryBlock data;
    if (getPresetsFolder() == juce::File() || !loadFile (image, data))
        return {};

    // Held from the check for an existing copy until the new one is written; the picture is read
    // before that.
    const juce::ScopedLock hold (lock);
    const auto name = juce::MD5 (data).toHexString();
    const auto copy = getPresetsFolder().getChildFile (imagesFolderName).getChildFile (name);
    return copy.existsAsFile() || writeFileAtomically (copy, data).wasOk() ? name : juce::String();
}

// Width and height are both wish and answer: -1 leaves a side open, and on success they hold the
// size of the returned image. On failure they stay as they were.
juce::Image jPresetManager::loadCustomizationImage (const juce::String& name, int& width, int& height)
{
    if (safeName (name).isEmpty() || getPresetsFolder() == juce::File())
        return {};

    const auto image = decodeImage (getPresetsFolder().getChildFile (imagesFolderName).getChildFile (name));
    if (!image.isValid())
        return {};

    const auto ownWidth = (float) image.getWidth(), ownHeight = (float) image.getHeight();
    if (width == -1 && height == -1)
    {
        width = image.getWidth();
        height = image.getHeight();
        return image;
    }
    // The proportions are always kept, and a given width wins over a given height. For a picture
    // of 400 by 200, a width of 100 gives 100 by 50 even if the height asked for was 80; a height
    // of 50 alone gives the same.
    const auto fullWidth = width == -1 ? (float) height * ownWidth / ownHeight : (float) width;
    const auto fullHeight = width == -1 ? (float) height : (float) width * ownHeight / ownWidth;
    // Checked while still floats, because converting one beyond the range of int is undefined.
    if (!isReasonableImageSize (fullWidth, fullHeight))
        return {};

    width = (int) fullWidth;
    height = (int) fullHeight;
    return resampleImage (image, width, height);
}
