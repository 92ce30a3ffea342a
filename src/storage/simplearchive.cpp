/*
 * Reads content archives: openFile loads the index of names, sizes and offsets once, and each
 * later lookup opens the file again and reads a single entry into memory. The loaders for texts,
 * XML and value trees all build on createInputStream, which asks the next archive in the chain
 * when this one can't deliver. extractTo, getFolders and computeDigest look at this archive alone.
 * The position of an entry in the index matters beyond lookup, since deciphering depends on it.
 */
#include "storage/simplearchive.h"

#include "common/atomicfile.h"
#include "common/foreigntext.h"
#include "common/foreignxml.h"
#include "common/readfile.h"
#include "common/safepaths.h"
#include "common/userdoor.h"
#include "storage/archiveformat.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchivedirectory.h"
#include "storage/valuetreefile.h"

#include <atomic>
#include <unordered_set>

namespace
{
// Relative paths count from the working directory; absolute ones pass unchanged.
juce::File fileAt (const juce::String& path) { return juce::File::getCurrentWorkingDirectory().getChildFile (path); }

juce::String withSlashes (const juce::String& name) { return name.replaceCharacter ('\\', '/'); }

/** Once in a run of the program, however many files are broken. What lies elsewhere, the program can do without. */
void reportBrokenContent (const juce::File& file)
{
    static std::atomic<bool> reported{ false };
    // The folder is tested before the flag is set, so a broken file elsewhere doesn't use up the
    // one message.
    if (file.isAChildOf (getSharedFolder()) && !reported.exchange (true))
        notifyUser ("Failed to open one or more content files. The program may not function properly until these files "
                    "are restored.");
}

/** Whether an entry's name stays inside the folder that it is unpacked to. */
bool isSafeRelativePath (const juce::String& name)
{
    // A single part for which safeName returns nothing is enough to refuse the whole name.
    const auto components = juce::StringArray::fromTokens (name, "/", "");
    return name.isNotEmpty() && std::all_of (components.begin(), components.end(),
                                             [] (const auto& component) { return safeName (component).isNotEmpty(); });
}
} // namespace

void jSimpleArchive::openFile (const juce::String& path)
{
    if (archivePath.isNotEmpty() || path.isEmpty())
        return;

    // The path is kept even if opening fails, so this object can't be tried again with another
    // file.
    archivePath = path;
    const auto stream = openForReading (fileAt (path));
    if (stream != nullptr && !readIndex (*stream))
    {
        // readIndex may have added entries before it met a bad record. Without them isValid() is
        // false.
        entries.clear();
        if (path.endsWithIgnoreCase (".sa"))
            reportBrokenContent (fileAt (path));
    }
}

// Reads in the order of the file: version, count, the header that depends on the version, then one
// record per entry. False means a broken index; an archive without entries is readable, though
// isValid() is false for it.
bool jSimpleArchive::readIndex (juce::InputStream& stream)
{
    using namespace archiveformat;

    version = stream.readInt();
    const auto count = stream.readInt();
    if (version < 1 || version > 4)
        return false;

    if (version == 2)
        stream.skipNextBytes (headerSizeOfVersion2);
    if (version > 2)
    {
        stream.skipNextBytes (seedsOffset);
        seedA = (juce::uint32) stream.readInt();
        seedB = (juce::uint32) stream.readInt();
    }

    if (count <= 0)
        return true;

    const auto recordSize = getRecordSize (version);
    const auto length = stream.getTotalLength();
    // Checks the count before memory is reserved for it. With 1000 bytes left and records of 100
    // bytes, say, 11 entries are refused. Dividing avoids the overflow that multiplying could
    // bring.
    if (count > (length - stream.getPosition()) / recordSize)
        return false;

    const auto nameLength = getNameSize (version);
    juce::HeapBlock<char> name ((size_t) nameLength);
    entries.reserve ((size_t) count);
    juce::int64 dataSize = 0;
    for (int i = 0; i < count; ++i)
    {
        stream.read (name, nameLength);
        const auto enciphered = stream.readInt() != 0;
        const auto size = stream.readInt();
        const auto offset = stream.readInt();
        dataSize += size;
        // The sum is taken in 64 bits, as two large ints would overflow. The total is limited as
        // well: in a file of 1000 bytes, two entries of 600 bytes at offset 100 each fit alone,
        // but together they claim 1200 and are refused.
        if (size < 0 || offset < 0 || (juce::int64) offset + size > length || dataSize > length)
            return false;
        entries.push_back ({ readForeignText (name, (size_t) nameLength), enciphered, size, offset });
    }
    return true;
}

