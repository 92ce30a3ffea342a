/*
 * Runs jPresetManager on a real folder and compares what it lists, loads and reports with what
 * lies on the disk. Tests lay out banks as plain files behind the manager's back, then call
 * `store`, or `otherProgram`, a second manager on the same folder that stands for another process.
 * C functions for reading, flushing, deleting and stamping files are redefined here and pass on to
 * the system, unless a global switch makes them fail, wait, round or report. These switches
 * outlive a test, so each one that is turned has to be turned back, usually before the results are
 * read.
 */
#include "storage/jpresetmanager.h"

#include "common/filelock.h"
#include "storage/images.h"
#include "storage/presetblocks.h"
#include "storage/simplearchive.h"
#include "storage/simplearchivecreate.h"
#include "storage/valuetreefile.h"
#include "storagefixture.h"

#include <cerrno>
#include <csignal>
#include <dirent.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{
// Taken while globals are initialised, which happens on the thread that later runs the tests. The
// replaced functions compare against it to tell calls made by a test itself from those of a
// manager's background thread.
const auto mainThread = std::this_thread::get_id();

/** Hears of every file and folder that this thread writes to the disk for good. */
std::function<void (const juce::File&)> onFlush;

// Looks up the path of the open handle through its link in /proc, because fsync and syncfs get
// only a number. The listener hears of it before the data is written, and only for the main
// thread, so listeners need no locks.
int flush (long systemCall, int handle)
{
    if (std::this_thread::get_id() == mainThread && onFlush)
        onFlush (juce::File ("/proc/self/fd/" + juce::String (handle)).getLinkedTarget());
    return (int) syscall (systemCall, handle);
}

// When false, times are cut to even seconds, as some file systems store them.
std::atomic<bool> hasExactTimes{ true };
std::atomic<bool> isOwner{ true };   ///< of files: others may only give them the present time
std::atomic<int> creationError{ 0 }; ///< of new folders
std::atomic<int> deletionError{ 0 }; ///< of what lies in folders
std::atomic<int> deletions{ 0 };
// Chooses which call fails with EIO: `files` stops read, `folders` stops readdir. The other one
// goes on working, so a test can have a folder whose names are known but whose contents aren't.
enum Unreadable
{
    nothing,
    files,
    folders
};
std::atomic<Unreadable> unreadable{ nothing }; ///< as on a stick that was pulled out

/** A disk that keeps everybody waiting but this thread. */
std::atomic<bool> isSlow{ false };
std::atomic<bool> isAwaited{ false }; ///< somebody waits for it

/** Hears whenever this thread looks at what is in a folder. */
std::function<void()> onLook;
} // namespace

extern "C"
{
    // Definitions in the program come before those of the shared C library, so the manager's calls
    // land here. They go on by raw system call; calling the function by its own name would recurse
    // for ever.
    int fsync (int handle) { return flush (SYS_fsync, handle); }
    int syncfs (int handle) { return flush (SYS_syncfs, handle); }

    // The C++ library calls the following, too.

    [[gnu::visibility ("default")]] int mkdir (const char* path, mode_t mode)
    {
        // The error is an errno value, and 0 means that folders are made as usual.
        if (creationError == 0)
            return (int) syscall (SYS_mkdirat, AT_FDCWD, path, mode);
        errno = creationError;
        return -1;
    }

    // Default visibility lets shared libraries find this definition, too; std::filesystem and JUCE
    // may delete through different calls, so only what goes through unlinkat is seen here.
    [[gnu::visibility ("default")]] int unlinkat (int folder, const char* name, int flags)
    {
        // Counted before the error is looked at, so refused attempts count as well. A count of 0
        // therefore proves that nobody even tried through this call.
        ++deletions;
        if (deletionError == 0)
            return (int) syscall (SYS_unlinkat, folder, name, flags);
        errno = deletionError;
        return -1;
    }

    [[gnu::visibility ("default")]] ssize_t read (int handle, void* data, size_t size)
    {
        // This holds for the whole process, including the reads with which a test checks its
        // results. Turn the switch back before loading a file for comparison.
        if (unreadable != files)
            return syscall (SYS_read, handle, data, size);
        errno = EIO;
        return -1;
    }

    [[gnu::visibility ("default")]] dirent* readdir (DIR* folder)
    {
        // A DIR is private to the C library, so no raw system call can stand in for readdir.
        // RTLD_NEXT finds the definition that would have been used without this one.
        static const auto readOn = (dirent * (*) (DIR*) ) dlsym (RTLD_NEXT, "readdir");
        // Holds background threads until the disk is fast again or their thread is told to stop.
        // Without the second condition, a manager that is closed in the middle would wait for a
        // thread that never ends. The main thread has to pass, since it is the one that resets
        // `isSlow`.
        while (isSlow && std::this_thread::get_id() != mainThread && !juce::Thread::currentThreadShouldExit())
        {
            isAwaited = true;
            juce::Thread::sleep (1);
        }
        // Called before the next entry is fetched, so a listener can change the disk between two
        // entries of the same folder.
        if (std::this_thread::get_id() == mainThread && onLook)
            onLook();
        if (unreadable != folders)
            return readOn (folder);
        // A null result also means the end of the folder; only errno tells the two apart. A caller
        // that ignores it would take the rest of the folder for missing.
        errno = EIO;
        return nullptr;
    }

    [[gnu::visibility ("default")]] int utimensat (int folder, const char* path, const timespec* times, int flags)
    {
        // Refuses every explicit stamp, so a program that isn't the owner has to change the time
        // of a file in another way, such as writing to it.
        if (!isOwner)
        {
            errno = EPERM;
            return -1;
        }
        timespec kept[2]{ times[0], times[1] };
        // Clearing the lowest bit rounds down to an even second: 1001.7 s and 1000.2 s both become
        // 1000 s. Two changes within two seconds then look the same unless the writer moves the
        // time on by itself.
        for (auto& time : kept)
            if (!hasExactTimes) // but every other second
                time = { time.tv_sec & ~1, 0 };
        return (int) syscall (SYS_utimensat, folder, path, kept, flags);
    }
}

namespace
{
// Common ground of the tests. `folder`, `notices`, `answer` and `write` come from StorageTest; the
// helpers here write files directly, so neither manager is told of them and each has to find them
// by looking.
class PresetManagerTest : public StorageTest
{
protected:
    /** A bank with presets whose ids, names and states are the given letters. */
    juce::File makeBank (const juce::String& id, const juce::String& name, const juce::StringArray& presetIds) const
    {
        // May be called again for a bank that exists: its meta.vt is replaced and the given
        // presets are added, while others stay. Tests use this to let presets arrive bit by bit.
        const auto bank = presets.getChildFile (id);
        writeMeta (bank, "bank", name);
        for (const auto& preset : presetIds)
        {
            // The meta file goes first because writeMeta makes the preset's folder, which
            // writeState takes for granted. Id, name and text are the same string, so lists and
            // loaded states can be compared with the ids directly.
            writeMeta (bank.getChildFile (preset), "preset", preset);
            writeState (bank.getChildFile (preset), toData (preset));
        }
        return bank;
    }

    // The type becomes the root of the tree, "bank" or "preset". Files are written without
    // touching sync.txt, the marker by which the managers tell each other of changes.
    static void writeMeta (const juce::File& target, const juce::Identifier& type, const juce::String& name)
    {
        juce::ValueTree meta (type);
        meta.setProperty ("name", name, nullptr);
        const auto data = writeValueTree (meta);
        target.createDirectory();
        target.getChildFile ("meta.vt").replaceWithData (data.getData(), data.getSize());
    }

    static void writeState (const juce::File& preset, const juce::MemoryBlock& data)
    {
        preset.getChildFile ("preset.dat").replaceWithData (data.getData(), data.getSize());
    }

    // Packs a folder into an archive beside the presets. The tests give no prefix for factory
    // banks in presets_packed, and the bank's id as prefix for a file that is to be imported.
    juce::File pack (const juce::File& source, const juce::String& name, const juce::String& prefix = {}) const
    {
        const auto archive = folder.getChildFile (name);
        jSimpleArchiveCreate writer (archive);
        EXPECT_TRUE (writer.addFolder (source, prefix).wasOk());
        EXPECT_TRUE (writer.write().wasOk());
        return archive;
    }

    // Joins the names, not the ids, in their order. Names with spaces run together: "kept first
    // saved old between new" is the three presets "kept", "first saved old" and "between new".
    static juce::String list (jPresetManager& from, const juce::String& bankId)
    {
        juce::StringArray names;
        for (const auto& preset : from.getPresets (bankId))
            names.add (preset.getName());
        return names.joinIntoString (" ");
    }

