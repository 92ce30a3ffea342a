/*
 * Plays signals through the cabinet circuits sample by sample, using impulse files written into a
 * temporary shared folder. A typical test writes its files, declares a circuit's parameters, lets
 * the module prepare it and then plays a single 1 or a constant. As the recordings are silent but
 * for a few samples, the place and height of a peak tell which files were used, how late and how
 * loud. playImpulse() resets the circuit first, while playConstant() carries on from its present
 * state, which the checks for clicks and fades rely on.
 */
#include "models/cabinet/compositeconvolution.h"
#include "models/cabinet/convolutioncircuit.h"
#include "models/cabinet/convolutioncircuitext.h"

#include <cmath>
#include <utility>
#include <vector>

#include <gtest/gtest.h>
#include <juce_audio_formats/juce_audio_formats.h>

#include "circuit/testmodule.h"
#include "common/userdoor.h"
#include "models/cabinet/cabinetlibrary.h"
#include "storage/sharedfolder.h"

namespace
{
struct SilentDoor : UserDoor
{
    void notify (const juce::String&, const juce::String&) override {}
    void ask (const UserQuestion&, Answer) override {}
};

/** A shared folder with a small library of its own. */
class Cabinets : public testing::Test
{
protected:
    Cabinets()
    {
        // The former folder is already kept by now, as the members' initialisers run before this
        // body.
        setSharedFolder (top.getChildFile ("shared"));
        previousDoor = setUserDoor (std::make_unique<SilentDoor>());
    }

    ~Cabinets() override
    {
        // Door and folder go back before the temporary tree is deleted; the module and its
        // circuits are destroyed only after this body.
        setUserDoor (std::move (previousDoor));
        setSharedFolder (previousFolder);
        top.deleteRecursively();
    }

    /** A recording that is silent but for the given samples. */
    void writeImpulse (const juce::String& path, std::vector<float> samples, int length = 100, double rate = 44100)
    {
        const auto file = top.getChildFile ("shared").getChildFile (path);
        file.getParentDirectory().createDirectory();
        samples.resize (static_cast<std::size_t> (length));
        const float* const channels[] = { samples.data() };
        // The writer takes over the stream, hence release(), and the file is complete only when
        // the writer is destroyed at the end of this function. WAV files of 32 bits hold floats
        // here, so small samples keep their precision.
        std::unique_ptr<juce::AudioFormatWriter> writer (
            juce::WavAudioFormat().createWriterFor (file.createOutputStream().release(), rate, 1, 32, {}, 0));
        writer->writeFromFloatArrays (channels, 1, length);
    }

    void writeText (const juce::String& path, const juce::String& text)
    {
        const auto file = top.getChildFile ("shared").getChildFile (path);
        file.getParentDirectory().createDirectory();
        file.replaceWithText (text);
    }

    /** What a circuit answers from silence to a single sample of 1. */
    std::vector<float> playImpulse (II_circuit& circuit, int length, bool mono = true)
    {
        circuit.reset();
        const auto routine = circuit.getProcessRoutine (mono);
        std::vector<float> output;
        // The right side has the opposite sign, so a circuit that averaged both sides would answer
        // with 0.
        input = { 1, -1 };
        // The pin keeps this address, so input is a member that outlives the call and can be
        // changed between samples.
        circuit.getInputPin (0).source = &input;

        for (int i = 0; i < length; ++i)
        {
            routine();
            output.push_back (circuit.getOutputPin (0).sample.left);
            input = {};
        }

        return output;
    }

    /** Plays on with a constant 1, in stereo, and returns the last sample. */
    float playConstant (II_circuit& circuit, int length)
    {
        const auto routine = circuit.getProcessRoutine (false);
        input = { 1, 1 };
        circuit.getInputPin (0).source = &input;

        for (int i = 0; i < length; ++i)
            routine();

        return circuit.getOutputPin (0).sample.left;
    }

    /** Like a knob or menu: stores the value and tells the circuit. */
    void set (II_circuit& circuit, const juce::String& name, const juce::var& value)
    {
        circuit.setParameter (name, value, true);
    }

