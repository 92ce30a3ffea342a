/*
 * Decodes the first Vorbis recording of an Ogg file with libvorbis. Pages from OggPages go into an
 * ogg stream, which yields packets; the first three are headers, and the third is checked before
 * libvorbis builds tables from it. A VorbisDecoder runs forward once, so the reader uses one to
 * measure the length and then makes a fresh one for the sound. Both read the same input, which
 * restart() therefore has to put back first.
 */
#include "audio/vorbisformat.h"

#include <algorithm>
#include <cmath>

#include <vorbis/codec.h>

#include "audio/forwardreader.h"
#include "audio/oggpages.h"
#include "audio/openreader.h"

namespace
{

/** Whether the tables that the third packet of a file describes are of a usual size. */
bool hasUsualTables (const ogg_packet& setup)
{
    // The packet is walked bit by bit without storing any table. Each field has to be skipped at
    // its exact width, or the mark of the next table would not be found. Past the end of the
    // packet, oggpack_read gives -1.
    constexpr double mostValues = 1 << 18; // three times what six channels take
    constexpr int nameBytes = 7, tableMark = 0x564342;
    oggpack_buffer bits;
    oggpack_readinit (&bits, setup.packet + nameBytes, static_cast<int> (std::max (0L, setup.bytes - nameBytes)));
    const auto read = [&bits] (int count) { return oggpack_read (&bits, count); };
    const auto countBits = [] (long x)
    {
        int count = 0;
        for (; x > 0; x >>= 1)
            ++count;
        return count;
    };

    double values = 0;
    // The number is stored less one: 0 means one table.
    for (long tables = read (8) + 1; tables > 0; --tables)
    {
        const bool isTable = read (24) == tableMark;
        const long dimensions = read (16), entries = read (24);
        // The sum runs over all tables: 6561 entries of 8 dimensions are 52488 values, and five
        // such tables exceed the limit of 262144. The check stands before the loops below, so it
        // also bounds their length.
        values += static_cast<double> (entries) * static_cast<double> (dimensions);
        if (!isTable || dimensions < 1 || entries < 1 || values > mostValues)
            return false;

        // The lengths of the code words
        if (read (1) == 1)
        {
            read (5);
            // Each number says how many entries in a row share a length, and its width depends on
            // how many are left: 4 bits for 8. A run of 0 makes no progress but uses up bits, so
            // the loop still ends.
            for (long entry = 0, run = 0; entry < entries; entry += run)
                if (run = read (countBits (entries - entry)); run < 0)
                    return false;
        }
        else
        {
            const bool hasGaps = read (1) == 1;
            // With gaps, a bit for each entry tells whether its 5-bit length follows.
            for (long entry = 0; entry < entries; ++entry)
                if (!hasGaps || read (1) == 1)
                    read (5);
        }

        // The values that they stand for
        if (const long kind = read (4); kind > 0)
        {
            read (32);
            read (32);
            const int size = static_cast<int> (read (4)) + 1;
            read (1);
            long count = 1;
            // Kind 1 stores the steps of a grid, the largest count whose power of the dimensions
            // fits the entries: 3 for 81 entries of 4 dimensions, as 4 would need 256. Otherwise
            // each entry has its own values.
            if (kind == 1)
                while (std::pow (count + 1.0, dimensions) <= static_cast<double> (entries))
                    ++count;
            else
                count = entries * dimensions;
            for (; count > 0; --count)
                read (size);
        }
    }

    return true;
}

/** The first recording of an Ogg file that is Vorbis, from its beginning to its end. */
class VorbisDecoder
{
public:
    explicit VorbisDecoder (juce::InputStream& stream) : pages (stream)
    {
        ogg_stream_init (&packets, 0);
        vorbis_info_init (&info);
        vorbis_comment_init (&comment);
        // The synthesis is set up from info, so the headers have to be read first.
        isOpen = readHeaders() && vorbis_synthesis_init (&state, &info) == 0;
        vorbis_block_init (&state, &block);
    }

    ~VorbisDecoder()
    {
        // The block and the state still refer to info, which therefore is cleared after them.
        vorbis_block_clear (&block);
        vorbis_dsp_clear (&state);
        vorbis_comment_clear (&comment);
        vorbis_info_clear (&info);
        ogg_stream_clear (&packets);
    }

    /** Null when there is no such recording. */
    const vorbis_info* getInfo() const { return isOpen ? &info : nullptr; }

