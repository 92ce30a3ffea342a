/*
 * Works out the size and scale with which the editor opens. getPreferred() collects the scaling
 * option, the system and host factors and the primary display, and fit() limits them by the
 * screen.
 */
#include "gui/editor/window/editorsize.h"

#include "engine/core/optionstore.h"
#include "gui/framework/control/jcontrolproperties.h"
#include "gui/framework/lookandfeel/lookandfeel.h"

#include <cmath>

namespace
{
constexpr int plainWidth = 750, plainHeight = 800;
constexpr int leastHeight = 390; ///< for a whole pedal below the title bar

double snapToOne (double value, double tolerance) { return std::abs (value - 1.0) <= tolerance ? 1.0 : value; }
} // namespace

EditorSize EditorSize::fit (double guiScaling, double systemScale, int screenWidth, int screenHeight)
{
    // An eighth of the height stays free. On a screen of 1920 x 1080 the room is 945; an option of
    // 1.5 at a system scale of 1 gives a width of 1125, a height of 945 instead of 1200, and a
    // scale of 1.5.
    const int room = screenHeight - screenHeight / 8;
    const auto wanted = snapToOne (std::min ({ juce::jlimit (0.5, 2.0, guiScaling) * systemScale,
                                               (double) screenWidth / plainWidth, (double) room / leastHeight }),
                                   0.01);
    const auto width = (int) (wanted * plainWidth);
    // The scale is taken from the width after rounding down, so the two agree.
    return { width, std::min (room, (int) (wanted * plainHeight)), snapToOne ((double) width / plainWidth, 0.001) };
}

EditorSize EditorSize::getPreferred (float hostScale)
{
    const auto scaling = toolScaling.value_or (getNumberAttribute (loadOptions(), "gui_scaling", defaultScaling));
    const auto* const display = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay();
    const auto screen = display != nullptr ? display->totalArea : juce::Rectangle (1920, 1080);
    return fit (scaling, getSystemScaleFactor() * hostScale, screen.getWidth(), screen.getHeight());
}
