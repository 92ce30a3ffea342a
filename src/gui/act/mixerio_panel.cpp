/*
 * Runs one panel as input mixer, output mixer or instrument modeler. Its controls and the browser
 * speak to it through say, which looks for a fitting action in a table and otherwise sends the
 * control's value to an engine; ask answers questions about state, partly from the panel's own
 * fields and partly from an engine. The modeler keeps its three choices in members while it is
 * open, and the destructor writes back those that changed. Refreshing a list may correct these
 * choices, so the apply button is updated after it.
 */
#include "gui/act/mixerio_panel.h"

#include "common/safepaths.h"
#include "engine/core/signalpath.h"
#include "engine/jcengine/jcengine.h"
#include "gui/act/instrumentprofiles.h"
#include "gui/framework/controls/fields/jcontrolcomboboxtext.h"
#include "gui/framework/controls/fields/jcontroldecal.h"
#include "gui/framework/dialogs/actbrowser.h"
#include "gui/framework/dialogs/messagedialogs.h"
#include "gui/framework/lookandfeel/imageoperations.h"
#include "storage/sharedfolder.h"

namespace
{
constexpr auto recordNew = "Record new profile", reuseRecent = "Reuse the most recent profile";
constexpr auto inputProfiles = "INPUT_SOURCE_PROFILES", outputProfiles = "OUTPUT_SOURCE_PROFILES";
constexpr auto targetList = "dropdown_select_target", configurationList = "dropdown_instrument_configuration";
constexpr auto routing = "global_streaming_routing";
// The order counts: the constructor reads these by index as source, target and configuration, and
// the destructor writes entry i of getInstruments() to setting i.
constexpr const char* instrumentSettings[] = { "im m_cSourceInstrument", "im m_cTargetInstrument",
                                               "im m_cTargetConfiguration" };

/** Lists offer both ways to a new profile among the names of the old ones. */
bool isProfileName (const juce::String& text) { return text.isNotEmpty() && text != recordNew && text != reuseRecent; }

/** A preset names the recordings of the library so that other players' programs find them, too. */
juce::String withoutSharedFolder (const juce::String& path)
{
    // The test for an absolute path comes first because juce::File expects one. With the shared
    // folder at /data, "/data/profiles/input/a.actprofile" becomes "profiles/input/a.actprofile",
    // while a path outside the folder stays as it is.
    const auto folder = getSharedFolder();
    return juce::File::isAbsolutePath (path) && juce::File (path).isAChildOf (folder)
               ? juce::File (path).getRelativePathFrom (folder)
               : path;
}
} // namespace

mixerio_panel::mixerio_panel (juce::Component* parentToUse, jcEngine& engineToControl, bool forInput,
                              bool forInstrumentModeler)
    : jControlPanel (parentToUse, &engineToControl.getArchive()), parent (parentToUse), engine (engineToControl),
      isInput (forInput), isInstrumentModeler (forInstrumentModeler)
{
    if (isInstrumentModeler)
    {
        // Read before the lists are filled, since the refreshes below select these values and may
        // correct them.
        sourceInstrument = engine.getValue (instrumentSettings[0]).toString();
        targetInstrument = engine.getValue (instrumentSettings[1]).toString();
        targetConfiguration = engine.getValue (instrumentSettings[2]).toString();
        loadProfile (sourceInstrument);
    }
    else if (isInput)
    {
        engine.setTunerActive (true);
        // The ACT_BYPASS_PRESET control changes the routing while the panel is open, so the
        // destructor needs the old value to put it back.
        routingBefore = engine.getValue (routing);
    }

    loadFromXml (engine.getArchive(), isInstrumentModeler ? "mixerio_panel_instrument_modeler.xml"
                                      : isInput           ? "mixerio_panel_input.xml"
                                                          : "mixerio_panel_output.xml");
    // Looked up after the layout is loaded. Either pointer may be null when the layout lacks the
    // control, so its users check it.
    targetDecal = dynamic_cast<jControlDecal*> (findControl ("decal_target"));
    applyControl = findControl ("apply_instrument_modeler");

    // The targets are listed once, here, and must be there before refreshInstrumentModeler selects
    // one of them.
    listTargets();
    refreshProfileList();
    refreshInstrumentModeler();
    refreshControls();
    // Taken last, so that corrections made by the refreshes, such as clearing a configuration that
    // is no longer found, don't count as changes and the destructor doesn't write them to the
    // preset.
    instrumentsBefore = getInstruments();
}

