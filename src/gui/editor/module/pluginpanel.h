#pragma once

#include "gui/editor/module/jmodulegui.h"

class editorProxyPseudoModal;

/** The face of a module that plays a plug-in of another maker. Its skin has a control that chooses the plug-in ("LOAD")
    and one that opens the plug-in's own window ("GUI"). */
class jModuleGUI3rdParty : public jModuleGUI
{
public:
    jModuleGUI3rdParty (jcModule&, jcEngine&, jEngineGUI&, moduleviewkind, juce::Component* parent);
    ~jModuleGUI3rdParty() override;

    /** Opens the plug-in's window. One that is open already closes, or stays if it shall only open. */
    void showPluginWindow (bool openOnly);

    void say (const juce::String& name, const juce::var& value1, const juce::var& value2,
              const juce::var& value3) override;
    juce::var ask (const juce::String& name, const juce::var& value1, const juce::var& value2,
                   const juce::var& value3) override;

private:
    void showPluginMenu();

    SafePointer<editorProxyPseudoModal> window;
};
