/*
 * Reads a drawing line by line in a single pass. The first word of a line decides whether it
 * appends an element or adds to the one appended last, so pin directions and attributes must
 * follow the element they belong to. Symbols are looked up in a table of words; one that isn't
 * there still becomes an element of kind none, which takes up its own attributes and is dropped at
 * the end.
 */
#include "gui/circuiteditor/schematicreader.h"

#include <array>

namespace
{
using enum schematicElementKind;

struct SymbolWord
{
    const char* word;
    schematicElementKind kind;
    // When false, the orientation in the file is ignored and the symbol stands upright, as R0.
    bool turns = true;
};

constexpr std::array symbolWords{
    SymbolWord{ "res", resistor },
    SymbolWord{ "r_adjustable", adjustableResistor },
    SymbolWord{ "r_pot", potentiometer },
    SymbolWord{ "npn", npnTransistor },
    SymbolWord{ "pnp", pnpTransistor },
    SymbolWord{ "cap", capacitor },
    SymbolWord{ "diode", diode },
    SymbolWord{ "triode", triode },
    SymbolWord{ "tetrode", tetrode },
    SymbolWord{ "exposed_memoryblock", exposedMemoryBlock, false },
    SymbolWord{ "exposed_integer", exposedInteger, false },
    SymbolWord{ "exposed_float", exposedFloat, false },
    SymbolWord{ "exposed_string", exposedString, false },
    SymbolWord{ "exposed_textreport", exposedTextReport, false },
    SymbolWord{ "tweak_parameter_transform", parameterTransform, false },
    SymbolWord{ "tweak_genfilter_2nd", secondOrderFilter, false },
    SymbolWord{ "tweak_genfilter_1st", firstOrderFilter, false },
    SymbolWord{ "opamp", opamp },
    SymbolWord{ "ideal_opamp", opamp },
    SymbolWord{ "tweak_sourcecode", sourceCode, false },
    SymbolWord{ "diodebridge", diodeBridge },
    SymbolWord{ "sine", sineSource },
    SymbolWord{ "rectifier", tubeRectifier },
    SymbolWord{ "transformer", transformer },
    SymbolWord{ "ind", inductor },
    SymbolWord{ "njf", njfet },
    SymbolWord{ "fixed_voltage", fixedVoltage },
};

symbolOrientation readOrientation (const juce::String& word)
{
    // The order must match symbolOrientation from R0 on, because the index is added to R0: "M90"
    // has index 5, and R0 + 5 is M90.
    static const juce::StringArray words{ "R0", "R90", "R180", "R270", "M0", "M90", "M180", "M270" };
    const int index = words.indexOf (word);
    return index < 0 ? symbolOrientation::none : symbolOrientation ((int) symbolOrientation::R0 + index);
}

/** The words of a line; those that it doesn't have are empty. */
class LineWords
{
public:
    explicit LineWords (const juce::String& line) : words (juce::StringArray::fromTokens (line, " \t", {}))
    {
        // Several separators in a row give empty tokens. They have to go, or the fixed word
        // positions used below would shift.
        words.removeEmptyStrings();
    }
    // StringArray returns an empty string for an index out of range, so a line that is too short
    // gives empty words and coordinates of 0.
    const juce::String& operator[] (int index) const { return words[index]; }
    juce::Point<int> getPoint (int index) const
    {
        return { words[index].getIntValue(), words[index + 1].getIntValue() };
    }
    juce::String from (int index) const { return words.joinIntoString (" ", index); }

private:
    juce::StringArray words;
};

// The argument "first" is the position of the first of four coordinates: 1 for WIRE, 2 for LINE
// and RECTANGLE, which have one more word before them.
schematicElement makeLine (schematicElementKind kind, const LineWords& words, int first)
{
    schematicElement element;
    element.kind = kind;
    element.anchor = words.getPoint (first);
    element.end = words.getPoint (first + 2);
    return element;
}

schematicElement makeFlag (const LineWords& words)
{
    // A flag whose net is named "0" is the ground; any other name becomes the name of a net flag.
    const bool isGround = words[3] == "0";
    schematicElement element;
    element.kind = isGround ? ground : netFlag;
    element.orientation = isGround ? symbolOrientation::ground : symbolOrientation::none;
    element.anchor = words.getPoint (1);
    element.instanceName = isGround ? juce::String ("Gnd") : words[3];
    return element;
}

schematicElement makeSymbol (const LineWords& words)
{
    schematicElement element;
    // The comparison is exact, including upper and lower case. Without a match the kind stays
    // none, but the anchor is still set.
    for (const auto& [word, kind, turns] : symbolWords)
        if (words[1] == word)
        {
            element.kind = kind;
            element.orientation = turns ? readOrientation (words[4]) : symbolOrientation::R0;
        }
    element.anchor = words.getPoint (2);
    return element;
}

void readPinDirection (schematicElement& element, const juce::String& word)
{
    // Any other word leaves the orientation that the flag already has.
    if (word == "0")
        element.orientation = symbolOrientation::ground;
    else if (word == "In")
        element.orientation = symbolOrientation::in;
    else if (word == "Out")
        element.orientation = symbolOrientation::out;
}
} // namespace

std::vector<schematicElement>
readSchematic (const juce::String& text,
               const std::function<juce::String (schematicElementKind, const juce::String& name)>& getValueText)
{
    // The empty element at the start makes back() valid before the first real one. It also catches
    // attributes that come too early, and is erased below because its kind is none.
    std::vector<schematicElement> elements{ {} };
    for (const auto& line : juce::StringArray::fromLines (text))
    {
        const LineWords words (line);
        const auto& keyword = words[0];
        // push_back may move the elements, so this reference must not be used after one. The
        // branches that append don't touch it.
        auto& last = elements.back();
        if (keyword == "RECTANGLE")
            elements.push_back (makeLine (frame, words, 2));
        else if (keyword == "WIRE")
            elements.push_back (makeLine (schematicElementKind::line, words, 1));
        else if (keyword == "LINE")
            elements.push_back (makeLine (schematicElementKind::line, words, 2));
        else if (keyword == "FLAG")
            elements.push_back (makeFlag (words));
        else if (keyword == "SYMBOL")
            elements.push_back (makeSymbol (words));
        else if (keyword == "IOPIN")
            readPinDirection (last, words[3]);
        else if (keyword == "SYMATTR" && words[1] == "InstName")
        {
            // The kind is known by now because the SYMBOL line came before. The function is also
            // asked for symbols that weren't recognised, so it has to cope with the kind none.
            last.instanceName = words[2];
            last.valueText = getValueText (last.kind, last.instanceName);
        }
        else if (keyword == "SYMATTR" && words[1] == "SpiceModel")
            last.modelText = words.from (2).replace ("\\n", "\n").replaceCharacter ('|', '\n');
        else if (keyword == "SYMATTR" && words[1] == "Value2")
            last.modelText = words.from (2);
    }
    // Only now, since an unknown symbol removed earlier would let its attributes overwrite those
    // of the part before it.
    std::erase_if (elements, [] (const schematicElement& element) { return element.kind == none; });
    return elements;
}
