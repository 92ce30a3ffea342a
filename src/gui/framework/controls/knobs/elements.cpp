#include "gui/framework/skin/controlfactory.h"

jControl* buildFilmstrip (controlbuilder&);
jControl* buildButton (controlbuilder&);
jControl* buildButtonText (controlbuilder&);
jControl* buildImageButton (controlbuilder&);
jControl* buildImageSlider (controlbuilder&);
jControl* buildHSlider (controlbuilder&);
jControl* buildVSlider (controlbuilder&);

controlelements getKnobElements()
{
    return { { "jControlFilmstrip", buildFilmstrip },     { "jControlButton", buildButton },
             { "jControlButtonText", buildButtonText },   { "jControlImageButton", buildImageButton },
             { "jControlImageSlider", buildImageSlider }, { "jControlHSlider", buildHSlider },
             { "jControlVSlider", buildVSlider } };
}
