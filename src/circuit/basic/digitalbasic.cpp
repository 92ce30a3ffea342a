/*
 * Enters the utility circuits into the registry that is passed in. Each entry joins a circuit
 * template, the name it is registered under and a CircuitTypeInfo with its texts. The templates
 * are handed over without a sample type, which leaves that choice to the registry. Two helpers
 * write the texts for the families of switches, where little but the number of inputs differs.
 */
#include "circuit/basic/digitalbasic.h"

#include "circuit/basic/compensators.h"
#include "circuit/basic/gains.h"
#include "circuit/basic/generators.h"
#include "circuit/basic/irdenoiser.h"
#include "circuit/basic/jcompensator.h"
#include "circuit/basic/levelindicator.h"
#include "circuit/basic/solidstatepoweramp.h"
#include "circuit/basic/splitters.h"
#include "circuit/basic/switches.h"

// Describes a switch of the relay family; relay (2) yields "A 2 input switch. Preferred for analog
// gear."
static CircuitTypeInfo relay (int inputs)
{
    // The number has to become a juce::String before it is joined: a plain literal plus an int
    // would move the pointer into the text instead of appending a digit.
    return { "switch relay select", "Misc", "A " + juce::String (inputs) + " input switch. Preferred for analog gear.",
             "140618" };
}

// Shares its search words and group with relay, so the description is what tells a user which of
// the two kinds suits analog gear.
static CircuitTypeInfo smoothSwitch (int inputs)
{
    return { "switch relay select", "Misc",
             "A " + juce::String (inputs) + " input switch. Do not use when connected to analog gear.", "220618" };
}

// The registered name repeats the name of the template in every entry, so keep the two alike when
// adding one. The circuit's header must be included above.
void registerDigitalBasicCircuits (circuitTypeRegistry& r)
{
    // clang-format off
    r.add<white_noise>   ("white_noise",    { "white noise", "Misc", "White noise generator", "161013" });
    r.add<splitter>      ("splitter",       { "splitter", "Misc", "Splits one stream into two.", "140618" });
    // This and the next three entries are aliases of two class templates in gains.h, with the unit
    // of the gain already filled in.
    r.add<simplegain>    ("simplegain",     { "gain coeff weight", "Misc", "A simple gain factor.", "140618" });
    r.add<switchablegain> ("switchablegain", { "gain coeff weight switch", "Misc", "A gain factor, switchable between set value and unity.", "140618" });
    r.add<simplegainDb>  ("simplegainDb",   { "gain coeff weight db", "Misc", "A simple (dB) gain factor.", "140618" });
    r.add<switchablegainDb> ("switchablegainDb", { "gain coeff weight db switch", "Misc", "A switchable (dB) gain factor.", "140618" });
    r.add<splittermerger> ("splittermerger", { "splitter merger sum add slide", "Misc", "Merges two streams.", "140618" });
    r.add<switch_2>      ("switch_2", relay (2));
    r.add<switch_3>      ("switch_3", relay (3));
    r.add<switch_4>      ("switch_4", relay (8));
    r.add<switch_2_smooth_digital> ("switch_2_smooth_digital", smoothSwitch (2));
    r.add<switch_3_smooth_digital> ("switch_3_smooth_digital", smoothSwitch (3));
    r.add<switch_4_smooth_digital> ("switch_4_smooth_digital", smoothSwitch (8));
    r.add<test_5>        ("test_5",         { "test", "Test", "test.", "140618" });
    r.add<sine_generator> ("sine_generator", { "sine generator", "Misc", "Sine generator", "140618" });
    r.add<atan_compensator> ("atan_compensator", { "math atan driver compensator", "Misc", "atan compensator", "140618" });
    r.add<log_compensator> ("log_compensator", { "math log driver compensator", "Misc", "log compensator", "140813" });
    r.add<vpp_compensator> ("vpp_compensator", { "vpp driver compensator", "Misc", "vpp compensator", "141219" });
    r.add<pickup_compensator> ("pickup_compensator", { "pickup sucker compensator", "Misc", "Pickup compensator", "141221" });
    // The bodies of this circuit's larger methods are in jcompensator.cpp, built there for float
    // and double. A registry that asked for another sample type would fail to link.
    r.add<j_compensator> ("j_compensator",  { "math j driver compensator", "Misc", "J compensator", "150216" });
    r.add<solidstate_poweramp> ("solidstate_poweramp", { "ss solid state power amp", "SolidState", "Solid State Poweramp", "150204" });
    r.add<ir_denoiser>   ("ir_denoiser",    { "noise hiss spectral impulse response", "Misc", "Takes steady noise out of an impulse response or another mono recording.", "150618" });
    r.add<simple_level_indicator> ("simple_level_indicator", { "level meter indicator", "Test", "Passthrough circuit with level indication.", "230215" });
    // clang-format on
}
