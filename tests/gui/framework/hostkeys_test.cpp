/*
 * Checks that a key which the plug-in leaves unused reaches the window of its host, and that a key
 * which a text field takes does not. The fixture plays the host on a second connection to the X
 * server and puts the plug-in's component into that window. A test puts key events into JUCE's own
 * queue, lets them be handled and delivered, and then reads what has arrived on the host's
 * connection.
 */
#include "gui/framework/control/hostkeys.h"

#include "gui/framework/control/windowevents.h"
#include "gui/hand.h"

#include <gtest/gtest.h>

// They take names that JUCE and the tests use, too.
#include <X11/Xcursor/Xcursor.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XShm.h>
#include <X11/extensions/Xinerama.h>
#include <X11/extensions/Xrandr.h>
// Both numbers are saved while the macros exist. Once KeyPress is undefined, juce::KeyPress can be
// named again; KeyPressMask is a macro of its own and stays.
constexpr int keyIsPressed = KeyPress, keyIsLetGo = KeyRelease;
#undef KeyPress
#include <juce_gui_basics/native/x11/juce_linux_X11_Symbols.h>
#include <juce_gui_basics/native/x11/juce_linux_XWindowSystem.h>

namespace
{
/** A host's window, and a plug-in's in it. */
class HostKeysTest : public testing::Test
{
protected:
    HostKeysTest()
    {
        XSelectInput (host, frame, KeyPressMask | KeyReleaseMask);
        XMapWindow (host, frame);
        // JUCE speaks to the server over another connection, so the frame must exist there before
        // the plug-in's window can be put into it.
        XSync (host, False);
        plugin.setSize (200, 100);
        plugin.addToDesktop (0, (void*) frame);
        plugin.setVisible (true);
        keys.listenTo (&plugin);
        wait (50);
    }
    ~HostKeysTest() override
    {
        // The order matters: the keys let go of the component while it still has its window, and
        // that window goes before XCloseDisplay destroys the frame around it.
        keys.listenTo (nullptr);
        plugin.removeFromDesktop();
        XCloseDisplay (host);
    }

    /** A key as the player's keyboard sends it. */
    void send (int type, ::KeySym symbol, unsigned int modifiers = 0)
    {
        auto* const display = juce::XWindowSystem::getInstance()->getDisplay();
        ::XEvent event{};
        event.xkey.type = type;
        event.xkey.display = display;
        event.xkey.window = (::Window) plugin.getPeer()->getNativeHandle();
        event.xkey.keycode = XKeysymToKeycode (display, symbol);
        event.xkey.state = modifiers;
        // The event goes to the front of JUCE's local queue and doesn't pass through the server,
        // so the test needs no keyboard focus there.
        XPutBackEvent (display, &event);
    }

    template <typename function>
    bool waitForKeys (function hasHappened)
    {
        return waitUntil (
            [&]
            {
                WindowEvents::deliver();
                return hasHappened();
            });
    }

    bool hasHostHeard (int type)
    {
        ::XEvent event;
        // This doesn't block, and it takes the event out of the queue, so one key can't be counted
        // twice.
        return XCheckTypedWindowEvent (host, frame, type, &event) != False;
    }

    ::Display* const host = XOpenDisplay (nullptr);
    // It is made from host, so it must stay declared after it.
    const ::Window frame = XCreateSimpleWindow (host, DefaultRootWindow (host), 0, 0, 400, 200, 0, 0, 0);
    juce::Component plugin;
    HostKeys keys;
};
} // namespace

TEST_F (HostKeysTest, AHostHearsTheKeysThatNobodyUses)
{
    for (const int type : { keyIsPressed, keyIsLetGo })
    {
        send (type, XK_space);
        EXPECT_TRUE (waitForKeys ([&] { return hasHostHeard (type); })) << type;
    }

    juce::TextEditor field;
    plugin.addAndMakeVisible (field);
    field.setSize (100, 20);
    field.grabKeyboardFocus();
    send (keyIsPressed, XK_space);
    send (keyIsLetGo, XK_space);
    send (keyIsPressed, XK_a);
    // Two letters in the field prove that the keys have been handled. Without this wait, the
    // silence of the host would prove nothing.
    EXPECT_TRUE (waitForKeys ([&field] { return field.getText().length() == 2; }));
    EXPECT_FALSE (hasHostHeard (keyIsPressed) || hasHostHeard (keyIsLetGo));
}

TEST_F (HostKeysTest, AHostHearsWhatIsHeldWithThem)
{
    // Only Z is sent, with Control as a mere flag in its state. The host has to hear Control as a
    // key as well, pressed before Z and let go after it.
    send (keyIsPressed, XK_z, ControlMask);
    std::vector<std::pair<int, ::KeySym>> heard;
    waitForKeys (
        [&]
        {
            for (::XEvent event; XCheckWindowEvent (host, frame, KeyPressMask | KeyReleaseMask, &event) != False;)
                heard.emplace_back (event.type, XLookupKeysym (&event.xkey, 0));
            return heard.size() == 3;
        });
    const decltype (heard) expected = { { keyIsPressed, XK_Control_L },
                                        { keyIsPressed, XK_z },
                                        { keyIsLetGo, XK_Control_L } };
    EXPECT_EQ (heard, expected);
}
