/*
 * Carries out the named values that panels, controls and presets give the engine. One table pairs
 * each name with a handler and marks it as a setting or an action. setValue() runs an action at
 * once and drops its name from the settings; a setting takes effect through applySetting() and is
 * then kept for the preset if the caller wants that. applyAllSettings() goes the other way, from
 * the kept settings back to the sound, without storing anything or marking the preset as modified.
 */
#include "audio/audiofile.h"
#include "common/numbers.h"
#include "engine/core/audioprocessor.h"
#include "engine/core/signalpath.h"
#include "engine/jcengine/jcengine.h"
#include "storage/sharedfolder.h"

/** All other names are settings that only presets and panels care about. */
struct jcEngine::messagetable
{
    // The handler gets the engine as an argument and holds none itself, so one table serves every
    // engine of the process.
    struct Message
    {
        // Compared without regard to case, and also the spelling under which setValue() keeps a
        // setting.
        juce::String name;
        bool isSetting; ///< kept for the preset; the others are actions and leave no trace
        // Only applySetting() looks at this. setValue() runs actions without the lock, so an
        // action that needs it takes it by itself, as a_reference does.
        bool needsAudioLock;
        std::function<void (jcEngine&, const juce::var&)> apply;
    };

    static const std::vector<Message>& getAll()
    {
        // Built by the first caller; C++ makes other threads wait until it is complete. It doesn't
        // change afterwards, so the pointers from find() stay valid.
        static const auto all = build();
        return all;
    }

    // Null means a name without a handler. That is no error: setValue() can still keep it for the
    // preset.
    static const Message* find (const juce::String& name)
    {
        for (const auto& message : getAll())
            if (name.equalsIgnoreCase (message.name))
                return &message;
        return nullptr;
    }

private:
    // On is only what converts to the integer 1: true, 1 and "1" are on, while 2 and the text
    // "true" are off.
    static bool isOn (const juce::var& value) { return (int) value == 1; }

    // Whatever a damaged preset says, it stays a level and a share.
    static double level (const juce::var& dB) { return std::min ((double) dB, 64.0); }
    // 1.7 becomes 1 and -0.2 becomes 0.
    static float share (const juce::var& value) { return (float) juce::jlimit (0.0, 1.0, (double) value); }

