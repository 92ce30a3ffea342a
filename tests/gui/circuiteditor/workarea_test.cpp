#include "gui/circuiteditor/circuitnetwork.h"
#include "gui/circuiteditor/schematicfixture.h"
#include "gui/circuiteditor/schematicworkarea.h"

namespace
{
using WorkArea = SchematicFixture;
} // namespace

TEST_F (WorkArea, ConnectsThePanelsThatFeedEachOther)
{
    const juce::String drawing =
        "RECTANGLE Normal 0 0 100 100\nFLAG 0 50 InA\nIOPIN 0 50 In\nFLAG 100 50 Out\nIOPIN 100 50 Out";
    auto &first = addCircuit (drawing), &second = addCircuit (drawing);
    auto& undrawn = module.add<Adder<double>> ("undrawn");
    module.connect (first, "Out", second, "InA");
    module.connect (second, "Out", undrawn, "InA"); // an end without a pin
    first.setSchematicPosition ({ 40, 30 });
    second.setSchematicPosition ({ 540, 30 });

    circuitNetworkNode network;
    SchematicWorkarea area (&window, { &first, &second, &undrawn }, network, 1.5f);
    window.addAndMakeVisible (area);
    area.setBounds (0, 0, 300, 200);

    auto& paper = area.getBackground();
    ASSERT_EQ (paper.getWires().size(), 1u);
    const auto& wire = paper.getWires()[0];
    const auto isAt = [] (juce::Point<float> point, float x, float y) {
        return point.getDistanceFrom ({ x, y }) < 0.1f;
    };
    EXPECT_TRUE (isAt (wire.start, 143, 83)) << wire.start.toString();
    EXPECT_TRUE (isAt (wire.end, 543, 83)) << wire.end.toString();
    EXPECT_EQ (paper.getBounds(), juce::Rectangle (0, 0, 1200, 800)) << "a quarter of its size covers the page";
}

TEST_F (WorkArea, TheWheelZoomsBetweenItsLimitsAndKeepsThePlaceUnderTheMouse)
{
    auto& circuit = addCircuit ("RECTANGLE Normal 0 0 4000 4000");
    circuitNetworkNode network;
    SchematicWorkarea area (&window, { &circuit }, network, 1);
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
    EXPECT_FLOAT_EQ (turn (1, true), 0.25f);
    EXPECT_FLOAT_EQ (turn (20), 1.0f);
    EXPECT_FLOAT_EQ (turn (-40), 0.125f);
}

TEST (CircuitNetwork, IsReadWithItsSections)
{
    const auto xml = juce::parseXML (R"(<circuitnetwork>
        <nodemap In="ignored"/>
        <circuit SUID="1" stockname="simplegain" x="40" bIs64bit="1">
          <nodemap In="a" Out="b"/><parametermap fGain="LEVEL" fOther="NO"/></circuit>
        <drive SUID="2"><circuit/><inner SUID="3"><circuit SUID="4"/></inner></drive>
      </circuitnetwork>)");
    const circuitNetworkNode root (*xml, nullptr, 0);
    ASSERT_EQ (root.entries.size(), 2u);
    const auto& gain = root.entries[0];
    EXPECT_EQ (gain.stockname, "simplegain");
    EXPECT_EQ (gain.x, 40);
    EXPECT_TRUE (gain.bIs64bit);
    ASSERT_EQ (gain.parametermap.size(), 1u) << "only the first attribute of a map counts";
    EXPECT_EQ (gain.parametermap[0].second, "LEVEL");
    EXPECT_EQ (root.entries[1].stockname, "section_drive");

    ASSERT_EQ (root.children.size(), 1u);
    const auto& drive = *root.children[0];
    EXPECT_EQ (drive.sectionSuid, 2);
    EXPECT_EQ (drive.entries[0].stockname, "");
    ASSERT_EQ (drive.children.size(), 1u);
    EXPECT_EQ (drive.children[0]->parent, &drive);
    EXPECT_EQ (drive.children[0]->sectionSuid, 3);
}
