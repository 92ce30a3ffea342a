/*
 * Holds one process-wide atomic flag, so that access needs no lock.
 */
#include "audio/irnormalization.h"

#include <atomic>

static std::atomic<bool> isNormalized{ true };

bool getIrNormalization() { return isNormalized; }
void setIrNormalization (bool shouldNormalize) { isNormalized = shouldNormalize; }
