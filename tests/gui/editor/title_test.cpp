// What belongs to the title bar: the tempo, the news of a newer version.

#include "gui/editor/editorfixture.h"
#include "gui/editor/title/aboutmodal.h"
#include "gui/editor/title/tempocontroller.h"
#include "gui/editor/title/updatecheck.h"
#include "storage/jpresetmanager.h"

namespace
{
// The tests click and type in the title bar of an open editor and read the result from the engine,
// or from the messages the fixture's door has heard. The helpers find the tempo's parts by type
// and send keys through the window. The two UpdateCheck tests below need no editor at all.
class Title : public EditorFixture
{
protected:
    // Puts the mode back even after a failed test, so that the tests that follow don't start in
    // standalone mode.
    ~Title() override { setStandaloneMode (false); }

    // Gives the first part of the wanted type inside the tempo controller, such as its slider or
    // its button. If there is none it throws, which fails the test at once instead of handing out
    // a null reference.
    template <typename Wanted>
    Wanted& findTempo()
    {
        for (auto* const child : editor->getTitleBar()->getChildren())
            if (dynamic_cast<jTitleGUI::StandaloneTempoController*> (child) != nullptr)
                for (auto* const part : child->getChildren())
                    if (auto* const wanted = dynamic_cast<Wanted*> (part))
                        return *wanted;
        throw std::runtime_error ("there is no tempo");
    }

    double getTempo() { return getEngine().getValue ("tempoChanged"); }

    // The keys go to the window's peer, so they reach whatever has the keyboard focus. A field
    // must be open for typing before the call, and the return key at the end confirms the text.
    void type (const char* text)
    {
        for (const auto* key = text; *key != 0; ++key)
            editor->getPeer()->handleKeyPress (*key, (juce::juce_wchar) *key);
        editor->getPeer()->handleKeyPress (juce::KeyPress::returnKey, '\r');
    }
};
} // namespace

TEST_F (Title, TempoIsTappedOnTimeTypedAndFollowsPresets)
{
    setStandaloneMode (true);
    getEngine().setValue ("tempoChanged", 97.5, true, true);
    open();
    auto& slider = findTempo<juce::Slider>();
    EXPECT_EQ (slider.getValue(), 97.5) << "opening the window changes no tempo";

    auto& tap = findTempo<juce::TextButton>();
    mouse.click (tap);
    // The time between the taps is measured, because clicks and waiting take longer than the bare
    // 500 ms. Exactly 500 ms would be 60000 / 500 = 120 beats a minute, and a tenth more or less
    // is allowed.
    const auto first = juce::Time::getMillisecondCounterHiRes();
    wait (500);
    mouse.click (tap);
    const auto tapped = 60000 / (juce::Time::getMillisecondCounterHiRes() - first);
    EXPECT_TRUE (waitUntil ([&] { return std::abs (getTempo() / tapped - 1) < 0.1; })) << tapped;

    mouse.doubleClick (slider);
    type ("72.5");
    EXPECT_TRUE (waitUntil ([&] { return getTempo() == 72.5; }));
    wait (600); // else it is a double click
    mouse.click (slider);
    wait (100);
    EXPECT_EQ (getTempo(), 72.5) << "a press alone changes nothing";
    wait (600);
    mouse.press();
    // Forty pixels up are ten beats. From 72.5 that would be 82.5, and the expected 83.0 shows
    // that a drag ends on a whole beat.
    mouse.moveBy (0, -40);
    mouse.release();
    EXPECT_TRUE (waitUntil ([&] { return getTempo() == 83.0; })) << getTempo(); // four pixels a beat
    wait (600);
    mouse.doubleClick (slider);
    type ("999");
    // What is typed above the range isn't refused but ends at the upper limit, 240.
    EXPECT_TRUE (waitUntil ([&] { return getTempo() == 240.0; }));
    wait (600);
    mouse.doubleClick (slider);
    type ("1,200");
    // Text that isn't a number leaves the tempo at the 240 from the step before, and the player is
    // told so.
    EXPECT_TRUE (waitUntil ([&] { return !door->heard.isEmpty(); }));
    EXPECT_EQ (door->heard.joinIntoString (" "), "\"1,200\" can't be read as a number. The value is still 240.00.");

    getEngine().setValue ("tempoChanged", 60.0, true, true); // as a preset does
    EXPECT_TRUE (waitUntil ([&] { return slider.getValue() == 60.0; }));
}

