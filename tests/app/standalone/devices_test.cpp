/*
 * Checks which sound card is opened, waited for, replaced or reported as missing while cards come,
 * go or are held by other programs. Most tests use made-up cards: they change the names that the
 * devices find and the static members of SoundCard, then wait in real time until the devices have
 * noticed, and look at the open card, the kept choice and the notices in door. Others load a
 * made-up ALSA card as a library, or use the system's own MIDI sequencer and thread scheduler. The
 * static members are shared by all cards, so a test that holds one has to let go of it again.
 */
#include "app/standalone/silentcard.h"
#include "app/standalone/soundthread.h"
#include "app/standalone/windowfixture.h"
#include <alsa/asoundlib.h>
#include <sched.h>
#include <sys/resource.h>

namespace
{
class Devices : public WindowFixture
{
protected:
    void openDialog()
    {
        openProgram();
        chooseFromMenu ("File", "Audio and Midi Devices...");
    }

    // Finds a control by the text of the label attached to it. A missing label throws, which one
    // test uses to show that a line isn't in the dialog, and a control of another kind makes the
    // cast throw.
    template <typename Kind>
    static Kind& findBelow (const juce::String& label)
    {
        const auto* const found =
            findComponent<juce::Label> ([&label] (juce::Label& l) { return l.getText() == label; });
        if (found == nullptr)
            throw std::runtime_error ((label + " isn't there").toStdString());
        return dynamic_cast<Kind&> (*found->getAttachedComponent());
    }

    void clickTick (TickList& list, int row)
    {
        // The row has to be in view first, as its position is then taken relative to the visible
        // part of the list.
        list.scrollToEnsureRowIsOnscreen (row);
        const auto place = list.getRowPosition (row, true);
        mouse.moveTo (list, { 12, place.getCentreY() });
        mouse.press();
        mouse.release();
    }

    /** The channels in use, as "0 1". */
    juce::String getInputs() const
    {
        // Looks at the first eight channels, which is as many as these tests need: bits 1 and 4
        // give "1 4".
        juce::StringArray used;
        for (int i = 0; i < 8; ++i)
            if (devices.getAudioDeviceSetup().inputChannels[i])
                used.add (juce::String (i));
        return used.joinIntoString (" ");
    }
};
} // namespace

TEST_F (Devices, AtMostTwoInputsAreInUseAndAtLeastOne)
{
    openSoundCard();
    openDialog();
    auto& inputs = findBelow<TickList> ("Input channels:");
    ASSERT_EQ (getInputs(), "0 1");
    // Each pair is the row clicked and the channels in use afterwards. A third channel pushes out
    // the lowest if it lies above that, else the highest: 4 turns "0 1" into "1 4", then 0 turns
    // that into "0 1". Clicking 0 again leaves "1", which can't be unticked. Then 5 joins it, and
    // 3 pushes out 1.
    for (const auto& [row, used] : { std::pair (4, "1 4"), std::pair (0, "0 1"), std::pair (0, "1"), std::pair (1, "1"),
                                     std::pair (5, "1 5"), std::pair (3, "3 5") })
    {
        clickTick (inputs, row);
        EXPECT_EQ (getInputs(), juce::String (used)) << "after " << row;
        wait (20);
    }

    // From "3 5" this click makes "2 3", as 2 lies below both and so 5 goes. The return key then
    // unticks the same row, which leaves "3".
    clickTick (inputs, 2);
    inputs.keyPressed (juce::KeyPress (juce::KeyPress::returnKey));
    EXPECT_EQ (getInputs(), "3") << "the return key does the same as a click";
    EXPECT_TRUE (devices.getChoice()->toString().contains ("audioDeviceInChans")) << "it is kept for the next start";
}

TEST_F (Devices, OneThatWasGonePlaysAgainWhenThePlayerLooksForIt)
{
    openSoundCard();
    // Closes the card behind the back of the devices. Nothing waits after the dialog is opened, so
    // opening it has to bring the card back at once.
    SoundCard::opened->close();
    openDialog();
    ASSERT_NE (SoundCard::opened, nullptr);
    EXPECT_TRUE (SoundCard::opened->isPlaying());
}

TEST_F (Devices, OneThatPlaysIsLeftAloneWhenTheDialogOpens)
{
    openSoundCard();
    const int before = SoundCard::openedCount;
    // The card now looks as if it had stopped, and the next line hides its name as well. Neither
    // may lead to a new opening, which would raise openedCount.
    SoundCard::opened->deniesPlaying = true;
    devices.names = {}; // ALSA finds some only while nobody uses them
    openDialog();
    EXPECT_EQ (SoundCard::openedCount, before);
    EXPECT_EQ (findBelow<juce::ComboBox> ("Output:").getText(), SoundCard::name);
    EXPECT_EQ (findBelow<juce::ComboBox> ("Input:").getText(), SoundCard::name);
}

TEST_F (Devices, TheDialogOffersNoRatesOfOneThatHasGone)
{
    openSoundCard();
    openDialog();
    // The reference is used while the box is hidden and after it is shown again, so the dialog has
    // to keep the same box.
    auto& rates = findBelow<juce::ComboBox> ("Sample rate:");
    EXPECT_TRUE (rates.isVisible());
    devices.names = {};
    SoundCard::opened->close();
    EXPECT_TRUE (waitUntil ([&rates] { return !rates.isVisible(); }));
    devices.names = { SoundCard::name };
    EXPECT_TRUE (waitUntil ([&rates] { return rates.isVisible(); }));
}

