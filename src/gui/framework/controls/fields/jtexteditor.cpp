/*
 * A text editor that, when the option is on, moves into a desktop window of its own while the
 * player writes and goes back to its parent when it loses the keyboard. The field home is set from
 * the start of the lift until the return, while isLifted is true only once the lift is complete.
 */
#include "gui/framework/controls/fields/jtexteditor.h"

#include "engine/core/optionstore.h"

#include <cmath>
#include <utility>

jTextEditor::jTextEditor() : retainsFocus (getRetainTextEditorFocus())
{
    // Until a click lifts it, the editor does not ask for the keyboard.
    if (retainsFocus)
        setWantsKeyboardFocus (false);
}

jTextEditor::~jTextEditor()
{
    if (home != nullptr)
        home->removeComponentListener (this);
}

void jTextEditor::mouseDown (const juce::MouseEvent& event)
{
    TextEditor::mouseDown (event);
    if (!retainsFocus || home != nullptr)
        return;
    liftToDesktop();
    setWantsKeyboardFocus (true);
    grabKeyboardFocus();
}

void jTextEditor::focusGained (FocusChangeType cause)
{
    TextEditor::focusGained (cause);
    if (retainsFocus)
        liftToDesktop();
}

void jTextEditor::focusLost (FocusChangeType cause)
{
    TextEditor::focusLost (cause);
    if (isLifted)
        returnToParent();
}

void jTextEditor::liftToDesktop()
{
    auto* parent = getParentComponent();
    // Grabbing the keyboard below leads back here through focusGained(), and home stops the second
    // lift. A width of 0 would spoil the division for the scale.
    if (home != nullptr || parent == nullptr || getWidth() < 1)
        return;
    home = parent;
    home->addComponentListener (this);
    homeBounds = getBounds();
    homeFont = getFont();
    // An editor 200 wide that covers 300 on the screen gives 1.5. Its own window lacks the
    // parent's scaling, so size and font grow by that factor.
    homeScale = (float) getScreenBounds().getWidth() / (float) getWidth();

    addToDesktop (juce::ComponentPeer::windowIsTemporary);
    if (std::abs (homeScale - 1.0f) > 0.01f)
    {
        setSize (juce::roundToInt ((float) homeBounds.getWidth() * homeScale),
                 juce::roundToInt ((float) homeBounds.getHeight() * homeScale));
        applyFontToAllText (homeFont.withHeight (homeFont.getHeight() * homeScale));
    }
    setAlwaysOnTop (true);
    grabKeyboardFocus();
    isLifted = true; // not before: on its way the editor loses the keyboard and gets it again
}

void jTextEditor::returnToParent()
{
    // Cleared first, so that losing the keyboard during the move does not start a second return.
    isLifted = false;
    auto* parent = std::exchange (home, nullptr);
    parent->removeComponentListener (this);
    setAlwaysOnTop (false);
    // Adding the editor to a parent also takes it off the desktop.
    parent->addAndMakeVisible (this);
    setBounds (homeBounds);
    if (std::abs (homeScale - 1.0f) > 0.01f)
        applyFontToAllText (homeFont);
    setWantsKeyboardFocus (false);
}

void jTextEditor::componentBeingDeleted (juce::Component&)
{
    // Nobody else knows a child that has left its parent.
    home = nullptr;
    delete this;
}
