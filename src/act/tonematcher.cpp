/*
 * Learns a source and a target profile, has the matcher compute a correction between them, and
 * switches, stores and reports it. Buttons and knobs arrive in parameterChanged, the panel asks
 * getReadOut, and learning begins and ends in setMode, which a timer or a progress query calls
 * once the profile is full. The engine's audio lock guards the swap of recording and the changes
 * of level made here. To restore a preset, setState comes first, then applyParameters, then
 * initFromParameters, because the switch stays off while no correction is installed.
 */
#include "act/tonematcher.h"

#include "act/cliptools.h"
#include "act/clonewindow.h"
#include "circuit/circuitinterface.h"
#include "common/decibels.h"
#include "common/userdoor.h"
#include "storage/sharedfolder.h"

namespace
{
constexpr auto transformSwitch = "iIsTransformEnabled", amountKnob = "fAmountLin01";
constexpr double learnedSeconds = 10.0, thresholdDb = -36.0;
constexpr int watchMs = 250;

/** Buttons and choosers need the message thread; a pedal board presses buttons on another one. */
void onMessageThread (std::function<void()> action)
{
    // On another thread the action runs later, when its object may be gone, so the caller has to
    // check that.
    if (juce::MessageManager::existsAndIsCurrentThread())
        action();
    else
        juce::MessageManager::callAsync (std::move (action));
}
} // namespace

ToneMatcher::ToneMatcher (II_circuit& owner) : circuit (owner) {}

// Stops the callbacks while the members they use still exist.
ToneMatcher::~ToneMatcher() { stopTimer(); }

juce::CriticalSection* ToneMatcher::getAudioLock() const { return circuit.getModule()->getEngineAudioLock(); }

//==== What is learned ====
ToneMatcher::Profile ToneMatcher::getLearned (bool isTarget) const
{
    // The matcher's loaded profile is the target and its recorded one the source, even if the
    // source came from a file.
    return isTarget ? matcher.getLoadedProfile() : matcher.getRecordedProfile();
}

void ToneMatcher::setLearned (Profile newProfile, bool isTarget)
{
    isTarget ? matcher.setLoadedProfile (std::move (newProfile)) : matcher.setRecordedProfile (std::move (newProfile));
}

/** The profile that grows at present, or null. */
ToneMatcher::Profile ToneMatcher::getListening() const
{
    return mode == matching ? nullptr : getLearned (mode == learningTarget);
}

bool ToneMatcher::canListen()
{
    if (circuit.sampleRate > 0.0)
        return true;
    // Without a sample rate this just sets the mode back and declares it; nothing is computed.
    setMode (matching, false, false);
    notifyUser ("Unknown sample rate. Please make sure audio is running.");
    return false;
}

// The hub of learning. isForced repeats the work although the mode stays the same, for a new
// smoothing or a loaded profile; keepsTransform lets a correction that plays go on playing.
void ToneMatcher::setMode (int newMode, bool isForced, bool keepsTransform)
{
    // The number may come straight from a parameter, so anything that isn't a mode is ignored.
    if (newMode != matching && newMode != learningSource && newMode != learningTarget)
        return;

    const juce::ScopedLock sl (modeLock);
    const bool isNew = mode.exchange (newMode) != newMode;
    circuit.declareParameter ("iMode", newMode, true);
    // The mode is kept and declared even now, but a profile can't be made without a sample rate.
    if (circuit.sampleRate <= 0.0 || !(isNew || isForced))
        return;

    // Made before the lock is taken, so that the audio doesn't wait for the allocation. In
    // matching mode it stays null, and the swap ends the recording.
    Profile listening;
    if (newMode != matching)
        listening =
            std::make_shared<frequencyprofile> (matcher.getName(), circuit.sampleRate, learnedSeconds, thresholdDb);
    {
        const OptionalLock audio (getAudioLock());
        std::swap (recording, listening); // the old one goes after the lock
    }

    if (newMode != matching)
    {
        setTransformEnabled (false);
        // The matcher gets the same object that is being filled, which is how getListening can
        // follow its progress through getLearned.
        setLearned (recording, newMode == learningTarget);
        startTimer (watchMs);
        return;
    }
    stopTimer();
    computeTransform();
    // A correction that was just learned or loaded waits until it is switched on.
    if (!keepsTransform)
        setTransformEnabled (false);
}

double ToneMatcher::getShare (const char* parameter)
{
    return juce::jlimit (0.0, 1.0, (double) circuit.getParameter (parameter));
}

