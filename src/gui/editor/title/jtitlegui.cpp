/*
 * Runs the title panel, whose controls come from titlegui.xml and speak to it by name. say() takes
 * what a control sends and either switches the view, runs a row of the message table or hands the
 * value to the engine; ask() answers what a control should show. Questions to the player work
 * through the same path: the button that agrees carries the name of a second message, which does
 * the work. Larger dialogs are built at first use, kept when closed and shown again. Some values
 * come from the engine that is heard, which needn't be the one being edited.
 */
#include "gui/editor/title/jtitlegui.h"

#include "common/openexternally.h"
#include "common/userdoor.h"
#include "engine/jcengine/jcengine.h"
#include "gui/act/instrumentprofiles.h"
#include "gui/act/mixerio_forced.h"
#include "gui/editor/browser/presetmanager.h"
#include "gui/editor/dialogs/optionsdialog.h"
#include "gui/editor/module/jmodulegui.h"
#include "gui/editor/picker/moduleselect.h"
#include "gui/editor/title/aboutmodal.h"
#include "gui/editor/title/presetmanagerbutton.h"
#include "gui/editor/title/tempocontroller.h"
#include "gui/editor/window/jenginegui.h"
#include "gui/editor/window/messagerow.h"
#include "gui/framework/controls/knobs/picturebutton.h"
#include "gui/framework/dialogs/messagedialogs.h"
#include "storage/sharedfolder.h"

namespace
{
// One flag for the whole process. The constructor of the title panel reads it, so it has to be set
// before a panel is built.
bool isProgram = false;
} // namespace

void setStandaloneMode (bool isStandalone) { isProgram = isStandalone; }
bool isStandaloneMode() { return isProgram; }

jTitleGUI::jTitleGUI (jEngineGUI& window, jcEngine& engineToControl)
    : jControlPanel (&window, &window.getArchive()), editor (window), engine (engineToControl)
{
    loadFromXml (editor.getArchive(), "titlegui.xml");
    for (auto* const control : getControls())
        if (auto* const arrow = dynamic_cast<PictureButton*> (control);
            arrow != nullptr && arrow->getMapName() == "PRESETSTEP")
            arrow->setSaysAtOnce (true);

    const auto scale = getGuiScaling (this);
    auto& presets = addControlFromXml (std::make_unique<PresetManagerComponent>());
    presets.setBounds (scaled ({ 240, 3, 280, 30 }, scale));
    presets.toBack(); // the arrows and the name lie on it

    // The program gets a tempo field of its own. A plug-in has none, and loses the gig mode button
    // too.
    if (isStandaloneMode())
    {
        tempo = std::make_unique<StandaloneTempoController> (*this, getArchive());
        addAndMakeVisible (*tempo);
        tempo->setBounds (scaled ({ 140, 8, 79, 20 }, scale));
    }
    else
        deleteControl ("gigmode");
    refreshControls();
}

jTitleGUI::~jTitleGUI() = default;

juce::Rectangle<int> jTitleGUI::scaled (juce::Rectangle<int> plain, double scale)
{
    // Rounds the edges, not the size, so that neighbours still meet. At a scale of 1.25, { 140, 8,
    // 79, 20 } has its edges at 175, 10, 273.75 and 35, and becomes 99 wide and 25 high.
    return (plain.toDouble() * scale).toNearestIntEdges();
}

// Messages
struct jTitleGUI::messages
{
    using t = jTitleGUI&;
    using v = const juce::var&;