    // Separated by commas because names of banks contain spaces. A bank without a name shows as
    // nothing behind its comma.
    juce::String listBanks()
    {
        juce::StringArray names;
        for (const auto& bank : store.getBanks())
            names.add (bank.getName());
        return names.joinIntoString (", ");
    }

    juce::String load (const juce::String& bankId, const juce::String& presetId)
    {
        return load (store, bankId, presetId);
    }
    // Gives the text of the first block, or an empty string if nothing could be loaded or read.
    // That is how tests see a refusal, so states made by toData should hold a text that isn't
    // empty.
    static juce::String load (jPresetManager& from, const juce::String& bankId, const juce::String& presetId)
    {
        juce::MemoryBlock data;
        std::vector<PresetBlock> blocks;
        from.loadPresetData ({ bankId, presetId }, data);
        readPresetBlocks (data, blocks);
        return blocks.empty() ? juce::String() : blocks[0].tree["text"].toString();
    }

    /** The state of a preset that holds a text. */
    static juce::MemoryBlock toData (const juce::String& text)
    {
        juce::MemoryBlock data;
        // One block with a null id and a tree that holds the text, the counterpart of what load()
        // reads back.
        writePresetBlocks ({ { juce::Uuid::null(), { "preset", { { "text", text } } }, {} } }, data);
        return data;
    }

    // Looks like the temporary file of a write that never ended. The fields are initialised in the
    // order of their declaration and after the base class, so `folder` exists when the presets'
    // folder and both managers are made from it.
    const juce::String unfinishedWrite = ".meta.vt." + juce::Uuid().toDashedString() + ".tmp";
    const juce::File presets = folder.getChildFile ("presets");
    jPresetManager store{ folder }, otherProgram{ folder };
};
} // namespace

TEST_F (PresetManagerTest, NewPresetsComeFirstAndNewBanksLast)
{
    const auto bank = makeBank ("one", "One", { "a", "b", "c" });
    // The file knows b and a, with an empty line and b a second time. The unknown c goes to the
    // front, the empty line and the repetition vanish, and the result is written back as c, b, a.
    bank.getChildFile ("sort.txt").replaceWithText ("b\r\na\r\n\r\nb\r\n");
    EXPECT_EQ (list (store, "one"), "c b a");
    EXPECT_EQ (bank.getChildFile ("sort.txt").loadFileAsString(), "c\r\nb\r\na\r\n");
    // The order of the banks lies beside them in K5_sort.txt, while the bank above keeps the
    // sort.txt that it had.
    EXPECT_EQ (presets.getChildFile ("K5_sort.txt").loadFileAsString(), "one\r\n");

    const auto id = store.createBank ("Brand new");
    EXPECT_EQ (id.length(), 32);
    // This name is reserved for the pictures, so it isn't listed even with a valid meta.vt inside.
    makeBank ("customizations", "No bank", {});
    makeBank ("another", "Another", {});
    store.refresh();
    EXPECT_EQ (listBanks(), "One, Brand new, Another");

    // Puts the first id in front of the second: "another" goes from the end to before "one", and
    // the rest keep their order.
    EXPECT_TRUE (store.setOrder (presets, "another", "one"));
    EXPECT_EQ (listBanks(), "Another, One, Brand new");
}

TEST_F (PresetManagerTest, WhatIsStillOnItsWayKeepsItsPlace)
{
    // Another computer sends the orders first.
    const juce::String order ("b\r\nd\r\na\r\nc\r\n"), orderOfBanks ("two\r\none\r\n");
    const auto orderFile = write ("presets/one/K5_sort.txt", order);
    const auto orderOfBanksFile = write ("presets/K5_sort.txt", orderOfBanks);
    // The first round brings only the bank without presets, then come a, b, and c with d. Each
    // refresh finds ids in the order file that have no folder yet; dropping them would lose their
    // places before they arrive. The first element also gives the braced list its type.
    for (const auto& arrived : { juce::StringArray(), { "a" }, { "b" }, { "c", "d" } })
    {
        makeBank ("one", "One", arrived);
        store.refresh();
    }
    makeBank ("two", "Two", {});
    store.refresh();
    EXPECT_EQ (list (store, "one"), "b d a c");
    EXPECT_EQ (listBanks(), "Two, One");

    // The id of the deleted preset stays in the order file, which is compared byte by byte. Ids
    // without a folder are just left out of the list.
    ASSERT_TRUE (store.deletePreset ({ "one", "a" }));
    EXPECT_EQ (orderFile.loadFileAsString() + orderOfBanksFile.loadFileAsString(), order + orderOfBanks)
        << "it would go back to the other computer, and replace what is arranged there meanwhile";
    ASSERT_TRUE (store.savePreset ({ "one", "new" }, "new", toData ("new"), {}));
    // Saving a new preset puts it in front, and a is gone, so "b d a c" becomes "new b d c".
    EXPECT_EQ (list (store, "one"), "new b d c");
}

TEST_F (PresetManagerTest, WhatComesAfterTheMarkerIsListedAllTheSame)
{
    const auto bank = makeBank ("one", "One", { "a", "b" });
    ASSERT_EQ (list (store, "one"), "b a");
    const auto waitUntil = [] (auto hasHappened)
    {
        // Gives up after 2000 waits of 10 ms, about 20 seconds, without failing by itself. The
        // expectations behind each call decide.
        for (int i = 0; i < 2000 && !hasHappened(); ++i)
            juce::Thread::sleep (10);
    };
    // Has to be read before refreshLater, or a quick background thread could raise the count first
    // and the wait would run to its end.
    const int before = store.getChangeCount();
    store.refreshLater(); // as programs do
    waitUntil ([&] { return store.getChangeCount() != before; });

    makeBank ("one", "One", { "c" });
    // Neither this nor the new c goes through a manager or touches the marker. The store has to
    // notice them on its own after it has already looked.
    bank.getChildFile ("a").deleteRecursively();
    waitUntil ([&] { return list (store, "one") == "c b"; });
    EXPECT_EQ (list (store, "one"), "c b");
    EXPECT_EQ (bank.getChildFile ("sort.txt").loadFileAsString(), "b\r\na\r\n") << "theirs may be still to come";
    // What the background look finds is listed but not written down. A save by the player is:
    // "new" goes in front of c, which had arrived before it.
    ASSERT_TRUE (store.savePreset ({ "one", "0" }, "new", toData ("new"), {}));
    EXPECT_EQ (list (store, "one"), "new c b") << "the player's own is the last that came";
    // Moving within the bank to before c has to work even though c isn't in the order file yet.
    ASSERT_TRUE (store.copyOrMovePreset ({ "one", "b" }, "one", "c", true));
    EXPECT_EQ (list (store, "one"), "new b c");
}

TEST_F (PresetManagerTest, FindsNeighboursWithoutWrapping)
{
    makeBank ("one", "One", { "a", "b" }).getChildFile ("sort.txt").replaceWithText ("a\r\nb\r\n");
    EXPECT_EQ (store.getPresetIdAt ("one", 1), "b");
    // The list has two presets, so 2 is one past the end. Past the end, behind the last one and
    // for an unknown id the answer is an empty id, not the first preset.
    EXPECT_EQ (store.getPresetIdAt ("one", 2), "");
    EXPECT_EQ (store.getPresetIdRelative ({ "one", "a" }, 1), "b");
    EXPECT_EQ (store.getPresetIdRelative ({ "one", "b" }, 1), "");
    EXPECT_EQ (store.getPresetIdRelative ({ "one", "?" }, 1), "");

    juce::MemoryBlock data;
    // An empty preset id means the first preset of the bank, and the returned id tells which one
    // was loaded. An unknown bank returns an empty id.
    EXPECT_EQ (store.loadPresetData ({ "one", "" }, data), "a");
    EXPECT_EQ (data, toData ("a"));
    EXPECT_EQ (store.loadPresetData ({ "nowhere", "a" }, data), "");
}

TEST_F (PresetManagerTest, OtherProgramsSeeEveryChangeAtOnce)
{
    makeBank ("one", "One", { "a" });
    // The marker has to take over the rights of its folder without those to execute: 0775 becomes
    // 0664, so the group can write to it.
    std::filesystem::permissions (presets.getFullPathName().toStdString(), std::filesystem::perms (0775));
    store.getBanks();
    EXPECT_EQ (
        std::filesystem::status (presets.getChildFile ("sync.txt").getFullPathName().toStdString()).permissions(),
        std::filesystem::perms (0664))
        << "else only its owner can tell the others";
    // Rounds 0 to 39 have exact times, 40 to 44 times in steps of two seconds, and from 45 on no
    // explicit time may be set. Changes follow each other much faster than two seconds, so the
    // present time alone couldn't tell them apart in the coarse rounds.
    for (int i = 0; i < 50; ++i)
    {
        hasExactTimes = i < 40;
        isOwner = i < 45;
        if (!isOwner)
            juce::Thread::sleep (10); // longer than the clock of any disk with owners takes for a tick
        const auto name = "Name " + juce::String (i);
        ASSERT_TRUE (store.renameBank (*store.findBank ("one"), name));
        ASSERT_EQ (otherProgram.getBankName ("one"), name);

        // The answer goes the other way in the same round, so each manager has to see the other's
        // change directly after making one of its own. `preset` is a copy, and setPresetName has
        // to update it as well as the disk.
        auto preset = otherProgram.getPresets ("one").front();
        ASSERT_TRUE (otherProgram.setPresetName (preset, name));
        ASSERT_EQ (preset.getName(), name);
        ASSERT_EQ (store.getPresetName ({ "one", "a" }), name);
    }
    hasExactTimes = isOwner = true;
}

