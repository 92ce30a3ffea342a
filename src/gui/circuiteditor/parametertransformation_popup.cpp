/*
 * Shows the equation of a parameter and writes it back to the circuit when the dialog closes. The
 * button opens that dialog and words its tip by canOpen(). The constructor reads the equation, and
 * store(), which the base class calls on closing, compares the field with the circuit before it
 * writes. The last dialog has fields but no store().
 */
#include "gui/circuiteditor/parametertransformation_popup.h"

#include "gui/circuiteditor/dialogchildren.h"

parametertransformation_popup_button::parametertransformation_popup_button (const ComponentPlace& edited)
    : PopupButton (edited, "parametertransformation.png")
{
}

juce::String parametertransformation_popup_button::getTooltip()
{
    // Worked out on each call, so the tip follows the lock of the circuit.
    return canOpen() ? "The value sent to the circuit can be filtered through a mathematical equation. This can be "
                       "useful when inverting the response of a switch, tweaking the behaviour of a slider, etc..."
                     : "Internal value transformations belong to the module and can't be changed here.";
}

void parametertransformation_popup_button::openPopup() { new parametertransformation_popup_expanded (component); }

parametertransformation_popup_expanded::parametertransformation_popup_expanded (const ComponentPlace& place)
    : ComponentDialog (place)
{
    addLabel (*this, { 16, 16, 128, 24 }, "Parameter name:");
    addLabel (*this, { 144, 16, 288, 24 }, place.name);
    addLabel (*this, { 16, 40, 128, 24 }, "Equation:        Y =");
    equation = &addEditor (*this, { 144, 40, 360, 24 }, place.circuit.getParameterTransformation (place.name));
    // The X is a placeholder and not text: a field left empty is stored as an empty string, not as
    // "X".
    equation->setTextToShowWhenEmpty ("X", findColour (juce::TextEditor::textColourId).withAlpha (0.6f));

    addChild<juce::GroupComponent> (*this, { 16, 72, 488, 328 }, juce::String(), "Tip");
    addLabel (
        *this, { 32, 92, 456, 292 },
        "In the equation above, X is the raw parameter value as sent by the UI control, and Y is the actual value "
        "as received by the circuit.\n\n"
        "Inverting the function of a 2 state switch: 1-X\n"
        "Inverting the function of a 3 state switch: 2-X\n"
        "Limiting a floating point value: max(0.0, min(1.0, x))\n"
        "Applying a Taper curve to a value between 0.0 and 1.0: LogTaperB(X)\n"
        "Creating an integer-to-integer lookup function: LUT(x, 4, 8, 2, 0)\n"
        "Creating a floating point lookup function: FLUT(x, 1000, 0.1, 1200, 0.2, 2000, 0.3)\n\n"
        "Available operators: +-*/()\n"
        "Available functions: sin, cos, tan, abs, min, max, log, exp, LogTaperA, LogTaperB, LogTaper05, "
        "LogTaper10, LogTaper15, LogTaper20, LogTaper25, LogTaper30, InvLogTaperA, InvLogTaperB, InvLogTaper05, "
        "InvLogTaper10, InvLogTaper15, InvLogTaper20, InvLogTaper25, InvLogTaper30, LUT, FLUT\n\n"
        "All names are case insensitive.",
        juce::Justification::topLeft);
    fitToContent (true, true);
}

void parametertransformation_popup_expanded::store()
{
    auto& circuit = component.circuit;
    // Without a change the engine isn't held, so just looking at an equation doesn't interrupt the
    // sound.
    if (equation->getText() == circuit.getParameterTransformation (component.name))
        return;
    // The hold has to be in place before the equation changes, and it ends with the function.
    const EngineHold hold (circuit.getModule());
    circuit.setParameterTransformation (component.name, equation->getText(), true);
}

tweak_parameter_transformation::tweak_parameter_transformation (const ComponentPlace& place) : ComponentDialog (place)
{
    addLabel (*this, { 12, 8, 176, 24 }, "Output parameter name");
    addLabel (*this, { 200, 8, 368, 24 }, "Transformation statement");
    // The references to both editors are dropped and store() isn't overridden, so on closing
    // edit() finds the parameters as they were and doesn't mark the preset as modified.
    addEditor (*this, { 16, 40, 160, 24 }, {});
    addLabel (*this, { 183, 40, 23, 24 }, "=");
    addEditor (*this, { 208, 40, 360, 24 }, {});
    fitToContent (true, true);
}
