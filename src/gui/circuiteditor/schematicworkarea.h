#pragma once

#include "gui/circuiteditor/circuitpanel.h"

#include <memory>
#include <vector>

/** A curve from the output of one panel to the input of another, in the background's own points. */
struct schematicWire
{
    juce::Path curve;
    juce::Point<float> start, end;
};

/** The paper that the panels lie on, with the wires between them. Dragged, it moves under the page; the wheel brings it
    closer or takes it away. */
class hugeschematicbackground : public juce::Component
{
public:
    explicit hugeschematicbackground (juce::Viewport& page);

    void addWire (const pinAnchor& start, const pinAnchor& end);
    const std::vector<schematicWire>& getWires() const { return wires; }

    /** Covers the page and everything that lies on it. */
    void fitBackgroundToContent();
    float getZoom() const { return getTransform().mat00; } // it is only scaled

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    void paint (juce::Graphics&) override;

private:
    juce::Viewport& view;
    std::vector<schematicWire> wires;
    juce::Point<int> lastScreenPosition;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (hugeschematicbackground)
};

/** All circuits of a module as one schematic: each where the module's author put it, and the wires between them. */
class SchematicWorkarea : public juce::Viewport
{
public:
    /** Dialogs open over the host, which outlives this, as the circuits do. */
    SchematicWorkarea (juce::Component* dialogHost, const std::vector<II_circuit*>& circuits, float guiScale);
    ~SchematicWorkarea() override;

    const std::vector<std::unique_ptr<circuitpanel>>& getPanels() const { return panels; }
    hugeschematicbackground& getBackground() { return background; }

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    class ComponentWrapper;

    void addWires (const std::vector<II_circuit*>& circuits);

    hugeschematicbackground background{ *this };
    symbolDrawableCache symbols;
    componentNameCounters counters;
    std::vector<std::unique_ptr<circuitpanel>> panels; ///< in the order of the circuits
    std::unique_ptr<ComponentWrapper> wrapper;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SchematicWorkarea)
};