/** A profile without a sound leaves the correction as it was. */
void ToneMatcher::computeTransform()
{
    bool isComplete = true;
    for (const bool isTarget : { false, true })
    {
        const auto learned = getLearned (isTarget);
        if (learned != nullptr)
            learned->loadFromFile (1.0, true);
        isComplete = isComplete && learned != nullptr && learned->isComplete();
    }
    if (!isComplete)
        return;
    amount = getShare (amountKnob);
    matcher.computeMatch (amount, getShare ("fSmoothingLin01"), circuit.sampleRate, getAudioLock(), true);
    // amount is read afresh here: setAmount may have changed it since the computation began with
    // the earlier value.
    matcher.setAmount (amount, getAudioLock()); // the player may have turned it meanwhile
    if (const auto filter = matcher.getMatchingFilter())
        storedMatch.declareParameters (*filter);
}

void ToneMatcher::finishWhenComplete()
{
    const auto listening = getListening();
    // Once the mode is back to matching, getListening returns null, so a second call from the
    // timer or from getReadOut does nothing.
    if (listening == nullptr || listening->getProgress() < 1.0)
        return;
    setMode (matching, false, false);
    circuit.setEngineValue ("preset_modified", 1);
}

void ToneMatcher::timerCallback()
{
    finishWhenComplete();
    circuit.refreshModulePanel(); // it shows how far the recording is
}

//==== The correction ====
/** Settings come again whenever the module is prepared; an older preset's correction then stays as it was saved. */
void ToneMatcher::setAmount (double newAmount)
{
    if (amount.exchange (newAmount) == newAmount)
        return;
    matcher.setAmount (newAmount, getAudioLock());
    if (const auto filter = matcher.getMatchingFilter())
        storedMatch.declareParameters (*filter);
}

bool ToneMatcher::hasTransform() const
{
    const auto filter = matcher.getMatchingFilter();
    return filter != nullptr && filter->isLoaded();
}

void ToneMatcher::setTransformEnabled (bool shouldMatch)
{
    // A wish to match without a correction leaves the switch off, and the parameter declared next
    // shows what really came of it.
    matcher.setEnabled (shouldMatch && hasTransform(), getAudioLock());
    circuit.declareParameter (transformSwitch, (int) isTransformEnabled(), true);
    updateGainWhenEnabled (true);
}

void ToneMatcher::updateGainWhenEnabled (bool glides)
{
    // The extra gain belongs to the corrected sound; without the correction the level goes back to
    // 1.
    const auto gain =
        isTransformEnabled() ? (float) decibels::toGain (circuit.getParameter ("fGainWhenEnabledDb")) : 1.0f;
    const OptionalLock audio (getAudioLock());
    // Ten milliseconds, 480 samples at 48 kHz, avoid a click while sound is running.
    // initFromParameters jumps instead.
    if (glides)
        level.glideTo (gain, (int) (0.01 * circuit.sampleRate));
    else
        level.jumpTo (gain);
}

//==== Parameters ====
void ToneMatcher::declareParameters()
{
    circuit.declareParameter ("iMode", (int) matching, true);
    circuit.declareParameter ("fSmoothingLin01", 0.0, false);
    circuit.declareParameter (amountKnob, 1.0, false);
    circuit.declareParameter ("fGainWhenEnabledDb", 0.0, false);
}

void ToneMatcher::applyParameters() { storedMatch.handOver (matcher); }

void ToneMatcher::initFromParameters()
{
    setAmount (getShare (amountKnob)); // it may have been turned while nothing played
    // Naming the base class reads the stored parameter, where an override could answer with the
    // present state.
    setTransformEnabled ((int) circuit.II_circuit::getParameterRaw (transformSwitch) == 1);
    updateGainWhenEnabled (false);
}

