/*
 * Writes records as a frame, the tree's bytes and the raw bytes, one after the other, and reads
 * them back. The writer serializes all trees first, because each frame tells how many bytes follow
 * its record. The reader compares the checksum before it parses a tree, and learns from the last
 * frame whether the end is missing.
 */
#include "storage/presetblocks.h"

#include "storage/valuetreefile.h"

namespace
{
constexpr int frameMagic = 0x31425643; // "CVB1"
// The mark, the id, then tree size, data size, checksum and the count of following bytes: 36 in
// all.
constexpr int frameSize = 4 + 16 + 4 * 4;

juce::uint32 computeChecksum (const juce::MemoryBlock& tree, const juce::MemoryBlock& data)
{
    // FNV-1a, run through the tree and on through the raw bytes. The cast keeps bytes from 128 up
    // from being sign-extended where char is signed.
    juce::uint32 sum = 2166136261u;
    for (const auto* part : { &tree, &data })
        for (const char byte : *part)
            sum = (sum ^ (juce::uint8) byte) * 16777619u;
    return sum;
}
} // namespace

void writePresetBlocks (const std::vector<PresetBlock>& blocks, juce::MemoryBlock& destination)
{
    std::vector<juce::MemoryBlock> trees;
    juce::int64 following = 0;
    for (const auto& block : blocks)
    {
        juce::MemoryOutputStream tree;
        if (block.tree.isValid())
            block.tree.writeToStream (tree);
        trees.push_back (tree.getMemoryBlock());
        following += frameSize + (juce::int64) (tree.getDataSize() + block.data.getSize());
    }

    juce::MemoryOutputStream out (destination, true);
    for (size_t i = 0; i < blocks.size(); ++i)
    {
        const auto& data = blocks[i].data;
        // Two records with 10 + 20 and 5 + 0 bytes take 66 and 41, so the count starts at 107. The
        // first frame then says 41 and the last one 0.
        following -= frameSize + (juce::int64) (trees[i].getSize() + data.getSize());

        out.writeInt (frameMagic);
        out.write (blocks[i].id.getRawData(), 16);
        out.writeInt ((int) trees[i].getSize());
        out.writeInt ((int) data.getSize());
        out.writeInt ((int) computeChecksum (trees[i], data));
        out.writeInt ((int) following);
        out.write (trees[i].getData(), trees[i].getSize());
        out.write (data.getData(), data.getSize());
    }
}

PresetFault readPresetBlocks (const juce::MemoryBlock& source, std::vector<PresetBlock>& blocks)
{
    juce::MemoryInputStream in (source, false);
    juce::int64 following = 0;

    while (!in.isExhausted())
    {
        if (in.getNumBytesRemaining() < frameSize)
            return PresetFault::tooShort;
        if (in.readInt() != frameMagic)
            return PresetFault::foreign;

        PresetBlock block;
        juce::uint8 id[16];
        in.read (id, 16);
        block.id = juce::Uuid (id);
        const int treeSize = in.readInt(), dataSize = in.readInt();
        const auto checksum = (juce::uint32) in.readInt();
        following = in.readInt();

        juce::MemoryBlock tree;
        if (treeSize < 0 || treeSize > in.getNumBytesRemaining())
            return PresetFault::damagedTree;
        in.readIntoMemoryBlock (tree, treeSize);
        if (dataSize < 0 || dataSize > in.getNumBytesRemaining())
            return PresetFault::damagedData;
        in.readIntoMemoryBlock (block.data, dataSize);
        if (computeChecksum (tree, block.data) != checksum)
            return PresetFault::damagedTree;

        block.tree = readValueTree (tree);
        if (!block.tree.isValid() && tree != writeValueTree ({}))
            return PresetFault::damagedTree;
        blocks.push_back (std::move (block));
    }
    // Only the last frame's count matters here. If the second of two records is gone, the first
    // still announces its bytes, so the count isn't 0. An empty source never enters the loop and
    // passes.
    return following == 0 ? PresetFault::none : PresetFault::incomplete;
}
