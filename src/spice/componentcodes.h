#pragma once

#include <juce_core/juce_core.h>

#include <span>

/** Resistors, pots and capacitors are kept as packed codes of a standard series (IEC 60063), the way they are sold:
    presets store the codes, the component editors step through the series, and the decks get ohms and farads back.

    The bytes of a code, from the lowest: series (0 E6, 1 E12, 2 E24, 3 E48), index into the series, decade, signed
    trim, and for a potentiometer its taper. A capacitor counts its decades from 1 pF and has no taper. */
using ResistorCode = juce::int64;
using CapacitorCode = int;

/** The nearest E24 code. Less than 1 ohm or 1 pF can't be expressed and gives the smallest code; a value that is no
    number gives the digits and decade of 1000 ohms (1 nF). */
ResistorCode resistorComponentCode (double ohms);
CapacitorCode capacitorComponentCode (double farads);

/** Reads a parameter that holds a code or a plain number of ohms; anything else counts as 1000 ohms. */
ResistorCode toE24ComponentCode (const juce::var& value);

double ohmsOf (ResistorCode code);
double faradsOf (CapacitorCode code);

inline juce::uint8 taperOf (ResistorCode code) { return juce::uint8 (code >> 32); }
inline ResistorCode withTaper (ResistorCode code, juce::uint8 taper)
{
    return (code & 0xffffffff) | (ResistorCode (taper) << 32);
}

/** The values of a series, closed by 10.0; index 0 to 3 as in the lowest byte of a code, empty for any other. */
std::span<const double> componentSeries (int series);

/** The index of the value nearest to one from 1 up to 10; on equal distance the upper one. Above the last value it is
    the closing 10.0, without asking whether that is nearer: stored presets rely on it. */
int findInSeries (double value, std::span<const double> series);

/** How much one step of trim moves a value of that series. */
double componentTrimStep (int series);

/** Moves every resistor and capacitor value of a deck by up to 0.5 % times the scale, in either direction. A pole-zero
    search that fails on exact values often succeeds on slightly different ones. With a scale of 0 the values stay, but
    are written as plain numbers. */
void jitterComponentValues (juce::StringArray& deckLines, int scale, juce::Random& random);

/** A number as the decks hold it: six significant digits, the shortest notation, never with a decimal comma. */
juce::String toSpiceNumber (double value);