// The borrowed archive has to outlive this one, which keeps just the pointer.
void jSimpleArchive::setNextArchive (const jSimpleArchive* borrowed)
{
    if (next == nullptr)
        next = borrowed;
}

void jSimpleArchive::setNextArchive (std::unique_ptr<jSimpleArchive> owned)
{
    // When a link exists already, the archive passed in is destroyed on return. Passing null links
    // nothing and leaves the place free for a later call.
    if (next == nullptr)
    {
        ownedNext = std::move (owned);
        next = ownedNext.get();
    }
}

double jSimpleArchive::getScale() const
{
    // A scale of exactly 1 counts as not set: a chain of 1, 1.5 and 2 gives 1.5.
    if (scale != 1.0 || next == nullptr)
        return scale;
    return next->getScale();
}

bool jSimpleArchive::fileExists (const juce::String& name) const
{
    const auto wanted = withSlashes (name);
    return std::any_of (entries.begin(), entries.end(), [&] (const auto& entry) { return entry.name == wanted; }) ||
           (next != nullptr && next->fileExists (name));
}

void jSimpleArchive::findFiles (const juce::String& wildcard, juce::StringArray& results, bool recursive) const
{
    for (const auto& entry : entries)
        if (entry.name.matchesWildcard (wildcard, true))
            results.addIfNotAlreadyThere (entry.name, true);

    if (next != nullptr)
        next->findFiles (wildcard, results, recursive);
}

std::unique_ptr<juce::InputStream> jSimpleArchive::createInputStream (const juce::String& name) const
{
    for (size_t i = 0; i < entries.size(); ++i)
    {
        juce::MemoryBlock data;
        // Names are compared exactly, case included. An entry that can't be read is passed over,
        // and the search goes on along the chain. The stream owns its data and can outlive the
        // archive.
        if (entries[i].name == name && readEntry (i, data))
            return std::make_unique<juce::MemoryInputStream> (std::move (data));
    }
    return next != nullptr ? next->createInputStream (name) : nullptr;
}

bool jSimpleArchive::readEntry (size_t index, juce::MemoryBlock& data) const
{
    const auto& entry = entries[index];
    const auto stream = openForReading (fileAt (archivePath));
    data.setSize ((size_t) entry.size);
    // A short read counts as failure, so no half-filled block is handed out.
    if (stream == nullptr || !stream->setPosition (entry.offset) ||
        stream->read (data.getData(), entry.size) != entry.size)
        return false;

    // Archives before version 3 carry no seeds, so their entries are returned as stored. The index
    // has to be the one the entry was written with, or the bytes come out wrong.
    if (entry.enciphered && version > 2)
        archiveformat::cipherArchiveEntry (data.getData(), data.getSize(), seedA, seedB, (int) index);
    return true;
}

std::unique_ptr<juce::InputStream> jSimpleArchive::createInputStreamForFirst (const juce::StringArray& names) const
{
    // Each name is sought through the whole chain before the next one: the first name in a linked
    // archive beats the second name in this one.
    for (const auto& name : names)
        if (auto stream = createInputStream (name))
            return stream;
    return nullptr;
}

bool jSimpleArchive::loadFileAsData (const juce::String& name, juce::MemoryBlock& data) const
{
    const auto stream = createInputStream (withSlashes (name));
    // The block is emptied even when nothing is found. An entry of no bytes still returns true.
    data.reset();
    if (stream != nullptr)
        stream->readIntoMemoryBlock (data);
    return stream != nullptr;
}

juce::String jSimpleArchive::loadFileAsString (const juce::String& name) const
{
    const auto stream = createInputStream (withSlashes (name));
    return stream != nullptr ? stream->readEntireStreamAsString() : juce::String();
}

juce::StringArray jSimpleArchive::loadFileAsLines (const juce::String& name) const
{
    return juce::StringArray::fromLines (loadFileAsString (name));
}

juce::ValueTree jSimpleArchive::loadValueTree (const juce::String& name) const
{
    juce::ValueTree tree;
    if (const auto stream = createInputStream (name))
    {
        juce::MemoryBlock data;
        stream->readIntoMemoryBlock (data);
        tree = readValueTree (data);
    }
    // Data that gives no valid tree doesn't end the search, unlike in the other loaders: the next
    // archive is asked for its own entry.
    return tree.isValid() || next == nullptr ? tree : next->loadValueTree (name);
}

