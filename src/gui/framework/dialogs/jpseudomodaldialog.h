#pragma once

#include "circuit/genericlistener.h"

#include <juce_gui_basics/juce_gui_basics.h>
#include <memory>
#include <vector>

class DialogButtonBar;
class jInvisibleComponent;
class jpseudomodaldialogtitlebar;
class jSimpleArchive;

/** The base of every dialog. It lies inside the window, over an overlay that dims the rest and closes the dialog when
   it is clicked; timers and meters behind it go on. Only without a host does it open a small window of its own.

    Make it with new: it is visible at once, belongs to its overlay from then on, and deletes itself when it closes.
   What the player chose reaches the listener by say(). Message thread only, but for closeAsync(). */
class jpseudomodaldialog : public juce::Component, private juce::FocusChangeListener
{
public:
    struct Button
    {
        juce::String label; ///< an empty one makes no button
        juce::String result;
    };
    using Buttons = std::vector<Button>;

    /** The title bar stands above the dialog, the buttons below it; without a first label there is one button "Close".
       The archive gives the scale; null stands for the shared one. A button tells the listener ("jControl", its result)
       and closes; "Close", a single button and a click beside the dialog say "Done". A result "persist:MESSAGE" says
       the message and leaves the dialog open. */
    jpseudomodaldialog (juce::Component* host, genericlistener* listener, const jSimpleArchive* archive,
                        const juce::String& title, const Buttons& choices = {}, bool isAlwaysOnTop = false);
    ~jpseudomodaldialog() override;

    /** Tells the listener, unless the result is empty, and closes. The dialog is gone when this returns. */
    void closeWithResult (const juce::String& result, const juce::var& value1 = {}, const juce::var& value2 = {},
                          const juce::var& value3 = {});
    /** Tells the listener and stays open. */
    void tellListener (const juce::String& result, const juce::var& value1 = {}, const juce::var& value2 = {},
                       const juce::var& value3 = {});

    /** Gives the dialog the size of its visible children, with the same margin on all sides, and centres it. */
    void fitToContent (bool clearColours, bool scaleChildren);
    /** Multiplies the children's bounds by the GUI scale, once unless forced. */
    void applyGuiScaleToChildren (bool isForced = false);
    /** What is larger than its host is drawn smaller, or nobody would reach the buttons. */
    void centreInParent (int width, int height);
    juce::Rectangle<int> getParentArea() const;
    int getParentHeight() const;
    /** How high a list may be, which could be as long as it likes, so that the title and the buttons have room, too. */
    int getRoomForList() const;

    void setTitle (const juce::String& title);
    void setTitleBarAndButtonsHidden (bool hidesTitleBar, bool hidesButtons);
    /** A dialog that isn't deleted is only hidden, belongs to its maker, and can be shown again. */
    void setDeleteOnClose (bool shouldDelete);
    void disableDimming();
    /** Shows the dialog again and lets everything in it refresh itself (command message 252525). */
    void reshowAndRefresh();

    virtual void beforeClose (const juce::String& /*result*/, const juce::var&, const juce::var&, const juce::var&) {}
    virtual void afterClose (const juce::String& /*result*/, const juce::var&, const juce::var&, const juce::var&) {}
    virtual void showOverlay();
    /** Closes with "Done". */
    virtual void closeDone();
    virtual void beforeAsyncClose() {}
    /** Closes as soon as the message thread gets to it; an empty result is "Done". Callable from any thread. */
    virtual void closeAsync (const juce::String& result);

    bool keyPressed (const juce::KeyPress&) override { return true; } ///< nothing behind the dialog hears a key
    /** Whoever overrides these calls them, too: they place the title bar and the buttons. */
    void resized() override;
    void moved() override;
    void handleCommandMessage (int commandId) override;

private:
    class ownwindow;
    friend class DialogButtonBar;
    friend class jInvisibleComponent;

    void choose (const Button& chosen, bool isOnlyOne);
    void placeBars();
    void shrinkIntoHost();
    void hostIsGone();
    bool liesBehind (const juce::Component* focused) const;
    void globalFocusChanged (juce::Component* focused) override;

    genericlistener* const toldListener;
    juce::Component::SafePointer<juce::Component> dimmedHost;
    std::unique_ptr<ownwindow> ownWindow; ///< only without a host
    float barScale = 1.0f;                ///< of the title bar and the buttons
    bool isDeletedOnClose = true;
    bool isOpen = false;
    bool isScaled = false;

    juce::CriticalSection resultLock;
    juce::String postedResult;

    // The overlay is the parent of the other three, yet the dialog owns it: what closes the dialog removes them all.
    std::unique_ptr<jInvisibleComponent> overlay;
    std::unique_ptr<jpseudomodaldialogtitlebar> titleBar;
    std::unique_ptr<DialogButtonBar> buttonBar;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jpseudomodaldialog)
};

/** True while a dialog is open, or closed but kept to be shown again. Callable from any thread. */
bool isAnyPseudoModalDialogOpen();
/** Hides all dialogs for a while. */
void setPseudoModalOverlaysVisible (bool shouldBeVisible);

/** Gives a component the size of its children plus a margin; a negative margin keeps the one that is there. */
void fitComponentToChildren (juce::Component& component, int margin, int leastWidth, int leastHeight, bool visibleOnly,
                             bool keepPositions);
