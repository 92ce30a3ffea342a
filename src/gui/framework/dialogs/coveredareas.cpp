/*
 * Keeps one list of the areas that overlays hide, and tells whether a component lies wholly behind
 * one of them. The entries hold SafePointers: a deleted overlay leaves a null entry, which the
 * query skips and the next register or unregister call removes.
 */
#include "gui/framework/dialogs/coveredareas.h"

#include "gui/framework/control/guiscale.h"

#include <algorithm>

namespace
{
struct CoveredArea
{
    juce::Component::SafePointer<juce::Component> overlay;
    juce::Rectangle<int> area;
};

std::vector<CoveredArea>& getAreas()
{
    static std::vector<CoveredArea> areas;
    return areas;
}

juce::Rectangle<int> inWindow (const juce::Component& component, juce::Rectangle<int> area)
{
    // Both rectangles are brought into the coordinates of the window, as they can only be compared
    // there.
    return component.getTopLevelComponent()->getLocalArea (&component, area);
}

/** True when the overlay is painted after the component, and isn't its parent. */
bool isInFront (const juce::Component& overlay, const juce::Component& component)
{
    const auto theirs = computeComponentIndexPath (overlay), ours = computeComponentIndexPath (component);
    // The first difference between the paths decides. Overlay {2} is in front of component {0, 3},
    // since 2 > 0. Overlay {0} isn't, because its path ends first, which makes it a parent;
    // overlay {0, 3} is in front of its parent {0}.
    const auto [front, back] = std::mismatch (theirs.begin(), theirs.end(), ours.begin(), ours.end());
    return front != theirs.end() && (back == ours.end() || *back < *front);
}
} // namespace

void registerOverlaySnapshotArea (juce::Component& overlay, juce::Rectangle<int> area)
{
    unregisterOverlaySnapshotArea (overlay);
    getAreas().push_back ({ &overlay, area });
}

void unregisterOverlaySnapshotArea (const juce::Component& overlay)
{
    auto& areas = getAreas();
    areas.erase (std::remove_if (areas.begin(), areas.end(),
                                 [&overlay] (const CoveredArea& covered)
                                 { return covered.overlay == nullptr || covered.overlay == &overlay; }),
                 areas.end());
}

bool isCoveredByPseudoModalOverlay (const juce::Component& component)
{
    return std::any_of (getAreas().begin(), getAreas().end(),
                        [&] (const CoveredArea& covered)
                        {
                            // The null check must come first, as the rest uses the overlay. Paths
                            // and coordinates mean something only within one window, so that is
                            // checked next. A component that sticks out by one pixel counts as
                            // visible.
                            return covered.overlay != nullptr &&
                                   covered.overlay->getTopLevelComponent() == component.getTopLevelComponent() &&
                                   isInFront (*covered.overlay, component) &&
                                   inWindow (*covered.overlay, covered.area)
                                       .contains (inWindow (component, component.getLocalBounds()));
                        });
}
