// Banks and presets that leave for other players, and those that come from them.

#include "common/atomicfile.h"
#include "common/filelock.h"
#include "common/safepaths.h"
#include "common/userdoor.h"
#include "storage/banklist.h"
#include "storage/jpresetmanager.h"
#include "storage/presetblocks.h"
#include "storage/simplearchive.h"
#include "storage/simplearchivecreate.h"
#include "storage/stagedfolder.h"
#include "storage/valuetreefile.h"

#include <algorithm>

namespace
{
const juce::StringArray bankExtensions{ ".kor4bank.sa", ".korbank.sa" };
const juce::StringArray presetExtensions{ ".kor4preset.sa", ".korpreset.sa" };

/** The id under which an exported bank or preset was packed: its only top folder. Empty for anything else. */
juce::String getPackedId (const jSimpleArchive& archive, const juce::Identifier& type)
{
    // The first top folder is the one looked at. The type of the tree in its meta.vt tells a bank
    // from a preset, so neither can be imported as the other.
    const auto id = archive.getTopLevelFolders()[0];
    return banklist::isUsableId (id) && archive.loadValueTree (id + "/meta.vt").hasType (type) ? id : juce::String();
}

juce::String getNameOfFile (const juce::File& file, const juce::StringArray& extensions)
{
    auto name = file.getFileName();
    // Case is ignored, so "Lead.KOR4PRESET.SA" gives "Lead" too.
    for (const auto& extension : extensions)
        name = name.replace (extension, "", true);
    return name;
}

/** A name may hold what the name of a file can't: "~AC/DC" travels as "ACDC", and is still called "~AC/DC". */
bool isNamed (const juce::ValueTree& meta, const juce::String& nameOfFile)
{
    const auto name = meta["name"].toString(), legalName = juce::File::createLegalFileName (name);
    // For "~AC/DC", createLegalFileName drops the slash and makeSafeName takes care of what is
    // still left. Each stage is compared, so a file that was named by hand with only some of these
    // changes matches as well.
    return name == nameOfFile || legalName == nameOfFile || makeSafeName (legalName) == nameOfFile;
}

/** "My Rig(1)" for the first copy of "My Rig", then "My Rig(2)". */
template <typename Items>
juce::String getNameOfCopy (const juce::String& name, const Items& items)
{
    // upToFirstOccurrenceOf returns the whole text when it finds no parenthesis, so without the
    // first test the original "My Rig" would count as a copy of itself. With "My Rig" and "My
    // Rig(1)" listed the count is 1, which gives "My Rig(2)".
    const auto isCopy = [&] (const auto& item)
    { return item.getName().containsChar ('(') && item.getName().upToFirstOccurrenceOf ("(", false, false) == name; };
    return name + "(" + juce::String (1 + std::count_if (items.begin(), items.end(), isCopy)) + ")";
}

/** Whether a preset of an archive can be listed and played. */
bool isWhole (const jSimpleArchive& archive, const juce::String& presetFolder)
{
    juce::MemoryBlock state;
    std::vector<PresetBlock> blocks;
    // An empty state has to be refused here, because readPresetBlocks takes zero bytes for a
    // preset without records and reports no fault.
    return archive.loadValueTree (presetFolder + "/meta.vt").hasType ("preset") &&
           archive.loadFileAsData (presetFolder + "/preset.dat", state) && !state.isEmpty() &&
           readPresetBlocks (state, blocks) == PresetFault::none;
}

/** The names of the presets in an exported bank of which something can't be read any more. */
juce::StringArray findDamagedPresets (const juce::File& file, const juce::String& bankId)
{
    const jSimpleArchive archive (file.getFullPathName());
    juce::StringArray damaged;
    for (const auto& id : archive.getFolders (bankId))
    {
        const auto folder = bankId + "/" + id;
        // One of the two files is enough to make a folder a preset. One that has lost the other
        // file is therefore reported as damaged instead of being passed over.
        const bool isPreset = archive.fileExists (folder + "/meta.vt") || archive.fileExists (folder + "/preset.dat");
        if (!isPreset || banklist::isCustomizationFolder (id) || isWhole (archive, folder))
            continue;
        const auto name = archive.loadValueTree (folder + "/meta.vt")["name"].toString();
        // When meta.vt is what can't be read there is no name, and the id has to stand in for it.
        damaged.add (name.isNotEmpty() ? name : id);
    }
    return damaged;
}

/** Unpacks the one bank or preset of an archive, whatever else the archive holds. */
juce::Result unpack (const juce::File& file, const juce::String& id, const StagedFolder& stage)
{
    const auto& folder = stage.getFolder();
    // The packed folder is unpacked under the stage's own name, which may differ from the id: this
    // is how a copy comes to its new id.
    const auto unpacked =
        jSimpleArchive (file.getFullPathName()).extractTo (folder.getParentDirectory(), folder.getFileName(), id);
    if (unpacked.failed())
        return unpacked;

    // A folder that has the name of a file of ours would be in its way for good.
    for (const auto& entry : juce::RangedDirectoryIterator (folder, true, "*", juce::File::findDirectories))
        if (const auto name = entry.getFile().getFileName();
            !banklist::isUsableId (name) && !banklist::isCustomizationFolder (name))
            return juce::Result::fail ("This file can't be imported: no preset can have the ID " + name.quoted() +
                                       ". Yours are as they were.");
    return unpacked;
}

// Changes only the name that the player reads. The folder, and with it the id, stays as it is.
juce::Result rename (const juce::File& folder, const juce::String& name)
{
    const auto file = folder.getChildFile ("meta.vt");
    auto meta = readValueTree (file);
    meta.setProperty ("name", name, nullptr);
    return writeFileAtomically (file, writeValueTree (meta));
}

/** Gives the folder its next build number first. One that can't be written keeps nobody from exporting. */
juce::Result packFolder (jSimpleArchiveCreate& writer, const juce::File& folder, const juce::String& id)
{
    // Exports call this inside the lock, where no notice may wait, so the player is told later.
    if (const auto numbered = bumpFolderBuildNumber (folder); numbered.failed())
        notifyUserLater ("Corvane", numbered.getErrorMessage());
    return writer.addFolder (folder, id);
}

void answer (const std::function<void (bool)>& done, bool imported)
{
    if (done)
        done (imported);
}

// Ends an import before anything was installed. The callback is still answered, so that a caller
// waiting for it learns of the refusal.
void refuse (const std::function<void (bool)>& done, const juce::String& reason)
{
    notifyUser (reason);
    answer (done, false);
}
} // namespace