/** The next best may be the microphone and the loudspeakers of a laptop, which howl. */
TEST_F (Devices, NothingTakesOverFromOneThatIsPulledOutUntilItComesBack)
{
    openSoundCard();
    // The second round repeats it with a channel ticked by hand, which has to be in use again
    // after the card has returned, too.
    for (const bool isChosen : { false, true })
    {
        auto setup = devices.getAudioDeviceSetup();
        if (isChosen)
        {
            setup.useDefaultInputChannels = false;
            // Bit 3 alone, which getInputs() shows as "3".
            setup.inputChannels = 1 << 3;
            devices.choose (setup);
        }
        // The name goes before the card is closed, so that a look in between can't find the card
        // again.
        const auto names = std::exchange (devices.names, { "Loudspeaker" });
        SoundCard::opened->close();
        ASSERT_TRUE (waitUntil ([&] { return door->heard.size() == 1; }));
        EXPECT_TRUE (door->heard[0].contains ("\"Eight inputs\" has stopped"));
        // Long enough for the devices to look again and see the loudspeaker, which they have to
        // leave alone.
        wait (1500);
        EXPECT_EQ (SoundCard::opened, nullptr);

        devices.names = names;
        ASSERT_TRUE (waitUntil ([] { return SoundCard::opened != nullptr; }));
        EXPECT_EQ (SoundCard::opened->getName(), SoundCard::name);
        EXPECT_TRUE (SoundCard::opened->isPlaying());
        EXPECT_EQ (getInputs(), isChosen ? "3" : "0 1");
        EXPECT_TRUE (waitUntil ([this] { return door->withdrawn == door->heard; })) << "it is no longer true";
        // The next round counts on exactly one notice, so both lists have to be empty again.
        door->heard.clear();
        door->withdrawn.clear();
    }
}

TEST_F (Devices, AreWaitedForWhileAnotherProgramHoldsThem)
{
    // The loudspeaker comes first and so is the one opened without a choice, as the assertion
    // below makes sure.
    devices.names = { "Loudspeaker", SoundCard::name };
    openSoundCard();
    auto setup = devices.getAudioDeviceSetup();
    ASSERT_EQ (setup.outputDeviceName, "Loudspeaker");

    // The sound server, while it still has the interface that the program has just played through.
    SoundCard::heldOutput = SoundCard::name;
    setup.outputDeviceName = setup.inputDeviceName = SoundCard::name;
    // An empty text means no error: a card that is held counts as chosen, and its name is kept
    // although nothing is open yet.
    EXPECT_EQ (devices.choose (setup), "");
    EXPECT_EQ (devices.getDeviceName (false), SoundCard::name);
    EXPECT_EQ (devices.getChoice()->getStringAttribute ("audioOutputDeviceName"), SoundCard::name);
    wait (2500);
    EXPECT_EQ (SoundCard::opened, nullptr) << "else the server would never let go of it";
    SoundCard::heldOutput = {};
    ASSERT_TRUE (waitUntil ([] { return SoundCard::opened != nullptr; }));
    EXPECT_EQ (SoundCard::opened->getName(), SoundCard::name);

    // Has to be taken before the silence is chosen, which would replace it.
    const auto choice = devices.getChoice();
    devices.choose ({}); // silence
    // Stands for another start of the program with the choice of the last one. The player is a
    // member, so it exists before the constructor's body adds it, and the destructor takes it out
    // before it is destroyed.
    struct NextStart : TestDevices
    {
        NextStart (const juce::StringArray& cards, const juce::XmlElement& lastChoice)
        {
            names = cards;
            addAudioCallback (&playing);
            open (&lastChoice);
        }
        ~NextStart() override { removeAudioCallback (&playing); }
        WatchedPlayer playing{ *this };
    };
    // An open card isn't enough: with its input held it opens without channels, and it has to be
    // opened again for them.
    const auto isAllOpen = []
    {
        const auto* const card = SoundCard::opened;
        return card != nullptr && card->getName() == SoundCard::name && !card->getActiveInputChannels().isZero();
    };

    // A program that records from it.
    SoundCard::heldInput = SoundCard::name;
    {
        // Ends with its block, so that its card is closed before the next start opens one.
        const NextStart start ({ SoundCard::name }, *choice);
        ASSERT_NE (SoundCard::opened, nullptr);
        EXPECT_TRUE (SoundCard::opened->getActiveInputChannels().isZero());
        SoundCard::heldInput = {};
        EXPECT_TRUE (waitUntil (isAllOpen));
    }

    // The sound server again: it plays through an interface as soon as that is plugged in, or a moment later.
    for (auto* const taken : { &SoundCard::heldOutput, &SoundCard::snatched })
    {
        // The loudspeaker stands in at first. It has to be closed when the chosen card appears,
        // even though that one can't be had yet.
        NextStart start ({ "Loudspeaker" }, *choice);
        wait (1200);
        *taken = SoundCard::name;
        start.names.add (SoundCard::name);
        EXPECT_TRUE (waitUntil ([] { return SoundCard::opened == nullptr; }));
        EXPECT_EQ (SoundCard::heldOutput, SoundCard::name);
        SoundCard::heldOutput = {};
        EXPECT_TRUE (waitUntil (isAllOpen));
    }

    // A sound server that has only looked at it, in the very moment in which it was to be opened.
    NextStart start ({ "Loudspeaker" }, *choice);
    // Unlike above, the name is in heldOutput for a moment only: the test empties it as soon as it
    // sees it there.
    SoundCard::snatched = SoundCard::name;
    start.names.add (SoundCard::name);
    EXPECT_TRUE (waitUntil ([] { return SoundCard::heldOutput.isNotEmpty(); }));
    SoundCard::heldOutput = {};
    EXPECT_TRUE (waitUntil (isAllOpen));
}

TEST_F (Devices, TheLastOnePlaysOnWhenAnotherProgramKeepsTheNext)
{
    devices.names = { "Loudspeaker", SoundCard::name };
    openSoundCard();
    auto setup = devices.getAudioDeviceSetup();
    // Sets the held card and both names in one go, so what is chosen next is already taken.
    setup.outputDeviceName = setup.inputDeviceName = SoundCard::heldOutput = SoundCard::name;
    EXPECT_EQ (devices.choose (setup), "");
    // Nothing may play yet. Only after this does the wait for the held card end and the
    // loudspeaker return.
    wait (4500);
    EXPECT_EQ (SoundCard::opened, nullptr);
    // The result is kept so that the card is let go before the assertion, which may leave the
    // test.
    const bool playsOn = waitUntil ([] { return SoundCard::opened != nullptr; });
    SoundCard::heldOutput = {};
    ASSERT_TRUE (playsOn);
    EXPECT_EQ (SoundCard::opened->getName(), "Loudspeaker");
    EXPECT_FALSE (SoundCard::opened->getActiveInputChannels().isZero());
    EXPECT_TRUE (door->heard[door->heard.size() - 1].endsWith ("The last one plays on."));
    // Going back changes the choice too, or the next start would wait for the held card again.
    EXPECT_EQ (devices.getChoice()->getStringAttribute ("audioOutputDeviceName"), "Loudspeaker");
}

