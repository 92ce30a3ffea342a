// The drawings of the data folder: every circuit type has one, and it shows what the circuit is made of.

#include "act/registration.h"
#include "circuit/circuitregistry.h"
#include "folders.h"
#include "gui/circuiteditor/circuitpanel.h"
#include "gui/circuiteditor/componentdialog.h"
#include "gui/circuiteditor/componentdialogs.h"
#include "gui/circuiteditor/partvalues.h"
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "gui/menus.h"
#include "spice/stagesheet.h"
#include "storage/sharedfolder.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

namespace
{
using Kind = schematicElementKind;

// Wires, frames, port flags and grounds only join or decorate the parts. Any kind not listed here
// counts as a part, so a new kind of wiring has to be added or the overlap and pin checks will
// treat it as one.
bool isPart (const schematicElement& element)
{
    return element.kind != Kind::line && element.kind != Kind::frame && element.kind != Kind::netFlag &&
           element.kind != Kind::ground;
}

/** The parameters that elements of a netlist take their values from, and how many parts that makes. */
std::map<juce::String, int> findParts (const StageDefinition& stage)
{
    // Each parameter holds a set, so an element that matches twice counts once. Elements with a
    // dot are stored by what follows the first dot: RA.P1 and RB.P1 both become P1 and make one
    // part.
    std::map<juce::String, std::set<juce::String>> parts;
    for (const auto& line : juce::StringArray::fromLines (stage.acNetlist))
    {
        const auto element = line.upToFirstOccurrenceOf (" ", false, false);
        // The expression between the braces, or nothing if the line has none. From "R1 a b {R1*2}"
        // comes "R1*2", whose tokens below are "R1" and "2", so that R1 is found as a whole word
        // and not inside a longer name.
        const auto value = line.fromFirstOccurrenceOf ("{", false, false).upToFirstOccurrenceOf ("}", false, false);
        const bool isPassive = element.startsWithIgnoreCase ("R") || element.startsWithIgnoreCase ("C");
        // An element belongs to a parameter if it has its name, if it has its name after an X, or
        // if it is a resistor or capacitor whose expression mentions it. Letter case doesn't
        // matter in any of these.
        for (const auto& entry : stage.values)
            if (element.equalsIgnoreCase (entry.name) || element.equalsIgnoreCase ("X" + entry.name) ||
                (isPassive && juce::StringArray::fromTokens (value, "()*+-", {}).contains (entry.name, true)))
                if (!entry.name.startsWith ("META_") && !entry.name.startsWith ("POSITION_") &&
                    !entry.name.startsWith ("CPOT_") && !entry.name.startsWith ("TRANNY_") &&
                    !entry.name.startsWith ("RLOAD") && !element.startsWithIgnoreCase ("V"))
                    // The two halves of a pot are one part.
                    parts[entry.name].insert (element.contains (".") ? element.fromFirstOccurrenceOf (".", false, false)
                                                                     : element);
    }
    // A parameter that no element uses gets no entry at all, so the drawing isn't asked to show
    // it.
    std::map<juce::String, int> counts;
    for (const auto& [name, elements] : parts)
        counts[name] = (int) elements.size();
    return counts;
}

class EveryDrawing : public testing::Test
{
protected:
    EveryDrawing()
    {
        // The shared folder is set before the cache and the types come into being, so that
        // whatever they look up there is found in the content of the build and not in a folder
        // that an earlier test left set.
        installDefaultLookAndFeel();
        setSharedFolder (getBuildFolder().getChildFile ("content"));
        symbols = std::make_unique<symbolDrawableCache>();
        registerEveryCircuitType();
    }

