/*
 * Runs JUCE's own callback for the X11 connection by hand, so that events Xlib has already read
 * into its queue get dispatched without new data on the socket; without a display, or off Linux,
 * nothing happens.
 */
#include "gui/framework/control/windowevents.h"

#if JUCE_LINUX
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#undef KeyPress // a class of JUCE

#include <juce_events/native/juce_linux_EventLoopInternal.h>
#include <juce_gui_basics/native/x11/juce_linux_XWindowSystem.h>

void WindowEvents::deliver()
{
    const auto* const system = juce::XWindowSystem::getInstanceWithoutCreating();
    if (auto* const display = system != nullptr ? system->getDisplay() : nullptr)
        juce::LinuxEventLoopInternal::invokeEventLoopCallbackForFd (ConnectionNumber (display));
}
#else
void WindowEvents::deliver() {}
#endif
