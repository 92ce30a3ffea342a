/*
 * Rebuilds a netlist as a deck for the simulator and keeps its elements in split form for those
 * who calculate with them. The constructor replaces the title, lets through elements and known dot
 * lines, and adds functions and the end line. Number parsing for element values is here too.
 */
#include "spice/simulator/simulatordeck.h"

#include <array>

namespace
{
/** Notes about the part that some model lines carry. The simulator takes their texts for numbers and gives up. */
juce::String withoutModelNotes (juce::String line)
{
    for (const auto* note : { "mfg", "type", "vceo", "icrating", "iave", "vpk" })
    {
        const int start = line.indexOf (juce::String (" ") + note + "=");
        if (start < 0)
            continue;
        // Starts behind the leading space, which would end the search at once. A closing bracket
        // stays: "d(is=1n vpk=50)" becomes "d(is=1n)".
        int end = start + 1;
        while (end < line.length() && line[end] != ' ' && line[end] != ')')
            ++end;
        line = line.substring (0, start) + line.substring (end);
    }
    return line;
}

bool isKnownDotLine (const juce::String& line)
{
    static const std::array<juce::String, 3> known{ ".model ", ".func ", ".param " };
    return std::any_of (known.begin(), known.end(), [&] (const auto& word) { return line.startsWith (word); });
}
} // namespace

SimulatorDeck::SimulatorDeck (const juce::StringArray& source)
{
    lines.emplace_back ("* stage");
    lines.emplace_back (".global gnd");

    bool callsFunctions = false;
    for (int i = 1; i < source.size(); ++i)
    {
        const auto line = source[i].toLowerCase().replaceCharacters ("\t\r\n", "   ").trim();
        callsFunctions = callsFunctions || line.contains ("pwr") || line.contains ("limit(");

        if (line.startsWith (".model "))
            lines.push_back (withoutModelNotes (line));
        else if (isKnownDotLine (line))
            lines.push_back (line);
        else if (juce::String ("rcldbgevqji").containsChar (line[0]))
            addElement (line);
    }

    if (callsFunctions)
    {
        // Added only for decks that mention them, and before ".end", which closes the deck. pwrs()
        // relies on pwr(), so they belong together.
        lines.emplace_back (".func limit(x,a,b) {min(max(x, a), b)}");
        lines.emplace_back (".func pwr(x,a) {abs(x) ** a}");
        lines.emplace_back (".func pwrs(x,a) {sgn(x) * pwr(x,a)}");
    }
    lines.emplace_back (".end");
}

void SimulatorDeck::addElement (const juce::String& line)
{
    DeckElement element;
    element.words = juce::StringArray::fromTokens (line, " ", "");
    element.words.removeEmptyStrings();
    element.name = element.words[0];
    // From here on the words of a resistor are its two nodes and then its value, at 0, 1 and 2.
    element.words.remove (0);

    auto text = line;
    // Goes backwards because remove() shifts the words behind it. The line is put together again,
    // so that the simulator and the element list agree.
    if (element.type() == 'v') // sources have no resistance of their own in this simulator
        for (int i = element.words.size(); --i >= 0;)
            if (element.words[i].startsWith ("rser="))
            {
                element.words.remove (i);
                text = element.name + " " + element.words.joinIntoString (" ");
            }

    lines.push_back (text);
    elements.push_back (std::move (element));
}

const DeckElement* SimulatorDeck::findElement (const juce::String& name) const
{
    for (const auto& element : elements)
        if (element.name.equalsIgnoreCase (name))
            return &element;
    // A result points into the deck's own list and is valid only as long as that.
    return nullptr;
}

double getResistance (const DeckElement& resistor)
{
    // A missing or unreadable value counts as 0 too and becomes a milliohm, so callers can divide
    // by the result.
    const double ohms = parseSpiceNumber (resistor.words[2]).value_or (0.0);
    return ohms != 0 ? ohms : 1e-3;
}

std::optional<double> parseSpiceNumber (const juce::String& text)
{
    auto position = text.getCharPointer();
    const auto start = position;
    const double number = juce::CharacterFunctions::readDoubleValue (position);
    // The digit is required as well, so that a text like "nan" is no number.
    if (position == start || !text.containsAnyOf ("0123456789"))
        return {};

    const auto unit = juce::String (position).toLowerCase();
    // Has to come before the single letters, where "m" means milli: "100meg" is 1e8, not 0.1.
    if (unit.startsWith ("meg"))
        return number * 1e6;
    if (unit.startsWith ("mil"))
        return number * 25.4e-6;

    // Only the first letter counts, the rest may name the unit: "1.6pf" is 1.6e-12. A lone "f" is
    // therefore femto, not farad.
    switch (unit[0])
    {
        case 't':
            return number * 1e12;
        case 'g':
            return number * 1e9;
        case 'k':
            return number * 1e3;
        case 'm':
            return number * 1e-3;
        case 'u':
            return number * 1e-6;
        case 'n':
            return number * 1e-9;
        case 'p':
            return number * 1e-12;
        case 'f':
            return number * 1e-15;
        default:
            return number;
    }
}
