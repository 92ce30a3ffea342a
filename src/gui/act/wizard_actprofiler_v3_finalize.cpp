#include "gui/act/wizard_actprofiler_v3_finalize.h"

#include "gui/framework/controls/fields/jtexteditor.h"

wizard_actprofiler_v3_finalize::wizard_actprofiler_v3_finalize (CloneCircuit& cloner, genericlistener* wizard)
    : wizardComponentAdvanced (cloner, wizard, finalize)
{
    using Side = juce::Justification;
    addText ("FINALIZE", { 24, 72, 150, 24 }, Side::centredLeft, true);
    addText (
        "Now, name your new ACT amp clone. If you like, you can also skin your new amp clone with your own graphic. "
        "To keep it, save the preset, or choose \"Module presets...\", \"Save...\" in the menu of the amplifier. Once "
        "saved, you will be able to load and play your new amp clone in any rig. You can also tweak it with the "
        "controls of Rig Mirror.",
        { 24, 102, 324, 232 }, Side::topLeft);

    addText ("AMP CLONE NAME", { 380, 96, 123, 24 });
    auto& name = add (std::make_unique<jTextEditor>(), { 512, 96, 190, 24 });
    name.setFont (juce::Font (15.0f));
    name.setJustification (Side::centredLeft);
    name.setText (getModuleValue ("MODULE_FRIENDLY_NAME").toString());

    add (std::make_unique<juce::GroupComponent> (juce::String(), "CUSTOMIZATIONS"), { 384, 144, 318, 128 });
    addText ("Background skin:", { 394, 168, 140, 24 }, Side::centredRight);
    addText ("Text Color:", { 394, 200, 136, 24 }, Side::centredRight);
    auto& colour = add (std::make_unique<ColourEditorComponent>(), { 548, 200, 140, 24 });
    colour.setEditedColour (juce::Colours::black);
    colour.setCallback (this);

    const auto addChooser = [this] (const char* text, juce::Rectangle<int> place, void (II_circuit::*openChooser) (int))
    {
        addButton (text, place,
                   [this, openChooser]
                   {
                       if (auto* const circuit = getCloner())
                           (circuit->getCircuit().*openChooser) (0);
                   });
    };
    addChooser ("BROWSE...", { 548, 168, 140, 24 }, &II_circuit::customiseBackground);
    addChooser ("KNOB GRAPHICS...", { 396, 232, 140, 24 }, &II_circuit::customiseControls);
    addChooser ("KNOB BACK...", { 548, 232, 140, 24 }, &II_circuit::customiseSkin);

    addButton ("BACK", { 128, 352, 150, 24 }, [this] { goTo ("analyze"); });
    addButton ("DONE", { 472, 296, 150, 24 },
               [this, &name, &colour]
               {
                   if (auto* const circuit = getCloner(); circuit != nullptr && hasChosenColour)
                       circuit->getCircuit().setTextAndVectorColour (colour.getEditedColour().getARGB());
                   if (name.getText().isNotEmpty())
                       setModuleValue ("MODULE_FRIENDLY_NAME", name.getText());
                   goTo ("done");
               });
    show();
}
