/*
 * Edits a resistor or a potentiometer, both kept as one code whose bytes hold the series, the
 * index in it and the taper. A taper other than 0 means a potentiometer, and only then does
 * addPotentiometer make the controls for taper, map name and default position. Their pointers are
 * null otherwise, which drawTaper and store() test. Taper and series change only the dialog's code
 * at once; store() brings it into the circuit, with the name and the position.
 */
#include "gui/circuiteditor/tweak_resistor.h"

#include "dsp/plotimage.h"
#include "gui/circuiteditor/componentvalues.h"
#include "gui/circuiteditor/dialogchildren.h"
#include "gui/circuiteditor/exposedvalue_popup.h"
#include "gui/circuiteditor/parametertransformation_popup.h"
#include "spice/pottapers.h"

namespace
{
// The taper byte is the index here, from 0 for a fixed resistor to 32, so moving an entry would
// rename the tapers of stored codes.
constexpr const char* taperNames[]{
    "Fixed value resistor", "Super linear",       "Linear 99",          "Linear 95",
    "Audio HV = 30%",       "Audio HV = 25%",     "Audio HV = 20%",     "Audio HV = 15%",
    "Audio HV = 10%",       "Audio HV = 5%",      "Log HV = 30%",       "Log HV = 25%",
    "Log HV = 20%",         "Log HV = 15%",       "Log HV = 10%",       "Log HV = 5%",
    "S-curve strong",       "S-curve medium",     "S-curve little",     "Inv Audio HV = 30%",
    "Inv Audio HV = 25%",   "Inv Audio HV = 20%", "Inv Audio HV = 15%", "Inv Audio HV = 10%",
    "Inv Audio HV = 5%",    "Inv Log HV = 30%",   "Inv Log HV = 25%",   "Inv Log HV = 20%",
    "Inv Log HV = 15%",     "Inv Log HV = 10%",   "Inv Log HV = 5%",    "Wah pot",
    "Wah pot (b)",
};
} // namespace

// Gives an empty text from 33 on.
juce::String getTaperName (juce::uint8 id) { return id < std::size (taperNames) ? taperNames[id] : ""; }

tweak_resistor::tweak_resistor (const ComponentPlace& place)
    : SeriesValueDialog (place, "tweak_resistor", toE24ComponentCode (place.circuit.getParameterRaw (place.name)),
                         { { 10, 59 },
                           110,
                           170,
                           "Randomize according to tolerance.",
                           { "1", "10", "100", "1k", "10k", "100k", "1Meg", "10Meg", "100Meg" },
                           formatResistorValue }),
      positionName ("POSITION_" + place.name)
{
    addLabel (*this, { 10, 8, 150, 24 }, "Tolerance");
    auto& series =
        addList (*this, { 10, 32, 224, 24 }, { "20% (EIA 6)", "10% (EIA 12)", "5% (EIA 24)", "2% (EIA 48)" }, {});
    // The four entries stand in the order of the series byte. No notification, as nothing has
    // changed yet.
    series.setSelectedItemIndex (getByte (seriesByte), juce::dontSendNotification);
    series.onChange = [this, &series] { changeSeries (series.getSelectedItemIndex()); };
    listValuesOf (getByte (seriesByte));

    if (getByte (taperByte) != 0)
        addPotentiometer();
    fitToContent (true, true);
    // Does nothing for a fixed resistor.
    drawTaper();
}

void tweak_resistor::addPotentiometer()
{
    auto& circuit = component.circuit;
    addChild<juce::GroupComponent> (*this, { 10, 236, 224, 356 }, juce::String(), "Taper");
    taperPicture = &addChild<juce::ImageComponent> (*this, { 46, 257, 150, 150 });
    // Leaves out the fixed resistor, so that the first item is "Super linear". The item ids,
    // counted from 1, then equal the taper byte and are stored as they are. A potentiometer can't
    // become a fixed resistor here.
    const juce::StringArray tapers (taperNames + 1, int (std::size (taperNames)) - 1);
    taperList = &addList (*this, { 26, 416, 192, 24 }, tapers,
                          [this]
                          {
                              setByte (taperByte, taperList->getSelectedId());
                              drawTaper();
                          });
    taperList->setSelectedId (getByte (taperByte), juce::dontSendNotification);

    addLabel (*this, { 26, 444, 150, 24 }, "Global map name");
    mapName = &addEditor (*this, { 26, 468, 192, 24 }, circuit.getMappedName (positionName));
    addLabel (*this, { 26, 496, 150, 24 }, "Default position");
    position = &addSlider (*this, { 26, 520, 190, 24 }, { 0, 1 }, 0.01, true, 44);
    position->setValue (circuit.getParameterRaw (positionName), juce::dontSendNotification);
    // Read back from the slider, not from the circuit: if the slider makes 0.46 of 0.4567, store()
    // must compare with 0.46, else it would take the rounding for a move.
    shownPosition = position->getValue();

    addLabel (*this, { 28, 550, 152, 24 }, "Value transformation:");
    // Gets the name of the position, since that is what the transformation works on, not the
    // resistance.
    addChild<parametertransformation_popup_button> (
        *this, { 193, 550, 24, 24 }, ComponentPlace{ circuit, positionName, component.host, component.listener });
}

/** Takes the value of the new series that is nearest to the present one. */
void tweak_resistor::changeSeries (int newSeries)
{
    if (newSeries == getByte (seriesByte))
        return;
    const auto old = componentSeries (getByte (seriesByte));
    // An index beyond the end counts as the last one: 30 in a series of 24 gives entry 23. An
    // empty series gives 1.
    const auto value = old.empty() ? 1.0 : old[std::min (size_t (getByte (indexByte)), old.size() - 1)];
    // The old value had to be read before this. From the 5% to the 20% series, for example, 5.1
    // becomes 4.7, and the index must be right before the values are listed anew.
    setByte (seriesByte, newSeries);
    setByte (indexByte, findInSeries (value, componentSeries (newSeries)));
    listValuesOf (newSeries);
    showResult();
}

void tweak_resistor::drawTaper()
{
    if (taperPicture == nullptr)
        return;
    const auto& taper = getPotTaper (juce::uint8 (getByte (taperByte)));
    taperPicture->setImage (renderCurveImage ([&taper] (float x) { return (float) taper.evaluate (x); },
                                              taperPicture->getWidth(), taperPicture->getHeight(), 0.0f, 1.0f, true,
                                              juce::Colours::black));
}

void tweak_resistor::store()
{
    auto& circuit = component.circuit;
    // addPotentiometer sets mapName and position together, so one test covers both.
    if (mapName != nullptr)
    {
        setGlobalName (circuit, positionName, mapName->getText());
        if (position->getValue() != shownPosition) // else the knob keeps its exact place
            circuit.setParameter (positionName, position->getValue(), false);
    }
    circuit.setParameter (component.name, getCode(), false);
}
