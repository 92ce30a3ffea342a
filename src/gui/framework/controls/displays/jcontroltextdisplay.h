#pragma once

#include "gui/framework/control/jcontrol.h"
#include "gui/framework/controls/displays/textproperties.h"

/** One line of text behind glass: the name of a preset, a file, a choice. A text that is too long moves once to its
    end. Where it is clickable the listener hears of it. */
class jControlTextDisplay : public jControl
{
public:
    jControlTextDisplay();

    void setTextStyle (const textproperties_jcontrol& newStyle);
    /** For a value that is a number: what each one is called. */
    void setItemTexts (const juce::StringArray& texts);
    /** What is read where there is no text, such as what to do. */
    void setTextWhenEmpty (const juce::String& text) { textWhenEmpty = text; }
    void setBackgroundImage (const juce::Image& image);
    void setGlassBrightness (double brightness);
    void setClickMessage (const juce::String& message, bool needsDoubleClick);

    void resized() override;
    void renderControl() override;
    void onTimer (int timerId) override;
    bool isDisplayOnly() const override { return clickMessage.isEmpty(); }
    bool followsSiblingChanges() const override { return true; }
    void valueChanged() override;
    void onMouseMove (const juce::MouseEvent&) override;
    void onMouseDown (const juce::MouseEvent&) override;
    void onMouseDoubleClick (const juce::MouseEvent&) override;

private:
    juce::String getWholeText() const;
    void sayClicked();

    textproperties_jcontrol style;
    juce::StringArray items;
    juce::String textWhenEmpty;
    juce::Image backgroundImage, glass;
    double glassBrightness = 1.0;
    juce::String clickMessage;
    bool isClickedTwice = true;

    juce::String shownText;
    int textWidth = 0, roomForText = 0;
    double scrollOffset = 0;
    juce::int64 scrollStart = 0;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlTextDisplay)
};
