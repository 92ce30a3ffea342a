/*
 * Turns bytes in JUCE's binary tree format into a value tree, without trusting sizes and counts in
 * them. Reading goes down recursively through names, properties and children, all from one stream.
 * One flag, isBeyondReason, is shared by all levels: once set, the loops end and read() throws
 * away even what was read. Data that merely stops too early doesn't set it, so the part before the
 * end is kept.
 */
#include "storage/valuetreefile.h"

#include "common/foreignnames.h"
#include "common/foreigntext.h"
#include "common/readfile.h"

#include <algorithm>

namespace
{
/** Reads what is there of a tree that ends too early. Trees beyond what any preset has are damaged as a whole: each
    level costs stack, and each property of a node makes the next one slower. */
class TreeReader
{
public:
    // The stream refers to the caller's bytes without copying them, so the block must outlive the
    // reader.
    explicit TreeReader (const juce::MemoryBlock& data) : input (data, false) {}

    juce::ValueTree read()
    {
        const auto tree = readTree (0);
        return isBeyondReason ? juce::ValueTree() : tree;
    }

private:
    static constexpr int deepestLevel = 200, mostProperties = 10000;

    // Checked before each element, so a huge count in a short file ends with the bytes and not
    // with the count.
    bool goesOn() const { return !isBeyondReason && !input.isExhausted(); }

    juce::String readName()
    {
        const auto name = readForeignText (input.readString());
        isBeyondReason |= !names.add (name);
        return isBeyondReason ? juce::String() : name;
    }

    juce::var readValue (int level)
    {
        constexpr char arrayMarker = 7;

        // A value starts with its size in bytes, which counts the type marker too. The position is
        // kept because values other than arrays are read again from here.
        const auto start = input.getPosition();
        const auto numBytes = input.readCompressedInt();
        if (numBytes <= 0)
            return {};

        const auto end = input.getPosition() + numBytes;
        if (end > input.getTotalLength())
        {
            // Moving to the end makes goesOn() false, so every loop above stops and what came
            // before the cut stays.
            input.setPosition (input.getTotalLength());
            return {};
        }

        // Only arrays are taken apart here, as JUCE's own reader would follow nested ones without
        // a limit on depth.
        if (input.readByte() != arrayMarker)
        {
            input.setPosition (start);
            const auto value = juce::var::readFromStream (input);
            return value.isString() ? juce::var (readForeignText (value.toString())) : value;
        }

        isBeyondReason |= level > deepestLevel;
        juce::Array<juce::var> elements;
        for (int i = input.readCompressedInt(); i > 0 && goesOn(); --i)
            elements.add (readValue (level + 1));

        // Never back, whatever size the array gives itself: nested ones would be read over and over.
        input.setPosition (std::max (end, input.getPosition()));
        return elements;
    }

    juce::ValueTree readTree (int level)
    {
        // At level 201 the flag is set, readName() then returns an empty name, and the recursion
        // turns back before reading more.
        isBeyondReason |= level > deepestLevel;
        const auto type = readName();
        if (type.isEmpty())
            return {};

        juce::ValueTree tree (type);
        const int numProperties = input.readCompressedInt();
        isBeyondReason |= numProperties > mostProperties;
        for (int i = numProperties; i > 0 && goesOn(); --i)
            if (const auto name = readName(); name.isNotEmpty())
                tree.setProperty (name, readValue (level + 1), nullptr);

        for (int i = input.readCompressedInt(); i > 0 && goesOn(); --i)
        {
            const auto child = readTree (level + 1);
            if (!child.isValid())
                break;
            tree.appendChild (child, nullptr);
        }
        return tree;
    }

    // Mutable because goesOn() is const, but JUCE's isExhausted() is not.
    mutable juce::MemoryInputStream input;
    ForeignNames names;
    bool isBeyondReason = false;
};
} // namespace

juce::ValueTree readValueTree (const juce::MemoryBlock& data) { return TreeReader (data).read(); }

juce::ValueTree readValueTree (const juce::File& file)
{
    juce::MemoryBlock data;
    // A file that can't be loaded gives the same invalid tree as one beyond the limits.
    return loadFile (file, data) ? readValueTree (data) : juce::ValueTree();
}

juce::MemoryBlock writeValueTree (const juce::ValueTree& tree)
{
    juce::MemoryOutputStream output;
    tree.writeToStream (output);
    return output.getMemoryBlock();
}