    juce::File top = juce::File::createTempFile ("cabinets");
    juce::File previousFolder = getSharedFolder();
    std::shared_ptr<UserDoor> previousDoor;
    TestModule module;
    SamplePair input;
};

} // namespace

TEST_F (Cabinets, CompositeConvolutionPlaysAFileInBlocks)
{
    writeImpulse ("ir/unit.wav", { 1 }, 1000);
    auto& circuit = module.add<composite_convolution<float>>();
    // Written with a backslash and other capitals than the path on disk, and still found.
    circuit.declareParameter ("cFileName", "IR\\unit.wav", true);
    module.prepareAll (44100);

    auto output = playImpulse (circuit, 600);
    // The 1 comes out as the 256th sample, after a whole block, and twice as loud as the 0.0194515
    // with a head. It is then cleared so that the largest of the other samples can be checked.
    EXPECT_NEAR (output[255], 0.038903f, 1e-6f);
    output[255] = 0;
    EXPECT_LT (*std::max_element (output.begin(), output.end()), 1e-8f);

    // With a head there is no delay, and no doubled level.
    set (circuit, "iUsesHead", 1);
    EXPECT_NEAR (playImpulse (circuit, 1)[0], 0.0194515f, 1e-6f);

    // Blocks too small for a transform.
    for (int usesHead : { 0, 1 })
    {
        set (circuit, "iUsesHead", usesHead);
        set (circuit, "iConvolutionChunkSize", 1);
        // A block size of 1 isn't taken literally: without a head the peak comes as the last of 16
        // samples. With a head it has passed by then, and the check only rules out a negative or
        // invalid number.
        EXPECT_GT (playImpulse (circuit, 16).back(), usesHead ? -1e-6f : 0.03f);
    }
}

TEST_F (Cabinets, CompositeConvolutionRunsAtALowerRateWhereItCan)
{
    writeImpulse ("unit.wav", { 1 }, 1000, 48000);

    // Pairs of the device's rate and the expected divisor for a file at 48000. 96000 / 2 and
    // 144000 / 3 meet the file's rate, while 768000 is divided by 8, not 16, and runs at 96000.
    for (const auto& [rate, factor] : { std::pair{ 22050, 1 }, { 96000, 2 }, { 144000, 3 }, { 768000, 8 } })
    {
        auto& circuit = module.add<composite_convolution<double>>();
        circuit.declareParameter ("cFileName", "unit.wav", true);
        circuit.declareParameter ("iNormalizeAgainstRMS", 0, true);
        circuit.declareParameter ("iUsesHead", 1, true);
        module.prepareAll (rate);

        // The level of a constant signal: the response's sum, after a filter that lies 1 dB below.
        const auto routine = circuit.getProcessRoutine (false);
        input = { 1, -0.5f };
        circuit.getInputPin (0).source = &input;

        for (int i = 0; i < 20000; ++i)
            routine();

        const double lowerRate = double (rate) / factor;
        // lowerRate cancels out, so the level is 44100 / 48000 = 0.919 at each rate, or 0.819
        // where the filter takes its 1 dB, a factor of 0.891.
        const double expected = 44100 / lowerRate * (lowerRate / 48000) * (factor > 1 ? std::pow (10, -0.05) : 1);
        EXPECT_NEAR (circuit.getOutputPin (0).sample.left, expected, 0.015) << rate;
        EXPECT_NEAR (circuit.getOutputPin (0).sample.right, -0.5 * expected, 0.015) << rate;
    }
}

TEST_F (Cabinets, MissingAndForbiddenFilesLetTheSignalPass)
{
    // Lands beside the shared folder. The assertion makes sure that it exists, or the test would
    // only repeat the case of the missing file. Were it played, its 1 would come as the third
    // sample.
    writeImpulse ("../outside.wav", { 0, 0, 1 });
    ASSERT_TRUE (top.getChildFile ("outside.wav").existsAsFile());

    for (const auto* name : { "missing.wav", "../outside.wav", "" })
    {
        auto& composite = module.add<composite_convolution<float>>();
        auto& plain = module.add<convolution_circuit<float>>();

        for (auto* circuit : std::initializer_list<II_circuit*>{ &composite, &plain })
            circuit->declareParameter ("cFileName", name, true);

        module.prepareAll (44100);
        EXPECT_EQ (playImpulse (composite, 3, false), (std::vector<float>{ 1, 0, 0 })) << name;
        EXPECT_NEAR (playImpulse (plain, 3)[0], 1, 1e-6) << name;
        EXPECT_NEAR (playImpulse (plain, 3)[2], 0, 1e-6) << name;
        // A name that leads to no usable file is reported, an empty one isn't.
        EXPECT_EQ (module.missing.contains ("the impulse " + juce::String (name).quoted()), name[0] != 0);
    }
}