/** Two kinds of them, as ALSA and JACK are. */
struct TwoKinds : TestDevices
{
    // Adds a second kind behind the usual one, with its own list of names, so that a test can
    // change the cards of either.
    void createAudioDeviceTypes (juce::OwnedArray<juce::AudioIODeviceType>& types) override
    {
        TestDevices::createAudioDeviceTypes (types);
        types.add (new CardType (others, "Other cards"));
    }
    juce::StringArray others{ SoundCard::heldName, "Free" };
};

/** As that of ALSA is while JACK plays through it. */
TEST_F (Devices, AnotherKindCanBeChosenWhoseUsualOneIsHeld)
{
    TwoKinds both;
    WatchedPlayer playing{ both };
    both.addAudioCallback (&playing);
    both.open (nullptr);
    EXPECT_TRUE (both.chooseType ("Other cards"));
    EXPECT_EQ (both.getDeviceName (false), SoundCard::heldName);
    // In this time a single card that is held would still be waited for. The same patience has to
    // hold for a kind, or the dialog would jump back before a free card of it can be chosen.
    wait (4500);
    EXPECT_EQ (both.getCurrentAudioDeviceType(), "Other cards") << "there is time to choose the next one";
    auto setup = both.getAudioDeviceSetup();
    setup.outputDeviceName = setup.inputDeviceName = "Free";
    EXPECT_EQ (both.choose (setup), "");
    EXPECT_EQ (both.getChoice()->getStringAttribute ("deviceType"), "Other cards");
    // The player is destroyed before the devices, as it was declared after them, so it has to be
    // taken out first.
    both.removeAudioCallback (&playing);
}

TEST_F (Devices, NoMicrophoneTakesThePlaceOfTheLastOneOfAKindThatIsChosenAgain)
{
    TwoKinds both;
    // The laptop comes first and would be the usual card of its kind. The card chosen below has to
    // be preferred to it when the kind is chosen again.
    both.names = { "Laptop", SoundCard::name };
    both.others = { "Free" };
    WatchedPlayer playing{ both };
    both.addAudioCallback (&playing);
    both.open (nullptr);
    auto setup = both.getAudioDeviceSetup();
    setup.outputDeviceName = setup.inputDeviceName = SoundCard::name;
    ASSERT_EQ (both.choose (setup), "");
    ASSERT_TRUE (both.chooseType ("Other cards"));
    // Held only now, while the other kind is in use, so that choosing the first kind again meets a
    // card that is taken.
    SoundCard::heldOutput = SoundCard::name; // JACK plays through it
    EXPECT_TRUE (both.chooseType (SoundCard::typeName));
    EXPECT_EQ (both.getDeviceName (false), SoundCard::name);
    wait (4500);
    // The laptop is free all the time, yet it must not be opened in place of the held card.
    EXPECT_EQ (SoundCard::opened, nullptr);
    SoundCard::heldOutput = {};
    both.removeAudioCallback (&playing);
}

TEST_F (Devices, TheNextOneIsWaitedForWhereTheLastOneIsAway)
{
    juce::XmlElement choice ("DEVICESETUP");
    choice.setAttribute ("deviceType", SoundCard::typeName);
    // This one attribute names the card for both output and input.
    choice.setAttribute ("audioDeviceName", "Not connected");
    devices.names = { "Loudspeaker", SoundCard::name };
    devices.open (&choice);
    auto setup = devices.getAudioDeviceSetup();
    // The loudspeaker was never the choice here, only what is at hand while that is away. So there
    // is no last one to go back to, and the wait has to go on.
    setup.outputDeviceName = setup.inputDeviceName = SoundCard::heldOutput = SoundCard::name;
    EXPECT_EQ (devices.choose (setup), "");
    wait (8500); // longer than a last one that has played would wait
    SoundCard::heldOutput = {};
    ASSERT_TRUE (waitUntil ([] { return SoundCard::opened != nullptr; }));
    EXPECT_EQ (SoundCard::opened->getName(), SoundCard::name);
}

TEST_F (Devices, TheChosenOneIsKeptWhileAnotherStandsIn)
{
    openSoundCard();
    auto setup = devices.getAudioDeviceSetup();
    // A mark to recognise the settings by: at the end the returned card has to be open with these
    // 64 samples, not just with the right name.
    setup.bufferSize = 64;
    devices.choose (setup);
    const auto choice = devices.getChoice();
    ASSERT_EQ (choice->getStringAttribute ("audioOutputDeviceName"), SoundCard::name);

    // A second set of devices beside the fixture's own. It starts from the kept choice but finds
    // the loudspeaker only.
    TestDevices nextStart;
    nextStart.names = { "Loudspeaker" };
    nextStart.open (choice.get());
    ASSERT_NE (nextStart.getCurrentAudioDevice(), nullptr);
    EXPECT_EQ (nextStart.getCurrentAudioDevice()->getName(), "Loudspeaker");
    EXPECT_TRUE (nextStart.getCurrentAudioDevice()->getActiveInputChannels().isZero()) << "its microphone would howl";

    std::unique_ptr<juce::XmlElement> kept;
    // Takes down what would be saved at the moment of a choice. Ticking a board must save the
    // absent card together with the board, not the loudspeaker that happens to play.
    nextStart.whenChosen = [&] { kept = nextStart.getChoice(); };
    nextStart.chooseMidiInput ({ "Pedal board", "24-0" }, true);
    ASSERT_NE (kept, nullptr);
    EXPECT_EQ (kept->getStringAttribute ("audioOutputDeviceName"), SoundCard::name);
    EXPECT_NE (kept->getChildByAttribute ("name", "Pedal board"), nullptr);

    WatchedPlayer playing{ nextStart };
    nextStart.addAudioCallback (&playing);
    ASSERT_TRUE (waitUntil ([&] { return !door->heard.isEmpty(); }));
    EXPECT_TRUE (door->heard[0].contains ("\"Eight inputs\" isn't there, so your guitar isn't heard"));
    // From here the chosen card is back. It has to replace the loudspeaker without being chosen
    // again, with its inputs, and the notice has to be withdrawn.
    nextStart.names.add (SoundCard::name);
    EXPECT_TRUE (waitUntil ([&] { return nextStart.getCurrentAudioDevice()->getName() == SoundCard::name; }));
    EXPECT_FALSE (nextStart.getCurrentAudioDevice()->getActiveInputChannels().isZero());
    EXPECT_EQ (nextStart.getCurrentAudioDevice()->getCurrentBufferSizeSamples(), 64);
    EXPECT_TRUE (waitUntil ([this] { return door->withdrawn == door->heard; }));
    nextStart.removeAudioCallback (&playing);
}

