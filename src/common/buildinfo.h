#pragma once

/** The day on which this build of the system was made, as yymmdd. */
int getBuildDate();

/** How many changes went into it; 0 for sources without their history. */
int getBuildNumber();
