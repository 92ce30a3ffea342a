/*
 * Keeps a list of the preset banks in memory, in step with a folder that other programs, users and
 * computers may change too. The write time of sync.txt is the signal: whoever changes something
 * moves it on, and a time other than scannedTime means that the list is out of date. Saving goes
 * through change(), which locks the folder, runs the operation, announces it and reads again what
 * it touched. scan() reads everything, on the Reader thread or for a caller who needs it now.
 * `looking` admits one scan at a time and `lock` guards the list; whoever waits for both takes
 * `looking` first.
 */
#include "storage/jpresetmanager.h"

#include "common/atomicfile.h"
#include "common/filelock.h"
#include "common/readfile.h"
#include "common/userdoor.h"
#include "storage/banklist.h"
#include "storage/exacttime.h"
#include "storage/imagedecoder.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchive.h"
#include "storage/stagedfolder.h"
#include "storage/valuetreefile.h"

#include <algorithm>

namespace
{
juce::MemoryBlock makeMeta (const juce::Identifier& type, const juce::String& name)
{
    juce::ValueTree meta (type);
    meta.setProperty ("name", name, nullptr);
    return writeValueTree (meta);
}

juce::Result writeScreenshot (const juce::File& file, const juce::Image& image)
{
    // Without a picture, an older screenshot has to go as well, or the preset would keep showing
    // it.
    if (!image.isValid())
        return file.deleteFile() ? juce::Result::ok()
                                 : juce::Result::fail ("Could not delete " + file.getFullPathName());

    juce::MemoryOutputStream jpeg;
    juce::JPEGImageFormat().writeImageToStream (image, jpeg);
    return writeFileAtomically (file, jpeg.getMemoryBlock());
}

/** Whoever may save in a folder has to be able to tell the others. */
void shareMarker (const juce::File& marker)
{
    namespace fs = std::filesystem;
    const fs::path path (marker.getFullPathName().toStdString());
    // The rights to read and write follow the folder, without the one to execute: 0775 gives 0664.
    // An error, as when the marker belongs to another user, is left aside.
    std::error_code ignored;
    fs::permissions (path, fs::status (path.parent_path(), ignored).permissions() & fs::perms (0666), ignored);
}

bool areSame (const std::vector<bankinfo>& banks, const std::vector<bankinfo>& others)
{
    // Only ids and meta data count, not the stamps of the files: a file written again with the
    // same content is no news.
    const auto isSamePreset = [] (const presetinfo& a, const presetinfo& b)
    { return a.id == b.id && a.meta.isEquivalentTo (b.meta); };
    return std::equal (banks.begin(), banks.end(), others.begin(), others.end(),
                       [&] (const bankinfo& a, const bankinfo& b)
                       {
                           return a.path == b.path && a.meta.isEquivalentTo (b.meta) &&
                                  std::equal (a.presets.begin(), a.presets.end(), b.presets.begin(), b.presets.end(),
                                              isSamePreset);
                       });
}
} // namespace

juce::String bankinfo::getShownName() const
{
    const auto name = getName();
    if (name.isEmpty())
        return "Unnamed bank";
    return name.endsWithIgnoreCase (".sa") ? name.dropLastCharacters (3) : name;
}

jPresetManager& jPresetManager::getInstance()
{
    static jPresetManager store;
    return store;
}

// Worked out anew on each call, since a disk can come and go. When there is no folder the result
// is juce::File(), and callers have to test for it before they build paths.
juce::File jPresetManager::getPresetsFolder() const
{
    // A root that is missing, on a disk that isn't there, must not be made up.
    const auto root = fixedFolder != juce::File() ? fixedFolder : getSharedFolder();
    return isDataFolderThere (root) ? root.getChildFile ("presets") : juce::File();
}

juce::File jPresetManager::ensureSyncFile() const
{
    const auto folder = getPresetsFolder(), marker = folder.getChildFile ("sync.txt");
    // create() also makes the folders above the marker, so the first call on a new root brings the
    // presets folder into being.
    if (folder != juce::File() && !marker.existsAsFile())
        marker.create();
    return marker;
}

