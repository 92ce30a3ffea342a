#pragma once

#include "gui/act/wizardcomponentadvanced.h"

class jControlAnywhere;

/** The first page: what kind of amplifier is cloned. */
class wizard_actprofiler_v3_start : public wizardComponentAdvanced, public genericlistener
{
public:
    wizard_actprofiler_v3_start (CloneCircuit& cloner, genericlistener* wizard);

    /** The knob. */
    void say (const juce::String& name, const juce::var& value1, const juce::var& value2 = {},
              const juce::var& value3 = {}) override;

private:
    jControlAnywhere& knob;
};
