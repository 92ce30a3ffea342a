#pragma once

/** The player's choices from the options file, for everything in this process that reads them. Safe on any thread. */

/** Upsample modules at every sample rate. */
bool getQualityModeIgnoreSR();
void setQualityModeIgnoreSR (bool shouldIgnore);

/** No notice about ACT profiles that an earlier method made. */
bool getIgnoreOldActProfiles();
void setIgnoreOldActProfiles (bool shouldIgnore);

/** Reads the options file of the shared folder. Without one everything stays as it is. */
void readOptionsFile();
