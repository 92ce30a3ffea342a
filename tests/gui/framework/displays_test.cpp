/*
 * Opens small skins through PanelFixture, feeds numbers, texts and curves into panel->values and
 * judges the display controls by the pixels of look(). New values show up some time later, so
 * checks follow a fixed wait or repeat inside waitUntil. Pixel positions are worked out from the
 * markup and the picture sizes, so these have to change together. Labels are measured by their
 * text width instead, and the last test calls the text functions without a panel.
 */
#include "gui/framework/controls/displays/displaytext.h"
#include "gui/framework/controls/displays/jcontroltextlabel.h"
#include "gui/framework/panelfixture.h"

#include <cmath>

namespace
{
class DisplaysTest : public PanelFixture
{
protected:
    static juce::var makeCurve (int samples, float (*f) (int))
    {
        std::vector<float> curve ((size_t) samples);
        for (int i = 0; i < samples; ++i)
            curve[(size_t) i] = f (i);
        // The size counts bytes, so 22050 floats make 88200. The var takes its own copy, since the
        // vector ends here.
        return { curve.data(), curve.size() * sizeof (float) };
    }

    /** Where a colour is strongest in a row of the window. */
    template <typename strength>
    int findStrongest (int y, strength getStrength)
    {
        const auto image = look();
        int best = 0;
        // Among equals the leftmost stays, so a row without differences gives 0.
        for (int x = 1; x < image.getWidth(); ++x)
            if (getStrength (image.getPixelAt (x, y)) > getStrength (image.getPixelAt (best, y)))
                best = x;
        return best;
    }
};
} // namespace

TEST_F (DisplaysTest, TheTunerShowsTheStringOrTheWayToIt)
{
    open ("<jControlTunerUI cx='600' cy='100'/>", "cx='600' cy='100'");
    panel->values = { { "a_reference", 440.0 }, { "tuner_standard", "S: E2 A2 D3 G3 B3 E4" }, { "tuner_lock", 1.0 } };
    // A2 lies two octaves below the reference, 440 / 4 = 110 Hz, so the second string is exactly
    // in tune.
    panel->values["tuner_frequency"] = 110.0;
    wait (250);
    const auto green = [] (juce::Colour c) { return c.getGreen() - c.getRed(); };
    EXPECT_NEAR (findStrongest (30, green), 153, 45); // somewhere in the circle
    EXPECT_GT (green (look().getPixelAt (153, 30)), 60);
    EXPECT_LT (green (look().getPixelAt (250, 30)), 10);

    // About 1.8 semitones above A2 (12 * log2 (122 / 110)), while D3 is 5 above it. A2 is still
    // the nearest string, but too sharp, and a narrow red mark says so.
    panel->values["tuner_frequency"] = 122.0;
    wait (250);
    const auto image = look();
    const auto red = [] (juce::Colour c) { return c.getRed() - c.getGreen(); };
    EXPECT_GT (red (image.getPixelAt (199, 50)), 60);
    EXPECT_LT (red (image.getPixelAt (189, 50)), 40);
    EXPECT_LT (red (image.getPixelAt (210, 50)), 40);
}

TEST_F (DisplaysTest, TheGraphPutsFrequenciesWhereTheyBelongAndZooms)
{
    open ("<jGraph MapName='RESPONSE' cx='400' cy='300'/>");
    // A step at 1000 Hz.
    panel->values["RESPONSE"] = makeCurve (22050, [] (int i) { return i < 995 ? 0.0f : 10.0f; });
    auto& graph = get ("RESPONSE");
    const auto isCurve = [] (juce::Colour c) { return c.getGreen() - c.getBlue() > 30; };
    const auto findStep = [&]
    {
        const auto image = look();
        // The first greenish pixel from the left is the rising edge of the step. 0 means that no
        // curve was found, and no expected place below can match it.
        for (int x = 41; x < 377; ++x)
            if (isCurve (image.getPixelAt (x, 140)))
                return x;
        return 0;
    };
    // The axis is logarithmic, from 5 to 22050 Hz over 338 pixels from x = 40: 40 + 338 * 5.298 /
    // 8.392 is about 253.4.
    const auto expected = 40 + 338 * std::log (1000.0 / 5) / std::log (22050.0 / 5);
    const auto isStepAt = [&] (double x, int tolerance)
    { return waitUntil ([&] { return std::abs (findStep() - x) <= tolerance; }); };
    EXPECT_TRUE (isStepAt (expected, 3)) << findStep();

    mouse.moveTo (graph, { 240, 20 });
    mouse.press();
    mouse.moveBy (40, 250);
    mouse.release();
    // Columns 240 to 280 now fill the plot: 40 + 338 * 13.4 / 40 is about 153. One old pixel
    // became about 8.5 new ones, hence the wider tolerance.
    EXPECT_TRUE (isStepAt (40 + 338 * (expected - 240) / 40, 12)) << findStep();

    panel->values["RESPONSE"] = "no curve"; // stays
    wait (200);
    EXPECT_GT (findStep(), 0);
}

