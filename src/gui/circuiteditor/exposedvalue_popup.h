#pragma once

#include "gui/circuiteditor/popupbutton.h"

/** What a parameter holds that can be given to the controls of the module's panel. */
enum class ExposedKind
{
    integer,
    decimal,
    text,
    memoryBlock ///< for the panel to read
};

/** Names a parameter of a circuit for the controls of the module's panel, and sets its value. */
class exposedvalue_popup_expanded : public ComponentDialog
{
public:
    exposedvalue_popup_expanded (const ComponentPlace& place, ExposedKind kindOfValue);

    /** Stays open when the number makes no sense, and says why. */
    void closeDone() override;

private:
    void store() override;
    std::optional<juce::var> readValue() const;
    bool isValueNew() const;

    const ExposedKind kind;
    juce::TextEditor* globalName;
    juce::TextEditor* value = nullptr; ///< not of a memory block
};

/** Gives a parameter the name by which the controls of the module's panel know it. An empty one takes it away. */
void setGlobalName (II_circuit& circuit, const juce::String& parameter, const juce::String& name);

/** Opens the popup for whatever the parameter holds. */
class parametermap_popup_button : public PopupButton
{
public:
    explicit parametermap_popup_button (const ComponentPlace& edited);

private:
    void openPopup() override;
};
