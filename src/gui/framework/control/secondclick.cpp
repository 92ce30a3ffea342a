#include "gui/framework/control/secondclick.h"

#include "gui/framework/control/bubblemessage.h"
#include "gui/framework/control/eventtime.h"
#include "gui/framework/control/windowevents.h"

namespace
{
/** Lies unseen where the mouse was pressed, for as long as another press belongs to that one. */
class ClickCatcher : public juce::Component, private juce::Timer, private juce::DeletedAtShutdown
{
public:
    ClickCatcher()
    {
        setAlwaysOnTop (true);
        setMouseClickGrabsKeyboardFocus (false); // the first click may have opened a name for writing
    }

    void cover (juce::Component& window, const juce::MouseInputSource& mouse)
    {
        constexpr int reach = 8; // two presses that are further apart are no double click
        const auto place = window.getLocalPoint (nullptr, mouse.getLastMouseDownPosition()).roundToInt();
        setBounds (juce::Rectangle (2 * reach, 2 * reach).withCentre (place));
        window.addAndMakeVisible (this);
        const auto age = (getEventTime() - mouse.getLastMouseDownTime()).inMilliseconds();
        const int slowest = juce::MouseEvent::getDoubleClickTimeout() * 3 / 2; // of hands that miss the double click
        startTimer ((int) juce::jlimit<juce::int64> (1, slowest, slowest - age));
    }

    /** The hand goes on scrolling. */
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override { setVisible (false); }

private:
    void timerCallback() override
    {
        stopTimer();
        const SafePointer self (this);
        WindowEvents::deliver(); // a program that was busy hasn't heard of the second click yet
        if (!isTimerRunning())
            delete self.getComponent();
    }
};

juce::Component::SafePointer<ClickCatcher> catcher;
} // namespace

void catchSecondClick (juce::Component& changed)
{
    if (catcher == nullptr)
        catcher = new ClickCatcher();
    catcher->cover (*findTopLevelGuiComponent (&changed), juce::Desktop::getInstance().getMainMouseSource());
}

void forgetLastClick()
{
    if (catcher != nullptr)
        catcher->setVisible (false);
}
