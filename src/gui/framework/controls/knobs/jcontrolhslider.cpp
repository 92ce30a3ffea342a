/*
 * Draws a fader as a thumb from a filmstrip on a thin line, lying or upright by the same code, and
 * builds both kinds from a skin. The strip sets the control's thickness and, with its length, the
 * travel that the base class needs for dragging. Drawing and hit test both take the thumb's place
 * from that travel, so resized must run after each change of strip or size.
 */
#include "gui/framework/controls/knobs/jcontrolhslider.h"

#include "gui/framework/controls/knobs/filmstripframes.h"
#include "gui/framework/skin/controlbuilder.h"
#include "gui/framework/skin/sharedpictures.h"

void jControlHSlider::setFilmstrip (const Filmstrip& newFrames)
{
    frames = newFrames;
    // The new frames may ask for another thickness and leave another travel.
    resized();
}

void jControlHSlider::setLabel (const textproperties_jcontrol& newLabel)
{
    label = newLabel;
    invalidate();
}

void jControlHSlider::resized()
{
    // Without a strip of its own the fader takes a default one from the archive. If that fails
    // too, the frames stay empty and just the label is drawn.
    if (!frames.image.isValid())
        if (const auto* archive = getArchive())
            frames = loadSharedFilmstrip (*archive, isAcross ? "horizdefaultfader_E.h.filmstrip"
                                                             : "vertdefaultfader_E.v.filmstrip")
                         .value_or (Filmstrip());

    const int thickness = isAcross ? frames.frameHeight : frames.frameWidth;
    // A thumb of 30 by 20 in a lying control of 200 by 50 makes it 200 by 20, with a travel of
    // 170. The nested call finds the thickness right and does the rest, so this one must stop.
    if (thickness > 0 && thickness != (isAcross ? getHeight() : getWidth()))
    {
        setSize (isAcross ? getWidth() : thickness, isAcross ? thickness : getHeight()); // comes back here
        return;
    }
    setTravel (isAcross ? getWidth() - frames.frameWidth : getHeight() - frames.frameHeight);
    jControl::resized();
}

juce::Point<int> jControlHSlider::getThumbPlace() const
{
    // The travel is negative when the control is shorter than its thumb, which then stays at the
    // start.
    const int way = (int) (std::max (0, getTravel()) * getThumbPosition());
    return isAcross ? juce::Point (way, 0) : juce::Point (0, way);
}

void jControlHSlider::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    juce::Graphics g (controlImage);
    if (isAcross && label.text.isNotEmpty())
    {
        const auto letters = label.getFont();
        g.setFont (letters);
        g.setColour (label.colour);
        // The value takes the place of %1 with two decimals: "Level %1" at 0.5 reads "Level 0.50".
        g.drawText (label.text.replace ("%1", juce::String ((double) getMapping().value, 2)), 0, 0, getWidth(),
                    (int) letters.getHeight(), juce::Justification::bottomLeft, false);
    }
    if (!frames.image.isValid())
        return;

    // The line joins the middles of the thumb at both ends of its way. It is drawn first, so the
    // thumb covers it.
    const auto x = (float) (frames.frameWidth / 2), y = (float) (frames.frameHeight / 2);
    g.setColour (juce::Colour (0x99000000));
    g.drawLine (x, y, isAcross ? (float) getWidth() - x : x, isAcross ? y : (float) getHeight() - y, 1.0f);

    // The light changes less on a short way.
    const auto share = isAcross ? 1.0 : juce::jlimit (0.0, 1.0, getTravel() / 70.0);
    // An upright fader with a travel of 35 has a share of 0.5, so of 11 frames it reaches just the
    // sixth, index 5, at the far end.
    frame = drawFilmstripFrame (controlImage, frames, (frames.frameCount - 1) * getThumbPosition() * share,
                                getThumbPlace());
}

// Just the solid part of the thumb takes the mouse, not the line. The frame is the one last drawn.
bool jControlHSlider::hitTest (int x, int y)
{
    return isFilmstripFrameSolidAt (frames, frame, juce::Point (x, y) - getThumbPlace());
}

// Skins
namespace
{
template <typename slider>
jControl* buildSlider (ControlBuilder& skin, const char* extension, bool hasTypeface)
{
    const auto name = skin.getText ("filmstrip_p");
    const auto frames = name.isEmpty()
                            ? std::nullopt
                            : skin.loadFilmstrip (name + skin.getPerspectiveLetter (385) + extension + ".filmstrip");
    // Returns before anything is added, so a missing strip leaves no control behind.
    if (!frames)
        return nullptr;

    auto& made = skin.add<slider>();
    textproperties_jcontrol label;
    label.text = skin.getText ("cTopLabel");
    label.height = skin.getNumber ("fLabelSize", 12.0);
    label.colour = skin.getColour ("colLabel", "ff000000");
    label.guiScale = getGuiScaling (&skin.panel);
    if (hasTypeface)
        label.typeface = skin.loadTypeface (false);
    made.setLabel (label);
    made.setFilmstrip (*frames);
    // setFilmstrip has already worked out a travel from the size before this. The bounds bring the
    // real length, and resized corrects the travel and the thickness.
    made.setBounds (skin.getBoundsOrSize (frames->frameWidth, frames->frameHeight));
    return &made;
}
} // namespace

jControl* buildHSlider (ControlBuilder& skin) { return buildSlider<jControlHSlider> (skin, ".h", true); }
jControl* buildVSlider (ControlBuilder& skin) { return buildSlider<jControlVSlider> (skin, ".v", false); }
