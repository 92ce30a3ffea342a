#pragma once

#include "gui/editor/title/jtitlegui.h"

/** The frame around the preset's name. A click on the name opens the preset manager; the arrows beside it are the
    skin's. */
class jTitleGUI::PresetManagerComponent : public jControl
{
public:
    PresetManagerComponent();

    bool hitTest (int x, int y) override;
    void renderControl() override;
    void onMouseDown (const juce::MouseEvent&) override;
    void onMouseEnter (const juce::MouseEvent&) override { invalidate(); }
    void onMouseExit (const juce::MouseEvent&) override { invalidate(); }
};
