// A knob that was turned sounds like the same knob in a preset.

#include "content/listener.h"
#include "engine/modules/modulecatalogue.h"
#include "engine/modules/offlinehost.h"
#include "engine/modules/stereobuffer.h"

#include <future>
#include <map>

namespace
{
/** A module that is turned, prepared anew and listened to. */
class Workbench
{
public:
    // Builds the module from its archive without saved settings. The rate is given to the host
    // before the module is constructed, and the number of channels is set before reprepare, so
    // that the preparation finds both in place.
    explicit Workbench (const moduleCatalogueEntry& entry, int channelCount = 1) : channels (channelCount)
    {
        host.sampleRate = (float) rate;
        module = std::make_unique<jcModule> (
            host, moduleCatalogue::getInstance().openModuleArchive (entry.uuid, nullptr), juce::ValueTree(),
            juce::MemoryBlock(), entry.uuid, entry.resamplePreference, 0, false);
        module->setChannelsInUse (channels);
        module->reprepare();
    }

    /** An amplifier, or a pedal made of such circuits: what else there is sways by itself, or plays echoes. */
    bool soundsTheSameTwice() const
    {
        const auto circuits = module->getCircuits();
        // Comparing two passes makes sense only if the same input gives the same output, so the
        // tests leave out modules for which this is false.
        return module->getMetaAttribute ("categories") == "Amps" ||
               std::any_of (circuits.begin(), circuits.end(), [] (auto* circuit) { return circuit->isSpiceCircuit(); });
    }

    // Changes the knob on the module as it stands, without preparing it again. Calling load
    // afterwards builds the state anew from the same position, and the tests compare these two
    // ways.
    void turn (const juce::String& knob, double position) { module->handleParameter (knob, position, false); }
    int get (const juce::String& answer) { return module->getParameter (answer); }
    void load() { module->reprepare(); }
    /** As a host does that starts to play again. */
    void restart() { module->restart(); }

    /** The levels of a soft note, of what is bright in one, and of a hard chord, in decibels. */
    std::array<double, 3> listen()
    {
        // A twelfth of a second of silence lets the previous sound die away before anything is
        // measured. The three sounds then follow in a fixed order, because each one starts from
        // the state the last one left.
        play (std::vector<float> ((size_t) (rate / 12)));
        const auto levelOf = [this] (const std::vector<float>& samples)
        {
            const auto out = play (samples);
            // Starts just above zero so that a silent output still has a finite level in decibels.
            double energy = 1e-12;
            // The first quarter is left out, so the onset and any glide from the old knob position
            // weigh less than the settled sound.
            for (size_t i = out.size() / 4; i < out.size(); ++i)
                energy += std::pow (out[i], 2) / (double) out.size();
            return toDb (std::sqrt (energy));
        };
        const auto soft = levelOf (pluckString (220, 0.1, rate, 0.01f));
        const auto bright = levelOf (playSine (2500, 0.1, rate, 0.001));
        auto chord = pluckString (110, 0.1, rate, 0.2f);
        // The three strings have the same duration and rate, so the running index stays within the
        // first one's samples.
        for (const double hz : { 164.8, 277.2 })
            for (size_t i = 0; const auto sample : pluckString (hz, 0.1, rate, 0.2f))
                chord[i++] += sample;
        return { soft, bright, levelOf (chord) };
    }