mixerio_panel::~mixerio_panel()
{
    if (browser != nullptr) // it speaks to this panel
        browser->closeDone();
    if (isInstrumentModeler)
    {
        // Whoever only looked has changed nothing of the preset.
        const auto chosen = getInstruments();
        for (size_t i = 0; i < chosen.size(); ++i)
            if (chosen[i] != instrumentsBefore[i])
                tell (instrumentSettings[i], chosen[i]);
    }
    else if (isInput)
    {
        engine.setTunerActive (false);
        tell (routing, routingBefore);
    }
}

/** Levels and tone are those of what is heard, in gig mode those of a slot, which may be another one or gone the next
    time. The tuner and the profiles are there once, for the player and for the preset in the editor. */
jcEngine& mixerio_panel::findEngine (const juce::String& name) const
{
    // These are beginnings of names, compared without regard to case: "compression_" covers
    // whatever starts with it. A name that fits none, such as the routing, goes to the engine the
    // panel was made with.
    for (const auto* const heard :
         { "inputadjustdb", "inputdb", "input_learn", "monoize", "noisegate", "pickup_rms", "load_pickup_rms",
           "save_pickup_rms", "outputadjustdb", "outputdb", "output_learn", "outputfilter_", "compression_", "chain_" })
        if (name.startsWithIgnoreCase (heard))
            return engine.getHeardEngine();
    return engine;
}

void mixerio_panel::tell (const juce::String& name, const juce::var& value)
{
    findEngine (name).setValue (name, value, true, true);
}

// Asks the panel's own engine without findEngine, so it doesn't suit the names listed there.
bool mixerio_panel::isOn (const juce::String& name) const { return (int) engine.getValue (name) == 1; }

juce::String mixerio_panel::getText (const juce::String& mapName) const
{
    // A value that isn't a string, such as a number or void, counts as no text.
    const auto value = getValue (mapName);
    return value.isString() ? value.toString() : juce::String();
}

// Lists
jControlComboBoxText* mixerio_panel::findList (const juce::String& mapName) const
{
    return dynamic_cast<jControlComboBoxText*> (findControl (mapName));
}

void mixerio_panel::selectComboItem (jControlComboBoxText& list, const juce::String& text)
{
    // Sets the shown text and the control's value together, so that the two don't drift apart.
    list.box.showText (text);
    list.setValue (list.getMapName(), text);
}

void mixerio_panel::refreshProfileList()
{
    if (auto* const list = findList (isInput ? inputProfiles : outputProfiles))
    {
        // Input and output have separate recent profiles, and the list offers the one of its own
        // side.
        const bool hasRecent = isInput ? isPickupProfileQuickEnabled() : isProfileQuickEnabled();
        list->box.clear();
        list->box.addItem (reuseRecent, {}, hasRecent);
        list->box.addItem (recordNew);
        // Saved profiles belong to the player's instrument, so the output list goes without them.
        if (const auto saved = findInstrumentProfiles(); isInput && !saved.isEmpty())
        {
            list->box.addItem ("-SEPARATOR-");
            for (const auto& name : saved)
                list->box.addItem (name);
        }

        // Outside the modeler each refresh falls back to one of the two fixed entries. Whoever
        // wants another selection has to set it afterwards, as saveProfile does.
        auto selected = juce::String (hasRecent ? reuseRecent : recordNew);
        if (isInstrumentModeler)
        {
            // The modeler keeps a source that is a profile's name. Otherwise it takes the recent
            // profile or, if there is none, an empty source, which leaves the apply button
            // disabled.
            if (!isProfileName (sourceInstrument))
                sourceInstrument = hasRecent ? reuseRecent : "";
            selected = sourceInstrument;
        }
        selectComboItem (*list, selected);
    }
    updateApplyButton();
}

// Profiles
void mixerio_panel::loadProfile (const juce::String& name)
{
    // The two fixed entries and an empty text pass through here as well and must not reach the
    // engine as names of profiles.
    if (isProfileName (name))
        tell ("user_profile_dropdown_load", name);
}

