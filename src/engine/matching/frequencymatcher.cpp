/*
 * Holds the profiles and the correction worked out from them, and passes finished filters to the
 * audio thread. computeMatch() loads the profiles, brings them to one size and rate and builds a
 * filter without holding a lock. Installing, reshaping and switching then take the audio lock
 * before the matcher's own and end in updatePlaying(), which leaves the result in `waiting`. From
 * there followUp() picks it up at the start of a block and fades it in. The rest saves, finds and
 * deletes profile files.
 */
#include "engine/matching/frequencymatcher.h"

#include "common/optionallock.h"
#include "common/readfile.h"
#include "common/safepaths.h"
#include "common/userdoor.h"
#include "engine/matching/actprofile.h"
#include "storage/archivefilestream.h"
#include "storage/sharedfolder.h"
#include <juce_gui_basics/juce_gui_basics.h>

namespace
{
/** A minute of recording takes a moment to analyse. */
struct WaitCursor
{
    WaitCursor()
    {
        if (shown)
            juce::MouseCursor::showWaitCursor();
    }
    ~WaitCursor()
    {
        if (shown)
            juce::MouseCursor::hideWaitCursor();
    }

    // Decided once and kept, so that the destructor hides the cursor exactly when the constructor
    // showed it. Other threads and systems without a display leave it alone.
    const bool shown = juce::MessageManager::existsAndIsCurrentThread() &&
                       !juce::Desktop::getInstance().getDisplays().displays.isEmpty();
};
} // namespace

frequencymatcher::frequencymatcher (const juce::String& matcherName) : name (matcherName) {}

// Profiles

void frequencymatcher::beginRecordedProfile (double sampleRate, double requiredSeconds, double thresholdDb,
                                             const juce::String& profileName)
{
    setRecordedProfile (std::make_shared<frequencyprofile> (profileName.isNotEmpty() ? profileName : name, sampleRate,
                                                            requiredSeconds, thresholdDb));
}

void frequencymatcher::beginLoadedProfile (double sampleRate, const juce::String& path, const juce::String& profileName)
{
    setLoadedProfile (
        std::make_shared<frequencyprofile> (profileName.isNotEmpty() ? profileName : name, sampleRate, path));
}

double frequencymatcher::getRecordingProgress() const
{
    const auto current = getRecordedProfile();
    return current != nullptr ? current->getProgress() : 0.0;
}

void frequencymatcher::record (const float* left, const float* right, int count)
{
    // Keeps the profile from being exchanged and freed while samples are added.
    const juce::ScopedLock sl (lock);
    if (recorded == nullptr || recorded->getProgress() >= 1.0)
        return;
    // Both channels are summed, not averaged: 0.2 and 0.3 count as 0.5. Progress is checked once
    // per block, so the last block may go beyond the required length.
    for (int i = 0; i < count; ++i)
        recorded->addSample (right != nullptr ? left[i] + right[i] : left[i]);
}

// The correction

void frequencymatcher::computeMatch (double amount, double smoothing, double sampleRate,
                                     juce::CriticalSection* audioLock, bool showMessages)
{
    // Drawn before the slow work, so that whatever starts later outranks this match. If match 5 is
    // still computing when a preset takes number 6, the result of 5 is dropped.
    const int match = ++lastMatch;
    const auto source = getRecordedProfile();
    auto target = getLoadedProfile();
    // After a preset was restored there may be a filter but no loaded profile. The target path
    // kept in the filter then supplies one, so a new recording can be matched to the same sound.
    if (source != nullptr && target == nullptr)
        if (const auto old = getMatchingFilter(); old != nullptr && old->getTargetPath().isNotEmpty())
        {
            beginLoadedProfile (sampleRate, old->getTargetPath());
            target = getLoadedProfile();
        }
    // With one side missing, any earlier correction is taken away and the signal passes.
    if (source == nullptr || target == nullptr)
        return installMatchingFilter (nullptr, audioLock, match);

    const WaitCursor cursor;
    source->loadFromFile (1.0, showMessages);
    target->loadFromFile (1.0, showMessages);
    if (const auto other = getThirdProfile())
        other->loadFromFile (0.0, showMessages);

    // The larger size serves for both: with 4096 and 16384 the first profile is converted to
    // 16384, and the second is copied only if its rate differs.
    const int size = std::max (source->getFftSize(), target->getFftSize());
    const auto align = [&] (const Profile& p)
    {
        // An incomplete profile stays one, which makes the correction flat.
        const bool fits = !p->isComplete() || (p->getFftSize() == size && p->getSampleRate() == sampleRate);
        return fits ? p : p->resampledCopy (sampleRate, size);
    };
    // A rig stays balanced when another instrument is matched to the same target.
    const auto old = getMatchingFilter();
    // False only when the old filter had the same, named target and was itself not at full level.
    // A first match, another target or an empty path gives true.
    const bool isFullLevel = old == nullptr || old->isAtFullLevel() || old->getTargetPath().isEmpty() ||
                             old->getTargetPath() != target->getPath();
    // The filter is built before the call takes any lock, so the audio thread waits only for the
    // exchange.
    installMatchingFilter (
        std::make_shared<matchingfilter> (*align (source), *align (target), amount, smoothing, name, isFullLevel),
        audioLock, match);
}

