/*
 * Sizes a dialog to its parent, less 20 pixels in width, and fills it with the schematic of the
 * circuits at the module's own scale.
 */
#include "gui/circuiteditor/tweakui.h"

#include "gui/circuiteditor/schematicworkarea.h"

TweakUI::TweakUI (juce::Component* host, genericlistener* listener, const jSimpleArchive& moduleArchive,
                  const std::vector<II_circuit*>& circuits)
    : jpseudomodaldialog (host, listener, &moduleArchive, "Module tweak page", {}, true)
{
    const auto area = getParentArea();
    centreInParent (area.getWidth() - 20, getRoomForList());
    setVisible (true);

    workarea = std::make_unique<SchematicWorkarea> (host, circuits, (float) moduleArchive.getScale());
    addAndMakeVisible (*workarea);
    workarea->setBounds (getLocalBounds());
    setOpaque (true);
}

// Defined here, where SchematicWorkarea is complete, as unique_ptr must delete it.
TweakUI::~TweakUI() = default;
