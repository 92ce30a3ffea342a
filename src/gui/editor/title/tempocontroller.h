#pragma once

#include "gui/editor/title/jtitlegui.h"

/** The tempo, where no host gives it: a field to drag or type into, and a button to tap. Tells the listener
    ("jControl", "tempoChanged", beats per minute). */
class jTitleGUI::StandaloneTempoController : public juce::Component
{
public:
    StandaloneTempoController (genericlistener& listener, const jSimpleArchive* archive);
};
