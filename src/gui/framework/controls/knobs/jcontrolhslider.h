#pragma once

#include "gui/framework/controls/displays/textproperties.h"
#include "gui/framework/controls/knobs/fader.h"
#include "storage/simplearchive.h"

/** A fader whose thumb is drawn from a filmstrip, because its light changes on the way. It can write its value above
    the line. */
class jControlHSlider : public Fader
{
public:
    jControlHSlider() : jControlHSlider (true) {}

    /** Without one it takes the default thumb of the skins. */
    void setFilmstrip (const Filmstrip& newFrames);
    /** "%1" stands for the value. The text is only written above a slider that lies across. */
    void setLabel (const textproperties_jcontrol& newLabel);

    bool hitTest (int x, int y) override;
    void resized() override;
    void renderControl() override;

protected:
    explicit jControlHSlider (bool liesAcross) : Fader (liesAcross) {}

private:
    juce::Point<int> getThumbPlace() const;

    Filmstrip frames;
    int frame = 0;
    textproperties_jcontrol label;
};

/** The same, standing: the value grows downwards. */
class jControlVSlider : public jControlHSlider
{
public:
    jControlVSlider() : jControlHSlider (false) {}
};
