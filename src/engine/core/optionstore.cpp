/*
 * Five on/off options live here as process-wide atomics, and a sixth goes on to the impulse
 * response normalization. At reading, the file's root element is checked and each attribute passes
 * through a setter. At changing, the element is loaded afresh, handed to the caller's function and
 * written back whole, without touching the atomics, so a new choice takes effect only through its
 * setter or another read.
 */
#include "engine/core/optionstore.h"

#include "audio/irnormalization.h"
#include "common/atomicfile.h"
#include "common/foreignxml.h"
#include "storage/sharedfolder.h"
#include <atomic>

namespace
{
// Each flag is atomic by itself, not the group: a thread that asks during a read may see some new
// values beside some old ones.
std::atomic<bool> qualityModeIgnoreSR{ false }, ignoreOldActProfiles{ false };
std::atomic<bool> alwaysOnTopPlugins{ false }, retainTextEditorFocus{ false }, allowActComboAbDemo{ false };

juce::File getOptionsFile() { return getSharedFile ("K5_options.xml"); }

/** Null when there are none. */
std::unique_ptr<juce::XmlElement> findOptions()
{
    auto options = parseForeignXml (getOptionsFile());
    // A root element with another tag counts as no options at all. The move is needed because a
    // unique_ptr can't be copied into the conditional's result.
    return options != nullptr && options->hasTagName ("options") ? std::move (options) : nullptr;
}
} // namespace

bool getQualityModeIgnoreSR() { return qualityModeIgnoreSR; }
void setQualityModeIgnoreSR (bool shouldIgnore) { qualityModeIgnoreSR = shouldIgnore; }

bool getIgnoreOldActProfiles() { return ignoreOldActProfiles; }
void setIgnoreOldActProfiles (bool shouldIgnore) { ignoreOldActProfiles = shouldIgnore; }

bool getAlwaysOnTopPlugins() { return alwaysOnTopPlugins; }
void setAlwaysOnTopPlugins (bool shouldBeOnTop) { alwaysOnTopPlugins = shouldBeOnTop; }

bool getRetainTextEditorFocus() { return retainTextEditorFocus; }
void setRetainTextEditorFocus (bool shouldRetain) { retainTextEditorFocus = shouldRetain; }

bool getAllowActComboAbDemo() { return allowActComboAbDemo; }
void setAllowActComboAbDemo (bool shouldAllow) { allowActComboAbDemo = shouldAllow; }

void readOptionsFile()
{
    const auto options = findOptions();
    if (options == nullptr)
        return;

    // Once the element is found, an attribute that it lacks sets the default and doesn't keep the
    // value in force.
    setQualityModeIgnoreSR (options->getBoolAttribute ("bQualityModeIgnoreSR", false));
    setIgnoreOldActProfiles (options->getBoolAttribute ("bIgnoreOldActProfiles", false));
    // The one option that is on unless the file says otherwise.
    setIrNormalization (options->getBoolAttribute ("bIRnormalization", true));
    setAlwaysOnTopPlugins (options->getBoolAttribute ("bAlwaysOnTopPlugins", false));
    setRetainTextEditorFocus (options->getBoolAttribute ("bRetainTextEditorFocus", false));
    setAllowActComboAbDemo (options->getBoolAttribute ("bACTcomboDemo", false));
}

juce::XmlElement loadOptions()
{
    const auto options = findOptions();
    // Returned by value, since the parsed element dies with its pointer at the end of this
    // function.
    return options != nullptr ? *options : juce::XmlElement ("options");
}

juce::Result changeOptionsFile (const std::function<void (juce::XmlElement&)>& change)
{
    // Starting from what the file holds now keeps the attributes that the change doesn't name.
    auto options = loadOptions();
    change (options);
    return writeFileAtomically (getOptionsFile(), options.toString());
}
