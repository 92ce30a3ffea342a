/*
 * Puts a dialog with its title bar and buttons on an overlay, over the host or in a window of its
 * own, and takes it through showing, layout and closing. The constructor builds the overlay, then
 * the bars, and shows them; after that the dialog gets its size through fitToContent() or
 * centreInParent(), and the bars follow. Buttons that close, direct calls and posted messages all
 * end in closeWithResult(), which runs the hooks and the listener, then deletes or hides the
 * dialog. The count of dialogs and the list of overlays are shared by all of them and kept by
 * constructor and destructor.
 */
#include "gui/framework/dialogs/jpseudomodaldialog.h"

#include "gui/framework/control/guiscale.h"
#include "gui/framework/control/secondclick.h"
#include "gui/framework/dialogs/coveredareas.h"
#include "gui/framework/dialogs/dialogbars.h"
#include "gui/framework/dialogs/dialogoverlay.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchive.h"

#include <atomic>

namespace
{
constexpr int closeCommand = 999, refreshCommand = 252525;
constexpr auto doneResult = "Done";

std::atomic<int> openDialogs{ 0 };

std::vector<juce::Component::SafePointer<juce::Component>>& getOverlays()
{
    static std::vector<juce::Component::SafePointer<juce::Component>> overlays;
    return overlays;
}

// Posts to the component and everything below it. The messages arrive later, so a handler that
// adds or removes children can't disturb this loop.
void tellAll (juce::Component& component, int command)
{
    component.postCommandMessage (command);
    for (auto* child : component.getChildren())
        tellAll (*child, command);
}

// Ensures that there is a first button with a label: no choices at all become one "Close" with an
// empty result, and a first choice without a label keeps its result but is called "Close". A later
// one without a label stays as it is.
jpseudomodaldialog::Buttons withFirstButton (jpseudomodaldialog::Buttons choices)
{
    if (choices.empty())
        choices.emplace_back();
    if (choices.front().label.isEmpty())
        choices.front().label = "Close";
    return choices;
}
} // namespace

/** The small window of a dialog that nobody hosts. */
class jpseudomodaldialog::ownwindow : public juce::DocumentWindow
{
public:
    ownwindow (jpseudomodaldialog& dialogToClose, const juce::String& title, bool isOnTop)
        : DocumentWindow (title, juce::Colours::white, 0), dialog (dialogToClose)
    {
        setTitleBarHeight (0);
        const auto* display = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay();
        // Without a display the window of 500 x 500 is centred on (250, 250), which puts its
        // corner at (0, 0).
        const auto middle = display != nullptr ? display->userArea.getCentre() : juce::Point (250, 250);
        setBounds (juce::Rectangle (500, 500).withCentre (middle));
        setVisible (true);
        setOpaque (true);
        setAlwaysOnTop (isOnTop);
    }

    void closeButtonPressed() override { dialog.closeDone(); }

    /** False where its lower end would lie below the screen. */
    bool hasRoomFor (int height) const
    {
        const auto* const display = juce::Desktop::getInstance().getDisplays().getDisplayForRect (getBounds());
        return display == nullptr || height <= display->userArea.getHeight();
    }

private:
    jpseudomodaldialog& dialog;
};

jpseudomodaldialog::jpseudomodaldialog (juce::Component* hostToUse, genericlistener* listenerToTell,
                                        const jSimpleArchive* archive, const juce::String& title,
                                        const Buttons& choices, bool isAlwaysOnTop)
    : toldListener (listenerToTell), dimmedHost (hostToUse),
      barScale ((float) (archive != nullptr ? archive->getScale() : getGuiScaling (hostToUse)))
{
    setGuiScaling (*this, hostToUse != nullptr ? getGuiScaling (hostToUse) : barScale);
    // From here on dimmedHost is either the host or our own window, and ownWindow tells which of
    // the two it is.
    if (dimmedHost == nullptr)
    {
        ownWindow = std::make_unique<ownwindow> (*this, title, isAlwaysOnTop);
        dimmedHost = ownWindow.get();
    }

    overlay = std::make_unique<jInvisibleComponent> (*this, *dimmedHost, ownWindow != nullptr);
    setGuiScaling (*overlay, getGuiScaling (this));
    getOverlays().emplace_back (overlay.get());
    ++openDialogs;

    // Both bars must exist before the dialog is first moved or resized, as placeBars() uses them
    // without asking.
    titleBar = std::make_unique<jpseudomodaldialogtitlebar> (title, ownWindow != nullptr);
    buttonBar = std::make_unique<DialogButtonBar> (*this, withFirstButton (choices));
    overlay->addAndMakeVisible (*this);
    overlay->addAndMakeVisible (*titleBar);
    overlay->addAndMakeVisible (*buttonBar);
    if (ownWindow != nullptr)
        ownWindow->setContentNonOwned (overlay.get(), true);
    setWantsKeyboardFocus (true);
    // In a constructor this is the version of this class, even where a derived class overrides it.
    showOverlay();
    juce::Desktop::getInstance().addFocusChangeListener (this);
}