/** Names the recording that was made last, and goes on with it. Without a name it is the most recent one. */
void mixerio_panel::saveProfile (const juce::String& typed)
{
    // Cleaned first, because the comparisons below are with names of files: "Tele 1/2" is looked
    // for as "Tele 1-2".
    const auto name = getPlainProfileName (typed);
    // Has to be asked before saving; afterwards the list would hold the name in both cases.
    const bool isOlder = findInstrumentProfiles().contains (name);
    saveInstrumentProfile (engine, name);
    refreshProfileList();
    auto* const list = findList (inputProfiles);
    // If the name isn't among the files now, as with an empty one, the selection made by the
    // refresh stays.
    if (list == nullptr || !findInstrumentProfiles().contains (name))
        return;
    selectComboItem (*list, name);
    if (!isOlder) // the player is being asked whether the older one goes, so the file may still be that
        list->sendValue();
}

/** A skin may have a field for the names alone. */
juce::String mixerio_panel::getChosenProfile() const
{
    if (const auto name = getText ("user_profile_dropdown"); name.isNotEmpty())
        return name;
    // The fallback is the list, whose fixed entries don't count as a profile that could be
    // deleted.
    const auto name = getText (inputProfiles);
    return isProfileName (name) ? name : juce::String();
}

void mixerio_panel::deleteProfile()
{
    const auto name = getChosenProfile();
    if (name.isEmpty())
        return showNotification ("Please select a file from the drop down box.");
    // The answer may come when the panel is gone, hence the SafePointer. The name is captured by
    // value, so the profile in the question is the one deleted, even if the selection has changed
    // since.
    askBefore (parent, &engine.getArchive(),
               "This will delete the profile " + name.quoted() + "\nThere is no way to undo.", "Delete profile",
               "Delete",
               [panel = SafePointer<mixerio_panel> (this), name]
               {
                   if (panel == nullptr)
                       return;
                   if (!panel->engine.setValue ("user_profile_dropdown_delete", name, true, true))
                       panel->showNotification ("The profile " + name.quoted() + " could not be deleted.");
                   // Cleared before the refresh, because in the modeler refreshProfileList would
                   // otherwise keep the deleted name selected.
                   panel->sourceInstrument.clear();
                   panel->setValue ("user_profile_dropdown", "");
                   panel->reloadControl ("user_profile_dropdown");
                   panel->refreshProfileList();
               });
}

void mixerio_panel::openInputProfileBrowser()
{
    // Without a recent pickup profile there is nothing to apply to a target, so the call does
    // nothing.
    if (isPickupProfileQuickEnabled())
        openBrowser ("profiles/input", SignalPath::normal);
}

void mixerio_panel::openOutputProfileBrowser()
{
    if (isProfileQuickEnabled())
        openBrowser ("profiles/output", -1);
}

void mixerio_panel::openBrowser (const juce::String& folder, int routingWhileOpen)
{
    // One browser at a time: a further request leaves the open one as it is.
    if (browser != nullptr)
        return;
    refreshProfileList();
    // The panel is the browser's listener, so the browser's messages arrive in say. That is why
    // the destructor closes it first.
    browser = openActBrowser ({ .host = parent,
                                .engine = &engine,
                                .listener = this,
                                .folder = folder,
                                .pattern = "*",
                                .routing = routingWhileOpen });
}

// The instrument modeler
void mixerio_panel::listTargets()
{
    auto* const list = findList (targetList);
    if (list == nullptr)
        return;

    // A target may be a folder or an .sa file. If both "Tele" and "Tele.sa" exist, the list shows
    // "Tele" once, and getTargetFolder then prefers the folder.
    juce::StringArray names;
    for (const auto& entry :
         getSharedFile ("profiles/input").findChildFiles (juce::File::findFilesAndDirectories, false))
        if (entry.isDirectory() || entry.hasFileExtension ("sa"))
            names.addIfNotAlreadyThere (entry.hasFileExtension ("sa") ? entry.getFileNameWithoutExtension()
                                                                      : entry.getFileName());
    names.sortNatural();
    for (const auto& name : names)
        list->box.addItem (name);
}

/** Below the shared folder. Empty for a name that isn't one, as a damaged preset may have it. */
juce::String mixerio_panel::getTargetFolder() const
{
    // The name comes from the preset and becomes part of a path, so it goes through safeName
    // first.
    const auto name = safeName (targetInstrument);
    if (name.isEmpty())
        return {};
    const auto folder = "profiles/input/" + name;
    // For "Tele" this gives "profiles/input/Tele" if that folder exists, else
    // "profiles/input/Tele.sa", whether or not there is such a file.
    return getSharedFile (folder).isDirectory() ? folder : folder + ".sa";
}

