#pragma once

/** Tells the host what the player does to a control that one of its automation slots follows. */
class automationlistener
{
public:
    virtual ~automationlistener() = default;

    virtual void beginGesture (int /*slot*/) {}
    virtual void valueChanged (int /*slot*/, float /*value0to1*/) {}
    virtual void endGesture (int /*slot*/) {}
    /** False where no host could follow. */
    virtual bool isAutomationAvailable() const { return false; }
};