bool jPresetManager::hasNews()
{
    const juce::ScopedLock hold (lock);
    if (const auto folder = getPresetsFolder(); folder != juce::File())
        return scannedTime != getExactWriteTime (folder.getChildFile ("sync.txt"));
    // Presets on a disk that has gone can't be loaded, so they aren't offered either.
    banks.clear();
    scannedTime.reset(); // the disk may come back as it was
    return false;
}

// A missing folder counts as read, since there is nothing to wait for; otherwise waitUntilRead()
// would go on until the disk came back.
bool jPresetManager::isRead() const
{
    const juce::ScopedLock hold (lock);
    return scannedTime.has_value() || getPresetsFolder() == juce::File();
}

void jPresetManager::rescanIfChanged()
{
    if (!hasNews())
        return;
    // `lock` must not be held here. scan() takes `looking` and then `lock`, so a thread that
    // waited for them the other way round could block both for good.
    const juce::ScopedLock alone (looking);
    if (hasNews()) // nobody else has looked meanwhile
        scan();
}

// The long reading is done without `lock`, so that others can use the old list and save meanwhile.
// What they change is collected in changedMeanwhile and read once more under the lock. With
// writesOrders false, outdated order files are only noted in areOrdersBehind, and the next
// change() catches up on them.
void jPresetManager::scan (bool writesOrders)
{
    const juce::ScopedLock alone (looking);
    const auto folder = getPresetsFolder(), packedFolder = folder.getSiblingFile ("presets_packed");
    if (folder == juce::File())
        return markDirty();

    // The marker's time is taken before anything is read. A change that comes during the reading
    // then differs from it and leads to another scan; a time taken afterwards would hide that
    // change.
    const auto [known, timeBefore, time] = [this]
    {
        const juce::ScopedLock hold (lock);
        changedMeanwhile.clear();
        return std::tuple (banks, scannedTime, getExactWriteTime (ensureSyncFile()));
    }();
    // Done only when nothing has been read yet or the list was marked dirty. change() shares the
    // marker while it works, so the marker can't be owned, and nothing is tidied up, while an
    // operation is under way.
    if (!timeBefore.has_value())
    {
        shareMarker (ensureSyncFile());
        if (FileLock nobodyElse; nobodyElse.tryToOwn (ensureSyncFile()))
            banklist::tidyUpBanks (folder, packedFolder);
    }

    auto found = banklist::readBanks (folder, packedFolder, known);
    const juce::ScopedLock hold (lock);
    // An order that looks outdated may have been read while somebody was changing it, so it gets
    // the second look too. Its entry has the name of the order file in place of a preset's id.
    for (const auto& [file, ids] : found.outdatedOrders)
        changedMeanwhile.push_back ({ file.getParentDirectory().getFileName(), file.getFileName() });
    FileLock nobodySaves; // on some disks, what is being saved is missing for a moment
    if (!changedMeanwhile.empty())
    {
        nobodySaves.own (folder);
        found = banklist::readBanks (folder, packedFolder, found.list, changedMeanwhile);
    }
    // If scannedTime is no longer what it was, somebody has set it meanwhile, for instance
    // markDirty(). Overwriting it would hide that another reading is wanted.
    if (scannedTime == timeBefore)
        scannedTime = time;
    areOrdersBehind = !writesOrders && !found.outdatedOrders.empty();
    if (areOrdersBehind)
        found.outdatedOrders.clear();
    takeOver (found);
}

// The caller must hold `lock`. The ids are also left for a scan() that may be running, as it may
// have passed these places before they changed.
void jPresetManager::lookAt (const std::vector<PresetIds>& changed)
{
    const auto folder = getPresetsFolder();
    changedMeanwhile.insert (changedMeanwhile.end(), changed.begin(), changed.end());
    auto found = banklist::readBanks (folder, folder.getSiblingFile ("presets_packed"), banks, changed);
    takeOver (found);
}

