#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

#include <optional>

class jEngineGUI;

/** Asks the maker's server about once a week whether there is a newer version, and tells the player. The window goes on
    meanwhile. The server is the machine setting "UpdateServer"; without one nothing is asked. */
void checkForUpdate (jEngineGUI& editor);

/** A newer version than this one. */
struct UpdateOffer
{
    static constexpr int buildDate = 240123; ///< of this version: year, month, day

    juce::String address, version;

    /** Both dates are such numbers, and so is the difference: a new month is always due. */
    static bool isDue (int lastChecked, int today) { return today - lastChecked > 6; }
};

/** What the server said. */
struct UpdateReply
{
    bool isWhole = false; ///< it speaks of this platform
    std::optional<UpdateOffer> offer;

    /** Only an address of the web is an offer. */
    static UpdateReply read (const juce::String& xml);
};

/** Offers the player the page of the new version. */
class CheckForUpdatesModal : public jpseudomodaldialog, public genericlistener
{
public:
    CheckForUpdatesModal (juce::Component* parent, const jSimpleArchive* archive, const UpdateOffer& offer);

    void say (const juce::String& name, const juce::var& answer, const juce::var&, const juce::var&) override;
    void paint (juce::Graphics&) override;

private:
    const UpdateOffer offer;
    const float scale;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (CheckForUpdatesModal)
};
