#pragma once

#include "storage/exacttime.h"
#include "storage/presetids.h"

#include <atomic>
#include <functional>
#include <juce_core/juce_core.h>
#include <juce_data_structures/juce_data_structures.h>
#include <juce_graphics/juce_graphics.h>
#include <optional>
#include <vector>

namespace banklist
{
struct Banks;
}

/** A preset as the browser lists it. */
struct presetinfo
{
    juce::String id;
    juce::String bankId;
    bool readOnly = false;
    juce::ValueTree meta;
    FileStamp metaFile{}; ///< from which the record was read

    PresetIds getIds() const { return { bankId, id }; }
    juce::String getName() const { return meta["name"].toString(); }
    /** What the player reads. */
    juce::String getShownName() const { return getName().isNotEmpty() ? getName() : "Unnamed preset"; }
};

/** A bank: a folder of presets that the player may change, or a packed archive that stays as it is. */
struct bankinfo
{
    juce::File path;
    bool writable = false;
    bool packed = false;
    juce::ValueTree meta;
    std::vector<presetinfo> presets;
    FileStamp archive{}; ///< from which the record of a packed bank was read

    juce::String getId() const { return path.getFileName(); }
    juce::String getName() const { return meta["name"].toString(); }
    /** What the player reads. */
    juce::String getShownName() const;
};

/** The player's banks and presets, kept as files in the shared folder.

    Other instances of the program work on the same folders. Whoever changes something touches a marker file, and every
    question asked here first looks whether the marker has moved. What can't be done is told to the player in a notice;
    the answer is then false. Notices and questions never wait inside the lock. */
class jPresetManager
{
public:
    /** Works in the shared folder of the program. */
    jPresetManager() = default;
    explicit jPresetManager (const juce::File& sharedFolder) : fixedFolder (sharedFolder) {}

    /** The store that everything in this process uses. */
    static jPresetManager& getInstance();

    std::vector<bankinfo> getBanks();
    std::vector<presetinfo> getPresets (const juce::String& bankId);
    std::optional<bankinfo> findBank (const juce::String& bankId);
    /** The preset that has these ids, or had them before it was moved to another bank. Nothing when it was deleted. */
    std::optional<presetinfo> findPreset (const PresetIds& ids);
    juce::String getBankName (const juce::String& bankId);
    juce::String getPresetName (const PresetIds& ids);
    static juce::String getPresetDescription (const presetinfo& preset)
    {
        return preset.meta["description"].toString();
    }

    /** Empty outside the list. */
    juce::String getPresetIdAt (const juce::String& bankId, int index);
    juce::String getPresetIdRelative (const PresetIds& ids, int offset);

    juce::Image getPresetScreenshot (const bankinfo& bank, const juce::String& presetId);

    /** Reads a preset's state; without its own id it is the bank's first. Returns the id that was used. */
    juce::String loadPresetData (const PresetIds& ids, juce::MemoryBlock& data);
    bool savePreset (const PresetIds& ids, const juce::String& name, const juce::MemoryBlock& data,
                     const juce::Image& screenshot);
    bool deletePreset (const PresetIds& ids);

    /** Puts the preset before another one, or at the end. In another bank it gets a new id. */
    bool copyOrMovePreset (const PresetIds& ids, const juce::String& targetBankId, const juce::String& beforeId,
                           bool move);

    /** Moves an id within the order of a folder: a bank's presets, or the banks themselves. */
    bool setOrder (const juce::File& folder, const juce::String& id, const juce::String& beforeId);

    /** Returns the new bank's id, or an empty text. */
    juce::String createBank (const juce::String& name);
    bool deleteBank (const juce::File& path);
    bool renameBank (const bankinfo& bank, const juce::String& newName);

    bool setPresetName (presetinfo& preset, const juce::String& name);
    bool setPresetDescription (presetinfo& preset, const juce::String& text);
    bool setPresetMetaProperty (presetinfo& preset, const juce::Identifier& key, const juce::String& value);

    bool exportBank (const juce::String& bankId, const juce::File& target);
    bool exportPreset (const PresetIds& ids, const juce::File& target);

    /** Imports go on after the call when the player has to be asked about something that is already there. The callback
        then tells on the message thread whether something was imported. */
    void importBank (const juce::File& archive, std::function<void (bool)> done = {});
    void importPreset (const juce::String& bankId, const juce::File& archive, std::function<void (bool)> done = {});

