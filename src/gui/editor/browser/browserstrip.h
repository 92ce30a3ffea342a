#pragma once

#include "gui/editor/browser/browsersetup.h"
#include "gui/framework/controls/fields/jtexteditor.h"
#include "gui/framework/skin/jcontrolpanel.h"

class bankwithpresetspanel;

/** The row of a bank or preset: a name, and the buttons of its skin. A slow second click on the name opens it for
    writing.

    Rows come and go as the list scrolls and changes, also when their owner hears something. So they tell it last. */
class BrowserStrip : public jControlPanel, protected juce::MultiTimer, private juce::TextEditor::Listener
{
public:
    /** Lets the player write the name, unless it can't be changed. */
    void startRename();
    /** Takes over what is being written. */
    void commitRename();
    /** Keeps the old name. */
    void cancelRename();
    /** Must not go while it scrolls out of view. */
    virtual bool isInUse() const { return editor != nullptr; }

    void mouseEnter (const juce::MouseEvent&) override { hoverChanged(); }
    void mouseExit (const juce::MouseEvent&) override { hoverChanged(); }
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void handleCommandMessage (int commandId) override;
    juce::var ask (const juce::String& name, const juce::var& value1, const juce::var& value2,
                   const juce::var& value3) override;

protected:
    BrowserStrip (const BrowserSetup& setup, bankwithpresetspanel& owner, const juce::String& skin,
                  const juce::String& nameControl, int width);

    /** Whoever opened the browser hears what the skin says and nobody here understands. He may close the browser. */
    void tellPicker (const juce::String& name, const juce::var& value1, const juce::var& value2 = {},
                     const juce::var& value3 = {});
    void showName (const juce::String& newName, float alpha = 1.0f);
    void timerCallback (int timerId) override;
    bool isHovered() const { return isMouseOver (true); }
    /** Points to the right while the row is folded, and down to what belongs to it. */
    void turnArrow (bool isUnfolded);
    bool isOnName (juce::Point<int> place) const;
    void paintHover (juce::Graphics&) const;

    virtual void hoverChanged() { repaint(); }
    virtual bool isNameWritable() const = 0;
    /** Whether a slow second click there is one for the name. */
    virtual bool isForName (juce::Point<int>) const { return true; }
    virtual void nameWritten (const juce::String& name) = 0;
    virtual void doubleClicked() = 0;

    enum Timers
    {
        renameTimer = 1,
        dragTimer = 2
    };

    const BrowserSetup& setup;
    bankwithpresetspanel& owner;
    bool isPressForName = false; ///< it closes the name or is about to open it

private:
    void textEditorReturnKeyPressed (juce::TextEditor&) override { commitRename(); }
    void textEditorEscapeKeyPressed (juce::TextEditor&) override { cancelRename(); }

    void closeEditor();

    jControl* nameLabel = nullptr;
    juce::String shownName;
    std::unique_ptr<jTextEditor> editor, closedEditor; ///< the second is still in its own key press
    juce::int64 lastPress = 0;                         ///< milliseconds
};
