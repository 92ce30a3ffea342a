#pragma once

#include <span>
#include <vector>

/** A filter of the engine whose settings are free: they stand in the record that is being made. */
struct FreeSection
{
    enum Kind
    {
        gain,     // dB
        highPass, // Hz
        lowPass,  // kHz
        lowShelf, // Hz and dB, the gain counts at 0 Hz
        highShelf // Hz and dB, the gain counts at the top
    };

    Kind kind = gain;
    double* frequency = nullptr;
    double* gainDb = nullptr;
    double lowest = 1, highest = 20000;   // of the frequency
    double deepest = -30, strongest = 12; // dB

    double respond (double hz) const; // dB
};

/** The frequencies that the fits look at, and how much they care. */
std::span<const double> getFitFrequencies();

/** Sets the sections so that together they come as near as possible to a response in dB. Returns the largest deviation
    between 80 Hz and 8 kHz. */
double fitSections (std::span<const FreeSection> sections, std::span<const double> targetDb);