std::unique_ptr<juce::XmlElement> jSimpleArchive::loadXml (const juce::String& name, bool raw) const
{
    auto xml = parseForeignXml (loadFileAsString (name));
    // The scale is that of the archive that was asked, even if the text came from further down the
    // chain.
    if (xml != nullptr && !raw)
        scaleXmlGeometry (getScale(), *xml);
    return xml;
}

juce::StringArray jSimpleArchive::getFolders (const juce::String& parent) const
{
    // For the parent "skins", the entry "skins/blue/knob.png" leaves "blue/knob.png" and gives
    // "blue". A file directly in the parent has no further slash and is left out. Folders keep the
    // order in which they first appear.
    const auto start = parent.isEmpty() ? juce::String() : parent + "/";
    juce::StringArray folders;
    std::unordered_set<juce::String> known;
    for (const auto& entry : entries)
        if (const auto name = entry.name.substring (start.length());
            entry.name.startsWith (start) && name.containsChar ('/'))
            if (const auto folder = name.upToFirstOccurrenceOf ("/", false, false); known.insert (folder).second)
                folders.add (folder);
    return folders;
}

juce::Result jSimpleArchive::extractTo (const juce::File& target, const juce::String& newTopFolder,
                                        const juce::String& oldTopFolder) const
{
    // The first pass settles and checks all names, the second writes. A failure while writing
    // leaves the files already unpacked in place.
    juce::StringArray names;
    std::unordered_set<juce::String> places;
    for (const auto& entry : entries)
    {
        const auto top = entry.name.upToFirstOccurrenceOf ("/", false, false);
        // With the new top folder "Mine", "Old/a.txt" becomes "Mine/a.txt". An entry without a
        // folder equals its own top and stays where it is.
        const auto moves =
            newTopFolder.isNotEmpty() && top != entry.name && (oldTopFolder.isEmpty() || top == oldTopFolder);
        names.add (moves ? newTopFolder + entry.name.substring (top.length()) : entry.name);
        if (!isSafeRelativePath (names[names.size() - 1]))
            return juce::Result::fail ("The archive holds a file that would land outside its folder: " + entry.name);
        const auto& name = names[names.size() - 1];
        // Where the file system ignores case, "A.txt" and "a.txt" are one place and have to
        // collide here.
        if (!places.insert (juce::File::areFileNamesCaseSensitive() ? name : name.toLowerCase()).second)
            return juce::Result::fail ("The archive holds two files of the same name: " + entry.name);
    }

    for (size_t i = 0; i < entries.size(); ++i)
    {
        juce::MemoryBlock data;
        if (!readEntry (i, data))
            return juce::Result::fail ("Could not read " + entries[i].name + " from " + archivePath);
        if (const auto written = writeFileUnflushed (target.getChildFile (names[(int) i]), data); written.failed())
            return written;
    }
    return juce::Result::ok();
}

juce::MD5 jSimpleArchive::computeDigest (int offset) const
{
    const auto stream = openForReading (fileAt (getPath()));
    // A file that can't be opened gives the MD5 of no bytes, which looks like any other digest.
    if (stream == nullptr)
        return juce::MD5 (nullptr, 0);

    stream->setPosition (archiveformat::preambleSize + offset);
    return juce::MD5 (*stream);
}

std::unique_ptr<jSimpleArchive> openArchiveOrFolder (const juce::String& path, const jSimpleArchive* next)
{
    std::unique_ptr<jSimpleArchive> archive;
    if (path.isEmpty())
        return archive;

    if (fileAt (path).isDirectory())
        archive = std::make_unique<jSimpleArchiveDirectory> (path);
    else if (fileAt (path + ".sa").existsAsFile())
        archive = std::make_unique<jSimpleArchive> (path + ".sa");
    else if (fileAt (path).existsAsFile())
        archive = std::make_unique<jSimpleArchive> (path);

    // A plain file that proves to be no archive gives null. One found by adding ".sa" is returned
    // even when broken, so callers still have to ask isValid().
    if (archive != nullptr && !archive->isValid() && archive->getPath() == path)
        archive.reset();
    if (archive != nullptr)
        archive->setNextArchive (next);
    return archive;
}

void scaleXmlGeometry (double factor, juce::XmlElement& xml)
{
    if (factor == 1.0)
        return;

    // Absent attributes stay absent; setting them would turn them into 0. The factor applies to
    // the values as they stand, so a second call scales again: 10 at 1.5 becomes 15, then 22.5.
    for (const auto* attribute : { "x", "y", "cx", "cy" })
        if (xml.hasAttribute (attribute))
            xml.setAttribute (attribute, factor * xml.getDoubleAttribute (attribute));
    for (auto* child : xml.getChildIterator())
        scaleXmlGeometry (factor, *child);
}
