// Makes the typeface that is part of the program.   maketypeface FONT TYPEFACE.ctf

#include "paint/lettering.h"

#include <iostream>
#include <juce_gui_basics/juce_gui_basics.h>

// Builds the typeface in memory and only then replaces the file. Returns 2 for a wrong number of
// arguments and 1 when the file can't be written, so that a build can stop there.
int main (int argc, char** argv)
{
    if (argc != 3)
    {
        std::cerr << "Use: maketypeface FONT TYPEFACE.ctf\n";
        return 2;
    }

    const juce::ScopedJuceInitialiser_GUI juceIsUp;
    juce::MemoryOutputStream stream;
    makeTypeface (argv[1], programCharacters())->writeToStream (stream);
    // A relative path counts from the working directory.
    if (!juce::File::getCurrentWorkingDirectory().getChildFile (argv[2]).replaceWithData (stream.getData(),
                                                                                          stream.getDataSize()))
    {
        std::cerr << argv[2] << " could not be written.\n";
        return 1;
    }
    return 0;
}