    /** In stereo, what the right side plays follows the left one. */
    std::vector<float> play (std::vector<float> samples)
    {
        // Both sides get the same input. The module writes its output over these two vectors,
        // which is why the samples are taken by value.
        auto right = samples;
        for (size_t i = 0; i < samples.size(); i += 64)
        {
            // The last block may be shorter: 200 samples are played as 64, 64, 64 and 8.
            const int count = (int) std::min<size_t> (64, samples.size() - i);
            stereobuffer block;
            block.left.referTo (samples.data() + i, count);
            block.right.referTo (right.data() + i, count);
            block.channelsInUse = channels;
            // Comes before each block, so that pending switch news is delivered between blocks and
            // not in the middle of one.
            module->deliverSwitchNews();
            module->processBlock (block, nullptr, nullptr, nullptr, nullptr, count, channels, true);
        }
        if (channels == 2)
            samples.insert (samples.end(), right.begin(), right.end());
        return samples;
    }

private:
    // The module is declared after the host it was given, so it is destroyed first and does not
    // outlive it.
    const int channels;
    OfflineHost host;
    std::unique_ptr<jcModule> module;
};

/** The knobs of a module, with where they begin and end. */
std::map<juce::String, std::pair<double, double>> findKnobs (const jSimpleArchive& archive)
{
    // Having fMax is what marks a knob here; the channel switch has iMax and is handled by
    // findLastChannel. A name found in both faces keeps the range from the pedal's, which is read
    // second.
    std::map<juce::String, std::pair<double, double>> knobs;
    for (const auto* face : { "gui_rack.xml", "gui_pedal.xml" })
        if (const auto xml = archive.loadXml (face))
            for (const auto* part : xml->getChildIterator())
                if (part->hasAttribute ("fMax"))
                    knobs[part->getStringAttribute ("MapName")] = { part->getDoubleAttribute ("fMin"),
                                                                    part->getDoubleAttribute ("fMax") };
    return knobs;
}

// Channels count from 0, so 2 means three of them. Zero stands for a single channel as well as for
// a missing rack face or switch.
int findLastChannel (const jSimpleArchive& archive)
{
    const auto face = archive.loadXml ("gui_rack.xml");
    const auto* channels = face != nullptr ? face->getChildByAttribute ("MapName", "CHANNEL") : nullptr;
    return channels != nullptr ? channels->getIntAttribute ("iMax") : 0;
}

/** Turns every knob of a module in every channel, and returns how often it did. */
int expectTurnedLikeLoaded (const juce::File& file)
{
    const auto name = file.getFileNameWithoutExtension();
    const auto* entry = moduleCatalogue::getInstance().findByName (name);
    const jSimpleArchive archive (file.getFullPathName());
    const auto network = archive.loadFileAsString ("circuitnetwork.xml");
    if (entry == nullptr || network.contains ("act_profiler") || network.contains ("phaseshift"))
        return 0; // the knobs of clones wait for a clone, and a phaser never sounds the same twice
    if (!network.contains ("<circuit "))
        return 0; // the place for a plug-in, which is empty
    Workbench module (*entry);
    if (!module.soundsTheSameTwice())
        return 0;

    // Each knob is tried in each channel, twice: down from its upper end to 0.2 of the way, and up
    // from its lower end to 0.7. Three channels with six knobs make 3 * 6 * 2 = 36 turns.
    const int lastChannel = findLastChannel (archive);
    int turns = 0;
    for (int channel = 0; channel <= lastChannel; ++channel)
    {
        if (lastChannel > 0)
            module.turn ("CHANNEL", channel);
        for (const auto& [knob, ends] : findKnobs (archive))
            for (const auto& [from, to] : { std::pair{ 1.0, 0.2 }, std::pair{ 0.0, 0.7 } })
            {
                // Turns a share of the way into the knob's own unit. For a range from -12 to 12,
                // 0.2 gives -7.2 and 0.7 gives 4.8.
                const auto place = [low = ends.first, high = ends.second] (double x) { return low + x * (high - low); };
                // Loading at the starting position matters: the module has to be fully prepared
                // for the old value, so that the turn alone must bring it to the new one. The
                // second load keeps the knob where it is and prepares from there, which gives the
                // sound to compare with.
                module.turn (knob, place (from));
                module.load();
                module.turn (knob, place (to));
                const auto turned = module.listen();
                module.load();
                const auto loaded = module.listen();
                // Half a decibel is allowed for each of the three levels. The texts below are in
                // the order in which listen returns them.
                for (size_t i = 0; i < turned.size(); ++i)
                    EXPECT_NEAR (turned[i], loaded[i], 0.5)
                        << name << ", channel " << channel << ": " << knob << " from " << from << " to " << to
                        << std::array{ ", softly", ", the treble", ", a chord" }[i];
                ++turns;
            }
    }
    return turns;
}
} // namespace

TEST (StarterModules, ATurnedKnobSoundsLikeALoadedOne)
{
    setSharedFolder (dataFolder);
    registerEveryCircuitType();
    scanModuleCatalogue();
    // The folder is set and the catalogue scanned before the first thread starts. Each thread then
    // works on a module of its own, one per file.
    std::vector<std::future<int>> modules;
    for (const auto& file : dataFolder.getChildFile ("modules").findChildFiles (juce::File::findFiles, false, "*.sa"))
        modules.push_back (std::async (std::launch::async, expectTurnedLikeLoaded, file));
    int turns = 0;
    for (auto& module : modules)
        turns += module.get();
    // Modules that do not qualify return 0 without a failure, so this lower bound notices when too
    // much is passed over.
    EXPECT_GT (turns, 900);
}

