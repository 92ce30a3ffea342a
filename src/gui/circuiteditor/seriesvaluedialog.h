#pragma once

#include "gui/circuiteditor/componentdialog.h"

/** The dialog of a part that is sold in standard values: a number of a series, a power of ten, and where the part lies
    within its tolerance. What it edits is the part's code (spice/componentcodes.h). */
class seriesvaluedialog : public componentdialog
{
protected:
    struct layout
    {
        juce::Point<int> corner;
        int randomnessY, resultY;
        juce::String randomizeTip;
        juce::StringArray multipliers;
        juce::String (*formatValue) (juce::int64 code);
    };

    seriesvaluedialog (const componentplace& place, const juce::String& closeMessage, juce::int64 valueCode,
                       const layout& look);

    enum codebyte
    {
        seriesByte,
        indexByte,
        decadeByte,
        trimByte,
        taperByte
    };
    int getByte (codebyte byte) const { return int (code >> (8 * byte) & 0xff); }
    void setByte (codebyte byte, int value);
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
