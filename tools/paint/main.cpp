#include "paint/shared.h"

#include <iostream>

namespace
{
constexpr auto usage = R"(paint FOLDER   paints the pictures of all skins into a folder

What hangs there already stays, unless the painter or its description has changed.
)";
}

int main (int argc, char** argv)
{
    if (argc != 2)
    {
        std::cerr << usage;
        return 2;
    }

    Paintings all;
    for (const auto& kind : { paintKnobs, paintSwitches, paintLamps, paintMeters, paintSymbols, makeTypefaces, paintPedalboard,
                              paintTitleBar, paintBrowser })
        for (auto& painting : kind())
            all.push_back (std::move (painting));

    const auto count = hang (all, juce::File::getCurrentWorkingDirectory().getChildFile (juce::String (argv[1])));
    std::cout << count << " of " << all.size() << " painted\n";
    return 0;
}
