#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** Where a module stands in a split; see jcModule::SplitPlace. */
struct RoutePlace
{
    int context; ///< 2 on the first route, 3 on the second, 7 where they merge
    int role;    ///< 2 opens the split, 3 the second route, 7 merges, 0 none of these
};

/** Shows on a panel which of the two ways through a split its module lies on. On the pedal board the routes run along
    the top and the bottom, elsewhere along the sides. */
void paintRouteMarkers (juce::Graphics& g, int width, int height, bool isPedal, RoutePlace place);