    static std::vector<Message> build()
    {
        std::vector<Message> all;
        // For settings whose handler runs entirely under the audio lock, so it should be short and
        // must not load files.
        const auto setting = [&] (const juce::String& name, auto apply) {
            all.push_back ({ name, true, true, apply });
        };
        // For actions, which run without the audio lock and may therefore take their time.
        const auto action = [&] (const juce::String& name, auto apply) {
            all.push_back ({ name, false, false, apply });
        };

        using e = jcEngine&;
        using v = const juce::var&;

        // What a preset holds of a module has changed by itself, long after the player asked for it.
        action ("preset_modified", [] (e engine, v) { engine.setPresetModified (true); });

        // Levels
        setting ("inputadjustdb", [] (e engine, v dB) { engine.path->inputTrim.setDb (level (dB), engine.sampleRate); });
        setting ("outputadjustdb",
                 [] (e engine, v dB) { engine.path->outputTrim.setDb (level (dB), engine.sampleRate); });
        action ("input_learn", [] (e engine, v) { engine.toggleLearning (engine.path->inputTrim); });
        action ("output_learn", [] (e engine, v) { engine.toggleLearning (engine.path->outputTrim); });
        setting ("monoize", [] (e engine, v on) { engine.path->monoize = isOn (on); });
        setting ("noisegate",
                 [] (e engine, v amount) { engine.path->noiseGate.configureNoiseGate (amount, engine.sampleRate); });
        setting ("pickup_rms_enabled", [] (e engine, v on) { engine.path->pickup.enabled = isOn (on); });
        setting ("pickup_rms", [] (e engine, v rms) { engine.path->pickup.rms = rms; });
        action ("save_pickup_rms_default",
                [] (e engine, v)
                {
                    if (!EngineSettings::saveDefaultPickupRms (engine.getValue ("pickup_rms").toString()))
                        engine.showNotification ("The level of your pickup could not be saved for new presets.");
                });
        // Goes through setValue() under the setting's own name, so the default takes effect, is
        // kept and marks the preset as modified. The action's name itself isn't kept.
        action ("load_pickup_rms_default", [] (e engine, v)
                { engine.setValue ("pickup_rms", EngineSettings::getDefaultPickupRms(), true, true); });

        // Chains
        setting ("chain_mix", [] (e engine, v mix) { engine.path->mixer.setMix (share (mix)); });
        setting ("chain_b_invert", [] (e engine, v on) { engine.path->mixer.setInverted (isOn (on)); });
        // The handlers capture chain, sub and band by value, since they outlive these loops.
        for (int chain = 0; chain < jcEngine::chainCount; ++chain)
        {
            const auto prefix = juce::String (chain == 0 ? "chain_a_" : "chain_b_");
            setting (prefix + "delay_ms", [chain] (e engine, v ms) { engine.path->mixer.setDelayMs (chain, ms); });
            setting (prefix + "pan", [chain] (e engine, v pan) { engine.path->mixer.setPan (chain, share (pan)); });

            // Added without the helper, because this is the one kind of setting whose handler is
            // called without the audio lock.
            for (int sub = 0; sub < jcEngine::subChainCount; ++sub)
                all.push_back ({ "bEnable" + ModuleChains::getSubChainName (chain, sub), true, false,
                                 [chain, sub] (e engine, v on)
                                 { engine.setSubChainEnabled (chain, sub, isOn (on)); } });
        }
        setting ("tempoChanged",
                 [] (e engine, v tempo)
                 {
                     // While the host says the tempo, the preset's value has no effect here, but
                     // setValue() still keeps it.
                     if (!engine.followsHost)
                         engine.setTempo (tempo);
                 });

        // Output
        setting ("outputfilter_enable", [] (e engine, v on) { engine.path->outputFilter.setEnabled (isOn (on)); });
        for (int band = 0; band < EngineOutputFilter::bandCount; ++band)
        {
            const auto prefix = "outputfilter_" + juce::String (band);
            setting (prefix + "_hz", [band] (e engine, v hz) { engine.path->outputFilter.setFrequency (band, hz); });
            // The first and last band have a frequency only. With five bands, just 1 to 3 would
            // get a gain.
            if (band > 0 && band < EngineOutputFilter::bandCount - 1)
                setting (prefix + "_db", [band] (e engine, v dB) { engine.path->outputFilter.setGain (band, dB); });
        }
        action ("outputfilter_reset",
                [] (e engine, v)
                {
                    // The pattern fits names such as outputfilter_0_hz and outputfilter_1_db, but
                    // not outputfilter_enable, so a reset leaves the filter on or off as it was.
                    // It allows for one digit, thus for band numbers up to 9.
                    for (const auto& s : EngineSettings::getDefaults())
                        if (juce::String (s.name).matchesWildcard ("outputfilter_?_??", true))
                            engine.resetEngineProperty (s.name);
                });
        setting ("compression_enable", [] (e engine, v on) { engine.path->isCompressorOn = isOn (on); });
        setting ("compression_threshold", [] (e engine, v x) { engine.path->compressor.setThreshold (x); });
        setting ("compression_gain_db", [] (e engine, v dB) { engine.path->compressor.setGainDb ((float) level (dB)); });
        setting ("compression_amount", [] (e engine, v x) { engine.path->compressor.setAmount (x); });
        setting ("compression_bass_hz", [] (e engine, v hz) { engine.path->compressor.setBassHz (hz); });
        setting ("compression_attack_ms", [] (e engine, v ms) { engine.path->compressor.setAttackMs (ms); });

        // Tone matching. The preset keeps a correction in a record of its own.
        for (const auto matching : { &SignalPath::presetMatching, &SignalPath::instrumentMatching })
        {
            // Gives names such as profilenow for the preset's matching and pickupprofilenow for
            // the instrument's.
            const auto prefix = juce::String (matching == &SignalPath::presetMatching ? "profile" : "pickupprofile");
            action (prefix + "now",
                    [matching] (e engine, v followUp) {
                        // The preset's matching always asks for the follow-up, whatever the value;
                        // the instrument's only when the value is 1. The path is dereferenced
                        // first because unique_ptr has no ->* operator.
                        engine.beginProfiling ((*engine.path).*matching,
                                               matching == &SignalPath::presetMatching || isOn (followUp));
                    });
            action (prefix + "nowquick",
                    [matching] (e engine, v)
                    {
                        // Computes again from the sound recorded earlier. Without such a recording
                        // nothing happens.
                        if (((*engine.path).*matching).getMatcher().hasRecordedProfile())
                            engine.computeMatch ((*engine.path).*matching);
                    });
            action (prefix + "amount",
                    [matching] (e engine, v amount)
                    {
                        auto& m = (*engine.path).*matching;
                        m.setAmount (share (amount));
                        // setValue() doesn't mark the preset for actions, so this has to be done
                        // here. Without a matching filter the amount is set, but the preset
                        // doesn't count as modified.
                        if (m.getMatcher().getMatchingFilter() != nullptr)
                            engine.setPresetModified (true);
                    });
            action (prefix + "enable",
                    [matching] (e engine, v on)
                    {
                        ((*engine.path).*matching).setEnabled (isOn (on));
                        engine.setPresetModified (true);
                    });
            action (prefix + "filename", [matching] (e engine, v path)
                    { ((*engine.path).*matching).setTargetPath (path.toString(), engine.sampleRate); });

            const auto where = matching == &SignalPath::presetMatching ? EngineMatching::Place::preset
                                                                       : EngineMatching::Place::instrument;
            // Unlike the actions above, the bands are settings: they are kept by name and come
            // back through applyAllSettings().
            for (size_t band = 0; band < EngineMatching::getBands (where).size(); ++band)
                setting (EngineMatching::getBands (where)[band],
                         [matching, band] (e engine, v value) { ((*engine.path).*matching).setBand (band, value); });
        }
        action ("deactivate_act",
                [] (e engine, v side)
                {
                    // Any side but 0 means the preset's matching, 0 the instrument's.
                    auto& matching = (int) side != 0 ? engine.path->presetMatching : engine.path->instrumentMatching;
                    matching.setEnabled (false);
                    // This action runs without the audio lock, so the matcher is handed the lock
                    // along with the request.
                    matching.getMatcher().discardMatchingFilter (&engine.locks.audio);
                    matching.getMatcher().discardLoadedProfile();
                    engine.setPresetModified (true);
                });
        action ("user_profile_dropdown_load",
                [] (e engine, v name) { engine.loadInstrumentProfile (name.toString()); });
        action ("user_profile_dropdown_save",
                [] (e engine, v name)
                {
                    auto& matcher = engine.path->instrumentMatching.getMatcher();
                    // Keeps what stands before the first bar: "Lead|2" gives "Lead". A name
                    // without a bar stays whole.
                    const auto profileName = name.toString().upToFirstOccurrenceOf ("|", false, true);
                    matcher.saveProfileToFile (matcher.getRecordedProfile(), profileName);
                    engine.setInstrumentName (profileName);
                });

        // Routing
        action ("global_streaming_routing", [] (e engine, v mode) { engine.setStreamingRouting (mode); });
        action ("global_streaming_routing_mute_toggle",
                [] (e engine, v) {
                    // Every mode but mute goes to mute, and mute goes to normal. Two toggles from
                    // clean therefore end in normal.
                    engine.setStreamingRouting (engine.path->routingMode == SignalPath::mute ? SignalPath::normal
                                                                                            : SignalPath::mute);
                });
        action ("globalclean", [] (e engine, v on)
                { engine.setStreamingRouting (isOn (on) ? SignalPath::clean : SignalPath::normal); });

        // Tuner and audition
        action ("tuner_sound", [] (e, v) {});
        action ("a_reference",
                [] (e engine, v hz)
                {
                    // Taken here because actions come without it. The reference stays between 220
                    // and 880 Hz: 1000 becomes 880.
                    const juce::ScopedLock audio (engine.locks.audio);
                    engine.path->tuner.setReference (juce::jlimit (220.0, 880.0, (double) hz));
                });
        action ("tuner_standard",
                [] (e engine, v text)
                {
                    // The text has a lock of its own, since a juce::String must not be read while
                    // another thread assigns it.
                    const juce::ScopedLock sl (engine.textLock);
                    engine.tuningStandard = text.toString();
                });
        action ("audition", [] (e engine, v name)
                { engine.startAudition (getSharedFolder().getFullPathName() + "/", name.toString()); });
        action ("audition_absolute_path", [] (e engine, v path) { engine.startAudition ({}, path.toString()); });
        action ("audition_gain", [] (e engine, v dB) { engine.path->audition.setGainDb (dB); });

        return all;
    }
};

