#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

class jcEngine;
class jcModule;

/** Waits for the controller, note or pitch wheel that shall move a control. */
class midimapping : public jpseudomodaldialog
{
public:
    midimapping (jcModule&, jcEngine&, juce::Component* parent, genericlistener* listener,
                 const juce::String& /*parameterName*/, int /*controlKind*/)
        : jpseudomodaldialog (parent, listener, nullptr, "MIDI mapping")
    {
    }
};
