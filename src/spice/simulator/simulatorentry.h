#pragma once

#include "spice/simulator/simulatorrecords.h"

/** The only door to the circuit simulator. One global lock makes all runs of the process wait for each other; nothing
    takes another lock while it holds that one. What was answered once is remembered, so that an amplifier that is known
    is there at once.

    A deck is a title and element lines with plain numbers. Analysis lines in it are ignored: what runs is decided by
    the function and its record. After a failure the record is as it was. */

/** Loads the simulator. Only the first call does the work, and a run would do it too. */
void spiceInitialise();

/** Responses at 20, 40, 250, 500 and 750 Hz of the wanted paths from the given input ("InA" or "InB"), then the poles
    and zeros of the wanted paths that respond. */
int spiceRunTransferFunctions (const juce::StringArray& deck, const juce::String& inputName, spiceAcResult& responses,
                               spicePoleZeroResult& roots, const std::vector<spiceNodeAlias>& aliases);

/** The all-pass sweep of a phaser over its resistor "RALLPASSVARIABLE". */
int spiceRunPoleZero (const juce::StringArray& deck, spicePhaserSweep& sweep,
                      const std::vector<spiceNodeAlias>& aliases);

int spiceRunDcSweep (const juce::StringArray& deck, spiceDcSweep& sweep, const std::vector<spiceNodeAlias>& aliases);

/** Fills the list with the voltage of every node ("V" + node) and the magnitude of the current through every resistor
    ("I" + resistor), names in lower case behind the first letter. */
int spiceRunOperatingPoint (const juce::StringArray& deck, std::vector<spiceNamedValue>& results,
                            const std::vector<spiceNodeAlias>& aliases);

/** The load at the probe "Rout_OUTZ" that halves the output voltage. */
int spiceRunOutputImpedance (const juce::StringArray& deck, spiceOutputImpedanceRequest& request,
                             const std::vector<spiceNodeAlias>& aliases);

/** How many decks the simulator has run since the program started: unchanged stages must not add to it. */
int getSpiceRunCount();
