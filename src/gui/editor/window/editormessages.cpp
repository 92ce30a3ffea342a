// What the title bar, the module picker and the dialogs tell the editor, and how modules get into the chains.

#include "engine/jcengine/jcengine.h"
#include "engine/modules/modulecatalogue.h"
#include "gui/editor/picker/moduleselectoverlay.h"
#include "gui/editor/title/jtitlegui.h"
#include "gui/editor/window/jenginegui.h"
#include "gui/editor/window/messagerow.h"

void jEngineGUI::say (const juce::String& name, const juce::var& value1, const juce::var& value2,
                      const juce::var& value3)
{
    using e = jEngineGUI&;
    using v = const juce::var&;
    // The handlers capture nothing, so one constant table serves every editor, and each handler
    // gets its editor as an argument. They see the first two values only.
    static constexpr MessageRow<jEngineGUI> table[] = {
        // For the engine
        { "reset_input_act_on_reload",
          [] (e editor, v on, v) { editor.engine.setValue ("reset_input_act_on_reload", on, true, true); } },
        { "pickupprofilenow", [] (e editor, v, v) { editor.engine.setValue ("pickupprofilenow", true, true, true); } },
        { "user_profile_dropdown_load", [] (e editor, v profile, v)
          { editor.engine.setValue ("user_profile_dropdown_load", profile.toString(), true, true); } },
        { "audioMidiSettings", [] (e editor, v, v) { editor.engine.requestAudioMidiSettings(); } },

        // For the title bar's dialogs
        { "act_input_save_name_description", [] (e editor, v text, v more)
          { editor.titleBar->say ("jControl", "act_input_save_name_description", text, more); } },
        { "act_output_open_browser",
          [] (e editor, v a, v b) { editor.titleBar->say ("jControl", "act_output_open_browser", a, b); } },

        // From the module picker
        { "Select a module", [] (e editor, v moduleName, v) { editor.openOverlay (moduleName.toString()); } },
        { "Insert UUID", [] (e editor, v uuid, v index) { editor.insertModule (uuid.toString(), index, false); } },
        { "Replace module",
          [] (e editor, v moduleName, v index) {
              // insertModule() looks modules up by UUID alone, so the name has to be translated
              // first.
              editor.insertModule (moduleCatalogue::getInstance().getUuidByName (moduleName.toString()), index, true);
          } },
    };

    // This message stands outside the table because it needs the third value, which tells whether
    // the dialog is asynchronous.
    if (name == "RTGUI")
        finishRealtimeDialog (value1.toString(), value2.toString(), value3 == juce::var ("async"));
    else
        actOnMessage (table, *this, name, value1, value2);
}

juce::var jEngineGUI::ask (const juce::String& name, const juce::var& value1, const juce::var& value2, const juce::var&)
{
    if (name == "RTGUI")
        return answerRealtimeDialog (value1.toString(), value2.toString());
    // Only these two names are passed on to the engine; any other gets a void var.
    if (name == "reset_input_act_on_reload" || name == "pickupprofilenowquickenabled")
        return engine.getValue (name);
    return {};
}

void jEngineGUI::requestReplaceModule (jcModule& module)
{
    int chain, subChain, index;
    // A module that the engine doesn't find is passed over in silence, and the title bar is told
    // only the index.
    if (engine.findModule (&module, chain, subChain, index))
        titleBar->say ("jControl", "replacemodule", index);
}

void jEngineGUI::openOverlay (const juce::String& moduleName)
{
    const auto* const entry = moduleCatalogue::getInstance().findByName (moduleName);
    // A name that the catalogue doesn't know opens nothing.
    if (entry == nullptr)
        return;
    auto* const overlay = new moduleselectoverlay (*this, this, &getArchive());
    overlay->setupInsert (*entry);
}

