/*
 * Connects the controls of a hosting module's skin with the plug-in inside. Messages named
 * "jControl" arrive in say(), which opens the plug-in menu or toggles the window; ask() answers
 * what the skin wants to display. A choice in the menu goes through choosePlugin() to the module's
 * "LOAD" parameter, and a timer opens the window shortly after. The window is held by a
 * SafePointer, so it may close by itself and the next request simply makes a new one.
 */
#include "gui/editor/module/pluginpanel.h"

#include "engine/core/optionstore.h"
#include "engine/hosting/jknownpluginlist.h"
#include "engine/modules/jcmodule.h"
#include "gui/editor/module/pluginwindow.h"
#include "gui/editor/plugins/editdonotuselist.h"
#include "gui/editor/plugins/pluginmenu.h"
#include "gui/editor/plugins/scanforplugins.h"
#include "gui/editor/window/jenginegui.h"
#include "gui/framework/control/guiscale.h"

// The window has a pointer to the module and can outlive this panel, so it must hear of the end
// first.
jModuleGUI3rdParty::~jModuleGUI3rdParty()
{
    if (window != nullptr)
        window->moduleIsLeaving();
}

void jModuleGUI3rdParty::say (const juce::String& name, const juce::var& value1, const juce::var& value2,
                              const juce::var& value3)
{
    // Stays empty for other messages, which then fall through to the base class.
    const auto control = name == "jControl" ? value1.toString() : juce::String();
    if (control.equalsIgnoreCase ("LOAD"))
        showPluginMenu();
    else if (control.equalsIgnoreCase ("GUI"))
        showPluginWindow (false);
    else
        jModuleGUI::say (name, value1, value2, value3);
}

juce::var jModuleGUI3rdParty::ask (const juce::String& name, const juce::var& value1, const juce::var&,
                                   const juce::var&)
{
    if (name != "jControl")
        return {};
    const auto control = value1.toString();
    return control.equalsIgnoreCase ("PLUGIN_NAME") ? juce::var (getModule().getPluginName())
                                                    : getModule().getParameter (control);
}

void jModuleGUI3rdParty::showPluginMenu()
{
    enum Lines
    {
        scan = -1,
        removePlugin = -2,
        manage = -4
    };
    juce::PopupMenu menu;
    if (const auto plugin = getModule().getPluginName(); plugin.isNotEmpty())
    {
        menu.addItem (removePlugin, "Remove " + plugin.quoted());
        menu.addSeparator();
    }
    menu.addItem (scan, "Scan system for (64 bit) VST plug-ins...");
    menu.addItem (manage, "Manage scanned plug-ins...");
    menu.addSeparator();
    buildPluginMenu (menu, getArchive());
    openMenu (menu, {},
              [this] (int id)
              {
                  if (id == scan)
                      scanForPlugins (getEditor(), "VST", loadSharedPluginList);
                  else if (id == removePlugin)
                      choosePlugin ({});
                  else if (id == manage)
                      showDoNotUseListEditor (&getEditor(), getArchive());
                  else if (const auto chosen = getChosenPluginIdentifier (id); chosen.isNotEmpty())
                      choosePlugin (chosen);
              });
}

void jModuleGUI3rdParty::choosePlugin (const juce::String& identifier)
{
    editorProxyPseudoModal::forgetPosition (getModule()); // it was the last plug-in's
    const SafePointer self (this);                        // a plug-in may ask the player something while it is loaded
    getModule().setParameter ("LOAD", identifier);
    // Nothing is left to open after a mere removal, and the panel itself may have gone during the
    // load.
    if (self != nullptr && identifier.isNotEmpty())
        startTimer (openingWindow, 500);
}

void jModuleGUI3rdParty::timerCallback (int timerId)
{
    if (timerId != openingWindow)
        return jModuleGUI::timerCallback (timerId);
    // The timer would repeat every half second. Stopping it first makes it fire once per choice.
    stopTimer (openingWindow);
    showPluginWindow (true);
}

void jModuleGUI3rdParty::showPluginWindow (bool openOnly)
{
    if (window != nullptr)
    {
        if (!openOnly)
            window->closeDone();
        return;
    }
    auto* const plugin = getModule().createPluginEditor();
    if (plugin == nullptr)
        return;
    // Must be tested first, because JUCE's generic editor is an AudioProcessorEditor too and would
    // otherwise be taken for a plug-in's own face. It follows the scaling of our GUI, the others
    // that of the host.
    if (auto* const list = dynamic_cast<juce::GenericAudioProcessorEditor*> (plugin))
    {
        setGuiScalingOfTree (*list, 1.0);
        list->setScaleFactor ((float) getGuiScaling (&getEditor()));
    }
    else if (auto* const face = dynamic_cast<juce::AudioProcessorEditor*> (plugin))
        face->setScaleFactor (getEditor().getHostScale()); // its makers have chosen its size on a plain desktop
    window = new editorProxyPseudoModal (*plugin, "Corvane hosting " + plugin->getName().quoted(), getArchive(),
                                         getAlwaysOnTopPlugins(), getModule());
}
