#pragma once

#include "gui/framework/controls/fields/jtexteditor.h"
#include "gui/framework/dialogs/jpseudomodaldialog.h"

/** Asks for a name for the instrument that was just recorded. However it closes, the listener hears
    ("act_input_save_name_description", the name) before it hears "Done"; an empty name saves nothing. */
class act_description_entry : public jpseudomodaldialog
{
public:
    act_description_entry (juce::Component* parent, genericlistener* listener, const jSimpleArchive* archive);

    void beforeClose (const juce::String&, const juce::var&, const juce::var&, const juce::var&) override;

private:
    juce::Label message{ {},
                         "Your instrument has been analyzed.\nYou may save it for later use, or go directly and "
                         "select a target sound." };
    jTextEditor name;
    juce::Label nameLabel{ {}, "Provide a name if you wish to save to disk. (Optional)" };
};
