#pragma once

#include <juce_core/juce_core.h>
#include <vector>

class ControlBuilder;
class jControl;

/** How the elements of skins become controls: the tag, and what makes the control (null when the skin lacks what it
    needs). Each folder of controls brings the rows of its own. */
struct ControlElement
{
    const char* tag;
    jControl* (*build) (ControlBuilder&);
};
using ControlElements = std::vector<ControlElement>;

ControlElements getKnobElements();
ControlElements getDisplayElements();
ControlElements getFieldElements();

/** The row of a tag, compared without regard to case; null for one that no control has. */
const ControlElement* findControlElement (const juce::String& tag);