TEST_F (PresetManagerTest, TheWindowNeedntWaitUntilAllIsRead)
{
    makeBank ("one", "One", { "a" });
    const auto leftover = makeBank ("two", "Two", { "b" }).getChildFile ("b/" + unfinishedWrite);
    leftover.create();
    // From here on background threads stop at the first folder they look into, while this thread
    // goes on.
    isSlow = true;
    {
        // The manager is closed while its reading is held up. Its destructor has to get the thread
        // to stop, and the count is still 0 because nothing was read completely.
        jPresetManager closed (folder);
        EXPECT_EQ (closed.getChangeCount(), 0);
    }
    EXPECT_FALSE (presets.getChildFile ("K5_sort.txt").exists()) << "half of it is nothing to write down";

    // The thread of the closed manager may have set this, so it is reset to hear of the store's
    // own thread.
    isAwaited = false;
    // Asking sets off the reading in the background and returns at once. The loop below would
    // never end if nothing had been started.
    EXPECT_EQ (store.getChangeCount(), 0);
    EXPECT_FALSE (store.isRead());
    while (!isAwaited)
        juce::Thread::sleep (1);
    // Stands for a thread that can't go on without the presets. `isAnswered` starts as true, so a
    // false at the end can only come from waitUntilRead. It is read after stopThread has returned,
    // when the thread no longer writes to it.
    struct Engine : juce::Thread
    {
        explicit Engine (jPresetManager& s) : Thread ("Engine"), store (s) {}
        void run() override { isAnswered = store.waitUntilRead(); }
        jPresetManager& store;
        bool isAnswered = true;
    } engine (store);
    engine.startThread();
    // Leaves the thread time to reach its wait; it must still be waiting then, as the disk gives
    // nothing.
    juce::Thread::sleep (20);
    EXPECT_TRUE (engine.isThreadRunning());
    EXPECT_TRUE (engine.stopThread (5000)) << "when it is closed meanwhile";
    EXPECT_FALSE (engine.isAnswered);
    // Has to come before listBanks, which waits for the background reading that this switch holds
    // up.
    isSlow = false;
    EXPECT_EQ (listBanks(), "One, Two") << "whoever needs them waits";
    EXPECT_TRUE (store.isRead());
    EXPECT_GT (store.getChangeCount(), 0);
    for (int i = 0; i < 500 && leftover.exists(); ++i)
        juce::Thread::sleep (10);
    EXPECT_FALSE (leftover.exists()) << "tidied up later";
    // Tidying up runs behind the reading. This pause would let a second, needless count show
    // before the number is compared.
    juce::Thread::sleep (20);
    EXPECT_EQ (store.getChangeCount(), 1) << "once is enough, however often the window has asked meanwhile";
}

TEST_F (PresetManagerTest, ASaveWaitsForItsOwnPresetAlone)
{
    const auto bank = makeBank ("one", "One", { "a", "b" });
    makeBank ("two", "Two", {});
    // Makes the store read everything while the disk is fast. The point below is only about what
    // it looks at again.
    EXPECT_EQ (list (store, "one"), "b a");

    isSlow = true;
    // Both names change on the disk while background threads are stuck, so the store can learn
    // them only through this thread.
    for (const auto* id : { "a", "b" })
        writeMeta (bank.getChildFile (id), "preset", "renamed on another computer");
    ASSERT_TRUE (store.savePreset ({ "two", "c" }, "c", toData ("c"), {}));
    store.refreshLater();
    EXPECT_EQ (list (store, "two"), "c");
    EXPECT_EQ (list (store, "one"), "b a") << "these are looked at behind it";
    // Asking for one preset reads that one afresh on this thread, though the list of the same bank
    // was still the old one a line before.
    EXPECT_EQ (store.findPreset ({ "one", "a" })->getName(), "renamed on another computer")
        << "else the next save would write the old name";
    isSlow = false;
    // Waits for the old name "b" to go. The new name contains no letter b, so the test can't be
    // misled by it; after 5 seconds the comparison below fails instead.
    for (int i = 0; i < 500 && list (store, "one").contains ("b"); ++i)
        juce::Thread::sleep (10);
    EXPECT_EQ (list (store, "one"), "renamed on another computer renamed on another computer");
}

TEST_F (PresetManagerTest, WhatIsWrittenByHandIsThereAfterTheNextChange)
{
    const auto preset = makeBank ("one", "One", { "a" }).getChildFile ("a");
    makeBank ("two", "Two", {});
    EXPECT_EQ (list (store, "one"), "a");
    writeMeta (preset, "preset", "by hand");
    // The name written by hand left the marker as it was. A save to a different bank changes it,
    // and the store then has to look at bank "one" as well.
    ASSERT_TRUE (otherProgram.savePreset ({ "two", "b" }, "b", toData ("b"), {}));
    EXPECT_EQ (list (store, "one"), "by hand");

    writeMeta (preset, "preset", "restored"); // a backup, with all its times
    // Sets the marker far into the past, as a restored backup would. A store that looked again
    // only for a later time would miss this; each different time has to count.
    std::filesystem::last_write_time (presets.getChildFile ("sync.txt").getFullPathName().toStdString(),
                                      std::filesystem::file_time_type (std::chrono::seconds (-5000000000)));
    EXPECT_EQ (list (store, "one"), "restored");
}

TEST_F (PresetManagerTest, AnOldRecordChangesOnlyWhatItIsAskedTo)
{
    makeBank ("one", "One", { "a" });
    // `second` is a copy that keeps the old name after the first record was renamed. Writing its
    // description must not bring that name back.
    auto first = store.getPresets ("one").front(), second = first;
    const auto oldName = first.getName();
    ASSERT_TRUE (store.setPresetName (first, "Renamed"));
    ASSERT_TRUE (store.setPresetDescription (second, "Loud"));
    EXPECT_EQ (store.getPresetName ({ "one", "a" }), "Renamed");
    // The new name equals the one in the stale record, but not the one on the disk. It has to be
    // written, not skipped as unchanged.
    ASSERT_TRUE (store.setPresetName (second, oldName)); // which the record had all the time
    EXPECT_EQ (store.getPresetName ({ "one", "a" }), oldName);
}

TEST_F (PresetManagerTest, SavingReplacesStateNameAndPicture)
{
    const auto preset = makeBank ("one", "One", { "a" }).getChildFile ("a");
    preset.getChildFile ("single_module.txt").replaceWithText ("amp");
    auto record = store.getPresets ("one").front();
    ASSERT_TRUE (store.setPresetDescription (record, "Loud"));
    ASSERT_EQ (store.getPresetDescription (store.getPresets ("one").front()), "Loud");

    // A save replaces state, name and picture together, and drops the description, which belonged
    // to the old sound. The module list beside them stays.
    ASSERT_TRUE (store.savePreset ({ "one", "a" }, "Clean", toData ("state"), createBlankImage (30, 20)));
    EXPECT_EQ (load ("one", "a"), "state");
    EXPECT_EQ (store.getPresets ("one").front().getName(), "Clean");
    EXPECT_EQ (store.getPresetDescription (store.getPresets ("one").front()), "");
    EXPECT_EQ (store.getPresetScreenshot (*store.findBank ("one"), "a").getWidth(), 30);
    EXPECT_TRUE (preset.getChildFile ("single_module.txt").existsAsFile());

    // An empty image means that there is no picture, so the one from the save before has to go.
    ASSERT_TRUE (store.savePreset ({ "one", "a" }, "Clean", toData ("state"), {}));
    EXPECT_FALSE (store.getPresetScreenshot (*store.findBank ("one"), "a").isValid());
    ASSERT_TRUE (store.savePreset ({ "one", "new" }, "New", toData ("new"), {}));
    EXPECT_EQ (list (store, "one"), "New Clean");
}

