/*
 * Composes what a control says in its bubble and looks after that bubble. showTip takes the text
 * from getTipText, splits it at "^" into a bold heading and a paler detail, and places it beside
 * the control, while the help methods put a plain message into the same bubble. They get it from
 * ensureBubble, which keeps one bubble per control and replaces it when the control has moved to
 * another window. A timer can remove the bubble after the mouse has gone.
 */
#include "gui/framework/control/bubblemessage.h"
#include "gui/framework/control/formattip.h"
#include "gui/framework/control/jcontrol.h"

using Side = jBubbleMessageComponent::Side;

/** Watches whether the mouse is still there, because a window may miss that it left. */
class jControl::ScopedMouseExitEnforcer : private juce::Timer
{
public:
    explicit ScopedMouseExitEnforcer (jControl& c) : control (c) { startTimer (30); }

private:
    void timerCallback() override
    {
        // Children of the control count as part of it. A held button or an open menu keeps the
        // bubble too, since the mouse may then be elsewhere.
        if (control.isMouseOver (true) || control.isLeftButtonDown || control.isMenuShown)
            return;
        // The object stays in the control but does nothing more; the next showTip makes a new one.
        stopTimer();
        control.deleteBubble();
    }

    jControl& control;
};

jControl::jControl() : mappings (1) {}

jControl::~jControl()
{
    closeGesture();
    // The bubble sits in the window, not in this control, so it has to be removed explicitly.
    deleteBubble();
}

void jControl::setTipFormat (const juce::String& format)
{
    tipFormat = format;
    isTipPlain = false;
}

void jControl::setPlainTip (const juce::String& text)
{
    tipFormat = text;
    isTipPlain = true;
}

// The type of the stored value chooses the way: a double is converted to the figure for display,
// an int picks one of the texts if there are any, and the rest goes to formatTip as it is.
juce::String jControl::getTipText()
{
    if (isTipPlain)
        return tipFormat;
    const auto& value = getMapping().value;
    if (value.isDouble())
        return formatTip (tipFormat, getShownValue().value);
    if (!value.isInt() || tipTexts.isEmpty())
        return formatTip (tipFormat, value);
    const auto position = (int) value;
    // A switch with a single text shows it in both states. Otherwise the value is the index: with
    // three texts, 1 gives the second, and 5 gives an empty string, for which showTip shows
    // nothing.
    return tipTexts.size() == 1 && isSwitch() ? tipTexts[0] : tipTexts[position];
}

// Cuts the tip at "^" and then at ":". "Gain: %.1f dB^Louder" gives "Gain", whereas "%.1f dB"
// still holds a placeholder and so gives the map name.
juce::String jControl::getShownName() const
{
    const auto tip = tipTexts.isEmpty() ? tipFormat : tipTexts[0];
    const auto name = tip.upToFirstOccurrenceOf ("^", false, false).upToFirstOccurrenceOf (":", false, false).trim();
    return name.isEmpty() || name.containsChar ('%') ? getMapName() : name;
}

void jControl::showTip()
{
    if (usesMouseExitEnforcer)
        exitEnforcer = std::make_unique<ScopedMouseExitEnforcer> (*this);

    // An undefined value has no tip, even when texts are set.
    const auto hasTip = (tipFormat.isNotEmpty() || !tipTexts.isEmpty()) && !getMapping().value.isUndefined();
    const auto tip = hasTip ? getTipText().replace ("<BETA>", "") : juce::String();
    if (tip.isEmpty())
    {
        if (usesMouseExitEnforcer) // else the control shows help of its own
            deleteBubble();
        return;
    }

    auto detail = tip.fromFirstOccurrenceOf ("^", false, false);
    if (notificationText.isNotEmpty())
        detail << (detail.isEmpty() ? "" : "\n\n") << notificationText;

    const auto scale = getGuiScaling (this);
    const auto colour = findColour (juce::TooltipWindow::textColourId);
    const auto height = (float) (13 * scale);
    juce::AttributedString text;
    text.append (tip.upToFirstOccurrenceOf ("^", false, false), juce::Font (height, juce::Font::bold), colour);
    if (detail.isNotEmpty())
        text.append ("\n\n" + detail, juce::Font (height), colour.withMultipliedAlpha (0.75f));

    auto& shown = ensureBubble();
    auto* window = shown.getParentComponent();
    // The bubble is placed in the coordinates of its window, so the control's bounds are converted
    // first.
    const auto area = window->getLocalArea (this, getLocalBounds());
    const auto middle = area.getY() + area.getHeight() / 2;
    const auto mouse = window->getMouseXYRelative().x;
    // Near the left edge there is no room on that side. At scale 1 a mouse at 200 puts the bubble
    // on the right; at 400, over a control that starts at 350, it goes to the left.
    const auto isRight = mouse < area.getX() || mouse < 270 * scale;
    shown.setContent ({ isRight ? area.getRight() + 16 : area.getX() - 16, middle }, text, getTipDisplayMs(),
                      isRight ? Side::right : Side::left);
}

// Rebuilds an existing bubble but never opens one, so setValue may call it at any time.
void jControl::refreshTip()
{
    if (bubble != nullptr)
        showTip();
}

void jControl::showTipNow()
{
    if (bubble != nullptr)
        bubble->showNow();
}

juce::AttributedString jControl::writeHelp (const juce::String& message)
{
    juce::AttributedString text;
    text.append (message, juce::Font ((float) (13 * getGuiScaling (this))),
                 findColour (juce::TooltipWindow::textColourId));
    return text;
}

void jControl::showHelpBubble (const juce::String& message, juce::Point<int> mousePosition)
{
    auto& shown = ensureBubble();
    shown.setContent (shown.getParentComponent()->getLocalPoint (this, mousePosition) + juce::Point (20, 20),
                      writeHelp (message), getTipDisplayMs(), Side::right);
    isHelpShown = true;
}

/** To the left of the menu, since its own menus open to the right; where there is no room for that, below them. */
void jControl::showHelpBeside (const juce::String& message, const juce::Component& window)
{
    constexpr int gap = 10;
    const auto scale = getGuiScaling (this);
    auto& shown = ensureBubble();
    // A null source stands for screen coordinates, which are needed because the menu is a window
    // of its own.
    const auto area = shown.getParentComponent()->getLocalArea (nullptr, window.getScreenBounds());
    if (area.getX() > 280 * scale)
        shown.setContent (area.getTopLeft().translated (-gap, 0), writeHelp (message), getTipDisplayMs(), Side::left);
    else
        shown.setContent (area.getBottomLeft().translated (0, (int) (40 * scale)), writeHelp (message),
                          getTipDisplayMs(), Side::right);
    isHelpShown = true;
}

// The returned reference holds only until the next deleteBubble.
jBubbleMessageComponent& jControl::ensureBubble()
{
    auto* window = findTopLevelGuiComponent (this);
    if (bubble != nullptr && bubble->getParentComponent() != window)
        deleteBubble();
    if (bubble == nullptr)
        bubble = new jBubbleMessageComponent (*window);
    return *bubble;
}

void jControl::deleteBubble()
{
    // The pointer becomes null here, which refreshTip and showTipNow test for.
    bubble.deleteAndZero();
    isHelpShown = false;
}
