// What the mouse finds on a circuit's panel, and the dialogs that it opens.

#include "gui/circuiteditor/circuitpanel.h"
#include "gui/circuiteditor/componentdialog.h"
#include "gui/circuiteditor/componentdialogs.h"
#include "gui/circuiteditor/partvalues.h"

namespace
{
using enum schematicElementKind;

constexpr auto hiddenNotice =
    "Component not editable.^On the request of either the module developer, program developer or the owner of the "
    "Intellectual Property (IP) the type & value of this component may be hidden and is not editable.";

// An explanation that describe() adds below an element's name and value.
struct Description
{
    schematicElementKind kind;
    const char* name; ///< of the parameter, in any case; empty for all of the kind
    const char* text;
};

// Searched from the top, and the first match wins, so a row with an empty name has to come after
// the named rows of its kind. The rows matter just for elements without a model text, because
// describe() returns earlier for those that have one.
constexpr std::array descriptions{
    Description{ exposedInteger, "iAllowRadixChange",
                 "In case the circuit is resampled, also change the FFT radix to match.\n0=No\n1=Yes" },
    Description{ exposedInteger, "iConvolutionChunkSize",
                 "The real time FIR head will be this many samples (or shorter) and the FFT tail will use this nominal "
                 "length. Please be aware that the length can be adjusted internally if needed (see "
                 "iAllowRadixChange).\nSuggested values are: 32, 64, 128, 256, 512, 1024, 2048, 4096" },
    Description{ exposedInteger, "iUsesHead",
                 "A convolution \"head\" implies real time usage which is great for cab modeling or filtering but it "
                 "incurs a CPU penalty which depends on the FFT size. By not using a Head there will be a delay that "
                 "depends on the FFT size but less CPU. Great for reverbs.\n0=No head\n1=Real Time head" },
    Description{ exposedFloat, "fFeedbackGain",
                 "Nominally the feedback between the transformer and back into the poweramp is exactly 1.0, but "
                 "depending on the turn ratio etc... this can be lower, usually 0.5 or 0.25. If the presence knob "
                 "misbehaves, try reducing the value." },
    Description{ exposedFloat, "fTransformerSaturation",
                 "Nominally the core saturation is about 1.0, but try raising the value to emulate a more easily "
                 "saturated core." },
    Description{ exposedFloat, "fTransformerLeakage",
                 "Nominal value is 1.0. Raising the value will lead to loss of low end." },
    Description{ exposedFloat, "fSpeakerInteraction",
                 "Nominal value is 1.0. This will define the amount of interaction between speakers and power amp." },
    Description{ exposedInteger, "iImpedanceAlgorithm",
                 "Ranging from 0 to 3, this will select the algorithm describing the interaction between speakers and "
                 "power amp. Algorithm 2 is mathematically correct, but for example, 0 & 3 is best suited for mix." },
    Description{ exposedFloat, "BIAS_VOLT",
                 "Normally a negative value describing the bias voltage. Best value depends on many factors." },
    Description{ firstOrderFilter, "", "A first order filter with adjustable type, frequency and gain." },
    Description{ parameterTransform, "", "An internal parameter transform." },
    Description{ secondOrderFilter, "", "A second order filter with adjustable type, frequency, Q and gain." },
};

/** The messages of the dialogs, and what their values are. */
constexpr std::array<std::pair<const char*, schematicElementKind>, 7> valueMessages{ {
    { "tweak_exposed_value", exposedString },
    { "tweak_resistor", resistor },
    { "tweak_capacitor", capacitor },
    { "tweak_diode", diode },
    { "tweak_triode", triode },
    { "tweak_tetrode", tetrode },
    { "tweak_opamp", opamp },
} };

/** Up to, but without, the right and lower edge. */
bool covers (const juce::Rectangle<float>& area, juce::Point<int> position)
{
    // An area starting at 10 with a width of 32 covers 10 to 41. Elements that have no area are
    // never found.
    return !area.isEmpty() && area.contains (position.toFloat());
}
} // namespace

// Goes from the special cases to the general one and returns at the first that fits. A resistor
// named R3 with the value "100k" starts as "R3 (100k)", and then a model text, the filter note or
// a row of descriptions may follow on the next part.
juce::String circuitpanel::describe (const schematicElement& element) const
{
    if (circuit.obfuscatedUi)
        return hiddenNotice;
    if (element.kind == exposedTextReport && element.modelText.isEmpty() &&
        element.instanceName.equalsIgnoreCase ("textStats"))
        return "General info: ^" + element.valueText;

    // Kinds that nameComponent() doesn't number go by their name in the drawing.
    auto text = element.displayName.isNotEmpty() ? element.displayName : element.instanceName;
    if (element.valueText.isNotEmpty())
        text << " (" << element.valueText << ")";
    if (element.modelText.isNotEmpty())
        return text + "^" + element.modelText;
    if (element.kind == exposedFloat && element.instanceName.startsWith ("filter_"))
        return text + "^The frequency for a filter.";
    for (const auto& [kind, name, told] : descriptions)
        if (element.kind == kind && (*name == 0 || element.instanceName.equalsIgnoreCase (name)))
            return text + "^" + told;
    return text;
}

