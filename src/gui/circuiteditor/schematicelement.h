#pragma once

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
