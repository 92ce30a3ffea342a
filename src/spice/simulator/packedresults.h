/*
 * Turns the records of a run into a flat row of bytes and back. The same passResults() serves both
 * ways: each value is appended when writing and overwritten when reading, so both follow one
 * order. The bytes name no fields or types, which makes that order the format: bytes written
 * before a change to it no longer fit. Ask wereWhole() before using a record that was read.
 */
#pragma once

#include "spice/simulator/simulatorrecords.h"

#include <cmath>

/** The results of a run as bytes. A record names them once, in passResults(), for writing and for reading. */
class PackedResults
{
public:
    using Bytes = std::vector<char>;

    PackedResults() = default;
    explicit PackedResults (const Bytes& written) : bytes (written), isReading (true) {}

    const Bytes& getBytes() const { return bytes; }

    /** False when the bytes weren't those of such a record. */
    bool wereWhole() const { return isWhole && position == bytes.size(); }

    void operator() (double& value)
    {
        pass (&value, sizeof (value));
        /* Reading a NaN or an infinity spoils the record, while writing lets it through: such an
           answer is stored but doesn't count as whole later. */
        isWhole = isWhole && (!isReading || std::isfinite (value));
    }
    void operator() (std::complex<double>& value)
    {
        double parts[]{ value.real(), value.imag() };
        (*this) (parts[0]);
        (*this) (parts[1]);
        value = { parts[0], parts[1] };
    }
    void operator() (spiceNamedValue& entry)
    {
        const auto* const text = entry.name.toRawUTF8();
        std::vector<char> name (text, text + entry.name.getNumBytesAsUTF8());
        (*this) (name);
        entry.name = juce::String (name.data(), name.size());
        (*this) (entry.value);
    }
    void operator() (spicePhaserSweep::Point& point)
    {
        for (auto* value : { &point.position, &point.corner, &point.resistance })
            (*this) (*value);
    }
    void operator() (char& letter) { pass (&letter, 1); }

    template <class Item>
    void operator() (std::vector<Item>& list)
    {
        auto size = juce::uint32 (list.size());
        pass (&size, sizeof (size));
        /* An item takes at least one byte, so a count above the bytes left is damage. Checked
           before resize(), or a broken count could ask for gigabytes. */
        isWhole = isWhole && (!isReading || size <= bytes.size() - position);
        list.resize (isWhole ? size : 0);
        for (auto& item : list)
            (*this) (item);
    }

private:
    /* Once a value doesn't fit, isWhole stays false and later values keep what they held. The
       position never passes the end, so the subtraction can't wrap around. */
    void pass (void* value, size_t size)
    {
        auto* const start = static_cast<char*> (value);
        if (!isReading)
            bytes.insert (bytes.end(), start, start + size);
        else if (isWhole = isWhole && size <= bytes.size() - position; isWhole)
            std::copy_n (bytes.begin() + std::ptrdiff_t (position), size, start);
        else
            return;
        position += size;
    }

    Bytes bytes;
    size_t position = 0;
    bool isReading = false, isWhole = true;
};

inline void passResults (PackedResults& pass, std::vector<spiceNamedValue>& operatingPoint) { pass (operatingPoint); }
/* The test frequency isn't stored: it belongs to the question, and the reader's record has it
   already. */
inline void passResults (PackedResults& pass, spiceOutputImpedanceRequest& request) { pass (request.impedance); }
inline void passResults (PackedResults& pass, spicePhaserSweep& sweep) { pass (sweep.points); }

inline void passResults (PackedResults& pass, spiceDcSweep& sweep)
{
    for (auto* list :
         { &sweep.inputs, &sweep.outputsA, &sweep.outputsB, &sweep.dcInputs, &sweep.dcOutputs, &sweep.cathodes })
        pass (*list);
    pass (sweep.derivatives);
}

inline void passResults (PackedResults& pass, std::pair<spiceAcResult, spicePoleZeroResult>& found)
{
    pass (found.first.frequencies);
    /* No number of paths is written, so the reader's record must have as many as the writer's had. */
    for (auto& path : found.first.paths)
        pass (path.responses);
    for (auto& path : found.second.paths)
    {
        pass (path.poles);
        pass (path.zeros);
    }
}
