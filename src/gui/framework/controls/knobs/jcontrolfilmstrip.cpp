/*
 * Turns drags, clicks and the wheel into values and draws the matching frame over a tinted scale
 * with labels. A press starts a timer, whose ticks gather the mouse movement and turn the knob
 * through dragStep, so that a knob can run on after the release. Knobs move along a position from
 * 0 to 1, while switches keep a fractional step and send its rounded value. New values go out
 * through store, and as the listener may delete the control, callers must check for that before
 * they touch a member again.
 */
#include "gui/framework/controls/knobs/jcontrolfilmstrip.h"

#include "gui/framework/controls/knobs/filmstripframes.h"
#include "gui/framework/lookandfeel/imageoperations.h"
#include "gui/framework/skin/controlbuilder.h"
#include "gui/framework/skin/sharedpictures.h"

#include <cmath>

namespace
{
constexpr int dragTimer = 436;
constexpr int tickMs = 10;
// Ten ticks: the longest time a knob runs on after the release, and also the most ticks made up
// for at once.
constexpr int ticksAfterRelease = 100 / tickMs;

/** How much of its speed the knob keeps from tick to tick. */
constexpr double momentum = 0.69;

/** The tint of a knob is the colour of the panel around it. */
juce::Colour getMeanColour (const juce::Image& panel, juce::Rectangle<int> knob)
{
    if (!panel.isValid())
        return {};
    int red = 0, green = 0, blue = 0;
    for (const double y : { 0.25, 0.75 })
        for (const double x : { 0.25, 0.75 })
        {
            // Four points stand for the whole area, a quarter and three quarters along each side.
            // On a knob of 40 by 40 they lie 10 and 30 pixels in.
            const auto colour = panel.getPixelAt (knob.getX() + (int) (x * knob.getWidth()),
                                                  knob.getY() + (int) (y * knob.getHeight()));
            red += colour.getRed();
            green += colour.getGreen();
            blue += colour.getBlue();
        }
    return { (juce::uint8) (red / 4), (juce::uint8) (green / 4), (juce::uint8) (blue / 4) };
}
} // namespace

jControlFilmstrip::jControlFilmstrip() = default;

// What it looks like
void jControlFilmstrip::setFilmstrip (const Filmstrip& newFrames, bool shouldBeTintable)
{
    frames = newFrames;
    applyHueModifiers (frames.image);
    isTintable = shouldBeTintable;
    // Emptied, not recoloured: getFrames makes the tinted strip when it is next asked for.
    tintedFrames = {};
    invalidate();
}

void jControlFilmstrip::setTintColour (juce::Colour colour)
{
    tintColour = colour;
    tintedFrames = {};
    invalidate();
}

void jControlFilmstrip::setReversed (bool shouldBeReversed)
{
    isReversed = shouldBeReversed;
    invalidate();
}

void jControlFilmstrip::setBackgroundImage (const juce::Image& image, double sizePercent)
{
    plainBackground = image;
    backgroundSize = sizePercent / 100.0;
    rebuildImages();
    invalidate();
}

void jControlFilmstrip::rebuildImages()
{
    const auto colouredScale = [this]
    {
        // JUCE images share their pixels when copied, so the full size needs a real copy, or the
        // tint would colour plainBackground and spoil the next rebuild.
        auto scale =
            backgroundSize == 1.0 ? plainBackground.createCopy() : scaleImage (plainBackground, backgroundSize);
        tintImage (scale, labelColour);
        return scale;
    };
    // The key has to name whatever the result depends on besides the picture, which is the size
    // and the label colour. Without the colour, knobs with different labels could get the same
    // scale.
    background = deriveSharedImage (
        plainBackground, "scale " + juce::String (backgroundSize) + " " + labelColour.toString(), colouredScale);
    topLabel = drawLabel (properties.cTopLabel);
    bottomLabel = drawLabel (properties.cBottomLabel);
}

juce::Image jControlFilmstrip::drawLabel (const juce::String& text) const
{
    // Without a width there is no canvas to draw on, so the bounds must be set before the images
    // are built.
    if (text.isEmpty() || getWidth() == 0 || !hasFont)
        return {};
    // Drawn at double size and then halved. A control 60 wide with a font 12 high gets a canvas of
    // 120 by 24.
    auto label = createBlankImage (2 * getWidth(), (int) std::ceil (2 * font.getHeight()));
    juce::Graphics g (label);
    g.setFont (font.withHeight (2 * font.getHeight()));
    g.setColour (labelColour);
    g.drawFittedText (text, label.getBounds(), juce::Justification::centred, 1, 0.6f);
    return scaleImage (label, 0.5);
}