TEST_F (Devices, TheLastBoardThatIsNoLongerTickedIsForgotten)
{
    const juce::MidiDeviceInfo board{ "Pedal board", "24-0" };
    devices.open (nullptr);
    // Ticked first, then no longer: the saved element has to be there after the first round and
    // gone after the second, while the choice itself is never null.
    for (const bool isTicked : { true, false })
    {
        devices.chooseMidiInput (board, isTicked);
        const auto choice = devices.getChoice();
        ASSERT_NE (choice, nullptr) << "else the file keeps the last one";
        EXPECT_EQ (choice->getChildByName ("MIDIINPUT") != nullptr, isTicked);
    }
}

TEST_F (Devices, AnotherOneGoesOnStandingInForTheChosenOneWhileThatIsHeld)
{
    juce::XmlElement choice ("DEVICESETUP");
    choice.setAttribute ("deviceType", SoundCard::typeName);
    choice.setAttribute ("audioOutputDeviceName", SoundCard::heldName);
    choice.setAttribute ("audioInputDeviceName", SoundCard::heldName);
    // The chosen card is found but can't be opened, so the loudspeaker stands in from the start.
    devices.names = { "Loudspeaker", SoundCard::heldName };
    devices.open (&choice);
    ASSERT_NE (SoundCard::opened, nullptr);

    // Must come back with the loudspeaker and not turn it into the choice, which still names the
    // held card.
    devices.reopen(); // as when its sound server has gone
    ASSERT_NE (SoundCard::opened, nullptr);
    EXPECT_EQ (SoundCard::opened->getName(), "Loudspeaker");
    EXPECT_EQ (devices.getChoice()->getStringAttribute ("audioOutputDeviceName"), SoundCard::heldName);
}

TEST_F (Devices, AreOpenedAnewWhenTheirSoundServerHasGone)
{
    openSoundCard();
    const int before = SoundCard::openedCount;
    // Only a new card object starts without this flag, so its absence below shows that the card
    // was really replaced. No notice may come, as nothing is missing.
    SoundCard::opened->isInAHurry = true;
    ASSERT_TRUE (waitUntil ([before] { return SoundCard::openedCount != before; }));
    EXPECT_FALSE (SoundCard::opened->isInAHurry);
    EXPECT_TRUE (door->heard.isEmpty());
}

TEST_F (Devices, AreOpenedOnceForALongerBuffer)
{
    openSoundCard();
    for (const int size : { 64, 256 })
    {
        auto setup = devices.getAudioDeviceSetup();
        setup.bufferSize = size;
        devices.choose (setup);
        // Counted after the choice, which may open the card itself. What is looked for is a second
        // opening a little later, for the short buffer as well as for the long one.
        const int before = SoundCard::openedCount;
        wait (1900); // until well between two looks at what plays
        EXPECT_EQ (SoundCard::openedCount, before) << size;
    }
}

/** Otherwise the thread that waits for it could only be killed, which ends the program. */
TEST_F (Devices, OneThatNeverAnswersCanBeClosed)
{
    const SilentCard card;
    // The devices as the program uses them, not those of the tests, so that the card is reached
    // through ALSA.
    SoundDevices real;
    real.open (nullptr);
    ASSERT_NE (real.getCurrentAudioDevice(), nullptr);
    EXPECT_EQ (real.getCurrentAudioDevice()->getName(), "Silent card");

    auto setup = real.getAudioDeviceSetup();
    setup.useDefaultInputChannels = false;
    // Bit 1 alone, the second channel. The setup has to go on showing this, not the 3 that stands
    // for both.
    setup.inputChannels = 2;
    real.choose (setup);
    EXPECT_EQ (real.getAudioDeviceSetup().inputChannels, 2) << "the one that was ticked, though both are open";
    // The check is that this returns at all.
    real.closeAudioDevice();
}

TEST_F (Devices, MaySendLongerBlocksThanTheyAnnounced)
{
    // Notes the longest block and the sum of all, and halves the sound so that it can be told from
    // the input.
    struct : jAudioProcessor
    {
        void processBlock (juce::AudioBuffer<float>& block, juce::MidiBuffer&) override
        {
            longest = std::max (longest, block.getNumSamples());
            played += block.getNumSamples();
            block.applyGain (0.5f);
        }
        int longest = 0, played = 0;
    } listener;
    SoundCard card{ SoundCard::name };
    card.open (3, 3, 48000, 64);
    player.setProcessor (&listener);
    // The player is told of the card by hand and called below as the card's thread would do it, so
    // nothing runs at the same time.
    player.audioDeviceAboutToStart (&card);

    // 1000 samples are more than the 64 announced: they have to be cut into 15 full blocks and one
    // of 40.
    juce::AudioBuffer<float> input (2, 1000), output (2, 1000);
    for (int i = 0; i < 1000; ++i)
        for (const int channel : { 0, 1 })
            input.setSample (channel, i, (float) i);
    player.audioDeviceIOCallbackWithContext (input.getArrayOfReadPointers(), 2, output.getArrayOfWritePointers(), 2,
                                             1000, {});
    EXPECT_EQ (listener.longest, 64);
    EXPECT_EQ (listener.played, 1000);
    for (int i = 0; i < 1000; ++i)
        ASSERT_EQ (output.getSample (1, i), 0.5f * (float) i);
    // The listener is local, while the player belongs to the fixture and lives on.
    player.setProcessor (nullptr);
}