    /** The number of samples that follow, which then are read. */
    juce::int64 measureLength()
    {
        juce::int64 decoded = 0, first = -1, last = 0;
        long previous = 0;

        for (ogg_packet packet; readPacket (packet);)
        {
            const long size = vorbis_packet_blocksize (&info, &packet);

            if (size < 0)
                continue;

            // Neighbouring blocks overlap, so a packet completes a quarter of both sizes together:
            // 576 samples for 256 and 2048. The first packet completes none.
            decoded += previous > 0 ? (previous + size) / 4 : 0;
            previous = size;

            if (packet.granulepos >= 0) // the time at the end of a page; the first one may begin late
            {
                last = packet.granulepos;
                // If the first time is 5000 after 4000 decoded samples, the recording begins at
                // 1000; with a last time of 50000 its length is 49000. When more was decoded than
                // the time says, it begins at 0.
                first = first < 0 ? std::max<juce::int64> (0, last - decoded) : first;
            }
        }

        // Without any time the length is 0, and openReader refuses the file.
        return first < 0 ? 0 : std::max<juce::int64> (0, last - first);
    }

    /** Returns the number of the next samples; 0 at the end. */
    int decodeBlock()
    {
        // Hands back the samples of the previous call, which getBlock() pointed to until now.
        vorbis_synthesis_read (&state, blockLength);

        // Asks for finished samples before reading on, as one packet may give none. Packets that
        // can't be decoded are passed over.
        for (ogg_packet packet; (blockLength = vorbis_synthesis_pcmout (&state, &samples)) == 0 && readPacket (packet);)
            if (vorbis_synthesis (&block, &packet) == 0)
                vorbis_synthesis_blockin (&state, &block);

        return blockLength;
    }

    const float* getBlock (int channel) const { return samples[channel]; }

private:
    bool readHeaders()
    {
        ogg_page page;
        ogg_packet packet;

        // All streams of an Ogg file begin before any of them goes on. The loop tries one
        // beginning after the other until a first packet is a Vorbis header, and gives up at the
        // first page that begins nothing.
        do
        {
            if (!pages.read (page) || !ogg_page_bos (&page))
                return false;
            ogg_stream_reset_serialno (&packets, ogg_page_serialno (&page));
            ogg_stream_pagein (&packets, &page);
        } while (ogg_stream_packetout (&packets, &packet) != 1 ||
                 vorbis_synthesis_headerin (&info, &comment, &packet) != 0);

        // The order matters: the comments, then the tables, which are checked before libvorbis
        // sees them.
        return readPacket (packet) && vorbis_synthesis_headerin (&info, &comment, &packet) == 0 &&
               readPacket (packet) && hasUsualTables (packet) &&
               vorbis_synthesis_headerin (&info, &comment, &packet) == 0;
    }

    bool readPacket (ogg_packet& packet)
    {
        for (int result = 0; (result = ogg_stream_packetout (&packets, &packet)) != 1;)
        {
            if (result < 0) // something is missing
                continue;

            ogg_page page;

            // Pages of other streams, such as a picture beside the sound, are passed over.
            do
            {
                if (hasEnded || !pages.read (page))
                    return false;
            } while (ogg_page_serialno (&page) != packets.serialno);

            // Packets of the last page still come out, because the flag is looked at when another
            // page is needed. A recording that follows is not read.
            hasEnded = ogg_page_eos (&page) != 0;
            ogg_stream_pagein (&packets, &page);
        }

        return true;
    }

    OggPages pages;
    ogg_stream_state packets{};
    vorbis_info info{};
    vorbis_comment comment{};
    vorbis_dsp_state state{};
    vorbis_block block{};
    bool isOpen = false, hasEnded = false;
    float** samples = nullptr;
    int blockLength = 0;
};

class VorbisReader : public ForwardReader
{
public:
    VorbisReader (juce::InputStream* stream, const juce::String& name)
        : ForwardReader (stream, name), fileStart (stream->getPosition())
    {
        restart();

        if (const auto* const info = decoder->getInfo())
        {
            sampleRate = static_cast<double> (info->rate);
            numChannels = static_cast<unsigned int> (info->channels);
            bitsPerSample = 32;
            usesFloatingPointData = true;
            // Measuring uses up the decoder, hence the second restart().
            lengthInSamples = decoder->measureLength();
            restart();
        }
    }

private:
    void restart() override
    {
        // Has to come first, as the constructor of the decoder already reads the headers.
        input->setPosition (fileStart);
        decoder = std::make_unique<VorbisDecoder> (*input);
    }

    int decodeBlock() override { return decoder->decodeBlock(); }

    const int* getBlock (int channel) const override
    {
        return reinterpret_cast<const int*> (decoder->getBlock (channel));
    }

    const juce::int64 fileStart;
    std::unique_ptr<VorbisDecoder> decoder;
};

} // namespace

juce::AudioFormatReader* SafeVorbisFormat::createReaderFor (juce::InputStream* stream, bool deleteStreamIfOpeningFails)
{
    return openReader<VorbisReader> (stream, getFormatName(), deleteStreamIfOpeningFails);
}
