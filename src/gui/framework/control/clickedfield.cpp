/*
 * Compares a change of focus with the last mouse press and, if that was recent, gives the keyboard
 * to the text field under it.
 */
#include "gui/framework/control/clickedfield.h"

#include "gui/framework/control/eventtime.h"

void ClickedField::globalFocusChanged (juce::Component* focused)
{
    constexpr int longestDelayMs = 500;
    const auto mouse = juce::Desktop::getInstance().getMainMouseSource();
    const auto delay = getEventTime() - mouse.getLastMouseDownTime();
    if (focused == nullptr || delay > juce::RelativeTime::milliseconds (longestDelayMs))
        return;

    auto& window = *focused->getTopLevelComponent();
    auto* const clicked = window.getComponentAt (window.getLocalPoint (nullptr, mouse.getLastMouseDownPosition()));
    auto* field = dynamic_cast<juce::TextEditor*> (clicked);
    if (field == nullptr && clicked != nullptr)
        field = clicked->findParentComponentOfClass<juce::TextEditor>();
    // Grabbing the focus brings another call of this method, which ends here because the field
    // then has it.
    if (field != nullptr && field->getWantsKeyboardFocus() && !field->hasKeyboardFocus (true))
        field->grabKeyboardFocus();
}
