#include "common/screenwords.h"

#include <juce_gui_basics/juce_gui_basics.h>

#if JUCE_LINUX
#include <X11/Xatom.h>
#include <X11/Xcursor/Xcursor.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XShm.h>
#include <X11/extensions/Xinerama.h>
#include <X11/extensions/Xrandr.h>
#undef KeyPress // a class of JUCE

#include <cstring>
#include <juce_gui_basics/native/x11/juce_linux_X11_Symbols.h>
#include <juce_gui_basics/native/x11/juce_linux_XWindowSystem.h>

namespace
{
juce::X11Symbols::XSetWMNormalHints setHints = nullptr;
juce::X11Symbols::XNextEvent readNextEvent = nullptr, putBackEvent = nullptr;

juce::ComponentPeer* findPeer (::Window window)
{
    for (int i = juce::ComponentPeer::getNumPeers(); --i >= 0;)
        if (auto* const peer = juce::ComponentPeer::getPeer (i); (::Window) peer->getNativeHandle() == window)
            return peer;
    return nullptr;
}

/** JUCE tells the manager that a window has one size, and takes it back in the same breath: a double click on the title
    would stretch it. And managers that tile the screen leave only dialogs alone. */
void describeWindow (::Display* display, ::Window window, XSizeHints* hints)
{
    auto* const peer = findPeer (window);
    if (peer != nullptr && (peer->getStyleFlags() & juce::ComponentPeer::windowIsResizable) == 0)
    {
        if ((hints->flags & USSize) == 0)
            return; // the first half of that breath, in which the desktop's scale is missing
        hints->flags |= PMinSize | PMaxSize;
        hints->min_width = hints->max_width = hints->width;
        hints->min_height = hints->max_height = hints->height;
    }
    setHints (display, window, hints);

    if (peer != nullptr && dynamic_cast<const juce::AlertWindow*> (&peer->getComponent()) != nullptr)
    {
        using Words = juce::XWindowSystemUtilities::Atoms;
        const auto kind = Words::getCreating (display, "_NET_WM_WINDOW_TYPE_DIALOG");
        juce::X11Symbols::getInstance()->xChangeProperty (display, window,
                                                          Words::getCreating (display, "_NET_WM_WINDOW_TYPE"), XA_ATOM,
                                                          32, PropModeReplace, (const unsigned char*) &kind, 1);
    }
}

/** While a manager puts a new window into its frame, the frame is still in the corner of the screen. JUCE would look
    where the window is in just that moment, and move it there for good with the first painting. So it hears nothing
    until the window is shown, and looks then. */
int nextEventOfPlacedWindow (::Display* display, XEvent* event)
{
    const int result = readNextEvent (display, event);
    const auto window = event->xany.window;
    const bool tellsPlace =
        event->type == ConfigureNotify || event->type == ReparentNotify || event->type == GravityNotify;
    if (!tellsPlace && event->type != MapNotify)
        return result;
    const auto* const peer = findPeer (window);
    if (peer == nullptr || (peer->getStyleFlags() & juce::ComponentPeer::windowAppearsOnTaskbar) == 0)
        return result; // no manager frames menus, nor the editor within a host's window

    if (XWindowAttributes now;
        tellsPlace && juce::X11Symbols::getInstance()->xGetWindowAttributes (display, window, &now) != 0 &&
        now.map_state == IsUnmapped)
        event->type = CreateNotify; // which means nothing to JUCE
    else if (event->type == MapNotify && putBackEvent != nullptr)
    {
        XEvent look{};
        look.xconfigure.type = ConfigureNotify;
        look.xconfigure.display = display;
        look.xconfigure.event = look.xconfigure.window = window;
        putBackEvent (display, &look);
    }
    return result;
}
} // namespace

void teachScreenWords()
{
    using Words = juce::XWindowSystemUtilities::Atoms;
    const auto* const system = juce::XWindowSystem::getInstance();
    auto* const display = system->getDisplay();
    if (display == nullptr)
        return;

    for (const auto* word : { "_NET_WM_WINDOW_TYPE", "_NET_WM_WINDOW_TYPE_NORMAL", "_NET_WM_WINDOW_TYPE_COMBO",
                              "_NET_WM_STATE", "_NET_WM_STATE_HIDDEN", "_NET_WM_STATE_FULLSCREEN", "_NET_WM_PING",
                              "WM_PROTOCOLS", "WM_TAKE_FOCUS", "WM_DELETE_WINDOW", "WM_CHANGE_STATE", "WM_STATE" })
        Words::getCreating (display, word);

    // It looked them up when it found the screen.
    auto& known = const_cast<Words&> (system->getAtoms());
    if (const Words taught (display); std::memcmp (&known, &taught, sizeof (Words)) != 0)
        known = taught;

    auto& x11 = *juce::X11Symbols::getInstance();
    if (x11.xSetWMNormalHints == describeWindow)
        return;
    setHints = std::exchange (x11.xSetWMNormalHints, describeWindow);
    readNextEvent = std::exchange (x11.xNextEvent, nextEventOfPlacedWindow);
    // JUCE doesn't know these. Linked, they would keep the plug-in out of hosts on machines without a screen.
    juce::DynamicLibrary library ("libX11.so.6");
    putBackEvent = (juce::X11Symbols::XNextEvent) library.getFunction ("XPutBackEvent");

    // At the end of the player's session the screen often goes first, and X11 would end the program with nothing saved.
    using Handler = void (*) (::Display*, void*);
    constexpr Handler goOn = [] (::Display*, void*) {};
    const auto setExitHandler = (void (*) (::Display*, Handler, void*)) library.getFunction ("XSetIOErrorExitHandler");
    if (setExitHandler != nullptr && juce::JUCEApplicationBase::isStandaloneApp())
        setExitHandler (display, goOn, nullptr);
}
#else
void teachScreenWords() {}
#endif
