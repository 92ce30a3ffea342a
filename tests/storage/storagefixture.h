#pragma once

#include "common/userdoor.h"

#include <gtest/gtest.h>

/** A folder of its own for each test, and a player who answers questions as told and remembers what was said. */
class StorageTest : public testing::Test
{
protected:
    ~StorageTest() override { folder.deleteRecursively(); } // when nobody works in it any more

    void SetUp() override
    {
        folder.createDirectory();
        previousDoor = setUserDoor (std::make_unique<Player> (notices, answer));
    }

    void TearDown() override { setUserDoor (std::move (previousDoor)); }

    juce::File write (const juce::String& name, const juce::String& text) const
    {
        const auto file = folder.getChildFile (name);
        file.create();
        file.replaceWithText (text);
        return file;
    }

    const juce::File folder = juce::File::getSpecialLocation (juce::File::tempDirectory)
                                  .getChildFile ("storage_test_" + juce::Uuid().toString());
    juce::StringArray notices;
    int answer = -1;

private:
    struct Player : UserDoor
    {
        Player (juce::StringArray& n, int& a) : heard (n), answer (a) {}
        void notify (const juce::String&, const juce::String& text) override { heard.add (text); }
        void ask (const UserQuestion& question, UserDoor::Answer whenAnswered) override
        {
            heard.add (question.text);
            whenAnswered (answer);
        }
        juce::StringArray& heard;
        int& answer;
    };

    std::shared_ptr<UserDoor> previousDoor;
};