const Filmstrip& jControlFilmstrip::getFrames()
{
    if (!isTintable)
        return frames;
    // Made once and kept until the frames or the tint change. Without valid frames the empty strip
    // is answered, which the drawing and the hit test both accept.
    if (!tintedFrames.image.isValid() && frames.image.isValid())
    {
        tintedFrames = frames;
        tintedFrames.image = colouriseWithMask (frames.image, tintColour);
    }
    return tintedFrames;
}

void jControlFilmstrip::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    {
        // The braces end this Graphics before the frame is mixed into the same image below.
        juce::Graphics g (controlImage);
        const auto place = getLocalBounds();
        g.setOpacity (labelColour.getFloatAlpha());
        if (background.isValid())
            g.drawImageAt (background, (place.getWidth() - background.getWidth()) / 2,
                           (place.getHeight() - background.getHeight()) / 2);
        g.setOpacity (1.0f);
        if (topLabel.isValid())
            g.drawImageAt (topLabel, (place.getWidth() - topLabel.getWidth()) / 2, 0);
        if (bottomLabel.isValid())
            g.drawImageAt (bottomLabel, (place.getWidth() - bottomLabel.getWidth()) / 2,
                           place.getHeight() - bottomLabel.getHeight());
    }

    const auto& strip = getFrames();
    const auto position = getKnobPosition();
    // With 61 frames a position of 0.25 shows frame 15, reversed frame 45. The index kept here
    // serves the hit test.
    frame = drawFilmstripFrame (controlImage, strip,
                                std::max (0, strip.frameCount - 1) * (isReversed ? 1 - position : position),
                                getFramePlace());
}

/** Labels may make the control larger than its knob, which stays in the middle. */
juce::Point<int> jControlFilmstrip::getFramePlace() const
{
    return { (getWidth() - frames.frameWidth) / 2, (getHeight() - frames.frameHeight) / 2 };
}

// A knob answers its place on the even way, with the skew of the value undone. A switch mixes two
// thirds of the rounded step with one third of the exact one: on a range of 0 to 2, step 0.4 shows
// at about 0.07 and 0.6 at about 0.43, so it jumps where it snaps over.
double jControlFilmstrip::getKnobPosition() const
{
    const auto& mapping = getMapping();
    if (!mapping.isInteger)
        return applyInverseLogSkew (getNormalisedValue(), mapping.fLog);
    if (mapping.iMax == mapping.iMin)
        return 0;
    // Between two positions a switch leans towards the hand, and stands mostly where it snapped in.
    return 2.0 / 3.0 * getNormalisedIntValue (juce::roundToInt (exactStep)) +
           1.0 / 3.0 * getNormalisedIntValue (exactStep);
}

// With fHoverEmphasis the whole control can be touched. Otherwise the point is moved into the
// frame's own coordinates and must meet a solid pixel.
bool jControlFilmstrip::hitTest (int x, int y)
{
    const auto& strip = getFrames();
    return strip.image.isValid() && (properties.fHoverEmphasis > 0.01 ||
                                     isFilmstripFrameSolidAt (strip, frame, juce::Point (x, y) - getFramePlace()));
}

// How it moves
ControlType jControlFilmstrip::getAutomationType() const
{
    return getMapping().isInteger || getMapping().value.isInt() ? ControlType::positions : ControlType::continuous;
}

// Takes over a switch position set from elsewhere. During a drag it must not, or the part of a
// step gathered so far would be lost and slow movements would get nowhere.
void jControlFilmstrip::valueChanged()
{
    // What the listener answers while the player drags is a position that he has left.
    if (getMapping().isInteger && !(isLeftButtonDown && isTimerRunning (dragTimer)))
        exactStep = getMapping().value;
}

/** Tells a new value. False when this control is gone. */
bool jControlFilmstrip::store (const juce::var& value)
{
    setValue (getMapName(), value);
    // After false no member may be used, so the tip is left alone.
    if (!sendValue())
        return false;
    refreshTip();
    return true;
}

void jControlFilmstrip::onMouseDown (const juce::MouseEvent& event)
{
    showTipNow();
    if (stepsOnClick)
    {
        const auto& mapping = getMapping();
        // On a range of 0 to 3, position 3 gives 4, which is past the end and goes back to 0.
        const int next = (int) mapping.value + 1;
        if (store (next > mapping.iMax ? mapping.iMin : next))
            showTip();
    }
    else if (event.mods.isLeftButtonDown())
    {
        dragAnchor = event.getPosition();
        ticksLeft = ticksAfterRelease;
        // Starts the clock with the press, so that the first tick doesn't make up for the time
        // before it.
        lastTickMs = juce::Time::getMillisecondCounterHiRes();
        startTimer (dragTimer, tickMs);
    }
}

