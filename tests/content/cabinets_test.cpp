// The cabinets as they sound through their microphones.

#include "content/listener.h"
#include "models/cabinet/cabinetlibrary.h"

#include <numeric>

namespace
{
const auto library = dataFolder.getChildFile ("composite ir");

// Reads the names from the folder's sort.txt, one per line, without blank ones. A file that can't
// be read gives an empty list, and a loop over that would pass without checking anything, so two
// of the tests check the size as well.
juce::StringArray listItems (const char* kind)
{
    juce::StringArray names;
    library.getChildFile (kind).getChildFile ("sort.txt").readLines (names);
    names.removeEmptyStrings();
    return names;
}

// Goes by the name alone and minds upper and lower case: "1x15 Bass" counts, "4x12 Modern"
// doesn't. Cabinets for bass are spared the limits for guitar cabinets below and have to be even
// with a bass microphone instead.
bool isForBass (const juce::String& cabinet) { return cabinet.contains ("Bass") || cabinet.startsWith ("Tundra"); }

/** What a cabinet makes of an impulse, near the middle of its cone. */
class Heard
{
public:
    Heard (const juce::String& cabinet, const juce::String& microphone)
    {
        Player player (RenderOptions::Source::module, "Cabinet", rate);
        player.choose ("CABINET", cabinet);
        player.choose ("MICROPHONE", microphone);
        impulse.resize (6000);
        // The player goes on from one call to the next, so this silence moves it past the change
        // before the impulse arrives.
        player.play (std::vector<float> (4800)); // a change fades in
        // resize() has filled the vector with zeros, so this makes a unit impulse. The next line
        // replaces it with the response, which is what the other methods work on.
        impulse[0] = 1;
        impulse = player.play (impulse);
    }

    /** The mean level of a band, in dB. */
    double in (double from, double to) const
    {
        double power = 0;
        constexpr int points = 12;
        // The points lie evenly on a logarithmic scale, each in the middle of its twelfth. From
        // 200 to 1000 Hz the first is at 200 * 5^(0.5/12), about 214 Hz, and the last at about 935
        // Hz. The power is averaged and not summed, so bands of different widths can be compared.
        for (int i = 0; i < points; ++i)
            power += std::pow (measureTone (impulse, from * std::pow (to / from, (i + 0.5) / points), rate), 2);
        return 10 * std::log10 (power / points);
    }

    /** Both at once, as loud as they are. */
    Heard& operator+= (const Heard& other)
    {
        // Adding sample by sample keeps the phases, so what two microphones cancel is gone from
        // the sum as well. The other response must be at least as long as this one.
        std::transform (impulse.begin(), impulse.end(), other.impulse.begin(), impulse.begin(), std::plus<>());
        return *this;
    }

private:
    std::vector<float> impulse;
};
} // namespace

TEST (Cabinets, HaveAChestAndABiteAndTheirOwnVoice)
{
    const auto cabinets = listItems ("cabs");
    EXPECT_GE (cabinets.size(), 16);
    std::vector<std::vector<double>> voices;
    for (const auto& cabinet : cabinets)
    {
        SCOPED_TRACE (cabinet);
        if (isForBass (cabinet))
        {
            const Heard heard (cabinet, "Dynamic Bass");
            std::vector<double> thirds;
            // The factor 1.26 is close to a third of an octave. Sixteen bands result, the last
            // from about 1600 to 2020 Hz, and the loudest may be less than 5 dB above the softest.
            for (double hz = 50; hz < 1700; hz *= 1.26)
                thirds.push_back (heard.in (hz, 1.26 * hz));
            const auto [low, high] = std::minmax_element (thirds.begin(), thirds.end());
            EXPECT_LT (*high - *low, 5);
        }

        const Heard heard (cabinet, "MD421 (M)");
        // The limits below are relative to this level, so it doesn't matter how loud a cabinet is
        // as a whole. The band from 46 Hz, for example, has to be between 28 and 17 dB softer than
        // the middle.
        const double middle = heard.in (200, 1000);
        constexpr struct
        {
            double from, to, least, most;
        } bands[] = {
            { 46, 54, -28, -17 },  { 92, 108, -3, 10 },     { 400, 600, -8, 0 },     { 1200, 5000, 1, 6 },
            { 2800, 3550, -5, 9 }, { 6200, 6800, -15, -2 }, { 7600, 8400, -26, -9 }, { 9500, 10500, -33, -13 }
        };
        if (!isForBass (cabinet))
            for (const auto& [from, to, least, most] : bands)
            {
                const double level = heard.in (from, to) - middle;
                EXPECT_GT (level, least) << "from " << from << " Hz";
                EXPECT_LT (level, most) << "from " << from << " Hz";
            }

        std::vector<double> voice;
        // Twenty thirds of an octave. Their mean is taken off afterwards, so that two cabinets
        // which differ in volume but not in tone count as alike.
        for (double hz = 80; hz < 8000; hz *= 1.26)
            voice.push_back (heard.in (hz, 1.26 * hz));
        const double mean = std::accumulate (voice.begin(), voice.end(), 0.0) / (double) voice.size();
        for (auto& band : voice)
            band -= mean;
        // Compares with the cabinets before this one, so each pair is checked once. Every pass
        // adds one voice, bass cabinets included, and so an index into voices is also one into
        // cabinets.
        for (size_t other = 0; other < voices.size(); ++other)
        {
            double sum = 0;
            for (size_t i = 0; i < voice.size(); ++i)
                sum += std::pow (voice[i] - voices[other][i], 2);
            EXPECT_GT (std::sqrt (sum / (double) voice.size()), 2) << "like " << cabinets[(int) other];
        }
        voices.push_back (voice);
    }
}

