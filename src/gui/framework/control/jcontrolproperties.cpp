/*
 * Fills a jControlProperties from the attributes of one skin element. fromXml starts with the
 * defaults of the struct and hands its fields to one generic reader, which picks the XML getter by
 * the type of the field and passes the field's present value as the fallback. An attribute that
 * isn't there therefore leaves the field as it stood before the call. Real numbers take a way of
 * their own through getNumberAttribute. The value range and the colour changes are read only after
 * a look at which attributes are present.
 */
#include "gui/framework/control/jcontrolproperties.h"

#include <cmath>

double getNumberAttribute (const juce::XmlElement& element, const juce::String& attribute, double fallback)
{
    const auto number = element.getDoubleAttribute (attribute, fallback);
    // A text such as "inf" can parse to a number that isn't finite, and would then spoil later
    // range calculations. The fallback itself isn't checked, so callers must pass a finite one.
    return std::isfinite (number) ? number : fallback;
}

jControlProperties jControlProperties::fromXml (const juce::XmlElement& element)
{
    jControlProperties p;
    // The field is both the fallback and the target, so it must hold its default before this is
    // called.
    const auto read = [&element] (auto& field, const char* attribute)
    {
        using type = std::decay_t<decltype (field)>;
        // The branches are chosen at compile time, because each getter fits only its own field
        // type. Whatever is no bool, int or double falls to the string branch, so a field of a new
        // type needs a branch here.
        if constexpr (std::is_same_v<type, bool>)
            field = element.getBoolAttribute (attribute, field);
        else if constexpr (std::is_same_v<type, int>)
            field = element.getIntAttribute (attribute, field);
        else if constexpr (std::is_same_v<type, double>)
            field = getNumberAttribute (element, attribute, field);
        else
            field = element.getStringAttribute (attribute, field);
    };

    p.name = element.getTagName();
    // Both start as true in the struct. They have to be cleared before they are read below, since
    // the reader keeps the present value when the attribute is missing.
    p.bUseInfo1 = p.bUseInfo2 = false;
    read (p.x, "x");
    read (p.y, "y");
    read (p.cx, "cx");
    read (p.cy, "cy");
    read (p.cTopLabel, "cTopLabel");
    read (p.cBottomLabel, "cBottomLabel");
    read (p.fLabelSize, "fLabelSize");
    read (p.fLabelSizeHorizScale, "fLabelSizeHorizScale");
    read (p.colLabel, "colLabel");
    read (p.bBoldFont, "bBoldFont");
    read (p.bForceColourTheme, "bForceColourTheme");
    read (p.typeface, "typeface");
    read (p.fMovedOnScreenCoeff, "fMovedOnScreenCoeff");
    read (p.iEnforceGSR, "iEnforceGSR");
    read (p.MapName, "MapName");
    read (p.MapName2nd, "MapName2nd");
    read (p.cMapNameNotifications, "cMapNameNotifications");
    read (p.tipformat, "tipformat");
    read (p.tipformat_integer, "tipformat_integer");
    read (p.fTipMin, "fTipMin");
    read (p.fTipMax, "fTipMax");
    read (p.bFloatTooltipIsLog, "bFloatTooltipIsLog");
    read (p.filmstrip_p, "filmstrip_p");
    read (p.textdisplay, "textdisplay");
    read (p.bg, "bg");
    read (p.bgHover, "bgHover");
    read (p.bgFocused, "bgFocused");
    read (p.bgDisabled, "bgDisabled");
    read (p.bgError, "bgError");
    read (p.svgNormalColour, "svgNormalColour");
    read (p.svgHoverColour, "svgHoverColour");
    read (p.svgFocusColour, "svgFocusColour");
    read (p.bgscale, "bgscale");
    read (p.fImageScaling, "fImageScaling");
    read (p.bOversample, "bOversample");
    read (p.mindegree, "mindegree");
    read (p.maxdegree, "maxdegree");
    read (p.origox, "origox");
    read (p.origoy, "origoy");
    read (p.needlelength, "needlelength");
    read (p.fAmount, "fAmount");
    read (p.fAmount2, "fAmount2");
    read (p.fHz, "fHz");
    read (p.iTimer, "iTimer");
    read (p.iCondition1, "iCondition1");
    read (p.iMomentaryButtonValue, "iMomentaryButtonValue");
    read (p.bToggle, "bToggle");
    read (p.bFader, "bFader");
    read (p.bCentreText, "bCentreText");
    read (p.bGlassyHighlight, "bGlassyHighlight");
    read (p.bUseInfo1, "bUseInfo1");
    read (p.bUseInfo2, "bUseInfo2");
    read (p.bUseInfo3, "bUseInfo3");
    read (p.bUseInfo4, "bUseInfo4");
    read (p.bForceSiblingRefresh, "bForceSiblingRefresh");
    read (p.bClickToActivate, "bClickToActivate");
    read (p.fSensitivity, "fSensitivity");
    read (p.fHoverEmphasis, "fHoverEmphasis");
    read (p.cEnablementMapName, "cEnablementMapName");
    read (p.iEnablementRequiredValue, "iEnablementRequiredValue");
    read (p.fEnablementFadeCoeff, "fEnablementFadeCoeff");

    // "iMax" alone decides. An element with only "iMin" counts as real, and its "iMin" isn't read
    // here.
    p.isReal = !element.hasAttribute ("iMax");
    if (p.isReal)
    {
        read (p.fMin, "fMin");
        read (p.fMax, "fMax");
        read (p.fLog, "fLog");
    }
    else
    {
        read (p.iMin, "iMin");
        read (p.iMax, "iMax");
    }

    // Presence counts, not the value: even "0" switches the block on. Without the attribute the
    // ten fields below keep their defaults, whatever the element says about them.
    p.bSAVE_HUE_MODIFIERS = element.hasAttribute ("bSAVE_HUE_MODIFIERS");
    if (p.bSAVE_HUE_MODIFIERS)
    {
        read (p.bEnableNewHue, "bEnableNewHue");
        read (p.cColNewHue, "cColNewHue");
        read (p.fBlendNewHue, "fBlendNewHue");
        read (p.bEnableSaturation, "bEnableSaturation");
        read (p.fSaturation, "fSaturation");
        read (p.bEnableColouredExposure, "bEnableColouredExposure");
        read (p.fColouredExposure, "fColouredExposure");
        read (p.bEnableOverallExposure, "bEnableOverallExposure");
        read (p.fOverallExposure, "fOverallExposure");
        read (p.bEnableTransparencyAdjust, "bEnableTransparencyAdjust");
        read (p.fTransparencyAdjustFactor, "fTransparencyAdjustFactor");
    }
    return p;
}
