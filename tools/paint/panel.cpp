/*
 * Builds the front of a module in two forms at once: a layout in XML that the program reads, and a
 * list of functions that paint the same controls. Every control adds an element to the layout and
 * a function to the list, while the canvas keeps nothing but the background. Writing comes last:
 * it saves the background and the layout first, then runs the functions over the canvas for the
 * thumbnail. Ranges, units and tips come from one place, so that knobs, treadles and switches
 * describe a control in the same way.
 */
#include "paint/panel.h"

#include "paint/footswitches.h"
#include "paint/hardware.h"
#include "paint/knobs.h"
#include "paint/lettering.h"
#include "paint/treadle.h"

#include <mutex>

namespace
{
// Controls are placed by their middle, but a layout wants the corner and the size.
Area around (Place centre, int width, int height) { return Area ((float) width, (float) height).withCentre (centre); }

/** Times and frequencies over a wide range: the middle of the way is as far from the one end as from the other by ear.
 */
double taperFor (const Control& control)
{
    // A taper given by the device wins, even a zero, which makes the way even.
    if (control.taper)
        return *control.taper;
    // A range that starts at or below zero has no ratio, and one of less than 8 to 1 is narrow
    // enough for an even way.
    if (control.from <= 0 || control.to / control.from < 8)
        return 0;
    // Where the geometric mean lies within the range, as a share of it. For 20 to 20000 the mean
    // is about 632, and the share 0.031.
    const auto middle = (std::sqrt (control.from * control.to) - control.from) / (control.to - control.from);
    // This comes to the natural logarithm of to / from: about 6.9 for 20 to 20000. It is above 2
    // for every range that gets here.
    return 2 * std::log (1 / middle - 1);
}

/** Says 1 each time it is pressed. */
bool isPush (const Control& control) { return control.name == "TAP" || control.look == "push"; }

// Touches the first letter alone, so names such as "EQ" stay as they are; an empty text stays
// empty.
juce::String capitalise (const juce::String& text) { return text.substring (0, 1).toUpperCase() + text.substring (1); }

// Writes the name, the range and the tip of a control into its element. A whole number gets one
// line of text for each value; any other gets limits, a taper and a number format.
void setRange (juce::XmlElement& element, const Control& control)
{
    element.setAttribute ("MapName", control.name);
    // The condition is written as name=value. Without an equals sign the whole text is the name
    // and the value becomes 0.
    if (control.needs.isNotEmpty())
    {
        element.setAttribute ("cEnablementMapName", control.needs.upToFirstOccurrenceOf ("=", false, false));
        element.setAttribute ("iEnablementRequiredValue",
                              control.needs.fromFirstOccurrenceOf ("=", false, false).getIntValue());
    }
    const auto title = capitalise (control.label);
    if (control.isInteger)
    {
        element.setAttribute ("iMin", (int) control.from);
        element.setAttribute ("iMax", (int) control.to);
        // A plain switch without texts of its own says Off and On.
        const auto names =
            control.texts.isEmpty() && control.to == 1 ? juce::StringArray{ "Off", "On" } : control.texts;
        juce::StringArray texts;
        // Counts from 0 and not from the lower limit, because the place of a line stands for the
        // value. Values without a name show their number.
        for (int i = 0; i <= (int) control.to; ++i)
            texts.add (title + ": " + capitalise (i < names.size() ? names[i] : juce::String (i)) +
                       (control.name.startsWith ("NOTE") ? "^Counts while Sync is on." : ""));
        // The one line here replaces the whole list and uses the last name, the one for pressed.
        if (isPush (control)) // says what it does, whether it is pressed or not
            texts = title + "^" + names[names.size() - 1];
        element.setAttribute ("tipformat_integer", texts.joinIntoString ("\n"));
        return;
    }
    element.setAttribute ("fMin", control.from);
    element.setAttribute ("fMax", control.to);
    const auto taper = taperFor (control);
    if (taper > 0)
        element.setAttribute ("fLog", taper);
    // A control from 0 to 1 without a unit reads 0 to 10, so its middle shows 5.0. A range the
    // device wants to show goes before this.
    const std::pair range (control.from, control.to), scale (0.0, 10.0); // as on the scale of an amplifier
    const auto isPlain = control.unit.isEmpty() && range == std::pair (0.0, 1.0);
    const auto shown = control.shown.value_or (isPlain ? scale : range);
    // Without these two the tip shows the control's own range.
    if (shown != range)
    {
        element.setAttribute ("fTipMin", shown.first);
        element.setAttribute ("fTipMax", shown.second);
        if (taper > 0 && control.unit.isEmpty()) // a scale says where the knob stands
            element.setAttribute ("bFloatTooltipIsLog", 0);
    }
    // The tip is a printf format, in which a percent sign has to be doubled to be shown as one.
    const auto unit = control.unit.isEmpty() ? juce::String() : " " + control.unit.replace ("%", "%%");
    // A range of 200 or more is shown in whole numbers, a smaller one with one decimal: 0 to 10
    // gives 5.0, 20 to 20000 gives 632.
    element.setAttribute ("tipformat",
                          title + ": " + (std::abs (shown.second - shown.first) >= 200 ? "%.0f" : "%.1f") + unit);
}
} // namespace

