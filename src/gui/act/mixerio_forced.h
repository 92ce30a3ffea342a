#pragma once

#include "gui/act/mixerio_panel.h"
#include "gui/framework/dialogs/jpseudomodaldialog.h"

/** The dialog of the input mixer, the output mixer or the instrument modeler. A low window shows it smaller. */
class mixerio_forced : public jpseudomodaldialog, public genericlistener
{
public:
    mixerio_forced (juce::Component* parent, jcEngine& engine, bool isInput, bool isInstrumentModeler);

    /** For the panel. */
    void say (const juce::String& name, const juce::var& value1, const juce::var& value2 = {},
              const juce::var& value3 = {}) override
    {
        panel.say (name, value1, value2, value3);
    }

private:
    mixerio_panel panel;
};