void jPresetManager::takeOver (banklist::Banks& found)
{
    // A list that was cut short must not replace the one in use. That one stays, and the missing
    // time asks for a new reading.
    const auto folder = getPresetsFolder();
    if (juce::Thread::currentThreadShouldExit() || folder == juce::File()) // the disk went, and took a part with it
        return scannedTime.reset();
    banks = std::move (found.list);
    // When the moves can't be read, those already known stay in force.
    moves = banklist::readMoves (folder).value_or (moves);
    ++changeCount;

    // However many orders are written, there is one announcement, and it comes after them, so that
    // whoever it wakes finds them in place.
    bool orderChanged = false;
    for (const auto& [file, ids] : found.outdatedOrders)
        orderChanged |= banklist::writeLines (file, ids).wasOk();
    if (orderChanged)
        announceChange();
}

void jPresetManager::announceChange()
{
    const auto marker = ensureSyncFile();
    const auto before = getExactWriteTime (marker);

    // The clock of files ticks coarsely: two changes within a tick would look like one. USB sticks may know only every
    // other second.
    using std::chrono::microseconds;
    // Example with ticks of two seconds: the marker stands at 10 s and the clock at 11 s. The
    // first round writes 11 s, which still reads as 10, so the second asks for 12 s. Taking the
    // later time also moves the marker on when it is ahead of this computer's clock.
    const auto now = std::filesystem::file_time_type::clock::now();
    for (const auto step : { microseconds (1), microseconds (2000000) })
        if (getExactWriteTime (marker) == before)
        {
            std::error_code error;
            std::filesystem::last_write_time (marker.getFullPathName().toStdString(), std::max (now, before + step),
                                              error);
            if (error) // it is another user's
                touch (marker);
        }

    // If somebody else was quicker, their change still has to be looked at.
    if (scannedTime == before)
        scannedTime = getExactWriteTime (marker);
}

// `changed` has to name everything the operation may touch, because only that is read again at
// once. When it is empty, the folder is merely shared and nothing is announced, so an operation
// that writes must not leave it empty. The operation runs under `lock` and may therefore use the
// pointers that findWritableBank() returns.
bool jPresetManager::change (const std::function<juce::Result()>& operation, const std::vector<PresetIds>& changed,
                             const juce::String& noticeTitle)
{
    auto result = juce::Result::fail (missingFolder);
    if (getPresetsFolder() != juce::File())
    {
        // This has to come before `lock` is taken, as reading waits for `looking` first. Without a
        // list, findWritableBank() would find no bank at all.
        if (!isRead())
            rescanIfChanged();
        const juce::ScopedLock hold (lock);
        ensureSyncFile();
        FileLock folder;
        changed.empty() ? folder.share (getPresetsFolder()) : folder.own (getPresetsFolder());
        if (areOrdersBehind && !changed.empty())
            lookAt (changed); // what the player sees is in the order before he adds to it
        {
            // So that no other program takes this for the work of one that ended in the middle.
            FileLock atWork;
            atWork.share (ensureSyncFile());
            result = operation();
        }

        if (!changed.empty()) // after a failure too: a part may have been done
        {
            announceChange();
            lookAt (changed);
            refreshLater();
        }
    }
    // Told only here, where the locks have been released, so that a message doesn't hold up others
    // who want to save.
    if (result.failed())
        notifyUser (noticeTitle, result.getErrorMessage());
    return result.wasOk();
}

// With the time forgotten, scan() works as on the first reading and also tries to tidy up the
// banks.
void jPresetManager::refresh()
{
    markDirty();
    scan();
}

void jPresetManager::refreshLater()
{
    // A notice stays pending until the next wait(), so a request that comes in the middle of a
    // scan isn't lost. A thread that starts begins with a scan anyway.
    if (reader.isThreadRunning())
        reader.notify();
    else
        reader.startThread();
}

