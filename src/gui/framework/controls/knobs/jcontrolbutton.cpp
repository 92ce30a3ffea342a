/*
 * Draws push buttons from a filmstrip, and builds these and the text buttons from a skin. Drawing
 * picks a frame from the button's state and keeps its index, by which the hit test later looks for
 * solid pixels. Both builders share the reading of the button's mode.
 */
#include "gui/framework/controls/knobs/jcontrolbutton.h"

#include "gui/framework/controls/knobs/filmstripframes.h"
#include "gui/framework/controls/knobs/jcontrolbuttontext.h"
#include "gui/framework/skin/controlbuilder.h"

void jControlButton::setFilmstrip (const Filmstrip& newFrames)
{
    frames = newFrames;
    applyHueModifiers (frames.image);
    invalidate();
}

bool jControlButton::hitTest (int x, int y) { return isAlwaysHit || isFilmstripFrameSolidAt (frames, frame, { x, y }); }

void jControlButton::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    // Three frames mean 0 for off, 1 under the mouse and 2 for on. A strip of two goes from 0 to 1
    // and shows nothing special under the mouse.
    frame = isOn() ? frames.frameCount - 1 : isUnderMouse() && frames.frameCount == 3 ? 1 : 0;
    drawFilmstripFrame (controlImage, frames, frame);
    wasDrawn();
}

// Skins
namespace
{
void applyButtonSkin (ControlBuilder& skin, PushButton& button)
{
    auto mode = skin.getText ("cTopLabel");
    // A text in cTopLabel names the mode itself. Without one bToggle comes first and is on by
    // default, so a group button needs it switched off.
    if (mode.isEmpty())
        mode = skin.getFlag ("bToggle", true)      ? "Toggle"
               : skin.getFlag ("bUseInfo3", false) ? "Group button"
                                                   : "Momentary";
    button.setMode (mode);
    button.setMomentaryValue (skin.getInt ("iMomentaryButtonValue", 1));
    button.setRefreshesFollowersOnly (skin.getFlag ("bForceSiblingRefresh", false));
}

std::optional<Filmstrip> loadButton (ControlBuilder& skin, const juce::String& name)
{
    const auto getFile = [&name] (const juce::String& letter) { return name + letter + ".b.filmstrip"; };
    auto wanted = getFile (skin.getPerspectiveLetter (385));
    // Tries _A to _I while the wanted file is missing. The first one found becomes the wanted one,
    // which ends the loop.
    for (juce::juce_wchar letter = 'A'; letter <= 'I' && !skin.archive->fileExists (wanted); ++letter)
        if (const auto other = getFile ("_" + juce::String::charToString (letter)); skin.archive->fileExists (other))
            wanted = other;
    auto frames = skin.loadFilmstrip (wanted);
    // The last resort, also for a file that exists but can't be loaded.
    return frames ? frames : skin.loadFilmstrip (getFile ("_E"));
}
} // namespace

jControl* buildButton (ControlBuilder& skin)
{
    const auto name = skin.getText ("filmstrip_p");
    // loadButton uses the archive without a test, so null has to end here.
    if (name.isEmpty() || skin.archive == nullptr)
        return nullptr;
    const auto frames = loadButton (skin, name);
    if (!frames)
        return nullptr;

    // Added after the last early return, so that a missing strip leaves no empty button behind.
    auto& button = skin.add<jControlButton>();
    button.setAlwaysHit (skin.getFlag ("bUseInfo1", false));
    button.setFilmstrip (*frames);
    applyButtonSkin (skin, button);
    button.setBounds (skin.getBoundsOrSize (frames->frameWidth, frames->frameHeight));
    return &button;
}

jControl* buildButtonText (ControlBuilder& skin)
{
    auto& button = skin.add<jControlButtonText>();
    textproperties_jcontrol style;
    style.text = skin.getText ("cBottomLabel", "Text Button");
    style.height = skin.getNumber ("fLabelSize", 12.0);
    style.horizontalScale = skin.getNumber ("fLabelSizeHorizScale", 1.0);
    style.colour = skin.getColour ("colLabel", "ff000000");
    style.typeface = skin.loadTypeface (skin.getFlag ("bUseInfo1", false));
    // Unlike the filmstrip button, this one can be built without an archive, in plain size.
    style.guiScale = skin.archive != nullptr ? skin.archive->getScale() : 1.0;
    button.setText (style);
    button.setFrameStyle ((float) skin.getNumber ("fAmount", 2.0), (float) skin.getNumber ("fAmount2", 5.0));
    applyButtonSkin (skin, button);
    // The size may come last, because the text is drawn at the first rendering and not by the
    // setters.
    button.setBounds (skin.getBounds (64, 24));
    return &button;
}
