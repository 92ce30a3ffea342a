/*
 * Puts a plug-in's editor into a desktop window and keeps the two in step. Moves of the window are
 * written to the module's state, and a new size of the editor refits the window. A timer looks
 * four times a second whether the editor has been deleted from outside, and closes the window if
 * so.
 */
#include "gui/editor/module/pluginwindow.h"

#include "engine/modules/jcmodule.h"

editorProxyPseudoModal::editorProxyPseudoModal (juce::Component& editorToShow, const juce::String& title,
                                                const jSimpleArchive* archive, bool isAlwaysOnTop, jcModule& m)
    : jpseudomodaldialog (nullptr, nullptr, archive, title, {}, isAlwaysOnTop), editor (&editorToShow),
      desktopWindow (getTopLevelComponent()), module (&m)
{
    editor->setTopLeftPosition (0, 0);
    addAndMakeVisible (editor);
    fitToContent (true, false);
    setVisible (true);

    // The screen that it stood on may be gone, or smaller.
    if (const auto x = m.getParameter ("gui_x"), y = m.getParameter ("gui_y"); !x.isVoid() && !y.isVoid())
        desktopWindow->setTopLeftPosition (x, y);
    keepOnScreen();

    startTimer (250);
    // Listening starts last, so the placing above isn't recorded as a move by the player.
    desktopWindow->addComponentListener (this);
    editor->addComponentListener (this);
}

editorProxyPseudoModal::~editorProxyPseudoModal()
{
    if (desktopWindow != nullptr)
        desktopWindow->removeComponentListener (this);
    // Null if the plug-in has already deleted its editor; otherwise it is deleted here.
    if (editor == nullptr)
        return;
    editor->removeComponentListener (this);
    delete editor.getComponent();
}

/** All of it, or its upper end, where it can be moved and closed. */
void editorProxyPseudoModal::keepOnScreen()
{
    const auto window = desktopWindow->getBounds();
    if (const auto* const display = juce::Desktop::getInstance().getDisplays().getDisplayForRect (window))
    {
        const auto area = display->userArea;
        // On an area from 0 to 1920, a window 800 wide at 1500 moves to 1120. One that is 2000
        // wide would get -80, and the outer max makes it 0, so the left and upper edges win.
        desktopWindow->setTopLeftPosition (
            std::max (area.getX(), std::min (window.getX(), area.getRight() - window.getWidth())),
            std::max (area.getY(), std::min (window.getY(), area.getBottom() - window.getHeight())));
    }
}

void editorProxyPseudoModal::moduleIsLeaving()
{
    if (juce::MessageManager::existsAndIsCurrentThread())
        return closeDone();
    // Cleared before the close is queued, so a move in the meantime no longer writes to the
    // module.
    module = nullptr;
    closeAsync ({});
}

void editorProxyPseudoModal::forgetPosition (jcModule& module)
{
    module.removeStatePropertiesMatching ("gui_x");
    module.removeStatePropertiesMatching ("gui_y");
}

void editorProxyPseudoModal::timerCallback()
{
    if (editor == nullptr)
        closeDone();
}

void editorProxyPseudoModal::componentMovedOrResized (juce::Component& component, bool wasMoved, bool wasResized)
{
    if (&component == desktopWindow && wasMoved && module != nullptr)
    {
        module->setStateProperty ("gui_x", component.getX());
        module->setStateProperty ("gui_y", component.getY());
    }
    else if (&component == editor && wasResized)
    {
        fitToContent (true, false); // and the window follows
        keepOnScreen();
    }
}