jpseudomodaldialog::~jpseudomodaldialog()
{
    juce::Desktop::getInstance().removeFocusChangeListener (this);
    --openDialogs;
    // The entry is found by the overlay's address, so it has to go while the overlay still exists.
    auto& overlays = getOverlays();
    overlays.erase (std::remove (overlays.begin(), overlays.end(), overlay.get()), overlays.end());
    deleteAllChildren(); // dialogs may leave theirs to us; members of a derived class are gone already
}

// Closing
void jpseudomodaldialog::choose (const Button& chosen, bool isOnlyOne)
{
    // "persist" is looked at first, so even a single button can leave the dialog open.
    // "persist:saved" says "saved"; a result that doesn't split into exactly two parts says
    // nothing, and the dialog stays open. A colon inside quotes doesn't split.
    if (chosen.result.startsWith ("persist"))
    {
        const auto parts = juce::StringArray::fromTokens (chosen.result, ":", "\"");
        if (parts.size() == 2)
            tellListener (parts[1].trim());
    }
    else if (isOnlyOne || chosen.label.equalsIgnoreCase ("Close"))
        closeDone();
    else
        closeWithResult ("jControl", chosen.result);
}

void jpseudomodaldialog::tellListener (const juce::String& result, const juce::var& value1, const juce::var& value2,
                                       const juce::var& value3)
{
    if (toldListener != nullptr && result.isNotEmpty())
        toldListener->say (result, value1, value2, value3);
}

// Runs beforeClose(), the listener and afterClose() in this order. Each may delete the dialog or
// close it, so every step asks first whether it is still there and open. isOpen falls only after
// all three: a close from within one of them runs the whole sequence itself, and this one then
// stops.
void jpseudomodaldialog::closeWithResult (const juce::String& result, const juce::var& value1, const juce::var& value2,
                                          const juce::var& value3)
{
    const SafePointer self (this);
    const auto told = result; // it may be a member of what the toldListener deletes
    const auto isStillOpen = [&] { return self != nullptr && isOpen; };
    if (!isStillOpen())
        return;

    beforeClose (told, value1, value2, value3);
    if (isStillOpen())
        tellListener (told, value1, value2, value3);
    if (isStillOpen())
        afterClose (told, value1, value2, value3);
    if (!isStillOpen())
        return;

    isOpen = false;
    // This needs a member, so it comes before the dialog may be deleted.
    if (ownWindow == nullptr && dimmedHost != nullptr)
        catchSecondClick (*dimmedHost);
    if (isDeletedOnClose)
    {
        // No member may be touched after this.
        delete this;
        return;
    }
    // A dialog that is kept leaves its host altogether, and showOverlay() puts it back.
    unregisterOverlaySnapshotArea (*overlay);
    overlay->setVisible (false);
    if (ownWindow != nullptr)
        ownWindow->setVisible (false);
    else if (dimmedHost != nullptr)
        dimmedHost->removeChildComponent (overlay.get());
}

void jpseudomodaldialog::closeDone() { closeWithResult (doneResult); }

// The result waits in postedResult, under the lock because the caller may be on another thread. An
// empty one is turned into "Done" at once, since an empty postedResult means that nothing is
// waiting.
void jpseudomodaldialog::closeAsync (const juce::String& result)
{
    {
        const juce::ScopedLock sl (resultLock);
        postedResult = result.isEmpty() ? juce::String (doneResult) : result;
    }
    postCommandMessage (closeCommand);
}

void jpseudomodaldialog::handleCommandMessage (int commandId)
{
    if (commandId != closeCommand)
        return;

    juce::String result;
    {
        const juce::ScopedLock sl (resultLock);
        // Taking the result empties the store. After closeAsync ("a") and closeAsync ("b") in
        // quick succession, the first message closes with "b" and the second finds nothing.
        std::swap (result, postedResult);
    }
    if (result.isEmpty()) // asked twice
        return;
    // beforeAsyncClose() may delete the dialog.
    const SafePointer self (this);
    beforeAsyncClose();
    if (self != nullptr)
        closeWithResult (result);
}

// Neither the hooks nor the listener hear of this. A dialog that its maker keeps is left to him.
void jpseudomodaldialog::hostIsGone()
{
    if (isDeletedOnClose)
        delete this;
}

