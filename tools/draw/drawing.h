#pragma once

#include "gui/framework/control/jcontrol.h"
#include "options.h"

#include <memory>

/** Something in a window that a hand can act on: a skin, a module, or the whole editor. */
class drawing
{
public:
    virtual ~drawing() = default;

    virtual juce::Component& getWindow() = 0;
    /** The control of that map name, else what is called so; null when there is neither. */
    virtual juce::Component* findPart (const juce::String& name) = 0;
    virtual juce::String getValue (const juce::String& name) = 0;
    /** Prints how much work the drawing is. */
    virtual void measure() = 0;

    juce::Image look() { return getWindow().createComponentSnapshot (getWindow().getLocalBounds(), true, 1.0f); }
};

std::unique_ptr<drawing> drawSkin (const drawoptions& options);
std::unique_ptr<drawing> drawEditor (const drawoptions& options);
std::unique_ptr<drawing> drawModule (const drawoptions& options);

/** The work of this thread so far, in milliseconds: other programs don't count. */
double getWorkTime();
