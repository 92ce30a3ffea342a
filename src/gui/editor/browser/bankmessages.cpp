// What the rows of the browser want done.

#include "common/startfolder.h"
#include "engine/jcengine/jcengine.h"
#include "gui/editor/browser/bankbackgroundpanel.h"
#include "gui/editor/browser/bankwithpresetspanel.h"
#include "gui/framework/dialogs/messagedialogs.h"

namespace
{
jPresetManager& getStore() { return jPresetManager::getInstance(); }
} // namespace

// Being nested, the struct may use the private members of the list, so the actions reach drag,
// search and exportTo directly. To add a message, add a row here; say() needs no change.
struct bankbackgroundpanel::messages
{
    using l = bankbackgroundpanel&;
    using v = const juce::var&;
    // The actions are lambdas without captures, which turn into plain function pointers; that is
    // what lets the table be constexpr.
    struct Row
    {
        const char* name;
        // An action that uses setup.engine without a test must have true here, because say() then
        // skips it when there is no engine.
        bool needsEngine;
        // Only the first two values of say() arrive here; the third goes no further than the
        // picker.
        void (*act) (l list, v value1, v value2);
    };

    // The answer may come after the list has gone, so the action runs only if the SafePointer
    // still holds. It is handed the list as an argument, so that it has no need to capture a
    // reference of its own.
    static void askToDelete (l list, const juce::String& question, const juce::String& title,
                             std::function<void (l)> action)
    {
        askBefore (list.setup.host, &list.setup.skins, question, title, "Delete",
                   [target = SafePointer (&list), action]
                   {
                       if (target != nullptr)
                           action (*target);
                   });
    }

    // say() takes the first row whose name matches, so a second row with the same name would never
    // run.
    static constexpr Row table[] = {
        // The list
        { "recreatebanks", false, [] (l list, v bank, v) { list.rebuildLater (bank.toString()); } },
        { "refresh_unfolded_strips", false, [] (l list, v, v) { list.refreshPresets(); } },
        { "unfoldbanks", false, [] (l list, v, v) { list.layoutBanks(); } },
        { "cancel all editors", false, [] (l list, v, v) { list.keepWritten(); } },
        { "searchfilter", false,
          [] (l list, v text, v)
          {
              // The text has to be stored before the rebuild, because the banks read it through
              // getSearch() when they pick their presets.
              list.search = text.toString();
              list.rebuildBanks();
          } },
        { "show preset name", true, [] (l list, v, v) { list.setup.engine->describePresetOrigin(); } },

        // Banks and presets
        { "delete bank", false,
          [] (l list, v bank, v)
          {
              // The id is captured by value, since the references handed to the action don't last
              // until the question is answered.
              askToDelete (list,
                           "This will delete the entire bank with all its presets and there is no way to undo. Are you "
                           "sure you want to continue?",
                           "Delete bank",
                           [bank] (l deleting)
                           {
                               // The bank is looked up after the answer, not before the question:
                               // it may have gone in between. The two messages below are sent
                               // either way.
                               if (const auto found = getStore().findBank (bank.toString()))
                                   getStore().deleteBank (found->path);
                               // Sent through say(), so that without an engine this one is dropped
                               // and the list is still rebuilt.
                               deleting.say ("show preset name", {}, {}, {});
                               deleting.say ("recreatebanks", {}, {}, {});
                           });
          } },
        { "delete preset", true,
          [] (l list, v bank, v preset)
          {
              askToDelete (list,
                           "This will delete the preset and there is no way to undo.\nAre you sure you want to "
                           "continue?",
                           "Delete preset",
                           [bank, preset] (l deleting)
                           {
                               // say() tested the engine before the question was shown, and setup
                               // is const, so the pointer is still the same one.
                               deleting.setup.engine->deletePreset (bank.toString(), preset.toString());
                               deleting.refreshPresets();
                           });
          } },
        { "export_bank", true,
          [] (l list, v bank, v)
          {
              // The name of the bank is only the proposed file name. exportTo passes it through
              // getDocument, so "Bass/Lead" is offered as "BassLead".
              list.exportTo ("Please select a bank file", getStore().getBankName (bank.toString()), ".korbank.sa",
                             [&list, bank] (const juce::File& file)
                             { list.setup.engine->exportBank (bank.toString(), file); });
          } },
        { "export_preset", true,
          [] (l list, v bank, v preset)
          {
              list.exportTo ("Please select a folder", getStore().getPresetName (bank.toString(), preset.toString()),
                             ".korpreset.sa",
                             [&list, bank, preset] (const juce::File& file)
                             { list.setup.engine->exportPreset (bank.toString(), preset.toString(), file); });
          } },
        { "import_bank", true,
          [] (l list, v, v)
          {
              // Two kinds of bank file can be picked here, while the export above offers only
              // ".korbank.sa".
              list.importFrom ("Please select a bank file", "*.kor4bank.sa;*.korbank.sa",
                               [&list] (const juce::File& file)
                               {
                                   // The result is ignored, so the list is brought up to date
                                   // whatever the import reports.
                                   list.setup.engine->importBank (file,
                                                                  [target = SafePointer (&list)] (bool)
                                                                  {
                                                                      // The import may report back after the browser has
                                                                      // been closed.
                                                                      if (target == nullptr)
                                                                          return;
                                                                      target->say ("show preset name", {}, {}, {});
                                                                      target->say ("recreatebanks", {}, {}, {});
                                                                  });
                               });
          } },
        { "import_preset", true,
          [] (l list, v bank, v)
          {
              list.importFrom ("Please select a preset file", "*.kor4preset.sa;*.korpreset.sa",
                               [&list, bank = bank.toString()] (const juce::File& file)
                               {
                                   // Taken before the import starts, since showNewPreset finds the
                                   // new preset by comparing the bank with this earlier state. The
                                   // callback keeps its own copy.
                                   const auto before = getStore().getPresets (bank);
                                   list.setup.engine->importPreset (bank, file,
                                                                    [target = SafePointer (&list), bank, before] (bool)
                                                                    {
                                                                        if (target == nullptr)
                                                                            return;
                                                                        target->say ("show preset name", {}, {}, {});
                                                                        target->refreshPresets();
                                                                        target->showNewPreset (bank, before);
                                                                    });
                               });
          } },

        // Carrying a preset
        { "dnd_begin", false,
          [] (l list, v bank, v preset)
          {
              // The whole drag is replaced, so no target or movement of an earlier one is left
              // over.
              list.drag = { bank.toString(), preset.toString() };
              list.followDrag();
          } },
        { "dnd_drag", false,
          [] (l list, v, v)
          {
              // The banks mark the carried preset without this flag, but look for a target only
              // once it is set. A press that never moves therefore has no place to drop.
              list.drag.isMoving = true;
              list.followDrag();
          } },
        { "dnd_execute", false, [] (l list, v, v) { list.dropPreset(); } },
        { "dnd_clear_stuff", false,
          [] (l list, v, v)
          {
              // Emptied before followDrag, so that the pictures are worked out from a drag that
              // carries nothing.
              list.drag = {};
              list.followDrag();
          } },
    };
};

