/*
 * Checks how simulator results are packed into bytes and kept in the data folder. The same
 * passResults call writes a record into an empty PackedResults and reads it from one made of
 * bytes, so both directions share one order of fields. Whoever reads must ask wereWhole
 * afterwards, since damaged bytes still yield a record.
 */
#include "spice/simulator/simulatoranswers.h"

#include "storage/sharedfolder.h"

#include <gtest/gtest.h>

namespace
{
template <class Record>
Record read (const PackedResults::Bytes& bytes, bool& isWhole)
{
    Record record;
    PackedResults results (bytes);
    passResults (results, record);
    isWhole = results.wereWhole();
    return record;
}
} // namespace

TEST (PackedResults, ComeBackToTheLastBitOrNotAtAll)
{
    spiceDcSweep sweep;
    // Values without a short decimal form and a very large one, which a detour through text could
    // change.
    sweep.inputs = { -1, 0.1, 1e300 };
    sweep.outputsA = { 1.0 / 3 };
    sweep.derivatives = { { "dVouta", -39.65 }, { "dIr4", 0 } };
    PackedResults written;
    passResults (written, sweep);

    bool isWhole = false;
    const auto known = read<spiceDcSweep> (written.getBytes(), isWhole);
    EXPECT_TRUE (isWhole);
    EXPECT_EQ (known.inputs, sweep.inputs);
    EXPECT_EQ (known.outputsA, sweep.outputsA);
    ASSERT_EQ (known.derivatives.size(), 2u);
    EXPECT_EQ (known.derivatives[0].name, "dVouta");
    EXPECT_EQ (known.derivatives[0].value, -39.65);

    auto damaged = written.getBytes();
    // Cuts the data at each possible length, from nothing to one byte short.
    for (size_t i = 0; i < damaged.size(); ++i)
    {
        auto shorter = damaged;
        shorter.resize (i);
        read<spiceDcSweep> (shorter, isWhole);
        EXPECT_FALSE (isWhole) << i;
    }
    std::fill_n (damaged.begin(), 4, char (0x7f)); // a list of two thousand million numbers
    read<spiceDcSweep> (damaged, isWhole);
    EXPECT_FALSE (isWhole);
}

/** What one process writes into the data folder, the next one knows. */
TEST (SimulatorAnswers, TravelWithTheDataFolder)
{
    const juce::TemporaryFile folder;
    const auto data = folder.getFile(), file = data.getChildFile ("modules/answers.dat");
    SimulatorAnswers first (data);
    first.keep ("R1 = 1k?", std::vector<spiceNamedValue>{ { "Vouta", 5 } });
    ASSERT_TRUE (first.write().wasOk());

    std::vector<spiceNamedValue> results;
    // Made after the write, so it can know the answer only from the folder.
    SimulatorAnswers second (data);
    ASSERT_TRUE (second.find ("R1 = 1k?", results));
    EXPECT_EQ (results[0].value, 5);
    EXPECT_FALSE (second.find ("R1 = 2k?", results));

    juce::MemoryBlock bytes;
    file.loadFileAsData (bytes);
    file.replaceWithData (bytes.getData(), bytes.getSize() - 1);
    EXPECT_FALSE (SimulatorAnswers (data).find ("R1 = 1k?", results)) << "half an answer";
    // The temporary file deletes a plain file or an empty folder, but not one with contents, so
    // the tree is removed here.
    data.deleteRecursively();
}
