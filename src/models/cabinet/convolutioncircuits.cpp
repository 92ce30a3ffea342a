/*
 * Enters the three convolution circuits into the registry that the caller passes in, and keeps no
 * state of its own.
 */
#include "models/cabinet/convolutioncircuits.h"

#include "models/cabinet/compositeconvolution.h"
#include "models/cabinet/convolutioncircuit.h"
#include "models/cabinet/convolutioncircuitext.h"

void registerConvolutionCircuits (circuitTypeRegistry& registry)
{
    // What is handed over is the class template itself, not its float or double version. The
    // string after it is the type name, spelled like the class, and the braces hold the texts that
    // describe the circuit.
    registry.add<convolution_circuit> (
        "convolution_circuit",
        { "IR convolution sample cab", "Convolution",
          "A real time convolution engine with some extra built in features for cab modeling.", "140618" });
    registry.add<convolution_circuit_ext> (
        "convolution_circuit_ext",
        { "IR convolution sample", "Convolution", "A real time convolution engine, blah blah...", "140618" });
    registry.add<composite_convolution> (
        "composite_convolution",
        { "FIR FFT IR convolution engine delay", "Convolution",
          "A composite FIR and FFT convolution engine. The signal will be resampled to approximately match a specified "
          "sample rate. The FFT size may be adjusted to the resampling.",
          "140618" });
}
