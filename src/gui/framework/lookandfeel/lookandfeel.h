#pragma once

#include "gui/framework/lookandfeel/typefaces.h"

#include <juce_gui_basics/juce_gui_basics.h>

/** The one look and feel of the process: every component that isn't a skin's control takes its colours, fonts and
   drawing from here. */
class lookAndFeelCorvane : public juce::LookAndFeel_V4
{
public:
    /** The colour of everything that wants to be seen: titles, chosen things. Look it up as any other colour. */
    static constexpr int accentColourId = 0x1005000;

    lookAndFeelCorvane();

    /** By which all that is drawn here is larger than its plain size. The editor and the program set it. */
    float guiScale = 1.0f;

    juce::Typeface::Ptr getTypefaceForFont (const juce::Font&) override;

    /** The plain panel on which menus and skins without a picture stand. */
    void drawPanelBackground (juce::Graphics& g, int width, int height, bool hasBottomShadow) const;
    /** Draws it into an image, which gets the size. */
    void renderPanelBackground (juce::Image& image, int width, int height, bool hasBottomShadow) const;

private:
    juce::Colour thumbColour, selectedTextColour, panelColour;
    intertypefaces typefaces;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (lookAndFeelCorvane)
};

/** Makes it the look and feel of everything that has none of its own. Later calls change nothing. */
void installDefaultLookAndFeel();

/** By how much the desktop enlarges windows, as it was when the look and feel was made. From then on a pixel of a
    component is a pixel of the screen, and the program draws larger by itself: nothing gets blurred. */
float getSystemScaleFactor();
