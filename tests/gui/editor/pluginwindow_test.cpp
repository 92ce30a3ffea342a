// A module that plays a plug-in of another maker, and the plug-in's own window.

#include "gui/editor/editorfixture.h"
#include "gui/editor/module/pluginpanel.h"
#include "gui/editor/module/pluginwindow.h"

namespace
{
/** Plays nothing, but has a plug-in's window. */
class HostModule : public jcModule
{
public:
    // The base class takes an archive and a uuid, so both are borrowed from "Fork [1]", a module
    // the catalogue knows.
    explicit HostModule (jcEngine& player)
        : jcModule (player, moduleCatalogue::getInstance().openModuleArchive (uuid(), &player.getArchive()),
                    juce::ValueTree ("module"), {}, uuid(), 0, jEngineGUI::stomps, false)
    {
    }

    bool hostsPlugin() const override { return true; }
    juce::String getPluginName() const override { return "Moonstone"; }
    // Hands out a plain component made with new and keeps only a safe pointer to it. Nothing in
    // this class deletes it, so that is left to whoever takes it.
    juce::Component* createPluginEditor() override
    {
        auto* const editor = new juce::Component (getPluginName());
        editor->setSize (300, 200);
        plugin = editor;
        return editor;
    }

    // Turns null by itself when the component is deleted, which is how the test sees that the
    // plug-in's editor is gone.
    juce::Component::SafePointer<juce::Component> plugin;

private:
    static juce::String uuid() { return moduleCatalogue::getInstance().getUuidByName ("Fork [1]"); }
};

class PluginWindow : public EditorFixture
{
};
} // namespace

TEST_F (PluginWindow, OpensWhereItStoodGrowsAndGoesWithThePlugin)
{
    open();
    HostModule module (getEngine());
    const auto panel = jModuleGUI::create (module, getEngine(), *editor, ModuleViewKind::pedal);
    EXPECT_EQ (panel->ask ("jControl", "plugin_name", {}, {}), juce::var ("Moonstone"));
    EXPECT_TRUE (panel->ask ("cpuusage", {}, {}, {}).isVoid());

    const auto toggle = [&] { panel->say ("jControl", "Gui", {}, {}); };
    // Climbs from the plug-in's component to its window, so it may be called only while
    // module.plugin isn't null.
    const auto getWindow = [&] { return module.plugin->getTopLevelComponent(); };
    toggle();
    ASSERT_NE (module.plugin, nullptr);
    EXPECT_EQ (getWindow()->getName(), "Corvane hosting \"Moonstone\"");

    // The component grows from 300 by 200 to 400 by 250, so the window must grow by the same 100
    // and 50, whatever its frame takes.
    const auto before = getWindow()->getBounds();
    module.plugin->setSize (400, 250);
    EXPECT_EQ (getWindow()->getWidth(), before.getWidth() + 100);
    EXPECT_EQ (getWindow()->getHeight(), before.getHeight() + 50);

    // The place is set by hand, then the window is closed and opened again. The second toggle has
    // to make a new component, since the first one deleted the old.
    getWindow()->setTopLeftPosition (100, 60);
    toggle();
    EXPECT_EQ (module.plugin, nullptr);
    toggle();
    EXPECT_EQ (getWindow()->getPosition(), juce::Point (100, 60));

    // Another plug-in: its window opens by itself, where windows open at first.
    delete module.plugin.getComponent(); // as the module does before the last one goes
    dynamic_cast<jModuleGUI3rdParty&> (*panel).choosePlugin ("another");
    EXPECT_TRUE (waitUntil ([&] { return module.plugin != nullptr; }));
    EXPECT_NE (getWindow()->getPosition(), juce::Point (100, 60));

    // Whatever its height, it can be closed on the screen that is there.
    const auto screen = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay()->userArea;
    // The window's top stands 100 pixels above the bottom of the usable area before each resize,
    // so even the height of 400 would reach below the screen if the window stayed there.
    for (const int height : { 400, screen.getHeight() - 50, 3000 })
    {
        getWindow()->setTopLeftPosition (500, screen.getBottom() - 100);
        module.plugin->setSize (300, height);
        EXPECT_TRUE (screen.contains (findButton ("Close")->getScreenBounds())) << height;
        // Being on the screen isn't enough: a tall plug-in must not cover the button either.
        EXPECT_FALSE (module.plugin->getScreenBounds().intersects (findButton ("Close")->getScreenBounds())) << height;
        EXPECT_GE (getWindow()->getY(), screen.getY()) << height;
    }

    delete module.plugin.getComponent();
    EXPECT_TRUE (
        waitUntil ([] { return findComponent<editorProxyPseudoModal> ([] (auto&) { return true; }) == nullptr; }));
}
