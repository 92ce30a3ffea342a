/*
 * Fills a combo box with the entries of a shared folder or of an archive file that fit a wildcard.
 * For a folder, each entry's metadata can name the group it belongs to, and the resulting order is
 * then written back into the folder. Listing again keeps the text that was shown.
 */
#include "gui/framework/controls/fields/jcontrolcombofolderwildcard.h"

#include "common/atomicfile.h"
#include "common/readfile.h"
#include "common/safepaths.h"
#include "gui/framework/controls/fields/comboboxes.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchivedirectory.h"

namespace
{
constexpr auto orderFile = "sort.txt";

std::unique_ptr<jSimpleArchive> openSource (const juce::File& source)
{
    // Stays null if the path is neither a folder nor a file; the list is then left empty.
    std::unique_ptr<jSimpleArchive> archive;
    if (source.isDirectory())
        archive = std::make_unique<jSimpleArchiveDirectory> (source.getFullPathName());
    else if (source.existsAsFile())
        archive = std::make_unique<jSimpleArchive> (source.getFullPathName());
    return archive;
}

juce::String withoutExtension (const juce::String& name)
{
    const auto dot = name.lastIndexOfChar ('.');
    // "lead.x" becomes "lead", but "v1.2/lead" stays whole, because its last dot comes before the
    // slash. Without a dot or slash both positions are -1, and the name stays too.
    return dot > name.lastIndexOfAnyOf ("/\\") ? name.substring (0, dot) : name;
}

/** What an entry of a folder says about itself: "sort" is where it belongs, "description" what it is. */
juce::String readMeta (const juce::File& entry, const char* attribute)
{
    const auto archive = openArchiveOrFolder (entry.getFullPathName());
    const auto meta = archive != nullptr ? archive->loadXml ("meta.xml", true) : nullptr;
    return meta != nullptr ? meta->getStringAttribute (attribute) : juce::String();
}

/** Keeps the order of a list for those who step through it. */
void writeOrder (const juce::File& folder, const std::vector<ComboBoxWithPopups::Item>& items)
{
    juce::StringArray names;
    for (const auto& item : items)
        names.add (item.text);
    const auto order = names.joinIntoString ("\r\n");
    const auto file = folder.getChildFile (orderFile);
    // An empty list doesn't replace a stored order, and an unchanged one causes no write.
    if (order.isNotEmpty() && loadText (file) != order)
        juce::ignoreUnused (writeFileAtomically (file, order)); // a folder that can't be changed keeps its order
}
} // namespace

void jControlComboFolderWildcard::listFolder (const Contents& newContents)
{
    listed = newContents;
    if (listed.wildcard.contains ("actprofile")) // the player may have made one meanwhile
        box.setPopupCallback (this);

    // Clearing the box can take its text away, so it is kept here for showText at the end.
    const auto shown = box.getText();
    box.clear();
    const auto source = resolveInSharedFolder (getSharedFolder(), listed.folder);
    if (const auto archive = openSource (source))
    {
        juce::StringArray names;
        archive->findFiles (listed.wildcard.isEmpty() ? "*" : listed.wildcard, names);
        // The order file lies in the same folder and would otherwise appear as an entry.
        names.removeString (orderFile, true);
        for (const auto& name : names)
        {
            const auto entry = source.getChildFile (name);
            // The "sort" text becomes the item's group and thus its sub-menu; entries without one
            // stand below the groups. Only entries that are folders get a description beside them.
            box.addItem (listed.stripsExtension ? withoutExtension (name) : name,
                         listed.readsMetadata && archive->isFolder() ? readMeta (entry, "sort") : juce::String(), true,
                         entry.isDirectory() ? readMeta (entry, "description") : juce::String());
        }
        if (listed.readsMetadata && archive->isFolder())
            writeOrder (source, box.getItems());
    }
    box.showText (shown);
}

// The copy keeps the argument separate from the member that listFolder assigns to.
void jControlComboFolderWildcard::reloadContent() { listFolder (Contents (listed)); }

jControl* buildComboFolderWildcard (ControlBuilder& skin)
{
    auto& list = skin.add<jControlComboFolderWildcard>();
    list.listFolder ({ skin.getText ("cTopLabel"), skin.getText ("cBottomLabel", "*"), skin.getFlag ("bToggle", true),
                       skin.getFlag ("bUseInfo4", false) });
    placeComboBox (list, skin);
    return &list;
}
