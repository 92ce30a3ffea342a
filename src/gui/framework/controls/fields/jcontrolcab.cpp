/*
 * Draws a cabinet's picture or a speaker cone, lays dots over it where recordings were made, and
 * lets the player choose one. Rendering opens the cabinet named by the first value and reads its
 * places from meta.xml, so the map of places is as new as the last rendering. Painting, hovering
 * and clicking work on that map without opening the cabinet. Moving the mouse sets the hovered
 * number, and a click makes this number the second value and sends it.
 */
#include "gui/framework/controls/fields/jcontrolcab.h"

#include "common/numbers.h"
#include "gui/framework/controls/fields/soundlibrary.h"
#include "gui/framework/lookandfeel/imageoperations.h"
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "gui/framework/skin/controlbuilder.h"
#include "gui/framework/skin/sharedpictures.h"

#include <utility>

namespace
{
/** Where a microphone stood, in percent of the picture. */
juce::Point<double> readPosition (const juce::XmlElement& recording)
{
    const auto read = [] (const juce::String& text) { return readFiniteNumber (text).value_or (0); };
    if (!recording.hasAttribute ("pos"))
        return { read (recording.getStringAttribute ("percent_x")), read (recording.getStringAttribute ("percent_y")) };
    // The vertical part is what follows the last space: 60 in "45 60". Trimming keeps a trailing
    // space from leaving it empty. Text without a space serves for both parts.
    const auto text = recording.getStringAttribute ("pos").trim();
    return { read (text), read (text.fromLastOccurrenceOf (" ", false, false)) };
}

juce::String describeConePlace (juce::Point<double> percent)
{
    struct Ring
    {
        double radius;
        const char* name;
    };
    static constexpr Ring rings[] = {
        { 1, "Cap middle" }, { 14, "Cap" }, { 20, "Cone inner" }, { 29, "Cone middle" }, { 39, "Cone outer" }
    };
    // Both sides are squared, which saves the root. A place at 60, 50 gives 100: more than 1 but
    // not more than 14 * 14 = 196, so it is "Cap". The first ring that fits wins, so the radii
    // must ascend.
    const auto distance = percent.getDistanceSquaredFrom ({ 50, 50 });
    for (const auto& [radius, name] : rings)
        if (distance <= radius * radius)
            return name;
    return "Outside cone";
}

juce::Rectangle<float> circle (juce::Point<float> centre, float diameter)
{
    return juce::Rectangle (diameter, diameter).withCentre (centre);
}
} // namespace

jControlCab::jControlCab()
{
    usesMouseExitEnforcer = false;
    // The second value starts at nowhere, and its range begins there too, so that "no place
    // chosen" is a legal value.
    mappings.resize (2);
    auto& place = mappings[1];
    place.value = nowhere;
    place.isInteger = true;
    place.iMin = nowhere;
    place.iMax = 1000000;
}

juce::Image jControlCab::loadShared (const char* name) const
{
    return getArchive() != nullptr ? loadSharedImage (*getArchive(), name) : juce::Image();
}

void jControlCab::setLook (const Look& newLook)
{
    shown = newLook;
    invalidate();
}

void jControlCab::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    // The places depend on the cabinet and on the control's size, so they are read anew each time.
    // Without a cabinet none remain.
    places.clear();

    const auto name = getValue (getMapName());
    if (const auto cabinet =
            name.isString() ? openLibraryItem (shown.library, name, cabinetLibrary::Kind::cabinet) : nullptr)
    {
        cabinet->setScale (getGuiScaling (this));
        const auto* const skin = shown.showsCabinet ? cabinet.get() : getArchive();
        auto area = getLocalBounds();
        if (const auto picture = skin != nullptr
                                     ? loadFittedImage (*skin, shown.showsCabinet ? "cab" : "generic_speaker_cone.png",
                                                        getWidth(), getHeight())
                                     : juce::Image();
            picture.isValid())
        {
            // The percentages count from the picture's edges, not the control's. A picture of 100
            // x 100 in a control of 200 x 100 begins at x = 50, so 25 percent lies at 75. Without
            // a picture the whole control is the area.
            area = area.withSizeKeepingCentre (picture.getWidth(), picture.getHeight());
            pasteImage (controlImage, picture, area);
        }
        readPlaces (*cabinet, area.toFloat());
    }
    // Another cabinet may lack the number that was under the mouse.
    if (places.count (hovered) == 0)
        hovered = nowhere;
    if (shown.hasGlass)
        renderWithBackground (controlImage);
}

