#include "app/standalone/interfacewatch.h"

#include <algorithm>

namespace
{
constexpr int looksPerSecond = 20; // a howl needs little more time
}

void InterfaceWatch::start() { startTimerHz (looksPerSecond); }

void InterfaceWatch::stop()
{
    stopTimer();
    recorded.clear();
    pulledOut = false;
}

/** By their names, since a card that comes back may have another number. */
InterfaceWatch::SoundCards InterfaceWatch::findSoundCards() const
{
    SoundCards cards;
    const auto findFolders = [] (const juce::File& parent, const char* name)
    { return parent.findChildFiles (juce::File::findDirectories, false, name); };
    for (const auto& card : findFolders (folder, "card*"))
    {
        const auto name = card.getChildFile ("id").loadFileAsString().trim();
        cards.all.add (name);
        for (const auto& input : findFolders (card, "pcm*c"))
            for (const auto& part : findFolders (input, "sub*"))
            {
                const auto status = part.getChildFile ("status").loadFileAsString();
                if (!status.contains ("RUNNING"))
                    continue;
                cards.recording.add (name);
                const int owner = status.fromFirstOccurrenceOf ("owner_pid   :", false, false).getIntValue();
                cards.isOurs = cards.isOurs || juce::File ("/proc/self/task/" + juce::String (owner)).isDirectory();
            }
    }
    return cards;
}

void InterfaceWatch::timerCallback()
{
    const auto cards = findSoundCards();
    const auto isAnyOf = [&cards] (const juce::StringArray& names)
    {
        return std::any_of (cards.recording.begin(), cards.recording.end(),
                            [&names] (const auto& name) { return names.contains (name); });
    };
    if (pulledOut)
    {
        recorded.clear(); // else it would be missed again as soon as another one plays in its place
        if (successors.isEmpty())
            successors = cards.recording;
        pulledOut = !cards.isOurs && (cards.recording.isEmpty() || isAnyOf (successors)) &&
                    std::all_of (cards.recording.begin(), cards.recording.end(),
                                 [this] (const auto& name) { return left.contains (name); });
        return;
    }

    // One that is pulled out stops recording a moment before it vanishes.
    for (auto& [name, recording] : recorded)
        ++recording.looksAgo;
    for (const auto& name : cards.recording)
        recorded[name] = { 0, cards.recording };
    std::erase_if (recorded, [&] (const auto& card) { return card.second.looksAgo > looksPerSecond || cards.isOurs; });
    left = cards.all;
    successors.clear();

    // Where another card goes on recording, the guitar may well come in by that: it was only a webcam that has gone.
    pulledOut =
        std::any_of (recorded.begin(), recorded.end(),
                     [&] (const auto& card) { return !left.contains (card.first) && !isAnyOf (card.second.cards); });
}
