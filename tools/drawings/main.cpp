/*
 * Collects a painting for each icon set and circuit type, then lets hang draw those that are due
 * into the folder.
 */
#include "act/registration.h"
#include "drawings/drawing.h"
#include "drawings/icons.h"

#include <iostream>

namespace
{
constexpr auto usage =
    R"(drawings FOLDER STYLE   draws the schematic of every circuit type, and the symbols, into a folder

What is there already stays, unless its circuit or the draughtsman's STYLE, any word, has changed.
)";
} // namespace

int main (int argc, char** argv)
{
    if (argc != 3)
    {
        std::cerr << usage;
        return 2;
    }

    // Has to come before the loop, which finds only the types registered by then.
    registerEveryCircuitType();
    Paintings all{ { "circuits", "symbols", drawSymbols },
                   { "circuits", "icons", drawSymbolIcons },
                   { "shared", "icons", drawSharedIcons },
                   { "shared", "tubes", paintTubes } };
    for (const auto& type : circuitTypeRegistry::getInstance().getEntries())
    {
        const auto plan = planCircuit (type);
        // The plan is captured by value, because the painting is called after this round of the
        // loop has ended.
        all.push_back (
            { "circuits", plan.typeName, [plan] (Gallery& gallery) { drawCircuit (gallery, plan); }, plan.text });
    }

    // A relative folder starts at the working directory; an absolute one is taken as it is.
    const auto folder = juce::File::getCurrentWorkingDirectory().getChildFile (juce::String::fromUTF8 (argv[1]));
    std::cout << hang (all, folder, argv[2]) << " of " << all.size() << " drawn\n";
    return 0;
}
