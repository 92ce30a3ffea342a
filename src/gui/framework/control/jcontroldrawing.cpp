/*
 * Keeps a control's picture up to date and shows it. invalidate() and markStale() only set a flag
 * and ask for a repaint; paint() then has renderControl() draw into controlImage and lays glow and
 * overlay over it. Timers drive the rest: they ask the listener for the value, for whether the
 * control is enabled and for a notice, and the answers lead back to a repaint. After each question
 * a control may be gone, so the polls return at once when askListener() says false.
 */
#include "gui/framework/control/jcontrol.h"
#include "gui/framework/dialogs/coveredareas.h"
#include "gui/framework/dialogs/dialogoverlay.h"
#include "gui/framework/lookandfeel/glasspanel.h"
#include "gui/framework/lookandfeel/imageoperations.h"

namespace
{
enum Timers
{
    refreshTimer = 7438,
    notificationTimer = 7439,
    enablementTimer = 7441,
    glowTimer = 7442
};

/** A text may make its control as wide as it likes, but no picture needs to be larger than a screen. */
constexpr int largestSide = 8192;

void brighten (juce::Image& image, double factor)
{
    const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::readWrite);
    for (int y = 0; y < pixels.height; ++y)
        for (int x = 0; x < pixels.width; ++x)
            if (const auto colour = pixels.getPixelColour (x, y); !colour.isTransparent())
                pixels.setPixelColour (x, y, colour.withMultipliedBrightness ((float) factor));
}

/** Draws what lies behind a component, from an ancestor on, into a picture of the component. */
void paintBehind (juce::Graphics& g, juce::Component& component, juce::Component& ancestor)
{
    auto* parent = component.getParentComponent();
    // A component at (30, 20) moves the origin to (-30, -20), so that the parent's pixel behind
    // its corner lands at (0, 0) of the picture.
    g.setOrigin (-component.getPosition());
    if (parent != &ancestor)
    {
        // What lies further out is painted first. The saved state takes back the shift of the
        // recursion before the parent itself paints. The ancestor must really be one, else the
        // climb ends at a null parent.
        const juce::Graphics::ScopedSaveState state (g);
        paintBehind (g, *parent, ancestor);
    }

    parent->paint (g);
    for (auto* sibling : parent->getChildren())
    {
        // Children are ordered from back to front, so whatever comes from here on lies above the
        // component.
        if (sibling == &component)
            break;
        if (!sibling->isVisible() || !sibling->getBounds().intersects (component.getBounds()))
            continue;
        const juce::Graphics::ScopedSaveState state (g);
        g.setOrigin (sibling->getPosition());
        if (g.reduceClipRegion (sibling->getLocalBounds()))
            sibling->paintEntireComponent (g, false);
    }
}
} // namespace

void jControl::invalidate()
{
    isStale = true;
    // Under a dialog only the flag is kept; the next paint, whatever causes it, draws the control
    // anew.
    if (!isCoveredByPseudoModalOverlay (*this))
        repaint (getMovingArea());
}

void jControl::markStale()
{
    isStale = true;
    repaint();
}

void jControl::enablementChanged() { repaint(); }

void jControl::resized()
{
    controlImage = createBlankImage (std::min (getWidth(), largestSide), std::min (getHeight(), largestSide));
    isSized = true;
    invalidate();
}

void jControl::moved()
{
    glassPanel = {};
    invalidate();
}

void jControl::paint (juce::Graphics& g)
{
    if (!isSized)
        return;

    if (isStale)
    {
        // The timer stands still while the picture is drawn and starts afresh afterwards, so the
        // whole interval lies between a drawing and the next question, however long the drawing
        // took.
        stopTimer (refreshTimer);
        renderControl();
        // The emphasis goes into the picture itself: 0.2 multiplies the brightness by 1.2. That is
        // why entering and leaving with the mouse must mark the control stale.
        if (isHovering && properties.fHoverEmphasis >= 0.01)
            brighten (controlImage, 1.0 + properties.fHoverEmphasis);
        setRefreshInterval (refreshInterval);
        isStale = false;
    }
    if (!controlImage.isValid())
        return;

    g.setOpacity (isEnabled() ? 1.0f : (float) fadeCoefficient);
    g.drawImageAt (controlImage, 0, 0);
    paintNotificationGlow (g);
    paintOverlay (g);
}

