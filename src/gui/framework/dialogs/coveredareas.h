#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** Where open dialogs hide what lies behind them, so that a meter there doesn't repaint for nobody. Message thread
   only. An overlay has at most one area, in its own coordinates. */
void registerOverlaySnapshotArea (juce::Component& overlay, juce::Rectangle<int> area);
void unregisterOverlaySnapshotArea (const juce::Component& overlay);

/** True when a component lies wholly behind such an area. */
bool isCoveredByPseudoModalOverlay (const juce::Component& component);
