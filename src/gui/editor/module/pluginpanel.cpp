#include "gui/editor/module/pluginpanel.h"

#include "engine/core/optionstore.h"
#include "engine/modules/jcmodule.h"
#include "gui/editor/module/pluginwindow.h"

jModuleGUI3rdParty::jModuleGUI3rdParty (jcModule& m, jcEngine& e, jEngineGUI& owner, moduleviewkind kind,
                                        juce::Component* parent)
    : jModuleGUI (m, e, owner, kind, parent)
{
}

jModuleGUI3rdParty::~jModuleGUI3rdParty()
{
    if (window != nullptr)
        window->closeDone();
}

void jModuleGUI3rdParty::say (const juce::String& name, const juce::var& value1, const juce::var& value2,
                              const juce::var& value3)
{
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
    constexpr int removePlugin = -2;
    juce::PopupMenu menu;
    if (const auto plugin = getModule().getPluginName(); plugin.isNotEmpty())
        menu.addItem (removePlugin, "Remove " + plugin.quoted());
    openMenu (menu, {},
              [this] (int id)
              {
                  if (id == removePlugin)
                      choosePlugin ({});
              });
}

void jModuleGUI3rdParty::choosePlugin (const juce::String& identifier)
{
    editorProxyPseudoModal::forgetPosition (getModule()); // it was the last plug-in's
    getModule().setParameter ("LOAD", identifier);
    if (identifier.isNotEmpty())
        startTimer (openingWindow, 500);
}

void jModuleGUI3rdParty::timerCallback (int timerId)
{
    if (timerId != openingWindow)
        return jModuleGUI::timerCallback (timerId);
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
    if (auto* const plugin = getModule().createPluginEditor())
        window = new editorProxyPseudoModal (*plugin, "Corvane hosting " + plugin->getName().quoted(), getArchive(),
                                             getAlwaysOnTopPlugins(), getModule());
}
