#include "storage/banklist.h"

#include "common/atomicfile.h"
#include "common/filelock.h"
#include "common/readfile.h"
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
namespace fs = std::filesystem;

constexpr auto movesFileName = "K5_moved.txt"; ///< each line: old bank, old preset, new bank, new preset

juce::String toText (const juce::MemoryBlock& data)
{
    return juce::String::createStringFromData (data.getData(), (int) data.getSize());
}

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

template <typename Iterator>
juce::StringArray getIds (Iterator item, Iterator end)
{
    juce::StringArray ids;
    for (; item != end; ++item)
        ids.add (getId (*item));
    return ids;
}

template <typename Item>
juce::StringArray getIds (const std::vector<Item>& items)
{
    return getIds (items.begin(), items.end());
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

/** New presets come first, the last found at the very front. Returns the order with them. Its other lines stay, since
    what they name may still be on its way from another computer. */
juce::StringArray orderPresets (std::vector<presetinfo>& presets, const juce::StringArray& order)
{
    const auto firstNew = sortByOrder (presets, order);
    std::reverse (firstNew, presets.end());
    auto completed = getIds (firstNew, presets.end());
    completed.addArray (order);
    std::rotate (presets.begin(), firstNew, presets.end());
    return completed;
}

/** The same with banks, where the new ones come last. */
juce::StringArray orderBanks (std::vector<bankinfo>& banks, const juce::StringArray& order)
{
    const auto firstNew = sortByOrder (banks, order);
    auto completed = order;
    completed.addArray (getIds (firstNew, banks.end()));
    return completed;
}

/** So does a link to itself. */
bool leadsNowhere (const std::error_code& error)
{
    return error == std::errc::no_such_file_or_directory || error == std::errc::too_many_symbolic_link_levels;
}

/** The sorted names of what is wanted in a folder; none where there is no such folder. Nothing when the disk doesn't
    tell them all. */
template <typename Filter>
std::optional<std::vector<juce::String>> findNames (const juce::File& folder, Filter isWanted)
{
    std::vector<std::string> names;
    std::error_code error;
    for (fs::directory_iterator entry (folder.getFullPathName().toStdString(), error); !error && entry != end (entry);)
    {
        if (isWanted (*entry, error))
            names.push_back (entry->path().filename().string());
        if (leadsNowhere (error))
            error.clear();
        if (!error)
            entry.increment (error);
    }
    if (error && error != std::errc::no_such_file_or_directory && error != std::errc::not_a_directory)
        return {};
    std::sort (names.begin(), names.end());
    return std::vector<juce::String> (names.begin(), names.end());
}

/** Empty where there is no such file, nothing when it can't be read. */
std::optional<juce::MemoryBlock> readFile (const juce::File& file)
{
    juce::MemoryBlock data;
    if (loadFile (file, data))
        return data;
    std::error_code error;
    const auto status = fs::status (file.getFullPathName().toStdString(), error);
    const bool isMissing = leadsNowhere (error) || (fs::status_known (status) && !fs::is_regular_file (status));
    return isMissing ? std::optional (juce::MemoryBlock()) : std::nullopt;
}

/** The same as readLines(), but nothing when the disk doesn't tell them. */
std::optional<juce::StringArray> findLines (const juce::File& file)
{
    const auto lines = readFile (file);
    return lines.has_value() ? std::optional (cleanLines (toText (*lines))) : std::nullopt;
}

std::vector<presetinfo> readPackedPresets (const jSimpleArchive& archive, const juce::String& bankId)
{
    std::vector<presetinfo> presets;
    for (const auto& id : archive.getTopLevelFolders())
        if (const auto meta = archive.loadValueTree (id + "/meta.vt"); meta.isValid() && !isCustomizationFolder (id))
            presets.push_back ({ id, bankId, true, meta });
    return presets;
}

/** Reads banks from a disk that may fail at any time, as a stick does that is pulled out. What it doesn't tell isn't
    missing: that is listed as it was known before. */
class BankReader
{
public:
    BankReader (const std::vector<bankinfo>& banks, const std::vector<PresetIds>& ids)
        : knownBanks (banks), changed (ids)
    {
    }

    std::vector<juce::String> findBanks (const juce::File& folder, bool packed)
    {
        const auto isArchive = [] (const fs::directory_entry& entry, std::error_code& error) {
            return juce::String (entry.path().extension().string()).equalsIgnoreCase (".sa") &&
                   entry.is_regular_file (error);
        };
        auto ids = packed ? findNames (folder, isArchive) : findFolders (folder);
        if (ids.has_value())
            return std::move (*ids);

        isWhole = false;
        std::vector<juce::String> known;
        for (const auto& bank : knownBanks)
            if (bank.packed == packed && bank.path.getParentDirectory() == folder)
                known.push_back (bank.getId());
        return known;
    }

    std::optional<bankinfo> readBank (const juce::File& path, bool packed)
    {
        const auto found = std::find_if (knownBanks.begin(), knownBanks.end(),
                                         [&path] (const bankinfo& bank) { return bank.path == path; });
        const auto* const known = found != knownBanks.end() ? &*found : nullptr;
        if (known != nullptr && !mayDiffer (known->getId()))
            return *known;
        if (!packed)
            return readFolder (path, known);

        const FileStamp stamp (path);
        if (known != nullptr && known->archive == stamp && stamp != FileStamp())
            return *known;
        auto bank = readArchive (path, known);
        if (bank.has_value())
            bank->archive = isWhole ? stamp : FileStamp();
        return bank;
    }

    juce::StringArray readOrderOf (const juce::File& folder, const juce::StringArray& knownOrder)
    {
        const auto order = readOrder (folder);
        isWhole &= order.has_value();
        return order.value_or (knownOrder);
    }

    /** False once the disk has failed to tell something. */
    bool isWhole = true;
    std::vector<std::pair<juce::File, juce::StringArray>> outdatedOrders;

private:
    bool mayDiffer (const juce::String& bankId, const juce::String& presetId = {}) const
    {
        const auto isMeant = [&] (const PresetIds& ids)
        { return ids.bank == bankId && (presetId.isEmpty() || ids.preset.isEmpty() || ids.preset == presetId); };
        return changed.empty() || std::any_of (changed.begin(), changed.end(), isMeant);
    }

    template <typename Item>
    std::optional<Item> keep (const Item* known)
    {
        isWhole = false;
        return known != nullptr ? std::optional (*known) : std::nullopt;
    }

    std::optional<bankinfo> readFolder (const juce::File& folder, const bankinfo* known)
    {
        const auto meta = readFile (folder.getChildFile ("meta.vt"));
        if (!meta.has_value())
            return keep (known);

        bankinfo bank{ folder, true, false, readValueTree (*meta), {} };
        if (!bank.meta.hasType ("bank"))
            return {};
        bank.presets = readPresets (folder, known);
        const auto order = readOrderOf (folder, known != nullptr ? getIds (known->presets) : juce::StringArray());
        if (const auto completed = orderPresets (bank.presets, order); completed != order)
            outdatedOrders.emplace_back (findOrderFile (folder), completed);
        return bank;
    }

    std::optional<bankinfo> readArchive (const juce::File& file, const bankinfo* known)
    {
        const jSimpleArchive archive (file.getFullPathName());
        bankinfo bank{ file, false, true, archive.loadValueTree ("meta.vt"), {} };
        if (!bank.meta.hasType ("bank"))
            return known != nullptr ? keep (known) : std::nullopt;

        juce::StringArray orderFiles;
        archive.findFiles ("*sort.txt", orderFiles);
        bank.presets = readPackedPresets (archive, bank.getId());
        orderPresets (bank.presets, cleanLines (archive.loadFileAsString (orderFiles[0])));
        return bank;
    }

    std::vector<presetinfo> readPresets (const juce::File& folder, const bankinfo* knownBank)
    {
        std::unordered_map<juce::String, const presetinfo*> known;
        if (knownBank != nullptr)
            for (const auto& preset : knownBank->presets)
                known.emplace (preset.id, &preset);

        const auto ids = findFolders (folder);
        isWhole &= ids.has_value();
        if (!ids.has_value())
            return knownBank != nullptr ? knownBank->presets : std::vector<presetinfo>();

        std::vector<presetinfo> presets;
        for (const auto& id : *ids)
        {
            if (juce::Thread::currentThreadShouldExit())
                break;
            const auto found = known.find (id);
            const auto* const before = found != known.end() ? found->second : nullptr;
            const auto file = folder.getChildFile (id + "/meta.vt");
            const bool isLookedAt = before == nullptr || mayDiffer (folder.getFileName(), id);
            const auto stamp = isLookedAt ? FileStamp (file) : before->metaFile;
            if (before != nullptr && before->metaFile == stamp && stamp != FileStamp())
                presets.push_back (*before);
            else if (const auto data = readFile (file); !data.has_value())
            {
                if (auto kept = keep (before))
                    presets.push_back (std::move (*kept));
            }
            else if (const auto meta = readValueTree (*data); meta.isValid() && isUsableId (id))
                presets.push_back ({ id, folder.getFileName(), false, meta, stamp });
        }
        return presets;
    }

    const std::vector<bankinfo>& knownBanks;
    const std::vector<PresetIds>& changed;
};

/** Whether a bank or the folder of all banks keeps something else under this name. */
bool isOwnFile (const juce::String& name)
{
    for (const auto* own :
         { orderFileName, oldOrderFileName, "sync.txt", "meta.vt", "meta.xml", "buildnumber.txt", "single_module.txt",
           "customization_images.txt", "gigs", "preset.dat", "screenshot.jpg", movesFileName })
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
    const auto asLine = cleanLines (toText ({ id.toRawUTF8(), id.getNumBytesAsUTF8() }));
    return safeName (id).isNotEmpty() && asLine.size() == 1 && asLine[0] == id && !isOwnFile (id);
}

juce::StringArray readLines (const juce::File& file) { return cleanLines (loadText (file)); }

juce::Result writeLines (const juce::File& file, const juce::StringArray& lines)
{
    return writeFileAtomically (file, lines.isEmpty() ? juce::String() : lines.joinIntoString ("\r\n") + "\r\n");
}

std::optional<std::vector<juce::String>> findFolders (const juce::File& folder)
{
    return findNames (folder, [] (const auto& entry, std::error_code& error) { return entry.is_directory (error); });
}

std::optional<juce::StringArray> readOrder (const juce::File& folder) { return findLines (findOrderFile (folder)); }

std::optional<juce::StringArray> readMoves (const juce::File& presetsFolder)
{
    return findLines (presetsFolder.getChildFile (movesFileName));
}

juce::Result noteMove (const juce::File& presetsFolder, const PresetIds& from, const PresetIds& to)
{
    const auto file = presetsFolder.getChildFile (movesFileName);
    auto moves = findLines (file);
    if (!moves.has_value())
        return juce::Result::fail ("Could not read " + file.getFullPathName());
    moves->add (juce::StringArray (from.bank, from.preset, to.bank, to.preset).joinIntoString ("/"));
    return writeLines (file, *moves);
}

PresetIds followMoves (const juce::StringArray& moves, const PresetIds& from)
{
    auto place = from;
    for (const auto& move : moves) // in the order of time
        if (move.startsWith (place.bank + "/" + place.preset + "/"))
            if (const auto ids = juce::StringArray::fromTokens (move, "/", {}); ids.size() == 4) // else it is damaged
                place = { ids[2], ids[3] };
    return place;
}

Banks readBanks (const juce::File& presetsFolder, const juce::File& packedFolder,
                 const std::vector<bankinfo>& knownBanks, const std::vector<PresetIds>& changed)
{
    BankReader reader (knownBanks, changed);
    std::vector<bankinfo> list;
    juce::StringArray ids;
    for (const bool packed : { false, true })
        for (const auto& folder : { presetsFolder, packedFolder })
            for (const auto& id : reader.findBanks (folder, packed))
            {
                if (juce::Thread::currentThreadShouldExit())
                    return {};

                // Banks are found by their id: the player's own hides a factory bank of the same one.
                if (!isUsableId (id) || ids.contains (id))
                    continue;

                if (auto bank = reader.readBank (folder.getChildFile (id), packed))
                {
                    ids.add (id);
                    list.push_back (std::move (*bank));
                }
            }

    const auto order = reader.readOrderOf (presetsFolder, getIds (knownBanks));
    if (const auto completed = orderBanks (list, order); completed != order)
        reader.outdatedOrders.emplace_back (presetsFolder.getChildFile (orderFileName), completed);
    if (!reader.isWhole)
        reader.outdatedOrders.clear();
    return { std::move (list), std::move (reader.outdatedOrders) };
}

void tidyUpBanks (const juce::File& presetsFolder, const juce::File& packedFolder)
{
    for (const auto& folder : { presetsFolder, packedFolder })
    {
        tidyUp (folder);
        for (const auto& bank : folder.findChildFiles (juce::File::findDirectories, false))
        {
            if (juce::Thread::currentThreadShouldExit())
                return;
            if (!isCustomizationFolder (bank.getFileName()))
                tidyUp (bank);
        }
    }

    // Settings, what plays and pictures are saved by programs that don't announce it, but never for an hour.
    const auto anHourAgo = juce::Time::getCurrentTime() - juce::RelativeTime::hours (1);
    for (const auto& folder : { presetsFolder.getParentDirectory(), presetsFolder.getChildFile ("customizations") })
        for (const auto& file : folder.findChildFiles (juce::File::findFiles, false, ".*.tmp"))
            if (isUnfinishedWrite (file.getFileName()) && file.getLastModificationTime() < anHourAgo)
                file.deleteFile();
}

void tidyUpPresets (const juce::File& presetsFolder, const juce::File& packedFolder, const juce::File& marker)
{
    for (const auto& folder : { presetsFolder, packedFolder })
        for (const auto& bank : findFolders (folder).value_or (std::vector<juce::String>()))
            for (const auto& id : findFolders (folder.getChildFile (bank)).value_or (std::vector<juce::String>()))
            {
                if (juce::Thread::currentThreadShouldExit())
                    return;
                const auto preset = folder.getChildFile (bank).getChildFile (id);
                if (isTidy (preset))
                    continue;
                if (FileLock alone; alone.tryToOwn (marker))
                    tidyUp (preset);
            }
}
} // namespace banklist