TEST_F (PresetManagerTest, FullDiskLeavesTheOldPresetWhole)
{
    makeBank ("one", "One", { "a" });
    store.getBanks();

    // Files can't grow past the limit, as on a full disk.
    const auto previousHandler = std::signal (SIGXFSZ, SIG_IGN);
    rlimit previous{};
    getrlimit (RLIMIT_FSIZE, &previous);
    // The 100000 bytes of the new state don't fit into 5000. Only the soft limit is lowered,
    // because a lowered hard limit couldn't be raised again without privileges. The signal is
    // ignored since its default action would end the whole test program.
    const rlimit small{ 5000, previous.rlim_max };
    setrlimit (RLIMIT_FSIZE, &small);
    const auto saved = store.savePreset ({ "one", "a" }, "Changed", juce::MemoryBlock (100000), {});
    // With no bytes at all, even the small meta.vt of a new bank fails. The empty id and the
    // folder count below show that no half-made bank stays behind.
    const rlimit none{ 0, previous.rlim_max };
    setrlimit (RLIMIT_FSIZE, &none);
    const auto newBank = store.createBank ("New");
    // Put back before the first expectation, so that output of the tests can be written to files
    // again.
    setrlimit (RLIMIT_FSIZE, &previous);
    std::signal (SIGXFSZ, previousHandler);

    EXPECT_FALSE (saved);
    EXPECT_EQ (newBank, "");
    EXPECT_EQ (presets.getNumberOfChildFiles (juce::File::findDirectories), 1);
    const juce::String kept ("Could not save the preset. What was saved before is unchanged.\n");
    EXPECT_EQ (notices.joinIntoString ("|"), kept + "No space left on device|Could not write meta.vt: File too large");
    EXPECT_EQ (load ("one", "a"), "a");
    EXPECT_EQ (store.getPresetName ({ "one", "a" }), "a");
    // Still only the folder of preset a: the attempt has removed its own working folder.
    EXPECT_EQ (presets.getChildFile ("one").getNumberOfChildFiles (juce::File::findDirectories), 1);

    // Now making the working folder itself fails. The notice begins with the same words, and ends
    // with the error of the system.
    creationError = EACCES; // as in a folder that may only be read
    EXPECT_FALSE (store.savePreset ({ "one", "a" }, "Changed", toData ("changed"), {}));
    creationError = 0;
    EXPECT_EQ (notices[2], kept + "Permission denied");
}

TEST_F (PresetManagerTest, DeletingNeedsNoRoomOnTheDisk)
{
    const auto bank = makeBank ("one", "One", { "a", "b" });
    store.getBanks();
    // Each new folder is refused as on a full disk. Deleting a preset and a bank has to do without
    // one, or a full disk could never be emptied.
    creationError = ENOSPC;
    EXPECT_TRUE (store.deletePreset ({ "one", "a" }));
    EXPECT_EQ (list (store, "one"), "b");
    EXPECT_TRUE (store.deleteBank (bank));
    creationError = 0;
    EXPECT_FALSE (bank.exists());
    EXPECT_EQ (notices.size(), 0);
}

TEST_F (PresetManagerTest, WhatHoldsAnotherUsersPresetStaysWhole)
{
    const auto bank = makeBank ("one", "One", { "a", "b", "c" });
    EXPECT_EQ (list (store, "one"), "c b a");
    const auto another = bank.getChildFile ("b");
    const auto setPermissions = [] (const juce::File& target, int permissions)
    { std::filesystem::permissions (target.getFullPathName().toStdString(), std::filesystem::perms (permissions)); };
    // The bank and two presets are open to everybody. Only b can't be written to, so its files
    // can't be deleted by others although the folder around it could be changed.
    for (const auto& shared : { presets, bank, bank.getChildFile ("a"), bank.getChildFile ("c") })
        setPermissions (shared, 0777);
    setPermissions (another, 0555);

    // The counter runs since the start of the program, so it begins anew for the attempts below.
    deletions = 0;
    const bool isRoot = geteuid() == 0; // who may do everything: this thread is nobody for a moment
    // The raw system call changes the user of this thread alone, unlike the library function,
    // which changes the whole process. The saved user id stays 0, and that is what allows the way
    // back below.
    if (isRoot && syscall (SYS_setresuid, 65534, 65534, 0) != 0)
        GTEST_SKIP() << "there is no other user here";
    // Both have to be refused before anything is removed. If the bank were deleted one preset
    // after the other, a or c could be gone by the time b fails.
    EXPECT_FALSE (store.deletePreset ({ "one", "b" }));
    EXPECT_FALSE (store.deleteBank (bank));
    if (isRoot)
        syscall (SYS_setresuid, 0, 0, 0);
    // Also needed for the next part, in which the rights look sufficient and only the deletion
    // itself fails.
    setPermissions (another, 0777);
    EXPECT_EQ (list (store, "one"), "c b a");
    EXPECT_EQ (deletions, 0) << "the others would be gone";

    // The refusal comes after the deletion has begun, so the bank has to be brought back whole, in
    // its old order.
    deletionError = EACCES; // by a server, which tells only now
    EXPECT_FALSE (store.deleteBank (bank));
    deletionError = 0;
    EXPECT_EQ (list (store, "one"), "c b a");
    EXPECT_EQ (notices.joinIntoString ("|").replace ("Could not delete the folder: Permission denied", "?"), "?|?|?");
}

TEST_F (PresetManagerTest, ProgramsThatEndInTheMiddleLeaveNoTrace)
{
    const auto bank = makeBank ("one", "One", { "kept", "first saved", "between" });
    // Builds what an interrupted program leaves: a preset inside a working folder, named after its
    // id and the part it lay in. A "between new" in the list thus shows that the new half of
    // between was taken.
    const auto leave = [&bank] (const char* unfinished, const char* presetId)
    {
        const auto content = bank.getChildFile (unfinished).getChildFile (presetId);
        writeMeta (content, "preset", juce::String (presetId) + " " + content.getParentDirectory().getFileName());
    };
    // The preset is still in its place, so the new version was not exchanged yet and has to be
    // dropped; the list shows plain "kept".
    leave (".saving-1/new", "kept");
    // A new preset without an old one, in its place or set aside, was never finished and must not
    // appear. One in a deleting folder must not come back.
    leave (".saving-2/new", "never complete");
    leave (".deleting-3/old", "deleted");

    // On disks that can't exchange folders, the old one goes first.
    bank.getChildFile ("between").deleteRecursively();
    // The place is empty and both halves exist: the new one was complete and only waited for its
    // place, so it wins.
    leave (".saving-4/old", "between");
    leave (".saving-4/new", "between");
    bank.getChildFile ("first saved").deleteRecursively();
    // Only the old half is left, so it goes back to its place.
    leave (".saving-5/old", "first saved");

    const auto settings = write (unfinishedWrite, "<opt"), justNow = write ("." + unfinishedWrite, "<opt");
    // Age decides for files in the shared folder itself: this one is two hours old and is removed,
    // while the other, just written, stays.
    settings.setLastModificationTime (juce::Time::getCurrentTime() - juce::RelativeTime::hours (2));

    EXPECT_EQ (list (store, "one"), "kept first saved old between new");
    EXPECT_FALSE (settings.exists());
    EXPECT_TRUE (justNow.exists()) << "somebody may be writing it";
    EXPECT_EQ (bank.findChildFiles (juce::File::findFilesAndDirectories, true, ".*").size(), 0);
}

TEST_F (PresetManagerTest, KillingAProgramThatSavesLosesNothing)
{
    makeBank ("one", "One", { "saved", "moved" });
    makeBank ("two", "Two", {});
    const auto saveMoveAndDelete = [this] (int round)
    {
        // Each round uses its number as both name and state. If the two differ later, a save was
        // cut in half.
        const juce::String text (round);
        store.savePreset ({ "one", "saved" }, text, toData (text), {});
        store.savePreset ({ "one", "deleted" }, "deleted", toData ("deleted"), {});
        // Moves the preset to the second bank and back again within each round, so a kill can hit
        // either direction. It is sought by name because a move gives it a new id.
        for (const auto& [from, to] : { std::pair ("one", "two"), { "two", "one" } })
            for (const auto& preset : store.getPresets (from))
                if (preset.getName() == "moved")
                    store.copyOrMovePreset ({ from, preset.id }, to, "", true);
        store.deletePreset ({ "one", "deleted" });
    };

    juce::Random random (1);
    for (int i = 0; i < 40; ++i)
    {
        // The store hasn't been used in this process, so it has no thread that the child would
        // lack; each child reads the folder anew.
        const auto program = fork();
        if (program == 0)
        {
            // The child loops for ever. This ends it even if the test program dies before it can
            // kill it.
            prctl (PR_SET_PDEATHSIG, SIGKILL);
            for (int round = 0;; ++round)
                saveMoveAndDelete (round);
        }
        // Between 0 and 19 ms, so the kills fall at varying points of the work. The fixed seed
        // repeats the same waits in each run.
        juce::Thread::sleep (random.nextInt (20));
        kill (program, SIGKILL);
        // The child has to be gone, and its locks with it, before the next manager looks: it
        // leaves the work of a living program alone.
        waitpid (program, nullptr, 0);

        // A new manager for each round has to tidy up first. Name and state must belong together,
        // whether from before or after the save, the moved preset must be in at least one bank,
        // and no hidden file may remain.
        jPresetManager next (folder);
        ASSERT_EQ (load (next, "one", "saved"), next.getPresetName ({ "one", "saved" }));
        ASSERT_TRUE ((list (next, "one") + " " + list (next, "two")).contains ("moved"));
        ASSERT_EQ (presets.findChildFiles (juce::File::findFilesAndDirectories, true, ".*").size(), 0);
    }
}

