/*
 * Runs an Xvfb server for the tests, points DISPLAY at it and keeps one connection open for as
 * long as the screen lives. The questions about windows each open a connection of their own and
 * close it again. SlowWindowManager acts as a window manager on its own thread and leaves a new
 * window waiting before it is placed and shown. It connects through DISPLAY, so the screen has to
 * be started first.
 */
#include "virtualscreen.h"

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <juce_gui_basics/juce_gui_basics.h>
#include <map>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

#include <X11/Xlib.h> // takes names that JUCE uses, too
#include <X11/Xutil.h>

namespace
{
/** The desktop's own chooser of files would open as a program that no hand reaches. JUCE asks once whether there is
   one, and here finds none. */
void hideForeignChoosers()
{
    // A copy, because setenv may invalidate the text that getenv points to.
    const std::string path = getenv ("PATH");
    setenv ("PATH", "/dev/null", 1);
    juce::FileChooser::isPlatformDialogAvailable();
    setenv ("PATH", path.c_str(), 1);
}
} // namespace

// The process id spreads the first number over 100 to 10099, so that programs running side by side
// seldom meet: process 12345 starts at 2445. A number that is taken makes start fail, and the next
// one is tried. When all 100 fail, DISPLAY stays as it was.
VirtualScreen::VirtualScreen()
{
    hideForeignChoosers();
    // Never screen 0, which every other program takes for the player's.
    for (int number = 100 + getpid() % 10000, tries = 0; tries < 100; ++number, ++tries)
        if (start (":" + std::to_string (number)))
            return;
}

// Starts one server and waits until it reports through a pipe that it is ready. Returns false when
// it ends without doing so, and DISPLAY is then left alone.
bool VirtualScreen::start (const std::string& display)
{
    int ends[2];
    if (pipe (ends) != 0)
        return false;

    server = fork();
    if (server == 0)
    {
        prctl (PR_SET_PDEATHSIG, SIGTERM); // also when the program crashes
        // The child needs only the writing end, which stays open across execlp for -displayfd.
        close (ends[0]);
        if (freopen ("/dev/null", "w", stderr) == nullptr)
            _exit (1);
        // -terminate makes the server end with its last client, which the destructor relies on.
        // execlp returns only if it failed, and _exit then leaves without running the exit
        // handlers copied from the tests.
        execlp ("Xvfb", "Xvfb", display.c_str(), "-displayfd", std::to_string (ends[1]).c_str(), "-screen", "0",
                "1920x1200x24", "-nolisten", "tcp", "-terminate", nullptr);
        _exit (1);
    }

    // Were this end left open here, read would never see the end of the pipe, and a server that
    // dies early would block the loop for good.
    close (ends[1]);
    // It ends with a new line. A server that can't tell all of it gives up.
    char answer = 0;
    // For display 2445 this reads the four digits and then the line end. A closed pipe or an error
    // also stops it, with another character in answer.
    while (answer != '\n' && read (ends[0], &answer, 1) == 1)
        continue;
    const auto isReady = answer == '\n';
    close (ends[0]);
    if (isReady)
    {
        setenv ("DISPLAY", display.c_str(), 1);
        // XOpenDisplay (nullptr) reads DISPLAY, so that is set first. Without this lasting
        // connection the server would end as soon as the last window's program disconnected.
        connection = XOpenDisplay (nullptr);
    }
    else
        waitpid (std::exchange (server, -1), nullptr, 0);
    return isReady;
}

// Counts the visible windows directly below the root, so a window inside a frame counts once,
// through its frame. Gives -1 when there is no connection.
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

bool VirtualScreen::knows (const char* word)
{
    auto* const display = XOpenDisplay (nullptr);
    // True asks only for an atom that exists already. With False the question itself would create
    // the word, and the answer would always be yes.
    const auto isKnown = display != nullptr && XInternAtom (display, word, True) != None;
    if (display != nullptr)
        XCloseDisplay (display);
    return isKnown;
}

