#include "gui/framework/skin/skinlimits.h"

#include "gui/framework/control/jcontrolproperties.h"

void limitSkinSizes (juce::XmlElement& element)
{
    struct limit
    {
        const char* attribute;
        double low, high;
    };
    static constexpr limit limits[] = {
        { "x", -16384, 16384 },   { "y", -16384, 16384 },
        { "cx", 0, 4096 },        { "cy", 0, 4096 },
        { "bgscale", 1, 800 },    { "fImageScaling", 0.01, 8 },
        { "fLabelSize", 0, 500 }, { "fLabelSizeHorizScale", 0.05, 20 },
    };
    for (const auto& [attribute, low, high] : limits)
        if (element.hasAttribute (attribute))
        {
            const auto asked = getNumberAttribute (element, attribute, low);
            if (!(asked >= low && asked <= high))
                element.setAttribute (attribute, juce::jlimit (low, high, asked));
        }
}
