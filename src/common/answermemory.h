#pragma once

#include <juce_core/juce_core.h>
#include <list>
#include <optional>
#include <unordered_map>

/** Answers that took long to find, by their questions. It holds so many of them: the one that nobody has asked for
    longest makes room for the next. Callable from any thread. */
template <class Answer>
class AnswerMemory
{
public:
    explicit AnswerMemory (size_t mostAnswers) : most (mostAnswers) {}

    std::optional<Answer> find (const juce::String& question)
    {
        const juce::ScopedLock sl (lock);
        const auto known = places.find (question);
        if (known == places.end())
            return {};
        answers.splice (answers.begin(), answers, known->second);
        return known->second->answer;
    }

    void keep (const juce::String& question, const Answer& answer)
    {
        const juce::ScopedLock sl (lock);
        if (places.contains (question)) // two threads asked at the same time
            return;
        answers.push_front ({ question, answer });
        places[question] = answers.begin();
        if (answers.size() > most)
        {
            places.erase (answers.back().question);
            answers.pop_back();
        }
    }

    /** Calls work (question, answer) for all. */
    template <typename Work>
    void forEach (const Work& work) const
    {
        const juce::ScopedLock sl (lock);
        for (const auto& [question, answer] : answers)
            work (question, answer);
    }

private:
    struct Known
    {
        juce::String question;
        Answer answer;
    };

    const size_t most;
    juce::CriticalSection lock;
    std::list<Known> answers; ///< asked for last comes first
    std::unordered_map<juce::String, typename std::list<Known>::iterator> places;
};