/** What the hand did since the last tick counts, too: on a busy machine it may be all. */
void jControlFilmstrip::onMouseUp (const juce::MouseEvent&)
{
    // Passes true although the button is up, or dragStep would drop the last movement. The timer
    // runs on and ends the turn.
    if (isTimerRunning (dragTimer))
        dragStep (true, 1);
}

void jControlFilmstrip::onTimer (int timerId)
{
    if (timerId != dragTimer)
        return;
    // Ticks that a busy machine missed are made up for, or the knob would fall behind the hand.
    const auto now = juce::Time::getMillisecondCounterHiRes();
    // After 47 ms five ticks are counted. At least one counts even when the timer is early.
    const int ticks = juce::jlimit (1, ticksAfterRelease, juce::roundToInt ((now - lastTickMs) / tickMs));
    lastTickMs = now;

    // dragStep sends values and doesn't tell whether the control survived, so this pointer has to.
    const SafePointer stillHere (this);
    dragStep (isLeftButtonDown, ticks);
    if (stillHere == nullptr)
        return;

    // Stays full while the button is held and runs down after the release.
    ticksLeft = isLeftButtonDown ? ticksAfterRelease : ticksLeft - ticks;
    if (isLeftButtonDown)
        return;
    // A switch doesn't run on: it settles on the position last stored, and its zero velocity stops
    // the timer below.
    if (getMapping().isInteger)
    {
        velocity = 0;
        exactStep = getMapping().value;
        invalidate();
    }
    if (ticksLeft <= 0 || std::abs (velocity) < 0.001)
    {
        velocity = 0;
        stopTimer (dragTimer);
    }
}

// Takes the way since the last call and moves the anchor along, so that no pixel counts twice. A
// control more than 2 pixels wider than high is dragged sideways, others upwards. At a sensitivity
// of 1, 10 pixels make a movement of 0.1 before shift and fMovedOnScreenCoeff.
void jControlFilmstrip::dragStep (bool isHeld, int ticks)
{
    const auto way = lastMousePosition - dragAnchor;
    dragAnchor = lastMousePosition;
    const int pixels = getWidth() > getHeight() + 2 ? way.x : -way.y;
    auto movement = pixels * (isReversed ? -1 : 1) * sensitivity * 0.01;

    const auto& mapping = getMapping();
    // Makes the way per position the same on every range: 20 pixels at a sensitivity of 1, whether
    // there are 3 positions or 30. The lower limit of 1 keeps an empty range from dividing by
    // zero.
    if (mapping.isInteger)
        movement *= 5.0 / std::max (std::abs (mapping.iMax - mapping.iMin), 1);
    movement = isHeld ? movement * (isShiftHeld ? 0.05 : 1.0) * properties.fMovedOnScreenCoeff : 0.0;

    if (mapping.isInteger)
    {
        turnSteps (movement);
        return;
    }
    constexpr double kept = 0.9 * momentum;
    double turned = 0;
    // The movement counts in the first tick alone, later ones just carry the speed on. Held, a
    // movement of 0.1 from rest turns the knob by 0.041, then by about 0.025. Released, the speed
    // falls faster: 0.05 becomes 0.019, then 0.007.
    for (; ticks > 0; --ticks, movement = 0)
        turned += velocity = isHeld ? (1.1 - momentum) * movement + velocity * kept : velocity * kept * kept;
    // A knob held still would otherwise send its value with each tick.
    if (std::abs (turned) > 1e-6)
        turn (turned);
}

// Adds to the position and not to the value, so that a logarithmic knob turns evenly. Both ends
// stop it.
bool jControlFilmstrip::turn (double movement)
{
    const auto skew = getMapping().fLog;
    const auto position = juce::jlimit (0.0, 1.0, applyInverseLogSkew (getNormalisedValue(), skew) + movement);
    return store (denormaliseValue (applyLogSkew (position, skew)));
}

// Gathers parts of a step and sends a value when the rounded step changes. On a range of 0 to 4, a
// movement of 0.05 takes step 1.4 to 1.6, which sends 2. True also when there was nothing to send.
bool jControlFilmstrip::turnSteps (double movement)
{
    if (movement == 0)
        return true;
    exactStep = denormaliseIntValue (juce::jlimit (0.0, 1.0, getNormalisedIntValue (exactStep) + movement));
    invalidate();
    const int step = juce::roundToInt (exactStep);
    return step == (int) getMapping().value || store (step);
}

