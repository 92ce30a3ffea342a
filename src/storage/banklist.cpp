#include "storage/banklist.h"

#include "common/atomicfile.h"
#include "common/safepaths.h"
#include "storage/simplearchive.h"
#include "storage/stagedfolder.h"
#include "storage/valuetreefile.h"

#include <algorithm>

namespace banklist
{
namespace
{
juce::StringArray cleanLines (const juce::String& text)
{
    auto lines = juce::StringArray::fromLines (text);
    lines.removeEmptyStrings (true);
    lines.removeDuplicates (false);
    return lines;
}

juce::File findOrderFile (const juce::File& folder)
{
    const auto file = folder.getChildFile (orderFileName);
    return file.existsAsFile() ? file : folder.getChildFile (oldOrderFileName);
}

juce::String getId (const presetinfo& preset) { return preset.id; }
juce::String getId (const bankinfo& bank) { return bank.getId(); }

template <typename Item>
juce::StringArray getIds (const std::vector<Item>& items)
{
    juce::StringArray ids;
    for (const auto& item : items)
        ids.add (getId (item));
    return ids;
}

/** Puts the items that the order names in its order. Returns where the others begin. */
template <typename Item>
auto sortByOrder (std::vector<Item>& items, const juce::StringArray& order)
{
    const auto getPlace = [&] (const Item& item)
    {
        const auto index = order.indexOf (getId (item));
        return index < 0 ? order.size() : index;
    };
    std::stable_sort (items.begin(), items.end(),
                      [&] (const auto& a, const auto& b) { return getPlace (a) < getPlace (b); });
    return std::find_if (items.begin(), items.end(),
                         [&] (const auto& item) { return getPlace (item) == order.size(); });
}

/** New presets come first, the last found at the very front. */
void orderPresets (std::vector<presetinfo>& presets, const juce::StringArray& order)
{
    const auto firstNew = sortByOrder (presets, order);
    std::reverse (firstNew, presets.end());
    std::rotate (presets.begin(), firstNew, presets.end());
}

/** New banks come last. */
void orderBanks (std::vector<bankinfo>& banks, const juce::StringArray& order) { sortByOrder (banks, order); }

std::vector<presetinfo> readFolderPresets (const juce::File& folder)
{
    std::vector<presetinfo> presets;
    auto candidates = folder.findChildFiles (juce::File::findDirectories, false);
    candidates.sort();
    for (const auto& candidate : candidates)
        if (const auto meta = readValueTree (candidate.getChildFile ("meta.vt"));
            meta.isValid() && isUsableId (candidate.getFileName()))
            presets.push_back ({ candidate.getFileName(), folder.getFileName(), false, meta });
    return presets;
}

std::vector<presetinfo> readPackedPresets (const jSimpleArchive& archive, const juce::String& bankId)
{
    std::vector<presetinfo> presets;
    for (const auto& id : archive.getTopLevelFolders())
        if (const auto meta = archive.loadValueTree (id + "/meta.vt"); meta.isValid() && !isCustomizationFolder (id))
            presets.push_back ({ id, bankId, true, meta });
    return presets;
}

std::optional<bankinfo> loadFolderBank (const juce::File& folder)
{
    bankinfo bank{ folder, true, false, readValueTree (folder.getChildFile ("meta.vt")), {} };
    if (!bank.meta.hasType ("bank"))
        return {};

    bank.presets = readFolderPresets (folder);
    orderPresets (bank.presets, readOrder (folder));
    return bank;
}

std::optional<bankinfo> loadPackedBank (const juce::File& file)
{
    const jSimpleArchive archive (file.getFullPathName());
    bankinfo bank{ file, false, true, archive.loadValueTree ("meta.vt"), {} };
    if (!bank.meta.hasType ("bank"))
        return {};

    juce::StringArray orderFiles;
    archive.findFiles ("*sort.txt", orderFiles);
    bank.presets = readPackedPresets (archive, bank.getId());
    orderPresets (bank.presets, cleanLines (archive.loadFileAsString (orderFiles[0])));
    return bank;
}

/** Folders before archives, the player's before the factory's. */
juce::Array<juce::File> findCandidates (const juce::File& presetsFolder, const juce::File& packedFolder)
{
    juce::Array<juce::File> candidates;
    for (const auto type : { juce::File::findDirectories, juce::File::findFiles })
        for (const auto& folder : { presetsFolder, packedFolder })
        {
            auto found = folder.findChildFiles (type, false, type == juce::File::findFiles ? "*.sa" : "*");
            found.sort();
            candidates.addArray (found);
        }
    return candidates;
}
} // namespace

bool isCustomizationFolder (const juce::String& name)
{
    return name.equalsIgnoreCase ("customization") || name.equalsIgnoreCase ("customizations");
}

bool isUsableId (const juce::String& id)
{
    // A name of spaces or in another encoding than UTF-8 would never be found again in the order file.
    const auto asLine = cleanLines (juce::String::createStringFromData (id.toRawUTF8(), (int) id.getNumBytesAsUTF8()));
    return safeName (id).isNotEmpty() && asLine.size() == 1 && asLine[0] == id && !isCustomizationFolder (id) &&
           !id.equalsIgnoreCase ("gigs");
}

juce::StringArray readLines (const juce::File& file)
{
    return file.existsAsFile() ? cleanLines (file.loadFileAsString()) : juce::StringArray();
}

juce::Result writeLines (const juce::File& file, const juce::StringArray& lines)
{
    juce::String text;
    for (const auto& line : lines)
        text << line << "\r\n";
    return writeFileAtomically (file, text);
}

juce::StringArray readOrder (const juce::File& folder) { return readLines (findOrderFile (folder)); }

Banks readBanks (const juce::File& presetsFolder, const juce::File& packedFolder)
{
    Banks result;
    const auto compareOrder = [&result] (const juce::File& folder, const juce::StringArray& ids, const juce::File& file)
    {
        if (readOrder (folder) != ids)
            result.outdatedOrders.emplace_back (file, ids);
    };

    juce::StringArray ids;
    for (const auto& path : findCandidates (presetsFolder, packedFolder))
    {
        // Banks are found by their id: the player's own hides a factory bank of the same one.
        if (!isUsableId (path.getFileName()) || ids.contains (path.getFileName()))
            continue;

        if (auto bank = path.isDirectory() ? loadFolderBank (path) : loadPackedBank (path))
        {
            ids.add (bank->getId());
            if (bank->writable)
                compareOrder (path, getIds (bank->presets), findOrderFile (path));
            result.list.push_back (std::move (*bank));
        }
    }

    orderBanks (result.list, readOrder (presetsFolder));
    compareOrder (presetsFolder, getIds (result.list), presetsFolder.getChildFile (orderFileName));
    return result;
}

void tidyUpBanks (const juce::File& presetsFolder, const juce::File& packedFolder)
{
    for (const auto& folder : { presetsFolder, packedFolder })
    {
        tidyUp (folder);
        for (const auto& bank : folder.findChildFiles (juce::File::findDirectories, false))
        {
            tidyUp (bank);
            for (const auto& preset : bank.findChildFiles (juce::File::findDirectories, false))
                tidyUp (preset);
        }
    }

    // Settings and what plays are saved beside the banks, by programs that don't announce it, but never for an hour.
    const auto anHourAgo = juce::Time::getCurrentTime() - juce::RelativeTime::hours (1);
    for (const auto& file : presetsFolder.getParentDirectory().findChildFiles (juce::File::findFiles, false, ".*.tmp"))
        if (isUnfinishedWrite (file.getFileName()) && file.getLastModificationTime() < anHourAgo)
            file.deleteFile();
}
} // namespace banklist
