/*
 * Opens real windows on the test's screen and checks repainting, resizing and placing. Time has to
 * pass between a step and its check, as the events arrive through the message loop.
 */
#include "gui/framework/control/windowevents.h"

#include "common/screenwords.h"
#include "gui/hand.h"
#include "virtualscreen.h"

#include <gtest/gtest.h>

TEST (WindowEvents, WhatAnotherWindowUncoversIsPaintedAtOnce)
{
    // Both windows take the same place, so the splash hides the other one completely until it is
    // closed.
    struct Area : juce::Component
    {
        Area() { setBounds (100, 100, 200, 200); }
        void paint (juce::Graphics&) override { ++paints; }
        int paints = 0;
    };
    const juce::SharedResourcePointer<WindowEvents> events;
    Area below;
    openWindow (below);
    auto splash = std::make_unique<Area>();
    openWindow (*splash);
    wait (300);

    const int before = below.paints;
    splash = nullptr;
    EXPECT_TRUE (waitUntil ([&] { return below.paints > before; }));
}

TEST (WindowEvents, ManagersKnowWhichWindowsCantBeStretched)
{
    for (const bool isResizable : { false, true })
    {
        juce::DocumentWindow window ("Any", juce::Colours::black, juce::DocumentWindow::closeButton);
        window.setUsingNativeTitleBar (true);
        window.setResizable (isResizable, false);
        window.setSize (300, 200);
        window.setVisible (true);
        wait (100); // it is painted
        EXPECT_EQ (VirtualScreen::hasOneSize ((unsigned long) window.getWindowHandle()), !isResizable);
    }
}

TEST (WindowEvents, DialogsOpenWhereTheyShouldWhenTheManagerIsSlow)
{
    teachScreenWords();
    const SlowWindowManager manager;
    juce::AlertWindow dialog ("Any", "", juce::MessageBoxIconType::NoIcon);
    dialog.addButton ("Cancel", 0);
    const auto place = dialog.getBounds();
    ASSERT_GT (place.getY(), 100);
    dialog.enterModalState (true, nullptr, false);
    juce::Thread::sleep (100); // the frame is there, and we are busy, too
    WindowEvents::deliver();   // before the first painting

    const auto isInPlace = [&]
    {
        // Both must agree: where the screen has the window and where JUCE believes it to be.
        return VirtualScreen::getPlace ((unsigned long) dialog.getWindowHandle()) ==
                   std::pair (place.getX(), place.getY()) &&
               dialog.getBounds() == place;
    };
    // The result isn't looked at, because getting there isn't enough: after another 200 ms the
    // dialog must still be in its place.
    waitUntil (isInPlace);
    wait (200);
    EXPECT_TRUE (isInPlace());
}