TEST_F (Cabinets, ASingleImpulsePlaysAsItIsOrFromClose)
{
    writeImpulse ("cab/a (on axis).wav", { 0, 0.5f, 0.25f });
    writeImpulse ("cab/b (off axis).wav", { 0.125f });
    auto& circuit = module.add<convolution_circuit<double>>();
    circuit.declareParameter ("cFileName", "cab/a (on axis).wav", true);
    module.prepareAll (44100);

    const auto output = playImpulse (circuit, 4);
    // Unlike the composite circuit with its defaults, this one leaves the level of the file as it
    // is.
    EXPECT_NEAR (output[1], 0.5f, 1e-6f);
    EXPECT_NEAR (output[2], 0.25f, 1e-6f);

    // A step beyond the end of the folder stays on the last file.
    set (circuit, "iItemStep", 5);
    EXPECT_EQ (circuit.getParameterRaw ("cFileName").toString(), "cab/b (off axis).wav");
    EXPECT_NEAR (playImpulse (circuit, 1)[0], 0.125f, 1e-6f);

    // The direct sound gives way to the bass, the more the closer the microphone is.
    set (circuit, "USE_PROXIMITY_EFFECT", 1);
    set (circuit, "mike_inches", 0);
    const double close = playImpulse (circuit, 1)[0];
    set (circuit, "mike_inches", 40);
    const double distant = playImpulse (circuit, 1)[0];
    EXPECT_LT (close, 0.8 * distant);

    // Who switches it hears no thump.
    set (circuit, "mike_inches", 0.5);
    // The lambda keeps phase from call to call, so the sine goes on without a jump that would
    // itself be a thump. At 44100, steps of 0.012 make about 84 Hz, and 8000 samples some 15
    // periods.
    auto playLowNote = [&, phase = 0.0]() mutable
    {
        const auto routine = circuit.getProcessRoutine (true);
        float loudest = 0;

        for (int i = 0; i < 8000; ++i)
        {
            input = { static_cast<float> (std::sin (phase += 0.012)), 0 };
            routine();
            loudest = std::max (loudest, std::abs (circuit.getOutputPin (0).sample.left));
        }

        return loudest;
    };

    for (int i = 0; i < 6; ++i)
    {
        // Not measured, as the change made in the round before may still be under way.
        playLowNote();
        const auto before = playLowNote();
        set (circuit, "USE_PROXIMITY_EFFECT", i % 2);
        const auto meanwhile = playLowNote(), after = playLowNote();
        // The effect goes off and on in turn. Either state may be the louder one, so the limit is
        // the louder of the two plus 10 percent.
        EXPECT_LT (meanwhile, 1.1f * std::max (before, after)) << i;
    }
}

// A library whose files are told apart by the place of their single 1: the on-axis recording at 0,
// the other at 1, Omni at 2, Ribbon at 0. The places add up when files are combined, so a peak
// shows its sources.
class CabinetLibrary : public Cabinets
{
protected:
    CabinetLibrary()
    {
        writeText ("composite ir/cabs/Twelve/meta.xml",
                   "<cab SpeakerImpedanceGen2=\"t=eq f=80\" SpeakerImpedanceGen2_horn=\"t=eq f=90\">"
                   "<recording number=\"1\" pos=\"50, 60\" distance=\"1\"/></cab>");
        writeImpulse ("composite ir/cabs/Twelve/0 onaxis.wav", { 1 });
        writeImpulse ("composite ir/cabs/Twelve/0.wav", { 0, 1 });
        writeText ("composite ir/mikes/Omni/meta.xml", "<mike type=\"Omni\"/>");
        writeImpulse ("composite ir/mikes/Omni/mike.wav", { 0, 0, 1 });
        writeText ("composite ir/mikes/Ribbon/meta.xml", "<mike type=\"directional\"/>");
        writeImpulse ("composite ir/mikes/Ribbon/mike.wav", { 1 });
    }

