#include "gui/framework/control/guiscale.h"

#include "gui/framework/control/windowevents.h"

#include <algorithm>

namespace
{
const juce::Identifier scalingProperty ("GUISCALING"), platformProperty ("GUIPLATFORM");

juce::var getInherited (juce::Component* component, const juce::Identifier& property, const juce::var& fallback)
{
    if (component == nullptr)
        return fallback;
    auto& properties = component->getProperties();
    if (!properties.contains (property))
        properties.set (property, getInherited (component->getParentComponent(), property, fallback));
    return properties[property];
}

/** Whoever saves a file can type its name at once. */
void focusNameField (juce::Component& part)
{
    const auto* const browser = dynamic_cast<juce::FileBrowserComponent*> (part.getParentComponent());
    if (auto* const name = dynamic_cast<juce::TextEditor*> (&part);
        name != nullptr && browser != nullptr && browser->isSaveMode())
    {
        name->grabKeyboardFocus();
        name->selectAll();
    }
    for (auto* const child : part.getChildren())
        focusNameField (*child);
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

void enlargeFileChoosers (juce::Component& parent, double scale)
{
    constexpr double width = 620, height = 520; // with a little air around it
    const auto factor = (float) std::min ({ scale, parent.getWidth() / width, parent.getHeight() / height });
    const auto centre = parent.getLocalBounds().getCentre();
    for (auto* const child : parent.getChildren())
        if (dynamic_cast<juce::FileChooserDialogBox*> (child) != nullptr && !child->isTransformed())
        {
            setGuiScalingOfTree (*child, 1.0);
            child->setTransform (juce::AffineTransform::scale (factor, factor, (float) centre.x, (float) centre.y));
            juce::MessageManager::callAsync ( // JUCE gives it its size and place after this
                [chooser = juce::Component::SafePointer (child), centre]
                {
                    WindowEvents::deliver(); // the menu that opened it gives the keyboard back to what had it before
                    if (chooser == nullptr)
                        return;
                    chooser->setCentrePosition (centre);
                    focusNameField (*chooser);
                });
        }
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
    for (auto* child = &component; child->getParentComponent() != nullptr; child = child->getParentComponent())
        path.push_back (child->getParentComponent()->getIndexOfChildComponent (child));
    std::reverse (path.begin(), path.end());
    return path;
}
