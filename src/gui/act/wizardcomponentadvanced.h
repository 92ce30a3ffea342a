#pragma once

#include "act/clonecircuit.h"
#include "gui/act/wizard_actprofiler_v3_header.h"
#include "gui/framework/dialogs/jpseudomodaldialog.h"
#include "gui/framework/skin/jcontrolpanel.h"

/** A page of the cloning wizard. It covers the editor, has no title bar and no buttons but its own, and names the page
    that follows when it closes. The circuit may go while it is open. */
class wizardComponentAdvanced : public jpseudomodaldialog
{
protected:
    enum Step
    {
        targetType = 0,
        analyze = 1,
        finalize = 2
    };
    wizardComponentAdvanced (CloneCircuit& cloner, genericlistener* wizard, Step shownStep);

    // Everything is placed in plain size; show() enlarges it as a whole.
    template <typename Part>
    Part& add (std::unique_ptr<Part> part, juce::Rectangle<int> place)
    {
        auto& added = *part;
        if constexpr (!std::is_base_of_v<jControlPanel, Part>)
            setGuiScaling (added, 1.0);
        added.setBounds (place);
        addAndMakeVisible (added);
        parts.push_back (std::move (part));
        return added;
    }
    juce::Label& addText (const juce::String& text, juce::Rectangle<int> place,
                          juce::Justification side = juce::Justification::centredLeft, bool isBold = false);
    juce::TextButton& addButton (const juce::String& text, juce::Rectangle<int> place, std::function<void()> onClick);
    void show();

    /** Closes this page. An empty name ends the wizard. */
    void goTo (const juce::String& page) { closeWithResult ("jControl", page); }

    /** Null when the module has gone. */
    CloneCircuit* getCloner() const { return owner.get(); }
    juce::var getModuleValue (const juce::String& name) const;
    void setModuleValue (const juce::String& name, const juce::var& value);

    const double scale;

private:
    const juce::WeakReference<CloneCircuit> owner;
    std::vector<std::unique_ptr<juce::Component>> parts;
};

/** The test tone and the first knob differ for basses. */
constexpr int bassCharacter = 3;
