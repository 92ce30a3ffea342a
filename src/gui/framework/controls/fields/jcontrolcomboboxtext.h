#pragma once

#include "gui/framework/control/jcontrol.h"
#include "gui/framework/controls/fields/comboboxwithpopups.h"

/** A list from which the player chooses a text. A text that the list lacks is shown, too. */
class jControlComboBoxText : public jControl, private juce::ComboBox::Listener
{
public:
    jControlComboBoxText();

    ComboBoxWithPopups box;

    void resized() override;
    void renderControl() override;
    bool followsSiblingChanges() const override { return true; }

private:
    void comboBoxChanged (juce::ComboBox*) override;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlComboBoxText)
};
