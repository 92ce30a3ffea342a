#pragma once

#include "common/jlog/jlog.h"
#include <array>

/** One message to the log window, byte for byte. */
struct jLogRecord
{
    juce::int32 length = 548;
    std::array<char, 4> tag{ 't', 'e', 'x', 't' };
    juce::uint32 sequence = 0;
    juce::int32 reserved1 = 0;
    juce::int32 depth = 0; ///< of scopes in the thread
    juce::int32 line = -1; ///< of the source; -1 for none
    LogKind kind = LogKind::note;
    std::array<char, 256> text{}; ///< UTF-8, with its zero
    std::array<char, 254> file{}; ///< without a zero when it is full
    std::array<char, 2> reserved2{};
    std::array<char, 8> thread{};

    template <size_t size>
    static void write (std::array<char, size>& field, const juce::String& value)
    {
        value.copyToUTF8 (field.data(), size); // never half a letter
    }
};
static_assert (sizeof (jLogRecord) == 548);
