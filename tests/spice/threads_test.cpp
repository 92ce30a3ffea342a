/*
 * Lets three threads work on one module with a volume pot in front of a triode. One plays blocks
 * of 64 samples, one turns the pot and its switch, and the main thread prepares everything again
 * at changing rates. When the time is up, the flag running ends both loops, and the loudest sample
 * tells whether the sound stayed sane throughout.
 */
#include "stages.h"

#include <atomic>
#include <thread>

/** Pots turn while the module is prepared again and again and audio runs. The locks are those of an engine: one for
    whoever rebuilds circuits, one for a block of audio. */
TEST (Stage, TurningPotsWhilePreparing)
{
    struct PlayingModule : StageModule
    {
        void refreshProcessRoutine (II_circuit& circuit) override
        {
            // The audio thread calls monoRoutine directly, so the routine chosen for the circuit
            // has to be stored there.
            circuit.monoRoutine = circuit.getProcessRoutine (true);
        }
    } module;
    auto& pot = module.addStage (volumeSheet + "[switch SWITCH_ON]\ndefault 1\n0 C1\n");
    auto& triode = module.addStage<float> (triodeSheet);
    module.connect (pot, "OutA", triode, "InA");
    SamplePair input;
    pot.getInputPin (0).source = &input;
    module.prepareStages();

    juce::CriticalSection analysis;
    std::atomic<bool> running{ true };
    std::atomic<int> blocks{ 0 };
    std::atomic<float> loudest{ 0 };

    std::thread audio (
        [&]
        {
            for (int time = 0; running; ++blocks)
            {
                const juce::ScopedLock block (module.audioLock);
                for (int i = 0; i < 64; ++i)
                {
                    input.set (0.1 * std::sin (0.1 * ++time));
                    pot.monoRoutine();
                    triode.monoRoutine();
                    const float y = std::abs (triode.getOutputPin (0).sample.left);
                    // A NaN fails the comparison and becomes 1e9, which std::max then keeps, so
                    // one bad sample is enough to fail the last check.
                    loudest = y <= 1000 ? std::max (loudest.load(), y) : 1e9f; // also when it is no number
                }
            }
        });
    std::thread control (
        [&]
        {
            for (int i = 0; running; ++i)
            {
                const juce::ScopedLock scope (analysis);
                // Every seventh turn moves the switch, to 0 at i = 0 and to 1 at i = 7. The others
                // set the pot between 0 and 0.9.
                const auto name = i % 7 == 0 ? "SWITCH_ON" : "POSITION_RPOT";
                const juce::var value = i % 7 == 0 ? juce::var (i % 2) : juce::var (0.1 * (i % 10));
                pot.declareParameter (name, value, true);
                pot.parameterChanged (name, value);
            }
        });

    const auto seconds =
        juce::SystemStats::getEnvironmentVariable ("CORVANE_THREAD_TEST_SECONDS", "0.3").getDoubleValue();
    const double end = juce::Time::getMillisecondCounterHiRes() + 1000 * seconds;
    for (int i = 0; juce::Time::getMillisecondCounterHiRes() < end; ++i)
    {
        {
            // Whoever needs both locks must take analysis first, or two threads could wait for
            // each other forever.
            const juce::ScopedLock scope (analysis), block (module.audioLock);
            module.prepareStages (i % 2 == 0 ? 96000 : 48000);
        }
        juce::Thread::sleep (5);
    }
    running = false;
    audio.join();
    control.join();

    EXPECT_GT (blocks, 10);
    // The input peaks at 0.1, so more than 1 shows that the triode really amplified it.
    EXPECT_GT (loudest, 1);
    EXPECT_LT (loudest, 300) << "the supply holds 300 V";
}
