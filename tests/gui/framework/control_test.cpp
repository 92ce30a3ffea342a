/*
 * Tries out the behaviour that jControl gives to all its heirs, by means of a control whose
 * brightness is its value. A test adds controls from XML attributes to a panel, then moves the
 * mouse or changes the panel's values, and reads the result from the control, from the panel's
 * records of what owner and host heard, or from the pixels of a picture of the window. Controls
 * with iTimer follow the panel's values by themselves, so such tests wait for the change instead
 * of expecting it at once.
 */
#include "gui/framework/control/formattip.h"
#include "gui/framework/dialogs/coveredareas.h"
#include "gui/framework/panelfixture.h"

namespace
{
/** A control that shows its value as brightness, goes where it is touched, and counts how often it is drawn. */
class TestControl : public jControl
{
public:
    int drawn = 0;
    bool isDisplay = false;

    void renderControl() override
    {
        ++drawn;
        // Opaque grey of the normalised value, so a pixel's brightness can be compared with the
        // value itself.
        controlImage.clear (controlImage.getBounds(),
                            juce::Colour::greyLevel ((float) getNormalisedValue()).withAlpha (1.0f));
    }
    ControlType getAutomationType() const override { return ControlType::continuous; }
    bool isContinuous() const override { return true; }
    bool isDisplayOnly() const override { return isDisplay; }
    int getTipDisplayMs() const override { return 0; }
    // A press counts as a drag to the same spot, so merely touching the control sets its value.
    void onMouseDown (const juce::MouseEvent& event) override { onMouseDrag (event); }
    void onMouseDrag (const juce::MouseEvent& event) override
    {
        // The place across the width becomes the place in the range: x = 75 of 100 is 0.75, which
        // is 1.5 in a range from 0 to 2.
        setValue (getMapName(), denormaliseValue ((double) event.position.x / getWidth()));
        // The owner's answer may destroy this control, as in AnOwnerMayCloseTheWindowInItsAnswer,
        // so the tip is touched only after sendValue has returned true.
        if (sendValue())
            refreshTip();
    }
};

class ControlTest : public PanelFixture
{
protected:
    // Opens an empty panel if the test hasn't opened one with attributes of its own. Every control
    // gets the same place, so a later one covers an earlier one until a test moves it. The panel
    // owns the control and the reference ends with it.
    TestControl& add (const juce::String& attributes, bool isDisplay = false)
    {
        if (panel == nullptr)
            open ("");
        const auto xml = juce::parseXML ("<control " + attributes + "/>");
        auto made = std::make_unique<TestControl>();
        made->isDisplay = isDisplay;
        auto& control = static_cast<TestControl&> (panel->addControlFromXml (std::move (made), xml.get()));
        control.setBounds (100, 100, 100, 50);
        return control;
    }

    float getBrightness (const juce::Component& control)
    {
        // Five pixels inside the corner, away from the outermost edge where a notice glows.
        return look().getPixelAt (control.getX() + 5, control.getY() + 5).getBrightness();
    }
};
} // namespace

TEST_F (ControlTest, HoldsItsValuesInTheirRange)
{
    auto& knob = add ("MapName='X' fMin='0' fMax='1' fInitialValue='0.5'");
    auto& meter = add ("MapName='X' fMin='0' fMax='1'", true);
    auto& steps = add ("MapName='N' iMin='0' iMax='5' iInitialValue='1'");

    // What is given, what the knob holds and what the display shows: 1.5 is held as 1.0 by the
    // knob but shown as 1.5.
    for (const auto& [given, held, shown] : { std::tuple{ 0.25, 0.25, 0.25 }, { 1.5, 1.0, 1.5 }, { -2.0, 0.0, -2.0 } })
    {
        panel->setValue ("X", given);
        EXPECT_EQ ((double) knob.getValue ("X"), held);
        EXPECT_EQ ((double) meter.getValue ("X"), shown) << "a display shows what there is";
    }
    // NaN is neither below nor above a limit, so a plain comparison would let it through; the knob
    // must stand at the lower end.
    panel->setValue ("X", std::nan (""));
    EXPECT_EQ ((double) knob.getValue ("X"), 0.0);

    panel->setValue ("N", 7);
    EXPECT_TRUE (steps.getValue ("N").isInt());
    EXPECT_EQ ((int) steps.getValue ("N"), 5);
    // A truth value is no number: taken as 1 it would move the control, but the 5 stays.
    panel->setValue ("N", true);
    EXPECT_EQ ((int) steps.getValue ("N"), 5);
}

