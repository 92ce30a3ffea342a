#pragma once

#include "gui/editor/module/jmodulegui.h"

class editorProxyPseudoModal;

/** The face of a module that plays a plug-in of another maker. Its skin has a control that chooses the plug-in ("LOAD")
    and one that opens the plug-in's own window ("GUI"). */
class jModuleGUI3rdParty : public jModuleGUI
{
public:
    using jModuleGUI::jModuleGUI;
    ~jModuleGUI3rdParty() override;

    /** Puts another plug-in into the module, by its description's identifier, and opens its window soon after; an empty
        text only takes out the one that is there. */
    void choosePlugin (const juce::String& identifier);
    /** Opens the plug-in's window. One that is open already closes, or stays if it shall only open. */
    void showPluginWindow (bool openOnly);

    void say (const juce::String& name, const juce::var& value1, const juce::var& value2,
              const juce::var& value3) override;
    juce::var ask (const juce::String& name, const juce::var& value1, const juce::var& value2,
                   const juce::var& value3) override;

private:
    static constexpr int openingWindow = 2; ///< a timer

    void showPluginMenu();
    void timerCallback (int timerId) override;

    SafePointer<editorProxyPseudoModal> window;
};
