#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** Where the menu of a right click opens. JUCE lets one that is too high for the screen lie under the mouse, and the
   line there is chosen as soon as the button is let go: it may be the one that deletes. */
inline juce::PopupMenu::Options besideMouse (const juce::PopupMenu::Options& options)
{
    const auto [x, y] = juce::Desktop::getMousePosition();
    return options.withTargetScreenArea ({ x - 2, y, 4, 0 });
}
