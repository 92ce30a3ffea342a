#pragma once

#include "engine/modules/moduleview.h"
#include "gui/framework/dialogs/jpseudomodaldialog.h"

#include <juce_audio_basics/juce_audio_basics.h>
#include <optional>

class jcEngine;
class jcModule;

/** Waits for the controller, note or pitch wheel that shall move a control, and maps it when the player closes the
    dialog. Meanwhile the modules hear no MIDI. */
class midimapping : public jpseudomodaldialog, private juce::Timer
{
public:
    /** The shown name is that which the player reads on the panel. */
    midimapping (jcModule& module, jcEngine& engine, juce::Component* parent, genericlistener* listener,
                 const juce::String& parameterName, const juce::String& shownName, int controlKind);
    ~midimapping() override;

    void closeDone() override;

private:
    void timerCallback() override;
    void showPrompt();
    void takeMessage (const juce::MidiMessage& message);
    void showError (const juce::String& text);
    void addLabel (juce::Label& label, const juce::String& text, int height, float fontHeight);

    jcModule& module;
    jcEngine& engine;
    const juce::String parameterName;
    const ControlType controlKind;
    std::optional<juce::MidiMessage> learned;
    int errorTicks = 0; ///< until the error line is cleared

    juce::Label status, prompt, kindText, error;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (midimapping)
};
