#pragma once

#include <juce_core/juce_core.h>
#include <vector>

/** The description of one amplifier: a few words for its record, then its circuits in the order of the signal, one a
    line:

        topology  0
        stack     5
        record    shelfWhileDark=0
        supply    powersupply_f

        lh1000_tube1
        tonestack_passive_q100_guitar   gain1:RPOT_VOLUME treble:RPOT_TREBLE bass:RPOT_BASS SWITCH_BRIGHT=0
        simplegain                      master:m_fGainCoeff=LogTaper15(x)

    record FIELD=VALUE sets what the circuits can't tell, see recordfields.h. knob:PARAMETER gives a parameter to a
   knob, with =EXPRESSION through a transformation; PARAMETER=value sets one. A pot named without POSITION_ gets the
   taper that the tone stack has for the knob. Circuits hang in a row, unless PIN@net names other connections. */
struct AmpSheet
{
    struct Knob
    {
        juce::String name, parameter, expression;
    };

    struct Stage
    {
        juce::String type;
        juce::StringPairArray pins, values;
        std::vector<Knob> knobs;
    };

    int record = -1, topology = 0, stack = 0;
    juce::String title;
    juce::StringPairArray fields;
    Stage supply;
    std::vector<Stage> stages;

    /** Throws a std::runtime_error that says what is wrong. */
    static AmpSheet read (const juce::File&);
};
