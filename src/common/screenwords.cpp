#include "common/screenwords.h"

#include <juce_gui_basics/juce_gui_basics.h>

#if JUCE_LINUX
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#undef KeyPress // a class of JUCE

#include <cstring>
#include <juce_gui_basics/native/x11/juce_linux_XWindowSystem.h>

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
}
#else
void teachScreenWords() {}
#endif
