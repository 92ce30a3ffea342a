/*
 * Answers requests for a value by its name. A table, built on first use, leads from lower-case
 * names to small functions that read the live state of the engine, and a name without an entry is
 * looked up in the settings. The functions are given the engine at each call and keep none, so one
 * table serves several engines. Texts that belong to the engine are copied under textLock.
 */
#include "common/decibels.h"
#include "engine/core/audioprocessor.h"
#include "engine/core/engineeditor.h"
#include "engine/core/signalpath.h"
#include "engine/jcengine/jcengine.h"
#include <unordered_map>

namespace
{
/** Void for silence, so that a display can show no number. */
juce::var getMeterDb (float level, bool isStreaming)
{
    // Only a level of exactly zero counts as silence. When the audio doesn't stream the answer is
    // void as well, whatever the meter still holds.
    return level != 0.0f && isStreaming ? juce::var (decibels::fromGain (level)) : juce::var::undefined();
}
} // namespace

/** All other names are settings. */
struct jcEngine::querytable
{
    using Answer = std::function<juce::var (jcEngine&)>;

    // Null sends getValue on to the settings. The pointer stays valid because the table is const
    // once it is built, and C++ lets only one thread build a local static while others wait.
    static const Answer* find (const juce::String& name)
    {
        static const auto answers = build();
        const auto found = answers.find (name.toLowerCase());
        return found != answers.end() ? &found->second : nullptr;
    }

private:
    static std::unordered_map<juce::String, Answer> build()
    {
        std::unordered_map<juce::String, Answer> answers;
        // Names are put in lower case here and in find, so "CpuUsage" and "cpuusage" reach the
        // same entry. If a name were entered twice, the later function would replace the earlier
        // one.
        const auto answer = [&] (const juce::String& name, Answer get)
        { answers[name.toLowerCase()] = std::move (get); };
        using e = jcEngine&;

        answer ("global_streaming_routing", [] (e engine) { return engine.path->routingMode.load(); });
        answer ("global_streaming_routing_mute",
                [] (e engine) { return int (engine.path->routingMode == SignalPath::mute); });
        answer ("global_streaming_routing_mute_notification", [] (e engine)
                { return engine.path->routingMode == SignalPath::mute ? "Global mute is currently active." : ""; });
        answer ("globalclean", [] (e engine) { return int (engine.path->routingMode == SignalPath::clean); });

        for (int chain = 0; chain < jcEngine::chainCount; ++chain)
            for (int sub = 0; sub < jcEngine::subChainCount; ++sub)
            {
                // Each sub-chain gets three names. With "X" as its name and 3 modules in it, "iX"
                // answers 3, "bX_any" answers 1, and "bEnableX" tells whether it is enabled. The
                // numbers of chain and sub-chain are captured by value, because the functions
                // outlive the loops.
                const auto name = ModuleChains::getSubChainName (chain, sub);
                answer ("i" + name, [chain, sub] (e engine) { return engine.getModuleCount (chain, sub); });
                answer ("b" + name + "_any",
                        [chain, sub] (e engine) { return int (engine.getModuleCount (chain, sub) > 0); });
                answer ("bEnable" + name,
                        [chain, sub] (e engine) { return int (engine.chains.isSubChainEnabled (chain, sub)); });
            }
        answer ("chains_enabled", [] (e engine) { return int (engine.chains.areBothChainsUsed()); });

        answer ("cpuusage", [] (e engine) { return engine.cpuLoad.take(); });
        answer ("audition", [] (e engine) { return int (engine.path->audition.isPlaying()); });
        answer ("auditionenabled", [] (e engine) { return int (engine.isAudioStreaming()); });
        // Stricter than "auditionenabled": the sample rate must be above zero, too.
        answer ("audio_is_streaming",
                [] (e engine) { return int (engine.isAudioStreaming() && engine.sampleRate > 0.0f); });
        answer ("audition_gain", [] (e engine) { return engine.path->audition.getGainDb(); });

        // Makes an entry that asks the tuner only while it is active and audio streams. Otherwise
        // the idle value is answered, such as "..." for the note, so a display doesn't keep an old
        // reading.
        const auto whileTuning = [&] (const juce::String& name, auto get, const juce::var& idle)
        {
            answer (name,
                    [get, idle] (e engine) -> juce::var {
                        return engine.path->tuner.isActive() && engine.isAudioStreaming()
                                   ? juce::var (get (engine.path->tuner))
                                   : idle;
                    });
        };
        answer ("a_reference", [] (e engine) { return engine.path->tuner.getReference(); });
        answer ("tuner_standard",
                [] (e engine)
                {
                    // The returned text is copied before the lock is released, so a change by
                    // another thread can't get in between.
                    const juce::ScopedLock sl (engine.textLock);
                    return engine.tuningStandard;
                });
        whileTuning (
            "tuner_cents", [] (const EngineTuner& tuner) { return tuner.getCents(); }, 0.0);
        whileTuning (
            "tuner_note", [] (const EngineTuner& tuner) { return tuner.getNoteName(); }, "...");
        whileTuning (
            "tuner_frequency", [] (const EngineTuner& tuner) { return tuner.getFrequency(); }, 1.0);
        whileTuning (
            "tuner_lock", [] (const EngineTuner& tuner) { return tuner.getLock(); }, 0.0);
        // The same number as "tuner_lock", so the visibility of the cents follows the lock.
        whileTuning (
            "tuner_cents_visibility", [] (const EngineTuner& tuner) { return tuner.getLock(); }, 0.0);

        answer ("input_learn", [] (e engine) { return int (engine.path->inputTrim.isLearning()); });
        answer ("output_learn", [] (e engine) { return int (engine.path->outputTrim.isLearning()); });
        answer ("daclevel", [] (e engine) { return engine.path->meters.rawInput.load(); });
        // Unlike "inputdb", this converts the level without a check for silence or a stopped
        // stream, so it doesn't answer void.
        answer ("dacdb", [] (e engine) { return decibels::fromGain (engine.path->meters.rawInput); });
        answer ("inputlevel", [] (e engine) { return engine.path->meters.input.load(); });
        answer ("inputlevel_nosmoothed", [] (e engine) { return engine.path->meters.lastInput.load(); });
        answer ("outputlevel", [] (e engine) { return engine.path->meters.output.load(); });
        answer ("inputdb", [] (e engine) { return getMeterDb (engine.path->meters.input, engine.isAudioStreaming()); });
        answer ("outputdb",
                [] (e engine) { return getMeterDb (engine.path->meters.output, engine.isAudioStreaming()); });
        answer ("limitingamount", [] (e engine) { return engine.path->limiter.getAmount(); });
        answer ("compression_current_db", [] (e engine) { return engine.path->compressionDb.load(); });
        answer ("noisegate_opened_coeff", [] (e engine) { return engine.path->noiseGate.getGain(); });
        // The complement of the entry above: a gain of 0.25 answers 0.75 here.
        answer ("noisegate_closed_coeff", [] (e engine) { return 1.0f - engine.path->noiseGate.getGain(); });

        // A fixed 0 keeps these names from being looked up in the settings.
        for (const char* name : { "save_pickup_rms_default", "load_pickup_rms_default" })
            answer (name, [] (e) { return 0; });
        answer ("pickup_rms",
                [] (e engine)
                {
                    // Asking can write. When the settings hold no value, the default goes to the
                    // signal path and to the settings, so that both agree, and later requests find
                    // it there.
                    if (!engine.settings.contains ("pickup_rms"))
                    {
                        engine.path->pickup.rms = EngineSettings::getDefaultPickupRms();
                        engine.settings.set ("pickup_rms", engine.path->pickup.rms.load());
                    }
                    return engine.settings.get ("pickup_rms");
                });

        // Both matchings answer the same set of questions and differ only in the prefix, as in
        // "profileamount" and "pickupprofileamount". The pointer to the member is applied to the
        // engine that is asked, at the time of the call.
        for (const auto matching : { &SignalPath::presetMatching, &SignalPath::instrumentMatching })
        {
            const auto prefix = juce::String (matching == &SignalPath::presetMatching ? "profile" : "pickupprofile");
            const auto ask = [&] (const char* name, auto get) {
                // The entry keeps copies of matching and get, since it outlives this pass of the
                // loop. The prefix is needed only while the name is put together.
                answer (prefix + name, [matching, get] (e engine) -> juce::var { return get ((*engine.path).*matching); });
            };
            using m = EngineMatching&;

            answer (prefix + "progress",
                    [matching] (e engine) { return engine.getProfilingProgress ((*engine.path).*matching); });
            ask ("progress_status",
                 [] (m side)
                 {
                     // Without a recorded profile the answer is 0, the same as for one that is
                     // loud enough. "profilenowquickenabled" and its pickup twin tell whether
                     // there is one.
                     const auto recorded = side.getMatcher().getRecordedProfile();
                     return int (recorded != nullptr && recorded->isTooQuiet());
                 });
            ask ("now", [] (m) { return 0; });
            ask ("nowquick", [] (m) { return 0; });
            ask ("nowquickenabled", [] (m side) { return int (side.getMatcher().hasRecordedProfile()); });
            // Needs both profiles, a recorded and a loaded one. Either alone answers 0.
            ask ("hasloadedprofiles", [] (m side)
                 { return int (side.getMatcher().hasRecordedProfile() && side.getMatcher().hasLoadedProfile()); });
            ask ("amount", [] (m side) { return side.getAmount(); });
            ask ("enable", [] (m side) { return int (side.getMatcher().isMatchingActive()); });
            ask ("filename", [] (m side) { return side.getTargetPath(); });
        }
        answer ("user_profile_description_recent",
                [] (e engine)
                {
                    const juce::ScopedLock sl (engine.textLock);
                    return engine.instrumentName;
                });
        answer ("gigmode",
                [] (e engine)
                {
                    // The engine can run without an editor, and the answer is 0 then.
                    const auto* const editor = engine.getEditor();
                    return editor != nullptr ? editor->getGigMode() : 0;
                });
        return answers;
    }
};

juce::var jcEngine::getValue (const juce::String& givenName)
{
    // The given name is translated first, so the table and the settings are asked for the same
    // one.
    const auto name = EngineMatching::getSettingName (givenName);
    if (const auto* const answer = querytable::find (name))
        return (*answer) (*this);
    // An empty name answers void and doesn't reach the settings.
    return name.isNotEmpty() ? settings.get (name) : juce::var();
}
