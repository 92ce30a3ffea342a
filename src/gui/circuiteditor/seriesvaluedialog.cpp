/*
 * Edits a part's value as a single packed number. Each control writes its own byte of the code and
 * then has the result formatted again, so the code is the only state and the controls merely show
 * it. The constructor leaves the list of values empty; listValuesOf must be called to fill it and
 * select the entry that the code names.
 */
#include "gui/circuiteditor/seriesvaluedialog.h"

#include "gui/circuiteditor/dialogchildren.h"
#include "spice/componentcodes.h"

SeriesValueDialog::SeriesValueDialog (const ComponentPlace& place, const juce::String& closeMessage,
                                      juce::int64 valueCode, const Layout& look)
    : ComponentDialog (place, closeMessage), code (valueCode), formatValue (look.formatValue)
{
    const int x = look.corner.x, y = look.corner.y;
    addLabel (*this, { x, y, 150, 24 }, "Value");
    valueList = &addList (*this, { x, y + 24, 95, 24 }, {},
                          [this]
                          {
                              setByte (indexByte, valueList->getSelectedItemIndex());
                              showResult();
                          });
    addLabel (*this, { x + 96, y + 24, 23, 24 }, "X");
    auto& multiplierList = addList (*this, { x + 120, y + 24, 104, 24 }, look.multipliers, {});
    multiplierList.setSelectedItemIndex (getByte (decadeByte), juce::dontSendNotification);
    multiplierList.onChange = [this, &multiplierList]
    {
        setByte (decadeByte, multiplierList.getSelectedItemIndex());
        showResult();
    };

    addLabel (*this, { x, look.randomnessY, 160, 24 }, "Randomness (percent)");
    const int sliderY = look.randomnessY + 32;
    randomness = &addSlider (*this, { x, sliderY, 168, 24 }, { -100, 100 }, 1, false, 40);
    // The byte is read as 0 to 255 but means a signed number: 246 becomes -10.
    randomness->setValue (juce::int8 (getByte (trimByte)), juce::dontSendNotification);
    randomness->onValueChange = [this] { setTrim ((int) randomness->getValue()); };
    addButton (*this, { x + 168, sliderY, 23, 24 }, "0", "Set randomness to zero", [this] { setTrim (0); });
    // nextInt (200) gives 0 to 199, hence a trim from -100 to 99.
    addButton (*this, { x + 200, sliderY, 23, 24 }, "!?", look.randomizeTip,
               [this] { setTrim (juce::Random::getSystemRandom().nextInt (200) - 100); });

    addChild<juce::GroupComponent> (*this, { x, look.resultY, 224, 64 }, juce::String(), "Actual value");
    result = &addLabel (*this, { x + 16, look.resultY + 24, 192, 24 }, {}, juce::Justification::centred,
                        juce::Font (18.0f, juce::Font::bold));
    showResult();
}

void SeriesValueDialog::setByte (CodeByte byte, int value)
{
    // For a trim of -10 the shift is 24 and the byte 246. Without the cast to uint8 the sign bits
    // of a negative value would spill into the bytes above.
    const int shift = 8 * byte;
    code = (code & ~(juce::int64 (0xff) << shift)) | juce::int64 (juce::uint8 (value)) << shift;
}

void SeriesValueDialog::setTrim (int newTrim)
{
    setByte (trimByte, newTrim);
    // The slider's own callback leads here too, so it must be set without a notification.
    randomness->setValue (newTrim, juce::dontSendNotification);
    showResult();
}

void SeriesValueDialog::listValuesOf (int series)
{
    valueList->clear (juce::dontSendNotification);
    const auto values = componentSeries (series);
    // Item ids start at 1, because a ComboBox uses 0 for no selection.
    for (size_t i = 0; i + 1 < values.size(); ++i) // without the closing 10.0
        valueList->addItem (juce::String (values[i], 2), int (i) + 1);
    valueList->setSelectedItemIndex (getByte (indexByte), juce::dontSendNotification);
}

void SeriesValueDialog::showResult() { result->setText (formatValue (code), juce::dontSendNotification); }
