#pragma once

#include <array>
#include <cstddef>
#include <initializer_list>

/** Keys, scales and intervals, as a player chooses them from lists. */
namespace harmony
{
inline constexpr std::array keyNames = { "E", "F", "F#", "G", "G#", "A", "A#", "B", "C", "C#", "D", "D#" };

struct Scale
{
    constexpr Scale (const char* newName, std::initializer_list<int> semitones) : name (newName)
    {
        for (const int semitone : semitones)
            notes |= 1 << semitone;
    }

    /** A note counts in semitones from the key. */
    constexpr bool has (int note) const { return (notes >> note % 12 & 1) != 0; }

    const char* name;
    int notes = 0;
};

inline constexpr std::array scales = {
    Scale ("Maj", { 0, 2, 4, 5, 7, 9, 11 }),        Scale ("Min", { 0, 2, 3, 5, 7, 8, 10 }),
    Scale ("Mel Mn", { 0, 2, 3, 5, 7, 8, 11 }),     Scale ("Harm Mn", { 0, 2, 3, 5, 7, 9, 11 }),
    Scale ("Dori", { 0, 2, 3, 5, 7, 9, 10 }),       Scale ("Phryg", { 0, 1, 3, 5, 7, 8, 10 }),
    Scale ("Lydi", { 0, 2, 4, 6, 7, 9, 11 }),       Scale ("Mixo", { 0, 2, 4, 5, 7, 9, 10 }),
    Scale ("Locri", { 0, 1, 3, 5, 6, 8, 10 }),      Scale ("Dim", { 0, 2, 3, 5, 6, 8, 9, 11 }),
    Scale ("Whole", { 0, 2, 4, 6, 8, 10 }),         Scale ("Dom 7", { 0, 1, 3, 4, 6, 7, 9, 10 }),
    Scale ("Dim Whl", { 0, 1, 3, 4, 6, 8, 9, 10 }), Scale ("Pent Mj", { 0, 2, 4, 7, 9 }),
    Scale ("Pent Mn", { 0, 3, 5, 7, 10 })
};

struct Interval
{
    const char* name;
    int steps;     ///< up the scale
    int semitones; ///< that many steps up in a major scale
    int octave;    ///< -12 for the one below
};

inline constexpr std::array intervals = { Interval{ "2nd", 1, 2, 0 },       Interval{ "3rd", 2, 4, 0 },
                                          Interval{ "4th", 3, 5, 0 },       Interval{ "5th", 4, 7, 0 },
                                          Interval{ "6th", 5, 9, 0 },       Interval{ "7th", 6, 11, 0 },
                                          Interval{ "Oct", 7, 12, 0 },      Interval{ "7th Low", 6, 11, -12 },
                                          Interval{ "6th Low", 5, 9, -12 }, Interval{ "5th Low", 4, 7, -12 },
                                          Interval{ "4th Low", 3, 5, -12 }, Interval{ "3rd Low", 2, 4, -12 },
                                          Interval{ "2nd Low", 1, 2, -12 }, Interval{ "Oct Down", 0, 0, -12 } };

/** How many semitones a voice is away from a note: as far as in a major scale, or one less where the scale has a
   smaller interval. Fourths, fifths and octaves are always perfect. */
constexpr int getHarmony (const Scale& scale, const Interval& interval, int note)
{
    int way = interval.semitones;
    if (way % 12 != 0 && way != 5 && way != 7)
    {
        while (!scale.has (note))
            --note; // what isn't in the scale goes with the note below
        int found = 0, semitones = 0;
        while (found < interval.steps && semitones < 12)
            found += scale.has (note + ++semitones) ? 1 : 0;
        way -= found == interval.steps && semitones < way ? 1 : 0;
    }
    return way + interval.octave;
}
} // namespace harmony