Panel::Panel (const juce::String& theView, int width, int height)
    : canvas ((float) width, (float) height), view (theView), layout ("jControlPanel")
{
    layout.setAttribute ("cx", width);
    layout.setAttribute ("cy", height);
}

// The layout owns the element; the reference is for the caller to set what is special to the
// control. The function isn't run here but in write, so whatever it holds by reference must live
// until then.
juce::XmlElement& Panel::add (const juce::String& tag, Area area, std::function<void (Canvas&)> paint)
{
    auto* element = layout.createNewChildElement (tag);
    element->setAttribute ("x", juce::roundToInt (area.getX()));
    element->setAttribute ("y", juce::roundToInt (area.getY()));
    // An empty area means that the element has a place but no size, as labels do.
    if (!area.isEmpty())
    {
        element->setAttribute ("cx", juce::roundToInt (area.getWidth()));
        element->setAttribute ("cy", juce::roundToInt (area.getHeight()));
    }
    if (paint != nullptr)
        things.push_back (std::move (paint));
    return *element;
}

void Panel::addLamp (Place centre, const juce::String& tint, bool isJewel, const juce::String& control, int litAt)
{
    // The size of the whole frame with room for the glow; the lens itself is drawn with an eighth
    // of it.
    const auto size = isJewel ? 64 : 36;
    // Made by hand and not through add, which would put it at the end of the layout.
    auto* lamp = new juce::XmlElement ("jControlLED");
    lamp->setAttribute ("x", juce::roundToInt (centre.x - (float) size / 2));
    lamp->setAttribute ("y", juce::roundToInt (centre.y - (float) size / 2));
    lamp->setAttribute ("MapName", control);
    lamp->setAttribute ("bg", (isJewel ? "led_jewel_" : "led_") + tint + ".png");
    lamp->setAttribute ("iCondition1", litAt);
    lamp->setAttribute ("fAmount", 0.5); // the glass keeps its drawing
    lamp->setAttribute ("mindegree", 2); // and glows
    lamp->setAttribute ("maxdegree", 2.5);
    // The counter puts each lamp behind the earlier lamps and before everything else, whatever the
    // order of the calls.
    layout.insertChildElement (lamp, lamps++);
    things.emplace_back (
        [=] (Canvas& shown)
        {
            laySocket (shown, centre, (float) size / 8);
            layLens (shown, centre, (float) size / 8, lampGlass (tint) * 2.4f, isJewel);
            // The light is painted over the lens and 10 units beyond it, so the thumbnail shows
            // the lamp lit.
            shown.shine (disc (shown, centre, (float) size / 8).grown (10).blurred (3), lampGlass (tint) * 1.5f);
        });
}

void Panel::addKnob (const Control& control, Place centre, int width, const juce::String& look,
                     const juce::String& scale, const juce::String& tint)
{
    auto& knob = add ("jControlFilmstrip", around (centre, width, width),
                      [=] (Canvas& shown)
                      {
                          // Nobody leaves all knobs in the middle.
                          const auto turned =
                              0.3f + 0.5f * (float) ((juce::uint32) control.name.hashCode() % 100) / 100;
                          // The name of the control decides the turn, between 0.3 and just under
                          // 0.8, so a thumbnail looks the same on each run. The hash is made
                          // unsigned first, since a negative remainder would fall below 0.3.
                          findKnobLook (look).paint (shown, centre, knobRadius (width), turned);
                      });
    // The strip is named after the look and the frame, such as "Skirt 56", so a strip of that size
    // has to exist.
    knob.setAttribute ("filmstrip_p", look + " " + juce::String (width));
    // Without a scale there is neither a ring behind the knob nor a colour for it.
    if (scale != "none")
    {
        knob.setAttribute ("bg", scale + " " + juce::String (width) + ".bg");
        knob.setAttribute ("colLabel", "ff" + tint);
    }
    setRange (knob, control);
}

