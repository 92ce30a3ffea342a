#pragma once

/** Notices when a question or a message that wanders from circuit to circuit comes back to a place where it has been,
    as it does in a feedback loop. Each thread sees only its own wanderings, and nothing is allocated. */
class loopGuard
{
public:
    explicit loopGuard (const void* placeToVisit) : place (placeToVisit), previous (last) { last = this; }
    ~loopGuard() { last = previous; }

    loopGuard (const loopGuard&) = delete;
    loopGuard& operator= (const loopGuard&) = delete;

    bool closesLoop() const
    {
        for (const auto* visit = previous; visit != nullptr; visit = visit->previous)
            if (visit->place == place)
                return true;
        return false;
    }

private:
    const void* const place;
    const loopGuard* const previous;
    static inline thread_local const loopGuard* last = nullptr;
};
