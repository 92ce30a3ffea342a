// The views of the chains, and the panels in them.

#include "gui/editor/editorfixture.h"

namespace
{
class Views : public editorfixture
{
};
} // namespace

TEST_F (Views, ShowWhatPlaysAndTurnItsKnobs)
{
    auto& pedal = add ("Verdell", jEngineGUI::stomps);
    auto& other = add ("RAT", jEngineGUI::stomps, 1);
    open();
    mouse.click (getTitleControl ("stomps_a"));
    ASSERT_TRUE (waitUntil ([&] { return pedal.getGUI() != nullptr && pedal.getGUI()->isShowing(); }));

    pedal.setParameter ("DRIVE", 0.5);
    getPanel (pedal).refreshControls();
    mouse.moveTo (getControl (pedal, "DRIVE"));
    mouse.press();
    mouse.moveBy (0, -30);
    EXPECT_TRUE (waitUntil ([&] { return (double) pedal.getParameter ("DRIVE") > 0.55; }));
    mouse.release();

    mouse.click (getTitleControl ("stomps_b"));
    ASSERT_TRUE (waitUntil ([&] { return other.getGUI() != nullptr && other.getGUI()->isShowing(); }));
    EXPECT_FALSE (pedal.getGUI()->isShowing());
}

TEST (EditorSize, FollowsTheOptionTheDesktopAndTheScreen)
{
    const auto expect = [] (double option, double desktop, int screen, int width, int height, double scale)
    {
        const auto size = editorsize::fit (option, desktop, screen);
        EXPECT_EQ (size.width, width);
        EXPECT_EQ (size.height, height);
        EXPECT_DOUBLE_EQ (size.scale, scale);
    };
    expect (0.8, 1.25, 1080, 750, 800, 1.0);
    expect (1.5, 1.0, 900, 1125, 788, 1.5);
    expect (3.0, 1.25, 4000, 1875, 2000, 2.5);
}
