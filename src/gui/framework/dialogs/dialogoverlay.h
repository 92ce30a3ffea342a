#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

constexpr float dialogCorner = 10;

/** Dims everything, but for the panel on which a dialog stands. */
void drawDialogPanel (juce::Graphics&, juce::Rectangle<int> panel);

/** What lies between an open dialog and the window: it dims the window, draws the panel on which the dialog stands, and
    takes every click beside it. */
class jInvisibleComponent : public juce::Component, private juce::ComponentListener
{
public:
    /** With a window of its own the dialog fills it, and the overlay takes the size of what it holds. */
    jInvisibleComponent (jpseudomodaldialog& owner, juce::Component& host, bool fillsWindow);
    ~jInvisibleComponent() override;

    void setDimming (bool shouldDim);
    /** Tells the controls behind the panel that nobody sees them. */
    void coverWhatLiesBehind();

    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
    void childBoundsChanged (juce::Component*) override;

private:
    void componentMovedOrResized (juce::Component&, bool wasMoved, bool wasResized) override;
    void componentBeingDeleted (juce::Component&) override;
    void renderPanel();

    jpseudomodaldialog& owner;
    juce::Component::SafePointer<juce::Component> host;
    const bool fillsWindow;
    bool isDimming = true;
    juce::Image picture;
    juce::Rectangle<int> panelArea;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jInvisibleComponent)
};
