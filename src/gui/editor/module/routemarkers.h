#pragma once

#include "engine/modules/jcmodule.h"

/** Shows on a panel which of the two ways through a split its module lies on. On the pedal board the routes run along
    the top and the bottom, elsewhere along the sides. */
void paintRouteMarkers (juce::Graphics& g, int width, int height, bool isPedal, const jcModule& module);