TEST_F (PresetManagerTest, WorkOfALivingProgramIsLeftAlone)
{
    const auto unfinished = makeBank ("one", "One", { "a" }).getChildFile (".saving-1/new/b");
    unfinished.createDirectory();
    // The marker has to exist before it can be locked below.
    presets.getChildFile ("sync.txt").create();
    {
        // A shared lock on the marker stands for a program at work. While it is held, the
        // unfinished folder may belong to that program; when the lock ends with this block, nobody
        // can be using it.
        FileLock atWork;
        ASSERT_TRUE (atWork.share (presets.getChildFile ("sync.txt")));
        EXPECT_EQ (list (store, "one"), "a");
        EXPECT_TRUE (unfinished.exists());
    }
    store.refresh();
    EXPECT_FALSE (unfinished.exists());
}

TEST_F (PresetManagerTest, NamesThatNoOrderFileHoldsAreSkipped)
{
    makeBank ("one", "One", { "a", " " });
    makeBank (" ", "Space", {});
    // The byte 0xdf alone is no valid UTF-8, so a text file can't hold this name. The literal is
    // split because the e would otherwise be read as a further digit of the escape.
    const auto latin = presets.getFullPathName().toStdString() + "/Stra\xdf"
                                                                 "e";
    // Goes through std::filesystem because juce::String can't carry the raw byte.
    std::filesystem::rename (makeBank ("latin", "Latin", {}).getFullPathName().toStdString(), latin);
    EXPECT_EQ (listBanks(), "One");
    EXPECT_EQ (list (store, "one"), "a");

    // Nobody makes anybody else look again.
    const auto marker = presets.getChildFile ("sync.txt").getFullPathName().toStdString();
    // Names that can't be written into the order file look new at each refresh. If that touched
    // the marker, two programs would wake each other without end.
    const auto quiet = std::filesystem::last_write_time (marker);
    store.refresh();
    otherProgram.refresh();
    EXPECT_EQ (std::filesystem::last_write_time (marker), quiet);
    std::filesystem::remove_all (latin);
}

TEST_F (PresetManagerTest, ALinkToItselfHidesNothing)
{
    const auto bank = makeBank ("one", "One", { "a" });
    // The links lie in a bank, beside the banks, among the factory archives and in the place of a
    // bank's meta.vt. Opening such a link fails, and that must neither end the look nor spoil its
    // result.
    for (const auto& link : { bank.getChildFile ("loop"), presets.getChildFile ("loop"),
                              folder.getChildFile ("presets_packed/loop.sa"), presets.getChildFile ("two/meta.vt") })
    {
        link.getParentDirectory().createDirectory();
        // The target is the link's own name, relative to its folder, so it leads back to itself.
        ASSERT_TRUE (juce::File::createSymbolicLink (link, link.getFileName(), false));
    }
    EXPECT_EQ (listBanks(), "One");
    EXPECT_EQ (list (store, "one"), "a");
    EXPECT_EQ (presets.getChildFile ("K5_sort.txt").loadFileAsString(), "one\r\n");
}

TEST_F (PresetManagerTest, DownloadsOfOtherProgramsAreLeftAlone)
{
    const auto bank = makeBank ("one", "One", { "a" });
    const auto picture = juce::MD5().toHexString(); // the name that it gets here
    // Hidden, half-loaded files of a synchronising program, one in a bank and one among the
    // pictures. They resemble leftovers but aren't ours, so tidying up has to pass them by.
    for (const auto& name :
         { juce::String ("one/.syncthing.K5_sort.txt.tmp"), "customizations/.syncthing." + picture + ".tmp" })
    {
        const auto download = write ("presets/" + name, "half");
        store.refresh();
        EXPECT_TRUE (download.exists()) << name;
    }
}

TEST_F (PresetManagerTest, WhatTheDiskCantTellIsntTakenForMissing)
{
    makeBank ("one", "One", { "a", "b", "c" }).getChildFile ("K5_sort.txt").replaceWithText ("b\r\na\r\nc\r\n");
    makeBank ("two", "Two", { "d" });
    pack (makeBank ("source", "Factory", { "e" }), "presets_packed/Factory.sa");
    // Leaves the bank only in its archive, so that the packed kind is covered beside the two
    // folders.
    ASSERT_TRUE (presets.getChildFile ("source").deleteRecursively());
    ASSERT_TRUE (store.setOrder (presets, "two", "one"));
    for (const auto failing : { files, folders })
    {
        // Written anew in each round, so the store can't rely on what it had read and runs into
        // the error.
        writeMeta (presets.getChildFile ("one/a"), "preset", "a"); // a new file, which has to be read
        unreadable = failing;
        store.refresh();
        EXPECT_EQ (listBanks(), "Two, One, Factory") << failing;
        EXPECT_EQ (list (store, "one"), "b a c") << failing;
        EXPECT_EQ (list (store, "Factory.sa"), "e") << failing;
        // A manager that has read nothing before can't show old knowledge. It lists no banks, and
        // it must not write this emptiness into the order files.
        EXPECT_EQ (jPresetManager (folder).getBanks().size(), 0u) << "this one knows nothing yet";
        // With unreadable files, the order can't be changed, since the old one is unknown. For
        // folders the left side is true already, so setOrder isn't even called.
        EXPECT_TRUE (failing == folders || !store.setOrder (presets, "one", "two"));
        // Comes before the comparisons because loading a file uses the same read that fails.
        unreadable = nothing;
        EXPECT_EQ (presets.getChildFile ("K5_sort.txt").loadFileAsString(), "two\r\none\r\nFactory.sa\r\n") << failing;
        EXPECT_EQ (presets.getChildFile ("one/K5_sort.txt").loadFileAsString(), "b\r\na\r\nc\r\n") << failing;
    }
}

TEST_F (PresetManagerTest, IdsThatNameNoPresetAreRefused)
{
    const auto bank = makeBank ("one", "One", { "a" });
    makeBank ("two", "Two", { "b" });
    // Ids become parts of paths, so these would mean the bank itself, its parent, a preset of
    // another bank, plain files or working folders. The result of deletePreset isn't compared;
    // that nothing has vanished is seen at the end.
    for (const auto* id : { "", ".", "..", "../two/b", "meta.vt", "customizations", "K5_sort.txt", ".saving-x", "/" })
    {
        store.deletePreset ({ "one", id });
        EXPECT_FALSE (store.savePreset ({ "one", id }, "Name", toData ("state"), {})) << id;
        EXPECT_FALSE (store.copyOrMovePreset ({ "one", id }, "two", "", true)) << id;
        // The empty id is the exception when loading: it stands for the first preset. The others
        // give nothing, not even the b that "../two/b" would lead to.
        EXPECT_EQ (load ("one", id), *id == 0 ? "a" : "") << id;
    }
    EXPECT_EQ (listBanks(), "One, Two");
    EXPECT_EQ (list (store, "one"), "a");
    EXPECT_EQ (list (store, "two"), "b");
}

TEST_F (PresetManagerTest, MovesWithinABankAndCopiesUnderANewId)
{
    makeBank ("one", "One", { "a", "b" }).getChildFile ("sort.txt").replaceWithText ("a\r\nb\r\n");
    makeBank ("two", "Two", { "c" });

    EXPECT_TRUE (store.copyOrMovePreset ({ "one", "b" }, "one", "a", true));
    EXPECT_EQ (list (store, "one"), "b a");
    // "last" is the id of no preset here, so the preset goes to the end.
    EXPECT_TRUE (store.copyOrMovePreset ({ "one", "b" }, "one", "last", true));
    EXPECT_EQ (list (store, "one"), "a b");
    EXPECT_EQ (store.getPresetIdAt ("one", 1), "b");

    // A copy has the same name under a new id and is put before b, so the list shows a twice.
    EXPECT_TRUE (store.copyOrMovePreset ({ "one", "a" }, "one", "b", false));
    EXPECT_EQ (list (store, "one"), "a a b");

    EXPECT_TRUE (store.copyOrMovePreset ({ "one", "b" }, "two", "c", true));
    EXPECT_EQ (list (store, "one"), "a a");
    EXPECT_EQ (list (store, "two"), "b c");
    EXPECT_EQ (load ("two", store.getPresetIdAt ("two", 0)), "b");
    // The id changes even though b was free in the other bank, so an id from a list seen earlier
    // can't come to mean something else there.
    EXPECT_NE (store.getPresetIdAt ("two", 0), "b");
    EXPECT_TRUE (notices.isEmpty());
}

