/*
 * Lets the player give a parameter a global name and a new value. The constructor fills the fields
 * from the circuit. closeDone() checks a changed value and either lets the base class close the
 * dialog or puts the old text back. On closing, store() writes the name and, if it changed, the
 * value; it asks isValueNew() and readValue() again, so both must still answer as they did in
 * closeDone(). The button picks the kind of popup from what the parameter holds at that moment.
 */
#include "gui/circuiteditor/exposedvalue_popup.h"

#include "circuit/componentlimits.h"
#include "common/userdoor.h"
#include "gui/circuiteditor/dialogchildren.h"
#include "gui/circuiteditor/parametertransformation_popup.h"
#include "gui/framework/control/numberfield.h"

namespace
{
struct KindRow
{
    const char *description, *picture;
};

// In the order of ExposedKind, whose value is the index: integer 0, decimal 1, text 2, memoryBlock
// 3. A kind that is added or moved there must be added or moved here.
const KindRow kindRows[]{
    { "The parameter is of an \"integer\" type and is commonly used with switches & selectors, and appropriate "
      "displays.",
      "typethumbnail_int.png" },
    { "The parameter is of a \"floating point\" type and is commonly used with rotating & sliding controllers, and "
      "appropriate displays.",
      "typethumbnail_float.png" },
    { "The parameter is of a \"textual\" type and is commonly used with controllers & displays passing text "
      "information such as names and filenames.",
      "typethumbnail_text.png" },
    { "The parameter is of a Read-Only \"MemoryBlock\" type and is commonly used to move large amounts of data to the "
      "GUI.",
      "typethumbnail_memoryblock.png" },
};

} // namespace

exposedvalue_popup_expanded::exposedvalue_popup_expanded (const ComponentPlace& place, ExposedKind kindOfValue)
    : ComponentDialog (place, "tweak_exposed_value"), kind (kindOfValue)
{
    const auto& row = kindRows[size_t (kind)];
    addLabel (*this, { 7, 7, 152, 24 }, "Parameter name:");
    addLabel (*this, { 159, 7, 184, 24 }, place.name);
    addLabel (*this, { 7, 31, 150, 24 }, "Assigned global name:");
    globalName = &addEditor (*this, { 159, 31, 190, 24 }, place.circuit.getMappedName (place.name));

    addLabel (*this, { 7, 59, 150, 24 }, "Assigned default value:");
    // For a memory block the pointer stays null. isValueNew() tests that, so closeDone() and
    // store() don't touch the field.
    if (kind != ExposedKind::memoryBlock)
    {
        value = &addEditor (*this, { 159, 58, 190, 24 }, place.circuit.getParameterRaw (place.name).toString());
        value->setSelectAllWhenFocused (true);
        if (kind != ExposedKind::text)
            value->setInputRestrictions (20);
    }

    addLabel (*this, { 7, 86, 152, 24 }, "Value transformation:");
    if (kind == ExposedKind::integer || kind == ExposedKind::decimal)
        addChild<parametertransformation_popup_button> (*this, { 159, 86, 24, 24 }, place);
    else
        addLabel (*this, { 160, 86, 150, 24 }, "N/A");

    addChild<juce::GroupComponent> (*this, { 7, 119, 360, 103 }, juce::String(), "Parameter type information");
    addLabel (*this, { 16, 137, 280, 72 }, row.description, juce::Justification::centred);
    addChild<juce::ImageComponent> (*this, { 303, 150, 48, 48 })
        .setImage (loadDialogPicture (place.circuit, row.picture));
    fitToContent (true, true);
}

/** An empty field is 0. Nothing for what is no number, and for one that makes no sense: the player hears why. */
std::optional<juce::var> exposedvalue_popup_expanded::readValue() const
{
    const auto text = value->getText();
    if (kind == ExposedKind::text)
        return text;
    auto& circuit = component.circuit;
    const auto old = circuit.getParameterRaw (component.name).toString();
    const auto number = text.isEmpty() ? 0.0 : readNumberField (text, old);
    if (!number)
        return {};
    // The limits apply to the number as typed, before an integer loses its fraction: 3.7 has to
    // lie within them and is then stored as 3.
    if (const auto limits = ComponentLimits::of (circuit, component.name); !limits.contain (*number))
    {
        notifyUser (component.name + " must be " + limits.describe() + ". It is still " + old + ".");
        return {};
    }
    return kind == ExposedKind::integer ? juce::var ((int) *number) : juce::var (*number);
}

/** Who only looks at what a preset brought leaves it alone, whatever it is. */
bool exposedvalue_popup_expanded::isValueNew() const
{
    if (value == nullptr)
        return false;
    const auto old = component.circuit.getParameterRaw (component.name);
    // A parameter without a value counts as new even if nobody typed. Its field is empty then,
    // which readValue() takes for 0 where a number is wanted.
    return old.isVoid() || value->getText() != old.toString();
}

void exposedvalue_popup_expanded::closeDone()
{
    // An unchanged value isn't read at all, so one that lies outside the limits doesn't keep the
    // dialog open.
    if (!isValueNew() || readValue())
        return ComponentDialog::closeDone();

    value->setText (component.circuit.getParameterRaw (component.name).toString());
    value->selectAll();
}

void exposedvalue_popup_expanded::store()
{
    auto& circuit = component.circuit;
    setGlobalName (circuit, component.name, globalName->getText());
    // The result is used without a test, since closeDone() lets no new value through that can't be
    // read. A store() reached in another way would need a test of its own.
    if (isValueNew())
        circuit.declareParameter (component.name, *readValue(), true);
}

void setGlobalName (II_circuit& circuit, const juce::String& parameter, const juce::String& name)
{
    if (name == circuit.getMappedName (parameter)) // the engine is silent while it is held
        return;
    // Lasts until the function returns, so that the entry is changed under the hold.
    const EngineHold hold (circuit.getModule());
    circuit.setParameterMapEntry (parameter, name, true);
}

parametermap_popup_button::parametermap_popup_button (const ComponentPlace& edited)
    : PopupButton (edited, "exposed_value.png")
{
    setTooltip ("This parameter can optionally be controlled at the front GUI. Please click here to give it a global "
                "name.");
}

void parametermap_popup_button::openPopup()
{
    const auto value = component.circuit.getParameterRaw (component.name);
    // What is neither a double nor a string opens as an integer, a parameter without a value
    // included.
    new exposedvalue_popup_expanded (component, value.isDouble()   ? ExposedKind::decimal
                                                : value.isString() ? ExposedKind::text
                                                                   : ExposedKind::integer);
}