void ToneMatcher::parameterChanged (const juce::String& name, const juce::var& value)
{
    const auto is = [&name] (const char* wanted) { return name.equalsIgnoreCase (wanted); };
    const bool isOn = (int) value == 1;

    if (is ("fGainWhenEnabledDb"))
        updateGainWhenEnabled (true);
    else if (is (amountKnob))
        setAmount (getShare (amountKnob));
    else if (is ("fSmoothingLin01"))
    {
        // While learning, the new value just waits: computeTransform reads it when the mode
        // returns to matching.
        if (mode == matching)
            setMode (matching, true, true);
    }
    else if (is ("iMode"))
        setMode (value, false, false);
    else if (is (transformSwitch))
        setTransformEnabled (isOn);
    else if (is ("iForceCorvaneMonoize"))
        circuit.setEngineValue ("monoize", value);
    else if (is ("iModeSource") || is ("iModeTarget"))
    {
        circuit.removeParameter (name); // "iMode" keeps it
        // Releasing either button ends the learning, whichever side it was for.
        if (!isOn)
            return setMode (matching, false, false);
        if (!canListen())
            return;
        // The name came from the previous target, which is about to be replaced.
        if (is ("iModeTarget"))
            nameModule ({});
        setMode (is ("iModeTarget") ? learningTarget : learningSource, false, false);
    }
    else if (is ("iClearSource") || is ("iClearTarget") || is ("iClearTransform"))
    {
        circuit.removeParameter (name); // a button, which no preset presses again
        // iClearTransform passes this test and the next, so it clears both profiles and the
        // correction. The other two clear their own side and leave the correction in place.
        if (!is ("iClearTarget"))
            setLearned (nullptr, false);
        if (!is ("iClearSource"))
        {
            setLearned (nullptr, true);
            nameModule ({});
        }
        if (is ("iClearTransform"))
        {
            matcher.discardMatchingFilter (getAudioLock());
            setTransformEnabled (false);
        }
        circuit.refreshModulePanel();
    }
    else if (is ("iLoadSource") || is ("iLoadTarget") || is ("iSaveSource") || is ("iSaveTarget"))
    {
        circuit.removeParameter (name);
        // name is a reference that may not outlive this call, so side and direction are taken from
        // it now. The weak reference covers a matcher that is deleted before the action runs.
        if (isOn)
            onMessageThread (
                [self = juce::WeakReference<ToneMatcher> (this), isTarget = name.endsWithIgnoreCase ("Target"),
                 isLoading = name.startsWithIgnoreCase ("iLoad")]
                {
                    if (self != nullptr)
                        isLoading ? self->loadProfile (isTarget) : self->saveProfile (isTarget);
                });
    }
}

juce::var ToneMatcher::getReadOut (const juce::String& name)
{
    const auto is = [&name] (const char* wanted) { return name.equalsIgnoreCase (wanted); };
    const auto isLearned = [this] (bool isTarget)
    {
        const auto learned = getLearned (isTarget);
        return learned != nullptr && learned->isComplete();
    };

    if (is ("iForceCorvaneMonoize"))
        return circuit.getEngineValue ("monoize");
    if (is ("iModeSource"))
        return (int) (mode == learningSource);
    if (is ("iModeTarget"))
        return (int) (mode == learningTarget);
    if (is ("isProfilingMode"))
        return (int) (mode != matching);
    if (is ("iHasSourceProfile"))
        return (int) isLearned (false);
    if (is ("iHasTargetProfile"))
        return (int) isLearned (true);
    if (is ("iHasBothProfiles"))
        return (int) (isLearned (false) && isLearned (true));
    if (is ("iHasTransform"))
        return (int) hasTransform();
    if (is (transformSwitch))
        return (int) isTransformEnabled();
    if (is ("iProfilingVolumeRejected"))
    {
        const auto listening = getListening();
        // 2 means that nothing is being learned, 1 that the playing is too quiet or no profile is
        // there, and 0 that it is loud enough.
        return mode == matching ? 2 : (int) (listening == nullptr || listening->isTooQuiet());
    }
    if (is ("fProfilingProgress"))
    {
        const auto listening = getListening();
        // Taken before finishWhenComplete, which leaves the learning mode: the query that ends the
        // learning still answers 1, and the next one 0.
        const double progress = listening != nullptr ? std::min (listening->getProgress(), 1.0) : 0.0;
        finishWhenComplete();
        return progress;
    }
    if (is ("cStatus"))
        return describe();
    if (is ("FETCH_SOURCE"))
        return sourceFetch.fetch (getLearned (false).get(), circuit.sampleRate);
    if (is ("FETCH_TARGET"))
        return targetFetch.fetch (getLearned (true).get(), circuit.sampleRate);
    if (is ("FETCH_TRANSFORM"))
    {
        const auto filter = matcher.getMatchingFilter();
        // An empty block tells the graph that there is no curve, while the void below means that
        // it can keep the one it has.
        if (filter == nullptr || filter->getCurve().length() == 0)
            return juce::MemoryBlock();
        if (std::exchange (fetchedTransform, filter->getChangeNumber()) == filter->getChangeNumber())
            return {};
        // The curve is wrapped in a profile to share the conversion to decibels. A fresh
        // SpectrumFetch will do, since fetchedTransform has already settled whether there is news.
        const frequencyprofile curve (filter->getSampleRate(), filter->getCurve());
        return SpectrumFetch().fetch (&curve, circuit.sampleRate);
    }
    return {};
}

