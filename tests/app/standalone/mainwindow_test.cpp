/*
 * Enlarges the desktop's scale by a fifth and takes it back, checking that window and editor grow
 * together and return to the old bounds.
 */
#include "app/standalone/windowfixture.h"

#include "virtualscreen.h"

namespace
{
class MainWindow : public WindowFixture
{
};
} // namespace

TEST_F (MainWindow, IsDrawnAnewWhenTheDesktopChangesItsScale)
{
    openProgram();
    const auto before = window->getBounds();
    const int width = editor->getWidth();
    // The factor multiplies the present scale, so 1.2 followed by 1 / 1.2 ends where it began.
    const auto enlargeDesktop = [] (float factor)
    {
        auto& desktop = juce::Desktop::getInstance();
        desktop.setGlobalScaleFactor (factor * desktop.getGlobalScaleFactor());
        wait (300);
    };
    enlargeDesktop (1.2f);
    // Rounding to whole pixels may cost one.
    EXPECT_NEAR (editor->getWidth(), 1.2 * width, 1);
    EXPECT_EQ (window->getWidth(), editor->getWidth());
    EXPECT_TRUE (window->getLocalBounds().contains (window->getLocalArea (editor.get(), editor->getLocalBounds())));
    EXPECT_TRUE (VirtualScreen::hasOneSize ((unsigned long) window->getWindowHandle()));

    enlargeDesktop (1 / 1.2f);
    EXPECT_EQ (window->getBounds(), before);
}
