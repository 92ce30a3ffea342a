// Works out how a recorded instrument sounds, for everything that makes one sound like it.   profile DATA NAME.opus ...
// Each profile stands beside its recording. DATA is the data folder.

#include "engine/matching/actprofile.h"
#include "engine/matching/frequencyprofile.h"
#include "storage/sharedfolder.h"
#include <iostream>
#include <juce_events/juce_events.h>

int main (int argc, char** argv)
{
    const juce::ScopedJuceInitialiser_GUI juceIsUp;
    if (argc < 3)
    {
        std::cerr << "profile DATA NAME.opus ...\n";
        return 1;
    }
    const auto folder = juce::File::getCurrentWorkingDirectory();
    setSharedFolder (folder.getChildFile (juce::String::fromUTF8 (argv[1]))); // its settings tell how to listen
    for (int i = 2; i < argc; ++i)
    {
        const auto recording = folder.getChildFile (juce::String::fromUTF8 (argv[i]));
        frequencyprofile profile ("input_options", 48000.0, recording.getFullPathName());
        profile.loadFromFile (1.0, true);
        const auto written = profile.isComplete()
                                 ? writeActProfile (juce::File (getActProfilePath (recording.getFullPathName())),
                                                    profile.getSampleRate(), profile.getSpectrum())
                                 : juce::Result::fail ("There is too little to hear in it.");
        if (written.failed())
        {
            std::cerr << recording.getFullPathName() << ": " << written.getErrorMessage() << "\n";
            return 1;
        }
    }
    return 0;
}
