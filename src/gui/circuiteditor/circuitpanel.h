#pragma once

#include "circuit/circuitinterface.h"
#include "gui/circuiteditor/schematicelement.h"
#include "gui/circuiteditor/symbolcache.h"

#include <vector>

/** How many parts of each sort a page has named so far: R1, R2 ... run on from panel to panel. */
struct componentNameCounters
{
    int capacitors = 0, resistors = 0, transistors = 0, tubes = 0, inductors = 0, diodes = 0;
};

/** Where a wire between two panels ends. */
struct pinAnchor
{
    juce::Point<float> point; ///< on the screen
    float handle = 0;         ///< how far the wire goes on sideways, to the right or to the left
};

/** One circuit of a module on the schematic: the drawing of its type, with the values that its parts have here. The
    mouse reads them, and a click opens the dialog that changes them.

    Made by II_circuit::createCircuitPanel. The circuit outlives the panel; what the panel has opened goes with it. */
class circuitpanel : public juce::Component, public genericlistener, public juce::TooltipClient
{
public:
    circuitpanel (const juce::String& typeName, II_circuit* shownCircuit, juce::Component* dialogParent,
                  juce::Viewport* view, componentNameCounters* counters, symbolDrawableCache* symbols);
    ~circuitpanel() override;

    /** False when the drawing doesn't have the pin. */
    bool findPinAnchor (const juce::String& pinName, pinAnchor& anchor) const;
    const std::vector<schematicElement>& getElements() const { return elements; }

    /** The dialogs report here: (message, name of the component). */
    void say (const juce::String& name, const juce::var& component, const juce::var&, const juce::var&) override;
    juce::String getTooltip() override { return tooltip; }

    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

private:
    // Reading and layout
    void nameComponent (schematicElement& element, componentNameCounters& counters) const;
    juce::Rectangle<int> findBounds() const;
    juce::Point<float> getSymbolSize (const schematicElement& element) const;
    void layoutElements();
    void loadPicture (const juce::String& typeName);

    // Mouse
    void leaveElements();
    schematicElement* findElementAt (juce::Point<int> position);
    juce::String describe (const schematicElement& element) const;
    void refreshReports();

    // Painting
    const char* getVectorSymbol (schematicElementKind kind) const;
    symbolImageSet* getImages (schematicElementKind kind) const;
    void paintElement (juce::Graphics& g, const schematicElement& element) const;
    void drawVectorSymbol (juce::Graphics& g, const char* name, const schematicElement& element, float opacity) const;

    II_circuit& circuit;
    juce::Component* const dialogHost;
    juce::Viewport& page;
    symbolDrawableCache& cache;

    std::vector<schematicElement> elements; ///< in the order of the file
    juce::Image picture, inputPuzzle, outputPuzzle;
    bool isDigital;

    juce::String tooltip;
    juce::Point<float> lastScreenPosition;
    bool hasOpenedDialog = false; ///< with the press that still lasts
    bool isAltHeld = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (circuitpanel)
};
