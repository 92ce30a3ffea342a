// What the title bar, the module picker and the dialogs tell the editor, and how modules get into the chains.

#include "engine/core/engine.h"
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
    static constexpr messagerow<jEngineGUI> table[] = {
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
              editor.insertModule (moduleCatalogue::getInstance().getUuidByName (moduleName.toString()), index, true);
          } },
    };

    if (name == "RTGUI")
        finishRealtimeDialog (value1.toString(), value2.toString(), value3 == juce::var ("async"));
    else
        actOnMessage (table, *this, name, value1, value2);
}

juce::var jEngineGUI::ask (const juce::String& name, const juce::var& value1, const juce::var& value2, const juce::var&)
{
    if (name == "RTGUI")
        return answerRealtimeDialog (value1.toString(), value2.toString());
    if (name == "reset_input_act_on_reload" || name == "pickupprofilenowquickenabled")
        return engine.getValue (name);
    return {};
}

void jEngineGUI::requestReplaceModule (jcModule& module)
{
    int chain, subChain, index;
    if (engine.findModule (&module, chain, subChain, index))
        titleBar->say ("jControl", "replacemodule", index);
}

void jEngineGUI::openOverlay (const juce::String& moduleName)
{
    const auto* const entry = moduleCatalogue::getInstance().findByName (moduleName);
    if (entry == nullptr)
        return;
    auto* const overlay = new moduleselectoverlay (*this, this, &getArchive());
    overlay->setupInsert (*entry);
}

//==== Into the chains ====
void jEngineGUI::insertModule (const juce::String& uuid, int index, bool replace)
{
    const auto& catalogue = moduleCatalogue::getInstance();
    const auto* const entry = catalogue.findByUuid (uuid);
    if (entry == nullptr)
        return;

    const auto getPart = [&] (int part)
    { return catalogue.getUuidByName (entry->name + " [" + juce::String (part) + "]"); };
    const bool hasParts = getPart (1).isNotEmpty() && getPart (2).isNotEmpty();
    const bool bringsCabinet = !replace && !hasParts && needsCabinet (*entry);

    {
        const juce::ScopedValueSetter<bool> changing (isChangingChains, true);
        std::optional<engineoperation> allAtOnce; // nobody hears half a split, or an amplifier without its cabinet
        if (hasParts || bringsCabinet)
            allAtOnce.emplace (engine.getLocks());

        const int place = hasParts ? std::max (index, 0) : index;
        const auto* const module = engine.insertModule (uuid, shownChain, shownKind, place, replace);
        if (hasParts)
            for (int part = 5; part >= 1; --part) // the first ends up in front
                engine.insertModule (getPart (part), shownChain, shownKind, place);
        else if (bringsCabinet && module != nullptr)
            addCabinet (*module);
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
    return shownKind == amps && entry.categories.size() == 1 && entry.categories[0].equalsIgnoreCase ("Amps") &&
           std::none_of (std::begin (withoutCabinet), std::end (withoutCabinet),
                         [&] (const char* uuid) { return entry.uuid == uuid; }) &&
           !engine.hasSpeakerModule (shownChain, amps);
}

/** The one that suits the amplifier, behind everything else. */
void jEngineGUI::addCabinet (const jcModule& amplifier)
{
    const auto getOr = [&] (const char* attribute, const char* usual)
    {
        const auto text = amplifier.getMetaAttribute (attribute);
        return text.isNotEmpty() ? text : juce::String (usual);
    };
    if (const auto impulse = amplifier.getMetaAttribute ("rir_ir"); impulse.isNotEmpty())
    {
        if (auto* const loader = engine.insertModule ("9ecf4a05a340c80b1d5aa3c904cfeb76", shownChain, amps))
            loader->setCircuitParameter ("cFileName", impulse);
    }
    else if (auto* const cabinet = engine.insertModule ("241a1f58bd2e875fa6ae034d39e41034", shownChain, amps))
    {
        cabinet->setCircuitParameter ("cab_name", getOr ("rir2cab", "Halcyon 4x12 (BL)"));
        cabinet->setCircuitParameter ("mike_name", getOr ("rir2mike", "MD421 (M)"));
    }
}
