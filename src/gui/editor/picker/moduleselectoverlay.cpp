/*
 * Carries a module over the editor at the mouse and reports to the listener where it was put down.
 * A setup call comes first, as it stores the entry, loads the pictures and starts the timer. Mouse
 * moves, presses and timer ticks then go through carryTo(), which asks the editor for the spot
 * below the mouse and settles the two areas that paint() fills. A press or escape ends it through
 * closeWithResult().
 */
#include "gui/editor/picker/moduleselectoverlay.h"

#include "engine/jcengine/jcengine.h"
#include "gui/editor/picker/moduleunit.h"
#include "gui/editor/title/jtitlegui.h"

namespace
{
// With these numbers the glow is on for five ticks and off for the next five.
constexpr int tickMs = 40, blinkMs = 200;
} // namespace

// The font takes its size from the scale of the pictures, so the pictures must be declared before
// it: at a scale of 2 it is 28 high.
moduleselectoverlay::moduleselectoverlay (jEngineGUI& window, genericlistener* listener, const jSimpleArchive* archive)
    : jpseudomodaldialog (&window, listener, archive, {}), editor (window),
      pictures (archive != nullptr ? *archive : window.getArchive()), font (14.0f * (float) pictures.getScale())
{
    disableDimming();
    setTitleBarAndButtonsHidden (true, true);
    setBounds (getParentArea());
    setMouseCursor (juce::MouseCursor::PointingHandCursor); // JUCE can't read its own dragging hand
}

void moduleselectoverlay::setupInsert (const moduleCatalogueEntry& entry) { setup (entry, false); }
void moduleselectoverlay::setupMove (const moduleCatalogueEntry& entry) { setup (entry, true); }

void moduleselectoverlay::setup (const moduleCatalogueEntry& entry, bool isThereAlready)
{
    // A copy, so the caller's entry needn't live as long as the overlay.
    module = entry;
    refusal = module.name + " can't be placed here.";
    isMoving = isThereAlready;
    const auto load = [this] (bool asPedal)
    {
        const auto picture = loadModuleThumbnail (module, asPedal, pictures);
        return picture.isValid() ? picture : pictures.loadImage ("select_micro_thumb.png");
    };
    // Both are loaded at once, because the mouse can pass from the pedals to a rack view while it
    // carries the module.
    pedalPicture = load (true);
    rackPicture = load (false);

    startTimer (tickMs);
    if (const auto place = getMouseXYRelative(); getLocalBounds().contains (place)) // from the click that chose it
        carryTo (place, false);
}

// Where it would go
bool moduleselectoverlay::canBePlaced() const
{
    // A negative view kind means that no view is below the mouse, for example over the title bar.
    if (spot.viewKind < 0)
        return false;
    return spot.viewKind == jEngineGUI::stomps ? module.hasPedalGui : module.hasRackGui;
}

/** Splits don't go into each other. */
bool moduleselectoverlay::isBetweenModules() const
{
    return !module.name.startsWith ("Splitter ") ||
           editor.getEngine().isSplitBranchStart (editor.getShownChain(), spot.viewKind, spot.index);
}

void moduleselectoverlay::carryTo (juce::Point<int> position, bool scrolls)
{
    // Kept for timerCallback(), which carries the module on from here while the mouse rests.
    mousePosition = position;
    const auto inEditor = editor.getLocalPoint (this, position);
    const bool isOverView = inEditor.y >= editor.getTitleBar()->getBottom();
    spot = isOverView ? editor.findModuleAtPoint (inEditor, scrolls) : jEngineGUI::ModuleSpot();

    // It stays empty where the module can't go. An empty area then goes to paintAnew(), which
    // wipes the glow of the last spot.
    juce::Rectangle<int> marker;
    if (canBePlaced() && isBetweenModules())
        marker = editor.getInsertMarkerBounds (*this, spot.index, false);
    glow = editor.getInsertGlow (marker.getHeight() > marker.getWidth());
    paintAnew (glowArea, marker.isEmpty() ? marker : glow.getBounds().withCentre (marker.getCentre()));

    if (canBePlaced())
        paintAnew (
            moduleArea,
            (spot.viewKind == jEngineGUI::stomps ? pedalPicture : rackPicture).getBounds().withCentre (position));
    else
        paintAnew (moduleArea, juce::Rectangle (font.getStringWidth (refusal) + 20, (int) font.getHeight() + 10)
                                   .withPosition (position + juce::Point (30, 30))
                                   .constrainedWithin (getLocalBounds()));
}

void moduleselectoverlay::paintAnew (juce::Rectangle<int>& area, juce::Rectangle<int> newArea)
{
    // The timer comes here every 40 ms, mostly with the mouse at rest, and nothing needs painting
    // then.
    if (area == newArea)
        return;
    // The old area must be repainted before it is overwritten, or the picture would leave a trail.
    repaint (area);
    area = newArea;
    repaint (area);
}

/** The view goes on scrolling while the mouse rests near its edge, and the rig below may change. */
void moduleselectoverlay::timerCallback()
{
    const auto wasGlowing = blinkTime < blinkMs;
    blinkTime = (blinkTime + tickMs) % (2 * blinkMs);
    // Repaints just when the glow turns on or off, not at each tick.
    if (wasGlowing != (blinkTime < blinkMs))
        repaint (glowArea);
    if (mousePosition)
        carryTo (*mousePosition, true);
}

void moduleselectoverlay::paint (juce::Graphics& g)
{
    if (!mousePosition)
        return;
    if (blinkTime < blinkMs && !glowArea.isEmpty())
        g.drawImageAt (glow, glowArea.getX(), glowArea.getY());
    if (canBePlaced())
        return g.drawImageAt (spot.viewKind == jEngineGUI::stomps ? pedalPicture : rackPicture, moduleArea.getX(),
                              moduleArea.getY());

    g.setColour (juce::Colours::black.withAlpha (0.7f));
    g.fillRoundedRectangle (moduleArea.toFloat(), 4.0f);
    g.setColour (juce::Colours::white);
    g.setFont (font);
    g.drawText (refusal, moduleArea, juce::Justification::centred, false);
}

// The hand
void moduleselectoverlay::mouseMove (const juce::MouseEvent& event) { carryTo (event.getPosition(), false); }

void moduleselectoverlay::mouseExit (const juce::MouseEvent&)
{
    // Without a position the timer carries nothing on and paint() draws nothing, while the emptied
    // areas clear what was there.
    mousePosition.reset();
    paintAnew (glowArea, {});
    paintAnew (moduleArea, {});
}

void moduleselectoverlay::mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    // The overlay covers the view and catches the wheel, so it hands it on.
    editor.forwardWheelToShownView (event, wheel);
}

void moduleselectoverlay::mouseDown (const juce::MouseEvent& event)
{
    // The spot may be out of date, or never set if a finger came without a move, so it is found
    // again before it decides the result.
    carryTo (event.getPosition(), false);
    if (!event.mods.isLeftButtonDown() || !canBePlaced())
        closeWithResult ("Cancel");
    else if (!isBetweenModules())
        closeWithResult ("Done");
    else if (isMoving)
        closeWithResult ("Move module", spot.index, spot.viewKind);
    else
        closeWithResult ("Insert UUID", module.uuid, spot.index, spot.viewKind);
}

bool moduleselectoverlay::keyPressed (const juce::KeyPress& key)
{
    if (key == juce::KeyPress::escapeKey)
        closeWithResult ("Cancel");
    // Takes every key, so that none goes on to the components around it while a module is carried.
    return true;
}
