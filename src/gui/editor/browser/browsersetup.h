#pragma once

#include "storage/jpresetmanager.h"
#include "storage/simplearchive.h"

#include <juce_gui_basics/juce_gui_basics.h>

class genericlistener;
class jcEngine;

/** What every part of the browser knows. */
struct BrowserSetup
{
    jcEngine* engine;        ///< null where a control opened the browser
    genericlistener* picker; ///< whoever wants to know what is picked; then nothing is changed here
    juce::Component* host;   ///< over which questions open
    const jSimpleArchive& skins;
    bool isLibrary; ///< ACT profiles instead of presets
    const double scale = skins.getScale();

    bool isLoadOnly() const { return picker != nullptr || isLibrary; }
    int scaled (int plain) const { return (int) (plain * scale); }
};

namespace browsercolours
{
const juce::Colour text (0xffb7b7b7), preset (0xff393b40), bank (0xff13131c), accent (0xff08d8b0);
}
