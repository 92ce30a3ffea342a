/*
 * Finds the heading for a circuit from its type name or, failing that, from its description. Three
 * sources are tried in a fixed order, and the first that fits wins: the prefix for modules, the
 * table of titles, then the shortened description.
 */
#include "drawings/titles.h"

namespace
{
struct Title
{
    // The type name is a pattern: with a * it covers a whole family, without wildcards it has to
    // match completely.
    const char *typeName, *text;
};

/** Of circuits whose descriptions are made for those who build modules: they name what was modelled. */
constexpr Title titles[]{
    { "BossDS1_circuit", "Distortion" },
    { "BossSD1_circuit", "Distortion" },
    { "MXRDistPlus_circuit", "Distortion" },
    { "KlonCentaur_circuit", "Overdrive" },
    { "DOD250SESP_circuit", "Overdrive" },
    { "octaviaSESP_circuit", "Octave fuzz" },
    { "RossComp_circuit", "Compressor" },
    { "DynIIICOMP_circuit", "Compressor" },
    { "noisegate_1", "Noise gate" },
    { "noisegate_lp", "Noise gate" },
    { "noisegate_nine", "Noise gate" },
    { "MorleyWah_circuit", "Wah" },
    { "DODEnvFilter_circuit", "Envelope filter" },
    { "ParaEQSESP_circuit", "Parametric equaliser" },
    { "stone_phaser_SESP_circuit", "Phaser" },
    { "mutron_phaser_SESP_circuit", "Phaser" },
    { "univibe_phaser_SESP_circuit", "Throbbing lamp" },
    { "vibratoSESP_circuit", "Vibrato" },
    { "GonkRingmod_circuit", "Ring modulator" },
    { "super_pan", "Triple panning" },
    { "whammySESP_circuit", "Pitch treadle" },
    { "ChordWhammycircuit", "Chord treadle" },
    { "SmartHarmSESP_circuit", "Harmony" },
    { "reverb11SESP_circuit", "Room reverb" },
    { "gk400rb_circuit", "Bass amplifier" },
    { "jc120h_circuit", "Transistor amplifier" },
    { "jc120chorus_circuit", "Stereo chorus" },
    { "vexmoor_model*", "Amplifier" },
    { "tonestack_passive_hq_1st", "Halcyon clean tonestack & lead gain" },
    { "powersupply_orangezu30di", "Power supply" },
};
} // namespace

/** "moduleinput secondary" is told by its name, everything else by the first sentence of its description, without what
    its author never finished. */
juce::String getTitle (const CircuitPlan& plan)
{
    if (plan.typeName.startsWith ("module"))
        return "Module " + plan.typeName.substring (6);
    // Upper and lower case count. The first matching row is taken, so a narrow pattern has to
    // stand before a wider one.
    for (const auto& [typeName, text] : titles)
        if (plan.typeName.matchesWildcard (typeName, false))
            return text;
    // A cut whose mark isn't found leaves the text whole. "Powersupply for a preamp, blah blah.
    // More" becomes "Power supply for a preamp"; trimming also removes a full stop at the very
    // end, which no space follows.
    return plan.title.upToFirstOccurrenceOf (". ", false, false)
        .upToFirstOccurrenceOf (", blah", false, false)
        .trimCharactersAtEnd (". ")
        .replace ("Powersupply", "Power supply");
}
