/*
 * Finds cabinets, microphones and impulse files by the names that presets give, and steps through
 * them. Names go through `resolveInSharedFolder`, whose empty result is treated as "no such item"
 * throughout. `getFolder` gives the folder that `openItem` and `stepItem` work in; an opened
 * microphone then yields its `Hearing`, which `findRecording` uses to choose among the entries of
 * an opened cabinet. The functions keep no state between calls.
 */
#include "models/cabinet/cabinetlibrary.h"

#include <algorithm>

#include "common/numbers.h"
#include "common/readfile.h"
#include "common/safepaths.h"
#include "storage/archivefilestream.h"
#include "storage/sharedfolder.h"

namespace cabinetLibrary
{
namespace
{

/** Presets keep the names that items had when they were saved. */
juce::String withTodaysName (juce::String name, Kind kind)
{
    // Comes before the renaming below, which therefore sees names without the umlaut.
    if (kind == Kind::cabinet)
        name = name.replace (juce::String::fromUTF8 ("ä"), "a");

    for (const auto* maker : { "Neumann ", "Royer ", "Shure " })
        name = name.replace (maker, "", true);

    // Case is ignored: a cabinet "early tq47" becomes "tq47 Prototype", a microphone "Room (lowcut
    // m)" becomes "Room (M)".
    return kind == Kind::cabinet
               ? name.replace ("80'S tq47", "tq47 Prototype", true).replace ("Early tq47", "tq47 Prototype", true)
               : name.replace ("(Lowcut M)", "(M)", true).replace ("No Mike", "No Mic", true);
}

std::unique_ptr<jSimpleArchive> openByName (const juce::File& folder, const juce::String& name)
{
    // A name without its extension may be written in another case than the file.
    for (const auto& candidate : { name, name + ".sa" })
    {
        const auto file = resolveInSharedFolder (folder, candidate);

        // A name that leads back to the folder itself must not open the whole library as one item.
        if (file != juce::File() && file != folder)
            if (auto item = openArchiveOrFolder (file.getFullPathName()))
                return item;
    }

    return nullptr;
}

// Ignores case. A name without ".sa" comes back whole, so names with and without it can be
// compared.
juce::String withoutExtension (const juce::String& name) { return name.upToLastOccurrenceOf (".sa", false, true); }

// Looks at files directly in the folder, not below it. They are sorted because a directory search
// promises no order, and stepping needs the same one at each call.
juce::Array<juce::File> listFiles (const juce::File& folder, const juce::String& wildcard)
{
    auto files = folder.findChildFiles (juce::File::findFiles, false, wildcard);
    std::sort (files.begin(), files.end(),
               [] (const auto& a, const auto& b) { return a.getFileName().compareIgnoreCase (b.getFileName()) < 0; });
    return files;
}

// Stops at the ends: with 10 items, index 8 and step 5 give 9. The sum has 64 bits so that a huge
// step can't overflow. `count` must be at least 1, or the limits of the clamp would be reversed.
int stepWithin (int index, int step, int count)
{
    return static_cast<int> (std::clamp<juce::int64> (juce::int64 (index) + step, 0, count - 1));
}

template <class Matches>
juce::File stepFrom (const juce::Array<juce::File>& files, int step, Matches&& isCurrent)
{
    const auto* const current = std::find_if (files.begin(), files.end(), isCurrent);

    // An unknown current file has no neighbours. The empty file turns into an empty name in
    // `stepItem` and `stepFile`.
    if (current == files.end())
        return {};

    return files[stepWithin (static_cast<int> (current - files.begin()), step, files.size())];
}

juce::String stepBySortFile (const juce::File& folder, const juce::String& current, int step)
{
    auto lines = juce::StringArray::fromLines (loadText (folder.getChildFile ("sort.txt")));

    // The end of the last line is no item.
    if (lines.size() > 0 && lines[lines.size() - 1].isEmpty())
        lines.remove (lines.size() - 1);

    if (lines.isEmpty())
        return {};

    // A name that isn't in the list counts as the first line, so a step of 1 from it leads to the
    // second.
    int index = 0;

    // Runs backwards so that the first of several equal lines wins.
    for (int i = lines.size(); --i >= 0;)
        if (withoutExtension (lines[i]).equalsIgnoreCase (withoutExtension (current)))
            index = i;

    const auto next = juce::int64 (index) + step;
    return lines[next < 0 ? lines.size() - 1 : next < lines.size() ? static_cast<int> (next) : 0];
}

} // namespace

juce::File getFolder (const juce::String& contentsRoot, Kind kind)
{
    const auto root = resolveInSharedFolder (getSharedFolder(), contentsRoot);
    // An empty root is passed on as it is. With a child name added it would no longer be empty,
    // and `openItem` and `stepItem` couldn't recognise it.
    return root == juce::File() ? root : root.getChildFile (kind == Kind::cabinet ? "cabs" : "mikes");
}

std::unique_ptr<jSimpleArchive> openItem (const juce::File& folder, const juce::String& name, Kind kind)
{
    if (folder == juce::File())
        return nullptr;

    // The name as written goes first, so an item that still bears its old name is found before a
    // renamed one.
    if (auto item = openByName (folder, name))
        return item;

    return openByName (folder, withTodaysName (name, kind));
}

Hearing findHearing (const jSimpleArchive& microphone, bool turnedOffAxis)
{
    const auto meta = microphone.loadXml ("meta.xml", true);
    const auto type = meta != nullptr ? meta->getStringAttribute ("type") : juce::String();

    // An omni microphone hears the same from all sides, so `turnedOffAxis` doesn't matter here.
    if (type.equalsIgnoreCase ("omni"))
        return Hearing::omni;

    if (type.equalsIgnoreCase ("directional"))
        return turnedOffAxis ? Hearing::offAxis : Hearing::onAxis;

    return Hearing::unknown;
}

juce::String findRecording (const jSimpleArchive& cabinet, int number, Hearing hearing)
{
    const auto suffix = hearing == Hearing::omni      ? " omni"
                        : hearing == Hearing::onAxis  ? " onaxis"
                        : hearing == Hearing::offAxis ? " offaxis"
                                                      : "";

    // The way of hearing counts more than the format. For number 3 on axis, "3 onaxis.opus" is
    // taken before "3.wav". For an unknown hearing the suffix is empty and both rounds look for
    // the same names.
    for (const auto& name : { juce::String (number) + suffix, juce::String (number) })
        for (const auto* extension : { ".wav", ".ogg", ".opus" })
            if (cabinet.fileExists (name + extension))
                return name + extension;

    return {};
}

std::optional<CabinetMeta> readMeta (const jSimpleArchive& cabinet, int recording, bool withHorn)
{
    const auto root = cabinet.loadXml ("meta.xml", true);

    if (root == nullptr)
        return {};

    CabinetMeta meta;
    meta.speakerImpedance = root->getStringAttribute (withHorn ? "SpeakerImpedanceGen2_horn" : "SpeakerImpedanceGen2");
    meta.postFilters = juce::StringArray::fromTokens (root->getStringAttribute ("postfilters"), ",", "");

    for (const auto* element : root->getChildWithTagNameIterator ("recording"))
    {
        // An element without a number counts as -1. The first match ends the loop, so later
        // elements with the same number are ignored.
        if (element->getIntAttribute ("number", -1) != recording)
            continue;

        meta.hasRecording = true;
        meta.hasPosition = element->hasAttribute ("pos");

        if (meta.hasPosition)
        {
            // Trimmed because y is what follows the last space: "60" in "30 60", but nothing if a
            // space came after it.
            const auto position = element->getStringAttribute ("pos").trim();
            meta.x = readFiniteNumber (position).value_or (0);
            meta.y = readFiniteNumber (position.fromLastOccurrenceOf (" ", false, false)).value_or (0);
            // Read only together with a position; otherwise the distance stays 0.
            meta.extraDistance = readFiniteNumber (element->getStringAttribute ("distance")).value_or (0);
        }

        break;
    }

    return meta;
}

bool reportMissingImpulse (II_module& module, const juce::String& name)
{
    const auto file = resolveInSharedFolder (getSharedFolder(), name);

    // An empty name means that no impulse was chosen, which is nothing to report. So false alone
    // doesn't prove that there is a file to load.
    if (name.isEmpty() || (file != juce::File() && archiveFileStream().open (file.getFullPathName())))
        return false;

    module.reportMissing ("the impulse " + name.quoted());
    return true;
}

juce::String stepItem (const juce::File& folder, const juce::String& current, int step)
{
    if (folder == juce::File())
        return {};

    const auto sorted = stepBySortFile (folder, current, step);

    if (sorted.isNotEmpty())
        return sorted;

    // Reached when "sort.txt" gives no name. Here the ends hold: a step of 1 from the last item
    // gives that item again.
    return stepFrom (listFiles (folder, "*.sa"), step,
                     [&] (const juce::File& file)
                     { return file.getFileNameWithoutExtension().equalsIgnoreCase (current); })
        .getFileNameWithoutExtension();
}

juce::String stepFile (const juce::File& root, const juce::String& current, int step)
{
    const auto file = resolveInSharedFolder (root, current);

    if (file == juce::File())
        return {};

    const auto next = stepFrom (listFiles (file.getParentDirectory(), "*"), step,
                                [&] (const juce::File& candidate)
                                { return candidate.getFileName().equalsIgnoreCase (file.getFileName()); });
    // Relative paths have backslashes on Windows; with slashes a stored name reads the same on
    // each system.
    return next == juce::File() ? juce::String() : next.getRelativePathFrom (root).replaceCharacter ('\\', '/');
}

} // namespace cabinetLibrary
