/*
 * Fills in the looks that a module's description leaves open. dress sends amplifiers to a table of
 * complete outfits and other modules to a palette, from which single words are then picked by a
 * hash of the name. Everything goes through setIfOpen into the face of the device, so what is
 * already there wins. Order matters, as later choices read earlier ones: inks need the colours and
 * the rack style, and the footswitch needs knob and print.
 */
#include "paint/wardrobe.h"

#include <array>

namespace
{
/** Colours that go together, and the finishes and knobs that go with them. */
struct Palette
{
    const char* body;
    const char* ink;
    const char* accent;
    const char* second;
    // Several words to choose from, divided by spaces. A name that has a space itself is written
    // with an underscore, which setIfOpen turns back.
    const char* finishes;
    const char* knobs;
};
// Chosen by a number below the size of the table, so adding, removing or moving a row can give
// modules other clothes.
constexpr std::array palettes{
    Palette{ "2f7d4b", "f4efe2", "f4efe2", "f0c66a", "lacquer hammered", "Skirt Ivory" },
    Palette{ "c7d3c0", "2b3a33", "5d7d68", "c2603a", "lacquer satin", "Ivory Pointer" },
    Palette{ "d9a441", "2a1610", "7a2f1c", "3b1d14", "satin lacquer", "Rubber Pointer" },
    Palette{ "7a1f2b", "f1e6c8", "d9a441", "f1e6c8", "sparkle lacquer", "Gold_Cap Ivory" },
    Palette{ "b4b6b9", "1b1d20", "23282e", "b8402c", "bare brushed", "Spun Rubber" },
    Palette{ "1f3f4f", "f1ede0", "9fd0cf", "e8a04a", "lacquer satin", "Teal Spun" },
    Palette{ "202225", "e9a23b", "e9a23b", "8a8d92", "wrinkled satin", "Amber Rubber" },
    Palette{ "e6dcc3", "22302f", "6f8a86", "2f4a4b", "lacquer satin", "Pointer Skirt" },
    Palette{ "8a4f2c", "f6ead0", "f6ead0", "d9a441", "patina hammered", "Brass Pointer_Cream" },
    Palette{ "5b3d6e", "f4efe2", "e6dff0", "f0b64a", "satin sparkle", "Spun Skirt" },
    Palette{ "b8402c", "fbf3dc", "f3d9a0", "2a1a14", "lacquer hammered", "Pointer_Cream Skirt" },
    Palette{ "8a5a34", "f6ead0", "f0dfbd", "3a2114", "wood", "Ivory Brass" },
    Palette{ "31526b", "f4efe2", "8fc7d8", "ef7f5b", "satin lacquer", "Rubber Spun" },
    Palette{ "8e9a8a", "161a15", "20261f", "d2643c", "brushed bare", "Skirt Spun" },
    Palette{ "e8b7a8", "43222a", "a8485a", "43222a", "lacquer satin", "Pointer Ivory" },
    Palette{ "2a2d52", "efeadb", "7f86d8", "f0c66a", "sparkle satin", "Spun Gold_Cap" },
    Palette{ "f0ece0", "1d1f24", "c4281c", "1d1f24", "lacquer satin", "Rubber Skirt" },
    Palette{ "4c6a3a", "f3edd2", "c9d08a", "e08a3c", "hammered satin", "Pointer_Cream Ivory" },
    Palette{ "3aa6a0", "10302f", "f4efe2", "10302f", "lacquer satin", "Pointer Spun" },
    Palette{ "6b2f4a", "f6dfe4", "e58aa0", "f6dfe4", "lacquer sparkle", "Ivory Spun" },
    Palette{ "17181b", "f4f1e6", "08d8b0", "f4f1e6", "lacquer wrinkled", "Teal Spun" },
    Palette{ "c96f2e", "2a140a", "2a140a", "f6e3b8", "satin lacquer", "Skirt Pointer" },
    Palette{ "a9c4dc", "1c2f42", "35607f", "d8583c", "lacquer satin", "Pointer Rubber" },
    Palette{ "4a4038", "f0e3c4", "c9a45c", "f0e3c4", "hammered wrinkled", "Gold_Cap Brass" },
    Palette{ "f2cf57", "23221d", "23221d", "d2452c", "lacquer satin", "Rubber Skirt" },
    Palette{ "99302a", "f7ecd8", "1c1210", "f7ecd8", "satin hammered", "Skirt Gold_Cap" },
    Palette{ "5f7f8c", "f7f3e8", "1d2f36", "f2c46a", "hammered brushed", "Ivory Skirt" },
    Palette{ "d8d2e6", "2d2447", "7d63b8", "e2704a", "lacquer satin", "Spun Pointer" },
};

/** What a module does, by a word of its description, and pictures that tell of it. */
struct Kind
{
    // In small letters and often just a stem, as it is looked for anywhere within text in small
    // letters: "phas" finds both phaser and phasing.
    const char* word;
    const char* subtitle;
    const char* prints;
};
// The first row that fits wins, so a longer word must stand before one that it contains: after
// "drive", "overdrive" would never be reached.
constexpr std::array kinds{
    Kind{ "fuzz", "fuzz", "flash rays dots" },
    Kind{ "distort", "distortion", "flash checks stripes" },
    Kind{ "overdrive", "overdrive", "rules rays stripes" },
    Kind{ "boost", "boost", "rays stripes split" },
    Kind{ "drive", "drive", "rules bands stripes" },
    Kind{ "compress", "compressor", "frame rules split" },
    Kind{ "limit", "limiter", "rules horizon" },
    Kind{ "gate", "noise gate", "pulse rules" },
    Kind{ "equali", "equaliser", "dots rules bands" },
    Kind{ "tremolo", "tremolo", "rays waves" },
    Kind{ "chorus", "chorus", "waves bands" },
    Kind{ "flang", "flanger", "waves horizon" },
    Kind{ "phas", "phaser", "rings waves" },
    Kind{ "vibrat", "vibrato", "waves rings" },
    Kind{ "vibe", "vibe", "bands waves" },
    Kind{ "rotary", "rotary speaker", "rings bands" },
    Kind{ "shimmer", "shimmer", "stars ridges" },
    Kind{ "reverb", "reverb", "ridges stars horizon" },
    Kind{ "spring", "spring reverb", "pulse waves" },
    Kind{ "echo", "echo", "rings pulse" },
    Kind{ "delay", "delay", "rings horizon pulse" },
    Kind{ "octav", "octaver", "stars dots" },
    Kind{ "harmon", "harmoniser", "stars frame" },
    Kind{ "pitch", "pitch", "stars horizon" },
    Kind{ "wah", "wah", "none" },
    Kind{ "filter", "filter", "dots waves" },
    Kind{ "swell", "swell", "ridges feathers" },
};

constexpr auto letterings =
    "brush diner jolly plain heavy poster slab coffee round soft dance cuba fat novel quill marker narrow";
// A repeated word is more likely: four of the nine are plain boxes.
constexpr auto shapes = "box box box box soap cut waist shoulders arch";

// Names the columns of the table below. Both are split at spaces and matched by position, so every
// row needs exactly these fifteen words in this order. In the first row, front becomes "classic",
// covering "tolex" and lamp "red".
constexpr auto amplifierWords =
    "front covering colour thread cloth cloth1 cloth2 piping platecolour ink font logo logometal knob lamp";
constexpr std::array amplifiers{
    "classic tolex 23262b 000000 silver 8d8f92 d8dadd d8d4c6 1d1e21 f1ede0 dance f1ede0 0 Skirt red",
    "top tolex c9b48a 000000 basket 5a2a22 5a2a22 none 3a2318 f2e2c0 cuba efe2c4 0 Ivory amber",
    "classic scales 5a2f1e 1c120d linen 1d1a17 5a4632 c99a4a c99a4a 1c120d quill e0b465 0.9 Gold_Cap amber",
    "slim tolex 7a1f24 000000 mesh 9a9da3 101013 none e6e2d6 221a18 poster f4efe2 0 Pointer red",
    "classic carpet 17181a 000000 mesh 3a3c40 08090b 6d7178 2a2c30 08d8b0 rocket 9fe8d8 0.4 Teal teal",
    "top tolex 1f3a4a 000000 lattice 20303a 8fa7ae d8d4c6 d9d6cc 1a2a33 diner f1ede0 0 Pointer blue",
    "classic tweed c7a468 5c3a1c basket 4a3524 4a3524 none 3b2a20 f0dfbd novel 7a2f1c 0 Pointer_Cream red",
    "slim wood 6b4223 000000 linen c9b891 8a7a58 none 2a211b f0dfbd novel 5a3218 0.1 Brass amber",
    "classic tolex e4dccb 000000 basket 6b2a26 6b2a26 c9a45c 6b2a26 f6ead0 jolly f6ead0 0 Ivory red",
    "top scales 2b3a33 0f1512 silver 2a2f2c 8fa79a b9bcc2 1a211d dfe8dc slab dfe8dc 0.5 Spun green",
    "classic tolex 3a2a4a 000000 diagonal 1a1622 6d5a8a b9a7d8 c9c4d4 241a30 fat e9e0f4 0.3 Skirt white",
    "slim hammered 4a5a4c 000000 mesh 2c332e 0b0d0b none d8d4c0 1d221d marker f0ecd8 0 Rubber amber"
};

void setIfOpen (Device& device, const juce::String& what, const juce::String& value)
{
    // A key that is present counts as decided, even with an empty value. Underscores are replaced
    // just in values set here: "Pointer_Cream" is stored as "Pointer Cream", and that is what
    // later comparisons must use.
    if (!device.face.containsKey (what))
        device.face.set (what, value.replaceCharacter ('_', ' '));
}

/** One of several words; each question gets an answer of its own. */
juce::String pickWord (const Device& device, const juce::String& question, const juce::String& words)
{
    // Splits at spaces and keeps repeated words, which is how a list gives weight to one of them.
    // The list must not be empty, as its size divides the hash.
    const auto all = juce::StringArray::fromTokens (words, false);
    // A hash can be negative; as an unsigned number its remainder is always a valid index. With
    // three words, a remainder of 2 takes the last. The question is part of the hash, so changing
    // its text changes the answers.
    return all[(int) ((juce::uint32) (device.name + question).hashCode() % (juce::uint32) all.size())];
}

void dressAmplifier (Device& device)
{
    // One row is taken as a whole, so that cloth, piping and plate match. A single field that the
    // description has set still stays.
    const auto clothes =
        juce::StringArray::fromTokens (amplifiers[(size_t) device.pick ((int) amplifiers.size())], false);
    int i = 0;
    for (const auto& word : juce::StringArray::fromTokens (amplifierWords, false))
        setIfOpen (device, word, clothes[i++]);
}

/** The ink, or a plain one where nobody could read it. */
juce::String inkOn (const juce::String& ground, const juce::String& ink)
{
    // The colours are six digits without opacity; the "ff" in front makes them opaque, in the
    // order that JUCE reads.
    const auto brightnessOf = [] (const juce::String& hex)
    { return juce::Colour::fromString ("ff" + hex).getPerceivedBrightness(); };
    // Measures the difference in either direction, so light on dark and dark on light pass alike.
    // Equal colours differ by 0 and are always replaced.
    if (std::abs (brightnessOf (ground) - brightnessOf (ink)) > 0.38f)
        return ink;
    // Near-black for a bright ground, near-white for a dark one.
    return brightnessOf (ground) > 0.5f ? "1b1d20" : "f4f1e8";
}

/** The switch for the boot goes with the knobs; a wide plate needs the room beside it. */
juce::String pickFootswitch (const Device& device)
{
    // Needs knob and print to be settled already, so dress calls this last.
    const auto knob = device.look ("knob", {});
    if (knob == "Brass" || knob == "Gold Cap")
        return "brass";
    if (knob == "Rubber" || knob == "Teal" || knob == "Amber")
        return "soft";
    // True if none of the controls is a switch, which leaves the room beside the footswitch free.
    const auto isAlone = std::none_of (device.controls.begin(), device.controls.end(),
                                       [] (const auto& control) { return control.isSwitch(); });
    // Some pictures run to the lower edge and would be hidden.
    const juce::StringArray calmPrints{
        "none", "rules", "frame", "rays", "dots", "horizon", "split", "stars", "waves"
    };
    // A plate needs all these conditions, and even then comes up for two words in three. A module
    // without a print counts as calm.
    return isAlone && !device.has ("WAH") && !device.has ("PEDAL") &&
                   calmPrints.contains (device.look ("print", "none"))
               ? pickWord (device, "foot", "steel plate plate")
               : "steel";
}

/** The module's own words tell what it does; the type of its circuit does, too. */
const Kind* findKind (const Device& device)
{
    // Both are made small, as the words of the table are. The result points into that table, or is
    // null if no word fits.
    const auto words = (device.description + " " + device.source).toLowerCase();
    const auto found =
        std::find_if (kinds.begin(), kinds.end(), [&words] (const Kind& kind) { return words.contains (kind.word); });
    return found != kinds.end() ? &*found : nullptr;
}

void dressPedal (Device& device)
{
    // All colours come from the same row, so that they go together; finish and knob are picked
    // from the lists of that row.
    const auto& palette = palettes[(size_t) device.pick ((int) palettes.size())];
    setIfOpen (device, "colour", palette.body);
    setIfOpen (device, "ink", palette.ink);
    setIfOpen (device, "accent", palette.accent);
    setIfOpen (device, "second", palette.second);
    setIfOpen (device, "finish", pickWord (device, "finish", palette.finishes));
    setIfOpen (device, "knob", pickWord (device, "knob", palette.knobs));
    setIfOpen (device, "font", pickWord (device, "font", letterings));
    setIfOpen (device, "shape", pickWord (device, "shape", shapes));
    setIfOpen (device, "order", pickWord (device, "order", "knobs knobs name_first"));
    setIfOpen (device, "rackstyle", pickWord (device, "rackstyle", "plain half inset band"));
    setIfOpen (device, "racksecond", palette.second);
    // Reads what is now in the face, whether set above or by the description, so the inks are
    // judged against the colours that will really be used.
    const auto look = [&device] (const char* what) { return device.face[what]; };
    const auto style = look ("rackstyle");
    // With "half", this ink is judged against the second colour and the one for the controls
    // against the main colour. With "inset" and "band" it is the reverse, and with "plain" both go
    // by the main colour.
    setIfOpen (device, "rackink", inkOn (look (style == "half" ? "racksecond" : "colour"), look ("ink")));
    setIfOpen (device, "controlink",
               inkOn (look (style == "inset" || style == "band" ? "racksecond" : "colour"), look ("ink")));
    // Without a known kind the print stays open, and pickFootswitch then takes it as "none".
    if (const auto* const kind = findKind (device))
        setIfOpen (device, "print", pickWord (device, "print", kind->prints));
}
} // namespace

void dress (Device& device)
{
    // A colour in the description means that somebody has chosen the looks, so no palette is mixed
    // in. Asked before anything is set, since dressing sets a colour itself.
    const auto isDressed = device.face.containsKey ("colour") || device.categories.contains ("Speakers");
    if (device.categories.contains ("Amps"))
    {
        // Amplifiers end here, dressed or not: they get neither subtitle nor footswitch.
        if (!isDressed)
            dressAmplifier (device);
        return;
    }
    if (!isDressed)
        dressPedal (device);
    // What it is, unless its name says so.
    if (const auto* const kind = findKind (device);
        kind != nullptr && !device.look ("word", device.name).containsIgnoreCase (kind->subtitle))
        setIfOpen (device, "subtitle", kind->subtitle);
    setIfOpen (device, "foot", pickFootswitch (device));
}
