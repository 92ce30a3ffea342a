// The tone match of a module, and the analyser.

#include "act/registration.h"
#include "circuit/circuitregistry.h"
#include "common/decibels.h"
#include "dsp/genfilter.h"
#include "engine/modules/moduleworld.h"
#include "folders.h"
#include "storage/sharedfolder.h"

#include <gtest/gtest.h>
#include <random>
#include <thread>

namespace
{
// The module world plays at this rate, and the sound lengths, band filters and bin sums below are
// all worked out from it.
constexpr double rate = 44100.0;
// Colours the noise that serves as target, so a right match has to lift the highs by about 12 dB
// over the lows. The preset test checks just that between 300 and 6000 Hz.
constexpr auto shelf = "t=hs f=1200 q=0.5 db=12";

class ToneMatch : public testing::Test
{
protected:
    ToneMatch()
    {
        // The fixture is built anew for each test, but a static local is initialised once, so the
        // circuits are registered a single time per process.
        static const bool isRegistered = []
        {
            registerActProfilerCircuits (circuitTypeRegistry::getInstance());
            return true;
        }();
        juce::ignoreUnused (isRegistered);
        setSharedFolder (getSourceFolder().getChildFile ("content")); // with the settings of the analysis
    }
    ~ToneMatch() override { setSharedFolder (folderBefore); }

    // Builds a chain of three circuits, input, the one to test and output. A saved tree and the
    // saved circuit states can be handed in to restore a preset.
    std::unique_ptr<jcModule> load (const juce::String& type, const juce::ValueTree& state = {},
                                    const juce::MemoryBlock& circuitStates = {})
    {
        return world.load (ModuleWorld::network ({ "moduleinput:MODULEINPUT=in", type + ":In=in Out=out",
                                                   "moduleoutput:MODULEOUTPUT=out" }),
                           state, circuitStates);
    }

    // Index 1 is the middle circuit of the chain from load(). The helpers below all go through
    // here, so a change of that order would make them talk to the wrong circuit.
    static II_circuit& get (jcModule& module) { return *module.getCircuits()[1]; }
    static int ask (jcModule& module, const char* readOut) { return get (module).getParameterRaw (readOut); }
    static std::vector<float> fetch (jcModule& module, const char* readOut)
    {
        // The block belongs to this variable, so the answer has to stay alive until its bytes are
        // copied.
        const auto answer = get (module).getParameterRaw (readOut);
        const auto* const block = answer.getBinaryData();
        // An answer without binary data gives an empty vector, which a caller can test for.
        std::vector<float> levels (block != nullptr ? block->getSize() / sizeof (float) : 0);
        if (block != nullptr)
            block->copyTo (levels.data(), 0, block->getSize());
        return levels;
    }
    static void tell (jcModule& module, const char* name, const juce::var& value)
    {
        get (module).setParameter (name, value, false);
    }

    // The same seed gives the same noise. findError() takes seeds 8 and 9, so its two sounds share
    // a spectrum at best, not a waveform.
    static std::vector<float> makeNoise (double seconds, unsigned seed, const char* colour = nullptr)
    {
        std::mt19937 random (seed);
        std::uniform_real_distribution<float> white (-0.3f, 0.3f);
        genfilter<float> filter;
        if (colour != nullptr)
            filter.applySpec (rate, colour, 1.0);
        std::vector<float> sound ((size_t) (seconds * rate));
        for (auto& x : sound)
            x = colour != nullptr ? filter.processSample (white (random), 0) : white (random);
        return sound;
    }

    /** True when the module lets a sound pass as it is. */
    static bool passes (jcModule& module, const std::vector<float>& sound)
    {
        // Compares sample by sample, so a delay fails as well as a change of level. What is heard
        // must be at least as long as the sound.
        const auto heard = ModuleWorld::play (module, sound);
        return std::equal (sound.begin(), sound.end(), heard.begin(),
                           [] (float a, float b) { return std::abs (a - b) < 1e-6f; });
    }

    /** The level of a band around a frequency, in dB. */
    static double measure (const std::vector<float>& sound, double hz)
    {
        // Two equal bandpasses in a row fall off more steeply than one, which keeps neighbouring
        // bands out of the sum.
        genfilter<float> band[2];
        for (auto& filter : band)
            filter.applySpec (rate, "t=bp q=3 f=" + juce::String (hz), 1.0);
        // The sum is not divided by the length, so only levels of equally long sounds can be
        // compared. The first tenth of a second is left out while the filters settle.
        double energy = 0;
        for (size_t i = 0; i < sound.size(); ++i)
        {
            const auto x = band[1].processSample (band[0].processSample (sound[i], 0), 0);
            energy += i > 4410 ? (double) x * x : 0.0;
        }
        return 10 * std::log10 (energy);
    }

