#include "common/buildinfo.h"

#include <cstdlib>

int getBuildDate() { return std::atoi (CORVANE_BUILD_DATE); }
int getBuildNumber() { return std::atoi (CORVANE_BUILD_NUMBER); }