TEST_F (ControlTest, TellsTheOwnerAndTheHostWhatThePlayerDoes)
{
    auto& knob = add ("MapName='GAIN' fMin='0' fMax='2'");
    // With a slot, the panel's gestures record what the host is told.
    panel->hostSlot = 3;

    mouse.moveTo (knob);
    mouse.press();
    mouse.moveBy (25, 0);
    mouse.release();
    mouse.moveBy (5, 0);

    // The press in the middle gives 1.0 and 25 pixels further 1.5. The host hears the same as
    // 0.500 and 0.750, between one begin and one end. The move after the release says nothing.
    EXPECT_EQ (panel->heard.joinIntoString (" "), "GAIN=1.0 GAIN=1.5");
    EXPECT_EQ (panel->gestures.joinIntoString (" "), "begin 0.500 0.750 end");
}

TEST_F (ControlTest, TheHostHearsTheEndWhenTheControlGoesAwayUnderTheHand)
{
    auto& knob = add ("MapName='GAIN' fMin='0' fMax='1'");
    panel->hostSlot = 3;
    mouse.moveTo (knob);
    mouse.press();
    // The control goes between press and release, so it can't hear the release. The end must come
    // from its removal, or the host would take the gesture as still going on.
    panel->deleteControl ("GAIN");
    mouse.release();
    EXPECT_EQ (panel->gestures.joinIntoString (" "), "begin 0.500 end");
}

TEST_F (ControlTest, AnOwnerMayCloseTheWindowInItsAnswer)
{
    auto& knob = add ("MapName='CLOSE' fMin='0' fMax='1'");
    // A second control with a running timer, so that something is still ticking when the panel
    // goes. The wait at the end gives a late tick the time to show itself.
    add ("MapName='OTHER' fMin='0' fMax='1' iTimer='10'");
    panel->whenHeard = [this] { panel = nullptr; };
    mouse.moveTo (knob);
    mouse.press();
    EXPECT_EQ (panel, nullptr);
    mouse.release();
    wait (50);
}

TEST_F (ControlTest, IsDrawnAnewOnlyWhenItLooksDifferent)
{
    auto& meter = add ("MapName='LEVEL' fMin='0' fMax='1' iTimer='10'");
    panel->values["LEVEL"] = 1.0;
    EXPECT_TRUE (waitUntil ([&] { return getBrightness (meter) == 1.0f; }));

    const auto drawn = meter.drawn;
    // Time for several ticks of the timer; the value hasn't changed, so none of them may draw.
    wait (100);
    EXPECT_EQ (meter.drawn, drawn);
}

TEST_F (ControlTest, KeepsThePlayersValueWhileHeld)
{
    auto& knob = add ("MapName='GAIN' fMin='0' fMax='1' iTimer='10'");
    mouse.moveTo (knob);
    mouse.press();
    wait (50);
    // The owner's value changes under the hand. The knob keeps the 0.5 of the press over several
    // ticks and takes the 0.1 after the release.
    panel->values["GAIN"] = 0.1;
    wait (60);
    EXPECT_EQ ((double) knob.getValue ("GAIN"), 0.5);
    mouse.release();
    EXPECT_TRUE (waitUntil ([&] { return (double) knob.getValue ("GAIN") == 0.1; }));
}

