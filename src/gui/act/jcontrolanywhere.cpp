/*
 * Scales an element's geometry to the GUI, then shows it as layout.
 */
#include "gui/act/jcontrolanywhere.h"

#include "storage/simplearchive.h"

void jControlAnywhere::load (const juce::String& element)
{
    const auto xml = juce::parseXML (element);
    scaleXmlGeometry (getGuiScaling (this), *xml);
    loadLayoutAndShow (xml->toString());
}
