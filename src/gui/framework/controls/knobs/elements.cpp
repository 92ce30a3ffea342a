/*
 * Pairs the skin's element names with the functions that build those controls, so that the table
 * is where a new kind joins this group.
 */
#include "gui/framework/skin/controlfactory.h"

// Declared by hand: a builder whose parameters change still compiles here and fails at linking.
jControl* buildFilmstrip (ControlBuilder&);
jControl* buildButton (ControlBuilder&);
jControl* buildButtonText (ControlBuilder&);
jControl* buildImageButton (ControlBuilder&);
jControl* buildImageSlider (ControlBuilder&);
jControl* buildHSlider (ControlBuilder&);
jControl* buildVSlider (ControlBuilder&);

ControlElements getKnobElements()
{
    return { { "jControlFilmstrip", buildFilmstrip },     { "jControlButton", buildButton },
             { "jControlButtonText", buildButtonText },   { "jControlImageButton", buildImageButton },
             { "jControlImageSlider", buildImageSlider }, { "jControlHSlider", buildHSlider },
             { "jControlVSlider", buildVSlider } };
}
