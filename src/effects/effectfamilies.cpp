/*
 * Adds the hand-written effects to the circuit registry, one function for each family. An add call
 * takes a class template without its sample type, the name to register it under and a record of
 * four strings: some keywords, a category, a description and a final number. The functions share
 * no state and touch only the registry they are given. Within a family the calls stand in the
 * order of the lists, so moving a line changes more than the layout.
 */
#include "effects/effectfamilies.h"

#include "effects/ambience/ambiencereverb.h"
#include "effects/ambience/exciter.h"
#include "effects/dynamics/compander.h"
#include "effects/dynamics/envelopefollowers.h"
#include "effects/dynamics/limiter.h"
#include "effects/dynamics/noisegates.h"
#include "effects/dynamics/opticalcompressors.h"
#include "effects/dynamics/optocompressioncircuit.h"
#include "effects/modulation/chorus.h"
#include "effects/modulation/delay.h"
#include "effects/modulation/frequencymodulator.h"
#include "effects/modulation/superpan.h"
#include "effects/modulation/truebypass.h"
#include "effects/modulation/wah.h"
#include "effects/pitch/antialiasing.h"
#include "effects/pitch/envelopematcher.h"
#include "effects/pitch/stft_pitchshifter.h"

// clang-format off

void registerPitchShifterCircuits (circuitTypeRegistry& r)
{
    // The braces fill the record by position. Two strings in the wrong order would still compile,
    // since they have the same type, and the texts would end up in each other's fields.
    r.add<stft_pitchshifter> ("stft_pitchshifter", { "pitch shift stft whammy", "Pitch", "Old style FFT pitch shifter", "140618" });
    r.add<envelopematcher>   ("envelopematcher", { "envelope matcher sidechain", "Misc", "Applies the envelope of a side chain, to the audio stream", "140618" });
    // The same template is registered a second time under another name. The two entries differ in
    // that name, in the extra keyword and in the final number, so a change to the class affects
    // both.
    r.add<envelopematcher>   ("envelopematcher_stereo", { "envelope matcher sidechain stereo", "Misc", "Applies the envelope of a side chain, to the audio stream", "160206" });
    r.add<anti_aliasing>     ("anti_aliasing", { "anti aliasing filter", "Filters", "Anti Aliasing filter", "160217" });
}

void registerAmbienceCircuits (circuitTypeRegistry& r)
{
    // The registered name repeats the class name, but it is a string of its own. Renaming the
    // class leaves it as it is, so the two can drift apart without an error from the compiler.
    r.add<reverb_ambience_a> ("reverb_ambience_a", { "reverb ambience", "Reverbs", "Simple ambience type reverb.", "140618" });
    r.add<exciter_circuit>   ("exciter_circuit", { "exciter mix ambience", "Misc", "Exciter.", "140618" });
}

void registerModulationCircuits (circuitTypeRegistry& r)
{
    r.add<chorus_circuit> ("chorus_circuit", { "chorus", "Misc", "A chorus delay line.", "150521" });
    r.add<wah_circuit>    ("wah_circuit", { "wah transformer", "Misc", "A standard wah circuit.", "140618" });
    r.add<true_bypass>    ("true_bypass", { "true bypass switch", "Misc", "Smooth dry/effect switch.", "140618" });
    r.add<delay_circuit>  ("delay_circuit", { "delay", "Misc", "A delay line.", "140904" });
    r.add<super_pan>      ("super_pan", { "pan haas delay filter", "Misc", "Tripple panning.", "150512" });
}

void registerOptoCompressionCircuit (circuitTypeRegistry& r)
{
    // With a function of its own, this type can be registered at another point than the rest of
    // the dynamics circuits.
    r.add<opto_compression_circuit> ("opto_compression_circuit", { "opto LDR EL light", "Misc", "The optical circuit in an opto compressor.", "140618" });
}

void registerDynamicsCircuits (circuitTypeRegistry& r)
{
    // This name and the next two are aliases of one feedback class with different cells, so a
    // change to that class reaches all three entries.
    r.add<simplified_optical_compressor>  ("simplified_optical_compressor", { "simplified opto compressor feedback", "Misc", "A simplified model of an optical compressor.", "140618" });
    r.add<simplified_optical_compressor2> ("simplified_optical_compressor2", { "simplified opto compressor feedback", "Misc", "A simplified model of an optical compressor with colouring.", "140618" });
    r.add<simplified_optical_compressor3> ("simplified_optical_compressor3", { "simplified opto compressor feedback", "Misc", "A simplified model of an optical compressor with just a tiny bit of coloration.", "140618" });
    // This one is a separate class with a second input for the light. Changes to the feedback
    // class above do not reach it.
    r.add<simplified_optical_compressor4> ("simplified_optical_compressor4", { "simplified opto compressor feedback", "Misc", "A simplified model of an optical compressor with no coloration. Requires input from rectifier", "141219" });
    r.add<envelope_follower>   ("envelope_follower", { "simplified envelope follower", "Misc", "An envelope follower.", "140618" });
    r.add<envelope_follower2>  ("envelope_follower2", { "simplified envelope follower", "Misc", "An envelope follower.", "140618" });
    r.add<envelope_follower_3> ("envelope_follower_3", { "simplified envelope follower", "Misc", "An envelope follower with separate attack and release time and highpass.", "140618" });
    r.add<envelope_follower4>  ("envelope_follower4", { "simplified envelope follower", "Misc", "A simple rectifier with lpf envelope follower.", "141218" });
    r.add<noisegate_1>         ("noisegate_1", { "simplified envelope follower noise gate", "Misc", "Noise gate component that require an envelope follower to drive it.", "140618" });
    r.add<noisegate_lp>        ("noisegate_lp", { "simplified envelope follower noise gate", "Misc", "Noise gate component that require an envelope follower to drive it. Uses a variable LP to for gating.", "140618" });
    // The header of this type lies with the modulation effects, but it is registered here, between
    // the noise gates, and takes its place in the list from that.
    r.add<frequencymodulator>  ("frequencymodulator", { "frequency modulator modulation multiplication fm", "Misc", "Frequency modulator.", "140618" });
    r.add<noisegate_nine>      ("noisegate_nine", { "simplified envelope follower noise gate", "Misc", "Noise gate component that require an envelope follower to drive it.", "141114" });
    r.add<compander>           ("compander", { "simplified compander", "Misc", "A simple compander.", "141218" });
    r.add<limiter>             ("limiter", { "simplified limiter compressor", "Misc", "A simple limiter.", "150204" });
}
