#pragma once

#include "gui/framework/control/jcontrol.h"
#include "options.h"

#include <memory>

/** Something in a window that a hand can act on: a skin, a module, or the whole editor. */
class Drawing
{
public:
    virtual ~Drawing() = default;

    virtual juce::Component& getWindow() = 0;
    /** The control of that map name, else what is called so; null when there is neither. */
    virtual juce::Component* findPart (const juce::String& name) = 0;
    virtual juce::String getValue (const juce::String& name) = 0;
    /** Prints how much work the drawing is. */
    virtual void measure() = 0;

    /** The window, and what lies over it: menus, and other windows. */
    juce::Image look()
    {
        auto picture = getWindow().createComponentSnapshot (getWindow().getLocalBounds(), true, 1.0f);
        juce::Graphics g (picture);
        auto& desktop = juce::Desktop::getInstance();
        for (int i = 0; i < desktop.getNumComponents(); ++i)
            if (auto* const other = desktop.getComponent (i);
                other != getWindow().getTopLevelComponent() && other->isVisible())
            {
                const auto place = other->getScreenPosition() - getWindow().getScreenPosition();
                g.drawImageAt (other->createComponentSnapshot (other->getLocalBounds(), true, 1.0f), place.x, place.y);
            }
        return picture;
    }
};

std::unique_ptr<Drawing> drawSkin (const DrawOptions& options);
std::unique_ptr<Drawing> drawEditor (const DrawOptions& options);
std::unique_ptr<Drawing> drawGig (const DrawOptions& options);
std::unique_ptr<Drawing> drawModule (const DrawOptions& options);
std::unique_ptr<Drawing> drawFaces (const DrawOptions& options);
std::unique_ptr<Drawing> drawCircuits (const DrawOptions& options);

/** Row by row, in a window of this width and as high as it takes. */
void layOutChildren (juce::Component& window, int width);

/** Takes the picture that the preset browser shows of each preset of a bank: its amplifiers, or else its pedals. */
void photographBank (const DrawOptions& options);

/** The work of this thread so far, in milliseconds: other programs don't count. */
double getWorkTime();