    convolution_circuit_ext<float>& load (const juce::String& cabinet, const juce::String& microphone)
    {
        auto& circuit = module.add<convolution_circuit_ext<float>>();
        circuit.declareParameter ("cab_name", cabinet, true);
        circuit.declareParameter ("mike_name", microphone, true);
        module.prepareAll (44100);
        return circuit;
    }

    static int findPeak (const std::vector<float>& output)
    {
        return static_cast<int> (std::max_element (output.begin(), output.end()) - output.begin());
    }
};

TEST_F (CabinetLibrary, PlaysARecordingThroughItsMicrophoneAtItsDistance)
{
    // Recording 1 sample late, microphone 2, and 2 inches are 6 samples of sound.
    auto& omni = load ("/twelve", "Shure Omni");
    // The cabinet is found despite the slash and the small letter, the microphone despite the word
    // before its name.
    const auto output = playImpulse (omni, 50);
    EXPECT_EQ (findPeak (output), 9);

    // 200 samples with one of 1 in them, brought to the reference level.
    EXPECT_NEAR (output[9], 0.0017398191 * std::sqrt (200.0), 2e-5);
    EXPECT_EQ (int (omni.getParameterRaw ("has_directional_mike")), 0);
    EXPECT_EQ (module.values["SpeakerImpedanceGen2"].toString(), "t=eq f=80");

    // A directional microphone has recordings of its own.
    auto& ribbon = load ("Twelve", "Ribbon");
    // Recording and microphone both start at 0, so only the 6 samples of distance remain. Off axis
    // it uses 0.wav, which is 1 sample late, as the Omni does from the start.
    EXPECT_EQ (findPeak (playImpulse (ribbon, 50)), 6);
    EXPECT_EQ (int (ribbon.getParameterRaw ("HAS_DIRECTIONAL_MIKE")), 1);
    set (ribbon, "mike_offaxis", 1);
    EXPECT_EQ (findPeak (playImpulse (ribbon, 50)), 7);

    // Who moves it hears no crack.
    const auto steady = playConstant (ribbon, 3000);
    set (ribbon, "mike_inches", 0.5);
    // The first sample after the move is within 1 percent of the old level, and 3000 samples later
    // it is over half as loud again, so the change must come gradually.
    EXPECT_NEAR (playConstant (ribbon, 1) / steady, 1, 0.01);
    EXPECT_GT (playConstant (ribbon, 3000) / steady, 1.5);
}

TEST_F (CabinetLibrary, KnowsItsKnobsWithoutASoundDevice)
{
    module.streaming = false;
    auto& circuit = module.add<convolution_circuit_ext<float>>();
    circuit.declareParameter ("cab_name", "Twelve", true);
    circuit.declareParameter ("mike_name", "Ribbon", true);
    circuit.setParameterMapEntry ("mike_name", "MICROPHONE", true);
    // Called alone, without prepareAll(): this stage must be enough to learn the kind of
    // microphone, and a later change through the mapped knob must update it.
    circuit.prepareStage3();
    EXPECT_EQ (int (circuit.getParameterRaw ("HAS_DIRECTIONAL_MIKE")), 1);
    circuit.setMappedParameter ("MICROPHONE", "Omni");
    EXPECT_EQ (int (circuit.getParameterRaw ("HAS_DIRECTIONAL_MIKE")), 0);
}

