/*
 * Collects files and data blocks under archive names and writes them as one content archive,
 * signed if a key was set. addFolder passes its files to addFile, which passes their content to
 * addItem; write() then lays out header, table and data in memory and replaces the target in one
 * go. The layout and the numbering of entries have to match what jSimpleArchive reads. Apart from
 * that, bumpFolderBuildNumber keeps a counter file in a folder up to date.
 */
#include "storage/simplearchivecreate.h"

#include "common/atomicfile.h"
#include "common/readfile.h"
#include "storage/archiveformat.h"
#include "storage/exacttime.h"
#include "storage/stagedfolder.h"

#include <algorithm>
#include <juce_cryptography/juce_cryptography.h>
#include <limits>

namespace
{
// The name alone decides. write() asks twice for each entry, once for the content and once for the
// flag, and the two answers have to agree.
bool isEnciphered (const juce::String& name)
{
    const juce::StringArray extensions{ ".xml", ".txt", ".vt", ".key", ".stelmar" };
    return std::any_of (extensions.begin(), extensions.end(),
                        [&] (const auto& extension) { return name.endsWithIgnoreCase (extension); });
}
} // namespace

juce::Result jSimpleArchiveCreate::addFolder (const juce::File& folder, const juce::String& prefix)
{
    auto files = folder.findChildFiles (juce::File::findFiles, true, "*", juce::File::FollowSymlinks::noCycles);
    // Sorting makes the order of entries independent of the order in which the file system lists
    // them.
    files.sort();
    for (const auto& file : files)
    {
        const auto path = juce::StringArray::fromTokens (file.getRelativePathFrom (folder), "/\\", "");
        // Every part of the path is tested, so an unfinished folder keeps out all that lies below
        // it.
        if (std::any_of (path.begin(), path.end(), isUnfinishedWork))
            continue;
        if (const auto added = addFile (file, folder, prefix); added.failed())
            return added;
    }
    return juce::Result::ok();
}

juce::Result jSimpleArchiveCreate::addFile (const juce::File& file, const juce::File& root, const juce::String& prefix)
{
    auto name = file.getRelativePathFrom (root).replaceCharacter ('\\', '/');
    // Skipping a file counts as success, so addFolder carries on. The prefix isn't part of this
    // test, as it is added afterwards.
    if (name.containsIgnoreCase (".svn/") || name.containsIgnoreCase ("[nopack]"))
        return juce::Result::ok();

    if (prefix.isNotEmpty())
        name = prefix.replaceCharacter ('\\', '/').trimCharactersAtEnd ("/") + "/" + name;

    juce::MemoryBlock data;
    if (!loadFile (file, data))
        return juce::Result::fail ("Could not read " + file.getFullPathName());
    addItem (name, std::move (data));
    return juce::Result::ok();
}

void jSimpleArchiveCreate::addItem (const juce::String& name, juce::MemoryBlock data)
{
    // emplace leaves a known name alone, so a repeated name gets new data but keeps its place:
    // adding a, b and a again leaves a with the later data, then b.
    const auto [place, isNew] = places.emplace (name, items.size());
    if (isNew)
        items.push_back ({ name, std::move (data) });
    else
        items[place->second].data = std::move (data);
}

// An id of 0 means unsigned: write() then doesn't use the key at all.
void jSimpleArchiveCreate::setSigningKey (const RsaPrivateKey& key, int id)
{
    signingKey = key;
    keyId = id;
}

