#pragma once

#include <juce_core/juce_core.h>

#include <optional>
#include <vector>

/** One element line of a deck, in lower case: "r4 vpp outa 110000". */
struct DeckElement
{
    juce::String name;
    juce::StringArray words; // all words behind the name

    juce::juce_wchar type() const { return name[0]; }
};

/** A deck as the simulator gets it: in lower case, with the functions that the models call, and without anything that
    is no circuit. Simulator scripts could run programs, so only elements and a few known dot lines pass. */
class SimulatorDeck
{
public:
    explicit SimulatorDeck (const juce::StringArray& source);

    const std::vector<juce::String>& getLines() const { return lines; }
    const std::vector<DeckElement>& getElements() const { return elements; }
    const DeckElement* findElement (const juce::String& name) const;

private:
    void addElement (const juce::String& line);

    std::vector<juce::String> lines;
    std::vector<DeckElement> elements;
};

/** The value of a resistor line in ohms. Like the simulator it takes 0 for a milliohm. */
double getResistance (const DeckElement& resistor);

/** "4.7e-08", "110k", "100meg", "1.6pf": a number with a unit as netlists write it; nothing for other texts. */
std::optional<double> parseSpiceNumber (const juce::String& text);
