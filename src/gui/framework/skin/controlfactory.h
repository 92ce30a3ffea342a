#pragma once

#include <juce_core/juce_core.h>
#include <vector>

class controlbuilder;
class jControl;

/** How the elements of skins become controls: the tag, and what makes the control (null when the skin lacks what it
    needs). Each folder of controls brings the rows of its own. */
struct controlelement
{
    const char* tag;
    jControl* (*build) (controlbuilder&);
};
using controlelements = std::vector<controlelement>;

controlelements getKnobElements();
controlelements getDisplayElements();
controlelements getFieldElements();

/** The row of a tag, compared without regard to case; null for one that no control has. */
const controlelement* findControlElement (const juce::String& tag);
