#pragma once

#include <juce_core/juce_core.h>

/** The host-automation slots: the fixed parameters that a host sees, whatever modules the chains hold. A slot's index
   is the host's parameter index. */

/** Fills the table of slot names. The first audio processor of the process calls it; later calls do nothing. */
void initAutomationTypeNames();

int getAutomationTypeCount();
juce::String getAutomationTypeName (int slot);