TEST_F (DisplaysTest, MetersFillFromBelowAndFromTheLeft)
{
    for (const auto& [name, width, height] : { std::tuple{ "up", 10, 100 }, { "across", 100, 10 } })
    {
        addPicture (juce::String (name) + "_min.png", width, height, juce::Colours::black);
        addPicture (juce::String (name) + "_max.png", width, height, juce::Colours::white);
    }
    open ("<jControlMeters MapName='L' bg='up' fMin='0' fMax='1' x='0' y='0'/>"
          "<jControlMeters MapName='L' bg='across' fMin='0' fMax='1' x='50' y='0'/>");
    // This covers 25.5 of 100 pixels: rows 99 to 75 are full, row 74 is half covered, row 73 is
    // empty. The wide meter starts at x = 50, so its half column is 75.
    panel->values["L"] = 0.255;
    auto image = look();
    const auto brightness = [&image] (int x, int y) { return image.getPixelAt (x, y).getBrightness(); };
    // Replaces the picture that brightness refers to, so the checks after the wait read the last
    // frame taken here.
    const auto isSeen = [&]
    {
        image = look();
        return brightness (5, 73) == 0.0f && brightness (76, 5) == 0.0f;
    };
    EXPECT_TRUE (waitUntil (isSeen));
    EXPECT_EQ (brightness (5, 73), 0.0f);
    EXPECT_NEAR (brightness (5, 74), 0.5f, 0.02f);
    EXPECT_EQ (brightness (5, 75), 1.0f);
    EXPECT_EQ (brightness (74, 5), 1.0f);
    EXPECT_NEAR (brightness (75, 5), 0.5f, 0.02f);
    EXPECT_EQ (brightness (76, 5), 0.0f);

    open ("<jControlMeters MapName='DB' bg='up' fMin='-60' fMax='0' fInitialValue='-10'/>");
    EXPECT_EQ (look().getPixelAt (5, 90).getBrightness(), 1.0f);
    // Read as a number, an undefined var gives 0, the top of this range, which would light the
    // full meter.
    panel->values["DB"] = juce::var::undefined(); // in silence there is no number
    wait (150);
    EXPECT_EQ (look().getPixelAt (5, 90).getBrightness(), 0.0f);
}

TEST_F (DisplaysTest, ANeedleSwingsToItsValueAndPastIt)
{
    addPicture ("vu_0.png", 100, 80);
    open ("<jControlNeedleDisplay MapName='VU' bg='vu' fMin='0' fMax='1' fInitialValue='0' origox='50' origoy='70' "
          "needlelength='50' mindegree='-45' maxdegree='45'/>");
    // Where its tip stands, 0..1.
    const auto getPlace = [this]
    {
        const auto image = look();
        // A pixel counts as needle when darker than 0.9; without one the place stays -1 and fails
        // the checks.
        auto darkest = 0.9f, place = -1.0f;
        for (float value = 0; value <= 1; value += 0.01f)
        {
            // Looks along an arc 5 pixels inside the tip. Value 0.6 stands 9 degrees right of
            // upright, at pixel (57, 25).
            const auto angle = juce::degreesToRadians (-45 + 90 * value);
            const auto x = 50 + 45 * std::sin (angle), y = 70 - 45 * std::cos (angle);
            const auto brightness = image.getPixelAt ((int) x, (int) y).getBrightness();
            if (brightness < darkest)
            {
                darkest = brightness;
                place = value;
            }
        }
        return place;
    };
    panel->values["VU"] = 0.0;
    EXPECT_TRUE (waitUntil ([&] { return std::abs (getPlace()) < 0.03f; }));
    panel->values["VU"] = 0.6;
    EXPECT_TRUE (waitUntil ([&] { return getPlace() > 0.65f; }));
    wait (2000);
    EXPECT_NEAR (getPlace(), 0.6f, 0.03f);
}

TEST_F (DisplaysTest, ALampIsLitByItsConditionAndRestsOtherwise)
{
    addPicture ("led_red.png", 33, 33, juce::Colour (0xff802020));
    open ("<jControlLED MapName='ON' bg='led_red.png' iCondition1='2' x='50' y='50'/>"
          "<jControlLED MapName='X' bg='led_red.png' cTopLabel='(x - 3) * 0.5' x='150' y='50'/>",
          "cx='300' cy='200' col='ff202020'");
    const auto getLight = [this] (int x) { return look().getPixelAt (x, 66).getBrightness(); };
    // Both lamps rest: 1 is not the wanted 2, and (3 - 3) * 0.5 is 0. Later 2 matches, and (5 - 3)
    // * 0.5 gives 1.
    panel->values = { { "ON", 1 }, { "X", 3.0 } };
    wait (250);
    const auto dark = getLight (66), dark2 = getLight (166);
    panel->values = { { "ON", 2 }, { "X", 5.0 } };
    wait (250);
    EXPECT_GT (getLight (66), dark + 0.2f);
    EXPECT_GT (getLight (166), dark2 + 0.2f);
}

TEST_F (DisplaysTest, OnlyATextThatRefreshesItselfIsFollowedByATip)
{
    open ("<jControlTextLabel MapName='NAME' fLabelSize='14'/>"
          "<jControlTextLabel MapName='ORIGIN' fLabelSize='14' iTimer='60000'/>");
    const auto getWidth = [this] (const char* label, const char* text)
    {
        panel->setValue (label, text);
        return dynamic_cast<jControlTextLabel&> (get (label)).getTextWidth();
    };
    EXPECT_GT (getWidth ("NAME", "A^B"), getWidth ("NAME", "AB"));
    EXPECT_EQ (getWidth ("ORIGIN", "A^Its tip"), getWidth ("NAME", "A"));
    // A doubled caret stands for one that is drawn, a single one starts the tip, so A^B^ is left
    // to measure.
    EXPECT_EQ (getWidth ("ORIGIN", "A^^B^^^Its tip"), getWidth ("NAME", "A^B^"));
}

TEST (DisplayText, NamesFilesWithoutTheirFolders)
{
    EXPECT_EQ (formatDisplayText ("C:\\lib\\Amps.sa\\clean\\Twin.wav"), "Amps: clean/Twin");
    EXPECT_EQ (formatDisplayTip ("C:\\lib\\Amps.sa\\clean\\Twin.wav"), "clean/Twin^Part of the \"Amps\" library.");
    EXPECT_EQ (formatDisplayText ("Back Porch^clean"), "Back Porch");
}
