/*
 * Turns the attributes of one skin element into values, and the names among them into pictures and
 * typefaces. Everything is read when asked for, with a fallback for what is missing, and nothing
 * is kept here. Only applyLabelColourOverride writes: it changes the element itself, so that
 * whoever reads the colour later gets the new one.
 */
#include "gui/framework/skin/controlbuilder.h"

#include "gui/framework/skin/sharedpictures.h"

juce::String ControlBuilder::getText (const char* attribute, const juce::String& fallback) const
{
    return xml.getStringAttribute (attribute, fallback);
}

juce::StringArray ControlBuilder::getLines (const char* attribute) const
{
    return juce::StringArray::fromLines (getText (attribute));
}

int ControlBuilder::getInt (const char* attribute, int fallback) const
{
    return xml.getIntAttribute (attribute, fallback);
}

double ControlBuilder::getNumber (const char* attribute, double fallback) const
{
    return getNumberAttribute (xml, attribute, fallback);
}

bool ControlBuilder::getFlag (const char* attribute, bool fallback) const
{
    return xml.getBoolAttribute (attribute, fallback);
}

juce::Colour ControlBuilder::getColour (const char* attribute, const juce::String& fallback) const
{
    return juce::Colour::fromString (getText (attribute, fallback));
}

juce::Point<int> ControlBuilder::getPosition() const { return { getInt ("x", 0), getInt ("y", 0) }; }

juce::Rectangle<int> ControlBuilder::getBounds (int defaultWidth, int defaultHeight) const
{
    const auto scale = archive != nullptr ? archive->getScale() : 1.0; // the archive has scaled what the skin says
    // Only the defaults need scaling: at a scale of 1.5 a default of 40 becomes 60, while a "cx"
    // of 60 is taken as it stands.
    return { getInt ("x", 0), getInt ("y", 0), getInt ("cx", (int) (defaultWidth * scale)),
             getInt ("cy", (int) (defaultHeight * scale)) };
}

juce::Rectangle<int> ControlBuilder::getBoundsOrSize (int pictureWidth, int pictureHeight) const
{
    const auto bounds = getBounds();
    // Each side is judged alone: "cx" 0 and "cy" 30 with a picture of 64 by 64 give 64 by 30.
    // Negative sizes count as missing, too.
    return bounds.withSize (bounds.getWidth() > 0 ? bounds.getWidth() : pictureWidth,
                            bounds.getHeight() > 0 ? bounds.getHeight() : pictureHeight);
}

juce::Image ControlBuilder::loadImage (const juce::String& name, double extraScale) const
{
    return archive != nullptr && name.isNotEmpty() ? loadSharedImage (*archive, name, extraScale) : juce::Image();
}

double ControlBuilder::getBackgroundScale() const { return getNumber ("bgscale", 100.0) / 100.0; }

std::optional<Filmstrip> ControlBuilder::loadFilmstrip (const juce::String& name, double extraScale) const
{
    if (archive == nullptr || name.isEmpty())
        return {};
    return loadSharedFilmstrip (*archive, name, extraScale);
}

juce::String ControlBuilder::getPerspectiveLetter (int leastPanelWidth) const
{
    // The panel must have its width before its controls are built, or the letter comes out wrong.
    const auto width = panel.getWidth();
    if (!panel.isInPerspective() || width < leastPanelWidth)
        return "_E";
    const auto centre = getInt ("x", 0) + getInt ("cx", 0) / 2;
    // On a panel 1000 wide, "x" 430 and "cx" 40 have their centre at 450, in tenth 4, which gives
    // "_F". The limits catch controls that lie beyond the edges, and a panel narrower than 10
    // would otherwise divide by zero.
    const auto tenth = juce::jlimit (0, 9, centre / std::max (1, width / 10));
    return "_" + juce::String::charToString ((juce::juce_wchar) ('J' - tenth));
}

juce::Typeface::Ptr ControlBuilder::loadTypeface (bool isBold) const
{
    return panel.loadTypeface (getText ("typeface"), isBold, archive);
}

void ControlBuilder::applyLabelColourOverride()
{
    const auto colour = panel.getLabelColourOverride();
    // A transparent colour means that the owner chose none. Otherwise ff00ff00 over a "colLabel"
    // of 80ffffff gives 8000ff00; without a "colLabel" the text becomes opaque.
    if (!colour.isTransparent())
        xml.setAttribute ("colLabel", colour.withAlpha (getColour ("colLabel", "ff000000").getAlpha()).toString());
}
