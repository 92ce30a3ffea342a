// The schematics of circuit types side by side, with the values that they start with.

#include "act/registration.h"
#include "circuit/circuitregistry.h"
#include "drawing.h"
#include "gui/circuiteditor/circuitpanel.h"
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "gui/hand.h"
#include "storage/sharedfolder.h"

#include <iostream>

namespace
{
// The constructor does all the work: it makes a circuit and a panel for each type that matches,
// lays the panels out on the paper and fits the window around the scaled paper.
class DrawnCircuits : public Drawing
{
public:
    explicit DrawnCircuits (const DrawOptions& options)
    {
        installDefaultLookAndFeel();
        setSharedFolder (options.sharedFolder);
        symbols = std::make_unique<symbolDrawableCache>();
        registerEveryCircuitType();

        // The words are separated by white space, and each may be any part of a type name, in
        // upper or lower case. A type that matches two words is still added once. Without any
        // words nothing matches, which ends in the error below.
        const auto names = juce::StringArray::fromTokens (options.circuits, false);
        for (const auto& type : circuitTypeRegistry::getInstance().getEntries())
            if (std::any_of (names.begin(), names.end(),
                             [&] (const auto& name) { return type.typeName.containsIgnoreCase (name); }))
                add (type.typeName);
        if (panels.empty())
            throw DrawError ("No circuit is called \"" + options.circuits + "\".");
        layOutChildren (paper, 2400);
        paper.setTransform (juce::AffineTransform::scale ((float) options.scale.value_or (1.0)));
        window.addAndMakeVisible (paper);
        // The layout uses the paper's own units, and getLocalArea() applies its transform: at a
        // scale of 0.5, a paper 2400 wide needs a window 1200 wide. The paper must already be a
        // child of the window for this.
        const auto size = window.getLocalArea (&paper, paper.getLocalBounds());
        window.setSize (size.getWidth(), size.getHeight());
        openWindow (window);
        wait (200);
    }

    juce::Component& getWindow() override { return window; }
    juce::Component* findPart (const juce::String& name) override
    {
        // The name has to match exactly, unlike the words that choose the types.
        for (const auto& panel : panels)
            if (panel->getName() == name)
                return panel.get();
        return nullptr;
    }
    juce::String getValue (const juce::String&) override { return {}; }
    void measure() override { std::cout << panels.size() << " circuits" << std::endl; }

private:
    struct WhitePaper : juce::Component
    {
        void paint (juce::Graphics& g) override { g.fillAll (juce::Colours::white); }
    };

    void add (const juce::String& typeName)
    {
        // Each panel is made from the circuit added just before it, so both vectors keep the same
        // order.
        circuits.push_back (createCircuitFloat (
            { .typeName = typeName, .archive = const_cast<jSimpleArchive*> (getDefaultGuiArchive()) }));
        panels.push_back (
            circuits.back()->createCircuitPanel<circuitpanel> (true, &window, &view, &counters, symbols.get()));
        paper.addAndMakeVisible (*panels.back());
    }

    // The order of these members matters. The panels are destroyed first, while the circuits, the
    // counters, the symbols and the view that they were given still exist.
    juce::Component window;
    WhitePaper paper;
    juce::Viewport view;
    std::unique_ptr<symbolDrawableCache> symbols;
    componentNameCounters counters;
    std::vector<std::unique_ptr<II_circuit>> circuits;
    std::vector<std::unique_ptr<circuitpanel>> panels;
};
} // namespace

std::unique_ptr<Drawing> drawCircuits (const DrawOptions& options) { return std::make_unique<DrawnCircuits> (options); }
