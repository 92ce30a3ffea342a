#pragma once

#include <juce_graphics/juce_graphics.h>

#include <optional>
#include <vector>

/** One control of a module's front panel, as its description tells it. */
struct Control
{
    juce::String name;       ///< in the parameter map
    juce::String label;      ///< what is printed below it
    double from = 0, to = 1; ///< of the knob's way; the first may be the larger one
    bool isInteger = false;
    juce::StringArray texts; ///< what each setting of a switch means
    juce::String unit;
    std::optional<std::pair<double, double>> shown; ///< what tips say instead of the range
    std::optional<double> taper; ///< the larger, the finer the knob is where its way begins; 0 for none
    juce::String needs; ///< "SYNC=0": it does nothing, and is grey, unless that control or answer has the value

    // Set by hand where the rule isn't good enough.
    std::optional<juce::Point<float>> place;
    juce::String look;

    bool isSwitch() const { return isInteger && to - from <= 2; }
    /** The second of a kind, such as "NOTE_2", is number 2. */
    int getNumber() const;
};

/** A text behind glass, such as the name of a choice. */
struct Display
{
    juce::String name;    ///< in the parameter map
    juce::String example; ///< for the module's picture
    juce::String files;   ///< of the data folder, with a wildcard: the player chooses one of them here
    juce::String empty;   ///< what it says until there is something
};

/** A module that gets a face: a file of content/modules, or one row of such a file. */
struct Device
{
    juce::String name, description;
    juce::StringArray categories;
    std::vector<Control> controls; ///< the most used first
    std::vector<Display> displays;
    juce::StringPairArray face; ///< what its description says about its looks
    juce::String source;        ///< the whole description, which tells when to paint anew

    bool has (const juce::String& control) const;
    juce::String look (const juce::String& attribute, const juce::String& otherwise) const
    {
        return face.getValue (attribute, otherwise);
    }

    /** False for one that only marks a place. */
    bool canBeSwitched() const { return look ("power", {}) != "none"; }

    /** A number that stays the same for a name: it chooses what the description leaves open. */
    int pick (int count) const { return (int) ((juce::uint32) name.hashCode() % (juce::uint32) count); }
};

/** Reads all descriptions of a folder. Ends the program when one is no XML. */
std::vector<Device> readDevices (const juce::File& folder);
