/*
 * Holds the simulator for the length of one deck. The constructor takes the lock, switches the
 * thread to plain numbers, loads the deck and collects its node names; the destructor makes the
 * library forget the deck before the members undo the rest in reverse order. All runs share one
 * library object, so a run on another thread waits in its constructor until this one is gone.
 */
#include "spice/simulator/simulatorrun.h"

#include "common/numbers.h"

#include <atomic>
#include <clocale>

namespace
{
juce::CriticalSection simulatorLock;
std::atomic<int> runCount{ 0 };

/** Stays open until the process ends: closing it loses the memory that it set up for itself. */
SimulatorLibrary& theLibrary()
{
    static auto* const library = new SimulatorLibrary;
    return *library;
}

/** The node words of an element line. */
juce::StringArray getNodesOf (const DeckElement& element)
{
    // The words leave out the element's name, so a resistor's nodes are words 0 and 1. A
    // controlled source has two more for its control pair unless an expression takes their place.
    // The last word of a 'q' is no node: "c b e model" gives three.
    int count = 2;
    switch (element.type())
    {
        case 'g':
        case 'e':
            count = element.words[2].startsWith ("value") ? 2 : 4;
            break;
        case 'q':
            count = element.words.size() - 1;
            break;
        case 'j':
            count = 3;
            break;
        default:
            break;
    }

    juce::StringArray nodes;
    for (int i = 0; i < count && i < element.words.size(); ++i)
        nodes.add (element.words[i]);
    return nodes;
}
} // namespace

#if JUCE_WINDOWS
class SimulatorRun::PlainNumbers
{
public:
    PlainNumbers()
        : oldMode (_configthreadlocale (_ENABLE_PER_THREAD_LOCALE)), oldNumbers (setlocale (LC_NUMERIC, nullptr))
    {
        setlocale (LC_NUMERIC, "C");
    }

    ~PlainNumbers()
    {
        // Must come while the thread still has a locale of its own, or it would change the numbers
        // of the whole process.
        setlocale (LC_NUMERIC, oldNumbers.c_str());
        _configthreadlocale (oldMode);
    }

private:
    // The order matters: the thread gets its own locale before the old setting is read. That is
    // kept as a copy, since a later setlocale may overwrite the returned text.
    int oldMode;
    std::string oldNumbers;
};
#else
class SimulatorRun::PlainNumbers
{
public:
    PlainNumbers() : old (uselocale (plain())) {}
    ~PlainNumbers() { uselocale (old); }

private:
    static locale_t plain()
    {
        static const locale_t locale = newlocale (LC_ALL_MASK, "C", nullptr);
        return locale;
    }

    locale_t old;
};
#endif

SimulatorRun::SimulatorRun (const juce::StringArray& source, const std::vector<spiceNodeAlias>& nodeAliases)
    : lock (simulatorLock), plainNumbers (std::make_unique<PlainNumbers>()), library (theLibrary()), deck (source),
      aliases (nodeAliases)
{
    for (const auto& element : deck.getElements())
        for (const auto& node : getNodesOf (element))
            if (node != "0" && node != "gnd" && std::find (nodes.begin(), nodes.end(), node) == nodes.end())
                nodes.push_back (node);

    loaded = library.loadDeck (deck.getLines());
    ++runCount;
}

SimulatorRun::~SimulatorRun() { library.discardDeck(); }

juce::String SimulatorRun::findNode (const juce::String& name) const
{
    const auto find = [this] (const juce::String& wanted) -> juce::String
    {
        for (const auto& node : nodes)
            if (node.equalsIgnoreCase (wanted))
                return node;
        return {};
    };

    if (const auto node = find (name); node.isNotEmpty())
        return node;

    // An alias works both ways but for one step only: find() looks at the circuit's nodes alone,
    // so a chain of aliases isn't followed.
    for (const auto& [first, second] : aliases)
    {
        if (first.equalsIgnoreCase (name))
            return find (second);
        if (second.equalsIgnoreCase (name))
            return find (first);
    }
    return {};
}

void SimulatorRun::setResistor (const juce::String& name, double ohms)
{
    if (deck.findElement (name) != nullptr)
        command ("alter " + name.toLowerCase() + " = " + numberText (ohms));
}

void SimulatorRun::initialise()
{
    const juce::ScopedLock scope (simulatorLock);
    const PlainNumbers plain;
    theLibrary().isAvailable();
}

int SimulatorRun::getRunCount() { return runCount; }
