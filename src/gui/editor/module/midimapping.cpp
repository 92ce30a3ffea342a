/*
 * Lets the player map a MIDI control to a parameter by moving it. The constructor switches the
 * engine to learning and starts a timer, which asks ten times a second for a learned message.
 * takeMessage() either refuses it and starts learning again, or keeps it and stops the timer.
 * Nothing is stored until closeDone() hands the kept message to the module, and the destructor
 * ends the learning however the dialog goes.
 */
#include "gui/editor/module/midimapping.h"

#include "engine/jcengine/jcengine.h"

namespace
{
constexpr int margin = 20, width = 480;

juce::String describeKind (const juce::String& name, ControlType kind)
{
    // The kind arrives as a plain number and is cast, so a value outside the enumeration is
    // possible and ends in the default branch.
    const auto parameter = "The " + name.quoted() + " parameter is ";
    switch (kind)
    {
        case ControlType::continuous:
            return parameter +
                   "a \"continuous\" (rotary or slider) controller and probably requires a BEND or CC type midi "
                   "control.";
        case ControlType::positions:
            return parameter + "a \"switch\" and probably requires a NOTE or CC type of midi control.";
        case ControlType::toggle:
            return parameter + "a \"toggle\" and probably requires a NOTE or CC type of midi control.";
        case ControlType::momentary:
            return parameter + "a \"momentary button\" and probably requires a NOTE or CC type of midi control. Each "
                               "incoming MIDI event will activate this GUI element.";
        default:
            return "Error. " + parameter + "unknown!";
    }
}

juce::String describeSource (const juce::MidiMessage& message)
{
    if (message.isController())
        return "CC " + juce::String (message.getControllerNumber());
    // Controller 7 reads "CC 7", note 60 "Note 60". Whatever is neither a controller nor a note-on
    // is shown as pitch bend.
    return message.isNoteOn() ? "Note " + juce::String (message.getNoteNumber()) : juce::String ("Pitch Bend");
}
} // namespace

midimapping::midimapping (jcModule& m, jcEngine& e, juce::Component* parent, genericlistener* listener,
                          const juce::String& name, const juce::String& shownName, int kind)
    : jpseudomodaldialog (parent, listener, &e.getArchive(), "MIDI mapping", { { "Done", {} } }), module (m),
      engine (e), parameterName (name), controlKind ((ControlType) kind)
{
    // Each label is placed below the last child, so the order of these calls is the order on the
    // screen. Scaling and fitting follow once all labels are there.
    addLabel (status, "Awaiting MIDI input...", 30, 20.0f);
    addLabel (prompt, {}, 44, 15.0f);
    showPrompt();
    addLabel (kindText, describeKind (shownName, controlKind), 64, 13.0f);
    addLabel (error, {}, 26, 15.0f);
    applyGuiScaleToChildren();
    fitToContent (false, false);

    // Learning starts before the timer, so that its first tick already has something to ask for.
    engine.setMidiLearn (true);
    startTimer (100);
}

midimapping::~midimapping() { engine.setMidiLearn (false); }

/** Below those that are there. */
void midimapping::addLabel (juce::Label& label, const juce::String& text, int height, float fontHeight)
{
    // With no children yet, a label of height 30 starts at 20 and ends at 50, and the next one
    // starts at 58.
    const int top = getNumChildComponents() > 0 ? getChildren().getLast()->getBottom() + 8 : margin;
    label.setText (text, juce::dontSendNotification);
    label.setFont (juce::Font (fontHeight));
    label.setJustificationType (juce::Justification::centred);
    // Keeps JUCE from squeezing the letters of a long text to make it fit.
    label.setMinimumHorizontalScale (1.0f);
    label.setBounds (margin, top, width, height);
    addAndMakeVisible (label);
}

/** Without MIDI there is nothing to wait for. It may come meanwhile. */
void midimapping::showPrompt()
{
    const auto obstacle = engine.explainMissingMidi();
    prompt.setText (obstacle.isNotEmpty()
                        ? obstacle
                        : "Please activate the MIDI controller you wish to map to this Corvane GUI controller.",
                    juce::dontSendNotification);
}

void midimapping::timerCallback()
{
    // Asked again on every tick, so the prompt changes by itself when a MIDI input appears or
    // goes.
    showPrompt();
    // At 0 the count stays where it is, so the line is cleared once and not on each tick.
    if (errorTicks > 0 && --errorTicks == 0)
        showError ({});
    if (const auto message = engine.getLearnedMidi())
        takeMessage (*message);
}

void midimapping::showError (const juce::String& text)
{
    error.setText (text, juce::dontSendNotification);
    error.setColour (juce::Label::textColourId, juce::Colour (0xff940000));
    error.setColour (juce::Label::backgroundColourId,
                     text.isEmpty() ? juce::Colours::transparentBlack : juce::Colour (0xffe6dcdc));
}

void midimapping::takeMessage (const juce::MidiMessage& message)
{
    // A pitch wheel is refused for buttons and toggles. Knobs and switches with positions accept
    // it.
    const bool isPressed = controlKind == ControlType::momentary || controlKind == ControlType::toggle;
    if (isPressed && message.isPitchWheel())
    {
        showError ("MIDI controller must be CC or Note On");
        // 50 ticks of 100 ms keep the error on screen for five seconds. The timer goes on
        // meanwhile, and a suitable message is still taken.
        errorTicks = 50;
        engine.setMidiLearn (true); // it keeps the first message until it is asked for another one
        return;
    }

    learned = message;
    // Without this the next tick would write the prompt over the name of the source, and a later
    // message could replace the one that was learned.
    stopTimer();
    status.setText ("A message was received.", juce::dontSendNotification);
    prompt.setText (describeSource (message), juce::dontSendNotification);
    prompt.setFont (juce::Font (26.0f, juce::Font::bold));
    kindText.setVisible (false);
    error.setVisible (false);
}

void midimapping::closeDone()
{
    // Closing the dialog before a message was taken changes neither the mapping nor the preset.
    // The panel leaves marking the preset to this method.
    if (learned)
    {
        module.setMidiMapping (parameterName, *learned);
        engine.setPresetModified (true);
    }
    jpseudomodaldialog::closeDone();
}
