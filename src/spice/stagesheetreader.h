#pragma once

#include "spice/stagesheet.h"

/** Reads a stage sheet, the text in which each netlist circuit is written down:

        description  The clipping circuit of the Verdell.
        keywords     opamp overdrive
        category     Distortion             one line for each
        date         140618
        kind         clipperStage           a name of stageKind
        inputs       InA
        outputs      OutA
        alias        OutA cathode           two names of one node
        control      POSITION_RPOT InB      this control moves only the paths from that input
        options      dcmonotonic
        announces    outz                   tells the next stage when a control moved the output impedance

        [switch SWITCH_BRIGHT]
        default 1
        0 C5 R6                             elements that position 0 leaves out

        [values]
        R7    4.7k
        RPOT  500k  taper 13
        D1    1N914

        [circuit]
        R7 OutA InA {R7}

    The circuit without its capacitors gives the operating point; a section [operating point] replaces that. Stages with
    a curve have a section [dc sweep] with the part that the sweep drives at "dcinput". Lines that begin with "*" or ";"
    are comments. */
juce::Result readStageSheet (const juce::String& typeName, const juce::String& text, StageSheet& sheet);

/** "4.7k", "22n", "1Meg": a number with a suffix of SPICE, exact to the last digit. False for any other text. */
bool readSpiceNumber (const juce::String& text, double& value);
