/*
 * Turns the text of a stage sheet into a StageSheet. The lines are first sorted into sections;
 * each heading then decides how its lines are read, and the first line or heading that isn't
 * understood ends the reading with a message that quotes it. Circuit lines pass through unread:
 * the three netlists are made from them afterwards, and their words tell which ports exist. On
 * failure the sheet stays partly filled, so a caller must look at the result first.
 */
#include "spice/stagesheetreader.h"

#include <charconv>

namespace
{
// spareDiodeStage has no entry, so a sheet can't choose it.
constexpr std::pair<const char*, stageKind> kindNames[]{
    { "linearNetwork", linearNetwork },     { "tubeStage", tubeStage },
    { "clipperStage", clipperStage },       { "diodeStage", diodeStage },
    { "opampStage", opampStage },           { "followerStage", followerStage },
    { "powerStage", powerStage },           { "powerSupply", powerSupply },
    { "diodeNoiseGate", diodeNoiseGate },   { "phaserStage", phaserStage },
    { "transistorStage", transistorStage },
};

/** Sections of a sheet by their heading. The lines before the first heading stand under an empty one. */
class Sections
{
public:
    explicit Sections (const juce::String& text)
    {
        // The section with the empty heading exists from the start, so back() is valid for lines
        // before any heading.
        sections.emplace_back();
        for (const auto& raw : juce::StringArray::fromLines (text))
        {
            // Tabs become spaces because the words of a line are split at spaces. The start isn't
            // trimmed: headings and comment marks count in the first column, and an indented line
            // has an empty first word.
            const auto line = raw.replaceCharacter ('\t', ' ').trimEnd();
            if (line.startsWithChar ('['))
                sections.push_back ({ line.substring (1).upToLastOccurrenceOf ("]", false, false), {} });
            else if (line.isNotEmpty() && !line.startsWithChar ('*') && !line.startsWithChar (';'))
                sections.back().second.add (line);
        }
    }

    // Of several sections with one heading the first is found. The pointer is good as long as this
    // object lives.
    const juce::StringArray* find (const juce::String& heading) const
    {
        for (const auto& [name, lines] : sections)
            if (name == heading)
                return &lines;
        return nullptr;
    }

