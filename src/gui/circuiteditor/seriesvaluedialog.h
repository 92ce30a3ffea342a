#pragma once

#include "gui/circuiteditor/componentdialog.h"

/** The dialog of a part that is sold in standard values: a number of a series, a power of ten, and where the part lies
    within its tolerance. What it edits is the part's code (spice/componentcodes.h). */
class SeriesValueDialog : public ComponentDialog
{
protected:
    struct Layout
    {
        juce::Point<int> corner;
        int randomnessY, resultY;
        juce::String randomizeTip;
        juce::StringArray multipliers;
        juce::String (*formatValue) (juce::int64 code);
    };

    SeriesValueDialog (const ComponentPlace& place, const juce::String& closeMessage, juce::int64 valueCode,
                       const Layout& look);

    enum CodeByte
    {
        seriesByte,
        indexByte,
        decadeByte,
        trimByte,
        taperByte
    };
    int getByte (CodeByte byte) const { return int (code >> (8 * byte) & 0xff); }
    void setByte (CodeByte byte, int value);
    juce::int64 getCode() const { return code; }

    void listValuesOf (int series);
    void showResult();

private:
    void setTrim (int newTrim);

    juce::int64 code;
    juce::String (*const formatValue) (juce::int64 code);
    juce::ComboBox* valueList;
    juce::Slider* randomness;
    juce::Label* result;
};