TEST_F (PresetManagerTest, MovedPresetsAreFoundByTheirOldIds)
{
    makeBank ("one", "One", { "a", "b" });
    makeBank ("two", "Two", {});
    // Three lines that don't hold a complete move, two of them about the very preset that is moved
    // below. They must neither be followed nor hide the real entry.
    write ("presets/K5_moved.txt", "one/a/cut\r\n/\r\none/a/two/b/c\r\n"); // somebody has damaged it
    const int before = otherProgram.getChangeCount();
    const auto move = [this] (const juce::String& from, const juce::String& to)
    {
        ASSERT_TRUE (store.copyOrMovePreset ({ from, store.getPresetIdAt (from, 0) }, to, "", true));
        const auto moved = otherProgram.findPreset ({ "one", "a" });
        ASSERT_TRUE (moved.has_value());
        EXPECT_EQ (moved->bankId, to);
        // In bank two the preset is alone, at 0. Back in bank one it comes behind b, at 1, because
        // an empty target id means the end.
        EXPECT_EQ (moved->id, store.getPresetIdAt (to, to == "one" ? 1 : 0));
    };
    // A new bank lists b first; this puts a at 0, the index that the helper takes from its source.
    store.setOrder (presets.getChildFile ("one"), "b", "last");
    move ("one", "two");
    EXPECT_NE (otherProgram.getChangeCount(), before);
    // The old id now leads through two moves, from one to two and back to one under another id.
    // The search has to follow both.
    move ("two", "one");

    EXPECT_EQ (store.findPreset ({ "one", "b" })->id, "b");
    for (const auto* const unknown : { "", "c", "a/" })
        EXPECT_FALSE (store.findPreset ({ "one", unknown })) << unknown;
    // Deleting the preset under its present id ends the trail: the first id finds nothing any
    // more.
    ASSERT_TRUE (store.deletePreset ({ "one", store.findPreset ({ "one", "a" })->id }));
    EXPECT_FALSE (store.findPreset ({ "one", "a" }));
}

TEST_F (PresetManagerTest, AMovedPresetIsFoundWhileASlowDiskIsStillLookedThrough)
{
    makeBank ("one", "One", { "a" });
    makeBank ("two", "Two", {});
    store.getBanks();
    // Both managers know the folder before the disk gets slow, so the lookup below starts from a
    // list that still has the preset in its old place.
    otherProgram.getBanks();
    isSlow = true;
    EXPECT_TRUE (store.copyOrMovePreset ({ "one", "a" }, "two", "", true));
    // Starts a look in the background that gets stuck. findPreset on this thread must not wait for
    // it, yet has to learn of the move from the disk.
    otherProgram.getChangeCount(); // its window asks all the time
    EXPECT_TRUE (otherProgram.findPreset ({ "one", "a" }));
    isSlow = false;
}

TEST_F (PresetManagerTest, MovedPresetIsOnTheDiskBeforeTheOldOneGoes)
{
    const auto old = makeBank ("one", "One", { "a" }).getChildFile ("a");
    makeBank ("two", "Two", {});
    store.getBanks();

    juce::StringArray safe;
    // Notes only what is flushed while the old preset still exists. Anything flushed later would
    // come too late: a power cut in between could lose both.
    onFlush = [&] (const juce::File& file)
    {
        if (old.exists())
            safe.add (file.getFileName());
    };
    const auto moved = store.copyOrMovePreset ({ "one", "a" }, "two", "", true);
    onFlush = {};

    ASSERT_TRUE (moved);
    // Besides the two files, their folder and the bank around it have to be flushed, since a new
    // name is an entry in the folder above it.
    for (const auto& name : { juce::String ("preset.dat"), juce::String ("meta.vt"), store.getPresetIdAt ("two", 0),
                              juce::String ("two") })
        EXPECT_TRUE (safe.contains (name)) << name;
}

TEST_F (PresetManagerTest, PackedFactoryBanksStayAsTheyAre)
{
    const auto source = makeBank ("source", "Factory", { "a", "b" });
    // The order is packed along with the presets, so the archive lists b before a.
    source.getChildFile ("K5_sort.txt").replaceWithText ("b\r\na\r\n");
    pack (source, "presets_packed/Factory.sa");
    source.deleteRecursively();
    makeBank ("own", "Own", { "c" });

    EXPECT_EQ (listBanks(), "Own, Factory");
    // Only the final ".sa" is cut off: "Mr.Sax.sa" is shown as "Mr.Sax", with its own dot.
    EXPECT_EQ ((bankinfo{ {}, false, true, { "bank", { { "name", "Mr.Sax.sa" } } }, {} }).getShownName(), "Mr.Sax");
    EXPECT_EQ (list (store, "Factory.sa"), "b a");
    EXPECT_EQ (load ("Factory.sa", ""), "b");

    const auto bank = *store.findBank ("Factory.sa");
    auto preset = bank.presets.front();
    EXPECT_TRUE (bank.packed && preset.readOnly);
    // From here on, each refused call adds one notice, and the list below compares them in the
    // order of the calls. Even copying out of a factory bank is refused.
    EXPECT_FALSE (store.savePreset ({ "Factory.sa", "a" }, "A", {}, {}));
    EXPECT_FALSE (store.deletePreset ({ "Factory.sa", "a" }));
    EXPECT_FALSE (store.setPresetName (preset, "A"));
    EXPECT_FALSE (store.copyOrMovePreset ({ "Factory.sa", "a" }, "own", "", false));
    EXPECT_FALSE (store.renameBank (bank, "Mine"));
    EXPECT_FALSE (store.deleteBank (bank.path));
    EXPECT_FALSE (store.exportBank ("Factory.sa", folder.getChildFile ("x.korbank.sa")));
    store.importPreset ("Factory.sa", folder.getChildFile ("x.korpreset.sa"));
    EXPECT_EQ (notices,
               juce::StringArray (
                   "Cannot save to a Read-Only factory bank.", "Cannot delete a preset from a Read-Only factory bank.",
                   "Error trying to update meta data of a Read-Only preset.", "Cannot copy or move to or from bank.",
                   "Read-Only factory banks cannot be renamed.", "Read-Only factory banks cannot be deleted.",
                   "Exporting a Read-Only factory bank not permitted.",
                   "Importing into a Read-Only factory bank not possible."));
    EXPECT_EQ (list (store, "Factory.sa"), "b a");
}

TEST_F (PresetManagerTest, WithoutSharedFolderNothingIsWritten)
{
    // Without a folder, a path built from nothing would lie at the root of the disk, and that is
    // where the test looks for traces.
    jPresetManager homeless;
    EXPECT_TRUE (homeless.getBanks().empty());
    EXPECT_EQ (homeless.createBank ("Bank"), "");
    EXPECT_FALSE (juce::File ("/sync.txt").exists() || juce::File ("/presets").exists());

    // The folder is missing at first, then it exists but is empty, as a mount point without its
    // disk. In neither case may anything be made there, as it would be hidden under the disk
    // later.
    const auto unplugged = folder.getChildFile ("unplugged disk");
    jPresetManager waiting (unplugged);
    EXPECT_TRUE (waiting.getBanks().empty());
    EXPECT_EQ (waiting.createBank ("Bank"), "");
    EXPECT_FALSE (unplugged.exists());

    ASSERT_TRUE (unplugged.createDirectory()); // the place of the disk
    EXPECT_TRUE (waiting.getBanks().empty());
    notices.clear();
    EXPECT_FALSE (waiting.savePreset ({ "one", "a" }, "A", toData ("a"), {}));
    EXPECT_EQ (notices, juce::StringArray (
                            "The folder of your presets isn't there, so nothing was changed. Is its disk connected?"));
    EXPECT_EQ (unplugged.getNumberOfChildFiles (juce::File::findFilesAndDirectories), 0);
    ASSERT_TRUE (unplugged.deleteFile());

    makeBank ("one", "One", { "a" });
    EXPECT_EQ (listBanks(), "One");
    ASSERT_TRUE (folder.moveFileTo (juce::File (folder.getFullPathName() + " away")));
    EXPECT_EQ (listBanks(), "");
    ASSERT_TRUE (juce::File (folder.getFullPathName() + " away").moveFileTo (folder));
    // Asking for the count notices the return first; the list that follows must still be renewed.
    store.getChangeCount(); // the window notices first
    EXPECT_EQ (listBanks(), "One") << "the disk is back";
}

