#pragma once

#include "gui/framework/control/jcontrol.h"

class jpseudomodaldialog;

/** Shows which file is chosen and opens a list of others, or the browser of ACT profiles. The value is the path of the
    file below the shared folder. */
class jControlFileSelector : public jControl, public genericlistener
{
public:
    struct Choice
    {
        juce::String folder, wildcard;
        juce::String textWhenEmpty; ///< tells the player what to do
        bool closesBrowser = true;  ///< as soon as the player has chosen
        bool isActProfile = false;
        int routing = -1; ///< of the guitar while ACT profiles are heard
    };

    jControlFileSelector() = default;
    ~jControlFileSelector() override;
    void setChoice (const Choice& newChoice) { offered = newChoice; }

    void resized() override;
    void renderControl() override;
    void valueChanged() override;
    void onMouseDown (const juce::MouseEvent&) override;

    // What the browser says and asks.
    void say (const juce::String& name, const juce::var& a, const juce::var& b, const juce::var& c) override;
    juce::var ask (const juce::String& name, const juce::var& a, const juce::var& b, const juce::var& c) override;

private:
    class browserline;

    Choice offered;
    juce::Image glass;
    juce::Component::SafePointer<jpseudomodaldialog> browser;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlFileSelector)
};