bool jcEngine::setValue (const juce::String& givenName, const juce::var& value, bool store, bool overwrite)
{
    // Everything below works with the translated name, the lookups as well as the storing.
    const auto name = EngineMatching::getSettingName (givenName);
    if (name.isEmpty())
        return false;
    // Handled before the table because handlers return nothing, while here the caller learns
    // whether the deletion worked.
    if (name.equalsIgnoreCase ("user_profile_dropdown_delete"))
        return path->instrumentMatching.getMatcher().deleteProfile (value.toString());
    if (name.equalsIgnoreCase ("LOAD_PRESET_FROM_CURRENT_BANK"))
    {
        loadPresetFromCurrentBank (value);
        return true;
    }

    wakeAllModules();
    const auto* const message = messagetable::find (name);
    // Also true for the caller, though nothing was applied or kept. Names outside the table aren't
    // checked and are kept as they come.
    if (message != nullptr && becomesNonFinite (value))
        return true; // the last good value stays
    if (message != nullptr && !message->isSetting)
    {
        message->apply (*this, value);
        // An entry of this name, from a preset for instance, would otherwise be saved on with the
        // settings.
        settings.remove (name);
        return true;
    }

    applySetting (name, value);
    // The value has taken effect by now in any case. Without `overwrite` an existing entry keeps
    // its old value.
    if (store && (overwrite || !settings.contains (name)))
    {
        // "MONOIZE" is kept as "monoize", the name that applyAllSettings() asks for.
        settings.set (message != nullptr ? message->name : name, value);
        setPresetModified (true);
    }
    return true;
}

