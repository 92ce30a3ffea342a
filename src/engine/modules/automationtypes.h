#pragma once

#include <juce_core/juce_core.h>

/** The host-automation slots: the fixed parameters that a host sees, whatever modules the chains hold. A slot's index
   is the host's parameter index. */
int getAutomationTypeCount();
juce::String getAutomationTypeName (int slot);
