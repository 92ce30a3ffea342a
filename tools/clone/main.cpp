// Clones an amplifier from a recording, as the wizard does, without a window or a sound card.

#include "act/cliptools.h"
#include "act/registration.h"
#include "act/testtone.h"
#include "clone/clonerig.h"
#include "storage/sharedfolder.h"
#include "terminal.h"
#include <cstdio>
#include <iostream>
#include <juce_gui_basics/juce_gui_basics.h>

namespace
{
// Recordings are loaded for this rate, the rig runs at it and the results are written with it, so
// the three have to agree.
constexpr double rate = 48000.0;
constexpr auto usage = R"(
clone --clip guitar|bass --out CLIP.wav [--shared FOLDER]
clone --take TAKE.wav --character bass|clean|crunch|heavy|british|hot
      --in PLAYING.wav --out CLONE.wav [--shared FOLDER]

The first line makes the clip that is played through the amplifier, at the level of a guitar: a peak of 0.125 V. The
second clones the amplifier that was recorded with it, or in any other recording, and lets the clone play.)";

void write (const juce::String& path, const alignedbuffer<float>& sound, int bits)
{
    if (const auto written = cliptools::writeWav (getFile (path), sound, rate, bits); written.failed())
        throw CloneError (written.getErrorMessage());
}

alignedbuffer<float> read (const juce::String& path)
{
    // An empty sound is how a failed load shows itself, so a recording without samples is refused
    // as well.
    auto sound = cliptools::loadClipMono (getFile (path).getFullPathName(), rate);
    if (sound.length() == 0)
        throw CloneError ("Can't read " + path);
    return sound;
}

// Reads the options in pairs, settles the data folder and then either makes the clip or clones.
// The folder comes first because both the test recordings and the rig depend on it. With --clip,
// the function returns early and ignores the options for cloning.
void run (const juce::StringArray& words)
{
    static const juce::StringArray known{ "--clip", "--take", "--character", "--in", "--out", "--shared" };
    juce::StringPairArray options (false);
    for (int i = 0; i < words.size(); i += 2)
    {
        // An option without a value is caught before the word after it is read: in "--clip guitar
        // --out", the third word has index 2, and 2 + 1 is the number of words. When an option is
        // repeated, the last value counts.
        if (!known.contains (words[i]) || i + 1 == words.size())
            throw CloneError ("What is " + words[i] + "?");
        options.set (words[i], words[i + 1]);
    }
    const auto get = [&] (const char* option)
    {
        if (!options.containsKey (option))
            throw CloneError (juce::String (option) + " is missing");
        return options[option];
    };
    if (options.containsKey ("--shared"))
    {
        const auto folder = getFile (get ("--shared"));
        if (!folder.isDirectory())
            throw CloneError ("There is no folder " + folder.getFullPathName());
        setSharedFolder (folder);
    }
    else
        locateSharedFolder();

    if (options.containsKey ("--clip"))
    {
        const auto kind = get ("--clip");
        if (kind != "guitar" && kind != "bass")
            throw CloneError ("There is a clip for guitar and one for bass, but none for " + kind);
        auto clip = testtone::make (kind == "bass");
        if (clip.length() == 0)
            throw CloneError ("The data folder holds no test recordings");
        clip.normaliseToPeak (testtone::guitarPeak);
        return write (get ("--out"), clip, 24);
    }

    // Every option is checked, and the sound to play is read, before the analysis begins, so a
    // mistake in the command shows at once.
    const auto take = get ("--take"), target = get ("--out");
    // The position in this list is the number that start() sets as CHARACTER: "clean" gives 0 and
    // "bass" gives 3. The order differs from that in the usage text and must not be changed to
    // match it. An unknown word gives -1.
    const int character =
        juce::StringArray{ "clean", "crunch", "heavy", "bass", "british", "hot" }.indexOf (get ("--character"));
    if (character < 0)
        throw CloneError ("There is no character " + get ("--character"));
    auto playing = read (get ("--in"));

    // The rig searches the circuits of its module, so their types have to be registered before it
    // is built.
    registerEveryCircuitType();
    CloneRig rig (rate);
    rig.clone (getFile (take), character);

    int number = 0;
    for (const auto& pass : rig.cloner->getPasses())
        std::printf ("pass %d: gain %+.1f dB, difference %+.2f dB\n", ++number, pass.gain, pass.distanceDb);
    // The clone overwrites the sound that was read, and that same buffer is then written.
    rig.play (playing);
    write (target, playing, 32);
}
} // namespace

int main (int argc, char** argv)
{
    // Nothing is drawn here, and losing a display would end the program. Without a name, the first screen would be
    // taken.
    setenv ("DISPLAY", "none", 1);
    // The rig's page is a juce::Component and finish() runs the message loop, so JUCE has to be up
    // before run() and stay up until everything in it is gone.
    const juce::ScopedJuceInitialiser_GUI juceIsUp;
    setUserDoor (std::make_unique<TerminalDoor>());
    try
    {
        juce::StringArray words;
        for (int i = 1; i < argc; ++i)
            words.add (juce::String::fromUTF8 (argv[i]));
        run (words);
        return 0;
    }
    catch (const CloneError& error)
    {
        std::cerr << error.what() << "\n" << usage << std::endl;
        return 1;
    }
}