void mixerio_panel::refreshInstrumentModeler()
{
    if (!isInstrumentModeler)
        return;
    // Emptied before showTarget, which adds the recordings of the new target; without this those
    // of the previous one would remain.
    if (auto* const configurations = findList (configurationList))
        configurations->box.clear();
    // A configuration means nothing without its target, so it goes with it.
    if (targetInstrument.isEmpty())
        targetConfiguration.clear();
    else
        showTarget();
    updateApplyButton();
}

void mixerio_panel::showTarget()
{
    if (auto* const targets = findList (targetList))
        selectComboItem (*targets, targetInstrument);
    const auto folder = getTargetFolder();
    // May be null. Then the picture becomes an invalid image, which is still set so that the
    // previous target's picture goes, and listConfigurations finds no recordings.
    const auto files = folder.isEmpty() ? nullptr : openArchiveOrFolder (getSharedFile (folder).getFullPathName());
    if (targetDecal != nullptr)
    {
        // The picture has to fit a square of 250 units at the GUI scale: at 1.5 that is 375
        // pixels.
        const int size = juce::roundToInt (250 * getGuiScaling (this));
        const auto picture = files != nullptr ? files->loadImage ("generic.jpg", true) : juce::Image();
        targetDecal->setImage (picture.isValid() ? fitImage (picture, size, size) : picture);
    }
    listConfigurations (files.get());
}

/** The recordings of the target. The one that was chosen stays if it is among them. */
void mixerio_panel::listConfigurations (const jSimpleArchive* files)
{
    auto* const configurations = findList (configurationList);
    // Without a list nobody could choose or see a configuration, so none is kept.
    if (configurations == nullptr)
        return targetConfiguration.clear();

    juce::StringArray recordings;
    if (files != nullptr)
        files->findFiles ("*.opus", recordings);
    bool isThere = false;
    for (const auto& recording : recordings)
    {
        // Cut at the first dot, not the last: "Neck.clean.opus" is offered as "Neck".
        const auto name = recording.upToFirstOccurrenceOf (".", false, true);
        // Recordings such as "Example 1.opus" are left out, in any case of letters.
        if (name.isEmpty() || name.startsWithIgnoreCase ("example"))
            continue;
        configurations->box.addItem (name);
        isThere = isThere || name == targetConfiguration;
    }
    // After a change of target, "Neck" stays chosen if the new one has it too. Otherwise it is
    // cleared, and the apply button stays disabled until the player chooses again.
    if (!isThere)
        targetConfiguration.clear();
    selectComboItem (*configurations, targetConfiguration);
}

void mixerio_panel::updateApplyButton()
{
    if (!isInstrumentModeler)
        return;
    // Applying needs all three choices; one empty string disables the button.
    if (applyControl != nullptr)
        applyControl->setEnabled (sourceInstrument.isNotEmpty() && targetInstrument.isNotEmpty() &&
                                  targetConfiguration.isNotEmpty());
    setInstrumentPlaceholders();
}

void mixerio_panel::setInstrumentPlaceholders()
{
    // A layout may lack either list, so both are checked for null.
    if (auto* const list = findList (configurationList))
        list->box.setTextWhenNothingSelected ("Select configuration");
    if (auto* const list = findList (targetList))
        list->box.setTextWhenNothingSelected ("Select Instrument");
}

void mixerio_panel::applyInstrumentModeler()
{
    // Both parts end up in a path, so the configuration is passed through safeName just like the
    // target. If either comes out empty, nothing is applied.
    const auto folder = getTargetFolder(), configuration = safeName (targetConfiguration);
    if (folder.isEmpty() || configuration.isEmpty())
        return;
    if (!isPickupProfileQuickEnabled())
        return showNotification ("Please record a profile of your instrument first.");
    // The file is set first, since the message that starts the work carries none. "Tele" and
    // "Neck" give "profiles/input/Tele/Neck.actprofile", relative to the shared folder, as
    // withoutSharedFolder writes it too.
    tell ("pickupprofilefilename", folder + "/" + configuration + ".actprofile");
    tell ("pickupprofilenowquick", "");
}

// Messages
struct mixerio_panel::messages
{
    using p = mixerio_panel&;
    using v = const juce::var&;

