/*
 * Collects paintings from a list of painters, adds the faces that paintFaces makes of the devices
 * it reads, and hands them all to hang with the target folder and the style. Then it prints the
 * count that hang returns. With a wrong number of arguments it prints the usage and returns 2.
 */
#include "paint/faces.h"
#include "paint/shared.h"

#include <iostream>

namespace
{
constexpr auto usage =
    R"(paint FOLDER MODULES STYLE   paints the pictures of all skins, and a face for each module description, into a folder

What hangs there already stays, unless its description or the painter's STYLE, any word, has changed.
)";
}

int main (int argc, char** argv)
{
    if (argc != 4)
    {
        std::cerr << usage;
        return 2;
    }

    Paintings all;
    for (const auto& kind : { paintKnobs, paintSwitches, paintFootswitches, paintTreadles, paintLamps, paintMeters,
                              paintSymbols, paintMicrophones, paintLoudspeakerBoxes, makeTypefaces, paintPedalboard,
                              paintTitleBar, paintBrowser, paintSplash, paintMixers, paintInstruments })
        for (auto& painting : kind())
            all.push_back (std::move (painting));

    // Relative arguments count from where the program is started; getChildFile takes absolute
    // paths as they are.
    const auto here = juce::File::getCurrentWorkingDirectory();
    auto devices = readDevices (here.getChildFile (juce::String::fromUTF8 (argv[2])));
    for (auto& face : paintFaces (devices))
        all.push_back (std::move (face));

    const auto count = hang (all, here.getChildFile (juce::String::fromUTF8 (argv[1])), argv[3]);
    std::cout << count << " of " << all.size() << " painted\n";
    return 0;
}
