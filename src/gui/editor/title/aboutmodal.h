#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

/** Which program this is, on its splash picture. */
class AboutModal : public jpseudomodaldialog
{
public:
    AboutModal (juce::Component* parent, const jSimpleArchive* archive);

    void paint (juce::Graphics&) override;

private:
    const float scale;
    juce::Image splash;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (AboutModal)
};