/** Tells the player what to do next. */
juce::String ToneMatcher::describe() const
{
    // Learning comes first, because an older correction may still exist meanwhile. The percentage
    // is cut off, so 0.999 shows as 99.
    if (const auto listening = getListening())
        return listening->isTooQuiet() ? "Louder, please"
                                       : "Play: " + juce::String ((int) (100 * listening->getProgress())) + " %";
    if (isTransformEnabled())
        return "Matched";
    if (hasTransform())
        return "Ready to match";
    return getLearned (false) == nullptr ? "Learn the source" : "Learn the target";
}

void ToneMatcher::nameModule (const juce::String& name)
{
    circuit.setModuleParameter ("MODULE_FRIENDLY_NAME", name, true, true);
}

//==== Files ====
void ToneMatcher::chooseFile (bool isSaving, std::function<void (const juce::File&)> whenChosen)
{
    const auto folderKey = isSaving ? "coract_userprofile_folder" : "coract_userprofile_import_folder";
    auto* const window = getCloneWindow();
    // launchAsync gets a bare pointer and returns at once, so the callback holds a share of the
    // preview to keep it alive while the chooser is open.
    const std::shared_ptr<juce::FilePreviewComponent> preview (
        window != nullptr && !isSaving ? window->createAuditionPreview (circuit.getEngineListener()) : nullptr);

    chooser.reset (new juce::FileChooser (
        isSaving ? "Save PROFILE..." : "Load a pre-recorded ACT profile, or an audio file (*.wav *.ogg *.opus)...",
        cliptools::readLastFolder (folderKey), isSaving ? "*.actprofile" : "*.wav;*.ogg;*.opus;*.actprofile", false,
        false, circuit.getGuiComponent()));
    chooser->launchAsync ((isSaving ? juce::FileBrowserComponent::saveMode : juce::FileBrowserComponent::openMode) |
                              juce::FileBrowserComponent::canSelectFiles,
                          [self = juce::WeakReference<ToneMatcher> (this), folderKey, whenChosen,
                           preview] (const juce::FileChooser& closed)
                          {
                              const auto file = closed.getResult();
                              // A cancelled chooser returns an empty file; then the remembered
                              // folder stays as it was.
                              if (self == nullptr || file == juce::File())
                                  return;
                              writeOptionString (folderKey, file.getParentDirectory().getFullPathName());
                              whenChosen (file);
                          },
                          preview.get());
}

void ToneMatcher::loadProfile (bool isTarget)
{
    if (!canListen())
        return;
    chooseFile (false,
                [this, isTarget] (const juce::File& file)
                {
                    if (!file.existsAsFile())
                        return;
                    const auto loaded = std::make_shared<frequencyprofile> (matcher.getName(), circuit.sampleRate,
                                                                            file.getFullPathName());
                    loaded->loadFromFile (1.0, true);
                    if (!loaded->isComplete())
                        return; // the player knows why, and keeps what was learned
                    // Ends a learning that is still running, so that the loaded profile isn't
                    // heard into or replaced by it.
                    setMode (matching, false, false);
                    setLearned (loaded, isTarget);
                    if (isTarget)
                        nameModule (file.getFileNameWithoutExtension());
                    // Forced, because the mode is matching already and the correction still has to
                    // be computed from the new pair.
                    setMode (matching, true, false);
                    circuit.setEngineValue ("preset_modified", 1);
                    circuit.refreshModulePanel();
                });
}

void ToneMatcher::saveProfile (bool isTarget)
{
    // The callback shares the profile that was complete when the button was pressed, so learning
    // anew while the chooser is open doesn't change what is saved.
    if (const auto learned = getLearned (isTarget); learned != nullptr && learned->isComplete())
        chooseFile (true, [this, learned] (const juce::File& file)
                    { matcher.saveProfileToFile (learned, {}, file.withFileExtension ("actprofile")); });
}

//==== What a preset keeps ====
bool ToneMatcher::hasState() const { return hasTransform(); }

void ToneMatcher::setState (const juce::MemoryBlock& source)
{
    storedMatch.read (source);
    // Lets setAmount in initFromParameters find the same value and return early, so the correction
    // keeps the amount that was stored with it.
    amount = getShare (amountKnob);
}

void ToneMatcher::getState (juce::MemoryBlock& destination)
{
    // Without a loaded correction the block stays empty, and from an empty block StoredMatch::read
    // keeps no impulse.
    destination.reset();
    if (const auto filter = matcher.getMatchingFilter(); filter != nullptr && filter->isLoaded())
        storedMatch.write (*filter, destination);
}
