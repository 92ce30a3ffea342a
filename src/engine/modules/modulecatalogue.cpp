#include "engine/modules/modulecatalogue.h"

#include "circuit/circuitregistry.h"
#include "storage/sharedfolder.h"

#include <atomic>
#include <mutex>

namespace
{
/** Year, month and day of the newest modules and circuits that this program plays. */
const juce::String programDateCode = "240123";

/** The catalogue of the shared folder, once that was there. */
std::atomic<moduleCatalogue*> installed{ nullptr };

std::optional<moduleCatalogueEntry> readEntry (const juce::File& file)
{
    const jSimpleArchive archive (file.getFullPathName());

    const auto dateCode = archive.loadFileAsString ("bdr.txt").removeCharacters (".").trim();
    if (programDateCode.compare (dateCode) < 0)
        return {};

    const auto meta = archive.loadXml ("meta.xml", true);
    if (meta == nullptr || !meta->getTagName().equalsIgnoreCase ("module"))
        return {};

    moduleCatalogueEntry entry;
    entry.archivePath = file.getFullPathName();
    entry.hasPedalGui = archive.fileExists ("gui_pedal.xml");
    entry.hasRackGui = archive.fileExists ("gui_rack.xml");
    entry.uuid = meta->getStringAttribute ("UUID");
    entry.presetFamilyUuid = meta->getStringAttribute ("PresetFamilyUUID");
    entry.presetFamilyMerit = meta->getIntAttribute ("PresetFamilyMerit", 100);
    entry.name = meta->getStringAttribute ("name");
    entry.description = meta->getStringAttribute ("description");
    entry.categories.addTokens (meta->getStringAttribute ("categories"), "|", "\"");
    entry.resamplePreference = meta->getIntAttribute ("resample_preference");
    entry.disableWhenOutputAct = meta->getBoolAttribute ("bDisableWhenOutputACT");
    entry.allowUserCustomizationOfGui = meta->getBoolAttribute ("bAllowUserCustomizationOfGUI");
    entry.visibleInsideK4 = meta->getBoolAttribute ("bVisibleInsideK4", true);
    entry.enableSchematicView = meta->getBoolAttribute ("bEnableSchematicView", true);
    entry.enableStereoProcessing = meta->getBoolAttribute ("bEnableStereoProcessing", true);

    if (!entry.visibleInsideK4 || !moduleCatalogue::isCircuitNetworkSupported (archive))
        return {};
    return entry;
}

template <typename Condition>
const moduleCatalogueEntry* findFirst (const std::vector<moduleCatalogueEntry>& entries, Condition condition)
{
    const auto found = std::find_if (entries.begin(), entries.end(), condition);
    return found == entries.end() ? nullptr : &*found;
}
} // namespace

moduleCatalogue& moduleCatalogue::getInstance()
{
    static moduleCatalogue empty;
    auto* const catalogue = installed.load();
    return catalogue != nullptr ? *catalogue : empty;
}

void moduleCatalogue::scan (const juce::File& folder)
{
    entries.clear();
    for (auto& file : folder.findChildFiles (juce::File::findFiles, true, "*.sa", juce::File::FollowSymlinks::noCycles))
        if (auto entry = readEntry (file))
            entries.push_back (std::move (*entry));

    std::stable_sort (entries.begin(), entries.end(),
                      [] (const auto& a, const auto& b) { return a.name.compareIgnoreCase (b.name) < 0; });
}

const moduleCatalogueEntry* moduleCatalogue::getEntry (int index) const
{
    return juce::isPositiveAndBelow (index, size()) ? &entries[(size_t) index] : nullptr;
}

const moduleCatalogueEntry* moduleCatalogue::findByName (const juce::String& name) const
{
    return findFirst (entries, [&] (auto& entry) { return entry.name.equalsIgnoreCase (name); });
}

const moduleCatalogueEntry* moduleCatalogue::findByUuid (const juce::String& uuid) const
{
    return uuid.isEmpty() ? nullptr : findByEitherUuid (uuid);
}

const moduleCatalogueEntry* moduleCatalogue::findByEitherUuid (const juce::String& uuid) const
{
    if (auto* entry = findFirst (entries, [&] (auto& e) { return e.uuid.equalsIgnoreCase (uuid); }))
        return entry;
    return findFirst (entries, [&] (auto& e) { return e.presetFamilyUuid.equalsIgnoreCase (uuid); });
}

juce::String moduleCatalogue::getNameByUuid (const juce::String& uuid) const
{
    auto* entry = findByEitherUuid (uuid);
    return entry == nullptr ? juce::String() : entry->name;
}

juce::String moduleCatalogue::getUuidByName (const juce::String& name) const
{
    auto* entry = findByName (name);
    return entry == nullptr ? juce::String() : entry->uuid;
}

bool moduleCatalogue::hasCategory (const juce::String& uuid, const juce::String& category) const
{
    auto* entry = findByEitherUuid (uuid);
    return entry != nullptr && entry->categories.contains (category, true);
}

juce::String moduleCatalogue::resolveModuleUuid (const juce::String& uuid) const
{
    if (uuid.isEmpty())
        return {};
    auto* entry = findFirst (entries, [&] (auto& e)
                             { return e.presetFamilyUuid.equalsIgnoreCase (uuid) || e.uuid.equalsIgnoreCase (uuid); });
    return entry == nullptr ? uuid : entry->uuid;
}

juce::String moduleCatalogue::getPresetFamilyUuid (const juce::String& uuid) const
{
    if (uuid.isEmpty())
        return {};
    auto* entry = findFirst (entries, [&] (auto& e) { return e.uuid.equalsIgnoreCase (uuid); });
    if (entry == nullptr)
        return uuid;
    return entry->presetFamilyUuid.isEmpty() ? entry->uuid : entry->presetFamilyUuid;
}

std::unique_ptr<jSimpleArchive> moduleCatalogue::openModuleArchive (const juce::String& uuid,
                                                                    const jSimpleArchive* next) const
{
    auto* entry = findByUuid (uuid);
    if (entry == nullptr)
        return nullptr;

    auto archive = std::make_unique<jSimpleArchive> (entry->archivePath);
    archive->setNextArchive (next);
    return archive;
}

bool moduleCatalogue::isCircuitNetworkSupported (const jSimpleArchive& archive)
{
    const auto network = archive.loadXml ("circuitnetwork.xml", true);
    if (network == nullptr || network->getTagName() != "circuitnetwork")
        return false;

    for (auto* circuit : network->getChildIterator())
    {
        if (circuit->getTagName() != "circuit")
            continue;
        const auto dateCode = getCircuitTypeDate (circuit->getStringAttribute ("stockname"));
        if (dateCode == "000000" || programDateCode.compare (dateCode) < 0)
            return false;
    }
    return true;
}

void scanModuleCatalogue()
{
    static std::once_flag done;
    if (getSharedFolder().isDirectory())
        std::call_once (done,
                        []
                        {
                            static moduleCatalogue catalogue;
                            catalogue.scan (getSharedFile ("modules"));
                            installed = &catalogue;
                        });
}
