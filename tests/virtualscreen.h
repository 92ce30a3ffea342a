#pragma once

#include <string>
#include <sys/types.h>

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

    VirtualScreen (const VirtualScreen&) = delete;
    VirtualScreen& operator= (const VirtualScreen&) = delete;

private:
    bool start (const std::string& display);

    pid_t server = -1;
};