void jControl::paintNotificationGlow (juce::Graphics& g)
{
    if (notificationText.isEmpty())
    {
        glowPhase = 0;
        return;
    }

    // A thick, faint frame shrinks to a thin, bright one.
    const auto now = juce::Time::currentTimeMillis();
    // One pulse takes about 1274 ms (1 / 0.000785). A long pause counts as 1000 ms at most, and a
    // clock that was set back counts as 0, so the phase never runs backwards.
    glowPhase += (double) juce::jlimit<juce::int64> (0, 1000, now - lastGlowTime) * 0.000785;
    lastGlowTime = now;
    if (glowPhase >= 1)
        glowPhase = 0;

    const auto strength = juce::jlimit (0.0, 1.0, 1.5 * glowPhase * glowPhase);
    const auto thickness = (float) (12 * (1 - glowPhase) + 1);
    // The middle of the line stays 1.5 pixels from the left and top edges at any thickness. At
    // phase 0.5 the line is 7 thick and starts at -2, so it reaches 5 pixels into the control.
    const auto corner = 1.5f - thickness / 2;
    g.setColour (juce::Colours::white.withMultipliedAlpha ((float) (0.5 * strength)));
    g.drawRect (juce::Rectangle<float> (corner, corner, (float) controlImage.getWidth() - 2 + thickness,
                                        (float) controlImage.getHeight() - 2 + thickness),
                thickness);
}

void jControl::setRefreshInterval (int milliseconds)
{
    refreshInterval = std::max (0, milliseconds);
    if (refreshInterval > 0)
        startTimer (refreshTimer, refreshInterval);
    else
        stopTimer (refreshTimer);
}

void jControl::setEnablement (const juce::String& mapName, int requiredValue, double newFadeCoefficient)
{
    enablementMapName = mapName;
    // Only the asking ends here: the control stays as enabled and as visible as the last answer
    // left it.
    if (mapName.isEmpty())
    {
        stopTimer (enablementTimer);
        return;
    }
    enablementValue = requiredValue;
    fadeCoefficient = newFadeCoefficient;
    startTimer (enablementTimer, 333);
}

void jControl::setNotificationMapName (const juce::String& mapName)
{
    notificationMapName = mapName;
    // The glow timer needs no stop here. It finds the empty text at its next tick and ends itself.
    notificationText.clear();
    if (mapName.isEmpty())
        stopTimer (notificationTimer);
    else
        startTimer (notificationTimer, 900);
}

/** Whether the player can see it. Component::isShowing() asks the X server each time, which is dear for all the
   controls that look several times a second. */
static bool isSeen (const juce::Component& component)
{
    for (const auto* part = &component; part != nullptr; part = part->getParentComponent())
        if (!part->isVisible())
            return false;

    // These are shared by all controls, so those of one window cause one question in about 200 ms.
    // The pointer is only compared, never followed, since that window may be gone. The unsigned
    // difference stays right when the counter wraps.
    static const juce::ComponentPeer* asked = nullptr;
    static juce::uint32 lastTime = 0;
    static bool isMinimised = false;
    const auto* const window = component.getPeer();
    if (const auto now = juce::Time::getMillisecondCounter(); window != asked || now - lastTime > 200)
    {
        asked = window;
        lastTime = now;
        isMinimised = window == nullptr || window->isMinimised();
    }
    return !isMinimised;
}

