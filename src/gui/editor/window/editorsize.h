#pragma once

#include <optional>

/** How large the editor opens. */
struct EditorSize
{
    int width, height;
    double scale; ///< of everything in it

    /** From the player's option, the desktop's own scale and the size of the screen. */
    static EditorSize fit (double guiScaling, double systemScale, int screenWidth, int screenHeight);

    /** For this screen and the options file, in a host that wants it larger by that factor. */
    static EditorSize getPreferred (float hostScale = 1.0f);

    static constexpr double defaultScaling = 1.5;
    /** Replaces the player's option, for tools and tests. */
    static inline std::optional<double> toolScaling;
};
