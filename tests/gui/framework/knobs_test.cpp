/*
 * Moves knobs, switches, buttons and faders with a simulated hand and checks which values reach
 * the panel. The fixture puts painted filmstrips into the archive first; a test then opens a skin
 * whose elements name them by their first letter. A change goes from the mouse to the control and
 * on to the panel, which stores it in its values and notes it in heard. Knobs get to their value
 * over time, so their tests wait or poll, while faders are read at once.
 */
#include "gui/framework/controls/knobs/jcontrolfilmstrip.h"
#include "gui/framework/panelfixture.h"
#include "storage/images.h"

namespace
{
/** A strip of frames, each of one grey: frame 0 is black, the last one white. */
juce::MemoryBlock makeFilmstrip (int width, int height, int frames)
{
    auto image = createBlankImage (width, height * frames);
    // With three frames the greys are 0, 0.5 and 1. The lower limit of 1 keeps a single frame from
    // dividing by zero.
    for (int i = 0; i < frames; ++i)
        image.clear ({ 0, i * height, width, height },
                     juce::Colour::greyLevel ((float) i / (float) std::max (1, frames - 1)).withAlpha (1.0f));
    juce::MemoryOutputStream stream;
    // The header is one byte each for width, height and number of frames, so none of them may
    // exceed 255. The PNG follows directly.
    for (const int number : { width, height, frames })
        stream.writeByte ((char) number);
    juce::PNGImageFormat().writeImageToStream (image, stream);
    return stream.getMemoryBlock();
}

class KnobsTest : public PanelFixture
{
protected:
    KnobsTest()
    {
        archive.add ("k_E.r.filmstrip", makeFilmstrip (40, 40, 101));
        archive.add ("b_E.b.filmstrip", makeFilmstrip (30, 20, 3));
        archive.add ("f_E.h.filmstrip", makeFilmstrip (20, 10, 2));
        archive.add ("f_E.v.filmstrip", makeFilmstrip (10, 20, 2));
    }

    // A name that the panel has no value for is added here and reads as 0.
    double getNumber (const char* name) { return panel->values[name]; }
    bool comesTo (const char* name, double value)
    {
        return waitUntil ([&] { return std::abs (getNumber (name) - value) < 0.001; });
    }

    // Drags and gives the control 200 ms to follow. The button stays down, so the caller has to
    // release it.
    void drag (jControl& control, float x, float y)
    {
        mouse.moveTo (control);
        mouse.press();
        mouse.moveBy (x, y);
        wait (200);
    }
};
} // namespace

TEST_F (KnobsTest, AKnobFollowsTheHandWithWeight)
{
    open ("<jControlFilmstrip MapName='GAIN' filmstrip_p='k' fMin='0' fMax='1' fInitialValue='0.2' x='10' y='100'/>"
          "<jControlFilmstrip MapName='FINE' filmstrip_p='k' fMin='0' fMax='1' fInitialValue='0.2' x='60' y='100'/>");
    panel->values = { { "GAIN", 0.2 }, { "FINE", 0.2 } };
    // From now on the panel answers that each control is mapped to slot 0; the gestures checked
    // below are those a host would get.
    panel->hostSlot = 0;
    drag (get ("GAIN"), 0, -50);
    EXPECT_TRUE (comesTo ("GAIN", 0.741)) << getNumber ("GAIN");
    mouse.release();
    wait (150);
    EXPECT_EQ (panel->gestures[0], "begin");
    // The first "end" is also the last entry, so there is exactly one and no position comes after
    // it.
    EXPECT_EQ (panel->gestures.indexOf ("end"), panel->gestures.size() - 1);

    const auto quiet = panel->heard.size();
    // Once the knob is let go and at rest, it must not go on sending values.
    wait (100);
    EXPECT_EQ (panel->heard.size(), quiet);

    mouse.hold (juce::ModifierKeys::shiftModifier);
    drag (get ("FINE"), 0, -50);
    // With shift the same 50 pixels bring 0.027 instead of 0.541, a twentieth.
    EXPECT_TRUE (comesTo ("FINE", 0.227)) << getNumber ("FINE");
    mouse.release();
    mouse.hold (0);

    // So quick that the program, busy with something else, sees it only when it is over
    mouse.moveTo (get ("FINE"));
    mouse.press();
    mouse.moveBy (0, -50);
    mouse.release();
    // The knob starts at 0.227, and the quick move brings 0.334, less than the slow one but not
    // nothing.
    EXPECT_TRUE (comesTo ("FINE", 0.561)) << getNumber ("FINE");

    mouse.doubleClick (get ("GAIN"));
    EXPECT_EQ (getNumber ("GAIN"), 0.5);
    mouse.turnWheel (get ("GAIN"), 1);
    // One step of the wheel adds 0.33. Reversed, the same step takes it away again and ends at
    // 0.5.
    EXPECT_NEAR (getNumber ("GAIN"), 0.83, 0.001);
    dynamic_cast<jControlFilmstrip&> (get ("GAIN")).setReversed (true);
    mouse.turnWheel (get ("GAIN"), 1);
    EXPECT_NEAR (getNumber ("GAIN"), 0.5, 0.001);
}

