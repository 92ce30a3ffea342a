// Every dialog that lies over the editor, in a window as low as a laptop's.

#include "act/clonecircuit.h"
#include "gui/act/act_description_entry.h"
#include "gui/act/input_act_reset_ir.h"
#include "gui/act/mixerio_forced.h"
#include "gui/act/profilingprogress.h"
#include "gui/act/wizard_actprofiler_v3_start.h"
#include "gui/circuiteditor/tweakui.h"
#include "gui/editor/browser/presetmanager.h"
#include "gui/editor/dialogs/optionsdialog.h"
#include "gui/editor/dialogs/rtgui_generic.h"
#include "gui/editor/editorfixture.h"
#include "gui/editor/module/midimapping.h"
#include "gui/editor/picker/moduleselect.h"
#include "gui/editor/plugins/editdonotuselist.h"
#include "gui/editor/title/aboutmodal.h"
#include "gui/editor/title/updatecheck.h"
#include "gui/framework/dialogs/jcontrolfileselector_expanded.h"

namespace
{
class EveryDialog : public EditorFixture
{
};
} // namespace

TEST_F (EveryDialog, FitsIntoALowWindowAndClosesByMouseAlone)
{
    auto& pedal = add ("Verdell", jEngineGUI::stomps);
    auto& mirror = add ("Rig Mirror", jEngineGUI::amps);
    open().setShownView (0, jEngineGUI::stomps);
    // Dividing by the GUI scaling makes the product of both 2.5 whatever the machine's setting: at
    // a scaling of 1.5 the factor is about 1.67. The height is divided in the same way below, so
    // the limit of 421 is in units before the GUI scaling.
    editor->setScaleFactor ((float) (2.5 / getGuiScaling (editor.get())));
    ASSERT_LT (editor->getHeight() / getGuiScaling (editor.get()), 421);
    wait (100);

    // The wizard at the end of the table needs a circuit of this kind, which the amplifier
    // provides. If several match, the last one counts. Without one the test stops here, before the
    // pointer is dereferenced.
    CloneCircuit* cloner = nullptr;
    for (auto* const circuit : mirror.getCircuits())
        if (auto* const found = CloneCircuit::find (*circuit))
            cloner = found;
    ASSERT_NE (cloner, nullptr);

    const auto* const archive = &editor->getArchive();
    auto* const window = editor.get();
    auto& engine = getEngine();
    // The name labels failures and pictures; the function opens the dialog. What new returns is
    // dropped on purpose: each dialog places itself over the editor, where findDialog() picks it
    // up, and goes when its way out is clicked. The functions refer to local variables and so
    // can't be used beyond this test.
    const std::pair<const char*, std::function<void()>> dialogs[]{
        { "presets", [&] { new presetmanagerPRESETS (window, &engine, nullptr); } },
        { "recordings", [&] { new presetmanagerACT (window, &engine, nullptr, "profiles/input", -1); } },
        { "settings", [&] { new OptionsDialogViewport (window, window, archive); } },
        { "about", [&] { new AboutModal (window, archive); } },
        { "update",
          [&] {
              new CheckForUpdatesModal (window, archive, { "https://example.org", "2.0" });
          } },
        { "pedals", [&] { new moduleselect (*window, window, archive, jEngineGUI::stomps, true, -1); } },
        { "modules", [&] { new moduleselect (*window, window, archive, -1, true, -1); } },
        { "picture", [&] { getPanel (pedal).customizeBackgroundImage (true, true); } },
        { "midi", [&] { new midimapping (pedal, engine, window, nullptr, "LEVEL", "LEVEL", 0); } },
        { "schematic", [&] { getPanel (pedal).openTweakUI(); } },
        { "name", [&] { new act_description_entry (window, window, archive); } },
        { "profile", [&] { new input_act_reset_ir (window, window, archive); } },
        { "progress", [&] { new profilingprogress (window, engine, true); } },
        { "input", [&] { new mixerio_forced (window, engine, true, false); } },
        { "output", [&] { new mixerio_forced (window, engine, false, false); } },
        { "modeler", [&] { new mixerio_forced (window, engine, true, true); } },
        { "hidden plug-ins", [&] { showDoNotUseListEditor (window, archive); } },
        { "file", [&] { new jcontrolfileselector_expanded ("presets", "*", window, nullptr, archive); } },
        { "wizard", [&] { new wizard_actprofiler_v3_start (*cloner, window); } },
        { "circuit", [&] { new rtgui_generic (window, nullptr, archive, "id", "Yes", "No", "Cancel"); } },
    };
    for (const auto& [name, openIt] : dialogs)
    {
        openIt();
        // Some dialogs may need a few turns of the message loop before they are in place and laid
        // out.
        wait (200);
        auto* const dialog = findDialog();
        ASSERT_NE (dialog, nullptr) << name;
        // Everything visible beside the dialog on its cover is measured too, such as buttons
        // outside its frame. Their bounds are relative to the cover, so the comparison relies on
        // the cover starting at the editor's upper left corner.
        for (const auto* const part : dialog->getParentComponent()->getChildren())
            EXPECT_TRUE (!part->isVisible() || editor->getLocalBounds().contains (part->getBoundsInParent())) << name;
        // With LOOK set to the absolute path of a folder, each dialog is also saved there as a
        // picture, for example "about.png". Without it nothing is written.
        if (const auto* const folder = getenv ("LOOK"))
        {
            const auto picture = juce::File (folder).getChildFile (juce::String (name) + ".png");
            picture.deleteFile(); // the stream would add to it
            juce::FileOutputStream file (picture);
            juce::PNGImageFormat().writeImageToStream (editor->createComponentSnapshot (editor->getLocalBounds()),
                                                       file);
        }
        // The search starts at the dialog's parent, because the closing button may lie beside the
        // dialog and not in it.
        auto* const wayOut = findComponent<juce::Button> ([] (auto& button) // the last one that leads no further
                                                          { return button.getButtonText() != "Continue..."; },
                                                          dialog->getParentComponent());
        ASSERT_NE (wayOut, nullptr) << name;
        mouse.moveTo (*wayOut);
        mouse.press();
        // Pressed on the button but released 100 pixels above it: that must not count as a click.
        mouse.moveBy (0, -100); // the hand thinks better of it
        mouse.release();
        // Sent to the window itself, as the system would. Neither key may close a dialog.
        for (const int key : { juce::KeyPress::escapeKey, juce::KeyPress::returnKey })
            editor->getPeer()->handleKeyPress (key, 0);
        // A close that was merely posted gets the time to happen, so that the check below would
        // notice it.
        wait (20);
        // Compares with the same pointer: the dialog must have stayed, and not been replaced by
        // another.
        ASSERT_EQ (findDialog(), dialog) << name;
        mouse.click (*wayOut);
        // The editor has to be clear again before the next row, or findDialog() could return this
        // dialog in place of the new one.
        EXPECT_TRUE (waitUntil ([this] { return findDialog() == nullptr; })) << name;
    }
}
