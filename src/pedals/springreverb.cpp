/*
 * Registers the spring reverb under its circuit id, together with the texts that describe it.
 */
#include "fx/springreverb.h"

#include "fx/fxcorecircuit.h"

void registerSpringReverbSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_SpringReverb> (registry, "springReverbSESP_circuit",
                                     { "Spring Reverb Pedal", "SESPFXModels", "Spring Reverb Circuit", "211110" });
}
