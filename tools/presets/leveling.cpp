/*
 * Sets the output levels of a bank's presets so that all sound about equally loud. For each
 * preset, level plays test songs through a real processor, measures them, corrects the levels in
 * the parsed XML and repeats until they fit. The results are then put into the original text,
 * attribute by attribute, and levelBank writes the file once at the end. The XML and the text must
 * therefore describe the same presets in the same order.
 */
#include "presets/leveling.h"

#include "common/atomicfile.h"
#include "content/levelsongs.h"
#include "engine/core/audioprocessor.h"
#include "presets/presetbuilder.h"

#include <iostream>

namespace
{
// In dB. What has sharp attacks stays somewhat softer, so that the limiter of the output doesn't work.
constexpr double usual = -24.5, softest = -25.2;
// As a factor, not in dB; about -3.1 dB.
constexpr float loudestPeak = 0.7f;
constexpr double usualRate = 48000, highRate = 96000; // where peaks may be a tenth higher
constexpr int longestBlock = 256;

using Songs = std::vector<std::vector<float>>;

/** In dB, on average over the songs. */
struct Loudness
{
    double left = 0, right = 0;
    double mono = 0; ///< against both sides
    float peak = 0;

    // Averages power rather than decibels: two sides at -24.5 give -24.5, but one of them beside
    // silence gives about -27.5.
    double both() const { return 10 * std::log10 ((std::pow (10, left / 10) + std::pow (10, right / 10)) / 2); }
};

Loudness play (const juce::XmlElement& preset, const Songs& songs, double rate)
{
    // A new processor for each call, so that no echo or setting of an earlier round gets into the
    // measurement.
    jAudioProcessor processor;
    buildRig (processor.getEngine(), preset);
    processor.setPlayConfigDetails (2, 2, rate, longestBlock);
    processor.prepareToPlay (rate, longestBlock);

    Loudness heard;
    // There must be at least one song, as their number divides.
    const double share = 1 / (double) songs.size();
    for (const auto& song : songs)
    {
        auto left = song, right = song;
        juce::MidiBuffer noMidi;
        for (size_t start = 0; start < song.size(); start += longestBlock)
        {
            // The block works directly on the two vectors, so the processed sound replaces the dry
            // song in place. The last block may be shorter: 600 samples make 256, 256 and 88.
            float* const channels[] = { left.data() + start, right.data() + start };
            juce::AudioBuffer<float> block (channels, 2, (int) std::min<size_t> (longestBlock, song.size() - start));
            processor.processBlock (block, noMidi);
        }
        heard.left += share * measureLoudness (left, rate);
        heard.right += share * measureLoudness (right, rate);
        heard.peak = std::max ({ heard.peak, measurePeak (left), measurePeak (right) });
        // Overwrites the left side with the mix, so it must come after both sides and the peaks
        // have been measured.
        std::transform (left.begin(), left.end(), right.begin(), left.begin(),
                        [] (float l, float r) { return (l + r) / 2; });
        heard.mono += share * measureLoudness (left, rate);
    }
    // From here on relative: 0 if both sides are the same, and lower the more they cancel each
    // other.
    heard.mono -= heard.both();
    return heard;
}

/** Where a preset's levels stand: one for each cabinet, or else its own. */
struct Level
{
    juce::XmlElement* element;
    const char* attribute;
    bool isLeft, isRight; ///< the sides on which it is heard
};

std::vector<Level> findLevels (juce::XmlElement& preset)
{
    std::vector<Level> levels;
    // Without a pan for the second chain, every cabinet is heard on both sides. Otherwise A is
    // left and B right, or the reverse if A is panned beyond the middle.
    const bool isWide = preset.hasAttribute ("chain_b_pan"),
               isCrossed = preset.getDoubleAttribute ("chain_a_pan") > 0.5;
    for (auto* module : preset.getChildIterator())
        if (module->getStringAttribute ("module") == "Cabinet")
        {
            const bool isB = module->getStringAttribute ("chain") == "B";
            levels.push_back ({ module, "OUTPUT_DB", !isWide || isB == isCrossed, !isWide || isB != isCrossed });
        }
    if (levels.empty())
        levels.push_back ({ &preset, "outputadjustdb", true, true });
    return levels;
}

/** Changes an attribute in the text of a description and leaves the rest as it was written. */
void setInText (juce::String& text, int start, const char* attribute, const juce::String& value)
{
    // The space in front keeps the search from finding the end of a longer attribute name.
    const auto key = juce::String (" ") + attribute + "=\"";
    const int from = text.indexOf (start, key), to = text.indexOf (from + key.length(), "\"");
    // A match beyond the end of this tag belongs to another element, and changing it would spoil
    // that one.
    if (from < 0 || from > text.indexOf (start, ">"))
        throw Failure (juce::String (attribute) + " is missing in " + text.substring (start, start + 60));
    text = text.substring (0, from + key.length()) + value + text.substring (to);
}

void level (juce::XmlElement& preset, const Songs& songs, const Songs& songsAtHighRate, juce::String& text)
{
    const auto name = requireText (preset, "name");
    const auto levels = findLevels (preset);
    Loudness heard{};
    double wanted = usual;
    for (int round = 0; round < 8; ++round) // effects behind a cabinet may answer to its level
    {
        heard = play (preset, songs, usualRate);
        const auto isThere = [&]
        {
            const double off = std::max (std::abs (heard.left - wanted), std::abs (heard.right - wanted));
            // A single level can't balance the sides, so there it is enough if their average fits.
            return off < 0.3 || (levels.size() == 1 && std::abs (heard.both() - wanted) < 0.15);
        };
        if (isThere())
        {
            // Played at the high rate only once the loudness fits, which saves time in the earlier
            // rounds.
            heard.peak = std::max (heard.peak, play (preset, songsAtHighRate, highRate).peak);
            if (heard.peak <= loudestPeak || wanted <= softest)
                break;
            // Aims lower by as much as the peak is over, and 0.1 more: a peak of 0.72 turns -24.5
            // into about -24.84. It never goes below the softest, where the peak is then accepted.
            wanted = std::max (wanted + juce::Decibels::gainToDecibels (loudestPeak / heard.peak) - 0.1, softest);
        }
        for (const auto& [element, attribute, isLeft, isRight] : levels)
        {
            const double loudness = isLeft && isRight ? heard.both() : isLeft ? heard.left : heard.right;
            // Moves by what is missing: at -3 dB, a loudness of -22.5 against a wanted -24.5 gives
            // -5. Rounded to a tenth, as it will stand in the file.
            element->setAttribute (attribute,
                                   juce::String (element->getDoubleAttribute (attribute) + wanted - loudness, 1));
        }
    }
    std::cout << name << ": " << juce::String (heard.left, 1) << " and " << juce::String (heard.right, 1)
              << " dB, in mono " << juce::String (heard.mono, 1) << ", peak " << juce::String (heard.peak, 2)
              << std::endl;

    // Relies on the name being the first attribute of the tag and written just as it is parsed.
    int place = text.indexOf ("<preset name=\"" + name + "\"");
    for (const auto& [element, attribute, isLeft, isRight] : levels)
    {
        // Levels are in the order of the document, so each search goes on behind the previous
        // cabinet.
        if (element != &preset)
            place = text.indexOf (place + 1, "module=\"Cabinet\"");
        // Goes back to the start of the tag, as the attribute may stand before the place found.
        // The + 1 keeps a "<" at the place itself, which is the case for a preset.
        setInText (text, text.substring (0, place + 1).lastIndexOfChar ('<'), attribute,
                   element->getStringAttribute (attribute));
    }
}
} // namespace

void levelBank (const juce::File& description)
{
    const auto bank = readBank (description);
    const auto isForBass = bank->getStringAttribute ("name").contains ("Bass");
    const auto songs = playLevelSongs (isForBass, usualRate), songsAtHighRate = playLevelSongs (isForBass, highRate);
    auto text = description.loadFileAsString();
    for (auto* preset : bank->getChildWithTagNameIterator ("preset"))
        level (*preset, songs, songsAtHighRate, text);
    // Written after all presets are done, so a failure in any of them leaves the file as it was.
    if (const auto written = writeFileAtomically (description, text); written.failed())
        throw Failure (written.getErrorMessage());
}
