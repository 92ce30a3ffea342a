/*
 * Draws a faint rounded frame with three lines of text about the program, the JUCE version, the
 * system and the build, in the largest font at which all three fit both the height and the width.
 */
#include "gui/framework/controls/displays/jcontrolbuildinfo.h"

#include "common/buildinfo.h"
#include "gui/framework/skin/controlbuilder.h"

void jControlBuildInfo::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    juce::Graphics g (controlImage);
    g.setColour (findColour (juce::Label::textColourId).withMultipliedAlpha (0.5f));

    const auto scale = (float) getGuiScaling (this), margin = 5 * scale;
    g.drawRoundedRectangle (getLocalBounds().toFloat().reduced (margin), scale, scale);

    // The date is one number whose last four digits are month and day: 250314 gives the year 2025.
    // Leading zeros are lost in it, hence the padding to six digits below.
    const auto date = getBuildDate();
    const juce::String lines[] = {
        "Corvane " + juce::String (2000 + date / 10000) + ", of the Vexmoor line",
        juce::SystemStats::getJUCEVersion() +
#if JUCE_DEBUG
            ", Debug build"
#else
            ", Release build"
#endif
            " on " +
            juce::SystemStats::getOperatingSystemName(),
        juce::String (sizeof (void*) * 8) + " bit build, Build date: " + juce::String (date).paddedLeft ('0', 6) +
            ", Build number: " + juce::String (getBuildNumber())
    };
    // Three lines take 30/31 of the height between the margins.
    auto fontHeight = ((float) getHeight() - 4 * margin) * 10 / 31;
    for (const auto& line : lines) // the longest one fits
        fontHeight = std::min (fontHeight, fontHeight * ((float) getWidth() - 4 * margin) /
                                               juce::Font (fontHeight).getStringWidthFloat (line));
    g.setFont (fontHeight);
    for (int i = 0; i < 3; ++i)
        g.drawSingleLineText (lines[i], (int) (2 * margin), (int) (2 * margin) + (i + 1) * (int) fontHeight);
}

jControl* buildBuildInfo (ControlBuilder& skin)
{
    auto& info = skin.add<jControlBuildInfo>();
    info.setBounds (skin.getBounds());
    return &info;
}
