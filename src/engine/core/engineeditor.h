#pragma once

#include "engine/circuit/moduleinterface.h"
#include "engine/core/moduleview.h"
#include <memory>

class jcModule;

/** Which skin a module's view shows. */
enum class moduleviewkind
{
    automatic = -1, ///< the rack panel where the module has one, else the pedal
    pedal = 0,
    rackAmp = 1,
    rackEffect = 2
};

/** The editor window of an engine, as far as the engine and its modules need to know it. The GUI implements it. Message
    thread only. */
class engineeditor
{
public:
    virtual ~engineeditor() = default;

    virtual juce::Component& getComponent() = 0;

    virtual std::unique_ptr<moduleview> createModuleView (jcModule& module, moduleviewkind kind,
                                                          juce::Component* parent) = 0;

    /** Builds the module's view anew, later: its values now select another skin file. */
    virtual void queueModuleGuiUpdate (jcModule& module) = 0;

    // The dialog of a circuit that works for a long time.
    virtual void showRealtimeDialog (II_circuit& circuit, const realtimeDialogTexts& texts) = 0;
    /** A range from -1 to -1 keeps the range that is shown. */
    virtual void showRealtimeProgress (const juce::String& id, const juce::String& header, double value, double from,
                                       double to, const juce::String& unit) = 0;
    virtual void showRealtimeMessage (const juce::String& id, const juce::String& text) = 0;
};