// Into the chains
namespace
{
/** The one that suits the amplifier, behind everything else. */
jcEngine::Insertion chooseCabinet (const juce::String& amplifier)
{
    // The amplifier is given by its UUID. A missing archive, a missing meta.xml and a missing
    // attribute all end the same way: getOr() returns the usual text.
    const auto archive = moduleCatalogue::getInstance().openModuleArchive (amplifier, nullptr);
    const auto meta = archive != nullptr ? archive->loadXml ("meta.xml", true) : nullptr;
    const auto getOr = [&] (const char* attribute, const char* usual)
    {
        const auto text = meta != nullptr ? meta->getStringAttribute (attribute) : juce::String();
        return text.isNotEmpty() ? text : juce::String (usual);
    };
    // An impulse named by the amplifier goes before the cabinet and microphone, which are then not
    // even read.
    if (const auto impulse = getOr ("rir_ir", ""); impulse.isNotEmpty())
        return { .uuid = "9ecf4a05a340c80b1d5aa3c904cfeb76",
                 .setUp = [impulse] (jcModule& loader) { loader.setCircuitParameter ("cFileName", impulse); } };
    // The names are captured by value, because setUp outlives this function: it travels in the
    // list that insertModules() receives. Cabinet and microphone fall back separately, so an
    // amplifier may name just one of them.
    return { .uuid = "241a1f58bd2e875fa6ae034d39e41034",
             .setUp = [cabinet = getOr ("rir2cab", "Halcyon 4x12 (BL)"),
                       microphone = getOr ("rir2mike", "MD421 (M)")] (jcModule& module)
             {
                 module.setCircuitParameter ("cab_name", cabinet);
                 module.setCircuitParameter ("mike_name", microphone);
             } };
}
} // namespace

void jEngineGUI::insertModule (const juce::String& uuid, int index, bool replace)
{
    const auto& catalogue = moduleCatalogue::getInstance();
    const auto* const entry = catalogue.findByUuid (uuid);
    // An unknown UUID leaves the chains untouched.
    if (entry == nullptr)
        return;

    // Parts are catalogue entries of their own, named after the whole: an entry called Split would
    // have Split [1], Split [2] and so on. It counts as having parts only if both of the first two
    // exist.
    const auto getPart = [&] (int part)
    { return catalogue.getUuidByName (entry->name + " [" + juce::String (part) + "]"); };
    const bool hasParts = getPart (1).isNotEmpty() && getPart (2).isNotEmpty();
    // This is refused before anything has changed, so there is nothing to undo.
    if (hasParts && !engine.isSplitBranchStart (shownChain, shownKind, index))
        return showNotification ("A way of a split chain can't be split again.");

    // The chosen module comes first in the list, and its parts copy the index from there. That is
    // why a negative index is raised to 0 when there are parts; without them it reaches the engine
    // as it came.
    std::vector<jcEngine::Insertion> modules{ { uuid, hasParts ? std::max (index, 0) : index, replace } };
    if (hasParts)
    {
        // Numbers without an entry are skipped, so a module with three parts is followed in the
        // list by [3], [2] and [1], all with the same index.
        for (int part = 5; part >= 1; --part) // the first ends up in front
            if (getPart (part).isNotEmpty())
                modules.push_back ({ getPart (part), modules[0].index });
    }
    else if (!replace && needsCabinet (*entry))
        modules.push_back (chooseCabinet (uuid));

    {
        // Layouts asked for during the insertion return at once, so none sees a half-filled chain.
        // The flag must be back to false before the call below, which would otherwise do nothing
        // either.
        const juce::ScopedValueSetter<bool> changing (isChangingChains, true);
        engine.insertModules (modules, shownChain, shownKind);
    }
    layoutChainView();
}

bool jEngineGUI::needsCabinet (const moduleCatalogueEntry& entry) const
{
    // They are amplifiers by category, but sound without a cabinet.
    static constexpr const char* withoutCabinet[] = {
        "72567205a391445b843917788bd6700e", "f540afd2028f48c39547522e44fb7d31", "9b2d49cca5f74477b7070843faaa2291",
        "8bf2f6542f7e4898a8518f5a012f1ec2", "c74895b6d8814906ac9c985b96cd8ed0"
    };
    // An entry that has a second category besides Amps gets no cabinet, nor does one for a chain
    // that already has a speaker module. insertModule() asks before inserting, so the answer
    // describes the chain as it was.
    return shownKind == amps && entry.categories.size() == 1 && entry.categories[0].equalsIgnoreCase ("Amps") &&
           std::none_of (std::begin (withoutCabinet), std::end (withoutCabinet),
                         [&] (const char* uuid) { return entry.uuid == uuid; }) &&
           !engine.hasSpeakerModule (shownChain, amps);
}
