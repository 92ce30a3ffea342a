/*
 * Lets the user pick one of six amplifier types with a knob and stores the choice as the module's
 * CHARACTER. The knob counts positions from 0 to 5 while the module holds its own numbers, so the
 * constructor looks the stored number up in characters and say() translates the other way.
 * Continue sends the knob's values through say() and then moves on to "analyze", while Cancel
 * closes the page with "done".
 */
#include "gui/act/wizard_actprofiler_v3_start.h"

#include "gui/act/jcontrolanywhere.h"

namespace
{
/** The value of the module's CHARACTER for each position of the knob. */
constexpr int characters[] = { bassCharacter, 0, 1, 2, 4, 5 };

// iMin and iMax span the six entries of characters, and the tips follow the same order, so a
// change to one needs the others changed too.
constexpr auto knobElement =
    R"(  <jControlFilmstrip x="218" y="39" MapName="POSITION" bToggle="1" bFader="0" iMomentaryButtonValue="1"
                     iMin="0" iMax="5" fTipMin="0" fTipMax="0" filmstrip_p="rz28 2larger wider brighter"
                     bgscale="100"  colLabel="BCffffff"
                     fLabelSize="11" typeface="" fLabelSizeHorizScale="1" fAmount="1"
                     fAmount2="1" tipformat="" tipformat_integer="Bass amp (No distortion)&#10;Clean (Almost no distortion)&#10;Crunch&#10;Heavy&#10;British&#10;Hot"
                     bCentreText="0" bGlassyHighlight="204" bUseInfo1="1" bUseInfo2="1"
                     bUseInfo3="0" bUseInfo4="0" iCondition1="0" bForceSiblingRefresh="0" fHoverEmphasis="0.2" fMovedOnScreenCoeff="0.5" />)";
} // namespace

// The knob belongs to the base class's list of parts, and the reference is valid as long as the
// page.
wizard_actprofiler_v3_start::wizard_actprofiler_v3_start (CloneCircuit& cloner, genericlistener* wizard)
    : wizardComponentAdvanced (cloner, wizard, targetType),
      knob (add (std::make_unique<jControlAnywhere> (this, cloner.getCircuit().getUserData()), { 504, 152, 100, 100 }))
{
    knob.load (knobElement);
    knob.setTarget (this);
    // A stored 2 is found at index 3, so the knob starts on Heavy. If the circuit has gone, the
    // null value reads as 0, which is Clean.
    const auto* const position =
        std::find (std::begin (characters), std::end (characters), (int) getModuleValue ("CHARACTER"));
    // A number that isn't in the table falls back to position 0, the bass amplifier.
    knob.setValue ("POSITION", position != std::end (characters) ? (int) (position - characters) : 0);

    using Side = juce::Justification;
    addText (
        "Rig Mirror has 6 channels based on amp type and distortion level: Bass, Clean, Crunch, Heavy, British, Hot, "
        "each with a unique character. Before analyzing any content, you need to select your target channel type. "
        "The level of distortion in the target sound should be the leading factor in this choice.",
        { 24, 102, 320, 120 });
    addText ("AMP TARGET TYPE", { 24, 72, 150, 24 }, Side::centredLeft, true);
    addText ("BASS", { 464, 216, 55, 24 }, Side::centredRight);
    addText ("CLEAN", { 464, 168, 55, 24 }, Side::centredRight);
    addText ("CRUNCH", { 488, 128, 75, 24 });
    addText ("HEAVY", { 568, 128, 75, 24 });
    addText ("BRITISH", { 592, 168, 75, 24 });
    addText ("HOT", { 592, 216, 75, 24 });

    addButton ("Cancel", { 407, 352, 150, 24 }, [this] { goTo ("done"); });
    addButton ("Continue...", { 567, 352, 150, 24 },
               [this]
               {
                   knob.sendAllValues(); // also when nobody has touched it
                   goTo ("analyze");
               });
    // Comes last because it scales just the parts that have been added by then.
    show();
}

void wizard_actprofiler_v3_start::say (const juce::String&, const juce::var& value1, const juce::var& value2,
                                       const juce::var&)
{
    // Position 3 stores 2, for example. Positions outside the table are ignored, so the array is
    // never read past its end.
    const int position = value2;
    if (value1.toString().equalsIgnoreCase ("POSITION") && juce::isPositiveAndBelow (position, std::size (characters)))
        setModuleValue ("CHARACTER", characters[position]);
}
