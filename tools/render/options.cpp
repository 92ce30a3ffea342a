/*
 * Turns the words of a command line into a filled-in RenderOptions, or throws a RenderError that
 * says which word is wrong. One loop walks through the words: each option takes the words that
 * belong to it and writes them to its field, and what must not be missing is checked after the
 * last word. Parameter changes are gathered as text and sorted by time. Their values get a type
 * only later, when readValueLike compares them with what the parameter holds at that moment.
 */
#include "render/options.h"

#include "common/numbers.h"
#include <algorithm>

// Written by hand beside parse(), so a new option has to be added in both places. The rate and
// block shown here repeat the defaults of the fields in RenderOptions.
const char* const RenderOptions::usage =
    R"(render (--circuit TYPE | --network FILE.xml | --module NAME | --preset FILE)
       (--in FILE.wav | --sine HZ PEAK | --impulse PEAK | --noise PEAK | --silence) --seconds S
       [--rate 48000] [--block 512] [--double] [--stereo] [--shared FOLDER]
       [--in-pin NAME] [--out-pin NAME]
       [--set NAME=VALUE]... [--at SECONDS NAME=VALUE]... [--out FILE.wav] [--time])";

namespace
{
/** Hands out the words of the command line one by one. */
class Arguments
{
public:
    explicit Arguments (const juce::StringArray& w) : words (w) {}

    bool isAtEnd() const { return next >= words.size(); }

    // Takes the next word as it is, even if it starts with dashes, and moves on. The option is
    // passed along only to be named in the error.
    juce::String takeWord (const juce::String& option)
    {
        if (isAtEnd())
            throw RenderError (option + " needs one more word");
        return words[next++];
    }

    double takeNumber (const juce::String& option, double smallest, double largest)
    {
        const auto word = takeWord (option);
        const auto number = readFiniteNumber (word);
        // Both limits are allowed values. The test for a missing number has to come first, because
        // the comparisons read it.
        if (!number || *number < smallest || *number > largest)
            throw RenderError (option + " takes a number from " + numberText (smallest) + " to " +
                               numberText (largest) + ", not \"" + word + "\"");
        return *number;
    }

private:
    // Only a reference, so the array must outlive this object.
    const juce::StringArray& words;
    int next = 0;
};

// Splits at the first equals sign: "Mode=a=b" gives the name "Mode" and the value "a=b". An empty
// value passes, an empty name doesn't.
ParameterChange readChange (const juce::String& option, double seconds, const juce::String& text)
{
    if (!text.containsChar ('=') || text.startsWithChar ('='))
        throw RenderError (option + " takes NAME=VALUE, not \"" + text + "\"");
    return { seconds, text.upToFirstOccurrenceOf ("=", false, false), text.fromFirstOccurrenceOf ("=", false, false) };
}
} // namespace

RenderOptions RenderOptions::parse (const juce::StringArray& words)
{
    // The longest time at the highest rate is 3600 * 384000 = 1382400000 samples, which still fits
    // the int of getSampleCount(). Raising either limit needs a new look at that.
    constexpr double longest = 3600.0, loudest = 10000.0;

    RenderOptions o;
    const auto choose = [&o] (Source what, const juce::String& name)
    {
        // A second source is refused, even of the same kind, while options such as --rate may be
        // repeated and the last one counts.
        if (o.what != Source::none)
            throw RenderError ("Name one thing to play through: a circuit, a network, a module or a preset");
        o.what = what;
        o.name = name;
    };
    const auto feed = [&o] (Signal input)
    {
        if (o.input != Signal::none)
            throw RenderError ("Name one signal to play");
        o.input = input;
    };

    // Words are taken strictly from left to right: "--sine 440 0.5" sets the frequency to 440 and
    // then the peak to 0.5. A fraction in --block is cut off, so 512.9 becomes 512.
    for (Arguments args (words); !args.isAtEnd();)
    {
        // The loop has just checked that a word is left, so this can't throw and needs no option
        // name.
        const auto option = args.takeWord ({});
        if (option == "--circuit")
            choose (Source::circuit, args.takeWord (option));
        else if (option == "--network")
            choose (Source::network, args.takeWord (option));
        else if (option == "--module")
            choose (Source::module, args.takeWord (option));
        else if (option == "--preset")
            choose (Source::preset, args.takeWord (option));
        else if (option == "--in")
        {
            feed (Signal::file);
            o.inputFile = args.takeWord (option);
        }
        else if (option == "--sine")
        {
            feed (Signal::sine);
            o.frequency = args.takeNumber (option, 0.001, 1e6);
            o.peak = args.takeNumber (option, 0.0, loudest);
        }
        else if (option == "--impulse" || option == "--noise")
        {
            feed (option == "--noise" ? Signal::noise : Signal::impulse);
            o.peak = args.takeNumber (option, 0.0, loudest);
        }
        else if (option == "--silence")
            feed (Signal::silence);
        else if (option == "--seconds")
            o.seconds = args.takeNumber (option, 0.001, longest);
        else if (option == "--rate")
            o.rate = args.takeNumber (option, 8000.0, 384000.0);
        else if (option == "--block")
            o.block = (int) args.takeNumber (option, 1.0, 65536.0);
        else if (option == "--double")
            o.doublePrecision = true;
        else if (option == "--stereo")
            o.stereo = true;
        else if (option == "--shared")
            o.sharedFolder = args.takeWord (option);
        else if (option == "--in-pin")
            o.inPin = args.takeWord (option);
        else if (option == "--out-pin")
            o.outPin = args.takeWord (option);
        else if (option == "--set")
            o.changes.push_back (readChange (option, 0.0, args.takeWord (option)));
        else if (option == "--at")
        {
            // The time stands before the change, so it has to be taken first, in a statement of
            // its own.
            const double seconds = args.takeNumber (option, 0.0, longest);
            o.changes.push_back (readChange (option, seconds, args.takeWord (option)));
        }
        else if (option == "--out")
            o.outputFile = args.takeWord (option);
        else if (option == "--time")
            o.showTime = true;
        else
            throw RenderError ("There is no option " + option);
    }

    if (o.what == Source::none)
        throw RenderError ("Name something to play through: --circuit, --network, --module or --preset");
    if (o.input == Signal::none)
        throw RenderError ("Name a signal to play: --in, --sine, --impulse, --noise or --silence");
    // Zero can only mean that the option wasn't given, as --seconds takes nothing below 0.001.
    if (o.seconds == 0.0)
        throw RenderError ("Say how long it should play: --seconds");

    // Stable, so that changes at the same time stay in the order typed. With "--set Gain=1 --at 0
    // Gain=2" both are at 0 seconds, and 2 comes last.
    std::stable_sort (o.changes.begin(), o.changes.end(),
                      [] (const auto& a, const auto& b) { return a.seconds < b.seconds; });
    return o;
}

// The kind of the current value decides: a string takes the text unread, anything else needs a
// number.
juce::var readValueLike (const juce::var& current, const juce::String& text)
{
    if (current.isString())
        return text;
    const auto number = readTypedNumber (text);
    if (!number)
        throw RenderError ("\"" + text + "\" is no number");
    if (current.isDouble())
        return *number;
    // Whole-number kinds lose the fraction: "2.7" becomes 2.
    return current.isInt64() ? juce::var ((juce::int64) *number) : juce::var ((int) *number);
}
