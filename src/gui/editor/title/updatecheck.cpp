/*
 * Asks a server in the background for the newest version and opens a dialog if there is one to
 * offer. checkForUpdate() starts a request when one is due; its thread fetches and reads the
 * reply, and handleAsyncUpdate() then stores the date, shows the offer and deletes the request on
 * the message thread. The reply needs no lock, as the thread has finished writing it before it
 * triggers the update. The stream does need one, since the destructor may cancel it while the
 * thread is using it.
 */
#include "gui/editor/title/updatecheck.h"

#include "common/foreignxml.h"
#include "common/machinesettings.h"
#include "common/openexternally.h"
#include "gui/editor/window/jenginegui.h"
#include "gui/framework/control/guiscale.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchive.h"

namespace
{
constexpr auto dateOption = "lastCheckedDate";

/** JUCE can't do without the library, but we can. */
bool canSpeakHttps()
{
    // This only tries whether the library can be loaded; the handle is closed again on return.
    juce::DynamicLibrary curl;
    return curl.open ("libcurl.so") || curl.open ("libcurl.so.4");
}

/** One request. It may outlive its editor, and goes with the program at the latest. */
class UpdateRequest : private juce::Thread, private juce::AsyncUpdater, private juce::DeletedAtShutdown
{
public:
    UpdateRequest (jEngineGUI& window, const juce::String& server, int date)
        : Thread ("Update check"), editor (&window), today (date),
          page ("https://" + server + "/corvane/v1/latest_firmware_version")
    {
        // The thread starts last, when all members that run() uses are built.
        startThread();
    }

    ~UpdateRequest() override
    {
        // The flag must be raised before the lock is taken. The thread then either finds it and
        // makes no stream, or has made one already that can be cancelled here.
        signalThreadShouldExit();
        {
            const juce::ScopedLock sl (streamLock);
            if (stream != nullptr)
                stream->cancel();
        }
        // This waits without a limit, as a thread that went on would use a destroyed object. Only
        // after it can no new update be triggered, so the pending one is cancelled last.
        stopThread (-1);
        cancelPendingUpdate();
    }

private:
    void run() override
    {
        if (canSpeakHttps())
        {
            {
                const juce::ScopedLock sl (streamLock);
                if (threadShouldExit())
                    return;
                stream = std::make_unique<juce::WebInputStream> (page, false);
            }
            // Connecting and reading happen outside the lock; otherwise the destructor would have
            // to wait for them before it could cancel.
            stream->withConnectionTimeout (10000).withNumRedirectsToFollow (5);
            juce::MemoryBlock text;
            constexpr int longestReply = 100000;
            if (stream->connect (nullptr) && stream->getStatusCode() == 200)
                stream->readIntoMemoryBlock (text, longestReply);
            // After a failed connection or another status than 200 the text is empty, and the
            // reply isn't whole.
            reply = UpdateReply::read (text.toString());
        }
        // This also happens when nothing could be asked, because handleAsyncUpdate() is what
        // deletes the request. The early return above can do without it: there the destructor is
        // already running.
        triggerAsyncUpdate();
    }

    void handleAsyncUpdate() override
    {
        if (reply.isWhole && editor != nullptr) // else the next editor asks again
        {
            writeOptionString (dateOption, juce::String (today));
            if (reply.offer)
                new CheckForUpdatesModal (editor, &editor->getArchive(), *reply.offer);
        }
        // Nothing may touch a member after this. The destructor still waits for the thread if it
        // is just leaving run().
        delete this;
    }

    const juce::Component::SafePointer<jEngineGUI> editor;
    const int today;
    const juce::URL page;
    juce::CriticalSection streamLock;
    std::unique_ptr<juce::WebInputStream> stream;
    UpdateReply reply;
};
} // namespace

void checkForUpdate (jEngineGUI& editor)
{
    const auto server = readMachineSetting ("UpdateServer");
    // The date becomes a number such as 240110. With 240103 stored, the difference is 7 and a
    // check is due; on 240109 it was 6 and not yet due.
    const int today = juce::Time::getCurrentTime().formatted ("%y%m%d").getIntValue();
    if (server.isNotEmpty() && UpdateOffer::isDue (readOptionString (dateOption, "0").getIntValue(), today))
        new UpdateRequest (editor, server, today); // deletes itself
}

UpdateReply UpdateReply::read (const juce::String& xml)
{
    // Without an entry for the platform the reply isn't whole, so no date is stored and the next
    // editor asks again.
    const auto root = parseForeignXml (xml);
    const auto* const entry = root != nullptr ? root->getChildByName ("win64") : nullptr;
    if (entry == nullptr)
        return {};

    // The "message" attribute is what the dialog shows as the version.
    const UpdateOffer offer{ entry->getStringAttribute ("url").trim().replace (" ", "%20"),
                             entry->getStringAttribute ("message") };
    const bool isPage =
        offer.address.startsWithIgnoreCase ("https://") || offer.address.startsWithIgnoreCase ("http://");
    // The date must be later than this build's: 240123 offers nothing, 240124 does. A missing date
    // reads as 0 and offers nothing either, yet the reply is whole and the check counts as done.
    if (entry->getIntAttribute ("builddate") > UpdateOffer::buildDate && isPage)
        return { true, offer };
    return { true, {} };
}

// The offer
CheckForUpdatesModal::CheckForUpdatesModal (juce::Component* parent, const jSimpleArchive* archive,
                                            const UpdateOffer& newVersion)
    : jpseudomodaldialog (parent, this, archive, "Checking for updates",
                          { { "Download", "download" }, { "Close", {} } }),
      offer (newVersion), scale ((float) (archive != nullptr ? archive->getScale() : getGuiScaling (this)))
{
    centreInParent ((int) (500 * scale), (int) (100 * scale));
}

void CheckForUpdatesModal::say (const juce::String&, const juce::var& answer, const juce::var&, const juce::var&)
{
    // Any other answer needs no action here.
    if (answer.toString().equalsIgnoreCase ("download"))
        openExternally (offer.address, "The page could not be opened. Its address is " + offer.address);
}

void CheckForUpdatesModal::paint (juce::Graphics& g)
{
    g.setColour (findColour (juce::Label::textColourId));
    g.setFont (14.0f * scale);
    g.drawFittedText ("A new version of Corvane is available" +
                          (offer.version.isNotEmpty() ? ": v" + offer.version : juce::String()) +
                          ".\nUpdates can include new modules, FX, features and bug fixes.\nWould you like to download "
                          "this update?",
                      getLocalBounds(), juce::Justification::centred, 3);
}