TEST (Cabinets, KeepTheirBassWhenASecondMicrophoneJoins)
{
    for (const auto* cabinet : { "tq47 2x12 Combo", "4x12 Modern", "1x15 Bass" })
        for (const auto* deep : { "Dynamic Bass", "No Mic" })
            for (const auto& microphone : listItems ("mikes"))
            {
                const Heard alone (cabinet, deep);
                Heard both (cabinet, microphone);
                both += alone;
                // Each band is 1 per cent wide and thus nearly a single tone, which shows a
                // cancellation that a wider band would average away. Two equal signals would gain
                // 6 dB; a loss of 1 dB fails.
                for (const double hz : { 63.0, 80.0, 100.0, 125.0 })
                    EXPECT_GT (both.in (hz, 1.01 * hz) - alone.in (hz, 1.01 * hz), -1)
                        << cabinet << ", " << deep << " and " << microphone << " at " << hz << " Hz";
            }
}

TEST (Cabinets, AreRecordedByEveryMicrophoneAtEveryPlace)
{
    using namespace cabinetLibrary;
    setSharedFolder (dataFolder);
    const auto open = [] (Kind kind, const juce::String& name)
    { return openItem (getFolder ("composite ir", kind), name, kind); };
    const auto describe = [] (const jSimpleArchive& item)
    { return item.loadXml ("meta.xml", true)->getStringAttribute ("description"); };

    EXPECT_GE (listItems ("mikes").size(), 4);
    for (const auto& cabinet : listItems ("cabs"))
    {
        const auto box = open (Kind::cabinet, cabinet);
        EXPECT_TRUE (describe (*box).isNotEmpty() && box->fileExists ("cab.png")) << cabinet;
        for (const auto& name : listItems ("mikes"))
        {
            const auto microphone = open (Kind::microphone, name);
            EXPECT_TRUE (describe (*microphone).isNotEmpty() && microphone->fileExists ("mike.png")) << name;
            // Places 0 to 3 must have a recording in any case; from place 4 on, the loop continues
            // as long as the cabinet's own data names one. Both positions of the microphone are
            // asked for at each place.
            for (const bool turned : { false, true })
                for (int place = 0; readMeta (*box, place, false)->hasRecording || place < 4; ++place)
                    EXPECT_TRUE (findRecording (*box, place, findHearing (*microphone, turned)).isNotEmpty())
                        << cabinet << ", " << name << " at " << place;
        }
    }
}

TEST (Cabinets, SoundTheSameAtEveryRate)
{
    const std::vector tones{ 60.0, 100.0, 500.0, 4000.0 };
    const auto measureLevels = [&] (const juce::String& microphone, double sampleRate)
    {
        Player player (RenderOptions::Source::module, "Cabinet", sampleRate);
        player.choose ("MICROPHONE", microphone);
        std::vector<double> levels;
        for (const double hz : tones)
        {
            // One player sounds all tones in turn. Measuring the second half of each leaves out
            // the start of the tone and the end of the one before.
            const auto sound = player.play (playSine (hz, 0.5, sampleRate, 0.5));
            levels.push_back (toDb (measureTone (std::span (sound).last (sound.size() / 2), hz, sampleRate)));
        }
        return levels;
    };

    for (const auto& microphone : listItems ("mikes"))
    {
        // No cabinet is chosen, so this is about the one that the module starts with. The levels
        // at the usual rate are the reference for the other two rates.
        const auto expected = measureLevels (microphone, rate);
        for (const double other : { 44100.0, 96000.0 })
        {
            const auto levels = measureLevels (microphone, other);
            for (size_t i = 0; i < tones.size(); ++i)
                EXPECT_NEAR (levels[i], expected[i], 0.2) << microphone << ", " << tones[i] << " Hz at " << other;
        }
    }
}