void jControlCab::readPlaces (const jSimpleArchive& cabinet, juce::Rectangle<float> picture)
{
    const auto meta = cabinet.loadXml ("meta.xml", true);
    if (meta == nullptr)
        return;
    for (const auto* recording : meta->getChildWithTagNameIterator ("recording"))
    {
        const auto percent = readPosition (*recording);
        auto description = shown.showsCabinet ? juce::String() : describeConePlace (percent);
        if (const auto inches = getNumberAttribute (*recording, "distance", 0); inches > 0)
            description << " (" << juce::String (inches, 1) << " inches from grill)";
        // The number is the key, so of two recordings with the same number the later one stays.
        places[recording->getIntAttribute ("number", nowhere)] = {
            picture.getRelativePoint (percent.x * 0.01, percent.y * 0.01), description
        };
    }
}

void jControlCab::paintOverlay (juce::Graphics& g)
{
    if (!shown.showsPositions)
        return;

    const auto scale = (float) getGuiScaling (this);
    for (const auto& [number, place] : places)
    {
        const bool isChosen = number == getChosen();
        g.setColour (juce::Colours::white.withAlpha (isChosen ? 0.8f : 0.47f));
        g.fillEllipse (circle (place.position, 6 * scale));
        if (isChosen)
        {
            // Loaded when a chosen place is first painted, and kept for later paints.
            if (!dot.isValid())
                dot = loadShared ("selected_dot.png");
            const auto corner = place.position.toInt() - dot.getBounds().getCentre();
            // Images are drawn with the opacity of the current colour, which is still the dot's
            // 0.8 here.
            g.setOpacity (1.0f);
            g.drawImageAt (dot, corner.x, corner.y);
        }
        if (isChosen || number == hovered)
        {
            g.setColour (findColour (lookAndFeelCorvane::accentColourId));
            g.drawEllipse (circle (place.position, 8.6f * scale), 1.5f * scale);
        }
    }
}

// The mouse
int jControlCab::findPlace (juce::Point<int> mousePosition) const
{
    // The reach is 9 pixels before the GUI scale, 18 at a scale of 2, and so wider than the dot
    // itself. At equal distances the lower number wins, because the map is sorted and only a
    // smaller distance replaces the find.
    auto nearest = (float) (9 * getGuiScaling (const_cast<jControlCab*> (this)));
    auto found = nowhere;
    for (const auto& [number, place] : places)
        if (const auto distance = place.position.getDistanceFrom (mousePosition.toFloat()); distance < nearest)
        {
            nearest = distance;
            found = number;
        }
    return found;
}

void jControlCab::setHovered (int number)
{
    if (number != std::exchange (hovered, number))
        repaint();
}

void jControlCab::onMouseMove (const juce::MouseEvent& event)
{
    if (!shown.showsPositions)
        return;
    // This goes first, since showPositionInfo takes its place from the hovered number.
    setHovered (findPlace (event.getPosition()));
    showPositionInfo (event.getPosition());
}

void jControlCab::onMouseExit (const juce::MouseEvent&) { setHovered (nowhere); }

void jControlCab::showPositionInfo (juce::Point<int> mousePosition)
{
    const auto place = places.find (hovered);
    if (place == places.end())
        deleteBubble();
    else
        showHelpBubble ((hovered == getChosen() ? "Currently selected recording position:\n"
                                                : "Click to select recording position:\n") +
                            place->second.description,
                        mousePosition);
}

void jControlCab::onMouseDown (const juce::MouseEvent& event)
{
    // The place is the one found by the last mouse move. Without a name for the second value there
    // is nothing to send a choice to, so the panel gets the click.
    if (hovered == nowhere || getMapName (1).isEmpty())
    {
        // A click beside the dots is one on the panel.
        if (auto* parent = getParentComponent())
            parent->mouseDown (event.getEventRelativeTo (parent));
        return;
    }
    getMapping (1).value = hovered;
    repaint();
    // The chosen number now equals the hovered one, so the renewed tip says "Currently selected".
    if (sendValue (true, 1))
        showPositionInfo (event.getPosition());
}

// Skins
jControl* buildCab (ControlBuilder& skin)
{
    auto& cabinet = skin.add<jControlCab>();
    cabinet.setLook ({ .library = getLibraryName (skin),
                       .showsCabinet = skin.getFlag ("bUseInfo1", false),
                       .showsPositions = skin.getFlag ("bUseInfo2", false),
                       .hasGlass = skin.getFlag ("bGlassyHighlight", false) });
    // An interval that has already been set stays as it is.
    if (cabinet.getRefreshInterval() == 0) // cabinets and places are also chosen elsewhere
        cabinet.setRefreshInterval (100);
    cabinet.setBounds (skin.getBounds (100, 100));
    return &cabinet;
}
