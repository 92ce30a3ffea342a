#include "storage/valuetreefile.h"

#include "storage/foreigntext.h"

#include <algorithm>

namespace
{
/** Deeper trees than any preset has; each level costs stack. */
constexpr int deepestLevel = 200;

juce::var readValue (juce::MemoryInputStream& input, int level)
{
    constexpr char arrayMarker = 7;

    const auto start = input.getPosition();
    const auto numBytes = input.readCompressedInt();
    if (numBytes <= 0)
        return {};

    const auto end = input.getPosition() + numBytes;
    if (end > input.getTotalLength())
    {
        input.setPosition (input.getTotalLength());
        return {};
    }

    if (input.readByte() != arrayMarker)
    {
        input.setPosition (start);
        const auto value = juce::var::readFromStream (input);
        return value.isString() ? juce::var (readForeignText (value.toString())) : value;
    }

    juce::Array<juce::var> elements;
    for (int i = input.readCompressedInt(); i > 0 && !input.isExhausted() && level < deepestLevel; --i)
        elements.add (readValue (input, level + 1));

    // Never back, whatever size the array gives itself: nested ones would be read over and over.
    input.setPosition (std::max (end, input.getPosition()));
    return elements;
}

juce::ValueTree readTree (juce::MemoryInputStream& input, int level)
{
    const auto type = readForeignText (input.readString());
    if (type.isEmpty() || level > deepestLevel)
        return {};

    juce::ValueTree tree (type);
    for (int i = input.readCompressedInt(); i > 0 && !input.isExhausted(); --i)
    {
        const auto name = readForeignText (input.readString());
        if (name.isNotEmpty())
            tree.setProperty (name, readValue (input, level + 1), nullptr);
    }

    for (int i = input.readCompressedInt(); i > 0 && !input.isExhausted(); --i)
    {
        const auto child = readTree (input, level + 1);
        if (!child.isValid())
            break;
        tree.appendChild (child, nullptr);
    }
    return tree;
}
} // namespace

juce::ValueTree readValueTree (const juce::MemoryBlock& data)
{
    juce::MemoryInputStream input (data, false);
    return readTree (input, 0);
}

juce::ValueTree readValueTree (const juce::File& file)
{
    juce::MemoryBlock data;
    return file.existsAsFile() && file.loadFileAsData (data) ? readValueTree (data) : juce::ValueTree();
}

juce::MemoryBlock writeValueTree (const juce::ValueTree& tree)
{
    juce::MemoryOutputStream output;
    tree.writeToStream (output);
    return output.getMemoryBlock();
}