TEST_F (CabinetLibrary, MissingAndForbiddenItemsLetTheSignalPass)
{
    // Three steps up from "composite ir/cabs" lead to the folder above the shared one, where this
    // file really exists.
    writeImpulse ("../outside/0.wav", { 0, 0, 1 });

    for (const auto* name : { "../../../outside", "Unknown", "" })
    {
        auto& circuit = load (name, "Ribbon");
        EXPECT_EQ (playImpulse (circuit, 3, false), (std::vector<float>{ 1, 0, 0 })) << name;
        EXPECT_EQ (module.values["SpeakerImpedanceGen2"].toString(), "");
    }

    // Without its microphone the cabinet isn't played alone either.
    EXPECT_EQ (playImpulse (load ("Twelve", "../../../outside"), 3), (std::vector<float>{ 1, 0, 0 }));

    set (load ("Twelve", "Ribbon"), "cab_recording", 7);
    for (const auto* what :
         { "the cabinet \"Unknown\"", "the microphone \"../../../outside\"", "recording 7 of the cabinet \"Twelve\"" })
        EXPECT_TRUE (module.missing.contains (what)) << what;
    EXPECT_FALSE (module.missing.joinIntoString ({}).contains ("Ribbon"));
}

TEST_F (CabinetLibrary, KnobsMixTheRecordings)
{
    writeImpulse ("horn.wav", { 1 });
    const auto cabinet = top.getChildFile ("shared/composite ir/cabs/Twelve");
    top.getChildFile ("shared/horn.wav").copyFileTo (cabinet.getChildFile ("horn.opus")); // read by content
    top.getChildFile ("shared/horn.wav").copyFileTo (cabinet.getChildFile ("port.opus"));

    auto& circuit = load ("Twelve", "Ribbon");
    EXPECT_EQ (module.values["SpeakerImpedanceGen2"].toString(), "t=eq f=90");
    EXPECT_EQ (int (circuit.getParameterRaw ("iHornIsEnabled")), 1);
    // Measures the peak at 6, where the Ribbon has it on axis. Horn and port hold the same single
    // 1, so they add to it there.
    const auto level = [&]
    {
        // The fade after a change is over when the peak comes.
        playImpulse (circuit, 1100);
        return playImpulse (circuit, 50)[6];
    };

    // The horn starts at -10 dB, a factor of 0.315. Half of the port then raises the level by
    // 1.815 / 1.315 = 1.38.
    const double horn = std::exp (-10 / 8.656), before = level();
    set (circuit, "fPortAmount", 0.5);
    EXPECT_NEAR (level() / before, (1 + horn + 0.5) / (1 + horn), 1e-3);
    // The lowest float is so far down that its factor is 0. Without horn and port, 1 / 1.315 =
    // 0.76 of the first level is left.
    set (circuit, "fHornGainDb", -3.4028234663852886e38);
    set (circuit, "fPortAmount", 0);
    EXPECT_NEAR (level() / before, 1 / (1 + horn), 1e-3);

    // Who drags a level hears neither a gap nor a crackle.
    for (const auto& [knob, value, change] : { std::tuple ("mike_gain_db", 6.0, std::exp (6 / 8.656)),
                                               { "fPortAmount", 0.5, 1 + 0.5 * std::exp (-6 / 8.656) },
                                               { "fPortAmount", 0.0, 1 / (1 + 0.5 * std::exp (-6 / 8.656)) } })
    {
        // The rows build on each other. 6 dB double the cabinet and stay set; the port isn't
        // raised with it, so its 0.5 adds only a quarter, and taking it away divides by 1.25.
        const auto steady = playConstant (circuit, 10000);
        set (circuit, knob, value);
        auto last = steady;
        for (int i = 0; i < 1500; ++i)
        {
            const auto next = playConstant (circuit, 1);
            // Neighbouring samples may differ by 0.2 percent of the starting level at most;
            // exchange() hands out the previous sample and keeps this one for the next round.
            EXPECT_LT (std::abs (next - std::exchange (last, next)), 0.002f * steady) << knob;
            EXPECT_NEAR (circuit.getOutputPin (0).sample.right / next, 1, 1e-5) << knob;
        }
        EXPECT_NEAR (playConstant (circuit, 10000) / steady, change, 1e-3) << knob;
    }

    // Another recording comes from silence within a thousand samples, but what played before doesn't stop dead.
    const auto full = level();
    set (circuit, "cab_recording", 0);
    // Setting the same recording again starts a new fade, which the reset in playImpulse() doesn't
    // end. It rises by a thousandth per sample, so the seventh sample has 7 / 1000 of its level.
    EXPECT_NEAR (playImpulse (circuit, 50)[6] / full, 0.007, 1e-4);
    const auto steady = playConstant (circuit, 3000);
    set (circuit, "cab_recording", 0);
    // Without a reset the old sound is still there at first, and mostly gone 100 samples later.
    EXPECT_NEAR (playConstant (circuit, 1) / steady, 1, 0.05);
    EXPECT_LT (playConstant (circuit, 100) / steady, 0.25);

    set (circuit, "iDoEnableHorn", 0);
    EXPECT_EQ (module.values["SpeakerImpedanceGen2"].toString(), "t=eq f=80");

    // Cut off before the sound arrives.
    set (circuit, "threshold_ms", 0.1);
    // 0.1 ms are about 4 samples, but the sound needs 6.
    const auto silence = playImpulse (circuit, 50);
    EXPECT_LT (*std::max_element (silence.begin(), silence.end()), 1e-6f);
}

