#pragma once

#include "gui/framework/control/jcontrol.h"

/** The tuner: a circle for each string of the tuning. The one that is played lights up when it is in tune; between the
    strings a red dot shows the way. */
class jControlTunerUI : public jControl
{
public:
    void start();

    void renderControl() override;
    void onTimer (int timerId) override;
    bool isDisplayOnly() const override { return true; }

    struct Note
    {
        juce::String name;
        double frequency;
    };

private:
    struct Layout
    {
        float diameter, gap;
        float getLeft (size_t string) const { return (float) string * diameter + (float) (string + 1) * gap; }
    };
    Layout getLayout();
    double getDotPosition (const Layout& circles);
    int findPlayedString() const;
    bool selectTuning (const juce::var& reference, const juce::var& tuning);

    std::vector<Note> strings;
    juce::String tuningName;
    double reference = -1, frequency = 0, lock = 0, blinkPhase = 0;
    juce::Image glass;
};
