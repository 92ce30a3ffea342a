#pragma once

#include <string>
#include <sys/types.h>

/** A screen that nobody sees, for as long as the object lives. Make it before JUCE looks for a display. */
class virtualscreen
{
public:
    virtualscreen();
    ~virtualscreen();

    /** How many windows are to be seen on it. */
    static int countWindows();

    virtualscreen (const virtualscreen&) = delete;
    virtualscreen& operator= (const virtualscreen&) = delete;

private:
    bool start (const std::string& display);

    pid_t server = -1;
};