// Tells from the size hints whether the window is held at one size: 400 by 300 needs both as
// minimum and maximum, and 400 as the hinted width. Missing hints count as no.
bool VirtualScreen::hasOneSize (unsigned long window)
{
    auto* const display = XOpenDisplay (nullptr);
    XSizeHints hints{};
    long supplied = 0;
    const bool areThere = display != nullptr && XGetWMNormalHints (display, window, &hints, &supplied) != 0;
    if (display != nullptr)
        XCloseDisplay (display);
    return areThere && (hints.flags & PMinSize) && (hints.flags & PMaxSize) && hints.min_width == hints.max_width &&
           hints.min_height == hints.max_height && hints.max_width == hints.width;
}

std::pair<int, int> VirtualScreen::getPlace (unsigned long window)
{
    auto* const display = XOpenDisplay (nullptr);
    std::pair<int, int> place{ -1, -1 };
    if (display == nullptr)
        return place;
    Window child = 0;
    // Asks where the window's own corner lies on the root. Its plain position would be relative to
    // its parent, and so 0, 0 within a frame.
    XTranslateCoordinates (display, window, DefaultRootWindow (display), 0, 0, &place.first, &place.second, &child);
    XCloseDisplay (display);
    return place;
}

VirtualScreen::~VirtualScreen()
{
    // Another connection that is still open would keep the server alive and this wait going.
    if (connection != nullptr)
    {
        XCloseDisplay (connection);   // The server ends with its last connection, and takes its files with it. A signal
        waitpid (server, nullptr, 0); // that comes just before it goes to sleep would not wake it for ten minutes.
    }
}

SlowWindowManager::SlowWindowManager() : display (XOpenDisplay (nullptr))
{
    if (display == nullptr)
        return;
    // Requests of other programs to show or change windows on the root now come here as events
    // instead of being carried out. XSync makes sure that this holds before the constructor
    // returns, and the thread starts only after it.
    XSelectInput (display, DefaultRootWindow (display), SubstructureRedirectMask);
    XSync (display, False);
    thread = std::thread ([this] { manage(); });
}

SlowWindowManager::~SlowWindowManager()
{
    if (display == nullptr)
        return;
    isEnding = true;
    // The thread uses the display until it ends, so closing has to wait for it.
    thread.join();
    XCloseDisplay (display);
}

void SlowWindowManager::manage()
{
    std::map<Window, Window> frames;
    while (!isEnding)
    {
        // XNextEvent would block while nothing happens, and isEnding would go unseen. Hence the
        // look every millisecond.
        if (XPending (display) == 0)
        {
            usleep (1000);
            continue;
        }
        XEvent event;
        XNextEvent (display, &event);
        if (event.type == ConfigureRequest)
        {
            const auto& asked = event.xconfigurerequest;
            const auto frame = frames.find (asked.window);
            XWindowChanges place{ asked.x, asked.y, asked.width, asked.height, 0, None, Above };
            // A framed window is moved by its frame. The mask lets only position and size through,
            // so the border, None and Above in place have no effect.
            XConfigureWindow (display, frame != frames.end() ? frame->second : asked.window,
                              (unsigned int) asked.value_mask & (CWX | CWY | CWWidth | CWHeight), &place);
        }
        else if (event.type == MapRequest && frames.count (event.xmaprequest.window) == 0)
        {
            const auto window = event.xmaprequest.window;
            XWindowAttributes wanted;
            XGetWindowAttributes (display, window, &wanted);
            const auto frame = frames[window] =
                XCreateSimpleWindow (display, DefaultRootWindow (display), 0, 0, (unsigned int) wanted.width,
                                     (unsigned int) wanted.height, 0, 0, 0);
            // The root's redirection covers only its direct children. Once inside the frame, the
            // window needs this one for its requests to keep arriving.
            XSelectInput (display, frame, SubstructureRedirectMask);
            XReparentWindow (display, window, frame, 0, 0);
            // Sends the requests before the pause. For 200 ms the window then sits hidden in a
            // frame at 0, 0, and only after that does the frame move to the wanted place.
            XSync (display, False);
            usleep (200'000);
            XMoveWindow (display, frame, wanted.x, wanted.y);
            // The window is mapped before its frame, so both appear together. The manager's own
            // requests aren't redirected back to it.
            XMapWindow (display, window);
            XMapWindow (display, frame);
        }
        XFlush (display);
    }
}
