#pragma once

#include <atomic>
#include <string>
#include <sys/types.h>
#include <thread>
#include <utility>

/** A screen that nobody sees, for as long as the object lives. Make it before JUCE looks for a display. */
class VirtualScreen
{
public:
    VirtualScreen();
    ~VirtualScreen();

    /** How many windows are to be seen on it. */
    static int countWindows();
    /** Whether somebody has taught it a word of window managers. */
    static bool knows (const char* word);
    /** Whether window managers are told that a window can't be stretched. */
    static bool hasOneSize (unsigned long window);
    /** Where its upper left corner is. */
    static std::pair<int, int> getPlace (unsigned long window);

    VirtualScreen (const VirtualScreen&) = delete;
    VirtualScreen& operator= (const VirtualScreen&) = delete;

private:
    bool start (const std::string& display);

    pid_t server = -1;
    struct _XDisplay* connection = nullptr; ///< which lasts as long as the server
};

/** A window manager on a busy machine: the frame of a new window stands in the corner of the screen for a while. Close
    all windows before it ends. */
class SlowWindowManager
{
public:
    SlowWindowManager();
    ~SlowWindowManager();

    SlowWindowManager (const SlowWindowManager&) = delete;
    SlowWindowManager& operator= (const SlowWindowManager&) = delete;

private:
    void manage();

    struct _XDisplay* const display;
    std::atomic<bool> isEnding = false;
    std::thread thread;
};