void jControlFilmstrip::onMouseDoubleClick (const juce::MouseEvent&)
{
    if (getMapping().isInteger)
        return;
    // A knob still running on would drift away from the value set here.
    stopTimer (dragTimer);
    velocity = 0;
    // The middle of the way, which on a logarithmic knob isn't the middle of the values.
    if (store (denormaliseValue (applyLogSkew (0.5, getMapping().fLog))))
        showTip();
}

void jControlFilmstrip::onMouseWheel (const juce::MouseEvent&, float, float delta)
{
    stopTimer (dragTimer);
    velocity = 0;
    if (delta == 0.0f)
        return;
    if (isReversed)
        delta = -delta;
    // A switch goes one position per event, however far the wheel turned. A knob takes a third of
    // the delta: 0.5 turns it by 0.165, with shift by 0.025.
    const bool isStillHere = getMapping().isInteger ? store ((int) getMapping().value + (delta > 0 ? 1 : -1))
                                                    : turn (delta * (isShiftHeld ? 0.05 : 0.33));
    if (isStillHere)
        showTip();
}

// Skins
jControl* buildFilmstrip (ControlBuilder& skin)
{
    // bUseInfo1 stands in for a missing bBoldFont, and one that is there wins. This must come
    // before the typeface is loaded below.
    if (skin.xml.hasAttribute ("bUseInfo1") && !skin.xml.hasAttribute ("bBoldFont"))
        skin.xml.setAttribute ("bBoldFont", skin.getText ("bUseInfo1"));

    const auto wanted = skin.getText ("filmstrip_p");
    auto name = wanted, backgroundName = skin.getText ("bg");
    const auto& swap = skin.panel.knobs; // the player may have chosen other knobs
    // Both names must be set for a swap. A replacement without a background keeps the skin's own.
    if (swap.source.isNotEmpty() && swap.replacement.isNotEmpty() && name == swap.source)
    {
        name = swap.replacement;
        if (swap.background.isNotEmpty())
            backgroundName = swap.background;
    }
    if (name.isEmpty())
        return nullptr;
    if (backgroundName.isNotEmpty() && !backgroundName.endsWithIgnoreCase (".png"))
        backgroundName << ".png";

    const auto scale = skin.getNumber ("fImageScaling", 1.0);
    const auto letter = skin.getPerspectiveLetter ((int) (285 * getGuiScaling (&skin.panel)));
    auto frames = skin.loadFilmstrip (name + letter + ".r.filmstrip", scale);
    if (!frames)
        frames = skin.loadFilmstrip (name + "_E.r.filmstrip", scale);
    if (!frames)
        return nullptr;

    skin.applyLabelColourOverride();
    auto& knob = skin.add<jControlFilmstrip>();
    knob.setTipLogarithmic (skin.getFlag ("bFloatTooltipIsLog", true));
    knob.setClickSteps (skin.getFlag ("bClickToActivate", false));
    knob.setSensitivity (juce::jlimit (0.1, 10.0, skin.getNumber ("fSensitivity", 1.0)));

    const auto drawnScale = scale * getGuiScaling (&skin.panel);
    const auto bounds = skin.getBoundsOrSize (frames->frameWidth, frames->frameHeight);
    // Must come before the background, since labels are drawn to the control's width.
    knob.setBounds (bounds);
    knob.setFilmstrip (*frames, skin.getFlag ("bUseInfo3", false));
    auto around = skin.loadImage (backgroundName, scale);
    // To fit, its width may differ from the frame's by one plain pixel: at a drawn scale of 1.5, a
    // frame of 90 takes pictures from 89 to 91 wide.
    if (wanted == swap.source && swap.replacement.isEmpty()) // its own knobs wear another scale, too, where that fits
        if (const auto chosen = skin.loadImage (swap.background, scale);
            std::abs (chosen.getWidth() - frames->frameWidth) <= drawnScale)
            around = chosen;
    knob.setBackgroundImage (around, 100.0 * skin.getBackgroundScale());
    knob.setTintColour (getMeanColour (skin.panel.getBackgroundImage(),
                                       { bounds.getX(), bounds.getY(), frames->frameWidth, frames->frameHeight }));
    knob.setTypeface (skin.loadTypeface (skin.getFlag ("bBoldFont", false)));

    // Compares knobs without their scale: 96 pixels drawn at 1.5 count as 64. The name kept is the
    // one in the skin, even when another knob was swapped in, and among equals the first stays.
    const int plainWidth = drawnScale > 0 ? juce::roundToInt (frames->frameWidth / drawnScale) : frames->frameWidth;
    if (plainWidth > skin.panel.biggestKnob.width)
        skin.panel.biggestKnob = { plainWidth, wanted };
    return &knob;
}