    // Gives the check a new circuit and a new panel for each registered type. Both belong to one
    // pass of the loop, so the check must not keep pointers to them, though it may gather plain
    // values across types.
    template <typename Function>
    void forEachType (Function check)
    {
        for (const auto& type : circuitTypeRegistry::getInstance().getEntries())
        {
            // Every failure inside the check then names the type, which the checks themselves
            // don't print.
            SCOPED_TRACE (type.typeName);
            // Made before the panel, and so destroyed after it: the panel never outlives the
            // circuit that it shows. All circuits use the same default archive, whose const is
            // cast away only because the field takes a plain pointer.
            const auto circuit = createCircuitFloat (
                { .typeName = type.typeName, .archive = const_cast<jSimpleArchive*> (getDefaultGuiArchive()) });
            const auto panel =
                circuit->createCircuitPanel<circuitpanel> (true, &window, &view, &counters, symbols.get());
            check (*circuit, *panel);
        }
    }

    juce::Component window;
    juce::Viewport view;
    componentNameCounters counters;
    std::unique_ptr<symbolDrawableCache> symbols;
};
} // namespace

TEST_F (EveryDrawing, ShowsEachPartOfItsSheetWithAValueAndEachPin)
{
    forEachType (
        [] (II_circuit& circuit, const circuitpanel& panel)
        {
            // Counts by name, because a parameter that two elements of the netlist use has to be
            // drawn twice.
            std::map<juce::String, int> shown;
            for (const auto& element : panel.getElements())
                if (isPart (element))
                {
                    ++shown[element.instanceName];
                    EXPECT_TRUE (panel.getLocalBounds().toFloat().contains (element.area)) << element.instanceName;
                    EXPECT_FALSE (element.area.isEmpty()) << element.instanceName;
                }

            // Types without a sheet have no netlist to compare with. For them only the places of
            // the parts and the pins are checked.
            if (const auto* sheet = stageSheets::find (circuit.getTypeName()))
                for (const auto& [name, count] : findParts (sheet->definition))
                {
                    // A name that was never drawn is inserted here with 0, so a missing part fails
                    // as 0 against its count.
                    EXPECT_EQ (shown[name], count) << name;
                    // Reads as "if the element has this name, it has a value text". Each drawn
                    // copy needs one, not just the first.
                    for (const auto& element : panel.getElements())
                        EXPECT_TRUE (element.instanceName != name || element.valueText.isNotEmpty()) << name;
                }

            // Only receives the place that the search finds; the test asks no more than that there
            // is one.
            pinAnchor anchor;
            // Unused places among the pins have an empty name and pass without a search.
            for (int i = 0; i < II_circuit::numPins; ++i)
                for (const auto& pin : { circuit.getInputPinName (i), circuit.getOutputPinName (i) })
                    EXPECT_TRUE (pin.isEmpty() || panel.findPinAnchor (pin, anchor)) << pin;
        });
}

