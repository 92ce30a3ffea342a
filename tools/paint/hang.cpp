/*
 * Paints what a folder lacks and clears out what nobody asks for any more. A text file in the
 * folder remembers each painting's key and files; hang reads it, lists the paintings whose key or
 * files no longer match, and lets a group of threads work through that list. Each finished
 * painting is noted under a lock, and the folder is swept only when all threads have ended.
 */
#include "paint/gallery.h"

#include <juce_cryptography/juce_cryptography.h>

#include <atomic>
#include <map>
#include <mutex>
#include <thread>

namespace
{
/** What hangs in the folder already: for each painting the key of what it was made from, and its files. */
class Catalogue
{
public:
    explicit Catalogue (const juce::File& target) : folder (target), file (target.getChildFile ("painted.txt"))
    {
        // A line holds a name, a key and at least one file, split by tabs; shorter ones are passed
        // over. Lines are only appended while painting goes on, so a name can occur twice, and the
        // later line wins.
        juce::StringArray lines;
        file.readLines (lines);
        for (const auto& line : lines)
            if (const auto words = juce::StringArray::fromTokens (line, "\t", {}); words.size() > 2)
                entries[words[0]] = words;
    }

    bool has (const juce::String& name, const juce::String& key) const
    {
        const auto entry = entries.find (name);
        if (entry == entries.end() || entry->second[1] != key)
            return false;
        for (int i = 2; i < entry->second.size(); ++i)
            if (!folder.getChildFile (entry->second[i]).existsAsFile())
                return false;
        return true;
    }

    /** Noted at once, so that an interrupted build goes on where it was. */
    void add (const juce::String& name, const juce::String& key, const juce::StringArray& files)
    {
        auto entry = juce::StringArray{ name, key };
        entry.addArray (files);
        entries[name] = entry;
        file.appendText (entry.joinIntoString ("\t") + "\n");
    }

    // Deletes whatever lies below the folder and isn't listed under one of these names, so the
    // folder must hold nothing else. The list itself goes into the kept set first, or it would be
    // swept away too.
    void keepOnly (const juce::StringArray& names)
    {
        juce::String text;
        std::set<juce::String> kept{ file.getFullPathName() };
        for (const auto& name : names)
        {
            const auto& entry = entries[name];
            text << entry.joinIntoString ("\t") << "\n";
            for (int i = 2; i < entry.size(); ++i)
                kept.insert (folder.getChildFile (entry[i]).getFullPathName());
        }
        file.replaceWithText (text);
        for (const auto& found : folder.findChildFiles (juce::File::findFiles, true))
            if (kept.count (found.getFullPathName()) == 0)
                found.deleteFile();
    }

private:
    juce::File folder, file;
    std::map<juce::String, juce::StringArray> entries;
};
} // namespace

int hang (const Paintings& paintings, const juce::File& target, const juce::String& style)
{
    target.createDirectory();
    Catalogue catalogue (target);

    juce::StringArray names;
    std::vector<std::pair<const Painting*, juce::String>> missing;
    for (const auto& painting : paintings)
    {
        const auto name = painting.folder + "/" + painting.name;
        const auto key = juce::MD5 ((style + painting.description).toUTF8()).toHexString();
        names.add (name);
        if (!catalogue.has (name, key))
            missing.emplace_back (&painting, key);
    }

    // Each thread draws its next index from this counter, so no entry is taken twice. With 3
    // missing and 2 threads, 0, 1 and 2 are painted, and 3 and 4 end the loops.
    std::atomic<size_t> next = 0;
    std::mutex mutex;
    const auto work = [&]
    {
        for (auto i = next++; i < missing.size(); i = next++)
        {
            const auto& [painting, key] = missing[i];
            Gallery gallery (target.getChildFile (painting->folder));
            painting->paint (gallery);

            juce::StringArray files;
            for (const auto& name : gallery.written)
                files.add (painting->folder + "/" + name);
            const std::scoped_lock lock (mutex);
            catalogue.add (painting->folder + "/" + painting->name, key, files);
        }
    };
    std::vector<std::thread> painters;
    // hardware_concurrency may return 0 when the number is unknown, and then nothing would be
    // painted.
    for (unsigned i = 0; i < std::max (1u, std::thread::hardware_concurrency()); ++i)
        painters.emplace_back (work);
    for (auto& one : painters)
        one.join();

    catalogue.keepOnly (names);
    return (int) missing.size();
}