/** A sound server goes on with a laptop's own microphone and loudspeakers as soon as the interface is gone. */
TEST_F (Devices, NothingComesInFromTheMicrophoneThatTakesTheInterfacesPlace)
{
    // A folder laid out like ALSA's /proc/asound, where each card has a folder with its name and
    // the state of its recording stream.
    const juce::TemporaryFile cards;
    const auto setCard = [&cards] (const juce::String& folder, const juce::String& name, const juce::String& state)
    {
        const auto card = cards.getFile().getChildFile (folder);
        card.getChildFile ("pcm0c/sub0").createDirectory();
        card.getChildFile ("id").replaceWithText (name + "\n");
        card.getChildFile ("pcm0c/sub0/status").replaceWithText (state);
    };
    const juce::String records ("state: RUNNING\nowner_pid   : 1\n"), rests ("closed\n");
    // Two cards record and two rest. The guitar comes in by the interface; the webcam is there to
    // show that not every recording card counts.
    setCard ("card0", "Laptop", rests);
    setCard ("card1", "Interface", records);
    setCard ("card2", "Webcam", records);
    setCard ("card3", "Mixing desk", rests);

    TestDevices served{ cards.getFile() };
    WatchedPlayer playing{ served };
    playing.setProcessor (processor.get());
    served.addAudioCallback (&playing);
    served.open (nullptr);
    // Measures the sound anew on each call, so it can be waited for as well as checked once.
    const auto isHeard = [] { return listen().loudest > 0.01f; };
    ASSERT_TRUE (waitUntil (isHeard));
    wait (1200); // until it was seen that something plays

    cards.getFile().getChildFile ("card2").deleteRecursively();
    wait (1200);
    EXPECT_TRUE (isHeard()) << "the guitar has nothing to do with the webcam";
    EXPECT_TRUE (door->heard.isEmpty());

    // The laptop starts to record right after the interface has gone, as when a sound server moves
    // on. The sound has to stop and the notice has to come, although there is a recording card
    // again.
    const auto pullInterfaceOut = [&] (const juce::String& folder)
    {
        cards.getFile().getChildFile (folder).deleteRecursively();
        setCard ("card0", "Laptop", records);
        EXPECT_TRUE (waitUntil ([&] { return !isHeard(); }));
        ASSERT_TRUE (waitUntil ([this] { return !door->heard.isEmpty(); }));
        EXPECT_TRUE (door->heard[0].startsWith ("The interface that your guitar came in by has gone"));
    };
    const auto isHeardAgain = [&]
    { return waitUntil (isHeard) && waitUntil ([this] { return door->withdrawn == door->heard; }); };
    // The interface returns with the same name under another number, card4 instead of card1, and
    // has to be heard again.
    pullInterfaceOut ("card1");
    setCard ("card0", "Laptop", rests);
    setCard ("card4", "Interface", records);
    EXPECT_TRUE (isHeardAgain());

    // The return has to be noticed before the interface is pulled out a second time. The lists are
    // emptied because the next notice is looked for in first place.
    wait (1200);
    door->heard.clear();
    door->withdrawn.clear();
    pullInterfaceOut ("card4");
    setCard ("card0", "Laptop", rests);
    // This card has another name and rested until now. It is accepted once the laptop rests again.
    setCard ("card3", "Mixing desk", records);
    EXPECT_TRUE (isHeardAgain()) << "the player took another one in the desktop's settings";
    served.removeAudioCallback (&playing);
    served.closeAudioDevice();
    playing.setProcessor (nullptr);
    // TemporaryFile itself deletes a folder only if it is empty.
    cards.getFile().deleteRecursively();
}

TEST_F (Devices, PlayOnWhileAnAmplifierIsBuilt)
{
    openProgram();
    openSoundCard();
    editor->setShownView (0, jEngineGUI::amps);
    listen (300);
    // Starts before the amplifier is inserted and is read afterwards, so the quietest moment found
    // includes the time of building. A gap in the sound would bring it down to zero.
    SoundCard::opened->startListening();
    editor->say ("Insert UUID", moduleCatalogue::getInstance().getUuidByName ("Jackdaw 15"), 0, {});
    EXPECT_EQ (list (jEngineGUI::amps), "Jackdaw 15, Cabinet");
    EXPECT_GT (SoundCard::opened->getHeard().quietest, 0.01f);
}

TEST_F (Devices, AreChosenAndGrowTheDialog)
{
    // Without a device the dialog is at its lowest, which gives the height to compare with.
    devices.choose ({}); // silence
    openDialog();
    auto& dialog = *findComponent<jAudioDevices> ([] (auto&) { return true; });
    const int heightWithout = dialog.getHeight();
    auto& outputs = findBelow<juce::ComboBox> ("Output:");
    EXPECT_EQ (outputs.getText(), "<< none >>");

    // Its lines, or that there are none.
    auto& midiInputs = findBelow<TickList> ("Midi inputs:");
    // The list is drawn into a picture, and its brightest pixel tells whether there is writing on
    // the dark ground. This holds with or without boards on this computer.
    const auto picture = midiInputs.createComponentSnapshot (midiInputs.getLocalBounds());
    float brightest = 0;
    for (int x = 0; x < picture.getWidth(); ++x)
        for (int y = 0; y < picture.getHeight(); ++y)
            brightest = std::max (brightest, picture.getPixelAt (x, y).getBrightness());
    EXPECT_GT (brightest, 0.4f);

    // The ids count the devices from 1, in the order of the list.
    outputs.setSelectedId (1);
    wait (100);
    ASSERT_NE (devices.getCurrentAudioDevice(), nullptr);
    EXPECT_GT (dialog.getHeight(), heightWithout);
    EXPECT_LE (dialog.getBottom(), dialog.getParentHeight());
    auto& rates = findBelow<juce::ComboBox> ("Sample rate:");
    EXPECT_EQ (rates.getItemText (0), "44100 Hz");
    // Here the id is the rate itself, not its place in the list.
    rates.setSelectedId (48000);
    wait (100);
    EXPECT_EQ (devices.getCurrentAudioDevice()->getCurrentSampleRate(), 48000.0);
    // 256 samples at 48000 Hz last 256 / 48000 s, which is 5.33 ms.
    EXPECT_EQ (findBelow<juce::ComboBox> ("Buffer size:").getItemText (1), "256 samples (5.3 ms)");

    // The second card fails outright, which is told and leaves nothing chosen. The held card below
    // is different: it may still come free, so its name stays in the box.
    outputs.setSelectedId (2);
    wait (100);
    EXPECT_TRUE (door->heard[0].contains ("Can't open the audio device!"));
    EXPECT_EQ (outputs.getText(), "<< none >>") << "the list shows what is open";

    SoundCard::heldOutput = SoundCard::name;
    outputs.setSelectedId (1);
    wait (100);
    EXPECT_EQ (outputs.getText(), SoundCard::name) << "and what is waited for";
    SoundCard::heldOutput = {};
}

