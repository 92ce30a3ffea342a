/*
 * Turns names of attributes into toggle buttons and brings their states back to the program and
 * the options file. One table holds for each option its attribute, its default, the function that
 * applies it and its texts. The constructor looks the names up there and sets the buttons from the
 * file; nothing else changes until store is called.
 */
#include "gui/editor/dialogs/optionticks.h"

#include "audio/irnormalization.h"
#include "common/userdoor.h"
#include "engine/core/optionstore.h"

// The default counts only while the file has no such attribute. A new option needs an entry in the
// table and its name in the list of a dialog.
struct OptionTicks::storedoption
{
    const char* attribute;
    bool isOnAtFirst;
    void (*apply) (bool isOn);
    const char *text, *tip;
};

const OptionTicks::storedoption OptionTicks::all[] = {
    { "bAlwaysOnTopPlugins", false, setAlwaysOnTopPlugins, "3rd party plug-ins are Always On Top", "" },
    { "bQualityModeIgnoreSR", false, setQualityModeIgnoreSR, "Quality mode shall ignore SR - always upsample",
      "Normally, the Quality mode menu setting for each module will only upsample if the sample rate is below a "
      "certain threshold. This option makes sure the upsampling always occurs, regardless of the sample rate (more "
      "CPU). This option does not affect downsampling.\n\nYou may have to restart the program to apply this option." },
    { "bACTcomboDemo", false, setAllowActComboAbDemo, "Allow A/B demo in Amp Profiler", "" },
    { "bIRnormalization", true, setIrNormalization, "Sample-Rate normalized IRs.",
      "In some versions of Corvane, Impulse Responses had different volumes depending on the sample rate of the DAW. "
      "Enabling this option correctly normalizes the volume, but may change the tone of old presets." },
    { "bRetainTextEditorFocus", false, setRetainTextEditorFocus, "Force keyboard focus for text editing fields",
      "Some DAWs have the bad habit of stealing keyboard focus from plug-ins' text editing fields. This workaround "
      "will "
      "attempt to regain that keyboard focus." },
};

// The caller's list decides the order on the screen, not the table. The place is a copy that moves
// down by its own height after each button; a name that isn't in the table adds no row and leaves
// no gap.
OptionTicks::OptionTicks (juce::Component& parent, juce::Rectangle<int> place,
                          std::initializer_list<const char*> attributes)
{
    const auto options = loadOptions();
    for (const juce::String attribute : attributes)
        for (const auto& option : all)
            if (attribute == option.attribute)
            {
                // Each row is allocated by itself, because the parent keeps a pointer to the
                // button, which must not move when the vector grows.
                auto& button = rows.emplace_back (new Row{ option, juce::ToggleButton (option.text) })->button;
                button.setTooltip (option.tip);
                button.setToggleState (options.getBoolAttribute (option.attribute, option.isOnAtFirst),
                                       juce::dontSendNotification);
                button.setMouseCursor (juce::MouseCursor::PointingHandCursor);
                button.setBounds (place);
                parent.addAndMakeVisible (button);
                place.translate (0, place.getHeight());
            }
}

bool OptionTicks::store (const std::function<void (juce::XmlElement&)>& changeMore) const
{
    // Applied before the file is written, so the choices hold in the running program even when
    // writing fails.
    for (const auto& tick : rows)
        tick->option.apply (tick->button.getToggleState());

    const auto written = changeOptionsFile (
        [&] (juce::XmlElement& options)
        {
            // Stored as 1 or 0, which getBoolAttribute reads back. The caller's change comes
            // afterwards and would win if it set the same attribute.
            for (const auto& tick : rows)
                options.setAttribute (tick->option.attribute, (int) tick->button.getToggleState());
            if (changeMore)
                changeMore (options);
        });
    if (written.failed())
        notifyUser ("Your preferences could not be saved. They hold until the program ends.\n" +
                    written.getErrorMessage());
    return written.wasOk();
}
