#include "gui/circuiteditor/tweakui.h"

#include "common/foreignxml.h"
#include "gui/circuiteditor/schematicworkarea.h"

namespace
{
/** Empty when the description is missing or damaged: the page shows the circuits all the same. */
std::unique_ptr<circuitNetworkNode> readNetwork (const jSimpleArchive& archive)
{
    const auto xml = parseForeignXml (archive.loadFileAsString ("circuitnetwork.xml"));
    return xml != nullptr ? std::make_unique<circuitNetworkNode> (*xml, nullptr, 0)
                          : std::make_unique<circuitNetworkNode>();
}
} // namespace

TweakUI::TweakUI (juce::Component* host, genericlistener* listener, const jSimpleArchive& moduleArchive,
                  const std::vector<II_circuit*>& circuits)
    : jpseudomodaldialog (host, listener, &moduleArchive, "Module tweak page", {}, true),
      network (readNetwork (moduleArchive))
{
    const auto area = getParentArea();
    centreInParent (area.getWidth() - 20, area.getHeight() * 3 / 4);
    setVisible (true);

    workarea = std::make_unique<SchematicWorkarea> (host, circuits, *network, (float) moduleArchive.getScale());
    addAndMakeVisible (*workarea);
    workarea->setBounds (getLocalBounds());
    setOpaque (true);
}

TweakUI::~TweakUI() = default;
