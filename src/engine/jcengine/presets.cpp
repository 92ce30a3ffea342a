/*
 * Loads, saves, steps through and describes presets by their identifiers, between the preset store
 * and the engine. A load takes a number from lastLoad before it reads the preset's data, so that
 * the engine can drop it when a later one plays already. A preset may be moved while it is in use,
 * so findCurrentPreset looks it up again and brings the identifiers in the settings up to date.
 * The name and origin on show are kept under textLock and are made anew when the store's change
 * count differs from the one noted.
 */
#include "common/userdoor.h"
#include "engine/core/audioprocessor.h"
#include "engine/core/engineeditor.h"
#include "engine/jcengine/jcengine.h"
#include "storage/jpresetmanager.h"

// Presets by identifier. The store works on files, so it is asked before the engine falls silent.

bool jcEngine::loadPreset (const PresetIds& ids) { return loadPreset (ids, ++lastLoad); }

// The caller brings the number, so a request that had to wait for the store keeps its original
// rank.
bool jcEngine::loadPreset (const PresetIds& ids, int load)
{
    auto& store = jPresetManager::getInstance();
    const auto preset = store.findPreset (ids);
    store.getChangeCount(); // what others have changed is read beside us
    // The identifiers that the store finds win over the given ones, which may name an old place.
    // They end up in the engine's settings with the preset.
    auto used = preset ? preset->getIds() : ids;
    juce::MemoryBlock data;
    used.preset = store.loadPresetData (used, data);
    // Empty data is the sign of failure. The engine hasn't been touched yet, so what plays goes
    // on.
    if (data.isEmpty())
    {
        showNotification ("Error loading preset. File probably not found.");
        return false;
    }
    return setPresetToEngine (data, used, load, Knobs::underFoot);
}

void jcEngine::loadPresetFromCurrentBank (int index)
{
    // Taken before the wait. If this load gets 5 and another gets 6 and plays while the store is
    // still being read, 5 is below playingLoad and this one is dropped.
    const int load = ++lastLoad;
    auto& store = jPresetManager::getInstance();
    if (!store.waitUntilRead()) // whoever closes us doesn't wait for a slow disk
        return;
    auto bank = getCurrentPresetIds().bank;
    if (!store.findBank (bank)) // a new rig, or one whose bank was deleted, starts with the first that holds something
        for (const auto& known : store.getBanks())
            if (!known.presets.empty())
            {
                bank = known.getId();
                break;
            }
    // An empty identifier means that there is nothing at this index, and the current preset stays.
    if (const auto preset = store.getPresetIdAt (bank, index); preset.isNotEmpty())
        loadPreset ({ bank, preset }, load);
}

juce::String jcEngine::savePresetToBank (const juce::String& bankId, const juce::String& name, bool asNew)
{
    PresetIds ids{ bankId, asNew ? juce::String() : getCurrentPresetIds().preset };
    // Saving over a preset keeps its identifier. A new one is made for a new preset, and also when
    // the current one has none.
    if (ids.preset.isEmpty())
        ids.preset = juce::Uuid().toString();

    auto blocks = describePreset();
    // describePreset puts the engine's own record first, and that is where the identifiers belong.
    // The settings follow only when the store has taken the preset.
    EngineSettings::writePresetIds (blocks.front().tree, ids);
    juce::MemoryBlock data;
    writePresetBlocks (blocks, data);

    juce::Image picture;
    // The view may be drawn only by a thread that holds the message manager. A save from
    // elsewhere, or without an editor, has no picture.
    if (auto* const view = getEditor(); view != nullptr && juce::MessageManager::existsAndIsLockedByCurrentThread())
        picture = view->createPicture();
    if (picture.isValid())
        picture = picture.rescaled (std::max (1, picture.getWidth() / 4), std::max (1, picture.getHeight() / 4));

    auto& store = jPresetManager::getInstance();
    if (!store.savePreset (ids, name, data, picture))
        return {}; // the store has told why, and the engine keeps the identifiers that it had

    // This must come before describePresetOrigin, which finds the name by the identifiers in the
    // settings.
    settings.setPresetIds (ids);
    setPresetModified (false);
    describePresetOrigin();
    writePresetModuleLists (ids);
    if (owner != nullptr)
        owner->requestAutosave();
    return ids.preset;
}

bool jcEngine::saveOverCurrentPreset()
{
    // A moved preset is found in its present bank and is overwritten there.
    const auto preset = findCurrentPreset();
    if (!preset)
    {
        notifyUser ("The original preset no longer exists in the bank. It may have been moved or deleted. Please "
                    "create as a new preset.");
        return false;
    }
    return savePresetToBank (preset->bankId, preset->getName(), false).isNotEmpty();
}

// The result is true also when there is no current preset or no neighbour, so it doesn't tell
// whether something was loaded.
bool jcEngine::loadNeighbourPreset (int step)
{
    if (const auto preset = findCurrentPreset())
        if (const auto next = jPresetManager::getInstance().getPresetIdRelative (preset->getIds(), step);
            next.isNotEmpty())
            loadPreset ({ preset->bankId, next });
    return true;
}

