// What a control takes from its element of a skin, whatever kind it is.

#include "gui/framework/control/jcontrol.h"

// Stores the properties first, because the steps after it read them, and asks for a repaint last.
void jControl::applySkin (const juce::XmlElement& element)
{
    properties = jControlProperties::fromXml (element);
    labelColour = juce::Colour::fromString (properties.colLabel);
    afterSkinApplied();

    auto& mapping = getMapping();
    // Without "fMin" the mapping keeps the real range it already had. The fallbacks here are the
    // mapping's own: a missing "fLog" gives -1, not the 0 of the properties.
    if (element.hasAttribute ("fMin"))
    {
        mapping.fMin = getNumberAttribute (element, "fMin", 0);
        mapping.fMax = getNumberAttribute (element, "fMax", 1);
        mapping.value = getNumberAttribute (element, "fInitialValue", 0.5);
        mapping.fLog = getNumberAttribute (element, "fLog", -1);
        mapping.isInteger = false;
    }
    // Runs after the real range, so an element with both "fMin" and "iMin" ends up with an integer
    // value.
    if (element.hasAttribute ("iMin"))
    {
        mapping.iMin = element.getIntAttribute ("iMin", 0);
        mapping.iMax = element.getIntAttribute ("iMax", 1);
        mapping.value = element.getIntAttribute ("iInitialValue", 0);
        mapping.isInteger = true;
    }
    mapping.fTipMin = properties.fTipMin;
    mapping.fTipMax = properties.fTipMax;
    // Naming index 1 may enlarge the vector of mappings, so the reference taken above must not be
    // used from here on.
    setMapName (properties.MapName, 0);
    setMapName (properties.MapName2nd, 1);

    if (element.hasAttribute ("cEnablementMapName"))
        setEnablement (properties.cEnablementMapName, properties.iEnablementRequiredValue,
                       properties.fEnablementFadeCoeff);
    if (element.hasAttribute ("cMapNameNotifications"))
        setNotificationMapName (properties.cMapNameNotifications);

    setTipFormat (properties.tipformat);
    // Line n, counted from 0, is the text for the integer value n, as getTipText looks it up.
    setTipTexts (juce::StringArray::fromLines (properties.tipformat_integer));

    // A module is also switched on and off elsewhere.
    if (element.hasAttribute ("iTimer"))
        setRefreshInterval (properties.iTimer);
    else if (getMapName().equalsIgnoreCase ("MODULE_ENABLE"))
        setRefreshInterval (100);

    isTextCentred = element.getIntAttribute ("bCentreText") == 1;
    invalidate();
}