    auto begin() const { return sections.begin(); }
    auto end() const { return sections.end(); }

private:
    std::vector<std::pair<juce::String, juce::StringArray>> sections;
};

juce::StringArray wordsOf (const juce::String& text)
{
    auto words = juce::StringArray::fromTokens (text, false);
    // Columns aligned with several spaces give empty tokens, which would upset the checks for
    // exactly two words.
    words.removeEmptyStrings();
    return words;
}

juce::String firstWord (const juce::String& line) { return line.upToFirstOccurrenceOf (" ", false, false); }
juce::String afterFirstWord (const juce::String& line) { return line.fromFirstOccurrenceOf (" ", false, false).trim(); }

bool readHeadLine (const juce::String& line, StageSheet& sheet)
{
    auto& definition = sheet.definition;
    const auto key = firstWord (line), value = afterFirstWord (line);
    const auto words = wordsOf (value);

    // Repeated category, alias and control lines add up, while a repeated description, date or
    // port line replaces the earlier one.
    if (key == "description")
        sheet.description = value;
    else if (key == "keywords")
        sheet.keywords = value;
    else if (key == "category")
        sheet.categories << (sheet.categories.isEmpty() ? "" : "\n") << value;
    else if (key == "date")
        sheet.dateCode = value;
    else if (key == "inputs")
        definition.inputPorts = words;
    else if (key == "outputs")
        definition.outputPorts = words;
    else if (key == "options")
        definition.options = words;
    else if (key == "announces" && value == "outz")
        definition.announceOutzOnChange = true;
    else if (key == "alias" && words.size() == 2)
        definition.nodeAliases.emplace_back (words[0], words[1]);
    else if (key == "control" && words.size() == 2)
        definition.pathsByParameter.emplace_back (words[0], words[1]);
    else if (key == "kind")
    {
        for (const auto& [name, kind] : kindNames)
            if (value == name)
                definition.kind = kind;
        return definition.kind != undefinedStage;
    }
    else
        return false;
    return true;
}

bool readSwitchLine (const juce::String& line, stageSwitchEntry& entry)
{
    const auto key = firstWord (line);
    if (key == "default")
    {
        entry.defaultPosition = afterFirstWord (line).getIntValue();
        return true;
    }
    // getIntValue makes 0 of a word and 2 of "2x", so the number is turned back into text and
    // compared. What passes is 0 to 3, the size of removedAt.
    const auto position = key.getIntValue();
    if (key != juce::String (position) || !juce::isPositiveAndBelow (position, int (entry.removedAt.size())))
        return false;
    entry.removedAt[size_t (position)] = wordsOf (afterFirstWord (line));
    return true;
}

bool readValueLine (const juce::String& line, stageValueEntry& entry)
{
    entry.name = firstWord (line);
    auto value = afterFirstWord (line);
    // In "500k  taper 13" the match begins at index 5. The 7 characters of " taper " are skipped
    // to reach 13, and what stands before them is trimmed to "500k".
    if (const auto taper = value.indexOf (" taper "); taper >= 0)
    {
        entry.taper = value.substring (taper + 7).getIntValue();
        value = value.substring (0, taper).trim();
    }
    // "4.7k" sets the value to 4700 and leaves the text empty. "1N914" isn't a number as a whole,
    // so it becomes the text and the value stays 0.
    if (!readSpiceNumber (value, entry.value))
        entry.text = value;
    return value.isNotEmpty();
}

bool isCapacitor (const juce::String& line) { return line.startsWithIgnoreCase ("C"); }

/** Test sources and sources of a fixed voltage, which a DC sweep doesn't need. */
bool isFixedSource (const juce::String& line)
{
    // "VA InA 0 AC 1" is dropped, but "VPP vpp 0 {VVPP}" stays, as its voltage depends on a
    // parameter.
    return line.startsWithIgnoreCase ("V") && (line.contains (" AC ") || !line.contains ("{"));
}

template <typename Condition>
juce::StringArray without (juce::StringArray lines, Condition condition)
{
    // The lines came by value, so the section they were copied from keeps all of its own.
    lines.strings.removeIf (condition);
    return lines;
}

void addSweepSource (juce::StringArray& lines)
{
    // The space after the name keeps a source such as "VDCINPUT2" from passing for this one.
    const auto drives = [] (const juce::String& line) { return line.startsWithIgnoreCase ("VDCINPUT "); };
    if (std::none_of (lines.begin(), lines.end(), drives))
        lines.add ("VDCINPUT dcinput 0 0");
    lines.add (".dc VDCINPUT 0 1 0.1"); // the range is the sweep's own affair
}

juce::String toNetlist (const juce::String& typeName, const juce::StringArray& lines)
{
    // SPICE takes the first line of a deck for its title, so a comment stands there instead of an
    // element.
    return "* Circuit name: " + typeName + "\n" + lines.joinIntoString ("\n") + "\n";
}

/** The nodes that the circuit has, itself or by another name, tell which paths there are. */
void findPorts (const juce::StringArray& circuit, StageDefinition& definition)
{
    juce::StringArray nodes;
    // Starts at word 1 to skip the element's own name, which isn't a node.
    for (const auto& line : circuit)
        nodes.addArray (wordsOf (line), 1);
    // With "alias OutA cathode" the stage counts as having OutA even if its lines say "cathode".
    for (const auto& [a, b] : definition.nodeAliases)
        nodes.addArray (juce::StringArray (a, b));

    definition.hasInA = nodes.contains ("InA", true);
    definition.hasInB = nodes.contains ("InB", true);
    definition.hasOutA = nodes.contains ("OutA", true);
    definition.hasOutB = nodes.contains ("OutB", true);
    definition.hasOutC = nodes.contains ("OutC", true);
    definition.hasOutD = nodes.contains ("OutD", true);
    definition.hasOutE = nodes.contains ("OutE", true);
    definition.kernelOptionA = definition.inputPorts.contains ("DirectInA");
    definition.kernelOptionB = definition.inputPorts.contains ("DirectInB");
}

// An undefined kind gets true here as well, but readStageSheet refuses it before the flag matters.
bool hasCurve (int kind)
{
    return kind != linearNetwork && kind != opampStage && kind != powerSupply && kind != phaserStage;
}
} // namespace

