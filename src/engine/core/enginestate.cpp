/*
 * Turns what the engine plays into a list of preset blocks, and back. One block under a fixed id
 * holds the engine-wide settings; the others hold the matchings and the modules. Loading first
 * checks the bytes, then holds the message thread if there is an editor, and only then takes the
 * engine's locks and swaps the contents. A reset fills the settings with defaults and leaves the
 * chains to its caller.
 */
#include "engine/core/engine.h"
#include "engine/storage/sharedfolder.h"

namespace
{
/** What a record of a preset describes when it is no module. */
const juce::Uuid engineRecord{ "0f1c7a52c2f84b0e9d53a1be6f2d8e01" };

juce::MemoryBlock getCircuitStates (jcModule& module)
{
    juce::MemoryBlock states;
    module.saveCircuitStates (states);
    return states;
}
} // namespace

std::vector<presetblock> jcEngine::describePreset()
{
    // Modules guard their own state, so the sound goes on while a host saves.
    const juce::ScopedLock analysis (locks.analysis), chains (locks.chains);
    // Settings come first, then the matchings with a valid tree, then the modules by chain,
    // sub-chain and place. Loading inserts modules in the order of the blocks, so this order must
    // be kept.
    std::vector<presetblock> blocks{ { engineRecord, settings.getTree(), {} } };
    for (const auto* matching : { &presetMatching, &instrumentMatching })
        if (auto block = matching->describe(); block.tree.isValid())
            blocks.push_back (std::move (block));

    for (int chain = 0; chain < chainCount; ++chain)
        for (int sub = 0; sub < subChainCount; ++sub)
            for (const auto& module : subChains[(size_t) chain][(size_t) sub])
            {
                auto tree = module->getStateTree ({});
                tree.setProperty ("iChain", chain, nullptr);
                tree.setProperty ("iSubChain", sub, nullptr);
                tree.setProperty ("bFoldedUp", module->isFoldedUp(), nullptr);
                tree.setProperty ("bEnabled", module->isEnabled(), nullptr);
                tree.setProperty ("ChannelsInUse", module->getChannelsInUse(), nullptr);
                blocks.push_back ({ juce::Uuid (module->getUuid()), tree, getCircuitStates (*module) });
            }
    return blocks;
}

void jcEngine::getPresetFromEngine (juce::MemoryBlock& destination)
{
    writePresetBlocks (describePreset(), destination);
    setPresetModified (false);
}

bool jcEngine::setPresetToEngine (const juce::MemoryBlock& preset, const juce::String& bankId,
                                  const juce::String& presetId)
{
    // The engine stays untouched until the bytes have been read without a fault, so a refusal
    // leaves the old preset playing.
    std::vector<presetblock> blocks;
    switch (readPresetBlocks (preset, blocks))
    {
        case presetfault::none:
            break;
        case presetfault::foreign:
            showNotification ("Incorrect preset version.");
            return false;
        default:
            showNotification ("The preset is damaged. What was loaded before goes on playing.");
            return false;
    }

    // Comes before composePreset takes the engine's locks: waiting for the message thread with
    // them held could block for good if that thread wanted one. The hold lasts to the end of this
    // function.
    std::optional<messagethreadhold> views;
    if (editor != nullptr)
        views.emplace();
    if (views && !views->wasGained())
        return false;

    const int missing = composePreset (blocks, bankId, presetId);
    chainsChanged();
    describePresetOrigin();
    setPresetModified (false);
    if (presetId.isNotEmpty())
        offerInstrumentProfile();

    if (missing > 0)
        showNotification ("This preset contain references to one or more modules not compatible with, or installed "
                          "in, Corvane");
    return true;
}

/** Puts the preset in the place of what plays. Returns the number of modules that aren't there. */
int jcEngine::composePreset (const std::vector<presetblock>& blocks, const juce::String& bankId,
                             const juce::String& presetId)
{
    const engineoperation operation (locks, engineoperation::extent::settings);
    presetApplying = true;
    clearChains();
    inputTrim.stopLearning();
    outputTrim.stopLearning();
    presetMatching.reset();
    instrumentMatching.reset();

    // Without a valid settings block the tree stays empty, and reading a setting falls back to its
    // default. With several, the last one counts.
    juce::ValueTree tree ("preset");
    for (const auto& block : blocks)
        if (block.id == engineRecord && block.tree.isValid())
            tree = block.tree;
    // With an empty presetId the tree keeps the ids it was stored with, if it has them.
    if (presetId.isNotEmpty())
    {
        tree.setProperty ("bank_uuid", bankId, nullptr);
        tree.setProperty ("preset_uuid", presetId, nullptr);
    }
    settings.setTree (tree);
    applyAllSettings();

    int missing = 0;
    for (const auto& block : blocks)
    {
        // Once the engine is closing, the remaining blocks are skipped and don't count as missing.
        if (block.id == engineRecord || closing)
            continue;
        if (auto* const matching = findMatching (block.id))
            matching->restore (block, sampleRate);
        else if (insertModule (block.id.toString(), -1, -1, -1, false, block.tree, block.data) == nullptr)
            ++missing;
    }
    presetApplying = false;
    return missing;
}

void jcEngine::resetPresetParameters()
{
    const engineoperation operation (locks, engineoperation::extent::settings);
    audition.stop();
    audition.setGainDb (0.0);
    inputTrim.stopLearning();
    outputTrim.stopLearning();
    presetMatching.reset();
    instrumentMatching.reset();

    juce::ValueTree tree ("preset", { { "version", 402 } });
    for (const auto& setting : enginesettings::getDefaults())
        tree.setProperty (setting.name, setting.defaultValue, nullptr);
    // Set after the loop so that the option takes the place of a default of that name.
    tree.setProperty ("pickup_rms", readOptionNumber ("default_pickup_rms", 1.0000515), nullptr);
    settings.setTree (tree);
    applyAllSettings();

    describePresetOrigin();
    changeCount = 0;
    setPresetModified (false);
}

void jcEngine::clearEverythingRelatedToPreset()
{
    {
        // Spans both steps, so that no other operation comes between them, although
        // resetPresetParameters takes its own inside. It ends before the view is refreshed.
        const engineoperation operation (locks);
        clearChains();
        resetPresetParameters();
    }
    refreshChainView();
}