TEST_F (EveryDrawing, HasNoOverlapsAndNoLooseEnds)
{
    forEachType (
        [] (II_circuit& circuit, const circuitpanel& panel)
        {
            // These point at the elements of the panel, so nothing below may change the panel
            // while they are in use.
            std::vector<const schematicElement*> parts, lines;
            std::vector<juce::Point<float>> grounds;
            for (const auto& element : panel.getElements())
            {
                if (isPart (element))
                    parts.push_back (&element);
                if (element.kind == Kind::line)
                    lines.push_back (&element);
                if (element.kind == Kind::ground)
                    grounds.push_back (element.anchor.toFloat());
            }
            // With j below i, each pair is compared once and no part is compared with itself.
            for (size_t i = 0; i < parts.size(); ++i)
                for (size_t j = 0; j < i; ++j)
                    EXPECT_FALSE (parts[i]->area.intersects (parts[j]->area))
                        << parts[i]->instanceName << " " << parts[j]->instanceName;

            // True within half a unit of the border, inside or outside. For an area 30 wide and 80
            // high at the origin, (15, 0) touches, while (15, 40) lies within the reduced area and
            // doesn't.
            const auto touches = [] (const schematicElement& part, juce::Point<float> point)
            { return part.area.expanded (0.5f).contains (point) && !part.area.reduced (0.5f).contains (point); };
            for (const auto* part : parts)
            {
                if (!stageSheets::find (circuit.getTypeName()) || part->displayName.isEmpty())
                    continue; // values stand by themselves
                // A set of places, since several wires may end at the same pin and must count as
                // one.
                std::set<std::pair<float, float>> met;
                const auto meet = [&] (juce::Point<float> point)
                {
                    if (touches (*part, point))
                        met.emplace (point.x, point.y);
                };
                // Only the ends of a wire can meet a pin. One that merely runs across the border
                // of a part doesn't count.
                for (const auto* line : lines)
                {
                    meet (line->anchor.toFloat());
                    meet (line->end.toFloat());
                }
                // A ground may sit right on a pin, without a wire between them.
                for (const auto ground : grounds)
                    meet (ground);
                const bool hasThreePins = part->kind == Kind::potentiometer || part->kind == Kind::triode ||
                                          part->kind == Kind::opamp || part->kind == Kind::npnTransistor;
                // A lower limit, so further wire ends on the border do no harm. Whatever isn't
                // named here needs two, as a resistor does.
                EXPECT_GE (met.size(), part->kind == Kind::tetrode ? 4u
                                       : hasThreePins              ? 3u
                                                                   : 2u)
                    << part->instanceName << ": a pin without a wire";
            }

            // The name of a port stands above the wire that begins there.
            for (const auto& port : panel.getElements())
            {
                // Flags that point neither in nor out are plain net names and are skipped.
                const bool isInput = port.orientation == symbolOrientation::in;
                if (port.kind != Kind::netFlag || !(isInput || port.orientation == symbolOrientation::out))
                    continue;
                // The room for the name is 24 by 8. For an input at (100, 50) it spans 102 to 126
                // across and 36 to 44 down, for an output 74 to 98 across, which leaves 6 units
                // above a level wire.
                const auto name =
                    juce::Rectangle (isInput ? port.anchor.x + 2 : port.anchor.x - 26, port.anchor.y - 14, 24, 8);
                for (const auto* line : lines)
                    EXPECT_FALSE (name.toFloat().intersects (juce::Line (line->anchor, line->end).toFloat()))
                        << port.instanceName;
            }
        });
}

TEST_F (EveryDrawing, APartThatIsOnlyLookedAtStaysAsItIs)
{
    // Shared by all types: a kind with the same value is opened only once, however many circuits
    // have it.
    std::set<std::pair<Kind, juce::String>> seen;
    forEachType (
        [&] (II_circuit& circuit, const circuitpanel& panel)
        {
            for (const auto& element : panel.getElements())
            {
                const auto kind = element.kind;
                const auto& name = element.instanceName;
                // Reads the circuit anew at each call, so the two calls compare the value before
                // and after the dialog. Lower case keeps a mere change of spelling from counting
                // as a change of value.
                const auto tell = [&]
                {
                    const auto value = circuit.getParameterRaw (name);
                    return kind == Kind::exposedFloat ? juce::String (double (value))
                                                      : formatPartValue (kind, value).toLowerCase();
                };
                const auto before = tell();
                if (!seen.emplace (kind, before).second)
                    continue;
                // Some kinds have no dialog and are passed over.
                auto* const dialog = openComponentDialog (kind, { circuit, name, &window, nullptr });
                if (dialog == nullptr)
                    continue;
                const bool hasModel =
                    kind == Kind::diode || kind == Kind::triode || kind == Kind::tetrode || kind == Kind::opamp;
                const auto* list = findComponent<juce::ComboBox> ([] (auto&) { return true; }, dialog);
                // An id of 0 means that nothing is selected in the list, so the model of the
                // circuit would be missing from the choices. For other kinds the list isn't looked
                // at.
                EXPECT_TRUE (!hasModel || list->getSelectedId() != 0) << before << " isn't on offer";
                dialog->closeDone();
                EXPECT_EQ (tell(), before) << name;
            }
        });
}
