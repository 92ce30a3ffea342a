/*
 * Tunes a filter in the running circuit: each change goes through edit() straight into one of the
 * parameters named after the component, with no storing at the end. Sliders report to say() as
 * "jControl"; other messages go to the component's listener first. refreshControls reads type and
 * numbers back from the circuit, and showCaption derives the words and the enabled state of a
 * slider. filterValues and values share their index.
 */
#include "gui/circuiteditor/tweak_genfilter.h"

#include "dsp/genfilter.h"
#include "gui/circuiteditor/dialogchildren.h"
#include "gui/circuiteditor/exposedvalue_popup.h"
#include "gui/framework/controls/knobs/jcontrolhslider.h"
#include "gui/framework/skin/sharedpictures.h"

namespace
{
struct FilterValue
{
    // Both the name in the slider's mapping and the ending of the parameter, so say() gets from
    // one to the other without a table.
    const char* suffix;
    double low, high, taper;
    const char* caption;
};

constexpr FilterValue filterValues[]{
    { "freq", 1, 20000, 5, "Frequency: %1 Hz." },
    { "db", -32, 32, -1, "Filter gain: %1 dB." },
    { "q", 0.01f, 10, 5, "Q-value: %1" },
    { "gaindb", -32, 32, -1, "Overall gain: %1 dB." },
};
// Must stay the place of "q" in filterValues.
constexpr size_t qIndex = 2;

// Null when neither a code nor a display name fits.
const GenfilterType* findType (const juce::String& codeOrName)
{
    for (const auto& type : genfilterTypes())
        if (codeOrName.equalsIgnoreCase (type.code) || codeOrName.equalsIgnoreCase (type.displayName))
            return &type;
    return nullptr;
}
} // namespace

juce::String getFilterTypeDisplayName (const juce::String& codeOrName)
{
    const auto* type = findType (codeOrName);
    return type != nullptr ? juce::String (type->displayName) : "Unknown filter type " + codeOrName.quoted();
}

// "None" stays in front even when "Equalizer" is inserted. With second versions, the first order
// has 9 entries and the second has 12.
juce::StringArray getFilterTypesForOrder (int order, bool withSecondVersions)
{
    juce::StringArray types{ "None", "Low Shelf", "High Shelf", "Low Pass", "High Pass" };
    if (order == 2)
    {
        types.insert (1, "Equalizer");
        types.addArray ({ "Band Pass", "Notch" });
    }
    if (withSecondVersions)
        types.addArray ({ "Low Shelf v2", "High Shelf v2", "Low Pass v2", "High Pass v2" });
    return types;
}

tweak_genfilter::tweak_genfilter (const ComponentPlace& place, int filterOrder)
    : ComponentDialog (place), order (filterOrder)
{
    auto& circuit = place.circuit;
    std::optional<Filmstrip> thumb; // in the scale of the module
    if (const auto* archive = circuit.getUserData())
        thumb = loadSharedFilmstrip (*archive, "horizdefaultfader_E.h.filmstrip");
    const auto addMapButton = [&] (int y, const juce::String& suffix)
    {
        // Passes this dialog as the listener, so that a change made in the popup comes to say()
        // and refreshes the controls.
        addChild<parametermap_popup_button> (*this, { 336, y, 24, 24 },
                                             ComponentPlace{ circuit, getParameterName (suffix), place.host, this });
    };

    typeList = &addList (*this, { 16, 16, 304, 24 }, getFilterTypesForOrder (order, true), {});
    typeList->onChange = [this]
    {
        // The list shows display names, but the circuit keeps the code. A text that fits no type
        // changes nothing, and the refresh below shows the circuit's type again.
        if (const auto* type = findType (typeList->getText()))
            edit ([&] { component.circuit.setParameter (getParameterName ("cType"), type->code, false); });
        refreshControls();
    };
    addMapButton (16, "cType");

    for (const auto& row : filterValues)
    {
        // The rows stand at 64, 112, 160 and 208, because values grows by one in each round.
        const int y = 64 + 48 * int (values.size());
        auto& caption = addLabel (*this, { 16, y, 304, 18 }, {}, juce::Justification::centredLeft, juce::Font (14.0f));
        auto& slider = addChild<jControlHSlider> (*this, { 16, y + 18, 304, 18 });
        slider.getMapping() = {
            .name = row.suffix, .value = 0.0, .fMax = row.high, .fMin = row.low, .fLog = row.taper
        };
        slider.setListener (this);
        if (thumb.has_value())
            slider.setFilmstrip (*thumb);
        // values.size() is still the index of this row, as push_back comes last. The Q of a
        // first-order filter is fixed, so it gets no map button.
        if (values.size() != qIndex || order == 2)
            addMapButton (y + 8, row.suffix);
        values.push_back ({ &caption, &slider });
    }
    fitToContent (true, true);
    refreshControls();
}

void tweak_genfilter::refreshControls()
{
    auto& circuit = component.circuit;
    // Without notification, else onChange would write the type back into the circuit.
    typeList->setText (getFilterTypeDisplayName (circuit.getParameterRaw (getParameterName ("cType")).toString()),
                       juce::dontSendNotification);
    for (size_t i = 0; i < values.size(); ++i)
    {
        const auto* suffix = filterValues[i].suffix;
        values[i].slider->setValue (suffix, (double) circuit.getParameterRaw (getParameterName (suffix)));
        showCaption (i);
    }
}

void tweak_genfilter::showCaption (size_t index)
{
    const auto& row = filterValues[index];
    const auto& [caption, slider] = values[index];
    const bool isFixed = index == qIndex && order != 2;
    // A transformation computes the value, so the slider is locked and the caption says why.
    const bool isDefined = component.circuit.getParameterTransformation (getParameterName (row.suffix)).isNotEmpty();
    slider->setEnabled (!isFixed && !isDefined);

    // Two decimals: 440 becomes "Frequency: 440.00 Hz."
    const auto value = juce::String ((double) slider->getValue (row.suffix), 2);
    caption->setText (isDefined ? "Parameter is defined through 'value transformation'"
                      : isFixed ? juce::String ("Q-value: 0.5")
                                : juce::String (row.caption).replace ("%1", value),
                      juce::dontSendNotification);
}

void tweak_genfilter::say (const juce::String& name, const juce::var& a, const juce::var& b, const juce::var& c)
{
    if (name == "jControl")
    {
        // Here a is the name in the slider's mapping, such as "freq", and b the new value.
        edit ([&] { component.circuit.setParameter (getParameterName (a.toString()), b, true); });
        for (size_t i = 0; i < values.size(); ++i)
            showCaption (i);
        return;
    }

    // The listener may close this dialog, so it is checked again before the controls are touched.
    const SafePointer self (this);
    if (component.listener != nullptr)
        component.listener->say (name, a, b, c);
    if (self != nullptr)
        refreshControls();
}
