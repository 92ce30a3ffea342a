/*
 * Joins the rows of knobs, displays and fields on first use and searches them in that order, so
 * the first of equal tags wins.
 */
#include "gui/framework/skin/controlfactory.h"

const ControlElement* findControlElement (const juce::String& tag)
{
    static const auto table = []
    {
        ControlElements all;
        for (const auto& rows : { getKnobElements(), getDisplayElements(), getFieldElements() })
            all.insert (all.end(), rows.begin(), rows.end());
        return all;
    }();

    for (const auto& element : table)
        if (tag.equalsIgnoreCase (element.tag))
            return &element;
    return nullptr;
}
