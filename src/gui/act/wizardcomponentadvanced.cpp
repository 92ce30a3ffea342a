/*
 * Builds what the wizard's pages have in common: a dialog over the circuit's editor with the
 * header as backdrop, and helpers for texts, buttons and module values. A page adds its parts in
 * unscaled coordinates and then calls show() once, which scales and centres the whole.
 */
#include "gui/act/wizardcomponentadvanced.h"

#include "gui/act/jcontrolanywhere.h"

wizardComponentAdvanced::wizardComponentAdvanced (CloneCircuit& circuit, genericlistener* wizard, Step shownStep)
    : jpseudomodaldialog (circuit.getCircuit().getGuiComponent(), wizard, circuit.getCircuit().getUserData(), {}, {},
                          true),
      scale (getGuiScaling (this)), owner (&circuit)
{
    // Added first, so that it lies behind every part that a page adds later.
    add (std::make_unique<wizard_actprofiler_v3_header> (circuit.getCircuit().getUserData(), shownStep),
         { 0, 0, wizard_actprofiler_v3_header::pageWidth, wizard_actprofiler_v3_header::pageHeight });
}

juce::Label& wizardComponentAdvanced::addText (const juce::String& text, juce::Rectangle<int> place,
                                               juce::Justification side, bool isBold)
{
    auto& label = add (std::make_unique<juce::Label> (juce::String(), text), place);
    label.setFont (juce::Font (15.0f, isBold ? juce::Font::bold : juce::Font::plain));
    label.setJustificationType (side);
    // Keeps long texts from being squeezed sideways to fit.
    label.setMinimumHorizontalScale (1.0f);
    label.setColour (juce::Label::textColourId, juce::Colours::white);
    // Clicks on a text go to whatever lies behind it.
    label.setInterceptsMouseClicks (false, false);
    return label;
}

juce::TextButton& wizardComponentAdvanced::addButton (const juce::String& text, juce::Rectangle<int> place,
                                                      std::function<void()> onClick)
{
    auto& added = add (std::make_unique<juce::TextButton> (text), place);
    added.setWantsKeyboardFocus (false); // or a key would press it
    added.onClick = std::move (onClick);
    return added;
}

void wizardComponentAdvanced::show()
{
    // At a scale of 1.5 a knob at (504, 152) moves to (756, 228) and keeps its size, while other
    // parts are transformed, position and size together. The knob's new place is computed from its
    // present one, so a second call would move it again.
    for (auto& part : parts)
        if (dynamic_cast<jControlAnywhere*> (part.get()) != nullptr) // skins come in the right size
            part->setTopLeftPosition ((part->getPosition().toDouble() * scale).roundToInt());
        else
            part->setTransform (juce::AffineTransform::scale ((float) scale));

    setTitleBarAndButtonsHidden (true, true);
    centreInParent ((int) (wizard_actprofiler_v3_header::pageWidth * scale),
                    (int) (wizard_actprofiler_v3_header::pageHeight * scale));
}

juce::var wizardComponentAdvanced::getModuleValue (const juce::String& name) const
{
    return owner != nullptr ? owner->getCircuit().getModuleParameter (name) : juce::var();
}

void wizardComponentAdvanced::setModuleValue (const juce::String& name, const juce::var& value)
{
    // Once the circuit has gone, the change is dropped.
    if (owner != nullptr)
        owner->getCircuit().setModuleParameter (name, value, true, true);
}