void jPresetManager::Reader::run()
{
    store.scan();
    const auto folder = store.getPresetsFolder();
    if (folder != juce::File())
        banklist::tidyUpPresets (folder, folder.getSiblingFile ("presets_packed"), store.ensureSyncFile());

    // Another computer sends file by file, perhaps the marker first, and an older marker never replaces ours. What
    // comes without it is listed when no more comes. Its order may be the last to come, and must not find a newer one.
    constexpr int soon = 2000, hour = 3'600'000;
    std::vector<bankinfo> coming;
    for (int pause = soon;;)
    {
        const bool isAsked = wait (pause);
        if (threadShouldExit())
            return;
        const auto presets = store.getPresetsFolder();
        // A missing folder leads here too: scan() then only marks the list as unread, and the loop
        // tries again after two seconds.
        if (isAsked || presets == juce::File() || store.hasNews())
        {
            store.scan (false);
            pause = soon;
            continue;
        }

        const auto listed = store.getBanks();
        auto found = banklist::readBanks (presets, presets.getSiblingFile ("presets_packed"), listed).list;
        const bool isNews = !areSame (found, listed);
        // While files are still coming in, each look differs from the one before. Only when two in
        // a row find the same does the list take it in.
        if (isNews && areSame (found, coming))
            store.scan (false);
        coming = std::move (found);
        // A quiet folder is looked at less and less often: after 2 s, 4 s, 8 s and so on up to
        // 2048 s, then once an hour. Any news brings the pause back to 2 s.
        pause = isNews ? soon : std::min (2 * pause, hour);
    }
}

// Can be asked again and again, as it doesn't wait for either lock. When `lock` is taken, the
// number known so far comes back and a later call notices the news. The reading itself is left to
// the Reader thread.
int jPresetManager::getChangeCount()
{
    if (const juce::ScopedTryLock hold (lock); hold.isLocked() && hasNews())
    {
        // Shows whether a reading is under way. It may only be tried, not waited for: `lock` is
        // held here, and a scan that has `looking` may be waiting for it.
        const juce::ScopedTryLock nobodyLooks (looking);
        if (isRead())
            scannedTime = getExactWriteTime (ensureSyncFile()); // until it is read, whoever asks gets what is known
        if (isRead() || nobodyLooks.isLocked())                 // else the first reading goes on
            refreshLater();
    }
    return changeCount;
}

// False means that the thread was told to stop, and the list may still be unread then.
bool jPresetManager::waitUntilRead()
{
    const auto isReading = [this]
    {
        getChangeCount(); // has it begin, also after the disk was away
        return !isRead();
    };
    while (isReading() && !juce::Thread::currentThreadShouldExit())
        juce::Thread::sleep (50);
    return !juce::Thread::currentThreadShouldExit();
}

void jPresetManager::markDirty()
{
    const juce::ScopedLock hold (lock);
    scannedTime.reset();
}

// The result points into `banks`, so it is valid only under `lock` and until takeOver() replaces
// the list. The methods that take the lock themselves return copies for this reason.
const bankinfo* jPresetManager::findListedBank (const juce::String& bankId) const
{
    const auto bank = std::find_if (banks.begin(), banks.end(), [&] (const auto& b) { return b.getId() == bankId; });
    return bank != banks.end() ? &*bank : nullptr;
}

const bankinfo* jPresetManager::findWritableBank (const juce::String& bankId) const
{
    const auto* bank = findListedBank (bankId);
    // The list can be older than the disk, so the folder itself is asked too before anything is
    // written there.
    return bank != nullptr && bank->writable && bank->path.isDirectory() ? bank : nullptr;
}

std::vector<bankinfo> jPresetManager::getBanks()
{
    rescanIfChanged();
    const juce::ScopedLock hold (lock);
    return banks;
}

std::optional<bankinfo> jPresetManager::findBank (const juce::String& bankId)
{
    rescanIfChanged();
    const juce::ScopedLock hold (lock);
    const auto* bank = findListedBank (bankId);
    return bank != nullptr ? std::optional (*bank) : std::nullopt;
}

std::vector<presetinfo> jPresetManager::getPresets (const juce::String& bankId)
{
    const auto bank = findBank (bankId);
    return bank.has_value() ? bank->presets : std::vector<presetinfo>();
}

const presetinfo* jPresetManager::findListedPreset (const PresetIds& ids) const
{
    if (const auto* const bank = findListedBank (ids.bank))
        for (const auto& preset : bank->presets)
            if (preset.id == ids.preset)
                return &preset;
    return nullptr;
}