    // An act gets the second and third value of the message; the first is the control's name. It
    // is a plain function pointer, so its lambdas can't capture and take the panel as an argument.
    struct Row
    {
        const char* control; ///< null for any
        const char* value;   ///< null for any
        void (*act) (mixerio_panel& panel, const juce::var& value, const juce::var& file);
    };

    /** The first row that fits is the one. What none fits is a value of the engine. */
    static constexpr Row table[] = {
        // The player's instrument
        { inputProfiles, nullptr,
          [] (p panel, v, v)
          {
              // The source keeps whatever the list shows, the two fixed entries included, but
              // loadProfile sends just names of profiles on to the engine.
              panel.sourceInstrument = panel.getText (inputProfiles);
              panel.loadProfile (panel.sourceInstrument);
              panel.updateApplyButton();
          } },
        { outputProfiles, nullptr, [] (p, v, v) {} },
        { "apply_instrument_modeler", nullptr, [] (p panel, v, v) { panel.applyInstrumentModeler(); } },
        { "record_new_profile", nullptr,
          [] (p panel, v, v)
          {
              panel.tell ("pickupprofilenow", 1);
              panel.refreshInstrumentModeler();
          } },
        { targetList, nullptr,
          [] (p panel, v value, v)
          {
              // A new target rebuilds the list of configurations, which may clear the chosen one.
              // Choosing a configuration, in the next row, needs no more than the button's update.
              panel.targetInstrument = value.toString();
              panel.refreshInstrumentModeler();
          } },
        { configurationList, nullptr,
          [] (p panel, v value, v)
          {
              panel.targetConfiguration = value.toString();
              panel.updateApplyButton();
          } },

        // From a profile to a new sound
        { "INPUT_ACT_SETUP", nullptr,
          [] (p panel, v, v)
          {
              const auto text = panel.getText (inputProfiles);
              panel.sourceInstrument = text;
              if (text == recordNew)
                  return panel.tell ("pickupprofilenow", 1);
              // Does nothing for the recent profile, which the engine already has. The browser
              // then opens if a recent profile is there.
              panel.loadProfile (text);
              panel.openInputProfileBrowser();
          } },
        { "OUTPUT_ACT_SETUP", nullptr,
          [] (p panel, v, v)
          {
              // A text that is neither of the two entries, such as an empty one, starts nothing.
              const auto text = panel.getText (outputProfiles);
              if (text == recordNew)
                  panel.tell ("profilenow", 1);
              else if (text == reuseRecent)
                  panel.openOutputProfileBrowser();
          } },
        { "ACT_BYPASS_PRESET", nullptr,
          [] (p panel, v isHeard, v)
          { panel.tell (routing, (int) isHeard == 1 ? SignalPath::normal : SignalPath::pickupProfiling); } },
        { "pickupprofilefilename", "compute", [] (p panel, v, v) { panel.tell ("pickupprofilenow", 0); } },
        { "pickupprofilefilename", "quick compute",
          [] (p panel, v, v file) { panel.tell ("pickupprofilenowquick", file.toString()); } },
        { "profilefilename", "compute", [] (p panel, v, v file) { panel.tell ("profilenow", file.toString()); } },
        { "profilefilename", "quick compute",
          [] (p panel, v, v file) { panel.tell ("profilenowquick", file.toString()); } },
        { nullptr, "audition", [] (p panel, v, v file) { panel.tell ("audition", file.toString()); } },
        { "deactivate_act", nullptr,
          [] (p panel, v, v)
          {
              panel.tell ("deactivate_act", panel.isInput ? 0 : 1);
              panel.refreshControls();
          } },

        // Profiles by name
        { "user_profile_create", nullptr, [] (p panel, v, v) { panel.tell ("pickupprofilenow", 1); } },
        { "engine_profile_create", nullptr, [] (p panel, v, v) { panel.tell ("profilenow", 0); } },
        { "user_profile_previous", nullptr, [] (p panel, v, v) { panel.openInputProfileBrowser(); } },
        { "engine_profile_previous", nullptr, [] (p panel, v, v) { panel.openOutputProfileBrowser(); } },
        { "act_output_open_browser", nullptr, [] (p panel, v, v) { panel.openOutputProfileBrowser(); } },
        { "user_profile_load", nullptr,
          [] (p panel, v name, v)
          {
              // An empty name must neither load a profile nor open the browser.
              if (name.toString().isEmpty())
                  return;
              panel.tell ("user_profile_dropdown_load", name.toString());
              panel.openInputProfileBrowser();
          } },
        { "act_input_save_name_description", nullptr,
          [] (p panel, v name, v) { panel.saveProfile (name.toString()); } },
        { "user_profile_save", nullptr,
          [] (p panel, v, v)
          {
              // The name goes to saveInstrumentProfile as typed; that function makes it plain and
              // joins the description to it.
              if (const auto name = panel.getText ("user_profile_dropdown"); name.isNotEmpty())
                  saveInstrumentProfile (panel.engine, name, panel.getText ("user_profile_description"));
              else
                  panel.showNotification ("Please type a name in the drop down box.");
              panel.reloadControl ("user_profile_dropdown");
          } },
        { "user_profile_delete", nullptr, [] (p panel, v, v) { panel.deleteProfile(); } },
    };