TEST_F (Title, ArrowsBringThePresetWithTheClick)
{
    const auto bank = jPresetManager::getInstance().getBanks().front();
    // Starting from the bank's first preset makes the second one the only right answer to a single
    // step forward.
    getEngine().loadPreset ({ bank.getId(), bank.presets[0].id });
    open();
    wait (100);
    jControl* next = nullptr;
    for (auto* const control : editor->getTitleBar()->getControls())
        if (control->getMapName() == "PRESETSTEP")
            next = control; // the last one
    mouse.click (*next);
    // Read without waiting: the preset has to be there when the click returns.
    EXPECT_EQ (getEngine().getValue ("preset_uuid").toString(), bank.presets[1].id);
    EXPECT_TRUE (
        getTitleControl ("current_preset_name").getMapping().value.toString().startsWith (bank.presets[1].getName()));
    // A step that is carried out a second time later on would show up within this time.
    wait (300);
    EXPECT_EQ (getEngine().getValue ("preset_uuid").toString(), bank.presets[1].id) << "once";
}

TEST_F (Title, TellsWhenNoProgramOpensTheGuide)
{
    const juce::String path = std::getenv ("PATH");
    const auto programs = juce::File::createTempFile ("programs"), opener = programs.getChildFile ("xdg-open");
    // createTempFile only gives a free name. Creating the file inside makes the folder as well.
    opener.create();
    // The line ending is given because JUCE would write "\r\n" by default, and the system would
    // then look for a shell whose name ends in a carriage return.
    opener.replaceWithText ("#!/bin/sh\nexit 3\n", false, false, "\n");
    opener.setExecutePermission (true);
    // The folder comes first in the path, so this xdg-open, which fails with code 3, is found
    // before a real one.
    setenv ("PATH", (programs.getFullPathName() + ":" + path).toRawUTF8(), 1);
    open();
    mouse.click (getTitleControl ("open_user_guide"));
    EXPECT_TRUE (waitUntil ([this] { return !door->heard.isEmpty(); }));
    // The environment belongs to the whole process, so later tests need the old path back.
    setenv ("PATH", path.toRawUTF8(), 1);
    programs.deleteRecursively();
}

TEST_F (Title, TellsWhichProgramItIsOnce)
{
    open();
    openDialog<AboutModal> ("about");
    // The dialog is already open when the title bar is asked for it. If that opened a second one,
    // it would still be there after one has been closed.
    editor->getTitleBar()->say ("jControl", "about");
    findDialog()->closeDone();
    EXPECT_EQ (findDialog(), nullptr);
}

TEST (UpdateCheck, IsDueAfterAWeekOrInANewMonth)
{
    // Six days within a month are too few, and seven are enough. From 261130 to 261201 is one day,
    // but the month is new. A last check of 0 counts as due.
    EXPECT_FALSE (UpdateOffer::isDue (261225, 261231));
    EXPECT_TRUE (UpdateOffer::isDue (261224, 261231));
    EXPECT_TRUE (UpdateOffer::isDue (261130, 261201));
    EXPECT_TRUE (UpdateOffer::isDue (0, 261231));
}

TEST (UpdateCheck, ReadsOnlyOffersOfTheWeb)
{
    const auto read = [] (const char* attributes) {
        // The attributes under test go into the win64 element. The mac element beside it has a far
        // higher builddate, so reading the wrong element would show up as an offer where none is
        // expected.
        return UpdateReply::read ("<reply><mac builddate=\"999999\"/><win64 " + juce::String (attributes) +
                                  "/></reply>");
    };

    const auto newer = read (R"(builddate="240124" url="https://maker.example/new version" message="5.2")");
    ASSERT_TRUE (newer.offer.has_value());
    // A space in the address is escaped before the address is handed on.
    EXPECT_EQ (newer.offer->address, "https://maker.example/new%20version");
    EXPECT_EQ (newer.offer->version, "5.2");

    // None of these is an offer: a builddate one lower than the one accepted above, no attributes
    // at all, and an address that is a path on the disk. The reply still counts as whole, since
    // its element is there.
    for (const auto* const attributes : { R"(builddate="240123" url="https://maker.example")", "",
                                          R"(builddate="240124" url="/home/player/letter.pdf")" })
    {
        EXPECT_TRUE (read (attributes).isWhole);
        EXPECT_FALSE (read (attributes).offer.has_value()) << attributes;
    }
    // Without the win64 element, or without any XML, the reply isn't whole, which is different
    // from a whole reply that offers nothing.
    EXPECT_FALSE (UpdateReply::read ("<reply><mac/></reply>").isWhole);
    EXPECT_FALSE (UpdateReply::read ("Not found").isWhole);
}
