#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

class jSimpleArchive;

/** What all pages of the cloning wizard share: the name, the three steps, and the frames around both halves. */
class wizard_actprofiler_v3_header : public juce::Component
{
public:
    static constexpr int pageWidth = 730, pageHeight = 400;

    /** Steps count from 0. Those to come are pale. */
    wizard_actprofiler_v3_header (const jSimpleArchive* pictures, int currentStep);

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    static constexpr int stepCount = 3;

    const int currentStep;
    juce::Image title;
    juce::Label labels[stepCount];
};