    // A row has the name of a control and what to do with the two values sent along. A name
    // without a row isn't an error: say() passes it on to the engine. A name that ends in
    // "_confirm" comes from a question and acts without asking again, so a control that should ask
    // first must send the plain name.
    static constexpr MessageRow<jTitleGUI> table[] = {
        // Presets
        { "presetmanager", [] (t title, v, v) { title.openPresetManager(); } },
        { "PRESETSTEP", [] (t title, v step, v) { title.engine.loadNeighbourPreset (step); } },
        { "savecurrentpreset", [] (t title, v, v) { title.saveCurrentPreset(); } },
        { "savecurrentpreset_confirm",
          [] (t title, v, v)
          {
              // When the preset can't be overwritten, the player gets the chance to keep his work
              // under a new name.
              if (!title.engine.saveOverCurrentPreset())
                  title.offerToSaveAsNew();
          } },
        { "clearcurrentpreset",
          [] (t title, v, v)
          {
              title.askFirst ("This will permanently clear the entire preset.\nAre you sure you wish to continue?",
                              "Clear everything", "Continue", "clearcurrentpreset_confirm");
          } },
        { "clearcurrentpreset_confirm", [] (t title, v, v) { title.engine.clearEverythingRelatedToPreset(); } },

        // Modules
        { "modulepicker", [] (t title, v, v) { title.openModulePicker (-1); } },
        { "replacemodule",
          [] (t title, v index, v)
          {
              // With an empty view there is nothing to replace.
              if (title.editor.getShownModuleCount() > 0)
                  title.openModulePicker (index);
          } },

        // Mixers and tone matching
        { "mixer_in", [] (t title, v, v)
          { title.openOnce<mixerio_forced> (title.inputMixer, &title.editor, title.engine, true, false); } },
        { "mixer_out", [] (t title, v, v)
          { title.openOnce<mixerio_forced> (title.outputMixer, &title.editor, title.engine, false, false); } },
        { "mixer_instrument_modeler", [] (t title, v, v)
          { title.openOnce<mixerio_forced> (title.instrumentModeler, &title.editor, title.engine, true, true); } },
        { "act_input_save_name_description",
          [] (t title, v name, v)
          {
              // Either window can send this name, and the input mixer goes first if both have been
              // built. With neither, the profile is saved straight from the engine.
              const auto& mixer = title.inputMixer != nullptr ? title.inputMixer : title.instrumentModeler;
              if (mixer != nullptr)
                  mixer->say ("jControl", "act_input_save_name_description", name);
              else
                  saveInstrumentProfile (title.engine, name.toString());
          } },
        { "act_output_open_browser",
          [] (t title, v, v)
          {
              if (title.outputMixer != nullptr)
                  title.outputMixer->say ("jControl", "act_output_open_browser", {});
          } },

        // The program
        { "options",
          [] (t title, v, v)
          {
              auto* const archive = &title.editor.getArchive();
              // The desktop dialog also takes the editor itself, besides using it as its parent.
              if (getGuiPlatform (&title) == GuiPlatform::desktop)
                  title.openOnce<OptionsDialogViewport> (title.preferences, &title.editor, &title.editor, archive);
              else
                  title.openOnce<optionsdialog_tablet> (title.preferences, &title.editor, archive);
          } },
        { "about",
          [] (t title, v, v) { title.openOnce<AboutModal> (title.about, &title.editor, &title.editor.getArchive()); } },
        { "open_user_guide", [] (t title, v, v) { title.openUserGuide(); } },
        { "gigmode", [] (t title, v, v) { title.toggleGigMode(); } },
        { "tempoChanged",
          [] (t title, v tempo, v) { title.engine.getHeardEngine().setValue ("tempoChanged", tempo, true, true); } },
    };
};

// For "jControl" the first value is the name of the control, and the rest are its values. The
// buttons for the views are tried first, then the table, and what is left goes to the engine as a
// parameter. Of the other messages, those about automation and MIDI mappings go to the editor, and
// the rest are dropped.
void jTitleGUI::say (const juce::String& name, const juce::var& value1, const juce::var& value2,
                     const juce::var& value3)
{
    const auto control = value1.toString();
    if (name != "jControl")
    {
        // The menus of the controls speak of host and MIDI mappings.
        if (name.endsWithIgnoreCase ("automation type") || name.endsWithIgnoreCase ("midi mapping"))
            editor.say (name, value1, value2, value3);
    }
    else if (const auto* const button = findChainButton (control))
        showView (*button);
    else if (!actOnMessage (messages::table, *this, control, value2, value3))
        engine.setValue (control, value2, true, true);
}

juce::var jTitleGUI::ask (const juce::String& name, const juce::var& value1, const juce::var&, const juce::var&)
{
    if (name != "jControl")
        return {};

    const auto control = value1.toString();
    // These open something and have no state to show, so the engine isn't asked about them.
    for (const auto* const button : { "presetmanager", "savecurrentpreset", "modulepicker", "mixerio" })
        if (control.equalsIgnoreCase (button))
            return false;
    if (const auto* const button = findChainButton (control))
        return (int) editor.isCurrentView (button->chain, button->viewKind);
    if (control.equalsIgnoreCase ("current_preset_name"))
        return engine.getHeardEngine().getPresetNameWithModifiedMark();
    if (control.equalsIgnoreCase ("midi_mapping_enabled"))
        return 0;
    // Stepping needs a preset to start from, and the edited engine must be the one that is heard.
    if (control.equalsIgnoreCase ("PRESETSTEP_ENABLE"))
        return (int) (engine.isPresetKnown() && engine.isHeardByPlayer());
    if (control.equalsIgnoreCase ("EDITED_PRESET_IS_HEARD")) // and named here: a gig slot isn't edited
        return (int) engine.isHeardByPlayer();
    // These four belong to what the player hears, so during a gig they come from the engine that
    // plays; other values are read from the edited one.
    for (const auto* const heard : { "tempoChanged", "inputdb", "outputdb", "cpuusage" })
        if (control.equalsIgnoreCase (heard))
            return engine.getHeardEngine().getValue (control);
    return engine.getValue (control);
}

// Views
const jTitleGUI::ChainButton* jTitleGUI::findChainButton (const juce::String& name)
{
    // Static, so the pointer that is returned stays valid and showView() can compare by address. A
    // name that isn't here gives null, which is how say() and ask() tell these buttons from other
    // controls.
    static constexpr ChainButton buttons[] = {
        { "stomps_a", 0, jEngineGUI::stomps },   { "amps_a", 0, jEngineGUI::amps },
        { "effects_a", 0, jEngineGUI::effects }, { "stomps_b", 1, jEngineGUI::stomps },
        { "amps_b", 1, jEngineGUI::amps },       { "effects_b", 1, jEngineGUI::effects },
    };
    for (const auto& button : buttons)
        if (name.equalsIgnoreCase (button.name))
            return &button;
    return nullptr;
}