TEST_F (Devices, AreNamedInTheDialogWhileTheyAreAway)
{
    juce::XmlElement choice ("DEVICESETUP");
    choice.setAttribute ("deviceType", SoundCard::typeName);
    choice.setAttribute ("audioDeviceName", "Not connected");
    devices.names = {};
    devices.open (&choice);
    openDialog();
    auto& outputs = findBelow<juce::ComboBox> ("Output:");
    auto& inputs = findBelow<juce::ComboBox> ("Input:");
    // Used twice: while there is no card at all, and while the loudspeaker stands in. In both
    // cases the boxes have to name the absent card, and no rates may be offered.
    const auto expectItsName = [&]
    {
        EXPECT_EQ (outputs.getText(), "Not connected");
        EXPECT_EQ (inputs.getText(), "Not connected");
        EXPECT_THROW (findBelow<juce::ComboBox> ("Sample rate:"), std::runtime_error) << "that of another device";
    };
    expectItsName();
    devices.names = { "Loudspeaker" };
    ASSERT_TRUE (waitUntil ([] { return SoundCard::opened != nullptr; }));
    // Gives the dialog time to follow, so that a wrong change to the loudspeaker would be seen.
    wait (100);
    expectItsName();

    // Only the output is chosen here. The absent card is then dropped as input as well, and no
    // other takes its place.
    outputs.setSelectedId (1);
    wait (100);
    EXPECT_EQ (outputs.getText(), "Loudspeaker");
    EXPECT_EQ (devices.getAudioDeviceSetup().inputDeviceName, "") << "a microphone has to be chosen, too";
}

TEST_F (Devices, LoudspeakersThatStandInPlayOnWhenAnInputIsChosen)
{
    juce::XmlElement choice ("DEVICESETUP");
    choice.setAttribute ("deviceType", SoundCard::typeName);
    choice.setAttribute ("audioDeviceName", "Not connected");
    devices.names = { "Loudspeaker" };
    devices.open (&choice);
    openDialog();
    // The output still names the absent card. Choosing an input has to keep the loudspeaker that
    // plays, rather than stop it to wait for that card.
    findBelow<juce::ComboBox> ("Input:").setSelectedId (1);
    wait (100);
    EXPECT_EQ (devices.getAudioDeviceSetup().inputDeviceName, "Loudspeaker");
    EXPECT_EQ (devices.getAudioDeviceSetup().outputDeviceName, "Loudspeaker");
}

TEST_F (Devices, TheNoticeThatOneIsAwayLeavesTimeToChooseTheNext)
{
    juce::XmlElement choice ("DEVICESETUP");
    choice.setAttribute ("deviceType", SoundCard::typeName);
    choice.setAttribute ("audioDeviceName", "Not connected");
    devices.names = { "Loudspeaker" };
    devices.addAudioCallback (&player);
    devices.open (&choice);
    ASSERT_TRUE (waitUntil ([this] { return !door->heard.isEmpty(); }));

    door->heard.clear();
    auto setup = devices.getAudioDeviceSetup();
    // Chooses the absent card once more as input, so the time until the notice starts again.
    setup.inputDeviceName = "Not connected";
    EXPECT_EQ (devices.choose (setup), "");
    SoundCard::scanCount = 0; // once a second from now on
    ASSERT_TRUE (waitUntil ([this] { return !door->heard.isEmpty(); }));
    EXPECT_TRUE (door->heard[0].contains ("isn't there")) << door->heard[0];
    // At least three looks have to pass before the notice comes, which is the time left for
    // choosing another card.
    EXPECT_GE (SoundCard::scanCount, 3);
}

TEST_F (Devices, TheOutputStaysChosenWhenAnotherInputIsChosenWhileItIsAway)
{
    openSoundCard();
    // The chosen card goes and another appears, which is then the first in the list of inputs.
    devices.names = { "Guitar cable" };
    SoundCard::opened->close();
    openDialog();
    findBelow<juce::ComboBox> ("Input:").setSelectedId (1);
    wait (100);
    EXPECT_EQ (findBelow<juce::ComboBox> ("Output:").getText(), SoundCard::name);
    const auto choice = devices.getChoice();
    EXPECT_EQ (choice->getStringAttribute ("audioOutputDeviceName"), SoundCard::name);
    EXPECT_EQ (choice->getStringAttribute ("audioInputDeviceName"), "Guitar cable");
    // With both there, the pair has to be opened as it was chosen, the input on one card and the
    // output on the other.
    devices.names.add (SoundCard::name);
    EXPECT_TRUE (waitUntil ([this] { return devices.getAudioDeviceSetup().inputDeviceName == "Guitar cable"; }));
    EXPECT_EQ (devices.getAudioDeviceSetup().outputDeviceName, SoundCard::name);
}

TEST_F (Devices, AnotherOutputPlaysAtOnceWhileTheInterfaceIsAway)
{
    openSoundCard();
    // The chosen card is gone, and the loudspeaker is the only one left to choose.
    devices.names = { "Loudspeaker" };
    SoundCard::opened->close();
    openDialog();
    findBelow<juce::ComboBox> ("Output:").setSelectedId (1);
    ASSERT_TRUE (waitUntil ([] { return SoundCard::opened != nullptr; }));
    EXPECT_EQ (SoundCard::opened->getName(), "Loudspeaker");
    EXPECT_TRUE (SoundCard::opened->getActiveInputChannels().isZero()) << "its microphone would howl";
}