    /** How far the module's output is off the shelf, whatever its level. */
    static double findError (jcModule& module)
    {
        const auto target = makeNoise (10, 8, shelf);
        const auto matched = ModuleWorld::play (module, makeNoise (10, 9));
        double least = 1000, most = -1000;
        // Steps of 1.26 are about a third of an octave, which gives 15 bands from 200 Hz to just
        // under 5.1 kHz.
        for (double hz = 200; hz < 5100; hz *= 1.26)
        {
            const auto difference = measure (matched, hz) - measure (target, hz);
            least = std::min (least, difference);
            most = std::max (most, difference);
        }
        // Half the spread, so an equal offset in all bands cancels: differences from -9 to 1 dB
        // give 5, and so do those from -4 to 6.
        return 0.5 * (most - least);
    }

    // Member initialisers run before the constructor's body, so this still gets the earlier
    // folder, which the destructor puts back.
    const juce::File folderBefore = getSharedFolder();
    ModuleWorld world;
};
} // namespace

TEST_F (ToneMatch, LearnsBothSoundsAndMatchesThemAlsoFromAPreset)
{
    const auto module = load ("act_profiler_v2");
    tell (*module, "iIsTransformEnabled", 1);
    EXPECT_EQ (ask (*module, "iIsTransformEnabled"), 0) << "there is nothing to match yet";

    tell (*module, "iModeSource", 1);
    // Eleven seconds are enough to bring the progress to 1 and end the learning without another
    // command.
    const auto source = makeNoise (11, 1);
    EXPECT_TRUE (passes (*module, source));
    EXPECT_EQ ((double) get (*module).getParameterRaw ("fProfilingProgress"), 1.0);
    EXPECT_EQ (ask (*module, "isProfilingMode"), 0) << "it ends by itself";
    EXPECT_EQ (world.host.presetChanges, 1) << "and the preset has changed, long after the click";
    EXPECT_EQ (ask (*module, "iHasSourceProfile"), 1);

    tell (*module, "iModeTarget", 1);
    // A second of silence is turned down but does not end the learning: the noise that follows is
    // taken without setting iModeTarget again.
    ModuleWorld::play (*module, std::vector<float> (44100));
    EXPECT_EQ (ask (*module, "iProfilingVolumeRejected"), 1);
    ModuleWorld::play (*module, makeNoise (11, 2, shelf));
    tell (*module, "iMode", 1);
    EXPECT_EQ (ask (*module, "iHasBothProfiles"), 1);
    // While the noise passes unmatched, the error is half of what the shelf spans over the bands.
    // Above 3 therefore means that no match is heard, below 1.5 that it is.
    EXPECT_GT (findError (*module), 3.0) << "it waits until the player wants it";
    tell (*module, "iIsTransformEnabled", 1);
    EXPECT_LT (findError (*module), 1.5);

    const auto saveAndLoad = [this] (jcModule& saved, std::function<void (juce::ValueTree&)> change = {})
    {
        juce::MemoryBlock circuitStates;
        saved.saveCircuitStates (circuitStates);
        // A preset has two parts, the circuit states and this tree. The change is made in a copy,
        // so the module being saved keeps its own.
        auto state = saved.getStateTree ({}).createCopy();
        if (change)
            change (state);
        return load ("act_profiler_v2", state, circuitStates);
    };
    const auto again = saveAndLoad (*module);
    EXPECT_EQ (ask (*again, "iIsTransformEnabled"), 1);
    EXPECT_LT (findError (*again), 1.5);
    const auto shown = fetch (*again, "FETCH_TRANSFORM");
    ASSERT_FALSE (shown.empty());
    // The levels are spread evenly from 0 to half the rate. With 2048 of them, 6000 Hz is at 6000
    // * 2 * 2048 / 44100, so index 557.
    const auto getLevel = [&] (double hz) { return shown[(size_t) (hz * 2 * (double) shown.size() / rate)]; };
    EXPECT_NEAR (getLevel (6000) - getLevel (300), 12, 3) << "the shelf";

    // Saved with the amount at 0, the preset must still hold the whole match, or turning the
    // amount up after loading could not bring it back.
    tell (*again, "fAmountLin01", 0.0);
    EXPECT_GT (findError (*again), 3.0);
    const auto later = saveAndLoad (*again);
    EXPECT_GT (findError (*later), 3.0);
    tell (*later, "fAmountLin01", 1.0);
    EXPECT_LT (findError (*later), 1.5) << "nothing of it is lost";

    // Older presets hold what was heard, whatever the knob says, and that stays when they are saved again.
    auto old = saveAndLoad (*later,
                            [] (auto& state)
                            {
                                auto matcher = state.getChildWithProperty ("circuitname", "act_profiler_v2");
                                // Without this property the stored match has to be played as it
                                // is, although the knob is set to 0 here.
                                matcher.removeProperty ("StoredIRAmount", nullptr);
                                matcher.setProperty ("fAmountLin01", 0.0, nullptr);
                            });
    EXPECT_LT (findError (*old), 1.5);
    // The second round changes nothing in the tree, so it shows what the module itself writes for
    // such a preset. The old module is let go only after its successor has been loaded.
    old = saveAndLoad (*old);
    EXPECT_LT (findError (*old), 1.5);

    tell (*again, "iClearTransform", 1);
    EXPECT_FALSE (get (*again).hasState());
}

