#include "engine/modules/modulecatalogue.h"

#include "circuit/circuitregistry.h"
#include "storage/sharedfolder.h"

#include <atomic>
#include <mutex>

namespace
{
/** The catalogue of the shared folder, once that was there. */
std::atomic<moduleCatalogue*> installed{ nullptr };

bool isTooNew (const juce::String& dateCode) { return dateCode.compare (programDateCode) > 0; }

juce::String describeDate (const juce::String& dateCode)
{
    return "is dated " + dateCode + ", and this program plays nothing after " + programDateCode;
}

/** What keeps the program from playing the circuits of an archive; empty when nothing does. */
juce::String findCircuitProblem (const jSimpleArchive& archive)
{
    const auto network = archive.loadXml ("circuitnetwork.xml", true);
    if (network == nullptr || network->getTagName() != "circuitnetwork")
        return "it has no circuit network";

    for (const auto* circuit : network->getChildWithTagNameIterator ("circuit"))
    {
        const auto typeName = circuit->getStringAttribute ("stockname"), dateCode = getCircuitTypeDate (typeName);
        if (dateCode == "000000")
            return "its circuit " + typeName + " is unknown";
        if (isTooNew (dateCode))
            return "its circuit " + typeName + " " + describeDate (dateCode);
    }
    return {};
}

/** Nothing for an archive that the program can't play, and why. */
std::optional<moduleCatalogueEntry> readEntry (const juce::File& file, juce::String& problem)
{
    const jSimpleArchive archive (file.getFullPathName());

    const auto dateCode = archive.loadFileAsString ("bdr.txt").removeCharacters (".").trim();
    if (isTooNew (dateCode))
    {
        problem = "it " + describeDate (dateCode);
        return {};
    }

    const auto meta = archive.loadXml ("meta.xml", true);
    if (meta == nullptr || !meta->getTagName().equalsIgnoreCase ("module"))
    {
        problem = "it is damaged";
        return {};
    }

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
    entry.kind = meta->getStringAttribute ("kind");
    entry.resamplePreference = meta->getIntAttribute ("resample_preference");
    entry.disableWhenOutputAct = meta->getBoolAttribute ("bDisableWhenOutputACT");
    entry.allowUserCustomizationOfGui = meta->getBoolAttribute ("bAllowUserCustomizationOfGUI");
    entry.visibleInsideK4 = meta->getBoolAttribute ("bVisibleInsideK4", true);
    entry.enableSchematicView = meta->getBoolAttribute ("bEnableSchematicView", true);
    entry.enableStereoProcessing = meta->getBoolAttribute ("bEnableStereoProcessing", true);

    problem = entry.visibleInsideK4 ? findCircuitProblem (archive) : "it is hidden";
    if (problem.isNotEmpty())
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
    scanned = folder;
    entries.clear();
    leftOut.clear();
    auto files = folder.findChildFiles (juce::File::findFiles, true, "*.sa", juce::File::FollowSymlinks::noCycles);
    std::stable_sort (files.begin(), files.end(),
                      [] (const auto& a, const auto& b)
                      { return a.getLastModificationTime() > b.getLastModificationTime(); });
    for (const auto& file : files)
    {
        juce::String problem;
        auto entry = readEntry (file, problem);
        // A module that was given another name leaves its old archive behind.
        if (const auto* const newer = entry ? findByOwnUuid (entry->uuid) : nullptr)
            problem = "it is called " + newer->name + " now";
        else if (entry)
            entries.push_back (std::move (*entry));
        if (problem.isNotEmpty())
            leftOut.set (file.getFileNameWithoutExtension(), problem);
    }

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

const moduleCatalogueEntry* moduleCatalogue::findByOwnUuid (const juce::String& uuid) const
{
    return uuid.isEmpty() ? nullptr
                          : findFirst (entries, [&] (auto& entry) { return entry.uuid.equalsIgnoreCase (uuid); });
}

const moduleCatalogueEntry* moduleCatalogue::findByEitherUuid (const juce::String& uuid) const
{
    if (auto* entry = findByOwnUuid (uuid))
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
    auto* entry = findByOwnUuid (uuid);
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
    return findCircuitProblem (archive).isEmpty();
}

juce::String moduleCatalogue::explainMissing (const juce::String& name) const
{
    const auto place = scanned == juce::File() ? juce::String() : " in " + scanned.getFullPathName();
    const auto problem = leftOut[name];
    return problem.isEmpty() ? "There is no module " + name + place
                             : "The module " + name + place + " can't be played: " + problem;
}

void scanModuleCatalogue()
{
    static std::once_flag done;
    if (isDataFolderThere (getSharedFolder()))
        std::call_once (done,
                        []
                        {
                            static moduleCatalogue catalogue;
                            catalogue.scan (getSharedFile ("modules"));
                            installed = &catalogue;
                        });
}