TEST_F (ControlTest, AnotherValueDecidesWhetherItMayBeUsed)
{
    // The control is usable while MODE is 2. Otherwise a coefficient of 0.5 dims it, here from 1.0
    // to 0.5, and a coefficient of 0 hides it altogether.
    auto& faded = add ("MapName='A' fMin='0' fMax='1' fInitialValue='1' cEnablementMapName='MODE' "
                       "iEnablementRequiredValue='2' fEnablementFadeCoeff='0.5'");
    auto& hidden = add ("MapName='B' cEnablementMapName='MODE' iEnablementRequiredValue='2' fEnablementFadeCoeff='0'");
    // Out of the way of the first control, whose pixels are read below.
    hidden.setTopLeftPosition (250, 100);

    panel->values["MODE"] = 1;
    EXPECT_TRUE (waitUntil ([&] { return !faded.isEnabled() && !hidden.isVisible(); }));
    EXPECT_NEAR (getBrightness (faded), 0.5f, 0.01f);

    panel->values["MODE"] = 2;
    EXPECT_TRUE (waitUntil ([&] { return faded.isEnabled() && hidden.isVisible(); }));
    EXPECT_EQ (getBrightness (faded), 1.0f);

    panel->values["MODE"] = 1;
    // No waiting here: refreshControls must apply the change before it returns.
    panel->refreshControls();
    EXPECT_FALSE (faded.isEnabled() || hidden.isVisible()) << "a dialog that opens shows it at once";
}

TEST_F (ControlTest, GlowsWhileThereIsANotice)
{
    auto& knob = add ("MapName='A' fMin='0' fMax='1' fInitialValue='0' cMapNameNotifications='NOTE'");
    panel->values["NOTE"] = "Too hot";
    // The middle of the left edge. The value 0 draws the control black, so any brightness there
    // comes from the glow.
    const auto getEdge = [&] { return look().getPixelAt (knob.getX(), knob.getY() + 25).getBrightness(); };
    EXPECT_TRUE (waitUntil ([&] { return getEdge() > 0.3f; }));
    panel->values.erase ("NOTE");
    EXPECT_TRUE (waitUntil ([&] { return getEdge() == 0; }));
}

TEST_F (ControlTest, IsBrighterUnderTheMouse)
{
    auto& knob = add ("MapName='A' fMin='0' fMax='1' fInitialValue='0.4' fHoverEmphasis='0.5'");
    EXPECT_NEAR (getBrightness (knob), 0.4f, 0.01f);
    mouse.moveTo (knob);
    // The emphasis adds half of what is there: 0.4 * 1.5 = 0.6.
    EXPECT_NEAR (getBrightness (knob), 0.6f, 0.01f);
    mouse.moveTo (*panel, { 10, 10 });
    EXPECT_NEAR (getBrightness (knob), 0.4f, 0.01f);
}

TEST_F (ControlTest, KnowsWhatLiesBehindIt)
{
    struct Glass : TestControl
    {
        using TestControl::getBackgroundSnapshot;
    };
    // Opened before the first add, which would otherwise open a panel without this size and
    // colour.
    open ("", "cx='400' cy='300' col='ff0000ff'");
    add ("MapName='A' fMin='0' fMax='1' fInitialValue='1'").setBounds (100, 100, 50, 50);
    auto& pane = static_cast<Glass&> (panel->addControlFromXml (std::make_unique<Glass>()));
    pane.setBounds (90, 90, 100, 100);
    add ("MapName='B' fMin='0' fMax='1' fInitialValue='1'");

    const auto behind = pane.getBackgroundSnapshot();
    // The pane begins at 90, 90. Its point 5, 5 is thus 95, 95 on the blue panel, and 15, 15 is
    // 105, 105 on the white control behind it.
    EXPECT_EQ (behind.getPixelAt (5, 5).toString(), "ff0000ff");
    EXPECT_EQ (behind.getPixelAt (15, 15).toString(), "ffffffff");
    EXPECT_EQ (behind.getPixelAt (80, 80).toString(), "ff0000ff") << "the last one lies in front";
}

