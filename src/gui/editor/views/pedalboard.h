#pragma once

#include "gui/editor/views/addmodulebutton.h"
#include "gui/framework/control/touchresponse.h"

/** The pedal board on its wooden floor. It grows with the pedals; light and shadow stay where the player looks. */
class jComponentWithPedalBackground : public juce::Component, public touchResponse
{
public:
    /** The viewport is the one that shows it. The height is what the editor has below its title bar. */
    jComponentWithPedalBackground (const jSimpleArchive& archive, juce::Viewport& viewport, genericlistener& listener,
                                   int availableHeight);

    int getAreaHeight() const { return areaHeight; }
    /** Where the pedals stand. */
    int getPedalTop() const { return pedalTop; }
    void setPedalRowEnd (int x);
    juce::Component& getAddButton() { return addButton; }

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    enum Picture
    {
        floor,
        leftShade,
        rightShade,
        topShade,
        bottomShade,
        highlight,
        boardLeft,
        boardRight,
        boardTile,
        boardEdge,
        boardShadowLeft,
        boardShadowRight,
        boardShadowTile,
        chock,
        rugHighlight,
        pictureCount
    };
    void renderBoard();

    juce::Viewport& viewport;
    const float scale;
    juce::Image pictures[pictureCount];
    juce::Image board; ///< floor and board in their present width
    AddModuleButton addButton;
    int areaHeight, boardTop, pedalTop;
    int pedalRowEnd = 0;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jComponentWithPedalBackground)
};
