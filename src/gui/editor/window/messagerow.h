#pragma once

#include <juce_core/juce_core.h>

/** One line of the table by which a window or panel answers a named message. */
template <typename Owner>
struct MessageRow
{
    const char* name;
    void (*act) (Owner& owner, const juce::var& value1, const juce::var& value2);
};

/** False when the table doesn't have the name, in any case. The owner may be gone afterwards. */
template <typename Owner, size_t count>
bool actOnMessage (const MessageRow<Owner> (&table)[count], Owner& owner, const juce::String& name,
                   const juce::var& value1, const juce::var& value2 = {})
{
    for (const auto& row : table)
        if (name.equalsIgnoreCase (row.name))
        {
            row.act (owner, value1, value2);
            return true;
        }
    return false;
}
