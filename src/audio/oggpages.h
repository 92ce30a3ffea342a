#pragma once

#include <juce_core/juce_core.h>
#include <ogg/ogg.h>

/** The pages of an Ogg file, one after the other. */
class OggPages
{
public:
    explicit OggPages (juce::InputStream& stream) : file (stream) { ogg_sync_init (&state); }
    ~OggPages() { ogg_sync_clear (&state); }

    /** The page stays until the next one is read. False at the end. */
    bool read (ogg_page& page)
    {
        constexpr int blockSize = 4096, longestPreface = 1 << 16;

        while (ogg_sync_pageout (&state, &page) != 1)
        {
            const int count =
                hasPages || bytesRead < longestPreface ? file.read (ogg_sync_buffer (&state, blockSize), blockSize) : 0;

            if (count <= 0)
                return false;

            ogg_sync_wrote (&state, count);
            bytesRead += count;
        }

        return hasPages = true;
    }

private:
    juce::InputStream& file;
    ogg_sync_state state{};
    juce::int64 bytesRead = 0;
    bool hasPages = false;
};
