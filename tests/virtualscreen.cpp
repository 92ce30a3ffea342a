#include "virtualscreen.h"

#include <X11/Xlib.h>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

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

virtualscreen::virtualscreen()
{
    int numbers[2];
    if (pipe (numbers) != 0)
        return;

    server = fork();
    if (server == 0)
    {
        prctl (PR_SET_PDEATHSIG, SIGKILL); // also when the program crashes
        close (numbers[0]);
        if (freopen ("/dev/null", "w", stderr) == nullptr)
            _exit (1);
        execlp ("Xvfb", "Xvfb", "-displayfd", std::to_string (numbers[1]).c_str(), "-screen", "0", "1920x1200x24",
                "-nolisten", "tcp", "-noreset", nullptr);
        _exit (1);
    }

    close (numbers[1]);
    std::string display = ":";
    for (char character; read (numbers[0], &character, 1) == 1 && character != '\n';)
        display += character;
    close (numbers[0]);
    setenv ("DISPLAY", display.c_str(), 1);
    nameWindowTypes();
}

virtualscreen::~virtualscreen()
{
    if (server > 0)
    {
        kill (server, SIGKILL);
        waitpid (server, nullptr, 0);
    }
}
