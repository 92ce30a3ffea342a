// What the rows of the browser want done with presets and banks.

#include "common/safepaths.h"
#include "common/startfolder.h"
#include "engine/jcengine/jcengine.h"
#include "gui/editor/browser/bankbackgroundpanel.h"
#include "gui/framework/dialogs/messagedialogs.h"

namespace
{
jPresetManager& getStore() { return jPresetManager::getInstance(); }
} // namespace

void bankbackgroundpanel::showPlayingName()
{
    if (setup.engine != nullptr)
        setup.engine->describePresetOrigin();
}

/** By value: the row that asks may go while the preset is loaded. */
void bankbackgroundpanel::loadPreset (PresetIds ids)
{
    // A picker takes the choice in place of the engine. Nothing of this panel may be touched
    // afterwards, hence the return.
    if (setup.picker != nullptr)
        return setup.picker->say ("load preset", ids.bank, ids.preset); // may close the browser
    if (setup.engine == nullptr)
        return;
    juce::MouseCursor::showWaitCursor();
    // Only a preset that did load takes over from the slots. The rows are refreshed either way.
    if (setup.engine->loadPreset (ids))
        setup.engine->playInsteadOfSlots();
    juce::MouseCursor::hideWaitCursor();
    refreshPresets();
}

// Deleting
void bankbackgroundpanel::askToDelete (const juce::String& question, const juce::String& title,
                                       std::function<void()> action)
{
    // The answer may come after the browser has closed. The action runs only while this panel
    // exists, which is why callers may capture this in it.
    askBefore (setup.host, &setup.skins, question, title, "Delete",
               [target = SafePointer (this), action]
               {
                   if (target != nullptr)
                       action();
               });
}

void bankbackgroundpanel::deleteBank (const juce::String& bankId)
{
    askToDelete ("This will delete the entire bank with all its presets and there is no way to undo. Are you sure you "
                 "want to continue?",
                 "Delete bank",
                 [this, bankId]
                 {
                     // The bank is looked up by its id after the answer, as it may have gone while
                     // the question stood. In that case only the display is renewed.
                     if (const auto found = getStore().findBank (bankId))
                         getStore().deleteBank (found->path);
                     showPlayingName();
                     rebuildLater();
                 });
}

void bankbackgroundpanel::deletePreset (const PresetIds& ids)
{
    // Presets are deleted through the engine, banks through the store. Without an engine the
    // question isn't asked, so the action below can count on it.
    if (setup.engine == nullptr)
        return;
    askToDelete ("This will delete the preset and there is no way to undo.\nAre you sure you want to continue?",
                 "Delete preset",
                 [this, ids]
                 {
                     setup.engine->deletePreset (ids);
                     refreshPresets();
                 });
}

// Files
void bankbackgroundpanel::exportTo (const juce::String& title, const juce::String& name, const juce::String& extension,
                                    std::function<void (const juce::File&)> action)
{
    // Names of presets may hold what names of files can't.
    const auto fileName = makeSafeName (juce::File::createLegalFileName (name));
    // This check also serves the actions of exportBank() and exportPreset(), which use the engine
    // without asking again.
    if (setup.engine != nullptr)
        files.browse (setup.host, title, extension, {}, true, getDocumentsFolder().getChildFile (fileName),
                      [action] (const juce::String& path) { action (path); });
}

void bankbackgroundpanel::importFrom (const juce::String& title, const juce::String& wildcard,
                                      std::function<void (const juce::File&)> action)
{
    // As in exportTo(), no engine means no file dialog, and the actions of importBank() and
    // importPreset() rely on that.
    if (setup.engine != nullptr)
        files.browse (setup.host, title, {}, wildcard, false, getDocumentsFolder(),
                      [action] (const juce::String& path) { action (path); });
}

void bankbackgroundpanel::exportBank (const juce::String& bankId)
{
    // The id is copied into the action, as the row that passed it may be gone when a file is
    // chosen.
    exportTo ("Please select a bank file", getStore().getBankName (bankId), ".korbank.sa",
              [this, bankId] (const juce::File& file) { setup.engine->exportBank (bankId, file); });
}

void bankbackgroundpanel::exportPreset (const PresetIds& ids)
{
    exportTo ("Please select a folder", getStore().getPresetName (ids), ".korpreset.sa",
              [this, ids] (const juce::File& file) { setup.engine->exportPreset (ids, file); });
}

void bankbackgroundpanel::importBank()
{
    // Exports propose only the second of these endings; the first can still be read.
    importFrom ("Please select a bank file", "*.kor4bank.sa;*.korbank.sa",
                [this] (const juce::File& file)
                {
                    // The import may report after the browser has closed, so its callback holds a
                    // SafePointer instead of this. The result is ignored: the banks are rebuilt
                    // after a failure, too.
                    setup.engine->importBank (file,
                                              [target = SafePointer (this)] (bool)
                                              {
                                                  if (target == nullptr)
                                                      return;
                                                  target->showPlayingName();
                                                  target->rebuildLater();
                                              });
                });
}

void bankbackgroundpanel::importPreset (const juce::String& bankId)
{
    importFrom ("Please select a preset file", "*.kor4preset.sa;*.korpreset.sa",
                [this, bankId] (const juce::File& file)
                {
                    // Taken before the import and copied into the callback, as the new preset is
                    // recognized by an id that isn't in this list. With A and B before and A, B
                    // and C after, C is shown.
                    const auto before = getStore().getPresets (bankId);
                    setup.engine->importPreset (bankId, file,
                                                [target = SafePointer (this), bankId, before] (bool)
                                                {
                                                    if (target == nullptr)
                                                        return;
                                                    target->showPlayingName();
                                                    target->refreshPresets();
                                                    // If the import added nothing, no new id is found
                                                    // and the view stays where it is.
                                                    target->showNewPreset (bankId, before);
                                                });
                });
}
