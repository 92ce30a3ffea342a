#include "circuit/nomodule.h"

#include "common/userdoor.h"

II_module& nomodule::getInstance()
{
    static nomodule instance;
    return instance;
}

void nomodule::showNotification (const juce::String& text) { notifyUser (text); }
