#pragma once

#include "act/clonecircuit.h"
#include <juce_gui_basics/juce_gui_basics.h>

/** What circuits that clone an amplifier need of the window. The GUI implements it. Message thread only. */
class CloneWindow
{
public:
    virtual ~CloneWindow() = default;

    /** Shows the page "start", "analyze" or "finalize" of the cloning wizard, in any case, over the circuit's panel.
       Null for any other name. A page leaves with say ("jControl", name of the next page) to the listener, and deletes
       itself afterwards; the circuit deletes it earlier when it goes itself. */
    virtual juce::Component* openWizardPage (const juce::String& name, CloneCircuit& circuit,
                                             genericlistener& listener) = 0;

    /** Plays what is selected in a file chooser. The engine may be null. */
    virtual std::unique_ptr<juce::FilePreviewComponent> createAuditionPreview (genericlistener* engine) = 0;
};

/** The GUI calls it once, before there are modules. */
void setCloneWindow (std::unique_ptr<CloneWindow> window);
/** Null in programs without a window. */
CloneWindow* getCloneWindow();