std::optional<presetinfo> jPresetManager::findPreset (const PresetIds& ids)
{
    // Its own file tells at once how it is, whatever else is still to be looked at.
    const auto find = [&]() -> std::optional<presetinfo>
    {
        const juce::ScopedLock hold (lock);
        // A preset moved to another bank has a new id there. The noted moves lead from the ids a
        // caller still has to the present ones.
        auto place = findListedPreset (ids) != nullptr ? ids : banklist::followMoves (moves, ids);
        const auto* preset = findListedPreset (place);
        if (preset != nullptr &&
            preset->metaFile != FileStamp (findListedBank (place.bank)->path.getChildFile (place.preset + "/meta.vt")))
        {
            FileLock nobodySaves;
            nobodySaves.own (getPresetsFolder());
            lookAt ({ place });
            if (findListedPreset (place) == nullptr) // others may just have moved it
                lookAt ({ place = banklist::followMoves (moves, place) });
            // lookAt() may have replaced the list, so the earlier pointer is no longer valid and
            // the preset has to be looked up again.
            preset = findListedPreset (place);
        }
        return preset != nullptr ? std::optional (*preset) : std::nullopt;
    };
    // The list as it is known comes first, which spares a full reading; only an id that isn't
    // found waits for one. find() has released `lock` by then, as rescanIfChanged() requires.
    if (auto known = find())
        return known;
    rescanIfChanged();
    return find();
}

juce::String jPresetManager::getBankName (const juce::String& bankId)
{
    const auto bank = findBank (bankId);
    return bank.has_value() ? bank->getName() : juce::String();
}

juce::String jPresetManager::getPresetName (const PresetIds& ids)
{
    rescanIfChanged();
    const juce::ScopedLock hold (lock);
    const auto* const preset = findListedPreset (ids);
    return preset != nullptr ? preset->getName() : juce::String();
}

juce::String jPresetManager::getPresetIdAt (const juce::String& bankId, int index)
{
    const auto presets = getPresets (bankId);
    return juce::isPositiveAndBelow (index, (int) presets.size()) ? presets[(size_t) index].id : juce::String();
}

juce::String jPresetManager::getPresetIdRelative (const PresetIds& ids, int offset)
{
    const auto presets = getPresets (ids.bank);
    // There is no wrapping around at the ends. Of three presets, the second with offset 1 gives
    // the third; with offset 2 the index is 1 + 2 = 3, which is out of range, and the result is
    // empty.
    for (juce::int64 i = 0; i < (juce::int64) presets.size(); ++i)
        if (presets[(size_t) i].id == ids.preset && juce::isPositiveAndBelow (i + offset, (juce::int64) presets.size()))
            return presets[(size_t) (i + offset)].id;
    return {};
}

juce::Image jPresetManager::getPresetScreenshot (const bankinfo& bank, const juce::String& presetId)
{
    // The id becomes part of a path, so it is checked before one is built from it.
    if (!banklist::isUsableId (presetId))
        return {};
    if (!bank.packed)
        return decodeImage (bank.path.getChildFile (presetId).getChildFile ("screenshot.jpg"));
    return jSimpleArchive (bank.path.getFullPathName()).loadImage (presetId + "/screenshot.jpg");
}

// An empty preset id stands for the first preset of the bank. The id also comes back when its file
// couldn't be loaded, so callers have to look at `data`, which is emptied first. An empty result
// means an unknown bank, or one without a first preset.
juce::String jPresetManager::loadPresetData (const PresetIds& ids, juce::MemoryBlock& data)
{
    data.reset();
    const auto bank = findBank (ids.bank);
    if (!bank.has_value() || (ids.preset.isEmpty() && bank->presets.empty()))
        return {};

    const auto id = ids.preset.isNotEmpty() ? ids.preset : bank->presets.front().id;
    if (!banklist::isUsableId (id))
        return id;

    if (bank->packed)
        jSimpleArchive (bank->path.getFullPathName()).loadFileAsData (id + "/preset.dat", data);
    else
        loadFile (bank->path.getChildFile (id).getChildFile ("preset.dat"), data);
    return id;
}

