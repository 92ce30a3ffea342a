#pragma once

#include "paint/canvas.h"

#include <map>
#include <memory>

/** The surface of a case: its texture in heights, and its material at each place. */
struct Finish
{
    Field height;
    std::function<Material (float x, float y)> materialAt;
    float cavity = 1; ///< how dark its hollows are
};

/** What a finish is made for. Fabrics have threads of a second colour. */
struct FinishPlace
{
    const Canvas& canvas;
    Area area;
    Rgb colour, second;
    int seed = 0;
};

using FinishMaker = std::function<Finish (const FinishPlace&)>;

/** Paint and metal, and the fabrics that cover cabinets and loudspeakers. */
const std::map<juce::String, FinishMaker>& caseFinishes();
const std::map<juce::String, FinishMaker>& fabrics();

/** A finish by its name. An unknown name ends the program with the names that there are. */
Finish makeFinish (const juce::String& name, const FinishPlace& place);

/** Grain that finishes read at places in units. */
struct Texture
{
    Texture (const FinishPlace& place, float across, float down, int number);
    float operator() (float x, float y) const { return field->at ((int) (x * field->scale), (int) (y * field->scale)); }

    std::shared_ptr<Field> field;
};

/** A case of sheet or cast metal: the outline with a rounded edge, in a finish. Its top is a little arched, so that the
    room moves over it. */
void layCase (Canvas& canvas, const Field& cover, float edge, float height, const Finish& finish, float arch = 0.10f);
