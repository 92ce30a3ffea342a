/*
 * Saves one module of the rig, together with the pictures it uses, as a file of preset blocks, and
 * puts such a file back in the place of a module with the same UUID. The order of the blocks
 * matters: the state is written first and the pictures after it, and loading takes the front block
 * as the state. The live module is read under the analysis lock, while the disk is used and
 * messages are shown outside it.
 */
#include "common/atomicfile.h"
#include "common/readfile.h"
#include "common/safepaths.h"
#include "engine/jcengine/jcengine.h"
#include "storage/sharedfolder.h"

namespace
{
// Marks a block as a picture. The state block carries the UUID of its module instead.
const juce::Uuid customImageRecord{ "6b9e0d3471f54c2a8e6d5f10a7c3b942" };

juce::File getCustomImage (const juce::String& name)
{
    // Names can come out of a preset file, so they pass through safeName before they become part
    // of a path. An empty result gives an empty juce::File, which loadModulePreset checks for
    // before it writes.
    const auto plainName = safeName (name);
    return plainName.isEmpty() ? juce::File() : getSharedFile ("presets/customizations/" + plainName);
}
} // namespace

juce::Result jcEngine::saveModulePreset (jcModule* module, const juce::File& file)
{
    std::vector<PresetBlock> blocks;
    juce::StringArray images;
    {
        const juce::ScopedLock analysis (locks.analysis);
        // The pointer may have outlived its module, so it is looked up under the lock before
        // anything is read through it.
        if (!containsModule (module))
            return juce::Result::fail ("The module has left the rig.");
        PresetBlock state{ juce::Uuid (module->getUuid()),
                           module->getStateTree (file.getFileNameWithoutExtension()),
                           {} };
        state.tree.setProperty ("ChannelsInUse", module->getChannelsInUse(), nullptr);
        // These tell where and how the module sits in this rig, so they stay out of the file.
        // Loading takes the place, the folding and the enabled state from the module that is
        // there.
        for (const char* placeInRig : { "iChain", "iSubChain", "bFoldedUp", "bEnabled" })
            state.tree.removeProperty (placeInRig, nullptr);
        module->saveCircuitStates (state.data);
        blocks.push_back (std::move (state));
        images = module->getCustomImageNames();
    }

    for (const auto& name : images)
    {
        PresetBlock image{ customImageRecord, { "CustomImage", { { "name", name } } }, {} };
        // A picture that can't be read is left out, and the preset is saved without it.
        if (loadFile (getCustomImage (name), image.data))
            blocks.push_back (std::move (image));
    }

    juce::MemoryBlock data;
    writePresetBlocks (blocks, data);
    return writeFileAtomically (file, data);
}

bool jcEngine::loadModulePreset (jcModule* module, const juce::File& file)
{
    const auto refuse = [this] (const char* why)
    {
        showNotification (why);
        return false;
    };

    juce::MemoryBlock data;
    if (!loadFile (file, data) || data.isEmpty())
        return refuse ("Could not read module preset file.");

    std::vector<PresetBlock> blocks;
    const auto fault = readPresetBlocks (data, blocks);
    // A fault refuses the file only when no block came out of it. With at least one block read,
    // loading goes on with what there is.
    if (blocks.empty())
        switch (fault)
        {
            case PresetFault::foreign:
                return refuse ("Incorrect module preset version.");
            case PresetFault::damagedTree:
                return refuse ("Bad payload in module preset.");
            case PresetFault::damagedData:
                return refuse ("Bad optional payload in module preset.");
            default:
                return refuse ("Corrupt module preset file.");
        }

    int chain, subChain, index;
    bool fits;
    auto& state = blocks.front();
    {
        const juce::ScopedLock analysis (locks.analysis);
        if (!findModule (module, chain, subChain, index))
            return false;
        // Only noted here, so that the message is shown after the lock is released.
        fits = state.id == juce::Uuid (module->getUuid());
        state.tree.setProperty ("bFoldedUp", module->isFoldedUp(), nullptr);
        state.tree.setProperty ("bEnabled", module->isEnabled(), nullptr);
    }
    if (!fits)
        return refuse ("UUID does not match this particular module.");

    // Pictures that the player has already stay as they are. Damaged ones are left out.
    for (const auto& block : blocks)
        if (const auto image = getCustomImage (block.tree["name"].toString());
            block.id == customImageRecord && image != juce::File() && !image.exists())
            if (const auto written = writeFileAtomically (image, block.data); written.failed())
                showNotification ("A picture of the module could not be saved.\n" + written.getErrorMessage());

    return insertModule (state.id.toString(), chain, subChain, index, true, state.tree, state.data) != nullptr;
}