void Panel::addTreadle (const Control& control, Place centre, const TreadLook& tread)
{
    // The look is held by reference, so it must live until the panel is written.
    auto& treadle = add ("jControlFilmstrip", around (centre, treadleWidth, treadleLength),
                         [=, &tread] (Canvas& shown) { layTreadle (shown, centre, 0.7f, tread); });
    treadle.setAttribute ("filmstrip_p", tread.strip);
    setRange (treadle, control);
}

void Panel::addSwitch (const Control& control, Place centre)
{
    // A push button springs back and so doesn't toggle; every other switch becomes a bat.
    if (isPush (control))
    {
        auto& button =
            add ("jControlButton", around (centre, 34, 24),
                 [=] (Canvas& shown) { layPush (shown, centre.translated (0, -1), colour ("f4f1e6"), false); });
        button.setAttribute ("filmstrip_p", "Push White");
        button.setAttribute ("bToggle", 0);
        setRange (button, control);
        return;
    }
    auto& bat = add ("jControlFilmstrip", around (centre, 30, 44),
                     [=] (Canvas& shown) { layBat (shown, centre.translated (0, -1), 24, 1); });
    bat.setAttribute ("filmstrip_p", "Bat");
    bat.setAttribute ("bClickToActivate", 1);
    setRange (bat, control);
}

void Panel::addFootswitch (const Control& control, Place centre, const juce::String& name)
{
    // The look is kept by reference for the thumbnail and must outlive the panel; its frame also
    // gives the button's size.
    const auto& look = findFootswitch (name);
    auto& button = add ("jControlButton", around (centre, look.width, look.height),
                        [=, &look] (Canvas& shown) { look.paint (shown, centre.translated (0, -1.5f), 1); });
    button.setAttribute ("filmstrip_p", look.strip);
    button.setAttribute ("bToggle", 1);
    setRange (button, control);
}

void Panel::addDisplays (const Device& device, Area room, int inRow)
{
    constexpr float height = 17;
    // With no displays inRow may be 0: the loop below doesn't run then, and nothing is divided by
    // it as a whole number.
    const auto step = room.getWidth() / (float) inRow;
    for (size_t i = 0; i < device.displays.size(); ++i)
    {
        const auto& [name, example, files, empty] = device.displays[i];
        // Fills row by row: with two in a row, the display with index 3 stands in the second
        // column of the second row. Each gives up 1.5 units on either side, which leaves 3 between
        // neighbours.
        const Area area (room.getX() + step * (float) (i % (size_t) inRow) + 1.5f,
                         room.getY() + (height + 3) * (float) (i / (size_t) inRow), step - 3, height);
        // A display with files to choose from is a list, one without just shows text. The example
        // is painted for the thumbnail and isn't in the layout.
        auto& display = add (files.isEmpty() ? "jControlTextDisplay" : "jControlComboFolderWildcard", area,
                             [=, text = example] (Canvas& shown)
                             {
                                 juce::Path glass;
                                 glass.addRoundedRectangle (area, 2);
                                 shown.ink (shown.shape (glass), colour ("121418"), 0.9f);
                                 const auto line = setLine (text, "Inter-Bold", 9);
                                 shown.ink (shown.shape (placeLine (line, area.getCentreX(), area.getCentreY() + 3.5f)),
                                            colour ("d9f2e6"));
                             });
        display.setAttribute ("MapName", name);
        display.setAttribute ("fLabelSize", 11);
        display.setAttribute ("colLabel", "ffd9f2e6");
        display.setAttribute ("bCentreText", 1);
        display.setAttribute ("bUseInfo1", 1);
        if (empty.isNotEmpty())
            display.setAttribute ("cTextWhenEmpty", empty);
        if (files.isNotEmpty())
        {
            // What stands before the last slash is the folder, what follows is the pattern for its
            // files.
            display.setAttribute ("cTopLabel", files.upToLastOccurrenceOf ("/", false, false));
            display.setAttribute ("cBottomLabel", files.fromLastOccurrenceOf ("/", false, false));
        }
    }
}