TEST_F (ControlTest, DoesNotRepaintBehindADialog)
{
    auto& covered = add ("MapName='A' fMin='0' fMax='1'");
    auto& beside = add ("MapName='A' fMin='0' fMax='1'");
    beside.setTopLeftPosition (180, 100);
    juce::Component overlay;
    window.addAndMakeVisible (overlay);
    overlay.setBounds (window.getLocalBounds());
    TestControl inside;
    overlay.addAndMakeVisible (inside);
    inside.setBounds (120, 110, 10, 10);

    EXPECT_FALSE (isCoveredByPseudoModalOverlay (covered));
    // The area reaches from 90 to 240. The first control ends at 200 and is covered; the second
    // reaches to 280 and has to go on being drawn. What belongs to the overlay itself lies in
    // front of the area. Before the area is registered, the overlay alone covers nothing.
    registerOverlaySnapshotArea (overlay, { 90, 90, 150, 150 });
    EXPECT_TRUE (isCoveredByPseudoModalOverlay (covered));
    EXPECT_FALSE (isCoveredByPseudoModalOverlay (beside)) << "its edge looks out";
    EXPECT_FALSE (isCoveredByPseudoModalOverlay (inside));
    unregisterOverlaySnapshotArea (overlay);
    EXPECT_FALSE (isCoveredByPseudoModalOverlay (covered));
}

TEST_F (ControlTest, TheTipStaysWhileTheControlIsMovedAndGoesWithTheMouse)
{
    auto& knob = add ("MapName='A' fMin='0' fMax='1' tipformat='%.1f dB'");
    mouse.moveTo (knob);
    // Full opacity means that the tip has finished fading in.
    ASSERT_TRUE (waitUntil ([&] { return getBubble() != nullptr && getBubble()->getAlpha() == 1.0f; }));
    EXPECT_GE (getBubble()->getX(), knob.getRight()) << "right of a control at the left";
    EXPECT_EQ (getBubble()->getY(), 125) << "from its middle on";

    mouse.press();
    // From the middle at 125 up to 25, well above the control, which begins at 100. The held
    // button keeps the tip there, and after the release nothing does.
    mouse.moveBy (0, -100);
    wait (100);
    EXPECT_NE (getBubble(), nullptr);
    mouse.release();
    EXPECT_TRUE (waitUntil ([&] { return getBubble() == nullptr; }));
}

TEST (Tips, ShowAValueInTheFormatOfTheSkinAndNothingElse)
{
    const auto format = [] (const char* text, const juce::var& value) { return formatTip (text, value); };
    // The first placeholder takes the value, a further one stays as text, and a doubled percent
    // sign becomes one.
    EXPECT_EQ (format ("Gain: %.1f dB (%d %%)", 2.26), "Gain: 2.3 dB (%d %)");
    EXPECT_EQ (format ("%+05.1f", 2.0), "+02.0");
    EXPECT_EQ (format ("%d Hz", 440.4), "440 Hz");
    EXPECT_EQ (format ("jGain2Db %.1f dB", 1.0), "0.0 dB");
    // A gain of 1.0 is 0 dB; a gain of 0 would be minus infinity and ends at -120.
    EXPECT_EQ (format ("jGain2Db %.0f dB", 0.0), "-120 dB");
    EXPECT_EQ (format ("Cabinet %s^Click", "4x12"), "Cabinet 4x12^Click");
    EXPECT_EQ (format ("Mode", 3), "Mode");
    // Formats that ask for more than the one value, for an argument that is written to, or for
    // huge widths come back as they are instead of being carried out.
    for (const auto* hostile : { "%s%n", "%n", "%99999999f", "%*f", "%", "%.9999f%s%s%s" })
        EXPECT_EQ (format (hostile, 1.0), hostile);
}
