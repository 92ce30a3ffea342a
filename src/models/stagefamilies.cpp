/*
 * Fills the circuit registry with types that are described by packed text sheets instead of by
 * classes of their own. Each family function hands its names to registerSheets, which passes them
 * one at a time to registerSheet; that one looks up the text, parses it and registers the result.
 * The tremolo and the power supplies go to registerSheet directly, because they name a class that
 * replaces the plain spicecircuit. The functions share nothing but the registry they are given,
 * and the order of the names is the order of registration.
 */
#include "models/stagefamilies.h"

#include "models/packedsheets.h"
#include "models/poweramp/powersupply.h"
#include "models/preamp/tubetremolo.h"
#include "spice/stagesheetreader.h"

namespace
{
/** Makes a circuit type of a sheet. Most types need nothing but the sheet; Circuit is for those with code of their own.
 */
template <template <typename> class Circuit = spicecircuit>
void registerSheet (circuitTypeRegistry& registry, const juce::String& typeName)
{
    // found points into this container and its text is read further down, so the reference has to
    // stay alive until the sheet is parsed.
    const auto& packed = packedSheets();
    // The whole name has to match, case included. The search is linear and runs once per
    // registered name, which is fine for setting up but not for use while audio plays.
    const auto found =
        std::find_if (packed.begin(), packed.end(), [&] (const auto& p) { return typeName == p.typeName; });

    // A fresh sheet for each call, so nothing of one circuit can leak into the next, and a sheet
    // that fails halfway through parsing is dropped with this scope.
    StageSheet sheet;
    // The test for the end comes first because found->text must not be touched when the search
    // came up empty. registerStage isn't given typeName, so the name has to travel inside the
    // sheet, which is why the reader gets it. A name without a readable sheet is left out of the
    // registry: a debug build stops at the assertion, a release build carries on with the next
    // name.
    if (found != packed.end() && readStageSheet (typeName, found->text, sheet).wasOk())
        registerStage<Circuit> (registry, std::move (sheet));
    else
        jassertfalse; // the tests read every sheet
}

// Only for types that run on the plain spicecircuit, since a list has no room for a class. A type
// with its own code needs a separate registerSheet call at its place in the order.
void registerSheets (circuitTypeRegistry& registry, std::initializer_list<const char*> typeNames)
{
    // Each pointer becomes a juce::String on the way in, and that constructor expects plain ASCII,
    // so type names have to keep to it.
    for (const auto* typeName : typeNames)
        registerSheet (registry, typeName);
}
} // namespace

void registerTsPedalCircuits (circuitTypeRegistry& registry)
{
    // Four names make four independent lookups: "ts_input" is searched, parsed and registered
    // before "ts_clipping" is looked at.
    registerSheets (registry, { "ts_input", "ts_clipping", "ts_filter", "ts_output" });
}

void registerToneStackCircuits (circuitTypeRegistry& registry)
{
    // The names are lookup keys as well as type names. Changing the spelling of one here, say of
    // tonestack_tq47plus_rythm, without changing the packed sheet's name would leave that type
    // unregistered, and the compiler wouldn't notice. The order isn't alphabetical, so sorting the
    // list would rearrange what users of the registry see.
    registerSheets (registry, { "tonestack_passive_californian",
                                "tonestack_passive_q100_guitar",
                                "tonestack_passive_q100_bass",
                                "tonestack_passive_british",
                                "tonestack_passive_fox",
                                "tonestack_passive_jms",
                                "tonestack_tq47",
                                "tonestack_tq47plus_rythm",
                                "amp_tarvik_k20_tonestack",
                                "amp_tarvik_hg18_tonestack",
                                "amp_h_tonestack",
                                "tonestack_passive_british_w_volume",
                                "tonestack_passive_hq_1st",
                                "flathill_gain_a",
                                "tonestack_passive_flathill_dual",
                                "passive_tremchan_volume",
                                "tonestack_passive_f_dual_input",
                                "tonestack_passive_hq_w_volume",
                                "simple_splitter",
                                "mp_merger_splitter",
                                "mp_volume_treblebleed",
                                "tonestack_kmqii",
                                "tonestack_rz28",
                                "tonestack_clean_kmqii",
                                "tonestack_clean_rz28",
                                "tonestack_tq47plus_clean",
                                "angel_tonestack",
                                "tonestack_passive_lh1000" });
}

