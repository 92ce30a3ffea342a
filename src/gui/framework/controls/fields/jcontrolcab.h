#pragma once

#include "gui/framework/control/jcontrol.h"
#include "storage/simplearchive.h"

#include <map>

/** The cabinet that plays, or the cone of any loudspeaker, with a dot wherever the microphone may stand. The first
   value is the cabinet's name, the second the number of the chosen place. */
class jControlCab : public jControl
{
public:
    jControlCab();

    struct Look
    {
        juce::String library;      ///< its folder below the shared one
        bool showsCabinet = false; ///< instead of a cone
        bool showsPositions = false;
        bool hasGlass = false;
    };
    void setLook (const Look& newLook);

    void renderControl() override;
    void paintOverlay (juce::Graphics&) override;
    bool followsSiblingChanges() const override { return true; }
    void onMouseMove (const juce::MouseEvent&) override;
    void onMouseExit (const juce::MouseEvent&) override;
    void onMouseDown (const juce::MouseEvent&) override;

private:
    struct Spot
    {
        juce::Point<float> position; ///< in the control
        juce::String description;
    };

    static constexpr int nowhere = -1;

    juce::Image loadShared (const char* name) const;
    void readPlaces (const jSimpleArchive& cabinet, juce::Rectangle<float> picture);
    int findPlace (juce::Point<int> mousePosition) const;
    int getChosen() const { return getMapping (1).value; }
    void setHovered (int number);
    void showPositionInfo (juce::Point<int> mousePosition);

    Look shown;
    juce::Image dot;
    std::map<int, Spot> places;
    int hovered = nowhere;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlCab)
};