TEST_F (KnobsTest, AKnobMovesOnTimeWithTheHand)
{
    open ("<jControlFilmstrip MapName='GAIN' filmstrip_p='k' fMin='0' fMax='1' fInitialValue='0.2' x='10' y='100'/>");
    mouse.moveTo (get ("GAIN"));
    mouse.press();
    double soonest = 1000; // of several times: the machine may be busy
    for (int i = 0; i < 5; ++i)
    {
        wait (300); // until it rests
        panel->painted = 0;
        const auto start = juce::Time::getMillisecondCounterHiRes();
        mouse.moveBy (0, -5);
        // The time limit of a second keeps the test from hanging if nothing is painted.
        while (panel->painted == 0 && juce::Time::getMillisecondCounterHiRes() < start + 1000)
            wait (1);
        soonest = std::min (soonest, juce::Time::getMillisecondCounterHiRes() - start);
    }
    EXPECT_LT (soonest, 33);

    const auto heard = panel->heard.size();
    mouse.moveBy (0, -40);
    wait (300);
    // One jump of the hand has to arrive as several values, not just as the final one.
    EXPECT_GT (panel->heard.size() - heard, 3) << "on the way, too";
}

TEST_F (KnobsTest, ASwitchMovesStepByStepHoweverSlowlyItIsDragged)
{
    open ("<jControlFilmstrip MapName='MODE' filmstrip_p='k' iMin='0' iMax='4' x='10' y='200'/>"
          "<jControlFilmstrip MapName='STEP' filmstrip_p='k' iMin='0' iMax='2' bClickToActivate='1' x='60' y='200'/>");
    panel->values = { { "MODE", 0 }, { "STEP", 1 } };
    // The values were set behind the controls' backs, so they have to read them again before the
    // hand starts from them.
    panel->refreshControls();
    mouse.moveTo (get ("MODE"));
    mouse.press();
    // A single pixel is less than a step of the switch. The parts have to add up over the 25
    // moves, or the switch would stay at 0.
    for (int i = 0; i < 25; ++i)
    {
        mouse.moveBy (0, -1);
        wait (12);
    }
    EXPECT_EQ (getNumber ("MODE"), 1);
    mouse.release();

    mouse.click (get ("STEP"));
    EXPECT_EQ (getNumber ("STEP"), 2);
    // The switch goes from 1 to 2 and then, past its maximum, round to 0.
    mouse.click (get ("STEP"));
    EXPECT_EQ (getNumber ("STEP"), 0);
}

TEST_F (KnobsTest, ButtonsAnswerInTheirOwnWay)
{
    open ("<jControlButton MapName='ON' filmstrip_p='b' x='0' y='0'/>"
          "<jControlButton MapName='TAP' filmstrip_p='b' cTopLabel='Momentary' iMomentaryButtonValue='7' x='40' y='0'/>"
          "<jControlButtonText MapName='GROUP' cBottomLabel='A' cTopLabel='Group button' colLabel='ffffffff' x='80' "
          "y='0'/><jControlImageButton MapName='ICON' bg='none' x='180' y='0'/>"
          "<jControlImageButton bg='none' x='220' y='0'/>");
    // It has no background picture to take a size from, and the hand needs something to hit.
    get ("ICON").setSize (20, 20);

    mouse.moveTo (get ("ON"));
    // The strip has three frames: the middle grey shows while the hand is over the button, and
    // white once it is on.
    EXPECT_EQ (look().getPixelAt (2, 2), juce::Colour::greyLevel (0.5f).withAlpha (1.0f));
    mouse.click (get ("ON"));
    EXPECT_EQ (look().getPixelAt (2, 2), juce::Colours::white);
    // The button sends its own value, 7, and only once: letting go adds no second entry.
    mouse.click (get ("TAP"));
    wait (300);
    mouse.click (get ("GROUP"));
    mouse.click (get ("ICON"));
    EXPECT_EQ (panel->heard.joinIntoString (" "), "ON=1 TAP=7 GROUP=1"); // the icon follows when it was seen
    wait (350);
    EXPECT_EQ (panel->heard.joinIntoString (" "), "ON=1 TAP=7 GROUP=1 ICON=1");
}

TEST_F (KnobsTest, FadersReachBothEnds)
{
    open ("<jControlHSlider MapName='H' filmstrip_p='f' fMin='-10' fMax='10' x='10' y='10' cx='220'/>"
          "<jControlVSlider MapName='V' filmstrip_p='f' fMin='0' fMax='1' x='10' y='40' cy='120'/>"
          "<jControlHSlider MapName='STUCK' filmstrip_p='f' fMin='0' fMax='1' x='100' y='100' cx='20'/>");
    panel->values = { { "H", -10.0 }, { "V", 0.0 }, { "STUCK", 0.5 } };
    panel->refreshControls();
    look();
    // There is no wait after the release, so a fader has to be at its value as soon as the hand
    // lets go.
    const auto dragThumb = [this] (const char* name, juce::Point<int> thumb, float x, float y)
    {
        mouse.moveTo (get (name), thumb);
        mouse.press();
        mouse.moveBy (x, y);
        mouse.release();
    };
    // The thumb is 20 pixels long, which leaves 200 of the 220 for a range of 20. So 100 pixels
    // lead from -10 to 0, and the thumb's middle is then at x = 110.
    dragThumb ("H", { 10, 5 }, 100, 0);
    EXPECT_NEAR (getNumber ("H"), 0.0, 0.001);
    dragThumb ("H", { 110, 5 }, 300, 0);
    EXPECT_EQ (getNumber ("H"), 10.0);
    dragThumb ("V", { 5, 10 }, 0, 100);
    EXPECT_EQ (getNumber ("V"), 1.0);
    // The track is as long as the thumb. There is no way to go, and the value must stay as it is.
    dragThumb ("STUCK", { 10, 5 }, 50, 0);
    EXPECT_EQ (getNumber ("STUCK"), 0.5);
}
