#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** A text in a rounded box that fades in beside what it is about. Clicks go through it. */
class jBubbleMessageComponent : public juce::Component, private juce::Timer
{
public:
    enum class Side
    {
        left = 1,
        right = 2
    };

    /** Adds itself to the owner, invisible until it has a text. */
    explicit jBubbleMessageComponent (juce::Component& owner);

    /** The anchor is a point of the owner; the text appears that many milliseconds after the bubble was made. */
    void setContent (juce::Point<int> anchor, const juce::AttributedString& text, int delay, Side where);
    /** Appears now, if it hasn't. */
    void showNow();

    void paint (juce::Graphics&) override;

private:
    void timerCallback() override;
    void layOut();

    const juce::int64 created = juce::Time::currentTimeMillis();
    int delay = -1; ///< -1: not before there is a text
    float alpha = -1.0f;
    bool isLaidOut = false, isImmediate = false;
    juce::AttributedString text;
    juce::TextLayout layout;
    juce::Point<int> anchor;
    Side placedAt = Side::right;
};

/** Shows a text beside a point of a component. The component owns the bubble. */
juce::Component* showBubbleMessage (const juce::String& text, int x, int y, juce::Component& component,
                                    bool isRightOfPoint);
void updateBubbleMessage (juce::Component* bubble, const juce::String& text, int x, int y, bool isRightOfPoint);
/** Any other component, and none, stays as it is. */
void deleteIfBubbleMessage (juce::Component* component);

/** The component of the window that bubbles lie in: the one that carries the property "CRVTLW", else the topmost. */
juce::Component* findTopLevelGuiComponent (juce::Component* component);
