/*
 * Translates between the host's range from 0 to 1 and what a module parameter holds, and keeps the
 * mapping in a tree. The stored value is -1 until setNormalisedValue() or followParameter() fills
 * it, and either of them clears needsRefresh.
 */
#include "engine/modules/automationmap.h"

automationMapEntry automationMapEntry::fromTree (const juce::ValueTree& tree)
{
    automationMapEntry entry;
    entry.automation_type = tree.getProperty ("automation_type", 0);
    entry.param_map = tree.getProperty ("param_map", "").toString();
    entry.target = MappingTarget::fromTree (tree);
    return entry;
}

juce::ValueTree automationMapEntry::toTree() const
{
    juce::ValueTree tree ("one");
    tree.setProperty ("automation_type", automation_type, nullptr);
    tree.setProperty ("param_map", param_map, nullptr);
    target.writeTo (tree);
    return tree;
}

void automationMapEntry::setNormalisedValue (float x)
{
    normalisedValue = target.iTargetType == ControlType::positions ? target.normalise (target.positionAt (x)) : x;
    needsRefresh = false;
}

void automationMapEntry::followParameter (const juce::var& value)
{
    constexpr float rounding = 1e-5f;
    const float place = target.normalise (value);
    // Compares what both values mean, not the raw numbers. A toggle at 0.7 yields 1, so a
    // parameter that reports 1 leaves 0.7 as the host sent it.
    if (normalisedValue < 0.0f || std::abs (place - target.normalise (getParameterValue())) > rounding)
        normalisedValue = place;
    needsRefresh = false;
}

juce::var automationMapEntry::getParameterValue() const
{
    switch (target.iTargetType)
    {
        case ControlType::continuous:
            return (double) target.valueAt (normalisedValue);
        case ControlType::positions:
            return target.positionAt (normalisedValue);
        case ControlType::toggle:
            return normalisedValue >= 0.5f ? 1 : 0;
        case ControlType::momentary:
            // Void rather than 0 below one half, so that letting go sets nothing.
            return normalisedValue >= 0.5f ? juce::var (1) : juce::var();
        case ControlType::unmappable:
            break;
    }
    return {};
}
