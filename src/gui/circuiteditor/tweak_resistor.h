#pragma once

#include "gui/circuiteditor/seriesvaluedialog.h"

/** Chooses another resistor. For a potentiometer, also its taper, where it stands, and the name by which a knob turns
    it. */
class tweak_resistor : public SeriesValueDialog
{
public:
    explicit tweak_resistor (const ComponentPlace& place);

private:
    void store() override;
    void changeSeries (int newSeries);
    void addPotentiometer();
    void drawTaper();

    const juce::String positionName; ///< the parameter that a knob turns

    // Only for a potentiometer
    juce::ComboBox* taperList = nullptr;
    juce::ImageComponent* taperPicture = nullptr;
    juce::TextEditor* mapName = nullptr;
    juce::Slider* position = nullptr;
    double shownPosition = 0; ///< rounded, when the dialog opened
};

/** The name of a potentiometer's taper (spice/pottapers.h). 0 is a fixed resistor; empty for what doesn't exist. */
juce::String getTaperName (juce::uint8 id);
