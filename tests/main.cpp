#include "common/screenwords.h"
#include "virtualscreen.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <juce_gui_basics/juce_gui_basics.h>

int main (int argc, char** argv)
{
#ifdef CORVANE_TESTS_WINDOWS
    const VirtualScreen screen;
#else
    unsetenv ("DISPLAY"); // what complains in a test does so here, not in a window on the player's desktop
#endif
    juce::ScopedJuceInitialiser_GUI juceIsUp;
#ifdef CORVANE_TESTS_WINDOWS
    teachScreenWords();
#endif
    testing::InitGoogleTest (&argc, argv);
    return RUN_ALL_TESTS();
}

#ifdef __SANITIZE_ADDRESS__
/** The circuit simulator loses memory with every deck that it can't read, and some for its threads when it is opened
    anew. */
extern "C" __attribute__ ((visibility ("default"))) const char* __lsan_default_suppressions()
{
    return "leak:libngspice\nleak:libgomp";
}
#endif

#ifdef __SANITIZE_THREAD__
/** JUCE keeps a plug-in's latency in a plain number, which the window and the host both set. The sound card that the
    tests bring is looked at while it plays. */
extern "C" __attribute__ ((visibility ("default"))) const char* __tsan_default_suppressions()
{
    return "race:juce::AudioProcessor::setLatencySamples\nrace:silentcard";
}
#endif
