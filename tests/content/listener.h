#pragma once

#include "act/registration.h"
#include "content/signals.h"
#include "engine/modules/mappingtarget.h"
#include "folders.h"
#include "render/player.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchive.h"
#include "storage/valuetreefile.h"

#include <gtest/gtest.h>
#include <set>

inline const juce::File dataFolder = getBuildFolder().getChildFile ("content");

struct Preset
{
    juce::String name, file;
};

/** A bank, unpacked into a folder, in its order. */
inline std::vector<Preset> unpackBank (const juce::File& file, const juce::File& folder)
{
    std::vector<Preset> list;
    const jSimpleArchive bank (file.getFullPathName());
    EXPECT_TRUE (bank.extractTo (folder).wasOk());
    for (const auto& id : bank.loadFileAsLines ("sort.txt"))
        if (const auto preset = folder.getChildFile (id); id.isNotEmpty())
            list.push_back ({ readValueTree (preset.getChildFile ("meta.vt"))["name"].toString(),
                              preset.getChildFile ("preset.dat").getFullPathName() });
    return list;
}

/** The starter bank. */
inline const std::vector<Preset>& getPresets()
{
    static const juce::TemporaryFile folder;
    static const auto presets = unpackBank (dataFolder.getChildFile ("presets_packed/Starter.sa"), folder.getFile());
    return presets;
}

/** One module or preset with its controls, playing whatever it is given. */
class Player
{
public:
    using Controls = std::vector<std::pair<juce::String, double>>;

    Player (RenderOptions::Source what, const juce::String& name, double rate, const Controls& controls = {},
            bool hasTwoSides = false)
        : isStereo (hasTwoSides)
    {
        setSharedFolder (dataFolder);
        registerEveryCircuitType();

        RenderOptions options;
        options.what = what;
        options.name = name;
        options.rate = rate;
        options.block = 256;
        options.stereo = isStereo;
        player = what == RenderOptions::Source::preset ? createPresetPlayer (options) : createModulePlayer (options);
        set (controls);
        player->prepare();
    }

    void set (const Controls& controls)
    {
        for (const auto& [name, value] : controls)
            player->change (name, juce::String (value));
    }

    /** Of a list. */
    void choose (const juce::String& control, const juce::String& value) { player->change (control, value); }

    /** In stereo the right side is softer unless told otherwise; it comes out behind the left one. */
    std::vector<float> play (std::vector<float> samples, float levelOfRight = 0.7f)
    {
        auto right = isStereo ? samples : std::vector<float>();
        for (auto& sample : right)
            sample *= levelOfRight;
        for (size_t start = 0; start < samples.size(); start += 256)
        {
            float* channels[2] = { samples.data() + start, isStereo ? right.data() + start : nullptr };
            player->play (channels, (int) std::min<size_t> (256, samples.size() - start));
        }
        samples.insert (samples.end(), right.begin(), right.end());
        return samples;
    }

private:
    const bool isStereo;
    std::unique_ptr<RenderPlayer> player;
};

inline constexpr double rate = 48000;

/** The amplitude that comes out for a sine, and the share of its overtones. */
inline std::pair<double, double> measure (Player& player, double hz, double peak)
{
    const auto out = player.play (playSine (hz, 0.5, rate, peak));
    const std::span heard (out.data() + out.size() / 2, out.size() / 2);
    const double tone = measureTone (heard, hz, rate);
    double overtones = 0;
    for (int i = 2; i <= 12; ++i)
        overtones += std::pow (measureTone (heard, i * hz, rate), 2);
    return { tone, std::sqrt (overtones) / tone };
}

inline double toDb (double gain) { return 20 * std::log10 (gain); }

/** What a knob of a face is set to at a position between 0 and 1. */
inline double findValue (const juce::XmlElement& knob, double position)
{
    const double from = knob.getDoubleAttribute ("fMin"), to = knob.getDoubleAttribute ("fMax");
    return from + (to - from) * logTaper ((float) position, (float) knob.getDoubleAttribute ("fLog", -1));
}

/** The controls of a module that move parameters whose names begin so. */
inline std::set<juce::String> findControls (const juce::File& archive, const juce::StringArray& beginnings)
{
    std::set<juce::String> controls;
    const auto network = jSimpleArchive (archive.getFullPathName()).loadXml ("circuitnetwork.xml", true);
    for (const auto* circuit : network->getChildIterator())
    {
        const auto* map = circuit->getChildByName ("parametermap");
        for (int i = 0; map != nullptr && i < map->getNumAttributes(); ++i)
            if (std::any_of (beginnings.begin(), beginnings.end(),
                             [&] (const auto& beginning) { return map->getAttributeName (i).startsWith (beginning); }))
                controls.insert (map->getAttributeValue (i));
    }
    return controls;
}

/** The controls that move the stages of a module. */
inline std::set<juce::String> findStageControls (const juce::File& archive)
{
    return findControls (archive, { "POSITION_", "SWITCH_" });
}
