/*
 * Clamps the known numeric attributes of one XML element to a table of ranges, in place. Child
 * elements aren't visited, so the caller has to pass each element itself.
 */
#include "gui/framework/skin/skinlimits.h"

#include "gui/framework/control/jcontrolproperties.h"

void limitSkinSizes (juce::XmlElement& element)
{
    struct Limit
    {
        const char* attribute;
        double low, high;
    };
    // An attribute without a row here passes unchecked. Both ends of a range are allowed values.
    static constexpr Limit limits[] = {
        // Places and sizes
        { "x", -16384, 16384 },
        { "y", -16384, 16384 },
        { "cx", 0, 4096 },
        { "cy", 0, 4096 },
        { "bgscale", 1, 800 },
        { "fImageScaling", 0.01, 8 },
        { "fLabelSize", 0, 500 },
        { "fLabelSizeHorizScale", 0.05, 20 },
        { "origox", -16384, 16384 },
        { "origoy", -16384, 16384 },
        { "needlelength", -16384, 16384 },
        { "mindegree", -3600, 3600 },
        { "maxdegree", -3600, 3600 },
        // Values
        { "fMin", -1e12, 1e12 },
        { "fMax", -1e12, 1e12 },
        { "fInitialValue", -1e12, 1e12 },
        { "fTipMin", -1e12, 1e12 },
        { "fTipMax", -1e12, 1e12 },
        { "fLog", -100, 100 },
        // Strengths
        { "fAmount", -1000, 1000 },
        { "fAmount2", -1000, 1000 },
        { "fHz", 0, 1000 },
        { "fMovedOnScreenCoeff", -100, 100 },
        { "fHoverEmphasis", 0, 100 },
        { "fEnablementFadeCoeff", 0, 1 },
        { "fBlendNewHue", 0, 1 },
        { "fSaturation", 0, 100 },
        { "fColouredExposure", 0, 100 },
        { "fOverallExposure", 0, 100 },
    };
    // Absent attributes stay absent, so that whoever reads the element can still tell that they
    // weren't given.
    for (const auto& [attribute, low, high] : limits)
        if (element.hasAttribute (attribute))
        {
            const auto asked = getNumberAttribute (element, attribute, low);
            // Only a number outside its range is written back: `cx="5000"` becomes 4096, while
            // `cx="300"` keeps its text as it was.
            if (!(asked >= low && asked <= high))
                element.setAttribute (attribute, juce::jlimit (low, high, asked));
        }
}
