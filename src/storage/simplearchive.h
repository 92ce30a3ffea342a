#pragma once

#include <juce_core/juce_core.h>
#include <juce_cryptography/juce_cryptography.h>
#include <juce_data_structures/juce_data_structures.h>
#include <juce_graphics/juce_graphics.h>
#include <memory>
#include <optional>
#include <vector>

/** A strip of equally large pictures, one below the other: the positions of a knob or fader. */
struct Filmstrip
{
    juce::Image image;
    int frameCount = 0;
    int frameWidth = 0;
    int frameHeight = 0;
};

/** Reads a content archive (".sa"): the skins, module files, presets or impulse responses that travel in one file.

    Archives form chains. What an archive lacks is looked up in its next archive, so that a module's own pictures stand
    in front of the shared ones. The archive holds no open file between calls, and lookups may run on several threads
    once the chain stands. */
class jSimpleArchive
{
public:
    jSimpleArchive() = default;
    explicit jSimpleArchive (const juce::String& path) { openFile (path); }
    virtual ~jSimpleArchive() = default;

    /** Opens a file and reads its index, once: a second call does nothing. Ask isValid() for the outcome. */
    virtual void open (const juce::String& path) { openFile (path); }
    virtual bool isValid() const { return !entries.empty(); }
    virtual bool isFolder() const { return false; }
    virtual juce::String getPath() const { return archivePath; }

    /** Links the archive that is asked for what this one lacks. Only the first link counts. */
    void setNextArchive (const jSimpleArchive* borrowed);
    void setNextArchive (std::unique_ptr<jSimpleArchive> owned);

    /** How large the skin is drawn: the first scale in the chain that isn't 1. */
    double getScale() const;
    void setScale (double newScale) { scale = newScale; }

    virtual bool fileExists (const juce::String& name) const;

    /** Adds the names that match, each once, without regard to case. A folder looks below its sub-folders only when
        asked to. */
    virtual void findFiles (const juce::String& wildcard, juce::StringArray& results, bool recursive = false) const;

    /** Null when no archive of the chain has the entry. The name is taken as it stands; loaders of files, texts,
        XML and pictures accept backslashes too. */
    virtual std::unique_ptr<juce::InputStream> createInputStream (const juce::String& name) const;
    std::unique_ptr<juce::InputStream> createInputStreamForFirst (const juce::StringArray& names) const;

    bool loadFileAsData (const juce::String& name, juce::MemoryBlock& data) const;
    juce::String loadFileAsString (const juce::String& name) const;
    juce::StringArray loadFileAsLines (const juce::String& name) const;
    juce::ValueTree loadValueTree (const juce::String& name) const;

    /** Positions and sizes ("x", "y", "cx", "cy") come multiplied by the scale, as pictures do, unless the XML is
       wanted raw. */
    std::unique_ptr<juce::XmlElement> loadXml (const juce::String& name, bool raw = false) const;

    /** The picture at the GUI scale; ".jpg", ".png" or ".svg" may be left out. A variant drawn for a larger scale
        ("GUIx2 knob.png") is preferred to enlarging. Empty when missing. */
    juce::Image loadImage (const juce::String& name, bool nativeSize = false, float extraScale = 1.0f) const;
    std::optional<Filmstrip> loadFilmstrip (const juce::String& name, double extraScale = 1.0) const;
    /** The archive of the chain that gives a picture: who looks it up through another one of its chain gets the same.
     */
    const jSimpleArchive& findPictureSource (const juce::String& name) const;

    /** The names of the folders in a folder of this archive, exactly as they stand there. */
    juce::StringArray getFolders (const juce::String& parent) const;
    juce::StringArray getTopLevelFolders() const { return getFolders ({}); }

    /** Unpacks every entry below a folder. With a new top folder, the entries below the old one (empty: any) move
       there. Nothing is written when a single name would leave the target, or when two files would take the same place:
       who looked at one of them would get the other. A file is replaced as a whole or not at all. */
    juce::Result extractTo (const juce::File& target, const juce::String& newTopFolder = {},
                            const juce::String& oldTopFolder = {}) const;

    /** MD5 of the file from byte 8 + offset to its end; with 156 it is the digest that newer archives carry. */
    juce::MD5 computeDigest (int offset) const;

private:
    struct archiveEntry
    {
        juce::String name;
        bool enciphered;
        int size;
        int offset;
    };

    void openFile (const juce::String& path);
    bool readIndex (juce::InputStream& stream);
    bool readEntry (size_t index, juce::MemoryBlock& data) const;

    juce::String archivePath;
    int version = -1;
    juce::uint32 seedA = 0, seedB = 0;
    std::vector<archiveEntry> entries;
    double scale = 1.0;
    const jSimpleArchive* next = nullptr;
    std::unique_ptr<jSimpleArchive> ownedNext;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jSimpleArchive)
};

/** Opens the folder of that path, else the archive path + ".sa", else the path itself as an archive; null when there is
    none. The next archive is borrowed. */
std::unique_ptr<jSimpleArchive> openArchiveOrFolder (const juce::String& path, const jSimpleArchive* next = nullptr);

/** Multiplies the positions and sizes in a skin's XML, children included. */
void scaleXmlGeometry (double factor, juce::XmlElement& xml);
