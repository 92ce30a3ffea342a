/*
 * Turns XML descriptions of modules into Device records with their controls in order. readDevices
 * goes through the sorted files and hands each module, or each row with a UUID, to readDevice.
 * That gathers controls from parameter maps and knobs, lets the module's own face adjust them, and
 * sorts them once no more can be added. The table of known controls supplies both defaults and
 * order, so moving a row in it changes where controls stand.
 */
#include "paint/device.h"

#include "common/foreignxml.h"

#include <array>
#include <iostream>

namespace
{
/** Controls that many modules share, in the order in which players reach for them. */
struct Known
{
    const char* name;
    const char* label;
    double from = 0, to = 1;
    const char* unit = "";
    const char* texts = "";
    const char* needs = "";
};
constexpr std::array known{
    Known{ "WAH", "Wah" },
    Known{ "PEDAL", "Pedal" },
    Known{ "GAIN_PRIMARY", "Gain" },
    Known{ "GAIN_SECONDARY", "Rhythm" },
    Known{ "DRIVE", "Drive" },
    Known{ "BASS", "Bass" },
    Known{ "MID", "Middle" },
    Known{ "TREBLE", "Treble" },
    Known{ "TONE", "Tone" },
    Known{ "PRESENCE", "Presence" },
    Known{ "RESONANCE", "Resonance" },
    Known{ "LEVEL", "Level" },
    Known{ "MASTER_SECONDARY", "Rhythm vol" },
    Known{ "MASTER", "Master" },
    Known{ "CHANNEL", "Lead", 0, 1, "", "Rhythm|Lead" },
    Known{ "BRIGHT", "Bright", 0, 1, "", "Off|On" },
    Known{ "BOOST", "Boost", 0, 1, "", "Off|On" },
    Known{ "CRUNCH", "Crunch", 0, 1, "", "Clean|Crunch" },
    Known{ "FAT", "Fat", 0, 1, "", "Off|On" },
    Known{ "SYNC", "Sync", 0, 1, "", "Free|In time" },
    Known{ "TAP", "Tap", 0, 1, "", "|Press it in time with the song" },
    Known{ "NOTE", "Note", 0, 1, "",
           "1/128|1/64|1/32 triplet|1/32|1/16 triplet|1/16|1/8 triplet|1/8|1/4 triplet|dotted 1/8|1/4|1/2 "
           "triplet|dotted 1/4"
           "|1/2|5/8|dotted 1/2|1/1",
           "SYNC=1" },
    Known{ "MICROPHONE_DISTANCE", "Distance", 0.5, 12, "inches" },
    Known{ "MICROPHONE_DB", "Mic level", -24, 12, "dB" },
    Known{ "MICROPHONE_OFF_AXIS", "Angle", 0, 1, "", "On axis|Off axis" },
    Known{ "PROXIMITY", "Proximity", 0, 1, "", "Off|On" },
    Known{ "PORT", "Port" },
    Known{ "HORN", "Horn", 0, 1, "", "Off|On" },
    Known{ "HORN_DB", "Horn level", -24, 6, "dB" },
    Known{ "OUTPUT_DB", "Output", -24, 24, "dB" },
};

/** The second of a kind, such as "NOTE_2", is like the first. */
int numberOf (const juce::String& name)
{
    // Only a single character behind the last underscore counts: NOTE_2 gives 2, but NOTE_12 gives
    // 1. A letter there reads as 0 and is raised to 1.
    const auto number = name.fromLastOccurrenceOf ("_", false, false);
    return number.length() == 1 ? std::max (1, number.getIntValue()) : 1;
}
// The two characters dropped are the underscore and the digit. A name of number 1, even NOTE_1,
// stays whole.
juce::String kindOf (const juce::String& name) { return numberOf (name) > 1 ? name.dropLastCharacters (2) : name; }

size_t rankOf (const juce::String& name)
{
    // What nobody knows stands between the tone and the level.
    constexpr size_t unknown = 10;
    // RESONANCE at index 10 keeps rank 10, unknown names get 11, and LEVEL moves from 11 to 12 to
    // leave that gap. A row added further up shifts the gap unless the constant moves too.
    for (size_t i = 0; i < known.size(); ++i)
        if (kindOf (name) == known[i].name)
            return i <= unknown ? i : i + 1;
    return unknown + 1;
}

Control makeControl (const juce::String& name)
{
    Control control;
    control.name = name;
    // This label holds only for names that the table lacks: LOW_CUT would read "low cut".
    control.label = name.replaceCharacter ('_', ' ').toLowerCase();
    for (const auto& one : known)
        if (kindOf (name) == one.name)
        {
            control.label = one.label + (numberOf (name) > 1 ? " " + juce::String (numberOf (name)) : juce::String());
            control.from = one.from;
            control.to = one.to;
            control.unit = one.unit;
            // Only bars part the texts, so "dotted 1/8" stays in one piece. TAP begins with a bar,
            // which leaves its first setting without words.
            control.texts = juce::StringArray::fromTokens (one.texts, "|", {});
            control.needs = one.needs;
        }
    return control;
}

/** A parameter's type is the small letter in front of its name; those of netlists have words. */
bool isIntegerParameter (const juce::String& name, const juce::String& start)
{
    // One that starts between two numbers is turned, whatever its circuit makes of it.
    return start.startsWith ("int:") || name.startsWith ("SWITCH_") || name == "mike_offaxis" ||
           name == "USE_PROXIMITY_EFFECT" ||
           ((name[0] == 'i' || name[0] == 'b') && juce::CharacterFunctions::isUpperCase (name[1]) &&
            !start.containsChar ('.'));
}

void setByHand (Control& control, const juce::XmlElement& xml)
{
    // Each value falls back to the one already there, so attributes left out change nothing and a
    // place in the face can refine what a knob said.
    control.label = xml.getStringAttribute ("label", control.label);
    control.from = xml.getDoubleAttribute ("from", control.from);
    control.to = xml.getDoubleAttribute ("to", control.to);
    control.unit = xml.getStringAttribute ("unit", control.unit);
    control.look = xml.getStringAttribute ("look", control.look);
    control.needs = xml.getStringAttribute ("needs", control.needs);
    if (xml.hasAttribute ("shownfrom"))
        control.shown = std::pair (xml.getDoubleAttribute ("shownfrom"), xml.getDoubleAttribute ("shownto"));
    if (xml.hasAttribute ("taper"))
        control.taper = xml.getDoubleAttribute ("taper");
    // Texts name separate steps, so giving them also makes the control an integer one, whatever
    // its parameter's type.
    if (xml.hasAttribute ("texts"))
    {
        control.texts = juce::StringArray::fromTokens (xml.getStringAttribute ("texts"), "|", {});
        control.isInteger = true;
    }
    if (xml.hasAttribute ("x"))
        control.place = juce::Point<float> ((float) xml.getDoubleAttribute ("x"), (float) xml.getDoubleAttribute ("y"));
}

/** What a face says; a family's own face says it for all its members. */
void readFace (Device& device, const juce::XmlElement& face)
{
    // Setting a name again replaces its value. That is how a module's own face, read second, wins
    // over its family's.
    for (int i = 0; i < face.getNumAttributes(); ++i)
        device.face.set (face.getAttributeName (i), face.getAttributeValue (i));
}

Device readDevice (const juce::XmlElement& xml, const juce::XmlElement& family)
{
    Device device;
    device.name = xml.getStringAttribute ("name");
    device.description = xml.getStringAttribute ("description");
    device.categories = juce::StringArray::fromTokens (
        xml.getStringAttribute ("categories", family.getStringAttribute ("categories")), "|", {});
    device.categories.trim();
    device.source = xml.toString();

    // Finds a control or makes it at its first mention, so several parameters can share one. The
    // reference holds only until the next call, since adding to the vector may move all its
    // elements.
    const auto find = [&] (const juce::String& name) -> Control&
    {
        for (auto& control : device.controls)
            if (control.name == name)
                return control;
        device.controls.push_back (makeControl (name));
        return device.controls.back();
    };
    for (const auto* circuit : xml.getChildWithTagNameIterator ("circuit"))
        if (const auto* map = circuit->getChildByName ("parametermap"))
            for (int i = 0; i < map->getNumAttributes(); ++i)
            {
                const auto* values = circuit->getChildByName ("values");
                const auto parameter = map->getAttributeName (i);
                const auto start = values != nullptr ? values->getStringAttribute (parameter) : juce::String();
                auto& control = find (map->getAttributeValue (i));
                // One integer parameter is enough, and later ones don't undo it. By its name
                // alone, iMode counts with a start of 1 but not with 0.5, because of the point.
                control.isInteger = control.isInteger || isIntegerParameter (parameter, start);
            }
    for (const auto* knob : xml.getChildWithTagNameIterator ("knob"))
    {
        if (!knob->hasAttribute ("control"))
            continue; // a setting that stays
        auto& control = find (knob->getStringAttribute ("control"));
        // This replaces what the maps found instead of adding to it. It has to come before
        // setByHand, whose texts may turn it on again.
        control.isInteger = isIntegerParameter (knob->getStringAttribute ("parameter"), {});
        setByHand (control, *knob);
    }

    // A module that fills a whole file is passed as its own family. Comparing addresses keeps its
    // face from being taken twice.
    if (const auto* face = family.getChildByName ("face"); face != nullptr && &family != &xml)
    {
        readFace (device, *face);
        // A row's own text lacks the family's face, so it is appended; otherwise a change there
        // would not show in the source.
        device.source << face->toString();
    }
    if (const auto* face = xml.getChildByName ("face"))
    {
        readFace (device, *face);
        for (const auto* place : face->getChildWithTagNameIterator ("place"))
            setByHand (find (place->getStringAttribute ("control")), *place);
    }
    // Displays may stand directly in the module or inside its face. The second pointer is null
    // when there is no face.
    for (const auto* const holder : std::initializer_list<const juce::XmlElement*>{ &xml, xml.getChildByName ("face") })
        if (holder != nullptr)
            for (const auto* display : holder->getChildWithTagNameIterator ("display"))
                device.displays.push_back (
                    { display->getStringAttribute ("control"), display->getStringAttribute ("example"),
                      display->getStringAttribute ("files"), display->getStringAttribute ("empty") });
    // Controls of equal rank, such as NOTE and NOTE_2 or two unknown ones, keep the order in which
    // they were found.
    std::stable_sort (device.controls.begin(), device.controls.end(),
                      [] (const auto& a, const auto& b) { return rankOf (a.name) < rankOf (b.name); });
    auto front = device.controls.begin();
    // Names in "first" move to the front in the order given, and the rest keep theirs: A B C D
    // with "C B" becomes C A B D, then C B A D. Searching from front on means that a name given
    // twice moves only once.
    for (const auto& name : juce::StringArray::fromTokens (device.look ("first", {}), false))
    {
        const auto found =
            std::find_if (front, device.controls.end(), [&] (const auto& one) { return one.name == name; });
        if (found != device.controls.end())
            std::rotate (front++, found, found + 1);
    }
    return device;
}
} // namespace

int Control::getNumber() const { return numberOf (name); }

// Compares whole names: a device with only NOTE_2 has no NOTE.
bool Device::has (const juce::String& control) const
{
    return std::any_of (controls.begin(), controls.end(), [&] (const auto& one) { return one.name == control; });
}

std::vector<Device> readDevices (const juce::File& folder)
{
    std::vector<Device> devices;
    auto files = folder.findChildFiles (juce::File::findFiles, false, "*.xml");
    // The order of a folder's listing isn't fixed, so sorting keeps the devices in the same order
    // on each run.
    files.sort();
    for (const auto& file : files)
    {
        juce::String error;
        const auto xml = parseForeignXml (file, &error);
        if (xml == nullptr)
        {
            std::cerr << file.getFullPathName() << ", " << error << "\n";
            std::exit (1);
        }
        // Any other root is a family. Its children without a UUID, such as the shared face, are no
        // devices themselves.
        if (xml->hasTagName ("module"))
            devices.push_back (readDevice (*xml, *xml));
        else
            for (const auto* row : xml->getChildIterator())
                if (row->hasAttribute ("UUID"))
                    devices.push_back (readDevice (*row, *xml));
    }
    return devices;
}
