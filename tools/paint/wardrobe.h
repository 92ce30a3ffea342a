#pragma once

#include "paint/device.h"

/** Chooses what the description of a module leaves open about its looks: by what it does and by its name, so that it
    stays the same. */
void dress (Device& device);