TEST_F (ToneMatch, FollowsAPedalThatTurnsTheAmountWhileAMatchIsWorkedOut)
{
    const auto module = load ("act_profiler_v2");
    // The first entry spells out the pair with a typed null pointer, so both entries have one
    // type. Both sounds use seed 1 and differ only in the shelf.
    for (const auto& [button, colour] : { std::pair ("iModeSource", (const char*) nullptr), { "iModeTarget", shelf } })
    {
        tell (*module, button, 1);
        ModuleWorld::play (*module, makeNoise (11, 1, colour));
        ask (*module, "fProfilingProgress");
    }
    ASSERT_EQ (ask (*module, "iHasTransform"), 1);

    constexpr int turns = 60;
    for (int i = 1; i <= turns; ++i)
    {
        // Runs from 1/60 to 1 and is new in each turn, so an amount left from the turn before
        // cannot pass the exact comparison below.
        const double amount = (double) i / turns;
        std::thread pedal (
            [&]
            {
                // Waits of 0 to 19 ms let the amount arrive at different moments around the change
                // of the smoothing.
                juce::Thread::sleep (i % 20);
                tell (*module, "fAmountLin01", amount);
            });
        // Goes through 0 to 0.6 and differs from one turn to the next, so the smoothing really
        // changes each time.
        tell (*module, "fSmoothingLin01", i % 7 * 0.1);
        // The thread uses locals of this turn by reference, and the amount has to be set before
        // the save that follows.
        pedal.join();

        juce::MemoryBlock saved;
        module->saveCircuitStates (saved);
        ASSERT_EQ ((double) get (*module).getParameterRaw ("StoredIRAmount"), amount);
    }
}

TEST_F (ToneMatch, DamagedPresetsMatchNothing)
{
    const auto module = load ("act_profiler_v2");
    auto& circuit = get (*module);
    // 64 floats are 256 bytes, so 255 bytes cut the last float short.
    const std::vector<float> impulse (64, 0.5f);
    const auto restore = [&] (double storedRate, size_t bytes)
    {
        // The rate is declared before the state is handed over, and both are in place when the
        // parameters are applied.
        circuit.declareParameter ("StoredIRSR", storedRate, true);
        circuit.setState ({ impulse.data(), bytes });
        circuit.applyParameters();
        return circuit.hasState();
    };
    EXPECT_FALSE (restore (0, 256));
    EXPECT_FALSE (restore (1e9, 256));
    EXPECT_FALSE (restore (44100, 255));
    // Comes last, to show that the same circuit still takes a good state after three refusals.
    EXPECT_TRUE (restore (44100, 256));
}

TEST_F (ToneMatch, AnalyserShowsAndAveragesSpectra)
{
    const auto module = load ("fft_analyzer");
    // 3000 is no power of two. 2048 levels come back, half of a frame of 4096, so the size is
    // rounded up.
    tell (*module, "iFFTSIZE", 3000);
    EXPECT_EQ (fetch (*module, "FETCH_FFT"), std::vector<float> (2048)) << "nothing was heard yet";

    std::vector<float> sine (44100 * 3);
    // 100 periods fit exactly into 4096 samples, so the peak falls on level 100 and not between
    // two.
    for (size_t i = 0; i < sine.size(); ++i)
        sine[i] = (float) std::sin (2 * 3.14159265358979 * 100 * (double) i / 4096);
    EXPECT_TRUE (passes (*module, sine));
    const auto plain = fetch (*module, "FETCH_FFT");
    EXPECT_EQ (std::max_element (plain.begin(), plain.end()) - plain.begin(), 100);
    EXPECT_NEAR (plain[100], decibels::fromGain (1024), 0.2); // a quarter of the frame, for the window

    // An average of a steady sine stays at the level of a single frame, while a mere sum would
    // grow with every frame.
    tell (*module, "iAccumulate", 1);
    ModuleWorld::play (*module, sine);
    EXPECT_NEAR (fetch (*module, "FETCH_FFT")[100], plain[100], 0.2);
}
