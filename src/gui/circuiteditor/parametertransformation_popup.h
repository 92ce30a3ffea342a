#pragma once

#include "gui/circuiteditor/popupbutton.h"

/** Opens the equation that a parameter's value goes through. Where the circuit is locked, it only tells that there may
   be one. */
class parametertransformation_popup_button : public PopupButton
{
public:
    explicit parametertransformation_popup_button (const ComponentPlace& edited);

    juce::String getTooltip() override;

private:
    bool canOpen() const override { return !component.circuit.isLockedInSchematic(); }
    void openPopup() override;
};

/** Edits that equation. */
class parametertransformation_popup_expanded : public ComponentDialog
{
public:
    explicit parametertransformation_popup_expanded (const ComponentPlace& place);

private:
    void store() override;

    juce::TextEditor* equation;
};

/** Shows how an internal parameter transform is written. Nothing that is typed here reaches the circuit. */
class tweak_parameter_transformation : public ComponentDialog
{
public:
    explicit tweak_parameter_transformation (const ComponentPlace& place);
};
