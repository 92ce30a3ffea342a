/*
 * Sends value trees through their XML and binary forms and checks that values and types come back.
 * makeTree supplies the sample for the round trips, and areEqual compares two trees by the bytes
 * they are written as. The later tests read damaged or oversized data: damage inside a tree leaves
 * what could be read, while a tree that is too deep or too large comes back invalid.
 */
#include "common/foreignxml.h"
#include "storage/valuetreefile.h"
#include "storage/valuetreexml.h"

#include <gtest/gtest.h>

namespace
{
juce::ValueTree makeTree()
{
    juce::ValueTree tree ("module"), circuit ("circuit");
    // Some names announce their type by the first letter, as iSync does, and some contradict it,
    // as iHalf with 0.5 and iText with a string. "text:aha" and "int:5" are plain strings that
    // look like a value with its type written before it.
    const std::pair<const char*, juce::var> values[] = {
        { "iSync", 3 },         { "bEnabled", true },
        { "fGain", 0.1 },       { "cName", "Bright" },
        { "suid", 7 },          { "date", "140618" },
        { "big", 1ll << 40 },   { "iHalf", 0.5 },
        { "on", false },        { "iText", "4" },
        { "note", "text:aha" }, { "odd", "int:5" },
        { "fWhole", 2.0 },      { "raw", juce::MemoryBlock ("\0\1\2", 3) },
    };
    for (const auto& [name, value] : values)
        circuit.setProperty (name, value, nullptr);
    tree.appendChild (circuit, nullptr);
    return tree;
}

bool areEqual (const juce::ValueTree& a, const juce::ValueTree& b) { return writeValueTree (a) == writeValueTree (b); }
} // namespace

TEST (ValueTreeXml, EveryValueKeepsItsType)
{
    const auto tree = makeTree();
    const auto xml = valueTreeToXml (tree);
    ASSERT_NE (xml, nullptr);
    EXPECT_TRUE (areEqual (valueTreeFromXml (*parseForeignXml (xml->toString())), tree)) << xml->toString();

    const auto* circuit = xml->getChildElement (0);
    EXPECT_EQ (circuit->getStringAttribute ("iSync"), "3");
    // Nothing in this name tells that it is a whole number, so the type is written with the value.
    // iSync above does without.
    EXPECT_EQ (circuit->getStringAttribute ("suid"), "int:7");
}

TEST (ValueTreeXml, WhatPeopleWriteBecomesNumbers)
{
    const auto tree =
        valueTreeFromXml (*parseForeignXml ("<c iPos='2' bOn='1' R1='4.7e3' instname='12 inch' index='1' gain='+6' "
                                            "name='Infinity'/>"));
    // None of these values names its type. iPos and bOn get theirs from the name, but index
    // becomes a double although it starts with an i. Text that is not wholly a number, such as "12
    // inch", stays a string, and so does "Infinity".
    EXPECT_TRUE (tree["iPos"].isInt());
    EXPECT_TRUE (tree["bOn"].isBool());
    EXPECT_TRUE (tree["R1"].equalsWithSameType (4700.0));
    EXPECT_TRUE (tree["instname"].isString());
    EXPECT_TRUE (tree["index"].isDouble());
    EXPECT_TRUE (tree["gain"].equalsWithSameType (6.0));
    EXPECT_TRUE (tree["name"].isString());
}

TEST (ValueTreeFile, TakesWhatIsThereOfADamagedTree)
{
    auto tree = makeTree();
    tree.setProperty ("list", juce::Array<juce::var>{ 1, juce::Array<juce::var>{ "two" }, 3.0 }, nullptr);
    const auto whole = writeValueTree (tree);
    ASSERT_TRUE (areEqual (readValueTree (whole), tree));

    // The fixed seed gives the same damage in each run, so a failure can be repeated.
    juce::Random random (1);
    for (int i = 0; i < 2000; ++i)
    {
        auto damaged = whole;
        for (int bytes = 0; bytes < 3; ++bytes)
            damaged[random.nextInt ((int) damaged.getSize())] = (char) random.nextInt (256);
        if (i % 3 == 0)
            damaged.setSize ((size_t) random.nextInt ((int) whole.getSize()));
        // The result isn't looked at, as any tree will do: a round passes when reading comes back
        // at all. Every third round has also cut the data to a random length, which may be 0.
        readValueTree (damaged);
    }

    // One name, then 2^31 - 1 children that aren't there.
    const juce::uint8 manyChildren[] = { 'a', 0, 0, 4, 0xff, 0xff, 0xff, 0x7f };
    // After the name come 0 properties, then a count of children in four bytes, lowest first: ff
    // ff ff 7f.
    EXPECT_TRUE (readValueTree (juce::MemoryBlock (manyChildren, sizeof (manyChildren))).isValid());

    // Lists within lists, each longer than the size that it gives.
    juce::MemoryOutputStream lists;
    // A node "a" with one property "l", whose value is the nest of lists that follows.
    lists.write ("a\0\1\1l\0", 6);
    for (int i = 0; i < 60; ++i)
        lists.write ("\1\2\7\1\x7f", 5);
    EXPECT_TRUE (readValueTree (lists.getMemoryBlock()).isValid());
}

TEST (ValueTreeFile, WhatNoPresetHasIsDamagedAsAWhole)
{
    // Writes the bytes directly: nest (3) gives two nodes with one child each and a last one
    // without.
    const auto nest = [] (int levels)
    {
        juce::MemoryOutputStream data;
        for (int i = 1; i < levels; ++i)
            data.write ("a\0\0\1\1", 5); // no properties, one child
        data.write ("a\0\0\0", 4);
        return readValueTree (data.getMemoryBlock());
    };
    EXPECT_TRUE (nest (200).isValid());
    // Reading that calls itself for each level could run out of stack here, so the depth has to be
    // limited.
    EXPECT_FALSE (nest (1000000).isValid());

    const auto fill = [] (int nodes, int properties)
    {
        juce::ValueTree tree ("bank");
        for (int n = 0; n < nodes; ++n)
        {
            juce::ValueTree child ("preset");
            // Numbers run on from node to node, so no name comes twice: with 1000 properties each,
            // the third node starts at p2000.
            for (int i = 0; i < properties; ++i)
                child.setProperty ("p" + juce::String (n * properties + i), i, nullptr);
            tree.appendChild (child, nullptr);
        }
        return readValueTree (writeValueTree (tree)).isValid();
    };
    EXPECT_TRUE (fill (1, 9000));
    EXPECT_FALSE (fill (1, 10001));
    // No node has more than 1000 properties, far below the 9000 that pass above. It is the sum of
    // 20000 over the whole tree that is too much.
    EXPECT_FALSE (fill (20, 1000));
}
