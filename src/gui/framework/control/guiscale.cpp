/*
 * Keeps scale and platform as properties of components and looks them up through the parents. Both
 * getters go through getInherited, which leaves a copy on each component it passes; the setters
 * overwrite one component, or a whole tree. The last two functions stand apart: they work out file
 * names and positions in a window.
 */
#include "gui/framework/control/guiscale.h"

namespace
{
const juce::Identifier scalingProperty ("GUISCALING"), platformProperty ("GUIPLATFORM");

juce::var getInherited (juce::Component* component, const juce::Identifier& property, const juce::var& fallback)
{
    if (component == nullptr)
        return fallback;
    auto& properties = component->getProperties();
    // The fallback is kept as well: a component asked before it has a parent stays with it,
    // whatever the parent says later.
    if (!properties.contains (property))
        properties.set (property, getInherited (component->getParentComponent(), property, fallback));
    return properties[property];
}
} // namespace

double getGuiScaling (juce::Component* component) { return getInherited (component, scalingProperty, 1.0); }

void setGuiScaling (juce::Component& component, double scale)
{
    component.getProperties().set (scalingProperty, scale);
}

void setGuiScalingOfTree (juce::Component& component, double scale)
{
    setGuiScaling (component, scale);
    for (auto* const child : component.getChildren())
        setGuiScalingOfTree (*child, scale);
}

GuiPlatform getGuiPlatform (juce::Component* component)
{
    return (GuiPlatform) (int) getInherited (component, platformProperty, (int) GuiPlatform::desktop);
}

void setGuiPlatform (juce::Component& component, GuiPlatform platform)
{
    component.getProperties().set (platformProperty, (int) platform);
}

juce::String getPlatformFileName (const juce::String& fileName, GuiPlatform platform)
{
    const auto suffix = platform == GuiPlatform::tablet    ? "_tablet"
                        : platform == GuiPlatform::compact ? "_compact"
                                                           : nullptr;
    if (suffix == nullptr)
        return fileName;
    return fileName.upToLastOccurrenceOf (".", false, false) + suffix + "." +
           fileName.fromLastOccurrenceOf (".", false, false);
}

std::vector<int> computeComponentIndexPath (const juce::Component& component)
{
    std::vector<int> path;
    // Climbs from the component to the one without a parent, then reverses. The third child of a
    // window's first child gives 0, 2; the window itself gives an empty path.
    for (auto* child = &component; child->getParentComponent() != nullptr; child = child->getParentComponent())
        path.push_back (child->getParentComponent()->getIndexOfChildComponent (child));
    std::reverse (path.begin(), path.end());
    return path;
}
