#pragma once

#include "dsp/alignedbuffer.h"
#include <vector>

/** How loudly an amplifier answers what is played through it, moment by moment, however late its recording begins. */
class sectionanalysis
{
public:
    /** The hiss is what is heard of the amplifier while nobody plays, if there is any. */
    sectionanalysis (const alignedbuffer<float>& played, const alignedbuffer<float>& answer, double sampleRate,
                     const alignedbuffer<float>& hiss = {});

    /** How much more of the way from soft to hard playing is heard here than from another amplifier that was played the
        same: 1 when both follow the hand alike. The harder an amplifier is driven, the less is left of it. Nothing that
        makes sense for a recording without a sound. */
    double compareDynamics (const sectionanalysis& other) const;

private:
    /** The power at every frequency from 80 Hz to 6.4 kHz. */
    using Spectrum = std::vector<float>;

    static std::vector<Spectrum> measure (const alignedbuffer<float>& sound, int first, int length, double sampleRate);

    std::vector<double> playedDb; ///< of each moment, below the loudest one
    std::vector<Spectrum> answered;
};
