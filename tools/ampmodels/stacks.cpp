/*
 * Reads the rows of tone networks from a text file, keeps them in one list and makes a solver out
 * of a row on demand. The netlist is looked up by name only in makeSolver, so a row with an
 * unknown one can be read but throws there.
 */
#include "ampmodels/stacks.h"

#include "spice/simulator/simulatordeck.h"
#include "spice/stagesheet.h"

#include <stdexcept>

namespace
{
std::vector<StackRow> rows;

// Takes NAME@TAPER*SCALE+OFFSET, where all after the name may be left out, or NAME=SHARE for a pot
// that stands still. TREBLE@3*0.9+0.05 gives taper 3, scale 0.9 and offset 0.05, so its largest
// share is 0.95.
StackRow::Pot readPot (juce::String text)
{
    StackRow::Pot pot;
    pot.name = text.initialSectionContainingOnly ("ABCDEFGHIJKLMNOPQRSTUVWXYZ_0123456789");
    text = text.substring (pot.name.length());
    if (text.startsWithChar ('@'))
    {
        pot.taper = text.substring (1).getIntValue();
        text = text.substring (1).trimCharactersAtStart ("0123456789");
    }
    if (text.startsWithChar ('='))
    {
        pot.fixed = true;
        pot.scale = 0;
        pot.offset = text.substring (1).getDoubleValue();
        return pot;
    }
    if (text.startsWithChar ('*'))
        pot.scale = text.substring (1).getDoubleValue();
    if (text.containsChar ('+'))
        pot.offset = text.fromFirstOccurrenceOf ("+", false, false).getDoubleValue();
    return pot;
}
} // namespace

int StackRow::getPotLaw (int taper)
{
    // Indexed by the taper, which must be from 0 to 13: taper 4 gives law 8.
    constexpr std::array<int, 14> laws{ 1, 2, 9, 10, 8, 13, 13, 9, 9, 13, 10, 13, 9, 13 };
    return laws[(size_t) taper];
}

void readStackRows (const juce::File& file)
{
    juce::StringArray lines;
    file.readLines (lines);
    for (const auto& line : lines)
    {
        auto words = juce::StringArray::fromTokens (line, " \t", "");
        words.removeEmptyStrings();
        if (words.isEmpty() || line.startsWithChar ('#'))
            continue;

        StackRow row;
        row.id = words[0].getIntValue();
        row.netlist = words[1];
        row.slot = words[2].getIntValue();
        row.gain = words[3].getDoubleValue();
        for (int i = 4; i < words.size(); ++i)
        {
            const auto name = words[i].upToFirstOccurrenceOf ("=", false, false);
            // Only the first equals sign divides, so m=MID=0.5 hands MID=0.5 to readPot and fixes
            // the middle pot.
            const auto value = words[i].fromFirstOccurrenceOf ("=", false, false);
            // The place of the letter is the index of the pot: l is 2, the bass. The length is
            // checked because indexOf would also find tm.
            if (const int pot = juce::String ("tmlx").indexOf (name); name.length() == 1 && pot >= 0)
                row.pots[(size_t) pot] = readPot (value);
            else if (name == "gain1")
            {
                // Shares the last place with x, so the later of the two in a row wins.
                row.pots.back() = readPot (value);
                row.pots.back().followsGain = true;
            }
            else if (name == "wire")
                row.wires.addTokens (value, ",", "");
            else if (name == "without")
                row.without.addTokens (value, ",", "");
            else
                row.values.set (name, value);
        }
        rows.push_back (row);
    }
}

const std::vector<StackRow>& getStackRows() { return rows; }

// Gives the first row with the number, or null. The pointer leads into the list, so reading more
// rows can make it invalid.
const StackRow* findStackRow (int id)
{
    const auto found = std::find_if (rows.begin(), rows.end(), [id] (const auto& row) { return row.id == id; });
    return found == rows.end() ? nullptr : &*found;
}

StackSolver StackRow::makeSolver() const
{
    const auto* sheet = stageSheets::find (netlist);
    if (sheet == nullptr)
        throw std::runtime_error (("There is no netlist " + netlist).toStdString());

    StackSolver solver (sheet->definition, { pots[0].name, pots[1].name, pots[2].name, pots[3].name });
    // What isn't gm or a switch is the value of a part, in SPICE notation; one that can't be read
    // counts as 0.
    for (const auto& name : values.getAllKeys())
        if (name == "gm")
            solver.setTransconductance (values[name].getDoubleValue());
        else if (name.startsWith ("SWITCH"))
            solver.setSwitch (name, values[name].getIntValue());
        else
            solver.setValue (name, parseSpiceNumber (values[name]).value_or (0));
    for (const auto& element : wires)
        solver.shorten (element);
    for (const auto& element : without)
        solver.leaveOut (element);
    return solver;
}
