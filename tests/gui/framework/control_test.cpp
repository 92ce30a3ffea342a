#include "gui/framework/control/formattip.h"
#include "gui/framework/panelfixture.h"

namespace
{
/** A control that shows its value as brightness and counts how often it is drawn. */
class testcontrol : public jControl
{
public:
    int drawn = 0;
    bool isDisplay = false;

    void renderControl() override
    {
        ++drawn;
        controlImage.clear (controlImage.getBounds(),
                            juce::Colour::greyLevel ((float) getNormalisedValue()).withAlpha (1.0f));
    }
    controltype getAutomationType() const override { return controltype::continuous; }
    bool isDisplayOnly() const override { return isDisplay; }
    void onMouseDown (const juce::MouseEvent&) override { change (1.0); }
    void onMouseDrag (const juce::MouseEvent& event) override { change (event.position.x / (float) getWidth()); }

private:
    void change (double value)
    {
        setValue (getMapName(), value);
        sendValue();
    }
};

class ControlTest : public panelfixture
{
protected:
    testcontrol& add (const juce::String& attributes, juce::Rectangle<int> bounds = { 10, 10, 100, 50 })
    {
        const auto xml = juce::parseXML ("<control " + attributes + "/>");
        auto& control =
            static_cast<testcontrol&> (panel->addControlFromXml (std::make_unique<testcontrol>(), xml.get()));
        control.setBounds (bounds);
        return control;
    }
};
} // namespace

TEST_F (ControlTest, SaysWhatThePlayerDoesAndTheHostFollowsOneGesture)
{
    open ("");
    auto& knob = add ("MapName='GAIN' fMin='0' fMax='1' fInitialValue='0.2'");
    panel->hostSlot = 3;

    mouse.moveTo (knob);
    mouse.press();
    mouse.moveBy (25, 0);
    mouse.release();

    EXPECT_EQ (panel->heard.joinIntoString (" "), "GAIN=1.0 GAIN=0.75");
    EXPECT_EQ (panel->gestures.joinIntoString (" "), "begin 1.000 0.750 end");
}

TEST_F (ControlTest, IsDrawnAnewOnlyWhenItLooksDifferent)
{
    open ("");
    auto& meter = add ("MapName='LEVEL' fMin='0' fMax='1' iTimer='10'");
    panel->values["LEVEL"] = 1.0;
    wait (100);
    EXPECT_EQ (look().getPixelAt (20, 20), juce::Colours::white);

    const auto drawn = meter.drawn;
    wait (100);
    EXPECT_EQ (meter.drawn, drawn);
}