bool jPresetManager::savePreset (const PresetIds& ids, const juce::String& name, const juce::MemoryBlock& data,
                                 const juce::Image& screenshot)
{
    return change (
        [&]
        {
            const auto* bank = findWritableBank (ids.bank);
            if (bank == nullptr)
                return juce::Result::fail ("Cannot save to a Read-Only factory bank.");
            if (!banklist::isUsableId (ids.preset))
                return juce::Result::fail ("Cannot save a preset without an ID.");

            // All files are written in the stage's folder, and takePlace() comes last, only when
            // every step before it went well. An error on the way thus leaves the saved preset
            // alone, as the message below promises.
            const StagedFolder stage (bank->path.getChildFile (ids.preset));
            const auto& folder = stage.getFolder();
            auto result = stage.keepOldContent();
            if (result.wasOk())
                result = writeFileAtomically (folder.getChildFile ("preset.dat"), data);
            if (result.wasOk())
                result = writeFileAtomically (folder.getChildFile ("meta.vt"), makeMeta ("preset", name));
            if (result.wasOk())
                result = writeScreenshot (folder.getChildFile ("screenshot.jpg"), screenshot);
            if (result.wasOk())
                result = stage.takePlace();
            // Takes what follows the last ": ", so "Cannot write: disk full" becomes "disk full".
            // A text without it stays whole.
            const auto reason = result.getErrorMessage().fromLastOccurrenceOf (": ", false, false);
            return result.wasOk() ? result
                                  : juce::Result::fail (
                                        "Could not save the preset. What was saved before is unchanged.\n" + reason);
        },
        { ids });
}

bool jPresetManager::deletePreset (const PresetIds& ids)
{
    return change (
        [&]
        {
            const auto* bank = findWritableBank (ids.bank);
            if (bank == nullptr)
                return juce::Result::fail ("Cannot delete a preset from a Read-Only factory bank.");
            if (!banklist::isUsableId (ids.preset))
                return juce::Result::fail ("Cannot delete a preset without an ID.");

            const auto folder = bank->path.getChildFile (ids.preset);
            // A folder that has already gone counts as deleted. change() looks at its place
            // afterwards in either case.
            return folder.isDirectory() ? removeFolder (folder) : juce::Result::ok();
        },
        { ids });
}

juce::Result jPresetManager::placeInOrder (const juce::File& folder, const juce::String& id,
                                           const juce::String& beforeId)
{
    // Without this, the id would be removed and then not be found as its own neighbour, which
    // would send it to the end.
    if (id == beforeId)
        return juce::Result::ok();

    auto order = banklist::readOrder (folder);
    if (!order.has_value())
        return juce::Result::fail ("The order can't be read, so it stays as it is.");
    // The id is removed before the position is looked up. To put A before C in A B C, C is found
    // at 1 in B C, which gives B A C; its old position 2 would give B C A. An unknown beforeId has
    // the index -1, and insert() then adds at the end.
    order->removeString (id);
    order->insert (order->indexOf (beforeId), id);
    return banklist::writeLines (folder.getChildFile (banklist::orderFileName), *order);
}

bool jPresetManager::setOrder (const juce::File& folder, const juce::String& id, const juce::String& beforeId)
{
    return change ([&] { return placeInOrder (folder, id, beforeId); }, { { folder.getFileName(), id } });
}

bool jPresetManager::copyOrMovePreset (const PresetIds& ids, const juce::String& targetBankId,
                                       const juce::String& beforeId, bool move)
{
    // Made outside the operation, because change() has to know it as well to look at the copy in
    // its new place.
    const auto newId = juce::Uuid().toString();
    return change (
        [&]
        {
            const auto* source = findWritableBank (ids.bank);
            const auto* target = findWritableBank (targetBankId);
            if (source == nullptr || target == nullptr)
                return juce::Result::fail ("Cannot copy or move to or from bank.");

            const auto preset = source->path.getChildFile (ids.preset);
            if (!banklist::isUsableId (ids.preset) || !preset.isDirectory())
                return juce::Result::fail ("Error when copying preset.");
            // Within one bank a move changes only the order, and the preset keeps its id.
            if (move && source == target)
                return placeInOrder (source->path, ids.preset, beforeId);

            if (copyFolder (preset, target->path.getChildFile (newId)).failed())
                return juce::Result::fail ("Error when copying preset.");

            const auto placed = placeInOrder (target->path, newId, beforeId);
            // The move is noted before the old folder is removed, so that findPreset() can follow
            // the old ids as soon as they are gone. If noting fails, the original stays: a
            // duplicate does less harm than ids that lead nowhere.
            if (move && (banklist::noteMove (getPresetsFolder(), ids, { targetBankId, newId }).failed() ||
                         removeFolder (preset).failed()))
                return juce::Result::fail ("Error when moving preset. There may be duplicate files on disk.");
            return placed;
        },
        { ids, { targetBankId, newId } });
}

