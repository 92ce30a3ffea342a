#include "engine/modules/mappingtarget.h"

#include <cmath>

float logTaper (float x, float factor)
{
    if (factor < 0.01f)
        return x;
    return juce::jlimit (0.0f, 1.0f, (std::exp (x * factor) - 1.0f) / (std::exp (factor) - 1.0f));
}

MappingTarget MappingTarget::forControl (const ControlRange& control)
{
    MappingTarget target;
    target.iTargetType = control.type;

    if (control.type == ControlType::continuous)
    {
        const bool showsAnotherRange = control.fTipMin != control.fTipMax;
        target.fMin = (float) control.fMin;
        target.fMax = (float) control.fMax;
        target.fTipMin = showsAnotherRange ? (float) control.fTipMin : target.fMin;
        target.fTipMax = showsAnotherRange ? (float) control.fTipMax : target.fMax;
        target.fLog = control.isInteger ? -1.0f : (float) control.fLog;
    }
    else if (control.type == ControlType::positions)
    {
        target.iMin = control.iMin;
        target.iMax = control.iMax;
    }
    return target;
}

MappingTarget MappingTarget::fromTree (const juce::ValueTree& tree)
{
    MappingTarget target;
    target.iTargetType = (ControlType) juce::jlimit (0, 4, (int) tree.getProperty ("iTargetType", 0));

    if (target.iTargetType == ControlType::continuous)
    {
        target.fMin = (float) (double) tree.getProperty ("fMin", 0.0);
        target.fMax = (float) (double) tree.getProperty ("fMax", 0.0);
        target.fTipMax = (float) (double) tree.getProperty ("fTipMax", target.fMax);
        target.fTipMin = (float) (double) tree.getProperty ("fTipMin", target.fMin);
        target.fLog = (float) (double) tree.getProperty ("fLog", -1.0);
    }
    else if (target.iTargetType == ControlType::positions)
    {
        target.iMin = tree.getProperty ("iMin", 0);
        target.iMax = tree.getProperty ("iMax", 0);
    }
    return target;
}

void MappingTarget::writeTo (juce::ValueTree& tree) const
{
    tree.setProperty ("iTargetType", (int) iTargetType, nullptr);

    if (iTargetType == ControlType::continuous)
    {
        tree.setProperty ("fMin", (double) fMin, nullptr);
        tree.setProperty ("fMax", (double) fMax, nullptr);
        tree.setProperty ("fTipMax", (double) fTipMax, nullptr);
        tree.setProperty ("fTipMin", (double) fTipMin, nullptr);
        tree.setProperty ("fLog", (double) fLog, nullptr);
    }
    else if (iTargetType == ControlType::positions)
    {
        tree.setProperty ("iMin", iMin, nullptr);
        tree.setProperty ("iMax", iMax, nullptr);
    }
}

int MappingTarget::positionAt (float x) const
{
    // The 0.01 absorbs the rounding of values that were themselves made from a position.
    const float bands = (float) iMax + 1.0f - (float) iMin;
    const float position = std::floor (bands * x + (float) iMin + 0.01f);
    return position >= (float) iMax ? iMax : position <= (float) iMin ? iMin : (int) position;
}

float MappingTarget::normalise (const juce::var& value) const
{
    switch (iTargetType)
    {
        case ControlType::continuous:
            return fMax == fMin ? 0.0f : ((float) (double) value - fMin) / (fMax - fMin);

        case ControlType::positions:
        {
            const float bands = (float) iMax + 1.0f - (float) iMin;
            return bands <= 0.0f ? 0.0f : juce::jlimit (0.0f, 1.0f, ((float) (int) value - (float) iMin) / bands);
        }

        case ControlType::toggle:
            return (int) value == 0 ? 0.0f : 1.0f;

        case ControlType::momentary:
        case ControlType::unmappable:
            break;
    }
    return 0.0f;
}