TEST (StarterModules, AChannelThatIsChosenBetweenTwoStartsSoundsLikeALoadedOne)
{
    setSharedFolder (dataFolder);
    registerEveryCircuitType();
    scanModuleCatalogue();
    int amplifiers = 0;
    for (const auto& file : dataFolder.getChildFile ("modules").findChildFiles (juce::File::findFiles, false, "*.sa"))
    {
        const auto* const entry = moduleCatalogue::getInstance().findByName (file.getFileNameWithoutExtension());
        const int lastChannel = findLastChannel (jSimpleArchive (file.getFullPathName()));
        if (entry == nullptr || lastChannel == 0)
            continue;
        Workbench module (*entry);
        if (!module.soundsTheSameTwice())
            continue;
        ++amplifiers;
        for (int channel = 0; channel <= lastChannel; ++channel)
        {
            // Starts from the next channel, the last one wrapping round to 0: with three channels,
            // 0 is reached from 1, 1 from 2 and 2 from 0. Listening there first makes the circuits
            // run in the wrong channel before the change.
            module.turn ("CHANNEL", (channel + 1) % (lastChannel + 1));
            module.load();
            module.listen();
            module.turn ("CHANNEL", channel);
            // A restart without load is the point of this test: it must leave nothing of the other
            // channel behind.
            module.restart();
            const auto chosen = module.listen();
            module.load();
            // Compared for exact equality, unlike the turned knobs, because both sides begin from
            // a fresh start with the same settings and hear the same input.
            EXPECT_EQ (chosen, module.listen()) << entry->name << ", channel " << channel;
        }
    }
    EXPECT_GT (amplifiers, 10);
}

TEST (StarterModules, KnobsArePaleWhereTheyDoNothing)
{
    setSharedFolder (dataFolder);
    registerEveryCircuitType();
    scanModuleCatalogue();
    // A low and a high note one after the other, so that a knob which works on only one end of the
    // range still shows.
    auto notes = pluckString (196, 0.6, rate, 0.3f);
    for (const auto sample : pluckString (660, 0.6, rate, 0.3f))
        notes.push_back (sample);

    int pale = 0, alive = 0;
    for (const auto& file : dataFolder.getChildFile ("modules").findChildFiles (juce::File::findFiles, false, "*.sa"))
    {
        const auto* const entry = moduleCatalogue::getInstance().findByName (file.getFileNameWithoutExtension());
        const jSimpleArchive archive (file.getFullPathName());
        const auto face = archive.loadXml (archive.fileExists ("gui_rack.xml") ? "gui_rack.xml" : "gui_pedal.xml");
        std::unique_ptr<Workbench> module;
        for (const auto* knob : face->getChildIterator())
        {
            const auto answer = knob->getStringAttribute ("cEnablementMapName");
            if (answer.isEmpty() || !knob->hasAttribute ("fMax"))
                continue;
            // Built at the first knob that has an enablement answer, so files without one cost no
            // module. It runs in stereo because a knob may change just one side.
            if (module == nullptr)
                module = std::make_unique<Workbench> (*entry, 2);
            const auto name = knob->getStringAttribute ("MapName");
            const auto playAt = [&] (const char* end)
            {
                module->turn (name, knob->getDoubleAttribute (end));
                // Both ends begin from a restart, so the difference between the recordings comes
                // from the knob and not from what was still ringing.
                module->restart();
                return module->play (notes);
            };
            const auto low = playAt ("fMin"), high = playAt ("fMax");
            double sound = 0, change = 0;
            for (size_t i = 0; i < low.size(); ++i)
            {
                sound += std::pow (low[i], 2) + std::pow (high[i], 2);
                change += std::pow (high[i] - low[i], 2);
            }
            // Read after the pass at fMax, so the answer belongs to the knob's upper end. Any
            // value other than the required one, 1 unless stated, means pale.
            const bool isPale = module->get (answer) != knob->getIntAttribute ("iEnablementRequiredValue", 1);
            ++(isPale ? pale : alive);
            // The energy of the difference is set against that of both recordings together. If one
            // end is 5 % louder, that is 0.0025 / 2.1025, about 0.0012, and counts as no effect;
            // 10 % gives 0.01 / 2.21, about 0.0045, and counts as one.
            EXPECT_EQ (change < 0.003 * sound, isPale) << entry->name << ": " << name;
        }
    }
    // Both outcomes must occur often enough, or a module that called all its knobs alive would
    // prove little.
    EXPECT_GT (pale, 20);
    EXPECT_GT (alive, 20);
}