juce::String jPresetManager::createBank (const juce::String& name)
{
    // The folder is named by a new id and not by the bank's name, so two banks may have the same
    // name, and it may contain characters that no folder can have.
    const auto id = juce::Uuid().toString();
    const auto created = change (
        [&]
        {
            const StagedFolder stage (getPresetsFolder().getChildFile (id));
            const auto written =
                writeFileAtomically (stage.getFolder().getChildFile ("meta.vt"), makeMeta ("bank", name));
            return written.wasOk() ? stage.takePlace() : written;
        },
        { { id } });
    return created ? id : juce::String();
}

bool jPresetManager::deleteBank (const juce::File& path)
{
    return change (
        [&]
        {
            // The list is searched by the folder's name alone, so the whole path is compared as
            // well: a folder of the same name in another place must not be removed.
            const auto* bank = findWritableBank (path.getFileName());
            return bank != nullptr && bank->path == path
                       ? removeFolder (path)
                       : juce::Result::fail ("Read-Only factory banks cannot be deleted.");
        },
        { { path.getFileName() } }, "Notification message");
}

bool jPresetManager::renameBank (const bankinfo& renamed, const juce::String& newName)
{
    return change (
        [&]
        {
            const auto* bank = findWritableBank (renamed.getId());
            if (bank == nullptr)
                return juce::Result::fail ("Read-Only factory banks cannot be renamed.");

            // Copies of a ValueTree share their data. Without createCopy(), the listed bank would
            // show the new name even if writing it failed.
            auto meta = bank->meta.createCopy();
            meta.setProperty ("name", newName, nullptr);
            return writeFileAtomically (bank->path.getChildFile ("meta.vt"), writeValueTree (meta));
        },
        { { renamed.getId(), "meta.vt" } });
}

bool jPresetManager::setPresetName (presetinfo& preset, const juce::String& name)
{
    return setPresetMetaProperty (preset, "name", name);
}

bool jPresetManager::setPresetDescription (presetinfo& preset, const juce::String& text)
{
    return setPresetMetaProperty (preset, "description", text);
}

bool jPresetManager::setPresetMetaProperty (presetinfo& preset, const juce::Identifier& key, const juce::String& value)
{
    // The record may be older than what others have written since.
    if (const auto now = findPreset (preset.getIds()))
        preset.meta = now->meta;
    // The same value is not written again, so other programs aren't made to read for nothing. The
    // comparison relies on the meta data refreshed just above.
    if (preset.meta[key].toString() == value)
        return true;

    return change (
        [&]
        {
            const auto* bank = findWritableBank (preset.bankId);
            if (bank == nullptr || !banklist::isUsableId (preset.id))
                return juce::Result::fail ("Error trying to update meta data of a Read-Only preset.");

            const auto file = bank->path.getChildFile (preset.id).getChildFile ("meta.vt");
            // The file is read again under the folder's lock instead of writing the caller's
            // record, so that properties others have set meanwhile are kept. The record takes over
            // the result only once it has been written.
            auto meta = readValueTree (file);
            if (!meta.isValid())
                return juce::Result::ok(); // the preset has gone
            meta.setProperty (key, value, nullptr);
            const auto written = writeFileAtomically (file, writeValueTree (meta));
            if (written.wasOk())
                preset.meta = meta;
            return written;
        },
        { preset.getIds() });
}
