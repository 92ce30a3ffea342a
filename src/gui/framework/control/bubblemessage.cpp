/*
 * Shows a text in a box that a timer fades in over its owner. The constructor adds the bubble to
 * the owner fully transparent and starts the timer; setContent brings text and place. The box is
 * laid out at the first tick after the delay, or at once by showNow, and from then on with each
 * new content. The functions at the end handle bubbles as plain components and find out by a cast
 * whether they have one.
 */
#include "gui/framework/control/bubblemessage.h"

#include "gui/framework/control/guiscale.h"

namespace
{
constexpr int horizontalMargin = 10, verticalMargin = 7;

juce::AttributedString styleMessage (const juce::String& message, const juce::Component& component)
{
    juce::AttributedString text;
    text.append (message, juce::Font (13.0f), component.findColour (juce::TooltipWindow::textColourId));
    return text;
}
} // namespace

jBubbleMessageComponent::jBubbleMessageComponent (juce::Component& owner)
{
    setAlpha (0);
    setAlwaysOnTop (true);
    setInterceptsMouseClicks (false, false);
    owner.addChildComponent (this);
    setVisible (true);
    startTimer (100);
}

// The delay counts from the making of the bubble, not from this call, so a text that changes often
// doesn't put off its appearance. Justification and word wrap of the given text are replaced.
void jBubbleMessageComponent::setContent (juce::Point<int> newAnchor, const juce::AttributedString& newText,
                                          int newDelay, Side where)
{
    anchor = newAnchor;
    text = newText;
    text.setJustification (juce::Justification::left);
    text.setWordWrap (juce::AttributedString::byWord);
    delay = newDelay;
    placedAt = where;
    if (isLaidOut)
        layOut();
}

void jBubbleMessageComponent::layOut()
{
    layout.createLayout (text, (float) (256 * getGuiScaling (this)));
    const auto width = (int) layout.getWidth() + 2 * horizontalMargin;
    const auto height = (int) layout.getHeight() + 2 * verticalMargin;
    const auto ownerWidth = getParentWidth();

    // The lower limit for y is half the height, and the upper one, applied last, wins. For a box
    // 40 high in an owner of 300, y lies between 20 and 255.
    const auto y = std::min (std::max (anchor.y, height / 2), std::max (0, getParentHeight() - height - 5));
    // On the left the box ends at the anchor, on the right it starts there, unless it would cross
    // the owner's edge: 120 wide at 300 in an owner of 400, it moves to 275.
    const auto x = placedAt == Side::left           ? std::max (5, anchor.x - width)
                   : anchor.x + width >= ownerWidth ? ownerWidth - width - 5
                                                    : anchor.x;
    setBounds (x, y, width, height);
    repaint();
}

void jBubbleMessageComponent::showNow()
{
    isImmediate = true;
    timerCallback();
}

void jBubbleMessageComponent::timerCallback()
{
    if (!isImmediate && (delay < 0 || juce::Time::currentTimeMillis() < created + delay))
        return;

    if (!isLaidOut)
    {
        isLaidOut = true;
        layOut();
    }
    // From -1 the steps lead over -0.5, 0 and 0.5 to 1, so the first two ticks still show nothing.
    // An immediate one jumps to 4, which is limited to 1.
    alpha += isImmediate ? 5.0f : 0.5f;
    setAlpha (juce::jlimit (0.0f, 1.0f, alpha));
    if (alpha >= 1.0f)
        stopTimer();
}

void jBubbleMessageComponent::paint (juce::Graphics& g)
{
    g.setColour (findColour (juce::TooltipWindow::backgroundColourId));
    g.setOpacity (0.95f);
    g.fillRoundedRectangle (getLocalBounds().toFloat(), 5.0f);
    layout.draw (g, getLocalBounds().reduced (horizontalMargin, verticalMargin).toFloat());
}

juce::Component* showBubbleMessage (const juce::String& text, int x, int y, juce::Component& component,
                                    bool isRightOfPoint)
{
    auto* bubble = new jBubbleMessageComponent (component);
    updateBubbleMessage (bubble, text, x, y, isRightOfPoint);
    return bubble;
}

void updateBubbleMessage (juce::Component* component, const juce::String& text, int x, int y, bool isRightOfPoint)
{
    using Side = jBubbleMessageComponent::Side;
    if (auto* bubble = dynamic_cast<jBubbleMessageComponent*> (component))
        bubble->setContent ({ x, y }, styleMessage (text, *bubble), 100, isRightOfPoint ? Side::right : Side::left);
}

void deleteIfBubbleMessage (juce::Component* component) { delete dynamic_cast<jBubbleMessageComponent*> (component); }

juce::Component* findTopLevelGuiComponent (juce::Component* component)
{
    while (component != nullptr && !component->getProperties().contains ("CRVTLW") &&
           component->getParentComponent() != nullptr)
        component = component->getParentComponent();
    return component;
}