void frequencymatcher::installMatchingFilter (std::shared_ptr<matchingfilter> newFilter,
                                              juce::CriticalSection* audioLock)
{
    // Takes a new number at once, which outdates a match that is still being computed.
    installMatchingFilter (std::move (newFilter), audioLock, ++lastMatch);
}

void frequencymatcher::installMatchingFilter (std::shared_ptr<matchingfilter> newFilter,
                                              juce::CriticalSection* audioLock, int match)
{
    std::shared_ptr<matchingfilter> old; // freed after the locks
    const OptionalLock audio (audioLock);
    const juce::ScopedLock sl (lock);
    // Compared under the same lock as the swap, so an older match can't replace the filter that a
    // newer one has installed.
    if (match != lastMatch)
        return;
    // The swap leaves the previous filter in the parameter, which outlives both locks, so it isn't
    // freed under them.
    filter.swap (newFilter);
    old = updatePlaying();
}

void frequencymatcher::resampleMatchingFilter (double sampleRate, juce::CriticalSection* audioLock)
{
    // Null when the rate already fits, so that neither an exchange nor a fade takes place.
    reshape ([=] (const matchingfilter& current)
             { return current.getSampleRate() != sampleRate ? current.withSampleRate (sampleRate) : nullptr; },
             audioLock);
}

void frequencymatcher::setAmount (double amount, juce::CriticalSection* audioLock)
{
    // Works on the finished filter, so the profiles aren't needed and a correction from a preset
    // can be adjusted too.
    reshape ([=] (const matchingfilter& current)
             { return current.getAmount() != amount ? current.withAmount (amount) : nullptr; },
             audioLock);
}

/** Plays the same correction in another form, or leaves it when that is null. Another thread may exchange it meanwhile:
    then the new one takes that form. */
void frequencymatcher::reshape (const std::function<std::shared_ptr<matchingfilter> (const matchingfilter&)>& make,
                                juce::CriticalSection* audioLock)
{
    for (auto current = getMatchingFilter(); current != nullptr;)
    {
        // Made without locks, as it can take a while. Whether `current` is still the filter in use
        // is therefore checked again below.
        auto next = make (*current);
        if (next == nullptr)
            return;

        std::shared_ptr<matchingfilter> old; // freed after the locks
        const OptionalLock audio (audioLock);
        const juce::ScopedLock sl (lock);
        if (filter == current)
        {
            filter = std::move (next);
            old = updatePlaying();
            return;
        }
        // Somebody else exchanged the filter, so the form just made is dropped and the next round
        // starts from the new one. The locks end with this round, and a null filter ends the loop.
        current = filter;
    }
}

void frequencymatcher::setEnabled (bool shouldMatch, juce::CriticalSection* audioLock)
{
    // Declared before the locks so that it is destroyed after them.
    std::shared_ptr<matchingfilter> old;
    const OptionalLock audio (audioLock);
    const juce::ScopedLock sl (lock);
    // An unchanged switch must not reach updatePlaying(), which could otherwise cancel or reset
    // something for no reason.
    if (enabled.exchange (shouldMatch) == shouldMatch)
        return;
    old = updatePlaying();
}