TEST_F (PresetManagerTest, NothingIsMadeInThePlaceOfADiskThatGoes)
{
    makeBank ("one", "One", { "a" });
    const juce::File away (folder.getFullPathName() + " away");
    // Lets the disk vanish at the first look into a folder, then at the second and so on, so each
    // point of the work is tried. It ends when a round has fewer looks than `last`, and the folder
    // therefore never moved.
    for (int last = 1;; ++last)
    {
        {
            jPresetManager window (folder);
            window.getBanks();
            int looks = 0;
            onLook = [&]
            {
                if (++looks == last)
                    folder.moveFileTo (away);
            };
            window.getChangeCount(); // as it does all the time
            // The listener refers to `looks`, which ends with this block, so it is removed before
            // that.
            onLook = {};
        }
        if (!away.exists())
            break;
        EXPECT_FALSE (folder.exists()) << "it would be taken for the disk, and hidden when that is back";
        // Clears the place in case something was made there; otherwise the real folder couldn't be
        // moved back for the next round.
        folder.deleteRecursively();
        away.moveFileTo (folder);
    }
}

TEST_F (PresetManagerTest, DeletesOnlyBanks)
{
    const auto bank = makeBank ("one", "One", { "a" });
    write ("presets/gigs/gig.xml", "<gig/>");
    // A folder without meta.vt is no bank, nor is the folder of the banks or an empty path.
    // Deleting any of them could take away other data of the player.
    EXPECT_FALSE (store.deleteBank (presets.getChildFile ("gigs")));
    EXPECT_FALSE (store.deleteBank (presets));
    EXPECT_FALSE (store.deleteBank ({}));
    EXPECT_TRUE (store.deleteBank (bank));
    EXPECT_FALSE (bank.exists());
    EXPECT_TRUE (presets.getChildFile ("gigs/gig.xml").existsAsFile());
}

TEST_F (PresetManagerTest, ImportingABankAgainAsksWhatToDo)
{
    const auto bank = makeBank ("one", "My Rig", { "a" });
    const auto file = folder.getChildFile ("My Rig.korbank.sa");
    ASSERT_TRUE (store.exportBank ("one", file));
    EXPECT_EQ (bank.getChildFile ("buildnumber.txt").loadFileAsString(), "1");

    auto imported = 0;
    // `answer` is the button that the fixture presses when the manager asks. The callback adds 1
    // for each import that succeeded.
    const auto import = [&] (int button)
    {
        answer = button;
        store.importBank (file, [&] (bool done) { imported += done; });
    };
    import (2);
    import (-1);
    // Both 2 and -1 keep the bank and add another under a numbered name.
    EXPECT_EQ (listBanks(), "My Rig, My Rig(1), My Rig(2)");

    ASSERT_TRUE (store.savePreset ({ "one", "b" }, "b", toData ("b"), {}));
    // Button 0 merges: b, which the file lacks, stays, and a gets its exported state back. Button
    // 1 replaces the whole bank, so b goes.
    ASSERT_TRUE (store.savePreset ({ "one", "a" }, "changed", toData ("changed"), {}));
    import (0);
    EXPECT_EQ (list (store, "one"), "b a");
    EXPECT_EQ (load ("one", "a"), "a");
    import (1);
    EXPECT_EQ (list (store, "one"), "a");

    // With the bank gone there is nothing to ask, so the fifth import succeeds without a notice;
    // hence 5 imports but 4 questions.
    ASSERT_TRUE (store.deleteBank (bank));
    import (-1);
    EXPECT_EQ (list (store, "one"), "a");
    EXPECT_EQ (imported, 5);
    EXPECT_EQ (notices.size(), 4);
}

TEST_F (PresetManagerTest, WhatOthersSaveDuringAnImportStays)
{
    makeBank ("one", "One", { "a", "b", "c", "d" });
    const auto file = folder.getChildFile ("One.korbank.sa");
    ASSERT_TRUE (store.exportBank ("one", file));

    auto flushes = 0;
    onFlush = [&] (const juce::File&)
    {
        // The save inside flushes, too, and comes back here with a higher count. Comparing with 1
        // lets it happen just once instead of recursing.
        if (++flushes == 1) // the archive is unpacked, and the bank as it was
        {
            EXPECT_TRUE (otherProgram.savePreset ({ "one", "new" }, "new", toData ("new"), {}));
        }
    };
    answer = 0;
    store.importBank (file);
    onFlush = {};
    EXPECT_EQ (load ("one", "new"), "new");
    // Includes the flushes of the other program's save. The limit holds for four presets, so an
    // import that flushed file by file would soon pass it.
    EXPECT_LT (flushes, 16) << "hundreds of presets would take long";
}

TEST_F (PresetManagerTest, FailedImportLeavesTheBankThatIsThere)
{
    const auto bank = makeBank ("one", "One", { "a" });
    makeBank ("victim", "Victim", { "v" });
    const auto meta = writeValueTree (juce::ValueTree ("bank"));

    const auto import = [&] (const std::vector<juce::String>& names)
    {
        const auto file = folder.getChildFile ("bad.korbank.sa");
        jSimpleArchiveCreate writer (file);
        for (auto name = names.rbegin(); name != names.rend(); ++name)
            writer.addItem (*name, meta);
        EXPECT_TRUE (writer.write().wasOk());

        // Starts as true, so a false must have come through the callback.
        auto imported = true;
        answer = 1;
        store.importBank (file, [&] (bool done) { imported = done; });
        return imported;
    };
    // The bank's own data is fine here, but another path climbs out of it, so the whole file is
    // refused. The others lead outside, use the reserved folder, lack a meta.vt or lack a folder;
    // with answer 1, an import that deleted first would have lost the bank.
    EXPECT_FALSE (import ({ "one/meta.vt", "one/../../x" }));
    EXPECT_FALSE (import ({ "../meta.vt" }));
    EXPECT_FALSE (import ({ "customizations/meta.vt" }));
    EXPECT_FALSE (import ({ "one/no meta.txt" }));
    EXPECT_FALSE (import ({ "meta.vt" }));
    EXPECT_EQ (list (store, "one"), "a");

    // The file counts as bank "new" alone; what it holds for "victim" must not reach that bank.
    // The new bank's meta has no name, so the list ends with an empty one.
    EXPECT_TRUE (import ({ "new/meta.vt", "victim/meta.vt", "K5_sort.txt" }));
    EXPECT_EQ (listBanks(), "One, Victim, ");
    EXPECT_EQ (presets.getNumberOfChildFiles (juce::File::findDirectories), 3);
}

TEST_F (PresetManagerTest, WhatIsDamagedReplacesNothing)
{
    const auto preset = makeBank ("one", "One", { "a", "b" }).getChildFile ("a");
    const auto presetFile = folder.getChildFile ("a.korpreset.sa"), bankFile = folder.getChildFile ("One.korbank.sa");
    auto damaged = toData ("a");
    // One flipped bit in the last byte is enough to make the state unreadable. It is exported in
    // that condition, and the bank gets a good state again before the imports.
    damaged[damaged.getSize() - 1] ^= 1;
    writeState (preset, damaged);
    ASSERT_TRUE (store.exportPreset ({ "one", "a" }, presetFile) && store.exportBank ("one", bankFile));
    writeState (preset, toData ("good"));

    answer = 0;
    store.importPreset ("one", presetFile);
    EXPECT_EQ (load ("one", "a"), "good");
    // The answer would replace the bank, but because one preset in the file is damaged it is added
    // beside the old one.
    answer = 1;
    store.importBank (bankFile);
    EXPECT_EQ (load ("one", "a"), "good");
    EXPECT_EQ (listBanks(), "One, One(1)") << "the other presets of the file can still be played";
    EXPECT_EQ (notices.size(), 2) << "nothing is asked";
}