// Looks the name up in the table and runs its action. What the table doesn't know goes to the
// picker with all three values.
void bankbackgroundpanel::say (const juce::String& name, const juce::var& value1, const juce::var& value2,
                               const juce::var& value3)
{
    for (const auto& message : messages::table)
        if (name == message.name)
        {
            if (!message.needsEngine || setup.engine != nullptr)
                message.act (*this, value1, value2);
            // A known name ends here even if its action was skipped for want of an engine; the
            // picker never gets to see it.
            return;
        }
    // This has to stay the last step: if the browser closes, no member may be touched afterwards.
    if (setup.picker != nullptr)
        setup.picker->say (name, value1, value2, value3); // may close the browser
}

// The counterpart of say() for messages that need an answer. It doesn't use the table, so it tests
// the engine itself. Without an engine "new preset" gives an empty string; any other question
// without a picker gives an empty var.
juce::var bankbackgroundpanel::ask (const juce::String& name, const juce::var& value1, const juce::var& value2,
                                    const juce::var& value3)
{
    if (name == "new preset") // of what is heard, which may be a gig slot
        return setup.engine != nullptr
                   ? setup.engine->getHeardEngine().savePresetToBank (value1.toString(), "Preset with no name", true)
                   : juce::String();
    return setup.picker != nullptr ? setup.picker->ask (name, value1, value2, value3) : juce::var();
}

// Files
/** Names of presets may hold what names of files can't. */
juce::File bankbackgroundpanel::getDocument (const juce::String& name) const
{
    // An empty name gives the documents folder itself, which is where importFrom starts.
    return getDocumentsFolder().getChildFile (juce::File::createLegalFileName (name));
}

// The chosen path arrives as a string and becomes a juce::File in the call of the action. Exports
// pass an extension and no wildcard, imports the other way round.
void bankbackgroundpanel::exportTo (const juce::String& title, const juce::String& name, const juce::String& extension,
                                    std::function<void (const juce::File&)> action)
{
    files.browse (setup.host, title, extension, {}, true, getDocument (name),
                  [action] (const juce::String& path) { action (path); });
}

void bankbackgroundpanel::importFrom (const juce::String& title, const juce::String& wildcard,
                                      std::function<void (const juce::File&)> action)
{
    files.browse (setup.host, title, {}, wildcard, false, getDocument ({}),
                  [action] (const juce::String& path) { action (path); });
}
