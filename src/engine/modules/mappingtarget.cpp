#include "engine/modules/mappingtarget.h"

#include <cmath>

float logTaper (float x, float factor)
{
    if (factor < 0.01f)
        return x;
    return juce::jlimit (0.0f, 1.0f, (std::exp (x * factor) - 1.0f) / (std::exp (factor) - 1.0f));
}

mappingtarget mappingtarget::forControl (const controlrange& control)
{
    mappingtarget target;
    target.iTargetType = control.type;

    if (control.type == controltype::continuous)
    {
        const bool showsAnotherRange = control.fTipMin != control.fTipMax;
        target.fMin = (float) control.fMin;
        target.fMax = (float) control.fMax;
        target.fTipMin = showsAnotherRange ? (float) control.fTipMin : target.fMin;
        target.fTipMax = showsAnotherRange ? (float) control.fTipMax : target.fMax;
        target.fLog = control.isInteger ? -1.0f : (float) control.fLog;
    }
    else if (control.type == controltype::positions)
    {
        target.iMin = control.iMin;
        target.iMax = control.iMax;
    }
    return target;
}

mappingtarget mappingtarget::fromTree (const juce::ValueTree& tree)
{
    mappingtarget target;
    target.iTargetType = (controltype) juce::jlimit (0, 4, (int) tree.getProperty ("iTargetType", 0));

    if (target.iTargetType == controltype::continuous)
    {
        target.fMin = (float) (double) tree.getProperty ("fMin", 0.0);
        target.fMax = (float) (double) tree.getProperty ("fMax", 0.0);
        target.fTipMax = (float) (double) tree.getProperty ("fTipMax", target.fMax);
        target.fTipMin = (float) (double) tree.getProperty ("fTipMin", target.fMin);
        target.fLog = (float) (double) tree.getProperty ("fLog", -1.0);
    }
    else if (target.iTargetType == controltype::positions)
    {
        target.iMin = tree.getProperty ("iMin", 0);
        target.iMax = tree.getProperty ("iMax", 0);
    }
    return target;
}

void mappingtarget::writeTo (juce::ValueTree& tree) const
{
    tree.setProperty ("iTargetType", (int) iTargetType, nullptr);

    if (iTargetType == controltype::continuous)
    {
        tree.setProperty ("fMin", (double) fMin, nullptr);
        tree.setProperty ("fMax", (double) fMax, nullptr);
        tree.setProperty ("fTipMax", (double) fTipMax, nullptr);
        tree.setProperty ("fTipMin", (double) fTipMin, nullptr);
        tree.setProperty ("fLog", (double) fLog, nullptr);
    }
    else if (iTargetType == controltype::positions)
    {
        tree.setProperty ("iMin", iMin, nullptr);
        tree.setProperty ("iMax", iMax, nullptr);
    }
}

int mappingtarget::positionAt (float x) const
{
    // The 0.01 absorbs the rounding of values that were themselves made from a position.
    const float bands = (float) iMax + 1.0f - (float) iMin;
    const float position = std::floor (bands * x + (float) iMin + 0.01f);
    return position >= (float) iMax ? iMax : position <= (float) iMin ? iMin : (int) position;
}

float mappingtarget::normalise (const juce::var& value) const
{
    switch (iTargetType)
    {
        case controltype::continuous:
            return fMax == fMin ? 0.0f : ((float) (double) value - fMin) / (fMax - fMin);

        case controltype::positions:
        {
            const float bands = (float) iMax + 1.0f - (float) iMin;
            return bands <= 0.0f ? 0.0f : juce::jlimit (0.0f, 1.0f, ((float) (int) value - (float) iMin) / bands);
        }

        case controltype::toggle:
            return (int) value == 0 ? 0.0f : 1.0f;

        case controltype::momentary:
        case controltype::unmappable:
            break;
    }
    return 0.0f;
}
