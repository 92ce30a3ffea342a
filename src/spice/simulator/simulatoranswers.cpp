/*
 * Remembers packed answers under the MD5 of their question, in two stores: one loaded from a file
 * at the start, one for what is found later. A search tries the loaded one first. The constructor
 * reads entries just as write() lays them out, as key, size and bytes, so the two must change
 * together.
 */
#include "spice/simulator/simulatoranswers.h"

#include "common/atomicfile.h"
#include "common/readfile.h"
#include "storage/sharedfolder.h"

#include <juce_cryptography/juce_cryptography.h>

SimulatorAnswers& SimulatorAnswers::getInstance()
{
    static SimulatorAnswers answers (getSharedFolder()); // which is known before the first module is
    return answers;
}

SimulatorAnswers::SimulatorAnswers (const juce::File& dataFolder)
    : file (dataFolder == juce::File() ? dataFolder : dataFolder.getChildFile ("modules/answers.dat"))
{
    juce::MemoryBlock data;
    loadFile (file, data);
    juce::MemoryInputStream stream (data, false);
    while (!stream.isExhausted())
    {
        const auto key = stream.readString();
        const auto size = stream.readInt();
        // A size that can't be true ends the loading, since the start of the next entry is unknown
        // then. Entries before it stay.
        if (size < 0 || size > stream.getNumBytesRemaining())
            break;
        PackedResults::Bytes bytes ((size_t) size);
        stream.read (bytes.data(), size);
        ofModules.emplace (key, std::move (bytes));
    }
}

juce::String SimulatorAnswers::getKey (const juce::String& question)
{
    return juce::MD5 (question.toUTF8()).toHexString();
}

std::optional<PackedResults::Bytes> SimulatorAnswers::findBytes (const juce::String& question)
{
    const auto key = getKey (question);
    // Needs no lock, because this map changes only in the constructor.
    if (const auto known = ofModules.find (key); known != ofModules.end())
        return known->second;
    return found.find (key);
}

juce::Result SimulatorAnswers::write() const
{
    juce::MemoryOutputStream stream;
    found.forEach (
        [&] (const juce::String& key, const PackedResults::Bytes& bytes)
        {
            stream.writeString (key);
            stream.writeInt ((int) bytes.size());
            stream.write (bytes.data(), bytes.size());
        });
    return writeFileAtomically (file, stream.getMemoryBlock());
}