TEST_F (PresetManagerTest, MergingReplacesAPresetOnlyByAWholeOne)
{
    makeBank ("one", "One", { "a" });
    const juce::MemoryBlock meta = writeValueTree (juce::ValueTree ("preset")), theirs = toData ("theirs"),
                            damaged ("?", 1), empty;
    // Each case is a way in which a file could spoil preset a: an unreadable name, an empty state,
    // a damaged folder behind one that differs only in upper case, and a second, damaged file
    // under the same path.
    const struct
    {
        const char* what;
        std::vector<std::pair<const char*, juce::MemoryBlock>> files;
    } cases[]{
        { "no name", { { "one/a/meta.vt", damaged }, { "one/a/preset.dat", theirs } } },
        { "no sound", { { "one/a/preset.dat", empty } } },
        { "behind another one",
          { { "one/A/meta.vt", meta }, { "one/A/preset.dat", theirs }, { "one/a/meta.vt", damaged } } },
        { "twice", { { "one/a/meta.vt", meta }, { "one/a/preset.dat", theirs }, { "one/a/preset.daT", damaged } } },
    };
    for (const auto& [what, files] : cases)
    {
        const auto file = folder.getChildFile ("Bad.korbank.sa");
        jSimpleArchiveCreate writer (file);
        for (auto next = files.rbegin(); next != files.rend(); ++next)
            writer.addItem (next->first, next->second);
        writer.addItem ("one/meta.vt", writeValueTree (juce::ValueTree ("bank")));
        ASSERT_TRUE (writer.write().wasOk());
        juce::MemoryBlock bytes; // no writer gives two files one name
        file.loadFileAsData (bytes);
        // The writer gets "preset.daT" as a name of its own, and here its last letter is made
        // small in the finished archive. The length stays the same, so nothing behind it moves.
        // The bound keeps the three compared bytes within the block.
        for (size_t i = 0; i + 3 < bytes.getSize(); ++i)
            if (std::memcmp (&bytes[i], "daT", 3) == 0)
                bytes[i + 2] = 't';
        file.replaceWithData (bytes.getData(), bytes.getSize());

        answer = 0;
        store.importBank (file);
        EXPECT_EQ (list (store, "one"), "a") << what;
        EXPECT_EQ (load ("one", "a"), "a") << what;
        EXPECT_FALSE (notices.isEmpty()) << what;
        notices.clear();
    }
}

TEST_F (PresetManagerTest, NothingImportedStandsInTheWayOfOurFiles)
{
    makeBank ("one", "One", { "a", "b" });
    // makeBank turns these names into folders, where the manager needs files: the bank's order and
    // the picture of preset a. Such a bank couldn't be sorted or saved to later, so the import
    // refuses it.
    for (const auto* name : { "K5_sort.txt", "a/screenshot.jpg" })
    {
        notices.clear();
        const auto strange = makeBank ("strange", "Strange", { "a", name });
        const auto file = pack (strange, "Strange.korbank.sa", "strange");
        ASSERT_TRUE (strange.deleteRecursively());
        store.importBank (file);
        EXPECT_EQ (listBanks(), "One") << name;
        EXPECT_TRUE (notices.joinIntoString (" ").contains ("can't be imported")) << name;
    }
}

TEST_F (PresetManagerTest, PresetsTravelUnderTheNameOfTheirFile)
{
    makeBank ("one", "One", { "Clean" });
    makeBank ("two", "Two", { "Mr. Clean", "Mr.Sax", "x.sa" });
    // Only ".korpreset.sa" may be cut off. Taking the name up to the first dot would make "Mr" of
    // "Mr. Clean", and the folder inside would no longer match.
    for (const juce::String dotted : { "Mr. Clean", "Mr.Sax", "x.sa" })
    {
        const auto file = folder.getChildFile (dotted + ".korpreset.sa");
        ASSERT_TRUE (store.exportPreset ({ "two", dotted }, file));
        EXPECT_EQ (jSimpleArchive (file.getFullPathName()).getTopLevelFolders()[0], dotted);
    }

    const auto same = folder.getChildFile ("Clean.korpreset.sa"), other = folder.getChildFile ("Crunch.korpreset.sa");
    ASSERT_TRUE (store.exportPreset ({ "one", "Clean" }, same));
    ASSERT_TRUE (store.exportPreset ({ "one", "Clean" }, other));
    EXPECT_EQ (jSimpleArchive (same.getFullPathName()).getTopLevelFolders()[0], "Clean");
    // Under another file name the preset gets a new id of 32 characters, so importing it beside
    // the original asks nothing and adds "Crunch".
    EXPECT_EQ (jSimpleArchive (other.getFullPathName()).getTopLevelFolders()[0].length(), 32);

    store.importPreset ("one", other);
    EXPECT_EQ (list (store, "one"), "Crunch Clean");
    // Answer 1 keeps both. Each import gets the next free number and comes to the front, so
    // Clean(2) stands before Clean(1).
    answer = 1;
    store.importPreset ("one", same);
    store.importPreset ("one", same);
    EXPECT_EQ (list (store, "one"), "Clean(2) Clean(1) Crunch Clean");

    ASSERT_TRUE (store.savePreset ({ "one", "Clean" }, "Edited", toData ("edited"), {}));
    // Answer 0 replaces the preset in its place: the order stays, while the edited name and state
    // give way to those of the file.
    answer = 0;
    store.importPreset ("one", same);
    EXPECT_EQ (list (store, "one"), "Clean(2) Clean(1) Crunch Clean");
    EXPECT_EQ (load ("one", "Clean"), "Clean");
}

TEST_F (PresetManagerTest, NamesThatFilesCantHaveTravelWhole)
{
    makeBank ("one", "One", { "a" });
    makeBank ("two", "Two", {});
    auto preset = store.getPresets ("one").front();
    ASSERT_TRUE (store.setPresetName (preset, "AC/DC: lead"));
    // The file's name loses the slash and the colon. The import must not take this shortened form
    // for a new name, but keep the one stored inside, under the same id a.
    const auto file = folder.getChildFile (juce::File::createLegalFileName ("AC/DC: lead") + ".korpreset.sa");
    ASSERT_TRUE (store.exportPreset ({ "one", "a" }, file));
    store.importPreset ("two", file);
    EXPECT_EQ (store.getPresetName ({ "two", "a" }), "AC/DC: lead");
}

TEST_F (PresetManagerTest, PicturesOfThePlayerTravelWithTheBank)
{
    makeBank ("one", "One", { "a", "b" });
    juce::MemoryOutputStream png;
    juce::PNGImageFormat().writeImageToStream (createBlankImage (400, 200), png);
    const auto picture = folder.getChildFile ("dog.png");
    picture.replaceWithData (png.getData(), png.getDataSize());

    const auto name = store.importCustomizationImage (picture);
    // A picture is stored under the hash of its content, so the same picture gets the same name
    // again. A file that doesn't exist gives an empty name.
    EXPECT_EQ (name, juce::MD5 (picture).toHexString());
    EXPECT_EQ (store.importCustomizationImage (folder.getChildFile ("cat.png")), "");

    // -1 asks for a size that fits: a picture of 400 by 200 at width 100 becomes 100 by 50. With
    // both at -1 it keeps its own size, which is written back into the variables.
    auto width = 100, height = -1;
    EXPECT_EQ (store.loadCustomizationImage (name, width, height).getBounds(), juce::Rectangle<int> (100, 50));
    width = height = -1;
    store.loadCustomizationImage (name, width, height);
    EXPECT_EQ (width, 400);
    EXPECT_FALSE (store.loadCustomizationImage ("../../dog.png", width, height).isValid());

    juce::MemoryOutputStream thread;
    // At width 5000, one pixel by 60000 would grow to a height of 300 million. The size has to be
    // checked before memory is taken for it.
    juce::PNGImageFormat().writeImageToStream (createBlankImage (1, 60000), thread);
    picture.replaceWithData (thread.getData(), thread.getDataSize());
    width = 5000;
    height = -1;
    EXPECT_FALSE (store.loadCustomizationImage (store.importCustomizationImage (picture), width, height).isValid())
        << "a panel's width would take gigabytes";

    ASSERT_TRUE (store.setCustomizationLists ({ "one", "a" }, { "amp", "cab" }, { name, "../../dog.png" }));
    ASSERT_TRUE (store.setCustomizationLists ({ "one", "b" }, { "AMP", "wah" }, {}));
    // The bank's file gathers the modules of its presets without regard to case: "AMP" is already
    // there as "amp", so only "wah" is added.
    EXPECT_EQ (presets.getChildFile ("one/single_module.txt").loadFileAsString(), "amp\r\ncab\r\nwah\r\n");

    const auto file = folder.getChildFile ("One.korbank.sa");
    ASSERT_TRUE (store.exportBank ("one", file));
    // Removes the stored pictures, too, so what is found afterwards can only come from the
    // archive.
    presets.deleteRecursively();
    store.importBank (file);
    EXPECT_TRUE (presets.getChildFile ("customizations").getChildFile (name).existsAsFile());
    // Just the picture that preset a uses. The tall one was stored but never used, and the path
    // that led outside names no picture, so neither was exported.
    EXPECT_EQ (presets.getChildFile ("customizations").getNumberOfChildFiles (juce::File::findFiles), 1);
}
