#include "common/userdoor.h"
#include "engine/core/audioprocessor.h"
#include "engine/core/engineeditor.h"
#include "engine/jcengine/jcengine.h"
#include "storage/jpresetmanager.h"

// Presets by identifier. The store works on files, so it is asked before the engine falls silent.

bool jcEngine::loadPreset (const juce::String& bankId, const juce::String& presetId)
{
    return loadPreset (bankId, presetId, ++lastLoad);
}

bool jcEngine::loadPreset (const juce::String& bankId, const juce::String& presetId, int load)
{
    juce::MemoryBlock data;
    const auto usedId = jPresetManager::getInstance().loadPresetData (bankId, presetId, data);
    if (data.isEmpty())
    {
        showNotification ("Error loading preset. File probably not found.");
        return false;
    }
    return setPresetToEngine (data, bankId, usedId, load);
}

void jcEngine::loadPresetFromCurrentBank (int index)
{
    const int load = ++lastLoad;
    auto& store = jPresetManager::getInstance();
    auto bank = getCurrentPresetIds().first;
    if (bank.isEmpty()) // a new rig starts with the first bank that holds something
        for (const auto& known : store.getBanks())
            if (!known.presets.empty())
            {
                bank = known.getId();
                break;
            }
    if (const auto preset = store.getPresetIdAt (bank, index); preset.isNotEmpty())
        loadPreset (bank, preset, load);
}

juce::String jcEngine::savePresetToBank (const juce::String& bankId, const juce::String& name, bool asNew)
{
    auto presetId = asNew ? juce::String() : getCurrentPresetIds().second;
    if (presetId.isEmpty())
        presetId = juce::Uuid().toString();

    auto blocks = describePreset();
    auto& settingsTree = blocks.front().tree;
    settingsTree.setProperty ("bank_uuid", bankId, nullptr);
    settingsTree.setProperty ("preset_uuid", presetId, nullptr);
    juce::MemoryBlock data;
    writePresetBlocks (blocks, data);

    juce::Image picture;
    if (auto* const view = getEditor(); view != nullptr && juce::MessageManager::existsAndIsLockedByCurrentThread())
        picture = view->createPicture();
    if (picture.isValid())
        picture = picture.rescaled (std::max (1, picture.getWidth() / 4), std::max (1, picture.getHeight() / 4));

    auto& store = jPresetManager::getInstance();
    if (!store.savePreset (bankId, presetId, name, data, picture))
        return {}; // the store has told why, and the engine keeps the identifiers that it had

    settings.set ("bank_uuid", bankId);
    settings.set ("preset_uuid", presetId);
    setPresetModified (false);
    describePresetOrigin();
    writePresetModuleLists (bankId, presetId);
    if (owner != nullptr)
        owner->requestAutosave();
    return presetId;
}

bool jcEngine::saveOverCurrentPreset()
{
    const auto [bankId, presetId] = getCurrentPresetIds();
    const auto name = jPresetManager::getInstance().getPresetName (bankId, presetId);
    if (bankId.isEmpty() || presetId.isEmpty() || name.isEmpty())
    {
        notifyUser ("The original preset no longer exist in the bank. It may have been moved or deleted. Please create "
                    "as a new preset.");
        return false;
    }
    return savePresetToBank (bankId, name, false).isNotEmpty();
}

bool jcEngine::loadNeighbourPreset (int step)
{
    const auto [bankId, presetId] = getCurrentPresetIds();
    if (presetKnown)
        if (const auto next = jPresetManager::getInstance().getPresetIdRelative (bankId, presetId, step);
            next.isNotEmpty())
            loadPreset (bankId, next);
    return true;
}

std::pair<juce::String, juce::String> jcEngine::getCurrentPresetIds() const
{
    return { settings.get ("bank_uuid").toString(), settings.get ("preset_uuid").toString() };
}

bool jcEngine::describePresetOrigin()
{
    const auto [bankId, presetId] = getCurrentPresetIds();
    const bool isNew = bankId.isEmpty() || presetId.isEmpty();
    juce::String bank, preset;
    if (!isNew)
    {
        bank = jPresetManager::getInstance().getBankName (bankId);
        preset = jPresetManager::getInstance().getPresetName (bankId, presetId);
    }
    presetKnown = bank.isNotEmpty() && preset.isNotEmpty();

    const juce::ScopedLock sl (textLock);
    if (isNew)
        presetOrigin = "New preset^Not yet saved to Preset Manager";
    else if (presetKnown)
        presetOrigin = preset + "^The preset originates from the bank:\n" + bank;
    else
        presetOrigin = "Unknown name^No preset with that UUID exists in the in Preset Manager. It may originate from "
                       "another computer, or the original preset has been deleted from the Preset Manager.";
    return isNew || presetKnown;
}

juce::String jcEngine::getPresetNameWithModifiedMark() const
{
    const juce::ScopedLock sl (textLock);
    if (!presetModified)
        return presetOrigin;
    return presetOrigin.containsChar ('^') ? presetOrigin.replace ("^", " *^") : presetOrigin + " *";
}

juce::String jcEngine::getCurrentPresetTitle() const
{
    const auto [bankId, presetId] = getCurrentPresetIds();
    if (bankId.isEmpty() || presetId.isEmpty())
        return {};
    const auto bank = jPresetManager::getInstance().getBankName (bankId);
    const auto preset = jPresetManager::getInstance().getPresetName (bankId, presetId);
    if (bank.isEmpty() || preset.isEmpty())
        return {};
    return preset.quoted() + " (Bank: " + bank.quoted() + ")";
}

void jcEngine::writePresetModuleLists (const juce::String& bankId, const juce::String& presetId)
{
    if (bankId.isEmpty() || presetId.isEmpty())
        return;

    // Presets that hold nothing but this module can be browsed from within it.
    static const juce::String singleModule ("f540afd2028f48c39547522e44fb7d31");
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
    jPresetManager::getInstance().setCustomizationLists (bankId, presetId, singles, images);
}

void jcEngine::deletePreset (const juce::String& bankId, const juce::String& presetId)
{
    jPresetManager::getInstance().deletePreset (bankId, presetId);
    describePresetOrigin();
}

void jcEngine::exportBank (const juce::String& bankId, const juce::File& target)
{
    jPresetManager::getInstance().exportBank (bankId, target);
}

void jcEngine::exportPreset (const juce::String& bankId, const juce::String& presetId, const juce::File& target)
{
    jPresetManager::getInstance().exportPreset (bankId, presetId, target);
}

void jcEngine::importBank (const juce::File& archive, std::function<void (bool)> done)
{
    jPresetManager::getInstance().importBank (archive, std::move (done));
}

void jcEngine::importPreset (const juce::String& bankId, const juce::File& archive, std::function<void (bool)> done)
{
    jPresetManager::getInstance().importPreset (bankId, archive, std::move (done));
}
