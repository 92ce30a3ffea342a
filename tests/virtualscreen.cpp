#include "virtualscreen.h"

#include <X11/Xlib.h>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

namespace
{
/** JUCE takes for granted that a window manager has taught the server these words. */
void nameWindowTypes()
{
    auto* display = XOpenDisplay (nullptr);
    if (display == nullptr)
        return;
    for (const auto* word : { "_NET_WM_WINDOW_TYPE", "_NET_WM_WINDOW_TYPE_NORMAL", "_NET_WM_WINDOW_TYPE_COMBO",
                              "_NET_WM_STATE", "_NET_WM_STATE_HIDDEN", "_NET_WM_STATE_FULLSCREEN", "_NET_WM_PING",
                              "WM_PROTOCOLS", "WM_TAKE_FOCUS", "WM_DELETE_WINDOW", "WM_CHANGE_STATE", "WM_STATE" })
        XInternAtom (display, word, False);
    XCloseDisplay (display);
}
} // namespace

VirtualScreen::VirtualScreen()
{
    // Never screen 0, which every other program takes for the player's.
    for (int number = 100 + getpid() % 10000, tries = 0; tries < 100; ++number, ++tries)
        if (start (":" + std::to_string (number)))
        {
            nameWindowTypes();
            return;
        }
}

bool VirtualScreen::start (const std::string& display)
{
    int ends[2];
    if (pipe (ends) != 0)
        return false;

    server = fork();
    if (server == 0)
    {
        prctl (PR_SET_PDEATHSIG, SIGTERM); // also when the program crashes
        close (ends[0]);
        if (freopen ("/dev/null", "w", stderr) == nullptr)
            _exit (1);
        execlp ("Xvfb", "Xvfb", display.c_str(), "-displayfd", std::to_string (ends[1]).c_str(), "-screen", "0",
                "1920x1200x24", "-nolisten", "tcp", "-noreset", nullptr);
        _exit (1);
    }

    close (ends[1]);
    // It ends with a new line. A server that can't tell all of it gives up.
    char answer = 0;
    while (answer != '\n' && read (ends[0], &answer, 1) == 1)
        continue;
    const auto isReady = answer == '\n';
    close (ends[0]);
    if (isReady)
        setenv ("DISPLAY", display.c_str(), 1);
    else
        waitpid (std::exchange (server, -1), nullptr, 0);
    return isReady;
}

int VirtualScreen::countWindows()
{
    auto* const display = XOpenDisplay (nullptr);
    if (display == nullptr)
        return -1;

    Window root = 0, parent = 0, *windows = nullptr;
    unsigned int count = 0, shown = 0;
    XQueryTree (display, DefaultRootWindow (display), &root, &parent, &windows, &count);
    for (unsigned int i = 0; i < count; ++i)
    {
        XWindowAttributes attributes;
        shown += XGetWindowAttributes (display, windows[i], &attributes) != 0 && attributes.map_state == IsViewable;
    }
    if (windows != nullptr)
        XFree (windows);
    XCloseDisplay (display);
    return (int) shown;
}

VirtualScreen::~VirtualScreen()
{
    if (server > 0)
    {
        kill (server, SIGTERM); // it takes its files with it
        waitpid (server, nullptr, 0);
    }
}
