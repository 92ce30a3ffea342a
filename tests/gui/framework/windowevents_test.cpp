#include "gui/framework/control/windowevents.h"
#include "gui/hand.h"

#include <gtest/gtest.h>

TEST (WindowEvents, WhatAnotherWindowUncoversIsPaintedAtOnce)
{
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
