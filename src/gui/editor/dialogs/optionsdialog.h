#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

/** The player's preferences. They are kept when it closes. */
class OptionsDialogViewport : public jpseudomodaldialog
{
public:
    /** The listener hears "audioMidiSettings". */
    OptionsDialogViewport (juce::Component* parent, genericlistener* listener, const jSimpleArchive* archive)
        : jpseudomodaldialog (parent, listener, archive, "Settings")
    {
    }
};

/** Those that a tablet has. */
class optionsdialog_tablet : public jpseudomodaldialog
{
public:
    optionsdialog_tablet (juce::Component* parent, const jSimpleArchive* archive)
        : jpseudomodaldialog (parent, nullptr, archive, "Options")
    {
    }
};
