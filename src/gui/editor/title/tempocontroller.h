#pragma once

#include "gui/editor/title/jtitlegui.h"

/** The tempo, where no host gives it: a field to drag or type into, and a button to tap. Asks its listener for
    ("jControl", "tempoChanged") and tells it the same with the beats per minute. */
class jTitleGUI::StandaloneTempoController : public juce::Component, private juce::Timer
{
public:
    StandaloneTempoController (genericlistener& listener, const jSimpleArchive* archive);
    ~StandaloneTempoController() override;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    class TempoSlider;
    class TempoButton;

    void timerCallback() override;
    void tap();

    genericlistener& listener;
    const double scale;
    std::unique_ptr<TempoSlider> slider;
    std::unique_ptr<TempoButton> button;
    double lastTap = 0; ///< milliseconds

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (StandaloneTempoController)
};