/** Lets what plays follow the filter and the switch. Returns what nobody needs any more. Under both locks. */
std::shared_ptr<matchingfilter> frequencymatcher::updatePlaying()
{
    // Switched off, no filter and a filter that isn't loaded all come to null, which passes the
    // signal.
    const auto next = enabled && filter != nullptr && filter->isLoaded() ? filter : nullptr;
    heard = next != nullptr;
    // An exchange is due only if the result differs from what plays. With A playing, switching off
    // makes one due towards null; switching on before the next block finds A still playing,
    // cancels the exchange and only resets A.
    if (std::exchange (isExchangeDue, next != playing) && next == playing && next != nullptr)
        next->reset(); // switched off and on before anything played: it has rested since
    // After an exchange `waiting` holds the filter that left one fade earlier. Handing it back
    // lets the caller free it outside the locks and off the audio thread.
    return std::exchange (waiting, next);
}

void frequencymatcher::resetProfiles (juce::CriticalSection* audioLock)
{
    setRecordedProfile (nullptr);
    setLoadedProfile (nullptr);
    setThirdProfile (nullptr);
    setEnabled (false, audioLock);
    // This also takes a new match number, so a match still being computed can't bring its
    // correction back after the reset.
    discardMatchingFilter (audioLock);
}

// Files

juce::File frequencymatcher::getProfileFile (const juce::String& profileName) const
{
    const auto fileName = safeName (profileName + ".actprofile");
    // The profile name is tested on its own because the ending alone would already make a file
    // name that isn't empty.
    return profileName.isNotEmpty() && fileName.isNotEmpty() ? getSharedFile ("profiles/" + name + "/" + fileName)
                                                             : juce::File();
}

void frequencymatcher::saveProfileToFile (Profile toSave, const juce::String& profileName,
                                          const juce::File& explicitFile, std::function<void (bool)> whenDone)
{
    const auto file = explicitFile != juce::File() ? explicitFile : getProfileFile (profileName);
    const auto title = profileName.isNotEmpty() ? profileName : file.getFileNameWithoutExtension();

    // Holds copies of all it needs and nothing of the matcher, since the answer to the question
    // below may come after this method has returned.
    const auto save = [=]
    {
        if (toSave != nullptr)
            toSave->loadFromFile (1.0, true);
        // Evaluated from left to right, so a file is written only for a complete profile and a
        // valid destination. Every failure ends in the same message and a false result.
        const bool isSaved = toSave != nullptr && toSave->isComplete() && file != juce::File() &&
                             writeActProfile (file, toSave->getSampleRate(), toSave->getSpectrum()).wasOk();
        if (!isSaved)
            notifyUser ("The ACT profile " + title.quoted() + " could not be saved.");
        if (whenDone)
            whenDone (isSaved);
    };

    // Without a file to replace nothing is asked, and `whenDone` is called before this method
    // returns.
    if (!file.existsAsFile())
        return save();
    askUser ({ "Corvane", "The ACT profile " + title.quoted() + " already exists.", { "Overwrite", "Cancel" } },
             [=] (int button)
             {
                 // Button 0 is "Overwrite". Any other answer leaves the file alone and reports
                 // false without a message.
                 if (button == 0)
                     save();
                 else if (whenDone)
                     whenDone (false);
             });
}

frequencymatcher::Profile frequencymatcher::loadProfileByName (const juce::String& profileName, bool showMessages)
{
    const auto file = getProfileFile (profileName);
    if (!file.existsAsFile())
    {
        notifyUserLater ("Corvane", "The ACT profile " + profileName.quoted() + " does not exist.");
        return nullptr;
    }

    const auto stream = openForReading (file);
    double sampleRate = 0.0;
    alignedbuffer<double> spectrum;
    // The name takes the place of the path here, so it is what a message about an outdated method
    // shows.
    if (stream == nullptr || !readActProfile (*stream, sampleRate, spectrum, showMessages, profileName))
    {
        notifyUserLater ("Corvane", "The ACT profile " + profileName.quoted() + " could not be read.");
        return nullptr;
    }
    return std::make_shared<frequencyprofile> (sampleRate, std::move (spectrum));
}

bool frequencymatcher::deleteProfile (const juce::String& profileName)
{
    const auto file = getProfileFile (profileName);
    // An empty or unusable name gives an empty file, which doesn't exist, so the result is false.
    return file.existsAsFile() && file.deleteFile();
}

bool frequencymatcher::profileExists (const juce::String& path)
{
    const auto file = resolveInSharedFolder (getSharedFolder(), path).getFullPathName();
    archiveFileStream stream;
    // Either the file itself or the profile beside it is enough: "takes/clean.wav" also counts
    // when only "takes/clean.actprofile" can be opened.
    return file.isNotEmpty() && (stream.open (file) || stream.open (getActProfilePath (file)));
}