TEST_F (Devices, TheNoticeNamesWhatIsMissingAndFollowsTheReason)
{
    juce::XmlElement choice ("DEVICESETUP");
    choice.setAttribute ("deviceType", SoundCard::typeName);
    choice.setAttribute ("audioOutputDeviceName", "Loudspeaker");
    choice.setAttribute ("audioInputDeviceName", "Guitar cable");
    // The channels are written as binary digits with channel 0 on the right, so this is channel 4
    // alone, the one made absent below by 1 << 4.
    choice.setAttribute ("audioDeviceInChans", "10000");
    devices.names = { "Loudspeaker" };
    devices.open (&choice);
    devices.addAudioCallback (&player);
    // Looks at the latest notice only. It waits up to twice, as a new reason may take longer to be
    // told than one wait lasts. The earlier ones must have been withdrawn by then: with three
    // heard, two are withdrawn.
    const auto expectNotice = [this] (const juce::String& text)
    {
        const auto isTold = [&]
        { return !door->heard.isEmpty() && door->heard[door->heard.size() - 1].contains (text); };
        EXPECT_TRUE (waitUntil (isTold) || waitUntil (isTold)) << text;
        EXPECT_EQ (door->withdrawn.size(), door->heard.size() - 1) << "one at a time";
    };
    expectNotice ("\"Guitar cable\" isn't there");

    SoundCard::absentInputs = 1 << 4;
    devices.names.add ("Guitar cable");
    expectNotice ("The input channel that you chose on \"Guitar cable\" can't be reached");
    SoundCard::absentInputs = 0;
    EXPECT_TRUE (waitUntil ([this] { return door->withdrawn == door->heard; }));

    const auto names = std::exchange (devices.names, {});
    SoundCard::opened->close();
    expectNotice ("\"Loudspeaker\" has stopped");
    // Held before the name comes back, or the card could be opened in between and the reason would
    // never be told.
    SoundCard::heldOutput = "Loudspeaker";
    devices.names = names;
    expectNotice ("\"Loudspeaker\" can't be opened yet");
    SoundCard::heldOutput = {};
}

/** Many interfaces only open all of their channels. */
TEST_F (Devices, OnlyTheChosenOutputsPlayWhereAllAreOpenedAtOnce)
{
    const SilentCard card;
    // A library that is loaded already is not loaded twice, so the variables below are the ones
    // that the card itself uses.
    juce::DynamicLibrary library (card.library.getFullPathName());
    // Set back when the test ends. The library is declared before the setters, so it is still open
    // when they write the old values.
    const juce::ScopedValueSetter<unsigned> four (*(unsigned*) library.getFunction ("outputCount"), 4);
    juce::ScopedValueSetter<long> played (*(long*) library.getFunction ("playedFrames"), 0);
    auto* const loudest = (float*) library.getFunction ("loudest");
    struct : juce::AudioIODeviceCallback
    {
        void audioDeviceIOCallbackWithContext (const float* const*, int, float* const* outputs, int outputCount,
                                               int length, const juce::AudioIODeviceCallbackContext&) override
        {
            // Gives each channel a level of its own, 0.1 for the first and 0.2 for the second, to
            // show where each one ends up.
            for (int i = 0; i < outputCount; ++i)
                juce::FloatVectorOperations::fill (outputs[i], 0.1f * (float) (i + 1), length);
        }
        void audioDeviceAboutToStart (juce::AudioIODevice*) override {}
        void audioDeviceStopped() override {}
    } sound;
    SoundDevices real;
    real.open (nullptr);
    real.addAudioCallback (&sound);
    EXPECT_EQ (real.getAudioDeviceSetup().outputChannels, 0b11);

    auto setup = real.getAudioDeviceSetup();
    setup.inputDeviceName = {}; // which never hears anything, so nothing would play
    setup.useDefaultOutputChannels = false;
    // Channels 1 and 3 of the four. The callback still gets two, one for each bit that is set.
    setup.outputChannels = 0b1010;
    // Forgets what played through the default channels 0 and 1, which would otherwise show up in
    // the result.
    std::fill_n (loudest, 4, 0.0f);
    EXPECT_EQ (real.choose (setup), "");
    EXPECT_EQ (real.getAudioDeviceSetup().outputChannels, 0b1010);
    ((void (*) (long)) library.getFunction ("play")) (2 * real.getAudioDeviceSetup().bufferSize);
    EXPECT_TRUE (waitUntil ([loudest] { return loudest[3] > 0; }));
    // The first chosen channel comes out at 1 and the second at 3. The two that weren't chosen are
    // open as well but have to stay silent.
    EXPECT_EQ (std::vector (loudest, loudest + 4), (std::vector{ 0.0f, 0.1f, 0.0f, 0.2f }));
    real.removeAudioCallback (&sound);
    real.closeAudioDevice();
}

/** A board with a single button, as ALSA shows it. */
struct PedalBoard
{
    // Where there is no sequencer, the pointer stays null and the port -1, by which the test knows
    // that it has to be skipped.
    PedalBoard()
    {
        if (snd_seq_open (&sequencer, "default", SND_SEQ_OPEN_OUTPUT, 0) == 0)
            port = snd_seq_create_simple_port (sequencer, "Loose board",
                                               SND_SEQ_PORT_CAP_READ | SND_SEQ_PORT_CAP_SUBS_READ,
                                               SND_SEQ_PORT_TYPE_MIDI_GENERIC);
    }
    ~PedalBoard()
    {
        if (sequencer != nullptr)
            snd_seq_close (sequencer);
    }
    juce::MidiDeviceInfo getInfo() const
    {
        // The id is made of the client's and the port's number, such as "24-0".
        return { "Loose board", juce::String (snd_seq_client_id (sequencer)) + "-" + juce::String (port) };
    }
    void press() const
    {
        // Sends controller 80 with the value 127 on the first MIDI channel to whoever is
        // subscribed to the port, at once and without a queue.
        snd_seq_event_t event{};
        snd_seq_ev_set_source (&event, port);
        snd_seq_ev_set_subs (&event);
        snd_seq_ev_set_direct (&event);
        snd_seq_ev_set_controller (&event, 0, 80, 127);
        snd_seq_event_output_direct (sequencer, &event);
    }
    snd_seq_t* sequencer = nullptr;
    int port = -1;
};

