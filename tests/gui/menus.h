#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** The first component of that kind for which a condition holds, in any window or below a parent; or null. */
template <typename Kind, typename Condition>
Kind* findComponent (Condition isWanted, juce::Component* parent = nullptr)
{
    auto& desktop = juce::Desktop::getInstance();
    for (int i = parent != nullptr ? parent->getNumChildComponents() : desktop.getNumComponents(); --i >= 0;)
    {
        auto* const child = parent != nullptr ? parent->getChildComponent (i) : desktop.getComponent (i);
        if (!child->isVisible())
            continue;
        if (auto* const found = dynamic_cast<Kind*> (child); found != nullptr && isWanted (*found))
            return found;
        if (auto* const found = findComponent<Kind> (isWanted, child))
            return found;
    }
    return nullptr;
}

/** A line of the menus that are open; null when there is none of that text, or when it can't be chosen. */
inline juce::Component* findMenuLine (const juce::String& text)
{
    return findComponent<juce::Component> (
        [&text] (juce::Component& component)
        {
            const auto* const handler = component.getAccessibilityHandler();
            return handler != nullptr && handler->getRole() == juce::AccessibilityRole::menuItem &&
                   handler->getTitle() == text;
        });
}
