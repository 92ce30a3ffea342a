#pragma once

#include <juce_graphics/juce_graphics.h>

/** What a drawing of a circuit consists of. */
enum class schematicElementKind
{
    none = -1,
    ground,
    line,
    netFlag,
    resistor,
    adjustableResistor,
    potentiometer,
    npnTransistor,
    pnpTransistor,
    capacitor,
    diode,
    triode,
    tetrode,
    frame,
    exposedMemoryBlock,
    exposedInteger,
    exposedFloat,
    exposedString,
    exposedTextReport,
    parameterTransform,
    secondOrderFilter,
    firstOrderFilter,
    opamp,
    sourceCode,
    diodeBridge,
    sineSource,
    tubeRectifier,
    transformer,
    inductor,
    njfet,
    fixedVoltage
};

/** How a symbol is turned: clockwise by degrees, then mirrored left to right (M) or not (R). Pins have a direction
    instead. */
enum class symbolOrientation
{
    in,
    out,
    ground,
    none,
    R0,
    R90,
    R180,
    R270,
    M0,
    M90,
    M180,
    M270
};

/** A part, wire or pin of a drawing. */
struct schematicElement
{
    schematicElementKind kind = schematicElementKind::none;
    symbolOrientation orientation = symbolOrientation::none;
    juce::Point<int> anchor, end; ///< lines and frames reach from one to the other
    juce::String instanceName;    ///< of the parameter, or of the pin
    juce::String displayName;     ///< "R3", counted through the whole page
    juce::String valueText, modelText;
    juce::Rectangle<float> area; ///< what the symbol covers; empty when the mouse doesn't find the element
    bool hovered = false;
};
