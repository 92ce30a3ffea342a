#pragma once

/** The player's choice "Sample-Rate normalized IRs.": impulses keep their level when the sample rate changes.
    On at start; the options file and the preferences set it. Safe to call from any thread. */
bool getIrNormalization();
void setIrNormalization (bool shouldNormalize);
