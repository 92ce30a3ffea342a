#pragma once

#include <juce_gui_extra/juce_gui_extra.h>

class ColourEditorComponent;

/** Whoever holds a colour field and wants to hear of every change. */
class colourcallback
{
public:
    virtual ~colourcallback() = default;
    virtual void colourChanged (ColourEditorComponent& field) = 0;
};

/** A small field that shows a colour. A click opens the sliders that change it, and the field follows them. */
class ColourEditorComponent : public juce::Component, public juce::ChangeListener
{
public:
    ColourEditorComponent() : juce::Component ("Colour") {}
    ~ColourEditorComponent() override;

    /** The holder; may be null, and must outlive the field. */
    void setCallback (colourcallback* holder) { callback = holder; }

    virtual void setEditedColour (juce::Colour colour);
    virtual juce::Colour getEditedColour() const { return editedColour; }

    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
    void changeListenerCallback (juce::ChangeBroadcaster* selector) override;

private:
    class ColourSelectorComp;

    colourcallback* callback = nullptr;
    juce::Colour editedColour;
    SafePointer<ColourSelectorComp> opened;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ColourEditorComponent)
};
