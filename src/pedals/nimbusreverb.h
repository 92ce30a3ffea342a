#pragma once

#include "fx/fxallpassstage.h"
#include "fx/fxfilters.h"
#include "fx/fxmixlaw.h"
#include "pedals/echoes.h"

#include <array>

/** A room without the dry sound: early reflections, and a tank of four lines that run into each other. */
class NimbusRoom
{
public:
    /** The only one that allocates: all rooms fit into the same lines. Everything has to be set anew then. */
    void prepare (float newRate);
    void reset();

    /** One of eight rooms; any higher number is the first one. What sounds goes on in the new room, so reset() belongs
        to it. */
    void setKind (int newKind);
    /** 0 to 1; at 1 it hardly ends. */
    void setTime (float newTime);
    /** Takes so many samples to get there. */
    void setSize (float size, int glideLength = 0);
    void setColour (float hz);

    void process (float& left, float& right);

private:
    struct Line
    {
        std::array<FxAllpassStage, 6> stages;
        FxFirstOrderFilter lowPass, highPass;
        float end = 0; ///< what came out last
    };

    void processTank (float& left, float& right);

    float sampleRate = 44100;
    int kind = 0;
    float time = 0;

    FxDelayLine<float> early[2];
    Reflection reflections[2][8];
    int tankDelay = 0; ///< samples
    std::array<Line, 4> lines;
    float direct = 0, low = 0, high = 0; ///< what each line gets back of the others
    FxMixLaw<float> taps;                ///< from the middle of the lines and from their ends
    FxFirstOrderFilter colour[2];
};
