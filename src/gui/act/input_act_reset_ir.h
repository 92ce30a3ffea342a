#pragma once

#include "gui/framework/controls/fields/jcontrolcomboboxtext.h"
#include "gui/framework/dialogs/jpseudomodaldialog.h"

/** A preset was made with another instrument: the player chooses a profile of the own one, records it, or goes on with
    the author's. The listener hears "user_profile_dropdown_load" with the profile, "pickupprofilenow", or only "Done",
    and "reset_input_act_on_reload" when the question shall not come again. */
class input_act_reset_ir : public jpseudomodaldialog, public genericlistener
{
public:
    /** Needs a listener. */
    input_act_reset_ir (juce::Component* parent, genericlistener* listener, const jSimpleArchive* archive);

    /** The list. */
    void say (const juce::String& name, const juce::var& value1, const juce::var& value2 = {},
              const juce::var& value3 = {}) override;

private:
    void askAgainChanged();

    juce::Label message{ {},
                         "This preset utilizes Input ACT modeling which requires you to profile the guitar you are "
                         "currently using. Please pick any of your own pre-recorded profiles to continue, or "
                         "record a new profile of your instrument." };
    juce::HyperlinkButton tutorial;
    juce::TextButton record{ "Record..." };
    jControlComboBoxText profiles;
    juce::Label listLabel{ {}, "Pre-recorded profiles:" }, recordLabel{ {}, "Profile instrument now:" };
    juce::ToggleButton askAgain{ "Ask question next time" };
};
