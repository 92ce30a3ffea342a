/*
 * Follows a circuit drawing from its text to a panel that the player can point at and drag. The
 * reader turns each known line into an element, the image set supplies its symbol in the needed
 * orientation, and the panel places the elements relative to the frame of the drawing. From then
 * on the panel answers for tooltips and pin positions, and reads its values again when a dialog
 * reports a changed part. The fixture holds the module, its circuits and the scrolling view that
 * the panel tests share.
 */
#include "gui/circuiteditor/schematicfixture.h"
#include "gui/circuiteditor/schematicreader.h"

namespace
{
using Kind = schematicElementKind;
using Orientation = symbolOrientation;

// The callback stands in for the circuit's parameters: it repeats the name it was asked for, so a
// test can see which part a value belongs to.
std::vector<schematicElement> read (const juce::String& text)
{
    return readSchematic (text, [] (Kind, const juce::String& name) { return "value of " + name; });
}

// Both codes hold the series in the lowest byte, then the index in that series, then the decade:
// 200706 is 0x31002, which is series 2, index 16, decade 3.
constexpr juce::int64 resistor4k7 = 200706, resistor1k = 196610;

using CircuitPanel = SchematicFixture;
} // namespace

TEST (SchematicReader, ReadsWhatItKnowsAndLeavesOutTheRest)
{
    // Seven lines add no element of their own: the version, the sheet, the IOPIN, the unknown
    // symbol and the attributes. One line ends with a carriage return as well, which must not
    // become part of the name "In".
    const auto elements = read ("Version 4\n"
                                "SHEET 1 880 680\n"
                                "WIRE 16 48 96 48\n"
                                "FLAG 96 160 0\n"
                                "FLAG 16 48 In\r\n"
                                "IOPIN 16 48 In\n"
                                "FLAG 32 48 N001\n"
                                "SYMBOL res 80 32 R90\n"
                                "SYMATTR InstName R1\n"
                                "SYMATTR SpiceModel a|b\\nc  d\n"
                                "SYMBOL flux_capacitor 0 0 R0\n"
                                "SYMATTR InstName F1\n"
                                "SYMBOL cap x -16 R45\n"
                                "SYMBOL exposed_float 8 8 M90\n"
                                "RECTANGLE Normal -64 -32 320 240\n");
    ASSERT_EQ (elements.size(), 8u);

    EXPECT_EQ (elements[0].kind, Kind::line);
    EXPECT_EQ (elements[0].end, juce::Point (96, 48));
    EXPECT_EQ (elements[1].kind, Kind::ground);
    EXPECT_EQ (elements[1].instanceName, "Gnd");
    EXPECT_EQ (elements[1].orientation, Orientation::ground);
    EXPECT_EQ (elements[2].kind, Kind::netFlag);
    // The direction comes from the separate IOPIN line for the same place; the flag N001 has no
    // such line and so no orientation.
    EXPECT_EQ (elements[2].orientation, Orientation::in);
    EXPECT_EQ (elements[3].orientation, Orientation::none);
    EXPECT_EQ (elements[4].orientation, Orientation::R90);
    // The name F1 follows a symbol that was left out, and must not be given to the resistor before
    // it.
    EXPECT_EQ (elements[4].valueText, "value of R1");
    // Both the bar and a written-out \n break the line, and double spaces shrink to one.
    EXPECT_EQ (elements[4].modelText, "a\nb\nc d");
    EXPECT_EQ (elements[5].anchor, juce::Point (0, -16)) << "no number is 0";
    EXPECT_EQ (elements[5].orientation, Orientation::none) << "R45";
    EXPECT_EQ (elements[6].orientation, Orientation::R0) << "values never turn";
    EXPECT_EQ (elements[7].kind, Kind::frame);
}

TEST (SymbolImages, TurnAndMirrorPixelByPixel)
{
    // Every pixel carries its own x as red and its own y as green, so a pixel of a turned image
    // tells where it came from.
    juce::Image upright (juce::Image::ARGB, 40, 20, true);
    for (int x = 0; x < 40; ++x)
        for (int y = 0; y < 20; ++y)
            upright.setPixelAt (x, y, juce::Colour::fromRGB ((juce::uint8) x, (juce::uint8) y, 0));

    symbolImageSet images (upright);
    // Where the pixel (3, 5) of the turned picture comes from.
    const std::tuple<Orientation, int, int> cases[] = {
        { Orientation::ground, 3, 5 }, { Orientation::R0, 3, 5 },    { Orientation::R90, 5, 16 },
        { Orientation::R180, 36, 14 }, { Orientation::R270, 34, 3 }, { Orientation::M0, 36, 5 },
        { Orientation::M90, 5, 3 },    { Orientation::M180, 3, 14 }, { Orientation::M270, 34, 16 },
    };
    // For R90 the pixel (3, 5) comes from x = 5 and y = 20 - 1 - 3 = 16; for R180 it comes from
    // (39 - 3, 19 - 5) = (36, 14).
    for (const auto& [orientation, x, y] : cases)
        EXPECT_EQ (images.get (orientation).getPixelAt (3, 5),
                   juce::Colour::fromRGB ((juce::uint8) x, (juce::uint8) y, 0))
            << (int) orientation;
    // A quarter turn swaps the sides, so the 40 by 20 image becomes 20 wide.
    EXPECT_EQ (images.get (Orientation::M90).getWidth(), 20);
    EXPECT_FALSE (images.get (Orientation::none).isValid());
}

