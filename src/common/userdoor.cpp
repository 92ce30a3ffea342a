/*
 * Brings notices, questions and long jobs from any thread to the door in place. The free functions
 * move to the message thread and ask getDoor() there, which creates MessageBoxes when no door is
 * set. MessageBoxes keeps questions in a queue whose front is on the screen; its answer removes it
 * and shows the next. WatchedWork runs a job on its own thread and polls for the end by timer. The
 * queue has no lock and relies on the message thread; doorLock guards just the pointer to the
 * door.
 */
#include "common/userdoor.h"

#include <algorithm>
#include <deque>
#include <iostream>
#include <juce_gui_basics/juce_gui_basics.h>
#include <utility>

namespace
{
/** Work on a thread of its own. A window tells of it as soon as it takes longer than a glance. It belongs to itself. */
class WatchedWork : private juce::Thread, private juce::Timer, private juce::DeletedAtShutdown
{
public:
    WatchedWork (const juce::String& t, std::function<void()> j, std::function<void()> d)
        : Thread (t), title (t), job (std::move (j)), whenDone (std::move (d))
    {
        startThread();
        startTimer (50);
    }
    // Waits without limit for the job to end. This must happen here, while the members that the
    // job uses still exist.
    ~WatchedWork() override { stopThread (-1); } // half the work may be worse than none

private:
    void run() override { job(); }

    void timerCallback() override
    {
        if (isThreadRunning())
        {
            // A job of 300 ms ends without a window. The unsigned difference stays right when the
            // counter wraps.
            if (window == nullptr && juce::Time::getMillisecondCounter() - start > 400)
                showWindow();
            return;
        }
        // The thread has ended. The object lives until whenDone, its own member, has returned, and
        // goes even if that throws.
        const std::unique_ptr<WatchedWork> self (this);
        // Closed first, so that whenDone can open a window of its own.
        window.reset();
        whenDone();
    }

    void showWindow()
    {
        window = std::make_unique<juce::AlertWindow> (title, juce::String(), juce::MessageBoxIconType::NoIcon);
        window->addProgressBarComponent (progress);
        // Escape would close the window while the job goes on.
        window->setEscapeKeyCancels (false);
        window->setAlwaysOnTop (true);
        window->enterModalState();
    }

    const juce::String title;
    const std::function<void()> job, whenDone;
    const juce::uint32 start = juce::Time::getMillisecondCounter();
    // The progress bar keeps a reference to this, so it is declared before the window and outlives
    // it.
    double progress = -1; ///< how far it is nobody knows
    std::unique_ptr<juce::AlertWindow> window;
};

/** Message boxes of the program; lines on the terminal where there is no display. One box follows the other: of two at
    once, only the last one listens, and the window manager may well hide it behind the first. */
class MessageBoxes : public UserDoor, public std::enable_shared_from_this<MessageBoxes>
{
public:
    // A notice is a question with one button and no callback, and so takes its turn in the same
    // queue.
    void notify (const juce::String& title, const juce::String& text) override { ask ({ title, text, { "OK" } }, {}); }

    void ask (const UserQuestion& question, Answer whenAnswered) override
    {
        // No box could be answered here, so the caller gets its -1 at once instead of waiting
        // forever.
        if (juce::Desktop::getInstance().getDisplays().displays.isEmpty())
        {
            std::cerr << question.title << ": " << question.text << std::endl;
            if (whenAnswered)
                whenAnswered (-1);
            return;
        }

        waiting.emplace_back (question, std::move (whenAnswered));
        // With more than one in the queue a box is already open, and answerFirst() will come to
        // this one.
        if (waiting.size() == 1)
            showFirst();
    }

    void withdraw (const juce::String& text) override
    {
        const auto found = std::find_if (waiting.begin(), waiting.end(),
                                         [&text] (const auto& other) { return other.first.text == text; });
        if (found == waiting.end())
            return;
        // One that still waits is erased, and its callback is never called. The one on the screen
        // must stay in the queue: closing its box leads to answerFirst (-1), which removes it.
        // Erased here, it would cost the next question its place.
        if (found != waiting.begin())
            waiting.erase (found);
        else if (box != nullptr)
            box->exitModalState (0);
    }

