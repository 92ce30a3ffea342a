#pragma once

#include "common/answermemory.h"
#include "spice/simulator/packedresults.h"

/** What the simulator has found out already, by the whole text of the question: the netlist with all its values. It
    begins with what the data folder knows of its own modules, so that even the first visit to a preset takes no time.
    Callable from any thread. */
class SimulatorAnswers
{
public:
    /** Begins with what a data folder knows. */
    explicit SimulatorAnswers (const juce::File& dataFolder);
    static SimulatorAnswers& getInstance();

    template <class Record>
    bool find (const juce::String& question, Record& record)
    {
        const auto known = findBytes (question);
        if (!known)
            return false;
        PackedResults results (*known);
        auto read = record;
        passResults (results, read);
        if (results.wereWhole())
            record = std::move (read);
        return results.wereWhole();
    }

    template <class Record>
    void keep (const juce::String& question, Record record)
    {
        PackedResults results;
        passResults (results, record);
        found.keep (getKey (question), results.getBytes());
    }

    /** Writes what was found since then into the data folder. */
    [[nodiscard]] juce::Result write() const;

private:
    static juce::String getKey (const juce::String& question);
    std::optional<PackedResults::Bytes> findBytes (const juce::String& question);

    const juce::File file;
    std::unordered_map<juce::String, PackedResults::Bytes> ofModules;
    AnswerMemory<PackedResults::Bytes> found{ 5000 };
};
