#include "storage/banklist.h"

#include "common/atomicfile.h"
#include "common/safepaths.h"
#include "storage/simplearchive.h"
#include "storage/stagedfolder.h"
#include "storage/valuetreefile.h"

#include <algorithm>
#include <filesystem>
#include <unordered_map>
#include <unordered_set>

namespace banklist
{
namespace
{
juce::StringArray cleanLines (const juce::String& text)
{
    juce::StringArray lines;
    std::unordered_set<juce::String> known;
    for (const auto& line : juce::StringArray::fromLines (text))
        if (line.containsNonWhitespaceChars() && known.insert (line).second)
            lines.add (line);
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
    std::unordered_map<juce::String, Item*> byId;
    for (auto& item : items)
        byId.emplace (getId (item), &item);

    std::vector<Item> sorted;
    sorted.reserve (items.size());
    for (const auto& id : order)
        if (const auto named = byId.find (id); named != byId.end())
        {
            sorted.push_back (std::move (*named->second));
            byId.erase (named);
        }
    const auto named = (std::ptrdiff_t) sorted.size();
    for (auto& item : items) // those that went have no id any more
        if (byId.count (getId (item)) > 0)
            sorted.push_back (std::move (item));
    items = std::move (sorted);
    return items.begin() + named;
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

std::vector<presetinfo> readFolderPresets (const juce::File& folder, const std::vector<bankinfo>& knownBanks)
{
    std::unordered_map<juce::String, const presetinfo*> known;
    for (const auto& bank : knownBanks)
        if (bank.path == folder)
            for (const auto& preset : bank.presets)
                known.emplace (preset.id, &preset);

    std::vector<presetinfo> presets;
    for (const auto& id : findFolders (folder))
    {
        const auto file = folder.getChildFile (id + "/meta.vt");
        const FileStamp stamp (file);
        if (const auto same = known.find (id); same != known.end() && same->second->metaFile == stamp)
            presets.push_back (*same->second);
        else if (const auto meta = readValueTree (file); meta.isValid() && isUsableId (id))
            presets.push_back ({ id, folder.getFileName(), false, meta, stamp });
    }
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

std::optional<bankinfo> loadFolderBank (const juce::File& folder, const std::vector<bankinfo>& knownBanks)
{
    bankinfo bank{ folder, true, false, readValueTree (folder.getChildFile ("meta.vt")), {} };
    if (!bank.meta.hasType ("bank"))
        return {};

    bank.presets = readFolderPresets (folder, knownBanks);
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

namespace
{
/** Whether a bank or the folder of all banks keeps something else under this name. */
bool isOwnFile (const juce::String& name)
{
    for (const auto* own : { orderFileName, oldOrderFileName, "sync.txt", "meta.vt", "meta.xml", "buildnumber.txt",
                             "single_module.txt", "customization_images.txt", "gigs", "preset.dat", "screenshot.jpg" })
        if (name.equalsIgnoreCase (own))
            return true;
    return isCustomizationFolder (name) || isUnfinishedWork (name);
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
    return safeName (id).isNotEmpty() && asLine.size() == 1 && asLine[0] == id && !isOwnFile (id);
}

juce::StringArray readLines (const juce::File& file)
{
    return file.existsAsFile() ? cleanLines (file.loadFileAsString()) : juce::StringArray();
}

juce::Result writeLines (const juce::File& file, const juce::StringArray& lines)
{
    return writeFileAtomically (file, lines.isEmpty() ? juce::String() : lines.joinIntoString ("\r\n") + "\r\n");
}

std::vector<juce::String> findFolders (const juce::File& folder)
{
    std::vector<std::string> names;
    std::error_code ignored;
    for (const auto& entry : std::filesystem::directory_iterator (folder.getFullPathName().toStdString(), ignored))
        if (entry.is_directory (ignored))
            names.push_back (entry.path().filename().string());
    std::sort (names.begin(), names.end());
    return { names.begin(), names.end() };
}

juce::StringArray readOrder (const juce::File& folder) { return readLines (findOrderFile (folder)); }

Banks readBanks (const juce::File& presetsFolder, const juce::File& packedFolder,
                 const std::vector<bankinfo>& knownBanks)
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

        if (auto bank = path.isDirectory() ? loadFolderBank (path, knownBanks) : loadPackedBank (path))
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