void jpseudomodaldialog::setDeleteOnClose (bool shouldDelete) { isDeletedOnClose = shouldDelete; }

// Showing
void jpseudomodaldialog::showOverlay()
{
    if (ownWindow != nullptr)
        ownWindow->setVisible (true);
    else if (dimmedHost != nullptr)
    {
        // The overlay has no parent here if the dialog was closed and kept.
        if (overlay->getParentComponent() != dimmedHost)
            dimmedHost->addChildComponent (*overlay);
        catchSecondClick (*dimmedHost);
    }
    isOpen = true;
    overlay->setVisible (true);
    overlay->coverWhatLiesBehind();
    // The host may not be on the screen yet, and then the dialog can't take the keyboard.
    if (isShowing())
        grabKeyboardFocus();
}

void jpseudomodaldialog::reshowAndRefresh()
{
    showOverlay();
    tellAll (*this, refreshCommand);
}

void jpseudomodaldialog::disableDimming() { overlay->setDimming (false); }
void jpseudomodaldialog::setTitle (const juce::String& title) { titleBar->setTitle (title); }

void jpseudomodaldialog::setTitleBarAndButtonsHidden (bool hidesTitleBar, bool hidesButtons)
{
    titleBar->setVisible (!hidesTitleBar);
    buttonBar->setVisible (!hidesButtons);
    placeBars();
}

// The keyboard
bool jpseudomodaldialog::liesBehind (const juce::Component* focused) const
{
    // getPeer() is there because globalFocusChanged() asks isShowing() first. The dialog takes the
    // keyboard only if its own window has it, not from another program.
    if (focused == nullptr) // or another program has the keyboard
        return getPeer()->isFocused();
    // What has the keyboard in another window is left alone.
    return focused->getTopLevelComponent() == getTopLevelComponent() &&
           computeComponentIndexPath (*focused) < computeComponentIndexPath (*overlay);
}

/** Menus and dialogs that close hand the keyboard to whatever had it before them. */
void jpseudomodaldialog::globalFocusChanged (juce::Component* focused)
{
    if (ownWindow == nullptr && isShowing() && liesBehind (focused))
        grabKeyboardFocus();
}

// Layout
void jpseudomodaldialog::resized() { placeBars(); }
void jpseudomodaldialog::moved() { placeBars(); }

// The bars are siblings of the dialog, not children, so they have to follow each of its moves. At
// scale 1 a dialog at (100, 100) of 400 x 300 has its title at y = 50, 50 high, and its buttons at
// y = 400, 60 high. If its own window is too high for the screen, the buttons take the right 120
// of the title's strip instead.
void jpseudomodaldialog::placeBars()
{
    const int above = (int) (barScale * 50), below = (int) (barScale * 60);
    juce::Rectangle title (getX(), getY() - above, getWidth(), above);
    const bool hasButtonsBelow = ownWindow == nullptr || ownWindow->hasRoomFor (above + getHeight() + below);
    buttonBar->setBounds (hasButtonsBelow ? title.withY (getBottom()).withHeight (below)
                                          : title.removeFromRight ((int) (barScale * 120)));
    // Comes last, as removeFromRight() may have made the title narrower.
    titleBar->setBounds (title);
}

juce::Rectangle<int> jpseudomodaldialog::getParentArea() const
{
    return dimmedHost != nullptr ? dimmedHost->getLocalBounds() : juce::Rectangle<int>();
}

int jpseudomodaldialog::getParentHeight() const { return getParentArea().getHeight(); }

// The list gets three quarters of the host, or less where the bars need the room. With a host 800
// high that is 600 at scale 1, but 540 at scale 2, where bars and air take 260.
int jpseudomodaldialog::getRoomForList() const
{
    constexpr int bars = 50 + 60, air = 20;
    return std::min (getParentHeight() * 3 / 4, getParentHeight() - (int) (barScale * (bars + air)));
}

void jpseudomodaldialog::centreInParent (int width, int height)
{
    // The window has nothing to centre in; the dialog only leaves room for the title bar above it.
    if (ownWindow != nullptr)
    {
        setBounds (0, (int) (barScale * 50), width, height);
        return;
    }
    // Zero or less keeps the present size, which is also what fitToContent() gets when no child is
    // visible.
    width = width > 0 ? width : getWidth();
    height = height > 0 ? height : getHeight();
    const auto area = getParentArea();
    setBounds (area.getWidth() / 2 - width / 2, area.getHeight() / 2 - height / 2, width, height);
    shrinkIntoHost();
}