    void work (const juce::String& title, std::function<void()> job, std::function<void()> whenDone) override
    {
        // Without a display the job runs right here, and whenDone is called before this returns.
        if (juce::Desktop::getInstance().getDisplays().displays.isEmpty())
            return UserDoor::work (title, std::move (job), std::move (whenDone));

        new WatchedWork (title, std::move (job), std::move (whenDone));
    }

private:
    void showFirst()
    {
        const auto& question = waiting.front().first;
        box = new juce::AlertWindow (question.title, question.text, juce::MessageBoxIconType::NoIcon);
        // Buttons count from 1 because a box closed without a choice gives 0. Less one, that makes
        // 0 for the first button and -1 for none.
        for (int i = 0; i < question.buttons.size(); ++i)
            box->addButton (question.buttons[i], i + 1);
        box->setAlwaysOnTop (true);
        // The box deletes itself when dismissed, hence the SafePointer. The callback's shared
        // pointer keeps this door alive until then, even if another has taken its place.
        box->enterModalState (true,
                              juce::ModalCallbackFunction::create ([self = shared_from_this()] (int result)
                                                                   { self->answerFirst (result - 1); }),
                              true);
    }

    void answerFirst (int button)
    {
        // The answered question stays in front during its callback. If that asks another, the
        // queue grows from 1 to 2 and ask() opens nothing; after pop_front() the new one is shown
        // below.
        if (const auto whenAnswered = waiting.front().second)
            whenAnswered (button);
        waiting.pop_front();
        if (!waiting.empty())
            showFirst();
    }

    std::deque<std::pair<UserQuestion, Answer>> waiting; ///< the first one is shown
    juce::Component::SafePointer<juce::AlertWindow> box;
};

juce::CriticalSection doorLock;
std::shared_ptr<UserDoor> currentDoor;

// Returns a shared pointer, so the door is used after the lock is released and survives being
// replaced meanwhile.
std::shared_ptr<UserDoor> getDoor()
{
    const juce::ScopedLock lock (doorLock);
    if (currentDoor == nullptr)
        currentDoor = createMessageBoxes();
    return currentDoor;
}

void onMessageThread (std::function<void()> action)
{
    // Without a message manager there is no thread to move to, so the caller's own does the work.
    auto* messages = juce::MessageManager::getInstanceWithoutCreating();
    if (messages == nullptr || messages->isThisTheMessageThread())
        action();
    else
        juce::MessageManager::callAsync (std::move (action));
}
} // namespace

void UserDoor::work (const juce::String&, std::function<void()> job, std::function<void()> whenDone)
{
    job();
    whenDone();
}

void notifyUser (const juce::String& text) { notifyUser ("Corvane", text); }

void notifyUser (const juce::String& title, const juce::String& text)
{
    // The door is looked up when the action runs, so it is the one in place then.
    onMessageThread ([title, text] { getDoor()->notify (title, text); });
}

void notifyUserLater (const juce::String& title, const juce::String& text)
{
    const auto notify = [title, text] { notifyUser (title, text); };
    // Posts even from the message thread, so that the caller can return and release its locks
    // first. When nothing can be posted, the notice is given directly.
    if (juce::MessageManager::getInstanceWithoutCreating() == nullptr || !juce::MessageManager::callAsync (notify))
        notify();
}

void withdrawNotice (const juce::String& text)
{
    onMessageThread ([text] { getDoor()->withdraw (text); });
}

void askUser (const UserQuestion& question, UserDoor::Answer whenAnswered)
{
    onMessageThread ([question, whenAnswered] { getDoor()->ask (question, whenAnswered); });
}

void workForUser (const juce::String& title, std::function<void()> job, std::function<void()> whenDone)
{
    onMessageThread ([title, job, whenDone] { getDoor()->work (title, job, whenDone); });
}

// showFirst() calls shared_from_this(), which needs an object owned by a shared pointer.
std::shared_ptr<UserDoor> createMessageBoxes() { return std::make_shared<MessageBoxes>(); }

std::shared_ptr<UserDoor> setUserDoor (std::shared_ptr<UserDoor> door)
{
    const juce::ScopedLock lock (doorLock);
    // The old door is handed out and not destroyed under the lock.
    return std::exchange (currentDoor, std::move (door));
}