bool jPresetManager::exportBank (const juce::String& bankId, const juce::File& target)
{
    return workBesideList (
        [&]
        {
            // The pointer leads into the list of banks, so it is good only inside the lock and
            // must not be kept beyond this function.
            const auto* bank = findWritableBank (bankId);
            if (bank == nullptr)
                return juce::Result::fail ("Exporting a Read-Only factory bank not permitted.");

            jSimpleArchiveCreate writer (target);
            auto result = rebuildBankCustomizationLists (bank->path);
            if (result.wasOk())
                result = gatherBankCustomizations (bank->path, true);
            // The customizations have to be dealt with before this, since the folder is packed as
            // it stands now. The first step that fails skips the others, and write() is not
            // reached.
            if (result.wasOk())
                result = packFolder (writer, bank->path, bankId);
            return result.wasOk() ? writer.write() : result;
        });
}

bool jPresetManager::exportPreset (const PresetIds& ids, const juce::File& target)
{
    return workBesideList (
        [&]
        {
            const auto* bank = findWritableBank (ids.bank);
            if (bank == nullptr)
                return juce::Result::fail ("Exporting from a Read-Only factory bank not permitted.");

            const auto folder = bank->path.getChildFile (ids.preset);
            // getChildFile follows "..", so an existing directory alone doesn't prove that the id
            // names a preset.
            if (!banklist::isUsableId (ids.preset) || !folder.isDirectory())
                return juce::Result::fail ("Could not find the preset to export.");

            // A preset that is exported under another name is a preset of its own.
            auto meta = readValueTree (folder.getChildFile ("meta.vt"));
            const auto name = getNameOfFile (target, presetExtensions);
            // "Lead" exported as "Solo.kor4preset.sa" gets a new id, and so doesn't clash with
            // "Lead" when it is imported again. As "Lead.kor4preset.sa" it keeps its id. Without
            // readable meta data there is no name to compare, and the id stays too.
            const auto isRenamed = meta.isValid() && !isNamed (meta, name);
            const auto id = isRenamed ? juce::Uuid().toString() : ids.preset;

            jSimpleArchiveCreate writer (target);
            const auto packed = packFolder (writer, folder, id);
            if (isRenamed)
            {
                // The new name goes into the archive alone. The player's own preset keeps its name
                // and id.
                meta.setProperty ("name", name, nullptr);
                writer.addItem (id + "/meta.vt", writeValueTree (meta));
            }
            return packed.wasOk() ? writer.write() : packed;
        });
}

