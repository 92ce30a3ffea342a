// Opens a skin, a module or the editor in a window, lets a hand act on it, and writes what is seen.

#include "common/screenwords.h"
#include "drawing.h"
#include "gui/hand.h"
#include "virtualscreen.h"

#include <iostream>
#include <optional>
#include <time.h>

// Processor time of the calling thread in milliseconds, which stands still while the thread
// sleeps. Only differences between two calls on the same thread mean something. 2 s and 500000 ns
// give 2000.5.
double getWorkTime()
{
    timespec time{};
    clock_gettime (CLOCK_THREAD_CPUTIME_ID, &time);
    return (double) time.tv_sec * 1000.0 + (double) time.tv_nsec / 1.0e6;
}

namespace
{
/** Carries out the steps of the command line. */
class Actor
{
public:
    explicit Actor (Drawing& whatIsDrawn) : picture (whatIsDrawn) {}

    // Quotes keep a name with spaces in one word but stay on it until find() takes them off. A
    // missing word reads as an empty text and so as 0: "move 5" moves by 5 and 0.
    void act (const juce::String& step)
    {
        const auto words = juce::StringArray::fromTokens (step, " ", "\"'");
        const auto& verb = words[0];
        if (verb == "move")
            mouse.moveBy (words[1].getFloatValue(), words[2].getFloatValue());
        else if (verb == "release")
            mouse.release();
        else if (verb == "press")
        {
            // The button stays down after this step, so that "press", "move" and "release" in a
            // row make a drag.
            mouse.moveTo (find (words[1]));
            mouse.press();
        }
        else if (verb == "click")
            mouse.click (find (words[1]));
        else if (verb == "point")
            mouse.moveTo (find (words[1]));
        else if (verb == "double")
            mouse.doubleClick (find (words[1]));
        else if (verb == "right")
            mouse.rightClick (find (words[1]));
        else if (verb == "wheel")
            mouse.turnWheel (find (words[1]), words[2].getFloatValue());
        else if (verb != "wait")
            throw DrawError ("There is no step \"" + verb + "\".");
        // Each step ends in a wait, so that the window can answer before the next one looks for
        // its control.
        wait (verb == "wait" ? words[1].getIntValue() : 20);
    }

private:
    juce::Component& find (const juce::String& name)
    {
        if (auto* const part = picture.findPart (name.unquoted()))
            return *part;
        throw DrawError ("Nothing is called " + name + ".");
    }

    Drawing& picture;
    Hand mouse;
};

// The order of the tests decides nothing, since parse() refuses more than one subject. A skin is
// what remains.
std::unique_ptr<Drawing> open (const DrawOptions& options)
{
    if (options.faces.isNotEmpty())
        return drawFaces (options);
    if (options.circuits.isNotEmpty())
        return drawCircuits (options);
    if (!options.gig.isEmpty())
        return drawGig (options);
    if (options.isEditor)
        return drawEditor (options);
    return options.module.isNotEmpty() ? drawModule (options) : drawSkin (options);
}

// A bank is done by photographBank() alone and returns before the steps, questions and picture
// below. For the rest the order counts: answers and picture show the state after the last step.
void draw (const DrawOptions& options)
{
    if (options.bank != juce::File())
        return photographBank (options);

    const auto drawn = open (options);
    Actor player (*drawn);
    for (const auto& step : options.steps)
        player.act (step);
    for (const auto& name : options.questions)
        std::cout << name << "=" << drawn->getValue (name) << std::endl;
    if (options.showTime)
        drawn->measure();
    if (options.picture != juce::File())
    {
        juce::PNGImageFormat png;
        juce::JPEGImageFormat jpeg;
        // The ending decides: jpg gives a JPEG, any other a PNG.
        const auto isPhoto = options.picture.hasFileExtension ("jpg");
        // The picture is encoded in memory first, so the file is touched once its data is
        // complete.
        juce::MemoryOutputStream file;
        (isPhoto ? static_cast<juce::ImageFileFormat&> (jpeg) : png).writeImageToStream (drawn->look(), file);
        if (!options.picture.replaceWithData (file.getData(), file.getDataSize()))
            throw DrawError ("Can't write " + options.picture.getFullPathName());
    }
}
} // namespace

int main (int argc, char** argv)
{
    juce::StringArray words;
    for (int i = 1; i < argc; ++i)
        words.add (juce::CharPointer_UTF8 (argv[i]));
    if (words.isEmpty())
    {
        std::cout << DrawOptions::usage;
        return 0;
    }

    try
    {
        // Parsed before a screen is started, so that a mistyped command fails at once.
        const auto options = DrawOptions::parse (words);
        // Declared before the JUCE initialiser: the screen is there when JUCE starts and goes
        // after JUCE has shut down. It is made when DISPLAY is not set.
        std::optional<VirtualScreen> screen;
        if (std::getenv ("DISPLAY") == nullptr)
            screen.emplace();
        const juce::ScopedJuceInitialiser_GUI juceIsUp;
        teachScreenWords();
        draw (options);
        return 0;
    }
    catch (const DrawError& error)
    {
        std::cerr << error.what() << std::endl;
        return 1;
    }
}