// Scales first, as it measures the result. The space left of and above the children is repeated on
// the other side: a child at (20, 30) of 200 x 100 gives 20 + 220 = 240 by 30 + 130 = 160.
void jpseudomodaldialog::fitToContent (bool clearColours, bool scaleChildren)
{
    if (scaleChildren)
        applyGuiScaleToChildren();

    juce::Rectangle<int> content;
    for (const auto* child : getChildren())
        if (child->isVisible())
            content = content.getUnion (child->getBoundsInParent());
    centreInParent (std::max (0, content.getX() + content.getRight()),
                    std::max (0, content.getY() + content.getBottom()));
    overlay->repaint();

    if (clearColours) // the look and feel knows better than the maker of a plain component
        for (auto* child : getChildren())
            for (const int id : { (int) juce::Label::textColourId, (int) juce::GroupComponent::textColourId,
                                  (int) juce::GroupComponent::outlineColourId })
                child->removeColour (id);
}

// Dialog and visible bars are measured as one and get the same transform, so that they stay
// together. At scale 1 a dialog 630 high is 740 with its bars; a host 600 high has room for 592,
// so all are drawn at 0.8. getBounds() leaves the transform out, so calling this again doesn't
// shrink them further, and what fits again gets its full size back.
void jpseudomodaldialog::shrinkIntoHost()
{
    auto whole = getBounds();
    for (const auto* bar : std::initializer_list<const Component*>{ titleBar.get(), buttonBar.get() })
        if (bar->isVisible())
            whole = whole.getUnion (bar->getBounds());
    const auto room = getParentArea().reduced (4);
    const juce::RectanglePlacement smaller (juce::RectanglePlacement::centred |
                                            juce::RectanglePlacement::onlyReduceInSize);
    const auto transform = room.isEmpty() || room.contains (whole)
                               ? juce::AffineTransform()
                               : smaller.getTransformToFit (whole.toFloat(), room.toFloat());
    for (auto* part : std::initializer_list<Component*>{ this, titleBar.get(), buttonBar.get() })
        part->setTransform (transform);
}

// Only direct children get new bounds. A forced call multiplies the bounds as they are now, so it
// scales again what was scaled before; the text boxes of sliders are scaled just the first time.
void jpseudomodaldialog::applyGuiScaleToChildren (bool isForced)
{
    if (isScaled && !isForced)
        return;
    const auto factor = getGuiScaling (this);
    for (auto* child : getChildren())
    {
        // Rounds outwards, so that nothing is cut off: at 1.5 a width of 101 from x = 10 runs from
        // 15 to 166.5 and becomes 152.
        child->setBounds ((child->getBounds().toDouble() * factor).getSmallestIntegerContainer());
        setGuiScaling (*child, factor);
        if (auto* slider = dynamic_cast<juce::Slider*> (child); slider != nullptr && !isScaled)
            slider->setTextBoxStyle (slider->getTextBoxPosition(), !slider->isTextBoxEditable(),
                                     (int) (slider->getTextBoxWidth() * factor),
                                     (int) (slider->getTextBoxHeight() * factor));
    }
    isScaled = true;
}

// Everywhere
bool isAnyPseudoModalDialogOpen() { return openDialogs > 0; }

// Changes only what is seen: isOpen and the count stay. A closed dialog that is kept doesn't come
// back through this, as its overlay is out of the host or its window is hidden.
void setPseudoModalOverlaysVisible (bool shouldBeVisible)
{
    for (const auto& overlay : getOverlays())
        if (overlay != nullptr)
            overlay->setVisible (shouldBeVisible);
}

void fitComponentToChildren (juce::Component& component, int margin, int leastWidth, int leastHeight, bool visibleOnly,
                             bool keepPositions)
{
    juce::Rectangle<int> content;
    for (const auto* child : component.getChildren())
        if (child->isVisible() || !visibleOnly)
            content = content.getUnion (child->getBounds());

    // With a margin of 10 a child at (30, 5) of 100 x 50 moves to (10, 10), and the component
    // becomes 120 x 70. With a negative margin it stays, and its 30 and 5 are repeated on the far
    // sides: 160 x 60.
    const int left = margin < 0 ? content.getX() : margin, top = margin < 0 ? content.getY() : margin;
    if (!keepPositions && content.getPosition() != juce::Point (left, top))
    {
        const auto way = juce::Point (left, top) - content.getPosition();
        // Children that weren't measured move along, so that all keep their places relative to
        // each other.
        for (auto* child : component.getChildren())
            child->setTopLeftPosition (child->getPosition() + way);
        content = content + way;
    }
    component.setSize (std::max (content.getRight() + left, leastWidth),
                       std::max (content.getBottom() + top, leastHeight));
}
