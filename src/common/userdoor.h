#pragma once

#include <functional>
#include <juce_core/juce_core.h>
#include <memory>

/** A question with the texts of its buttons. */
struct UserQuestion
{
    juce::String title;
    juce::String text;
    juce::StringArray buttons;
};

/** The one door through which the system speaks to the player. The program shows message boxes, the editor its own
    dialogs, a test gives the answers. */
class UserDoor
{
public:
    /** Receives the index of the chosen button, or -1 when the question was closed without an answer. */
    using Answer = std::function<void (int button)>;

    virtual ~UserDoor() = default;
    virtual void notify (const juce::String& title, const juce::String& text) = 0;
    virtual void ask (const UserQuestion& question, Answer whenAnswered) = 0;
    /** Takes back a notice that the player may not have read yet, since it is no longer true. */
    virtual void withdraw (const juce::String& /*text*/) {}

    /** Does work that takes a while, then calls back on the message thread. Where the player watches, the work runs on
       a thread of its own, and he sees that it goes on. */
    virtual void work (const juce::String& title, std::function<void()> job, std::function<void()> whenDone);
};

/** Shows a notice and goes on. Callable from any thread, never under a lock. */
void notifyUser (const juce::String& text);
void notifyUser (const juce::String& title, const juce::String& text);

/** The same once the caller is done, for those who may hold a lock. */
void notifyUserLater (const juce::String& title, const juce::String& text);

/** The notice with that text closes by itself, or never appears. */
void withdrawNotice (const juce::String& text);

/** Asks and goes on; the answer arrives later on the message thread. Callable from any thread, never under a lock. */
void askUser (const UserQuestion& question, UserDoor::Answer whenAnswered);

/** Does something that takes a while without keeping the player's window waiting; see UserDoor::work(). */
void workForUser (const juce::String& title, std::function<void()> job, std::function<void()> whenDone);

/** What speaks while no door is in place, for doors that hand something on. */
std::shared_ptr<UserDoor> createMessageBoxes();

/** Puts another door in place and returns the one that was there (null: message boxes). */
std::shared_ptr<UserDoor> setUserDoor (std::shared_ptr<UserDoor> door);
