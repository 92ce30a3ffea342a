#pragma once

#include "gui/framework/control/secondclick.h"

#include <juce_gui_basics/juce_gui_basics.h>

/** Lets time pass, with timers and repaints. */
inline void wait (int milliseconds) { juce::MessageManager::getInstance()->runDispatchLoopUntil (milliseconds); }

/** Lets time pass until something has happened; false when it doesn't within some seconds. */
template <typename function>
bool waitUntil (function hasHappened)
{
    for (int i = 0; i < 500; ++i)
    {
        if (hasHappened())
            return true;
        wait (10);
    }
    return false;
}

/** Gives a window the keyboard. Where no window manager does it, nobody has it after a menu or another window closed,
   and JUCE takes menus away from programs that the player doesn't write in. */
inline void giveKeyboard (juce::Component& window)
{
    waitUntil (
        [&window]
        {
            window.getPeer()->grabFocus();
            return window.getPeer()->isFocused() && juce::Process::isForegroundProcess();
        });
}

/** Opens a component as a window that has the keyboard, as the player's window does. */
inline void openWindow (juce::Component& window)
{
    window.setOpaque (true);
    window.addToDesktop (0);
    window.setVisible (true);
    window.toFront (true);
    giveKeyboard (window);
}

/** A hand on the mouse. Its events take the way of real ones: through the window to whatever lies under the pointer. */
class Hand
{
public:
    /** Points at the middle of a component. */
    void moveTo (juce::Component& component) { moveTo (component, component.getLocalBounds().getCentre()); }
    void moveTo (juce::Component& component, juce::Point<int> place)
    {
        forgetLastClick();
        window = component.getPeer();
        moveTo (component.localPointToGlobal (place).toFloat());
    }
    void moveBy (float x, float y) { moveTo (position + juce::Point (x, y)); }

    void press (int button = juce::ModifierKeys::leftButtonModifier) { setButtons (keys | button); }
    void release() { setButtons (keys); }

    void click()
    {
        press();
        release();
    }
    void click (juce::Component& component)
    {
        moveTo (component);
        click();
    }
    void doubleClick (juce::Component& component)
    {
        const juce::ScopedValueSetter<juce::int64> together (moment, now()); // however busy the machine is
        click (component);
        click();
    }
    /** Clicks, and again when that has changed what lies under the mouse: just too late for a double click, and no
       later on a slow machine. False when nothing changes. */
    template <typename function>
    bool clickAgainWhen (function hasChanged)
    {
        constexpr int hour = 3'600'000;
        const int usual = juce::MouseEvent::getDoubleClickTimeout();
        juce::MouseEvent::setDoubleClickTimeout (hour);
        moment = now() - hour;
        click();
        moment = 0;
        const bool changed = waitUntil (hasChanged);
        click();
        juce::MouseEvent::setDoubleClickTimeout (usual);
        return changed;
    }
    void rightClick (juce::Component& component)
    {
        moveTo (component);
        press (juce::ModifierKeys::rightButtonModifier);
        release();
    }
    /** A positive way is away from the player, as a wheel that is turned up. */
    void turnWheel (juce::Component& component, float way)
    {
        moveTo (component);
        turnWheel (way);
    }
    void turnWheel (float way)
    {
        if (isWindowThere())
            window->handleMouseWheel (juce::MouseInputSource::InputSourceType::mouse, window->globalToLocal (position),
                                      now(), { 0, way, false, false, false });
    }

    /** Holds keys such as juce::ModifierKeys::shiftModifier from now on; 0 lets them go. */
    void hold (int modifierKeys)
    {
        const auto buttons = mods.withOnlyMouseButtons().getRawFlags();
        keys = modifierKeys;
        setButtons (keys | buttons);
    }

private:
    juce::int64 now() const { return moment != 0 ? moment : juce::Time::currentTimeMillis(); }
    bool isWindowThere() const { return juce::ComponentPeer::isValidPeer (window); }

    void moveTo (juce::Point<float> place)
    {
        position = place;
        juce::Desktop::setMousePosition (place.roundToInt()); // components ask where the pointer is
        send();
    }

    void setButtons (int flags)
    {
        mods = juce::ModifierKeys (flags);
        send();
    }

    void send()
    {
        juce::ModifierKeys::currentModifiers = mods;
        if (isWindowThere())
            window->handleMouseEvent (juce::MouseInputSource::InputSourceType::mouse, window->globalToLocal (position),
                                      mods, juce::MouseInputSource::defaultPressure,
                                      juce::MouseInputSource::defaultOrientation, now());
    }

    juce::ComponentPeer* window = nullptr;
    juce::Point<float> position;
    juce::ModifierKeys mods;
    int keys = 0;
    juce::int64 moment = 0; ///< of all events, while it isn't 0
};
