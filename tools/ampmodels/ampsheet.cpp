/*
 * Turns the text of a sheet into an AmpSheet. Each line is cut at its first #, split at blanks and
 * sent on by its first word: four of them fill settings, and any other starts a stage, kept in the
 * order of the lines. readStage sorts the words for both kinds, and what it throws ends the
 * reading.
 */
#include "ampmodels/ampsheet.h"

#include <stdexcept>

namespace
{
juce::StringArray splitAtBlanks (const juce::String& line)
{
    auto words = juce::StringArray::fromTokens (line, " \t", "");
    words.removeEmptyStrings();
    return words;
}

AmpSheet::Stage readStage (const juce::StringArray& words)
{
    AmpSheet::Stage stage;
    stage.type = words[0];
    for (int i = 1; i < words.size(); ++i)
    {
        const auto& word = words[i];
        const auto before = [&] (const char* mark) { return word.upToFirstOccurrenceOf (mark, false, false); };
        const auto after = [&] (const char* mark) { return word.fromFirstOccurrenceOf (mark, false, false); };
        // The colon has to come before any =, so master:m_fGainCoeff=LogTaper15(x) is a knob with
        // an expression, while A=b:c is a value. Without an = the expression stays empty.
        if (const int colon = word.indexOfChar (':'); colon > 0 && !before (":").containsChar ('='))
            stage.knobs.push_back ({ before (":"), after (":").upToFirstOccurrenceOf ("=", false, false),
                                     after (":").fromFirstOccurrenceOf ("=", false, false) });
        else if (word.containsChar ('@'))
            stage.pins.set (before ("@"), after ("@"));
        else if (word.containsChar ('='))
            stage.values.set (before ("="), after ("="));
        else
            throw std::runtime_error (("What is \"" + word + "\"?").toStdString());
    }
    return stage;
}
} // namespace

AmpSheet AmpSheet::read (const juce::File& file)
{
    AmpSheet sheet;
    // Takes the digits that the file name begins with; a name without them gives 0, not the -1 of
    // a fresh sheet.
    sheet.record = file.getFileNameWithoutExtension().getIntValue();
    juce::StringArray lines;
    file.readLines (lines);
    for (const auto& line : lines)
    {
        const auto text = line.upToFirstOccurrenceOf ("#", false, false).trim();
        // A line with nothing behind its # leaves the title empty, so the next such line gets its
        // turn.
        if (line.startsWithChar ('#') && sheet.title.isEmpty())
            sheet.title = line.substring (1).trim();
        const auto words = splitAtBlanks (text);
        if (words.isEmpty())
            continue;
        if (words[0] == "topology")
            sheet.topology = words[1].getIntValue();
        else if (words[0] == "stack")
            sheet.stack = words[1].getIntValue();
        else if (words[0] == "record")
            sheet.fields = readStage (words).values;
        else if (words[0] == "supply")
            sheet.supply = readStage ({ words.begin() + 1, words.size() - 1 });
        else
            sheet.stages.push_back (readStage (words));
    }
    return sheet;
}
