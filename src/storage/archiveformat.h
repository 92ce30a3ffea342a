#pragma once

#include <juce_core/juce_core.h>

/** The layout of content archives, as their reader and writer share it. Integers are 32 bits, little-endian. */
namespace archiveformat
{
/** Version and entry count. */
constexpr int preambleSize = 8;

/** Key id, signature, digest and the two seeds of the entry cipher stand between the preamble and the entry table. */
constexpr int headerSize = 156;
constexpr int headerSizeOfVersion2 = 148;
constexpr int signatureOffset = 4, signatureSize = 128;
constexpr int digestOffset = signatureOffset + signatureSize;
constexpr int seedsOffset = digestOffset + 16;

/** An entry's name, then whether it is enciphered, its size and its offset in the file. */
constexpr int nameSize = 60, longNameSize = 252;
constexpr int recordTail = 12;

constexpr int getNameSize (int version) { return version == 3 ? longNameSize : nameSize; }
constexpr int getRecordSize (int version) { return getNameSize (version) + recordTail; }

/** Enciphers or deciphers an entry in place. It keeps texts from plain view, no more: every program knows the key. */
void cipherArchiveEntry (void* data, size_t size, juce::uint32 seedA, juce::uint32 seedB, int entryIndex);
} // namespace archiveformat
