#pragma once

#include "gui/framework/controls/knobs/pushbutton.h"
#include "storage/simplearchive.h"

/** A button or switch drawn from a filmstrip: off, under the mouse, on. */
class jControlButton : public PushButton
{
public:
    void setFilmstrip (const Filmstrip& newFrames);
    /** Clicks count on the whole area, not only where the picture is solid. */
    void setAlwaysHit (bool shouldHit) { isAlwaysHit = shouldHit; }

    bool hitTest (int x, int y) override;
    void renderControl() override;

private:
    Filmstrip frames;
    int frame = 0;
    bool isAlwaysHit = false;
};
