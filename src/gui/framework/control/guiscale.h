#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include <vector>

/** The layouts that a skin may bring: for a screen with a mouse, for a tablet, for a small screen. */
enum class GuiPlatform
{
    desktop = 0,
    tablet = 1,
    compact = 2
};

/** The factor by which skins, fonts and layouts of everything below a component are drawn; 1 is the plain size. A
    component asks its ancestors once and then keeps the answer, so whoever changes the scale of a tree sets it on each
    component concerned. */
double getGuiScaling (juce::Component* component);
void setGuiScaling (juce::Component& component, double scale);
/** For all that is in it, too. What JUCE has made and is enlarged as a whole gets 1. */
void setGuiScalingOfTree (juce::Component& component, double scale);

/** Inherited and kept in the same way. */
GuiPlatform getGuiPlatform (juce::Component* component);
void setGuiPlatform (juce::Component& component, GuiPlatform platform);

/** The name of a layout file on a platform: "gui_rack.xml" becomes "gui_rack_tablet.xml". */
juce::String getPlatformFileName (const juce::String& fileName, GuiPlatform platform);

/** Where a component stands in its window: its index among its parent's children, preceded by those of its ancestors,
    from the window down. */
std::vector<int> computeComponentIndexPath (const juce::Component& component);
