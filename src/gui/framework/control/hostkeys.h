#pragma once

#include <bitset>
#include <juce_gui_basics/juce_gui_basics.h>

/** Hands a host the keys that nobody in its plug-in's window has a use for, such as those of its transport. On X11 a
    click gives the keyboard to the plug-in, and a key that isn't used there would reach nobody. */
class HostKeys : private juce::KeyListener
{
public:
    HostKeys();
    ~HostKeys() override { listenTo (nullptr); }

    /** The window in the host: what comes up to it hasn't been used below. */
    void listenTo (juce::Component* window);

private:
    bool keyPressed (const juce::KeyPress&, juce::Component*) override;
    bool keyStateChanged (bool isKeyDown, juce::Component*) override;

    juce::Component::SafePointer<juce::Component> listenedTo;
    std::bitset<256> heldKeys; ///< of which the host has heard, by their X11 codes
};