juce::Result readStageSheet (const juce::String& typeName, const juce::String& text, StageSheet& sheet)
{
    // Values, switches and aliases are appended while reading, so leftovers of an earlier sheet
    // would mix with the new ones.
    sheet = {};
    sheet.typeName = typeName;
    auto& definition = sheet.definition;

    const auto complain = [&] (const juce::String& about)
    { return juce::Result::fail ("Stage sheet " + typeName + ": " + about); };

    const Sections sections (text);
    for (const auto& [heading, lines] : sections)
    {
        // The entry is made at the heading, so the lines that follow can fill switches.back().
        if (heading.startsWith ("switch "))
            definition.switches.emplace_back().name = afterFirstWord (heading);
        else if (!juce::StringArray ("", "values", "circuit", "operating point", "dc sweep").contains (heading))
            return complain ("unknown section [" + heading + "]");

        for (const auto& line : lines)
        {
            auto understood = true;
            if (heading.isEmpty())
                understood = readHeadLine (line, sheet);
            else if (heading == "values")
                understood = readValueLine (line, definition.values.emplace_back());
            else if (heading.startsWith ("switch "))
                understood = readSwitchLine (line, definition.switches.back());
            if (!understood)
                return complain ("can't read the line \"" + line + "\"");
        }
    }

    definition.nonlinear = hasCurve (definition.kind);
    const auto* circuit = sections.find ("circuit");
    const auto* operatingPoint = sections.find ("operating point");
    const auto* sweep = sections.find ("dc sweep");
    if (definition.kind == undefinedStage || circuit == nullptr)
        return complain ("it needs a kind and a [circuit]");
    if (definition.nonlinear && sweep == nullptr)
        return complain ("a stage of this kind needs a [dc sweep]");

    // Kinds without a curve may omit the sweep section and get the circuit without its fixed
    // sources. It is a copy, because addSweepSource appends to it.
    auto swept = sweep != nullptr ? *sweep : without (*circuit, isFixedSource);
    addSweepSource (swept);
    definition.acNetlist = toNetlist (typeName, *circuit);
    // A written operating point is used as it stands, including any capacitors in it.
    definition.opNetlist = toNetlist (typeName, operatingPoint ? *operatingPoint : without (*circuit, isCapacitor));
    definition.dcNetlist = toNetlist (typeName, swept);
    findPorts (*circuit, definition);
    return juce::Result::ok();
}

// The value is untouched when the text is refused; readValueLine relies on that for its 0.
bool readSpiceNumber (const juce::String& text, double& value)
{
    // A suffix becomes an exponent of the text, so that "47n" is the very number that 47e-9 is.
    static const std::pair<const char*, const char*> suffixes[]{
        { "meg", "e6" }, { "g", "e9" }, { "k", "e3" }, { "m", "e-3" }, { "u", "e-6" }, { "n", "e-9" }, { "p", "e-12" },
    };
    auto digits = text;
    // The first match wins, so "meg" must stand before "g": "1Meg" becomes "1e6", where "g" would
    // leave the unreadable "1Mee9". Case is ignored, so "10M" is 10e-3, as SPICE has it.
    for (const auto& [suffix, exponent] : suffixes)
        if (text.endsWithIgnoreCase (suffix))
        {
            digits = text.dropLastCharacters (juce::String (suffix).length()) + exponent;
            break;
        }

    const auto* start = digits.toRawUTF8();
    const auto* end = start + digits.getNumBytesAsUTF8();
    double number = 0;
    const auto [stop, error] = std::from_chars (start, end, number);
    // The number must reach the end of the text: "1e3k" becomes "1e3e3", where reading stops at
    // the second "e", and is refused. Empty text fails with an error.
    if (error != std::errc() || stop != end)
        return false;
    value = number;
    return true;
}