/** Nothing for a new preset, or one that was deleted. The engine takes over the identifiers of one that was moved. */
std::optional<presetinfo> jcEngine::findCurrentPreset()
{
    const auto ids = settings.getPresetIds();
    auto preset = jPresetManager::getInstance().findPreset (ids);
    if (preset)
        settings.replacePresetIds (ids, preset->getIds());
    return preset;
}

PresetIds jcEngine::getCurrentPresetIds()
{
    // Called for its effect on the settings, which are read afterwards. For a preset that the
    // store doesn't find, the old identifiers are returned.
    findCurrentPreset();
    return settings.getPresetIds();
}

static juce::String getShownBankName (const presetinfo& preset)
{
    const auto bank = jPresetManager::getInstance().findBank (preset.bankId);
    return bank ? bank->getShownName() : juce::String();
}

// True for a new preset and for one that was found. False means that it is unknown, or that the
// store is still being read.
bool jcEngine::describePresetOrigin()
{
    auto& store = jPresetManager::getInstance();
    // Noted before the lookup. A change that comes in between leaves the counts different, so the
    // next call of getPresetNameWithModifiedMark describes the preset again.
    describedStore = store.getChangeCount();
    const bool isStoreRead = store.isRead(); // else the window would wait until it is
    const auto preset = isStoreRead ? findCurrentPreset() : std::nullopt;
    const bool isNew = !settings.getPresetIds().isInBank();

    // This text stays when the store has been read and a preset with identifiers isn't in it. The
    // branches below replace it in the other cases.
    std::pair<juce::String, juce::String> text (
        "Unknown name", "No preset with that UUID exists in the Preset Manager. It may originate from another "
                        "computer, or the original preset has been deleted from the Preset Manager.");
    if (preset)
        text = { preset->getShownName(), "The preset originates from the bank:\n" + getShownBankName (*preset) };
    else if (isNew)
        text = { "New preset", "Not yet saved to Preset Manager" };
    else if (!isStoreRead)
        text = { "Reading presets...", "They are still being read from the disk." };

    presetKnown = preset.has_value();
    // The lock covers only the exchange of the texts, so readers don't wait for the lookups in the
    // store.
    const juce::ScopedLock sl (textLock);
    std::tie (presetName, presetOrigin) = text;
    return isNew || preset;
}

juce::String jcEngine::getPresetNameWithModifiedMark()
{
    // Other windows and programs rename, move and delete presets, too.
    if (jPresetManager::getInstance().getChangeCount() != describedStore)
        describePresetOrigin();

    const juce::ScopedLock sl (textLock);
    // A single "^" begins the tip.
    return presetName.replace ("^", "^^") + (presetModified ? " *^" : "^") + presetOrigin;
}

juce::String jcEngine::getCurrentPresetTitle()
{
    const auto preset = findCurrentPreset();
    if (!preset)
        return {};
    return preset->getShownName().quoted() + " (Bank: " + getShownBankName (*preset).quoted() + ")";
}

void jcEngine::writePresetModuleLists (const PresetIds& ids)
{
    // Presets that hold nothing but this module can be browsed from within it.
    static const juce::String singleModule ("f540afd2028f48c39547522e44fb7d31");
    // Two modules with the UUID above give two entries in singles. One module of another kind sets
    // hasOthers, and the list is emptied after the walk. The images are gathered from each module
    // either way.
    juce::StringArray singles, images;
    bool hasOthers = false;
    {
        const juce::ScopedLock analysis (locks.analysis);
        chains.forEachModule (
            [&] (jcModule& module)
            {
                if (module.getUuid().equalsIgnoreCase (singleModule))
                    singles.add (module.getUuid());
                else
                    hasOthers = true;
                images.addArray (module.getCustomImageNames());
            });
    }
    if (hasOthers)
        singles.clear();
    jPresetManager::getInstance().setCustomizationLists (ids, singles, images);
}

void jcEngine::deletePreset (const PresetIds& ids)
{
    jPresetManager::getInstance().deletePreset (ids);
    // The deleted preset may be the current one, so its name and origin are looked up again. The
    // sound isn't changed here.
    describePresetOrigin();
}

void jcEngine::exportBank (const juce::String& bankId, const juce::File& target)
{
    jPresetManager::getInstance().exportBank (bankId, target);
}

void jcEngine::exportPreset (const PresetIds& ids, const juce::File& target)
{
    jPresetManager::getInstance().exportPreset (ids, target);
}

// The callback moves on to the store, and the preset that plays isn't touched here.
void jcEngine::importBank (const juce::File& archive, std::function<void (bool)> done)
{
    jPresetManager::getInstance().importBank (archive, std::move (done));
}

void jcEngine::importPreset (const juce::String& bankId, const juce::File& archive, std::function<void (bool)> done)
{
    jPresetManager::getInstance().importPreset (bankId, archive, std::move (done));
}