void registerTubeStageCircuits (circuitTypeRegistry& registry)
{
    // The leading zeros belong to the keys: "tubecircuit_standard_1" would match no entry meant
    // for "tubecircuit_standard_01".
    registerSheets (registry, { "tubecircuit_standard_01",
                                "tubecircuit_standard_02",
                                "tubecircuit_standard_03",
                                "tubecircuit_standard_04",
                                "tubecircuit_standard_05",
                                "tubecircuit_standard_06",
                                "tubecircuit_standard_07",
                                "tubecircuit_standard_08",
                                "tubecircuit_standard_09",
                                "tubecircuit_standard_10",
                                "tubecircuit_standard_11",
                                "tubecircuit_standard_12",
                                "tubecircuit_standard_13",
                                "tubecircuit_standard_14",
                                "tubecircuit_standard_15",
                                "tubecircuit_standard_16",
                                "tubecircuit_standard_17",
                                "tubecircuit_standard_18",
                                "tubecircuit_standard_19",
                                "tubecircuit_standard_20",
                                "tubecircuit_standard_21",
                                "tubecircuit_standard_22",
                                "tubecircuit_standard_23",
                                "tubecircuit_standard_24",
                                "tubecircuit_standard_25",
                                "tubecircuit_standard_26",
                                "tubecircuit_standard_27",
                                "tubecircuit_standard_28",
                                "tubecircuit_standard_29",
                                "tubecircuit_standard_30",
                                "tubecircuit_standard_31",
                                "tubecircuit_standard_32",
                                "tubecircuit_standard_33",
                                "tubecircuit_standard_34",
                                "tubecircuit_standard_35",
                                "amp_kmqii_ltp",
                                "amp_rz28_ltp",
                                "amp_tq47_ltp",
                                "amp_tq47plus_ltp",
                                "amp_tq47_v1b",
                                "amp_tq47_v1a",
                                "amp_tq47_v2a",
                                "amp_tq47_v2b",
                                "amp_tq47_v5b",
                                "amp_tq47_v5a",
                                "amp_tq47_v3b",
                                "amp_tq47_v3a",
                                "amp_tarvik_k20_v1",
                                "amp_tarvik_k20_v2",
                                "amp_tarvik_k20_driver",
                                "amp_tarvik_k20_driver_2",
                                "amp_tarvik_k20_ltp",
                                "amp_tarvik_hg18_v1",
                                "amp_tarvik_hg18_v2",
                                "angel_2",
                                "angel_3",
                                "angel_4",
                                "angel_5",
                                "angel_6",
                                "angel_ltp",
                                "amp_tq47plus_clean",
                                "q100_merger_stage",
                                "q100_ltp",
                                "jcm_a",
                                "jcm_b",
                                "jcm_c",
                                "jcm_d",
                                "jcm_e",
                                "jcm_f",
                                "jcm_ltp" });
    // This call splits the family into two lists because the type needs the class that moves the
    // bias. As a plain spicecircuit it would lack the oscillator. It has to stay between them to
    // keep its place after jcm_ltp and before m30_a; joining the two lists would move it to one
    // end.
    registerSheet<tube_tremolo> (registry, "tube_tremolo");
    registerSheets (registry, { "m30_a",
                                "m30_b",
                                "m30_c",
                                "m30_d",
                                "m30_e",
                                "m30_f",
                                "m30_g",
                                "m30_h",
                                "m30_i",
                                "amp_h1",
                                "amp_h2",
                                "amp_h3",
                                "amp_h4",
                                "amp_h5",
                                "amp_h6",
                                "amp_h7",
                                "amp_h_ltp",
                                "amp_h_ltp_v2",
                                "amp_l20b",
                                "amp_f_ltp",
                                "amp_flathill_dual_ltp",
                                "amp_flathill_dual_driver",
                                "dustline_ltp",
                                "amp_mp_ltp",
                                "lh1000_tube1" });
}