TEST_F (CircuitPanel, LiesWhereItsDrawingSays)
{
    auto& circuit = addCircuit ("SYMBOL res 100 20 R90\nSYMATTR InstName R1\nFLAG 0 60 Out\nIOPIN 0 60 Out\n"
                                "RECTANGLE Normal -64 -32 320 240");
    const auto panel = makePanel (circuit);
    // The frame measures 384 by 272 and gets 3 pixels on each side. A point of the drawing
    // therefore moves by 64 + 3 and 32 + 3: the resistor at (100, 20) lies at (167, 55).
    EXPECT_EQ (panel->getLocalBounds(), juce::Rectangle (390, 278)) << "the frame with its margin";

    const auto& elements = panel->getElements();
    // Turned by R90, the resistor reaches to the left of its anchor, while the pin below is
    // centred on its own.
    EXPECT_EQ (elements[0].area, juce::Rectangle<float> (167 - 80, 55, 80, 30));
    EXPECT_EQ (elements[1].area, juce::Rectangle<float> (67 - 16, 95 - 16, 32, 32));

    pinAnchor anchor;
    ASSERT_TRUE (panel->findPinAnchor ("Out", anchor));
    // The anchor is given in screen coordinates and has to be converted back to compare it with
    // the drawing.
    EXPECT_EQ (panel->getLocalPoint (nullptr, anchor.point), juce::Point (67.0f, 95.0f));
    EXPECT_LT (anchor.handle, 0) << "it is on the left";
    // Unlike the names of knobs, pin names must match in case.
    EXPECT_FALSE (panel->findPinAnchor ("out", anchor));

    // Without a drawing only the margin is left.
    EXPECT_EQ (makePanel (module.add<Adder<double>> ("undrawn"))->getLocalBounds(), juce::Rectangle (6, 6));
}

TEST_F (CircuitPanel, TellsNamesThatRunOnThroughThePageAndValues)
{
    const juce::String twoResistors =
        "SYMBOL res 0 0 R0\nSYMATTR InstName R7\nSYMBOL res 100 0 R0\nSYMATTR InstName R8\n"
        "SYMATTR Value2 hot stuff\n";
    auto& first = addCircuit (twoResistors);
    auto& second = addCircuit (twoResistors + "SYMBOL exposed_float 200 0 R0\nSYMATTR InstName ffeedbackgain\n");
    first.declareParameter ("R7", 4700.0, true);
    second.declareParameter ("R7", resistor4k7, true);

    // The order matters: the upper panel takes R1 and R2, so the lower one goes on with R3 and R4,
    // although both drawings say R7 and R8.
    const auto above = makePanel (first), below = makePanel (second);
    const auto tip = [] (circuitpanel& panel, float x)
    {
        panel.mouseMove (mouseAt (panel, { x, 20 }));
        return panel.getTooltip();
    };
    EXPECT_EQ (tip (*above, 10), "R1") << "a plain number isn't the value of a resistor yet";
    EXPECT_EQ (tip (*below, 10), "R3 (4.70 kOhm)");
    EXPECT_EQ (tip (*below, 110), "R4^hot stuff");
    EXPECT_EQ (tip (*below, 60), "");

    second.obfuscatedUi = true;
    EXPECT_TRUE (tip (*below, 10).startsWith ("Component not editable.^"));
}

TEST_F (CircuitPanel, TakesUpWhatADialogChanged)
{
    auto& circuit = addCircuit ("SYMBOL res 0 0 R0\nSYMATTR InstName R1\n");
    circuit.declareParameter ("R1", resistor1k, true);
    const auto panel = makePanel (circuit);
    EXPECT_EQ (panel->getElements()[0].valueText, "1.00 kOhm");

    // The circuit changes behind the panel's back. A plain "Done" doesn't prepare the module
    // again; the message of a resistor dialog does, and it brings the new value onto the panel.
    circuit.setParameter ("R1", resistor4k7, false);
    panel->say ("Done", {}, {}, {});
    EXPECT_EQ (module.preparations, 0);
    panel->say ("tweak_resistor", "R1", {}, {});
    EXPECT_EQ (panel->getElements()[0].valueText, "4.70 kOhm");
    EXPECT_EQ (module.preparations, 1) << "the module plays with the new part";
}

TEST_F (CircuitPanel, MovesThePageByThePixelsOfTheMouse)
{
    juce::Component paper;
    // The paper has to be larger than the view, or there would be nowhere to scroll.
    paper.setSize (2000, 2000);
    view.setViewedComponent (&paper, false);
    view.setScrollBarsShown (false, false, false, false);
    const auto panel = makePanel (addCircuit ("RECTANGLE Normal 0 0 500 500"));
    // At a quarter of its size, 30 pixels of the mouse are 120 units of the panel. The page must
    // still move by 30, and against the hand: dragging left and up shows what lies right and
    // below.
    panel->setTransform (juce::AffineTransform::scale (0.25f));
    paper.addAndMakeVisible (*panel);
    openWindow (window);

    Hand mouse;
    mouse.moveTo (*panel, juce::Point (250, 250));
    mouse.press();
    mouse.moveBy (-30, -10);
    mouse.release();
    EXPECT_EQ (view.getViewPosition(), juce::Point (30, 10));
}
