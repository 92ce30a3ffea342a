#pragma once

#include "paint/canvas.h"
#include "paint/device.h"
#include "paint/gallery.h"

struct TreadLook;

/** The front of a module: what is painted for good, and the controls on it, placed by their middle. */
class Panel
{
public:
    /** The name tells the view: "pedal" or "rack". */
    Panel (const juce::String& view, int width, int height);

    Canvas canvas; ///< the background

    /** Lamps come first in a layout: they paint what lies behind them. */
    void addLamp (Place centre, const juce::String& colour, bool isJewel, const juce::String& control, int litAt = 1);

    void addKnob (const Control& control, Place centre, int width, const juce::String& look, const juce::String& scale,
                  const juce::String& colour);
    void addTreadle (const Control& control, Place centre, const TreadLook& tread);
    void addSwitch (const Control& control, Place centre);
    void addFootswitch (const Control& control, Place centre, const juce::String& look);

    /** All displays of a device, side by side in rows. */
    void addDisplays (const Device& device, Area room, int inRow);

    /** The module's own switch: a bat, or a push button that lights up. */
    void addPower (Place centre);
    void addPush (Place centre);

    /** Text in a colour that the player may change. Its size is the height of a line. */
    void addLabel (const juce::String& text, Place middleOfTop, float size, const juce::String& colour);

    /** Any other control; the thumbnail shows it as the function paints it. */
    juce::XmlElement& add (const juce::String& tag, Area area, std::function<void (Canvas&)> paint = {});

    /** Writes the background, the layout and the thumbnail. A photo has no transparent places. */
    void write (Gallery& gallery, bool isPhoto);

private:
    juce::String view;
    juce::XmlElement layout;
    int lamps = 0;
    std::vector<std::function<void (Canvas&)>> things;
};

/** How wide the program writes a text in the bold letters of all skins, and where its letters are. */
float widthOfLabel (const juce::String& text, float size);
Area areaOfLabel (const juce::String& text, Place middleOfTop, float size);

/** The switch that every module has. */
Control moduleSwitch();
