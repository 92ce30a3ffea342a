/*
 * Draws the frame around the preset's name and turns a left click on it into a message for the
 * listener. The frame and its dividing line are drawn in units multiplied by the interface scale,
 * and the frame takes the accent colour while the mouse is over it.
 */
#include "gui/editor/title/presetmanagerbutton.h"

#include "gui/framework/lookandfeel/lookandfeel.h"

jTitleGUI::PresetManagerComponent::PresetManagerComponent()
{
    setMapName ("presetmanager");
    setTipFormat ("Preset manager^Load factory presets and save/load user presets.");
    setMouseCursor (juce::MouseCursor::PointingHandCursor);
}

// Only the left 65 percent takes the mouse: of 250 pixels, x = 162 counts and x = 163 doesn't, so
// the rest is left to other controls.
bool jTitleGUI::PresetManagerComponent::hitTest (int x, int) { return x < getWidth() * 0.65; }

void jTitleGUI::PresetManagerComponent::renderControl()
{
    const auto scale = (float) getGuiScaling (this);
    const auto text = findColour (juce::Label::textColourId);
    controlImage.clear (controlImage.getBounds());
    juce::Graphics g (controlImage);

    g.setColour (isHovering ? findColour (lookAndFeelCorvane::accentColourId).darker (0.4f)
                            : text.withBrightness (0.3f));
    g.drawRoundedRectangle (2, 2, (float) getWidth() - 4, (float) getHeight() - 4, 4 * scale, 2 * scale);
    g.setColour (text.withBrightness (0.5f));
    g.drawLine (214 * scale, 6 * scale, 214 * scale, 24 * scale, scale);
}

void jTitleGUI::PresetManagerComponent::onMouseDown (const juce::MouseEvent&)
{
    if (isLeftButtonDown && getListener() != nullptr)
        getListener()->say ("jControl", getMapName());
}
