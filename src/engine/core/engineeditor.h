#pragma once

#include "circuit/moduleinterface.h"
#include "engine/modules/moduleview.h"
#include <functional>
#include <memory>

class jAudioProcessor;
class jcEngine;
class jcModule;

namespace juce
{
class AudioProcessorEditor;
}

/** Which skin a module's view shows. */
enum class ModuleViewKind
{
    automatic = -1, ///< the rack panel where the module has one, else the pedal
    pedal = 0,
    rackAmp = 1,
    rackEffect = 2
};

/** The editor window of an engine, as far as the engine and its modules need to know it. The GUI implements it. Message
    thread only. */
class EngineEditor
{
public:
    virtual ~EngineEditor() = default;

    virtual juce::Component& getComponent() = 0;

    virtual std::unique_ptr<ModuleView> createModuleView (jcModule& module, ModuleViewKind kind,
                                                          juce::Component* parent) = 0;

    /** Builds the module's view anew, later: its values now select another skin file. */
    virtual void queueModuleGuiUpdate (jcModule& module) = 0;
    /** The module goes, and its circuits with it: whatever still waits for one of them must forget it. */
    virtual void moduleIsLeaving (jcModule& /*module*/) {}

    /** True when the views show that part of the chains; -1 stands for any. */
    virtual bool isCurrentView (int /*chain*/, int /*subChain*/) const { return false; }
    /** Builds the views anew from the engine's chains. */
    virtual void layoutChainView() {}
    virtual void showNotification (const juce::String& /*text*/) {}
    /** The window without the dialogs that lie over it, for a preset's picture. */
    virtual juce::Image createPicture() { return {}; }
    virtual int getGigMode() const { return 0; }

    // Tone matching, of the player's instrument or of the preset
    /** Shows how far a recording has come: the engine's "profileprogress" or "pickupprofileprogress". */
    virtual void showProfilingProgress (bool /*ofInstrument*/) {}
    /** The player may name the new profile of the instrument, or choose what the preset shall sound like. */
    virtual void profilingFinished (bool /*ofInstrument*/) {}
    /** The preset was made with another instrument; the player may choose the profile of the own one. */
    virtual void chooseInstrumentProfile() {}

    // The dialog of a circuit that works for a long time.
    virtual void openRtGui (II_circuit& circuit, const RealtimeDialogTexts& texts) = 0;
    /** A range from -1 to -1 keeps the range that is shown. */
    virtual void setRtGuiProgress (const juce::String& id, const juce::String& header, double value, double from,
                                   double to, const juce::String& unit) = 0;
    virtual void postRtGuiMessage (const juce::String& id, const juce::String& text) = 0;
};

/** Makes the editor of an engine: a component that is also an EngineEditor. The GUI installs it; until then hosts get a
    plain list of parameters. */
using EngineEditorCreator = std::function<juce::AudioProcessorEditor*(jcEngine&, jAudioProcessor&)>;
void setEngineEditorCreator (EngineEditorCreator creator);