TEST_F (Devices, ABoardThatWasAwayForAMomentIsHeardAgain)
{
    auto board = std::make_unique<PedalBoard>();
    if (board->port < 0)
        GTEST_SKIP() << "this system has no MIDI";
    // The count is atomic because messages come in on another thread than the one that waits for
    // them.
    struct : juce::MidiInputCallback
    {
        void handleIncomingMidiMessage (juce::MidiInput*, const juce::MidiMessage&) override { ++count; }
        std::atomic<int> count{ 0 };
    } presses;
    openSoundCard();
    devices.addMidiInputDeviceCallback ({}, &presses);
    const auto info = board->getInfo();
    devices.chooseMidiInput (info, true);
    // The time in milliseconds between the board's going and its return, from none at all to most
    // of a second.
    for (const int gap : { 0, 10, 300, 700 })
    {
        board.reset();
        wait (gap);
        board = std::make_unique<PedalBoard>();
        // The new board must have got the same numbers, or it would count as another one and the
        // test would prove nothing.
        ASSERT_EQ (board->getInfo(), info);
        wait (1500);
        // Set back so that only the press below is counted. It has to come in once.
        presses.count = 0;
        board->press();
        EXPECT_TRUE (waitUntil ([&presses] { return presses.count == 1; })) << gap;
    }
    devices.removeMidiInputDeviceCallback ({}, &presses);
}

TEST (SoundServer, KeepsNoReserveThatItDoesNotNeed)
{
    const SilentCard card;
    juce::DynamicLibrary library (card.library.getFullPathName());
    // The test moves this count itself and so decides when the card has played something.
    auto& played = *(long*) library.getFunction ("playedFrames");
    auto& longestStep = *(float*) library.getFunction ("longestStep");
    snd_pcm_t* pcm = nullptr;
    ASSERT_EQ (snd_pcm_open (&pcm, "default", SND_PCM_STREAM_PLAYBACK, 0), 0);
    ASSERT_EQ (snd_pcm_set_params (pcm, SND_PCM_FORMAT_FLOAT, SND_PCM_ACCESS_RW_INTERLEAVED, 2, 48000, 0, 50000), 0);

    constexpr int size = 256;
    long time = 0;
    // Writes blocks of a sine and, if they are heard, lets the card play just as many frames, so
    // the reserve stays as it is. Otherwise the reserve grows by what was written. The time runs
    // on between calls, so the wave itself has no jumps.
    const auto play = [&] (int blocks, bool isHeard)
    {
        std::array<float, 2 * size> block;
        for (; blocks > 0; --blocks)
        {
            for (int i = 0; i < size; ++i, ++time)
                block[2 * i] = block[2 * i + 1] = (float) std::sin (0.01 * (double) time);
            ASSERT_EQ (snd_pcm_writei (pcm, block.data(), size), size);
            played += isHeard ? size : 0;
        }
    };
    snd_pcm_uframes_t capacity = 0, period = 0;
    snd_pcm_get_params (pcm, &capacity, &period);
    // The whole buffer less what is free in it: the frames written but not yet played.
    const auto getDelay = [&] { return (long) capacity - snd_pcm_avail_update (pcm); };

    // In blocks: 60 * 48000 / 256 = 11250.
    constexpr int minute = 60 * 48000 / size;
    // One block ahead before the start, which is the reserve of 256 frames that has to be kept.
    play (1, false);
    snd_pcm_start (pcm);
    play (minute, true);
    EXPECT_EQ (getDelay(), size);
    play (2, false); // the computer was busy
    // The block that was there and two that weren't played: 256 + 512 = 768 frames.
    EXPECT_EQ (getDelay(), 3 * size);
    // Two minutes at an even pace have to bring the reserve from 768 back to 256 frames.
    play (2 * minute, true);
    EXPECT_EQ (getDelay(), size);
    // The sine moves by at most 0.01 from one frame to the next. Twice that leaves room for
    // squeezing it a little, but not for cutting a piece out.
    EXPECT_LT (longestStep, 0.02f) << "a click";
    snd_pcm_close (pcm);
}

TEST (SoundThread, RunsBeforeAllOthersAndGivesWayWhenItNeverPauses)
{
    // Asks for the calling thread. The flag that keeps children from inheriting the priority may
    // be part of the answer, so it is masked out before comparing.
    const auto isFirst = [] { return (sched_getscheduler (0) & ~SCHED_RESET_ON_FORK) == SCHED_RR; };
    bool wasFirst = false, stayedFirst = false, isFirstWithoutPause = false;
    // A thread of its own, so that the priority of the one that runs the tests isn't touched.
    std::thread (
        [&]
        {
            putThisThreadFirst();
            wasFirst = isFirst();
            // A pause, after which the second call has to leave the thread in front.
            juce::Thread::sleep (100);
            putThisThreadFirst();
            stayedFirst = isFirst();
            // Ends the loop after ten seconds if the thread never gives way, so the test fails
            // instead of hanging.
            const auto latest = juce::Time::getMillisecondCounter() + 10000;
            while (isFirst() && juce::Time::getMillisecondCounter() < latest)
                for (const auto next = juce::Time::getMillisecondCounter() + 50;;)
                    if (juce::Time::getMillisecondCounter() >= next)
                    {
                        putThisThreadFirst();
                        break;
                    }
            isFirstWithoutPause = isFirst();
        })
        .join();
    // The limit belongs to the whole process and is inherited by the programs it starts, so it can
    // be read here after the thread has ended. It is checked before the test may be skipped, as it
    // has to hold without the priority, too.
    rlimit longestWork{};
    getrlimit (RLIMIT_RTTIME, &longestWork);
    EXPECT_EQ (longestWork.rlim_cur, RLIM_INFINITY) << "it would end the programs that plug-ins start";
    if (!wasFirst)
        GTEST_SKIP() << "this user has to ask for it";
    EXPECT_TRUE (stayedFirst);
    EXPECT_FALSE (isFirstWithoutPause);
}
