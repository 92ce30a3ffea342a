/*
 * Builds the shared instance on first use and forwards notices.
 */
#include "circuit/nomodule.h"

#include "common/userdoor.h"

II_module& NoModule::getInstance()
{
    static NoModule instance;
    return instance;
}

void NoModule::showNotification (const juce::String& text) { notifyUser (text); }
