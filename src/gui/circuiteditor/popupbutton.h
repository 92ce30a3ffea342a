/*
 * Base of picture buttons: a subclass supplies openPopup() and may restrict canOpen(), and the
 * button repaints whenever the mouse enters or leaves, because paint() draws its frame from the
 * hover state.
 */
#pragma once

#include "gui/circuiteditor/componentdialog.h"

/** A small picture beside a value that opens a popup about it. */
class PopupButton : public juce::Component, public juce::SettableTooltipClient
{
public:
    PopupButton (const ComponentPlace& edited, const juce::String& pictureName);

    void paint (juce::Graphics&) override;
    void mouseEnter (const juce::MouseEvent&) override { repaint(); }
    void mouseExit (const juce::MouseEvent&) override { repaint(); }
    void mouseDown (const juce::MouseEvent&) override;

protected:
    virtual bool canOpen() const { return true; }
    virtual void openPopup() = 0;

    const ComponentPlace component;

private:
    const juce::Image picture;
};
