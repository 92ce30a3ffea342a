#pragma once

/** Notices when a question or a message that wanders from circuit to circuit comes back to a place where it has been,
    as it does in a feedback loop. Each thread sees only its own wanderings, and nothing is allocated. */
class LoopGuard
{
public:
    explicit LoopGuard (const void* placeToVisit) : place (placeToVisit), previous (last) { last = this; }
    ~LoopGuard() { last = previous; }

    LoopGuard (const LoopGuard&) = delete;
    LoopGuard& operator= (const LoopGuard&) = delete;

    bool closesLoop() const
    {
        for (const auto* visit = previous; visit != nullptr; visit = visit->previous)
            if (visit->place == place)
                return true;
        return false;
    }

private:
    const void* const place;
    const LoopGuard* const previous;
    static inline thread_local const LoopGuard* last = nullptr;
};
