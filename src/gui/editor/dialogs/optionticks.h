#pragma once

#include <functional>
#include <juce_gui_basics/juce_gui_basics.h>
#include <memory>
#include <vector>

/** Ticks for options of the options file, one below the other. The file and the running program follow when they are
    stored. */
class OptionTicks
{
public:
    /** By their attributes in the file. */
    OptionTicks (juce::Component& parent, juce::Rectangle<int> firstPlace,
                 std::initializer_list<const char*> attributes);

    /** With whatever else the caller changes in the "options" element. Tells the player when the file can't be
        written; what was ticked holds even so. */
    bool store (const std::function<void (juce::XmlElement&)>& changeMore = {}) const;

private:
    struct storedoption;
    struct Row
    {
        const storedoption& option;
        juce::ToggleButton button;
    };
    static const storedoption all[];

    std::vector<std::unique_ptr<Row>> rows;
};
