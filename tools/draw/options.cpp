/*
 * Turns the words of the command line into a DrawOptions, or throws a DrawError that says what is
 * wrong with them. parse() goes through the words once: three switches stand alone, and every
 * other option takes the word after it as its value. Paths go through getFile() and the values of
 * --set through readValue(). What the options must fulfil together is checked after the last word,
 * so their order is free. A repeated option replaces its value, but --do and --get add to their
 * lists and --set adds or replaces by name.
 */
#include "options.h"

const char* const DrawOptions::usage = R"(Opens a window, lets a hand act on it, and writes what is seen.

  draw (--skin FILE.xml | --module NAME | --editor [--in-host] [--preset NAME|FILE] | --gig 'PRESET|PRESET...' |
        --faces VIEW | --circuits NAMES | --bank FOLDER)
       [--shared FOLDER] [--scale S] [--set NAME=VALUE]... [--do STEP]... [--get NAME]... [--out FILE.png|.jpg] [--time]

A skin's folder is its archive, with the pictures of the shared data folder behind it. The tool keeps what the controls
say and answers what they ask, beginning with --set: 1 is a whole number, 1.0 a real one, anything else a text.
A module is seen as its panel and plays behind it: --set and --get are its parameters.
Faces are those of all modules side by side, as pedals or in the rack: VIEW is "pedal" or "rack".
Circuits are schematics of all types with one of the NAMES, or a part of it, in their own.
A bank is a folder of presets: each gets its "screenshot.jpg", which the preset browser shows.
The editor opens with the rig that a newcomer gets, or with a preset, as it is in the program's own window or in that of a
host. Steps find their control in an open menu, else in the dialog on top, else in the title bar, else on the panels that
are shown; a panel has the name of its module, and "right NAME" opens its menu. A gig is the program in gig mode with
presets in its slots, the first of which plays.

Steps run in order. NAME is a control's map name or what else can be read there, with spaces in quotes ("click 'On top'"),
and the mouse goes to the middle of it:
  "point NAME"   "press NAME"   "move DX DY"   "release"   "click NAME"   "double NAME"   "right NAME"   "wheel NAME UP"   "wait MS"

--get prints NAME=VALUE. --time prints how much work it is to draw, to open and to keep up with what moves.
)";

namespace
{
// A relative path counts from the folder the tool was started in; an absolute one is taken as it
// is.
juce::File getFile (const juce::String& path) { return juce::File::getCurrentWorkingDirectory().getChildFile (path); }

// Gives the value its type by its characters: "1" becomes an int, "1.0" a double and "on" stays a
// text, as does an empty value.
juce::var readValue (const juce::String& text)
{
    // Tested first, because a whole number would pass the test for real ones as well.
    if (text.isNotEmpty() && text.containsOnly ("-0123456789"))
        return text.getIntValue();
    // The demand for a digit keeps a word such as "e" a text, though its letter may stand in a
    // number.
    if (text.isNotEmpty() && text.containsOnly ("+-.0123456789eE") && text.containsAnyOf ("0123456789"))
        return text.getDoubleValue();
    return text;
}
} // namespace

DrawOptions DrawOptions::parse (const juce::StringArray& words)
{
    DrawOptions o;
    for (int i = 0; i < words.size(); ++i)
    {
        const auto& option = words[i];
        if (option == "--time")
        {
            o.showTime = true;
            continue;
        }
        if (option == "--in-host")
        {
            o.isInHost = true;
            continue;
        }
        if (option == "--editor")
        {
            o.isEditor = true;
            continue;
        }

        // Reading past the end of a StringArray gives an empty string, so the check may follow the
        // reading. The next word is taken whatever it looks like: "--get --time" asks for
        // something called "--time".
        const auto& value = words[++i];
        if (i >= words.size())
            throw DrawError (option + " needs a value.");
        if (option == "--skin")
            o.skin = getFile (value);
        else if (option == "--module")
            o.module = value;
        else if (option == "--faces")
            o.faces = value;
        else if (option == "--circuits")
            o.circuits = value;
        else if (option == "--gig")
            o.gig = juce::StringArray::fromTokens (value, "|", {});
        else if (option == "--preset")
            o.preset = value;
        else if (option == "--bank")
            o.bank = getFile (value);
        else if (option == "--shared")
            o.sharedFolder = getFile (value);
        else if (option == "--scale")
            o.scale = value.getDoubleValue();
        else if (option == "--set")
        {
            // Below 1 covers both mistakes: -1 when there is no equals sign, and 0 when no name
            // stands before it.
            if (value.indexOfChar ('=') < 1)
                throw DrawError ("--set takes NAME=VALUE.");
            // Split at the first equals sign, so a value may hold others: "A=B=C" sets A to "B=C".
            o.values[value.upToFirstOccurrenceOf ("=", false, false)] =
                readValue (value.fromFirstOccurrenceOf ("=", false, false));
        }
        else if (option == "--do")
            o.steps.add (value);
        else if (option == "--get")
            o.questions.add (value);
        else if (option == "--out")
            o.picture = getFile (value);
        else
            throw DrawError ("There is no option " + option + ".");
    }
    // Each subject counts as 0 or 1 and the sum must be 1, so none is refused as well as two. An
    // empty value counts as not given. open() relies on this.
    if ((o.skin != juce::File()) + o.module.isNotEmpty() + o.isEditor + o.faces.isNotEmpty() + o.circuits.isNotEmpty() +
            !o.gig.isEmpty() + (o.bank != juce::File()) !=
        1)
        throw DrawError ("What shall be drawn? Name a skin, a module, the editor, all faces, circuits or a bank.");
    // A skin can use its own folder instead, as DrawnSkin does.
    if (o.sharedFolder == juce::File() && o.skin == juce::File())
        throw DrawError ("Where are the modules? Name the data folder with --shared.");
    // Written as the negation of the allowed range, so that a NaN, which fails every comparison,
    // is refused too. A text without a number reads as 0 and is refused likewise.
    if (o.scale && !(*o.scale >= 0.25 && *o.scale <= 8.0))
        throw DrawError ("--scale goes from 0.25 to 8.");
    return o;
}