juce::Result jSimpleArchiveCreate::write() const
{
    using namespace archiveformat;

    // Some bytes of the name field stay free behind the text, as readers of older versions expect.
    constexpr int reservedNameBytes = 3;
    const auto fits = [] (const Item& i) { return i.name.getNumBytesAsUTF8() <= nameSize - reservedNameBytes; };
    for (const auto& i : items)
        if (i.name.getNumBytesAsUTF8() > longNameSize - reservedNameBytes)
            return juce::Result::fail ("A path in an archive has room for " +
                                       juce::String (longNameSize - reservedNameBytes) +
                                       " bytes. This is longer: " + i.name);

    // One name too long for the short field puts the whole archive into version 3, whose name
    // fields are longer.
    const auto version = std::all_of (items.begin(), items.end(), fits) ? 4 : 3;

    juce::Random random;
    random.setSeedRandomly();
    const auto seedA = random.nextInt(), seedB = random.nextInt();

    const auto tableOffset = preambleSize + headerSize;
    // Offsets count from the start of the file, so header and table are included. What is written
    // before the table below has to add up to tableOffset.
    juce::int64 dataOffset = tableOffset + (juce::int64) items.size() * getRecordSize (version);
    juce::MemoryOutputStream table, data;
    int index = 0;
    // Entries are written last one first, while index counts in the order of writing. With three
    // items, the third gets index 0. Readers decipher by that position, not by the order of
    // adding.
    for (auto next = items.rbegin(); next != items.rend(); ++next, ++index)
    {
        juce::HeapBlock<char> name ((size_t) getNameSize (version), true);
        // The size given to copyToUTF8 includes the closing zero, hence the 1 on top. The rest of
        // the field is zero already.
        next->name.copyToUTF8 (name, (size_t) (getNameSize (version) - reservedNameBytes + 1));
        table.write (name, (size_t) getNameSize (version));

        // Enciphering works in place, so it gets a copy: the items stay readable and write() can
        // run again.
        auto bytes = next->data;
        if (isEnciphered (next->name))
            cipherArchiveEntry (bytes.getData(), bytes.getSize(), (juce::uint32) seedA, (juce::uint32) seedB, index);

        table.writeInt (isEnciphered (next->name) ? -1 : 0);
        table.writeInt ((int) bytes.getSize());
        table.writeInt ((int) dataOffset);
        data << bytes;
        dataOffset += (juce::int64) bytes.getSize();
        // Offsets are stored as 32-bit ints. Checking the end of each entry covers the next one's
        // offset, and a failure here leaves the target untouched.
        if (dataOffset > std::numeric_limits<int>::max())
            return juce::Result::fail ("More than 2 GB don't fit into " + target.getFullPathName());
    }
    table << data.getMemoryBlock();

    // The digest covers the table and the data as stored, enciphered entries included, but not the
    // header.
    const auto digest = juce::MD5 (table.getData(), table.getDataSize()).getRawChecksumData();
    jRSA signer;
    signer.setPrivateKey (signingKey);
    const auto signature = keyId != 0 ? signer.privateEncrypt (digest.getData(), digest.getSize()) : std::nullopt;

    // The field has a fixed size and stays zero without a signature, so what follows doesn't move.
    juce::MemoryBlock signatureField (signatureSize, true);
    if (signature.has_value())
        signatureField.copyFrom (signature->getData(), 0, signature->getSize());

    juce::MemoryOutputStream archive;
    archive.writeInt (version);
    archive.writeInt ((int) items.size());
    // A key that can't sign the digest leaves the archive unsigned, with 0 as its id, and write()
    // still goes on.
    archive.writeInt (signature.has_value() ? keyId : 0);
    archive << signatureField << digest;
    archive.writeInt (seedA);
    archive.writeInt (seedB);
    archive << table.getMemoryBlock();
    return writeFileAtomically (target, archive.getMemoryBlock());
}

juce::Result bumpFolderBuildNumber (const juce::File& folder)
{
    const auto file = folder.getChildFile ("buildnumber.txt");
    auto number = 1;
    if (file.existsAsFile())
    {
        const auto numbered = getExactWriteTime (file);
        const auto files =
            folder.findChildFiles (juce::File::findFiles, true, "*", juce::File::FollowSymlinks::noCycles);
        // The counter file is in the list too, but isn't newer than itself. Writing it gives it a
        // new time, so a further call without changes leaves the number alone. A 7 becomes 8 after
        // a change; without the file, counting starts at 1.
        if (std::none_of (files.begin(), files.end(), [&] (const auto& f) { return getExactWriteTime (f) > numbered; }))
            return juce::Result::ok();
        number = loadText (file).getIntValue() + 1;
    }

    if (writeFileAtomically (file, juce::String (number)).failed())
        return juce::Result::fail ("Could not update build number of folder: " + folder.getFullPathName());
    return juce::Result::ok();
}