void jControl::timerCallback (int timerId)
{
    const auto* const parent = getParentComponent();
    // The parent is looked at, not the control: one that pollEnablement() has hidden must go on
    // asking, or it would never come back.
    if (listener == nullptr || (parent != nullptr && !isSeen (*parent))) // a view that nobody sees asks nothing
        return;

    if (timerId == refreshTimer)
    {
        // The player's hand is stronger than the listener's answer.
        if (!isLeftButtonDown)
            refreshFromListener();
    }
    else if (timerId == enablementTimer)
        pollEnablement();
    else if (timerId == notificationTimer)
        pollNotification();
    else if (timerId == glowTimer)
    {
        // The repaint below still happens after the stop and wipes the last frame off.
        if (notificationText.isEmpty())
            stopTimer (glowTimer);
        repaint();
    }
    else
        onTimer (timerId);
}

void jControl::pollEnablement()
{
    juce::var answer;
    if (enablementMapName.isEmpty() || !askListener (enablementMapName, answer))
        return;
    // An answer that is no whole number leaves the state alone. A disabled control stays visible
    // at a coefficient of 0.33, say, and is hidden at 0.
    if (answer.isInt())
        setEnabled ((int) answer == enablementValue);
    setVisible (isEnabled() || fadeCoefficient != 0.0);
}

void jControl::pollNotification()
{
    juce::var answer;
    if (!askListener (notificationMapName, answer))
        return;
    // Anything but a text counts as no notice.
    notificationText = answer.isString() ? answer.toString() : juce::String();
    if (notificationText.isNotEmpty() && !isTimerRunning (glowTimer))
        startTimer (glowTimer, 50);
}

void jControl::setTypeface (const juce::Typeface::Ptr& newTypeface)
{
    if (newTypeface != nullptr || properties.typeface.isEmpty())
        typeface = newTypeface;

    // A typeface is bold by itself; asked to be so, JUCE would put another one in its place.
    font = typeface != nullptr ? juce::Font (typeface) : juce::Font();
    if (typeface == nullptr)
        font.setBold (properties.bBoldFont);
    // A label size of 12 at a scaling of 1.5 gives a height of 18. The limits keep odd numbers
    // from a skin within what can be drawn.
    font.setHeight ((float) juce::jlimit (4.0, 100.0, getGuiScaling (this) * properties.fLabelSize));
    font.setHorizontalScale ((float) juce::jlimit (0.1, 10.0, properties.fLabelSizeHorizScale));
    hasFont = true;
    rebuildImages();
}

void jControl::applyHueModifiers (juce::Image& image) const
{
    const auto& p = properties;
    // Leaving before the copy lets an unchanged picture stay shared.
    if (!(p.bEnableNewHue || p.bEnableSaturation || p.bEnableColouredExposure || p.bEnableOverallExposure ||
          p.bEnableTransparencyAdjust))
        return;
    image.duplicateIfShared();
    applyColourModifiers (image, image.getBounds(),
                          { juce::Colour::fromString (p.cColNewHue), p.bEnableNewHue ? p.fBlendNewHue : 0.0,
                            p.bEnableSaturation ? p.fSaturation : 1.0,
                            p.bEnableColouredExposure ? p.fColouredExposure : 1.0,
                            p.bEnableOverallExposure ? p.fOverallExposure : 1.0,
                            p.bEnableTransparencyAdjust ? p.fTransparencyAdjustFactor : 1.0 });
}

void jControl::renderWithBackground (juce::Image& image)
{
    renderWithGlassBackground (image, this, glassPanel, image.getBounds());
}

juce::Image jControl::getBackgroundSnapshot()
{
    auto picture = createBlankImage (getWidth(), getHeight());
    juce::Graphics g (picture);
    // With the parent as the ancestor the climb ends after one step: what lies behind the parent
    // itself isn't in the picture.
    if (auto* parent = getParentComponent())
        paintBehind (g, *this, *parent);
    return picture;
}