    static const Row* find (const juce::String& control, const juce::var& value)
    {
        // The order of the rows decides. A row without a value takes whatever its control sends,
        // so "audition" from the input list ends in the first row. Names of controls ignore case,
        // but values must be strings and equal exactly: "profilefilename" with "compute" finds its
        // row, while with a path it finds none and is set in the engine.
        for (const auto& row : table)
            if ((row.control == nullptr || control.equalsIgnoreCase (row.control)) &&
                (row.value == nullptr || (value.isString() && value.toString() == row.value)))
                return &row;
        return nullptr;
    }
};

void mixerio_panel::say (const juce::String& name, const juce::var& value1, const juce::var& value2,
                         const juce::var& value3)
{
    if (name.equalsIgnoreCase ("jControl"))
    {
        // From a control, value1 is its name, value2 its value and value3 a file that may go with
        // it. The messages below have no control: paths come in value3, the gain in value1.
        const auto control = value1.toString();
        if (const auto* const row = messages::find (control, value2))
            row->act (*this, value2, value3);
        else
            tell (control, value2);
    }
    else if (name.equalsIgnoreCase ("audition") || name.equalsIgnoreCase ("audition_absolute_path"))
        tell (name, value3.toString());
    else if (name.equalsIgnoreCase ("audition_gain"))
        tell (name, value1);
    else if (name.equalsIgnoreCase ("quick compute"))
    {
        // As in applyInstrumentModeler, the file is set before the empty message that starts the
        // work. The shortened path is what the preset keeps.
        tell (isInput ? "pickupprofilefilename" : "profilefilename", withoutSharedFolder (value3.toString()));
        tell (isInput ? "pickupprofilenowquick" : "profilenowquick", "");
    }
}

juce::var mixerio_panel::ask (const juce::String& name, const juce::var& value1, const juce::var&, const juce::var&)
{
    if (!name.equalsIgnoreCase ("jControl"))
        return {};

    const auto control = value1.toString();
    const auto is = [&control] (const char* other) { return control.equalsIgnoreCase (other); };
    // Saving and loading by name depend on the text in this field, so their buttons follow it.
    const auto isNamed = [this] { return getText ("user_profile_dropdown").isNotEmpty(); };
    if (is ("quickenabled"))
        return engine.getValue (isInput ? "pickupprofilenowquickenabled" : "profilenowquickenabled");
    if (is ("quick compute"))
        return 0;
    // Saving needs both a name and a recent recording, or there would be nothing to keep.
    if (is ("user_profile_save_enable"))
        return isNamed() ? engine.getValue ("pickupprofilenowquickenabled") : juce::var (0);
    if (is ("user_profile_load_enable"))
        return (int) isNamed();
    // Uses the same choice as deleteProfile, so the button is enabled exactly when that would find
    // a name.
    if (is ("user_profile_delete_enable"))
        return (int) getChosenProfile().isNotEmpty();
    // The counterpart of the table's row, which sets the normal routing for 1 and pickupProfiling
    // for other values.
    if (is ("ACT_BYPASS_PRESET"))
        return (int) ((int) engine.getValue (routing) != SignalPath::pickupProfiling);
    if (is ("user_profile_description") || is (inputProfiles) || is (outputProfiles))
        return {}; // the controls keep their own
    // Goes through findEngine like tell, so that a control shows the value of the same engine that
    // it changes.
    return findEngine (control).getValue (control);
}
