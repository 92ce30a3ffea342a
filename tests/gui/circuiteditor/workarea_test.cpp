/*
 * Builds circuits from small drawings, shows them in a work area and checks the wires, size and
 * zoom of the paper on which they lie. The fixture supplies the window and the module. Each test
 * adds its circuits before it constructs the area, then gives it 300 by 200 pixels.
 */
#include "gui/circuiteditor/schematicfixture.h"
#include "gui/circuiteditor/schematicworkarea.h"

namespace
{
using WorkArea = SchematicFixture;
} // namespace

TEST_F (WorkArea, ConnectsThePanelsThatFeedEachOther)
{
    // The connections below use the flag's name, InA, while the pin at the same point is called
    // In, so the wire's end has to be found by way of their common place.
    const juce::String drawing =
        "RECTANGLE Normal 0 0 100 100\nFLAG 0 50 InA\nIOPIN 0 50 In\nFLAG 100 50 Out\nIOPIN 100 50 Out";
    auto &first = addCircuit (drawing), &second = addCircuit (drawing);
    auto& undrawn = module.add<Adder<double>> ("undrawn");
    module.connect (first, "Out", second, "InA");
    module.connect (second, "Out", undrawn, "InA"); // an end without a pin
    first.setSchematicPosition ({ 40, 30 });
    second.setSchematicPosition ({ 540, 30 });

    SchematicWorkarea area (&window, { &first, &second, &undrawn }, 1.5f);
    window.addAndMakeVisible (area);
    area.setBounds (0, 0, 300, 200);

    auto& paper = area.getBackground();
    ASSERT_EQ (paper.getWires().size(), 1u);
    const auto& wire = paper.getWires()[0];
    const auto isAt = [] (juce::Point<float> point, float x, float y) {
        return point.getDistanceFrom ({ x, y }) < 0.1f;
    };
    // Position plus pin and 3 more: 40 + 100 + 3 = 143 across, 30 + 50 + 3 = 83 down.
    EXPECT_TRUE (isAt (wire.start, 143, 83)) << wire.start.toString();
    EXPECT_TRUE (isAt (wire.end, 543, 83)) << wire.end.toString();
    EXPECT_EQ (paper.getBounds(), juce::Rectangle (0, 0, 1200, 800)) << "a quarter of its size covers the page";
}

TEST_F (WorkArea, TheWheelZoomsBetweenItsLimitsAndKeepsThePlaceUnderTheMouse)
{
    auto& circuit = addCircuit ("RECTANGLE Normal 0 0 4000 4000");
    SchematicWorkarea area (&window, { &circuit }, 1);
    area.setBounds (0, 0, 300, 200);
    window.addAndMakeVisible (area);
    openWindow (window);

    auto& paper = area.getBackground();
    const auto turn = [&] (float way, bool isReversed = false)
    {
        paper.mouseWheelMove (mouseAt (paper, { 400, 400 }), { 0, way, isReversed, false, false });
        return paper.getZoom();
    };
    EXPECT_FLOAT_EQ (paper.getZoom(), 0.25f);
    const auto before = area.getLocalPoint (&paper, juce::Point (400, 400));
    EXPECT_FLOAT_EQ (turn (1), 0.3f);
    EXPECT_LE (area.getLocalPoint (&paper, juce::Point (400, 400)).getDistanceFrom (before), 2);
    // The reversed flag turns the same movement round, so this step undoes the one before.
    EXPECT_FLOAT_EQ (turn (1, true), 0.25f);
    EXPECT_FLOAT_EQ (turn (20), 1.0f);
    EXPECT_FLOAT_EQ (turn (-40), 0.125f);
}
