#include "gui/framework/control/hostkeys.h"

#include "common/screenwords.h"

#if JUCE_LINUX
#include <X11/Xcursor/Xcursor.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XShm.h>
#include <X11/extensions/Xinerama.h>
#include <X11/extensions/Xrandr.h>
#undef KeyPress // a class of JUCE

#include <juce_gui_basics/native/x11/juce_linux_X11_Symbols.h>
#include <juce_gui_basics/native/x11/juce_linux_XWindowSystem.h>

namespace
{
constexpr int keyIsPressed = 2; // X11's KeyPress

int (*readEvent) (::Display*, ::XEvent*) = nullptr;
::XEvent event; ///< the one that JUCE is handling

int readAndKeepEvent (::Display* display, ::XEvent* next)
{
    const int result = readEvent (display, next);
    event = *next;
    return result;
}

/** The nearest window around one that listens to keys; 0 when that is nobody but the desktop. */
::Window findListenerAround (::Display* display, ::Window window)
{
    const auto& x11 = *juce::X11Symbols::getInstance();
    for (;;)
    {
        ::Window root = 0, parent = 0, *children = nullptr;
        unsigned int count = 0;
        if (x11.xQueryTree (display, window, &root, &parent, &children, &count) == 0)
            return 0;
        if (children != nullptr)
            x11.xFree (children);
        ::XWindowAttributes attributes;
        if (parent == 0 || parent == root || x11.xGetWindowAttributes (display, parent, &attributes) == 0)
            return 0;
        if ((attributes.all_event_masks & KeyPressMask) != 0)
            return parent;
        window = parent;
    }
}

/** Not what the host has sent itself: it would come back for ever. */
bool passOn (const juce::Component& window)
{
    const auto* const peer = window.getPeer();
    if (peer == nullptr || event.xany.send_event != 0)
        return false;
    const juce::XWindowSystemUtilities::ScopedXLock lock;
    auto* const display = juce::XWindowSystem::getInstance()->getDisplay();
    const auto host = findListenerAround (display, (::Window) peer->getNativeHandle());
    if (host == 0)
        return false;

    const auto& x11 = *juce::X11Symbols::getInstance();
    const auto send = [&] (int type, unsigned int key, unsigned int modifiers)
    {
        auto passed = event;
        passed.type = type;
        passed.xkey.keycode = key;
        passed.xkey.state = modifiers;
        passed.xkey.window = host;
        passed.xkey.subwindow = 0;
        x11.xSendEvent (display, host, False, NoEventMask, &passed);
    };
    // Some hosts learn of these from their own keys alone. Held by themselves they aren't passed on: their release
    // would reach another window after Alt and Tab, say.
    const auto sendModifiers = [&] (int type)
    {
        for (const auto& [mask, symbol] : { std::pair (ShiftMask, XK_Shift_L), std::pair (ControlMask, XK_Control_L),
                                            std::pair (Mod1Mask, XK_Alt_L) })
            if ((event.xkey.state & (unsigned int) mask) != 0)
                send (type, x11.xKeysymToKeycode (display, (::KeySym) symbol), 0);
    };
    sendModifiers (keyIsPressed);
    send (event.type, event.xkey.keycode, event.xkey.state);
    sendModifiers (KeyRelease);
    return true;
}
} // namespace

HostKeys::HostKeys()
{
    teachScreenWords(); // which reads events, too: whoever came second would call the other in a circle
    if (auto& reader = juce::X11Symbols::getInstance()->xNextEvent; reader != readAndKeepEvent)
        readEvent = std::exchange (reader, readAndKeepEvent);
}

bool HostKeys::keyPressed (const juce::KeyPress& key, juce::Component* window)
{
    if (event.type != keyIsPressed || key.isKeyCode (juce::KeyPress::tabKey) || !passOn (*window))
        return false;
    heldKeys.set (event.xkey.keycode & 0xff);
    return true;
}

bool HostKeys::keyStateChanged (bool, juce::Component* window)
{
    if (event.type == KeyRelease && heldKeys.test (event.xkey.keycode & 0xff))
    {
        heldKeys.reset (event.xkey.keycode & 0xff);
        passOn (*window);
    }
    return false;
}
#else
HostKeys::HostKeys() = default;
bool HostKeys::keyPressed (const juce::KeyPress&, juce::Component*) { return false; }
bool HostKeys::keyStateChanged (bool, juce::Component*) { return false; }
#endif

void HostKeys::listenTo (juce::Component* window)
{
    if (listenedTo != nullptr)
        listenedTo->removeKeyListener (this);
    listenedTo = window;
    if (listenedTo != nullptr)
        listenedTo->addKeyListener (this);
}