void registerPowerStageCircuits (circuitTypeRegistry& registry)
{
    // Variants stand beside their relatives rather than in numeric order, with tq47 and kmqii
    // between 01b and 02. These run on the plain class; the sagging supply that feeds power tubes
    // is a type of its own, registered in the next function.
    registerSheets (registry, { "standard_powerstage_01", "standard_powerstage_01b", "standard_powerstage_tq47",
                                "standard_powerstage_kmqii", "standard_powerstage_02", "standard_powerstage_02b",
                                "standard_powerstage_q100", "standard_powerstage_jcm900", "standard_powerstage_03",
                                "standard_powerstage_h", "standard_powerstage_flathill_dual", "standard_powerstage_f",
                                "standard_powerstage_fb", "standard_powerstage_dustline", "angel_power" });
}

void registerPowerSupplyCircuits (circuitTypeRegistry& registry)
{
    // Nine sheets share one class, so the supplies differ by what their sheets say and not by
    // code. The loop calls registerSheet itself because registerSheets can't pass the class on.
    // standard_powersupply keeps its per-output state in arrays of six, which bounds the outputs
    // that a sheet listed here can use.
    for (const auto* typeName : { "powersupply_orangezu30di", "powersupply_tq47", "powersupply_tarvik_k20",
                                  "powersupply_q100", "powersupply_flathill_dual", "powersupply_dustline",
                                  "powersupply_meridian30", "powersupply_f", "powersupply_hq" })
        registerSheet<standard_powersupply> (registry, typeName);
}

void registerGuvPedalCircuits (circuitTypeRegistry& registry)
{
    // A further circuit of this kind takes a packed sheet and its name in the list; no class has
    // to be written unless it needs code that a sheet can't express.
    registerSheets (registry, { "guv_diode_tone", "guv_toneshape_opamp", "guv_gain_opamp" });
}

void registerChorusPedalStageCircuits (circuitTypeRegistry& registry)
{
    // ce2b_postmerge stands last, away from the other ce2 names. Putting it right behind
    // ce2_postmerge would push seven types one place down.
    registerSheets (registry, { "ce2_input", "ce2_postmerge", "ce2_preshape", "ce2_wetpost", "ce2_wetpre",
                                "mg_softclip", "mg_softclip2", "mirelle_input", "mirelle_output", "ce2b_postmerge" });
}

// Without angle brackets the default template argument applies, so this type gets the plain
// spicecircuit just as the lists do.
void registerVcl2DriverCircuit (circuitTypeRegistry& registry) { registerSheet (registry, "vcl2_driver"); }

void registerWahAndBbdPedalStageCircuits (circuitTypeRegistry& registry)
{
    // The order isn't that of a signal path: solenne_output comes before solenne_input. One
    // unreadable sheet doesn't hold up the rest; if veloria_tone failed in a release build, the
    // other ten names would still be handled.
    registerSheets (registry, { "tarwah_input", "tarwah_wah", "veloria_input", "veloria_bbd_input_lpf",
                                "veloria_bbd_output_lpf", "veloria_expander_buffer", "veloria_tone", "veloria_output",
                                "veloria_input_network", "solenne_output", "solenne_input" });
}

void registerPedalStageCircuits (circuitTypeRegistry& registry)
{
    // Names that begin alike are separate circuits with separate sheets. Since whole names are
    // compared, p90input can't pick up the sheet of p90input_b, whichever of them is packed first.
    registerSheets (registry, { "passive_diode_clipper",
                                "hq_dummy_effectsend",
                                "hq_reverb_merge",
                                "p90input",
                                "p90output",
                                "p90input_b",
                                "p90output_b",
                                "ratop",
                                "ratdiode",
                                "ratvolume",
                                "ridgeford_input",
                                "ridgeford_dist",
                                "ridgeford_tone",
                                "ridgeford_boost",
                                "yu_input",
                                "yu_stage1",
                                "yu_output",
                                "lh1000_input",
                                "lh1000_preoutbuffer",
                                "lh1000_preoutbuffer_a",
                                "lh1000_preoutbuffer_b",
                                "lh_postlimiter",
                                "lh_lastdriver" });
}

void registerNoiseGateAndPhaserCircuits (circuitTypeRegistry& registry)
{
    // Gates and phaser have no class here either, so what they do on their own comes from their
    // sheets and the plain spicecircuit.
    registerSheets (registry, { "diodenoisegate_a", "diodenoisegate_b", "phaseshift" });
}
