#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

class jcModule;

/** A window on the desktop with the editor of a hosted plug-in. It grows and shrinks with the editor, and the module
    remembers where it stood. When the module deletes the editor, because the plug-in goes, the window closes. */
class editorProxyPseudoModal : public jpseudomodaldialog, private juce::Timer, private juce::ComponentListener
{
public:
    /** Owns the editor from now on. Whoever frees the module says so first. */
    editorProxyPseudoModal (juce::Component& editor, const juce::String& title, const jSimpleArchive* archive,
                            bool isAlwaysOnTop, jcModule& module);
    ~editorProxyPseudoModal() override;

    /** Closes the window; when another thread calls, which holds the message thread meanwhile, as soon as that is free.
        Many plug-ins have a message loop of their own, which runs on our message thread: their editor waits for it when
        it goes. */
    void moduleIsLeaving();

    static void forgetPosition (jcModule& module);

private:
    void keepOnScreen();
    void timerCallback() override;
    void componentMovedOrResized (juce::Component&, bool wasMoved, bool wasResized) override;

    SafePointer<juce::Component> editor, desktopWindow;
    jcModule* module; ///< null once it has left

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (editorProxyPseudoModal)
};