TEST_F (CabinetLibrary, PostFiltersComeFromTheCabinet)
{
    writeText ("composite ir/cabs/Twelve/meta.xml", "<cab postfilters=\"t=hp f=2000 q=0.7\"/>");
    auto& circuit = load ("Twelve", "Omni");
    const auto output = playImpulse (circuit, 50);
    EXPECT_LT (output[10], -0.05 * output[9]); // a high-pass swings back

    writeText ("composite ir/cabs/Twelve/meta.xml", "<cab postfilters=\"t=none, t=hp f=2000\"/>");
    // Setting the same number again makes the circuit read meta.xml anew.
    set (circuit, "cab_recording", 0);
    playImpulse (circuit, 1100);
    // With t=none in the first place, recording 0 stays unfiltered despite the high-pass behind
    // it. The 1100 samples before let the fade end, which would make a swing too small to notice.
    EXPECT_GT (playImpulse (circuit, 50)[10], -1e-4);
}

TEST_F (CabinetLibrary, StepsThroughItemsInTheirOrder)
{
    using namespace cabinetLibrary;
    const auto folder = getFolder ("/composite ir/", Kind::cabinet);
    writeText ("composite ir/cabs/sort.txt", "A\nB.sa\nC\n");
    // With sort.txt the steps go round at both ends, and names match in any case, with or without
    // .sa. An unknown name counts as the first item, so one step on is B.sa.
    EXPECT_EQ (stepItem (folder, "C", 1), "A");
    EXPECT_EQ (stepItem (folder, "a", -1), "C");
    EXPECT_EQ (stepItem (folder, "B", 1), "C");
    EXPECT_EQ (stepItem (folder, "b.sa", -1), "A");
    EXPECT_EQ (stepItem (folder, "unknown", 1), "B.sa");

    const auto microphones = getFolder ("composite ir", Kind::microphone);
    // Without sort.txt the folders Omni and Ribbon don't count as items. The .sa files added below
    // do, and there a step beyond the last one stays on it.
    EXPECT_EQ (stepItem (microphones, "Omni", 1), "");
    writeText ("composite ir/mikes/first.sa", "");
    writeText ("composite ir/mikes/Second.sa", "");
    EXPECT_EQ (stepItem (microphones, "FIRST", 1), "Second");
    EXPECT_EQ (stepItem (microphones, "Second", 1), "Second");
    EXPECT_EQ (stepItem (getFolder ("../..", Kind::cabinet), "A", 1), "");

    auto& circuit = load ("Twelve", "Ribbon");
    circuit.declareParameter ("cab_recording", 1, true);
    writeText ("composite ir/cabs/sort.txt", "Twelve\nEight\n");
    writeImpulse ("composite ir/cabs/Eight/0.wav", { 1 });
    set (circuit, "iCabStep", 1);
    EXPECT_EQ (circuit.getParameterRaw ("cab_name").toString(), "Eight");
    // The number 1 belonged to the cabinet before; a step to another one starts at recording 0.
    EXPECT_EQ (int (circuit.getParameterRaw ("cab_recording")), 0);
}