void jPresetManager::importBank (const juce::File& file, std::function<void (bool)> done)
{
    // Everything is captured by value, because this may run long after importBank has returned.
    // The result is shared between the work and the function that answers when the work is done.
    const auto install = [this, file, done] (const juce::String& id, Clash how)
    {
        const auto imported = std::make_shared<bool> (false);
        workForUser (
            "Importing the bank...", [=, this] { *imported = installBank (file, id, how); },
            [=] { answer (done, *imported); });
    };

    const jSimpleArchive archive (file.getFullPathName());
    if (!archive.isValid())
        return refuse (done, "Could not open file:\n" + file.getFullPathName());

    const auto id = getPackedId (archive, "bank");
    if (id.isEmpty())
        return refuse (done, "Can't import bank. It has no unique ID.");

    // All of it is read, which takes a while in a large bank.
    const auto damaged = std::make_shared<juce::StringArray>();
    workForUser (
        "Reading the bank...", [=] { *damaged = findDamagedPresets (file, id); },
        [=, this]
        {
            // Looked up only after the reading, during which banks may have come or gone.
            const auto existing = findBank (id);
            if (!damaged->isEmpty())
                notifyUser (
                    "Some presets in this file are damaged and can't be played: " + damaged->joinIntoString (", ") +
                    (existing.has_value() ? "\nYour own bank stays as it is. The imported one stands beside it." : ""));
            // Nothing has this id yet, so there is nothing to ask about, and the bank keeps the id
            // it was packed with.
            if (!existing.has_value())
                return install (id, Clash::merge);

            if (!existing->writable)
                notifyUser ("A factory bank with the same ID already exists. The imported bank will be loaded with "
                            "a unique ID.");
            // A factory bank can't be changed, and damaged presets must not get into a bank that
            // the player has. Both cases take a new id without a question.
            if (!existing->writable || !damaged->isEmpty())
                return install (id, Clash::keepBoth);

            askUser ({ "Corvane",
                       "A bank with the same unique ID already exists. How do you wish to proceed?",
                       { "Merge", "Replace", "Keep both" } },
                     [=] (int button) {
                         // Any number but 0 and 1 means keeping both, the choice that leaves the
                         // existing bank alone.
                         install (id, button == 0 ? Clash::merge : button == 1 ? Clash::replace : Clash::keepBoth);
                     });
        });
}

void jPresetManager::importPreset (const juce::String& bankId, const juce::File& file, std::function<void (bool)> done)
{
    const auto install = [this, bankId, file, done] (const juce::String& id, Clash how)
    { answer (done, installPreset (bankId, file, id, how)); };

    const auto bank = findBank (bankId);
    if (!bank.has_value() || !bank->writable)
        return refuse (done, "Importing into a Read-Only factory bank not possible.");
    const jSimpleArchive archive (file.getFullPathName());
    if (!archive.isValid())
        return refuse (done, "Could not open file:\n" + file.getFullPathName());

    const auto id = getPackedId (archive, "preset");
    if (id.isEmpty())
        return refuse (done, "Can't import preset. It has no unique ID.");
    // A bank with damaged presets can still be imported beside the others, but here nothing would
    // be left to play, so the import ends.
    if (!isWhole (archive, id))
        return refuse (done, "The preset in this file is damaged. It was not imported, and yours are as they were.");
    // Asks the disk and not the list, so a folder that hasn't been listed yet counts as well.
    if (!bank->path.getChildFile (id).exists())
        return install (id, Clash::merge);

    askUser ({ "Corvane",
               "A preset with the same unique ID already exists. How do you wish to proceed?",
               { "Replace", "Keep both" } },
             [=] (int button) { install (id, button == 0 ? Clash::merge : Clash::keepBoth); });
}

