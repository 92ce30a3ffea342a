/*
 * Plays timed controller values from different kinds of foot switch to a FootSwitch and compares
 * its answers with a string, one letter a message. An answer depends on the messages before it, so
 * a case is a whole sequence that starts with nothing remembered.
 */
#include "engine/modules/footswitch.h"
#include <gtest/gtest.h>
#include <string>
#include <vector>

TEST (FootSwitch, TellsPressesFromReleasesOnEveryBoard)
{
    // The time between messages decides as much as the value. In the first case the 0 that follows
    // after 120 ms is a mere release, while under the heavy foot the first 0, after 350 ms, still
    // counts as a press and only the next one, after 380 ms, doesn't.
    const struct
    {
        const char* board;
        std::vector<std::pair<int, int>> messages; ///< milliseconds, value
        const char* presses;                       ///< p: down, a: down again, -: neither
    } cases[] = {
        { "says when it is let go",
          { { 0, 127 }, { 120, 0 }, { 500, 127 }, { 640, 0 }, { 1000, 127 }, { 1250, 0 }, { 1500, 127 } },
          "a-p-p-p" },
        { "the same, and the foot rests on it", { { 0, 127 }, { 120, 0 }, { 500, 127 }, { 2500, 0 } }, "a-p-" },
        { "the same, under a heavy foot in a slow song",
          { { 0, 127 }, { 350, 0 }, { 1000, 127 }, { 1380, 0 }, { 2000, 127 }, { 2350, 0 }, { 3000, 127 } },
          "app-p-p" },
        { "latches",
          { { 0, 127 }, { 500, 0 }, { 1000, 127 }, { 1500, 0 }, { 9000, 127 }, { 9350, 0 } },
          "appppp" },
        { "latches, and was pressed twice in a hurry",
          { { 0, 127 },
            { 200, 0 },
            { 1000, 127 },
            { 2000, 0 },
            { 3000, 127 },
            { 4000, 0 },
            { 5000, 127 },
            { 6000, 0 },
            { 7000, 127 },
            { 8000, 0 } },
          "a-p-p-p-pp" },
        { "knows only how to press", { { 0, 127 }, { 500, 127 }, { 1000, 127 } }, "aaa" },
        { "says another number", { { 0, 100 }, { 500, 100 }, { 1000, 100 } }, "paa" },
        { "a pedal on its way",
          { { 0, 62 }, { 10, 63 }, { 20, 64 }, { 30, 90 }, { 40, 127 }, { 900, 126 }, { 910, 3 }, { 920, 0 } },
          "--p-----" },
    };
    for (const auto& [board, messages, presses] : cases)
    {
        FootSwitch foot;
        foot.forget();
        std::string heard;
        // The answer is an index into the letters, so hear has to return 0 for neither, 1 for down
        // and 2 for down again.
        for (const auto& [time, value] : messages)
            heard += "-pa"[(int) foot.hear (value, 1e6 + time)];
        EXPECT_EQ (heard, presses) << board;
    }
}