// Tied to the module's own switch and not to a control of the device.
void Panel::addPower (Place centre)
{
    auto& button = add ("jControlButton", around (centre, 30, 44),
                        [=] (Canvas& shown) { layBat (shown, centre.translated (0, -1), 24, 1); });
    button.setAttribute ("filmstrip_p", "Power Bat");
    button.setAttribute ("bToggle", 1);
    setRange (button, moduleSwitch());
}

// Unlike the push button of a control this one stays down, and the thumbnail shows it lit.
void Panel::addPush (Place centre)
{
    auto& button = add ("jControlButton", around (centre, 34, 24),
                        [=] (Canvas& shown) { layPush (shown, centre.translated (0, -1), colour ("f4f1e6"), true); });
    button.setAttribute ("filmstrip_p", "Push White");
    button.setAttribute ("bToggle", 1);
    setRange (button, moduleSwitch());
}

float widthOfLabel (const juce::String& text, float size)
{
    // The typeface is shared by all calls, so one thread at a time may measure with it.
    static std::mutex mutex;
    const std::scoped_lock lock (mutex);
    static const auto typeface = makeTypeface ("Inter-Bold", "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz"
                                                             "0123456789 .,:-+/&'");
    return juce::Font (typeface.get()).withHeight (size).getStringWidthFloat (text);
}

Area areaOfLabel (const juce::String& text, Place middleOfTop, float size)
{
    // The box holds the capitals and not the whole line: at a size of 9.6 it starts 1.4 below the
    // top and is 6.7 high. This is the ground on which an ink has to be readable.
    const auto width = widthOfLabel (text, size);
    return { middleOfTop.x - width / 2, middleOfTop.y + 0.15f * size, width, 0.7f * size };
}

void Panel::addLabel (const juce::String& text, Place middleOfTop, float size, const juce::String& tint)
{
    const auto width = widthOfLabel (text, size);
    // The layout gets the left end, worked out from the measured width, and no size, while the
    // thumbnail centres the text itself.
    auto& label =
        add ("jControlTextLabel", { middleOfTop.x - width / 2, middleOfTop.y, 0, 0 },
             [=] (Canvas& shown)
             {
                 // The size is that of a line, and the letters are set smaller by 1.21: a label of
                 // 9.6 gets letters of about 7.9.
                 const auto line = setLine (text, "Inter-Bold", size / 1.21f);
                 shown.ink (shown.shape (placeLine (line, middleOfTop.x, middleOfTop.y + 0.8f * size)), colour (tint));
             });
    label.setAttribute ("cTopLabel", text);
    label.setAttribute ("fLabelSize", size);
    label.setAttribute ("colLabel", "ff" + tint);
    label.setAttribute ("bUseInfo1", 1);
}

// Call it once, after everything has been added: it paints the controls onto the canvas, which is
// no clean background afterwards.
void Panel::write (Gallery& gallery, bool isPhoto)
{
    const auto background = view + (isPhoto ? ".jpg" : ".png");
    // The colour is for the places that the canvas leaves open, since a JPEG can't keep them
    // transparent.
    if (isPhoto)
        gallery.photo (background, canvas, juce::Colour (0xff13131b));
    else
        gallery.picture (background, canvas);
    layout.setAttribute ("background", background);
    gallery.text ("gui_" + view + ".xml", layout.toString (juce::XmlElement::TextFormat().withoutHeader()));

    // Must come after the background is saved, or the controls would be in it twice over, once
    // painted and once live.
    for (const auto& paint : things)
        paint (canvas);
    gallery.thumbnail (view + "_thumb.png", canvas);
}

// A stand-alone control that isn't in any device's list. Its limits stay at the defaults of
// Control.
Control moduleSwitch()
{
    Control control;
    control.name = "MODULE_ENABLE";
    control.label = "module";
    control.isInteger = true;
    control.texts = { "Off", "On" };
    return control;
}
