/*
 * Runs the row of a bank or preset: it loads the row's skin, shows the name and turns presses into
 * renaming. A slow second press starts a timer, and when that ends a text editor takes the place
 * of the label. Return or another press on the row commits the text, escape drops it. Both ways
 * out pass through closeEditor(), which keeps the editor alive until a posted message destroys it.
 * Derived rows decide whether a name can be written and what becomes of a new one.
 */
#include "gui/editor/browser/browserstrip.h"

#include "gui/editor/browser/bankbackgroundpanel.h"
#include "gui/editor/browser/bankwithpresetspanel.h"
#include "gui/framework/controls/displays/jcontroltextlabel.h"
#include "storage/simplearchive.h"

namespace
{
constexpr int focusCommand = 1, lastFocusCommand = 2, tidyCommand = 3;

// A second click that is too late for a double click, and not later than this, is one on the name.
constexpr int doubleClickMs = 400, slowClickMs = doubleClickMs * 3 / 2, latestClickMs = 2000;
} // namespace

BrowserStrip::BrowserStrip (const BrowserSetup& s, bankwithpresetspanel& o, const juce::String& skin,
                            const juce::String& nameControl, int width)
    : jControlPanel (s.host, &s.skins), setup (s), owner (o)
{
    loadFromXml (s.skins, skin);
    nameLabel = findControl (nameControl);
    setSize (width, s.scaled (30));
    for (auto* const control : getControls())
        control->addMouseListener (this, false); // the row is lit while the mouse is on its buttons
}

void BrowserStrip::showName (const juce::String& newName, float alpha)
{
    shownName = newName;
    if (nameLabel == nullptr)
        return;
    nameLabel->setValue (nameLabel->getMapName(), shownName);
    nameLabel->setAlpha (alpha);
}

void BrowserStrip::turnArrow (bool isUnfolded)
{
    auto* const arrow = findControl ("unfold");
    if (arrow == nullptr)
        return;
    arrow->setValue ("unfold", (int) isUnfolded);
    const auto centre = arrow->getBoundsInParent().toFloat().getCentre();
    // A turn of -90 degrees makes the downward arrow point right. The pivot is the arrow's centre
    // in the parent; without it the arrow would swing away from its place.
    arrow->setTransform (
        isUnfolded ? juce::AffineTransform()
                   : juce::AffineTransform::rotation (-juce::MathConstants<float>::halfPi, centre.x, centre.y));
}

juce::var BrowserStrip::ask (const juce::String& question, const juce::var& value1, const juce::var& value2,
                             const juce::var& value3)
{
    return question == "jControl" && setup.picker != nullptr ? setup.picker->ask (question, value1, value2, value3)
                                                             : juce::var();
}

void BrowserStrip::tellPicker (const juce::String& name, const juce::var& value1, const juce::var& value2,
                               const juce::var& value3)
{
    if (setup.picker != nullptr)
        setup.picker->say (name, value1, value2, value3);
}

void BrowserStrip::paintHover (juce::Graphics& g) const
{
    g.setColour (browsercolours::accent);
    // The inset is half of the line's 1.3, so the whole outline stays inside the row.
    g.drawRoundedRectangle (getLocalBounds().toFloat().reduced (0.65f), 2.0f, 1.3f);
}

/** The label is wider than most names. */
bool BrowserStrip::isOnName (juce::Point<int> place) const
{
    // The cast gives null both for a missing label and for a control of another kind; then no
    // place counts as the name.
    const auto* const label = dynamic_cast<const jControlTextLabel*> (nameLabel);
    return label != nullptr && juce::Rectangle (label->getX(), 0, label->getTextWidth(), getHeight()).contains (place);
}

// The mouse
void BrowserStrip::mouseDown (const juce::MouseEvent& event)
{
    // The constructor made the row listen to its buttons, so their presses arrive here too.
    if (event.eventComponent != this)
        return;
    // The exchange stores this press and returns the one before. With limits of 600 and 2000 ms, a
    // press 900 ms after the last one is for the name, one after 300 ms isn't. The first press is
    // measured from 0, so its pause is far too long.
    const auto now = event.eventTime.toMilliseconds(), pause = now - std::exchange (lastPress, now);
    const bool isSlowSecond =
        isNameWritable() && isForName (event.getPosition()) && pause >= slowClickMs && pause <= latestClickMs;
    isPressForName = editor != nullptr || isSlowSecond;
    if (editor != nullptr)
        commitRename();
    else if (isSlowSecond)
        startTimer (renameTimer, slowClickMs);
}

void BrowserStrip::mouseDoubleClick (const juce::MouseEvent& event)
{
    if (event.eventComponent != this)
        return;
    // An earlier slow press may have started the rename timer, which would open the editor after
    // the double click has acted.
    stopTimer (renameTimer);
    stopTimer (dragTimer);
    cancelRename();
    doubleClicked();
}

void BrowserStrip::timerCallback (int timerId)
{
    // A MultiTimer repeats until it is stopped, so this makes each timer fire once.
    stopTimer (timerId);
    if (timerId == renameTimer)
        startRename();
}

// The name
void BrowserStrip::startRename()
{
    owner.getList().keepWritten();
    if (!isNameWritable() || nameLabel == nullptr)
        return;

    nameLabel->setVisible (false);
    editor = std::make_unique<jTextEditor>();
    // With a row of 30 and a label of 20, the editor is 24 high and starts at 3.
    const int height = nameLabel->getHeight() + 4;
    editor->setBounds (nameLabel->getX(), (getHeight() - height) / 2, setup.scaled (350), height);
    editor->setFont (14.0f * (float) setup.scale);
    editor->setColour (juce::TextEditor::focusedOutlineColourId, browsercolours::accent.withAlpha ((juce::uint8) 0x11));
    editor->setColour (juce::TextEditor::textColourId, browsercolours::accent);
    editor->setText (shownName, false);
    editor->selectAll();
    editor->addListener (this);
    addAndMakeVisible (*editor);
    postCommandMessage (focusCommand);
}

// An editor that isn't showing yet gets one more try through lastFocusCommand. That one posts
// nothing further, so the messages come to an end.
void BrowserStrip::handleCommandMessage (int commandId)
{
    if (commandId == tidyCommand)
        closedEditor = nullptr;
    else if (editor != nullptr && editor->isShowing())
    {
        editor->setWantsKeyboardFocus (true);
        editor->grabKeyboardFocus();
    }
    else if (commandId == focusCommand) // the list is still being built
        postCommandMessage (lastFocusCommand);
}

void BrowserStrip::commitRename()
{
    if (editor == nullptr)
        return;
    // Read before closeEditor() moves the editor away. nameWritten() comes last, because the row
    // may be gone once its owner has heard the name.
    const auto written = editor->getText();
    closeEditor();
    if (written != shownName)
        nameWritten (written);
}

void BrowserStrip::cancelRename()
{
    if (editor != nullptr)
        closeEditor();
}

void BrowserStrip::closeEditor()
{
    editor->removeListener (this);
    editor->setVisible (false);
    // Return and escape arrive from inside the editor's own key handling, so destroying it here
    // would pull it away under its running code. tidyCommand does that once the call has returned.
    closedEditor = std::move (editor);
    nameLabel->setVisible (true);
    postCommandMessage (tidyCommand);
}