void jTitleGUI::showView (const ChainButton& chosen)
{
    editor.setShownView (chosen.chain, chosen.viewKind);
    // The six buttons act as one group: the chosen one gets 1, the others 0. Controls that aren't
    // view buttons keep their values.
    for (auto* const control : getControls())
        if (const auto* const button = findChainButton (control->getMapName()))
            control->setValue (control->getMapName(), (int) (button == &chosen));
}

// Dialogs
namespace
{
/** These dialogs are built once, out of what lies in the data folder: without it they would stay empty. */
bool hasDataFolder()
{
    const auto folder = getSharedFolder();
    const bool isThere = isDataFolderThere (folder);
    if (!isThere)
        notifyUser ("The folder " + folder.getFullPathName() + " isn't there any more.");
    return isThere;
}
} // namespace

void jTitleGUI::openPresetManager()
{
    if (!hasDataFolder())
        return;
    if (presetManager != nullptr)
    {
        jPresetManager::getInstance().refreshLater(); // as it does when it is made
        return presetManager->reshowAndRefresh();
    }
    presetManager = std::make_unique<presetmanagerPRESETS> (&editor, &engine, nullptr);
    // The panel owns the dialog and shows it again later, so closing must not delete it.
    presetManager->setDeleteOnClose (false);
}

void jTitleGUI::offerToSaveAsNew()
{
    // Checked here too, because openPresetManager() returns without a dialog when the folder is
    // missing, and the next step would use a null pointer.
    if (!hasDataFolder())
        return;
    openPresetManager();
    presetManager->offerToSave();
}

void jTitleGUI::openModulePicker (int indexToReplace)
{
    if (!hasDataFolder())
        return;
    const int kind = editor.getShownViewKind();
    // A negative index means a module is to be added, not replaced. It is inserted at once if the
    // view is still empty.
    const bool insertsAtOnce = indexToReplace < 0 && editor.getShownModuleCount() == 0;
    // There is one picker for each kind of view, shared by both chains.
    auto& picker = modulePickers[kind];
    if (picker != nullptr)
    {
        // A kept picker still has the target of its last use, so the new one is set before it is
        // shown.
        picker->setTarget (indexToReplace, insertsAtOnce);
        picker->reshowAndRefresh();
    }
    else
    {
        picker =
            std::make_unique<moduleselect> (editor, &editor, &editor.getArchive(), kind, insertsAtOnce, indexToReplace);
        picker->setDeleteOnClose (false);
    }

    // The index holds only as long as the module stands there.
    if (auto* const panel =
            dynamic_cast<jModuleGUI*> (engine.getModuleGUI (editor.getShownChain(), kind, indexToReplace)))
        panel->closeWithPanel (*picker);
}

void jTitleGUI::askFirst (const juce::String& text, const juce::String& title, const juce::String& button,
                          const juce::String& messageWhenSure)
{
    // Returns at once; the answer comes later as a message. For "Overwrite" that is
    // "savecurrentpreset_confirm", whose row in the table does the saving. "Cancel" has an empty
    // message.
    question = new mindlessQuestionDialog (&editor, this, &editor.getArchive(), text, title,
                                           { button, messageWhenSure }, { "Cancel", {} });
}

void jTitleGUI::closeQuestion()
{
    // Closes with an empty result, like the message of "Cancel", so what was asked about isn't
    // done.
    if (question != nullptr)
        question->closeWithResult ({});
}

void jTitleGUI::saveCurrentPreset()
{
    const auto title = engine.getCurrentPresetTitle();
    const auto bank = jPresetManager::getInstance().findBank (engine.getCurrentPresetIds().bank);
    // Overwriting needs a title and a bank that is found and writable. The bank is tested before
    // it is read, since the search may find none.
    if (title.isEmpty() || !bank || !bank->writable) // a new rig, or one of the factory
        offerToSaveAsNew();
    else
        askFirst ("This will overwrite the preset " + title + "\nThere is no way to undo.", "Overwrite preset",
                  "Overwrite", "savecurrentpreset_confirm");
}

void jTitleGUI::openUserGuide()
{
    openExternally (getSharedFile ("K5_userguide.pdf").getFullPathName(),
                    "Could not open user guide. Please make sure you have a PDF viewer installed.");
}

void jTitleGUI::toggleGigMode()
{
    // Gig mode can be left at any time, but entered only while audio is streaming.
    if (editor.getGigMode() != 0 || (int) engine.getValue ("audio_is_streaming") != 0)
        return engine.requestToggleGigMode();
    notifyUser ("An audio input source must be selected to access Gig mode. Please go to Audio and MIDI Devices and "
                "select your input.");
    // The request was refused, so the button is put back to off.
    setValue ("gigmode", 0);
}