bool jPresetManager::installBank (const juce::File& file, const juce::String& id, Clash how)
{
    const auto old = findBank (id);
    const auto newId = how == Clash::keepBoth ? juce::Uuid().toString() : id;
    // Merging and replacing aim at the folder where the player's bank really is. A new bank, or a
    // copy with its fresh id, goes to the presets folder.
    const StagedFolder stage (how != Clash::keepBoth && old.has_value() && old->writable
                                  ? old->path
                                  : getPresetsFolder().getChildFile (newId));

    // Unpacking takes long, so it happens aside, while everybody goes on saving.
    FileLock atWork;
    // This failure stands when there is no presets folder. It is handed on to change() like any
    // other, which tells the player.
    auto result = juce::Result::fail (missingFolder);
    if (getPresetsFolder() != juce::File())
    {
        // The lock is held until this method returns, so it also covers the change below. It is a
        // shared one, which others can hold at the same time.
        atWork.share (ensureSyncFile());
        result = unpack (file, id, stage);
    }
    if (result.wasOk())
        result = flushFolderToDisk (stage.getFolder());

    return change (
        [&]
        {
            // Done inside the lock, so that what was saved during the unpacking is kept as well.
            // When replacing, this step is left out.
            if (result.wasOk() && how == Clash::merge)
                result = stage.keepOldContent();
            // The list of banks may only be read under the lock, so the name is chosen here. It
            // comes from the file's name: "My Rig.kor4bank.sa" becomes "My Rig(1)" if there is no
            // copy yet.
            if (result.wasOk() && how == Clash::keepBoth)
                result = rename (stage.getFolder(), getNameOfCopy (getNameOfFile (file, bankExtensions), banks));
            if (result.wasOk())
                result = installBankCustomizations (stage.getFolder());
            // Comes last, so that a failure in an earlier step leaves the bank's folder as it was.
            return result.wasOk() ? stage.takePlace() : result;
        },
        { { newId } });
}

bool jPresetManager::installPreset (const juce::String& bankId, const juce::File& file, const juce::String& id,
                                    Clash how)
{
    const auto newId = how == Clash::keepBoth ? juce::Uuid().toString() : id;
    return change (
        [&]
        {
            // Looked up again, since importPreset may have waited for the player's answer and
            // others may have deleted the bank meanwhile. Unlike in installBank, the unpacking
            // happens inside the lock too, as it needs this bank's path.
            const auto* bank = findWritableBank (bankId);
            if (bank == nullptr)
                return juce::Result::fail ("Importing into a Read-Only factory bank not possible.");

            const auto name = getNameOfFile (file, presetExtensions);
            const StagedFolder stage (bank->path.getChildFile (newId));

            auto result = unpack (file, id, stage);
            if (result.wasOk())
                result = stage.keepOldContent();
            const auto meta = readValueTree (stage.getFolder().getChildFile ("meta.vt"));
            // A copy is numbered among the presets of this bank. Otherwise the file's name wins if
            // it was changed outside: "Lead" in "Solo.kor4preset.sa" becomes "Solo", while
            // "~AC/DC" in "ACDC.kor4preset.sa" keeps its name, because isNamed accepts the
            // shortened form.
            if (result.wasOk() && how == Clash::keepBoth)
                result = rename (stage.getFolder(), getNameOfCopy (name, bank->presets));
            else if (result.wasOk() && !isNamed (meta, name))
                result = rename (stage.getFolder(), name);
            return result.wasOk() ? stage.takePlace() : result;
        },
        { { bankId, newId } });
}
