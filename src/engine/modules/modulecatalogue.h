#pragma once

#include "storage/simplearchive.h"

/** Year, month and day of the newest modules and circuits that this program plays. */
inline constexpr auto programDateCode = "240123";

/** What the program knows of an installed module without opening its archive. */
struct moduleCatalogueEntry
{
    juce::String uuid;
    juce::String presetFamilyUuid; ///< shared by modules whose presets fit each other
    int presetFamilyMerit = 100;
    juce::String archivePath;
    juce::String name, description;
    juce::StringArray categories; ///< where in the chain it can stand
    juce::String kind;            ///< what it is, such as "Drive" or "Echo"
    bool hasPedalGui = false, hasRackGui = false;
    int resamplePreference = 0;
    bool disableWhenOutputAct = false;
    bool allowUserCustomizationOfGui = false;
    bool visibleInsideK4 = true;
    bool enableSchematicView = true;
    bool enableStereoProcessing = true;
};

/** The installed modules, sorted by name. Filled once, before anybody asks; only read from then on, by any thread.
    Texts compare without regard to case. */
class moduleCatalogue
{
public:
    /** The catalogue of the shared folder; an empty one as long as that is missing. */
    static moduleCatalogue& getInstance();

    /** Reads every module archive below a folder. Those that the program can't play are left out, and of two with one
        identifier the older one. */
    void scan (const juce::File& folder);

    int size() const { return (int) entries.size(); }
    const moduleCatalogueEntry* getEntry (int index) const;
    const moduleCatalogueEntry* findByName (const juce::String& name) const;
    /** By the module's own identifier, else by that of its preset family. */
    const moduleCatalogueEntry* findByUuid (const juce::String& uuid) const;

    juce::String getNameByUuid (const juce::String& uuid) const;
    juce::String getUuidByName (const juce::String& name) const;
    bool hasCategory (const juce::String& uuid, const juce::String& category) const;

    /** The module that stands for a stored identifier, which may name a family; the text itself when none does. */
    juce::String resolveModuleUuid (const juce::String& uuid) const;
    /** The identifier under which presets store a module. */
    juce::String getPresetFamilyUuid (const juce::String& uuid) const;

    /** Null for a module that isn't installed. The next archive is borrowed. */
    std::unique_ptr<jSimpleArchive> openModuleArchive (const juce::String& uuid, const jSimpleArchive* next) const;

    /** True when the program has every circuit that the archive asks for, in a form that is not too new. */
    static bool isCircuitNetworkSupported (const jSimpleArchive& archive);

    /** What to tell someone who asked for a module that isn't listed, by the name of its file. */
    juce::String explainMissing (const juce::String& name) const;

private:
    const moduleCatalogueEntry* findByOwnUuid (const juce::String& uuid) const;
    const moduleCatalogueEntry* findByEitherUuid (const juce::String& uuid) const;

    std::vector<moduleCatalogueEntry> entries;
    juce::File scanned;
    juce::StringPairArray leftOut; ///< why, for each archive that the program can't play
};

/** Fills the catalogue from the shared folder, once in a process. Until that is there, the next call tries again. */
void scanModuleCatalogue();