    /** Notes which single modules and which pictures of the player's own a preset needs. */
    bool setCustomizationLists (const PresetIds& ids, const juce::StringArray& modules,
                                const juce::StringArray& images);

    /** Keeps a copy of a picture and returns the name by which presets refer to it, or an empty text. */
    juce::String importCustomizationImage (const juce::File& image);

    /** The picture at the asked width or height. Where one of them is -1 it follows from the picture's shape; both -1
        leave the picture as it is. */
    juce::Image loadCustomizationImage (const juce::String& name, int& width, int& height);

    /** Grows whenever something has changed, also through other programs. Doesn't wait for what is going on: what
       others have changed is read beside the caller. */
    int getChangeCount();

    /** False until the folders have been read for the first time, also when their disk comes back. A slow one takes
        minutes for it, and whoever asks for banks or presets before waits that long. */
    bool isRead() const;
    /** Waits for that, unless the thread is asked to end: then false. */
    bool waitUntilRead();

    /** Reads the folders again: at once, when the next question is asked, or beside the caller. */
    void refresh();
    void markDirty();
    void refreshLater();

private:
    enum class Clash
    {
        merge,
        replace,
        keepBoth
    };

    /** Reads the folders beside everything else, and at first removes what killed programs have left in them. */
    class Reader : public juce::Thread
    {
    public:
        explicit Reader (jPresetManager& owner) : Thread ("Presets"), store (owner)
        {
            getCurrentThread(); // JUCE keeps these in an object that has to be there before us, and so outlives us
        }
        ~Reader() override { stopThread (-1); }

    private:
        void run() override;
        jPresetManager& store;
    };

    static constexpr auto missingFolder =
        "The folder of your presets isn't there, so nothing was changed. Is its disk connected?";

    juce::File getPresetsFolder() const;

    juce::File ensureSyncFile() const;

    /** These look at all presets, on a slow disk for minutes, and take the lock only when they are done: meanwhile
       others go on with what is known. */
    void scan (bool writesOrders = true);
    void rescanIfChanged();
    bool hasNews(); ///< whether others have moved the marker since the last look

    /** These expect the lock. */
    void lookAt (const std::vector<PresetIds>& changed);
    void takeOver (banklist::Banks& found);
    void announceChange();
    const bankinfo* findListedBank (const juce::String& bankId) const;
    const bankinfo* findWritableBank (const juce::String& bankId) const; ///< unless others have deleted it
    const presetinfo* findListedPreset (const PresetIds& ids) const;
    juce::Result placeInOrder (const juce::File& folder, const juce::String& id, const juce::String& beforeId);

    /** Runs a change under the lock, lets everybody know, and tells the player afterwards what went wrong. Of the banks
       and presets, it looks only at those that it names; the others are looked at behind it. */
    bool change (const std::function<juce::Result()>& operation, const std::vector<PresetIds>& changed,
                 const juce::String& noticeTitle = "Corvane");
    /** For what leaves the banks and presets as they are listed: it goes on beside others of its kind, and nobody has
       to look through the folders again. */
    bool workBesideList (const std::function<juce::Result()>& operation) { return change (operation, {}); }

    juce::Result gatherBankCustomizations (const juce::File& bankFolder, bool forced) const;
    juce::Result installBankCustomizations (const juce::File& bankFolder) const;
    juce::Result rebuildBankCustomizationLists (const juce::File& bankFolder) const;
    bool installBank (const juce::File& file, const juce::String& id, Clash how);
    bool installPreset (const juce::String& bankId, const juce::File& file, const juce::String& id, Clash how);

    juce::File fixedFolder;
    juce::CriticalSection looking; ///< through all folders, taken before the other
    juce::CriticalSection lock;
    std::vector<bankinfo> banks;
    juce::StringArray moves; ///< of presets to other banks
    std::atomic<int> changeCount{ 0 };

    /** The marker's time at the last look through the folders; nothing asks for another look. */
    std::optional<std::filesystem::file_time_type> scannedTime;
    std::vector<PresetIds> changedMeanwhile; ///< by this program, since that look began
    bool areOrdersBehind = false;            ///< some banks or presets are listed, but not in their order's file yet

    Reader reader{ *this }; ///< ends before all that it works with

    JUCE_DECLARE_NON_COPYABLE (jPresetManager)
};
