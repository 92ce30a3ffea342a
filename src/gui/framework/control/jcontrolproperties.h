#pragma once

#include <juce_core/juce_core.h>

/** A number of a skin; one that isn't finite counts as missing. */
double getNumberAttribute (const juce::XmlElement& element, const juce::String& attribute, double fallback);

/** What a skin says about one control. Each field has the name of its attribute; what a field means for a kind of
    control stands with that control. */
struct jControlProperties
{
    juce::String name; ///< the element's tag
    int x = -1, y = -1, cx = 0, cy = 0;

    // Labels
    juce::String cTopLabel, cBottomLabel;
    double fLabelSize = 11.0; ///< font height before the GUI scale
    double fLabelSizeHorizScale = 1.0;
    juce::String colLabel{ "BCffffff" };
    bool bBoldFont = false;
    bool bForceColourTheme = false;
    juce::String typeface;

    double fMovedOnScreenCoeff = 1.0; ///< how far a knob turns for a movement of the mouse
    int iEnforceGSR = -1;

    // Values
    juce::String MapName, MapName2nd, cMapNameNotifications;
    bool isReal = true; ///< false with "iMax": then iMin and iMax hold, else fMin, fMax and fLog
    double fMin = 0, fMax = 1.0, fLog = 0;
    int iMin = 0, iMax = 1;

    // Tips
    juce::String tipformat, tipformat_integer;
    double fTipMin = 0, fTipMax = 0;
    bool bFloatTooltipIsLog = true;

    // Pictures
    juce::String filmstrip_p, textdisplay;
    juce::String bg, bgHover, bgFocused, bgDisabled, bgError;
    juce::String svgNormalColour, svgHoverColour, svgFocusColour;
    double bgscale = 100.0; ///< per cent
    double fImageScaling = 1.0;
    bool bOversample = false;
    double mindegree = 0, maxdegree = 0;
    int origox = 0, origoy = 0, needlelength = 0;

    // What each control gives a meaning of its own
    double fAmount = 1.0, fAmount2 = 1.0;
    double fHz = 0;
    int iTimer = 0, iCondition1 = 0, iMomentaryButtonValue = 1;
    bool bToggle = true, bFader = false, bCentreText = false, bGlassyHighlight = false;
    bool bUseInfo1 = true, bUseInfo2 = true, bUseInfo3 = false, bUseInfo4 = false;
    bool bForceSiblingRefresh = false, bClickToActivate = false;
    double fSensitivity = 1.0;
    double fHoverEmphasis = 0;

    // When the control may be used
    juce::String cEnablementMapName;
    int iEnablementRequiredValue = 1;
    double fEnablementFadeCoeff = 0.33;

    // Colours changed by the skin, read only with "bSAVE_HUE_MODIFIERS"
    bool bSAVE_HUE_MODIFIERS = false;
    bool bEnableNewHue = false;
    juce::String cColNewHue{ "ffffff00" };
    double fBlendNewHue = 1.0;
    bool bEnableSaturation = false;
    double fSaturation = 1.0;
    bool bEnableColouredExposure = false;
    double fColouredExposure = 1.0;
    bool bEnableOverallExposure = false;
    double fOverallExposure = 1.0;
    bool bEnableTransparencyAdjust = false;
    double fTransparencyAdjustFactor = 1.0;

    /** A missing attribute leaves the default, except that "bUseInfo1" and "bUseInfo2" are then false. */
    static jControlProperties fromXml (const juce::XmlElement& element);
};