void jcEngine::applySetting (const juce::String& name, const juce::var& value)
{
    // Looks the name up by itself and checks the number again, because applyAllSettings() comes
    // here without passing setValue(). Actions are refused, so an entry in the settings can't set
    // one off.
    const auto* const message = messagetable::find (name);
    if (message == nullptr || !message->isSetting || becomesNonFinite (value))
        return;

    if (!message->needsAudioLock)
        return message->apply (*this, value);
    const juce::ScopedLock audio (locks.audio);
    message->apply (*this, value);
}

void jcEngine::applyAllSettings()
{
    // Follows the order of the table, not that of the preset. A setting without an entry is
    // skipped, so whatever it controls stays as it is. The audio lock is taken anew for each
    // setting that needs it.
    for (const auto& message : messagetable::getAll())
        if (const auto value = settings.get (message.name); !value.isVoid())
            applySetting (message.name, value);
}

void jcEngine::resetEngineProperty (const juce::String& name)
{
    // Has to come first: getValue() must not answer with the old entry, and setValue() without
    // `overwrite` would leave that entry in place.
    settings.remove (name);
    setValue (name, getValue (name), true, false);
}

void jcEngine::toggleLearning (LevelTrim& trim)
{
    const juce::ScopedLock audio (locks.audio);
    // The sample rate is -1 until one has been set. When learning can't start, the request ends in
    // stopLearning() too.
    if (trim.isLearning() || !isAudioStreaming() || sampleRate <= 0.0f)
        trim.stopLearning();
    else
        trim.startLearning (sampleRate);
}

void jcEngine::startAudition (const juce::String& folder, const juce::String& name)
{
    // Asking again for the clip that plays stops it, so one button can start and stop.
    if (name.isEmpty() || path->audition.isPlaying (name))
        return path->audition.stop();
    if (!isAudioStreaming() || sampleRate <= 0.0f)
        return;

    constexpr int longestMs = 300000; // of sound to choose by: a file of a few bytes can hold hours
    // A file with the added ending is preferred: for "amp.wav" that is "amp.wav.audition". It is
    // optional, so its absence isn't reported, unlike that of the file itself below. Loading
    // happens without the audio lock.
    auto clip =
        loadMonoAudioFile (folder + name + ".audition", sampleRate, { .maxMs = longestMs, .reportMissing = false });
    if (clip.length() == 0)
        clip = loadMonoAudioFile (folder + name, sampleRate, { .maxMs = longestMs });
    // A peak of 0.125 is about 18 dB below full scale, so loud and quiet files are auditioned at
    // the same peak level.
    clip.normaliseToPeak (0.125f);
    path->audition.start (name, std::move (clip));
}