void circuitpanel::mouseMove (const juce::MouseEvent& event)
{
    // Clears the marks of the previous move, so that just the elements under the mouse now are
    // highlighted.
    leaveElements();
    for (auto& element : elements)
    {
        if (!covers (element.area, event.getPosition()))
            continue;
        // Grounds and net flags have nothing to tell, and finding one ends the search.
        if (element.kind == ground || element.kind == netFlag)
            break;
        // The search goes on, so overlapping elements are all marked and the last one provides the
        // tooltip.
        element.hovered = true;
        tooltip = describe (element);
    }
    isAltHeld = event.mods.isAltDown();
    repaint();
}

void circuitpanel::mouseExit (const juce::MouseEvent&)
{
    leaveElements();
    repaint();
}

// Doesn't repaint, so the callers do that once they have finished their changes.
void circuitpanel::leaveElements()
{
    tooltip.clear();
    for (auto& element : elements)
        element.hovered = false;
}

// Takes the first match in the order of the file. The pointer leads into elements and holds only
// while that list stays unchanged.
schematicElement* circuitpanel::findElementAt (juce::Point<int> position)
{
    const auto found = std::find_if (elements.begin(), elements.end(),
                                     [&] (const auto& element) { return covers (element.area, position); });
    return found != elements.end() ? &*found : nullptr;
}

void circuitpanel::mouseDown (const juce::MouseEvent& event)
{
    // Set before the early return, because a press on an empty place is what usually starts a drag
    // of the page.
    lastScreenPosition = event.getScreenPosition().toFloat();
    auto* const element = findElementAt (event.getPosition());
    if (element == nullptr || circuit.obfuscatedUi)
        return;
    // The dialog gets this panel as its listener and reports back through say(). A null result
    // means that no dialog opened for this element, and the press can still drag the page.
    hasOpenedDialog =
        openComponentDialog (element->kind, { circuit, element->instanceName, dialogHost, this }) != nullptr;
    // The highlight would otherwise stay on behind the dialog.
    if (hasOpenedDialog)
        element->hovered = false;
}

/** The page moves by as many pixels of the screen as the mouse, at every zoom. */
void circuitpanel::mouseDrag (const juce::MouseEvent& event)
{
    // Positions on the screen are used because the panel itself moves along with the page, which
    // would distort positions relative to it.
    const auto position = event.getScreenPosition().toFloat();
    if (hasOpenedDialog || position == lastScreenPosition)
        return;
    // The view moves against the mouse, so the drawing follows it: with the view at (200, 100), a
    // move from (500, 300) to (490, 300) gives (210, 100).
    page.setViewPosition ((page.getViewPosition().toFloat() + lastScreenPosition - position).toInt());
    lastScreenPosition = position;
}

// mouseDown() returns early on an empty place without touching the flag, so it has to be cleared
// here or the next drag would do nothing.
void circuitpanel::mouseUp (const juce::MouseEvent&) { hasOpenedDialog = false; }

// Updates the shown value of the changed component, tells the module if the message stands for a
// new value, and then reads the reports again.
void circuitpanel::say (const juce::String& name, const juce::var& component, const juce::var&, const juce::var&)
{
    // The message decides how the value is written: "tweak_resistor" formats it as a resistor.
    // Messages that aren't in the list format it as a plain exposed value and don't notify the
    // module.
    const auto message = std::find_if (valueMessages.begin(), valueMessages.end(),
                                       [&] (const auto& known) { return name == known.first; });
    const bool isValue = message != valueMessages.end();
    const auto changed = component.toString();
    const auto value = circuit.getParameterRaw (changed);
    // An empty name changes no element, and a memory block keeps its text when an exposed value is
    // reported.
    for (auto& element : elements)
        if (changed.isNotEmpty() && element.instanceName == changed &&
            !(element.kind == exposedMemoryBlock && name == "tweak_exposed_value"))
            element.valueText = formatPartValue (isValue ? message->second : exposedString, value);
    // This only marks the panel as dirty; the painting follows later and so also shows the reports
    // refreshed below.
    repaint();

    // If new views replace this panel during the call, the pointer becomes null and no member may
    // be touched any more.
    const SafePointer self (this);
    if (isValue)
        circuit.notifyModule(); // which may build its views anew
    if (self != nullptr)
        refreshReports();
}

// Reads the reports again after each message, as their texts may depend on the value that has
// changed.
void circuitpanel::refreshReports()
{
    for (auto& element : elements)
        if (element.kind == exposedTextReport)
            element.valueText = circuit.getParameterRaw (element.instanceName).toString();
}
