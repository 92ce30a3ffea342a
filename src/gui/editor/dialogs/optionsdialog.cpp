/*
 * Builds the preferences dialogs and keeps what was chosen when they close. optionsdialog places
 * its controls at plain coordinates; parts owns what add receives, while scales and splash only
 * point into it. OptionsDialogViewport enlarges that content, lets it scroll when the room is
 * short, and calls its store from the destructor, so each way of closing it keeps the choices. The
 * tablet's dialog has two ticks and no scales, and stores them in the same way.
 */
#include "gui/editor/dialogs/optionsdialog.h"

#include "common/openexternally.h"
#include "common/userdoor.h"
#include "engine/core/optionstore.h"
#include "gui/editor/title/jtitlegui.h"
#include "gui/editor/window/editorsize.h"
#include "gui/framework/control/guiscale.h"
#include "gui/framework/control/jcontrolproperties.h"
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchive.h"

namespace
{
/** Scales that a file spells a little differently are the same. */
bool isSameScale (double a, double b) { return std::abs (a - b) <= 0.02; }
} // namespace

// What they show
optionsdialog::optionsdialog (genericlistener* listener)
    : scaleBefore (getNumberAttribute (loadOptions(), "gui_scaling", EditorSize::defaultScaling))
{
    setGuiScaling (*this, 1.0); // the dialog enlarges it as a whole

    // All that follows is stacked from here. Without the devices frame the scales take 0 to 92,
    // the preferences 96 to 280 and the folders 284 to 420, which is the height set at the end.
    // Standalone, everything moves down by 96.
    const int top = isStandaloneMode() ? 96 : 0;
    if (isStandaloneMode())
        addDevices (listener);
    addScales (top);

    addFrame ("Preferences", top + 96, 184);
    splash =
        &add (std::make_unique<juce::ToggleButton> ("Show Splash on startup (standalone)"), { 24, top + 120, 352, 24 });
    splash->setToggleState (readOptionFlag ("showsplash", true), juce::dontSendNotification);
    // Five rows of 24 from top + 144 end at top + 264, inside the frame that ends at top + 280. A
    // sixth would need a higher frame and lower folders.
    options = std::make_unique<OptionTicks> (
        *this, juce::Rectangle (24, top + 144, 352, 24),
        std::initializer_list<const char*>{ "bAlwaysOnTopPlugins", "bQualityModeIgnoreSR", "bACTcomboDemo",
                                            "bIRnormalization", "bRetainTextEditorFocus" });
    addFolders (top + 284);
    setSize (400, top + 420);
}

// The reference is taken before the move empties the pointer. It stays valid when the vector
// grows, because only the pointers move and not the components.
template <typename Part>
Part& optionsdialog::add (std::unique_ptr<Part> part, juce::Rectangle<int> place)
{
    auto& added = *part;
    added.setBounds (place);
    addAndMakeVisible (added);
    parts.push_back (std::move (part));
    return added;
}

void optionsdialog::addFrame (const juce::String& title, int y, int height)
{
    add (std::make_unique<juce::GroupComponent> (juce::String(), title), { 8, y, 384, height });
}

// The action may be empty, as it is for the scale buttons, which are read only when the dialog is
// stored.
juce::TextButton& optionsdialog::addButton (const juce::String& text, juce::Rectangle<int> place,
                                            std::function<void()> onClick)
{
    auto& button = add (std::make_unique<juce::TextButton> (text), place);
    button.setMouseCursor (juce::MouseCursor::PointingHandCursor);
    button.onClick = std::move (onClick);
    return button;
}

void optionsdialog::addDevices (genericlistener* listener)
{
    addFrame ("Audio and MIDI Devices", 0, 92);
    auto& label =
        add (std::make_unique<juce::Label> (juce::String(), "Launch Audio/MIDI Device Manager"), { 40, 20, 301, 19 });
    label.setFont (14.0f);
    // Without a listener the button is still shown, but a click does nothing.
    addButton ("Audio/MIDI", { 121, 46, 156, 29 },
               [listener]
               {
                   if (listener != nullptr)
                       listener->say ("audioMidiSettings");
               });
}

void optionsdialog::addScales (int y)
{
    addFrame ("Resize GUI", y, 92);
    for (const auto& [text, scale] : { std::pair ("Small", 1.0), std::pair ("Medium", 1.5), std::pair ("Large", 2.0) })
    {
        // The x follows from the buttons made so far: 32, 145 and 258. The last one ends at 365,
        // within the frame that ends at 392.
        auto& button = addButton (text, { 32 + 113 * (int) scales.size(), y + 37, 107, 29 }, {});
        button.setClickingTogglesState (true);
        // The shared group switches the other two off when one is clicked, so store finds a single
        // scale.
        button.setRadioGroupId (1);
        button.setColour (juce::TextButton::textColourOnId, findColour (lookAndFeelCorvane::accentColourId));
        scales.emplace_back (&button, scale);
    }
    // A scale between two buttons lights the larger one: 1.2 gives Medium and 1.7 gives Large, as
    // does anything above 2.0.
    const int chosen = scaleBefore <= 1.0 ? 0 : scaleBefore <= 1.5 ? 1 : 2;
    scales[(size_t) chosen].first->setToggleState (true, juce::dontSendNotification);
}

void optionsdialog::addFolders (int y)
{
    addFrame ("Open resource system folders", y, 136);
    const auto addFolder = [&] (const juce::String& text, int x, int row, const juce::File& folder)
    {
        // The path is copied into the action, as the folder it came from is gone by the time of
        // the click.
        const auto open = [path = folder.getFullPathName()] { openExternally (path, "Could not open " + path); };
        return &addButton (text, { x, y + 32 + 48 * row, 160, 28 }, open);
    };
    addFolder ("Shared resources", 32, 0, getSharedFolder());
    addFolder ("This binary", 208, 0,
               juce::File::getSpecialLocation (juce::File::currentExecutableFile).getParentDirectory())
        ->setTooltip ("Opens up the location where THIS binary is located.");
    addFolder ("Imported IRs folder", 208, 1, getSharedFile ("impulses"))
        ->setTooltip ("Open the Imported IRs directory so you can organize your Impulse Responses");
}

// Keeping them
void optionsdialog::store()
{
    // Stays in force if no button is on.
    double scale = scaleBefore;
    for (const auto& [button, ofButton] : scales)
        if (button->getToggleState())
            scale = ofButton;

    // The scale joins the ticks in a single change of the options file, so they are written or
    // fail together. The splash flag is written apart from them, whatever the outcome.
    const bool isStored =
        options->store ([scale] (juce::XmlElement& file) { file.setAttribute ("gui_scaling", scale); });
    writeOptionFlag ("showsplash", splash->getToggleState());
    // Nothing is announced after a failed write, which the ticks have already reported, nor for a
    // difference of up to 0.02.
    if (isStored && !isSameScale (scale, scaleBefore))
        announceScale (scale);
}

/** The next editor asks whether an unusual scale shall stay, in case that the player can't see the whole window. */
void optionsdialog::announceScale (double scale)
{
    notifyUser ("The GUI scaling will be applied when Corvane is relaunched.");
    const auto marker = getSharedFile ("keepguisettings");
    // The marker is there only while the stored scale differs from the default. Going back to the
    // default takes it away, and creating it a second time changes nothing.
    if (isSameScale (scale, EditorSize::defaultScaling))
        marker.deleteFile();
    else
        marker.create();
}

// The dialogs
OptionsDialogViewport::OptionsDialogViewport (juce::Component* parent, genericlistener* listener,
                                              const jSimpleArchive* archive)
    : jpseudomodaldialog (parent, listener, archive, "Settings", {}, true), content (listener)
{
    const auto scale = archive != nullptr ? archive->getScale() : getGuiScaling (this);
    // The children carry the transform and the content only grows, so the view measures real
    // pixels: 400 x 420 becomes 600 x 630 at a scale of 1.5.
    for (auto* const child : content.getChildren())
        child->setTransform (juce::AffineTransform::scale ((float) scale));
    content.setSize ((int) (content.getWidth() * scale), (int) (content.getHeight() * scale));

    // The view must not delete the content, which is a member. Being declared after it, the view
    // is destroyed first.
    view.setViewedComponent (&content, false);
    view.setScrollBarsShown (true, false);
    // Never higher than the room there is; what doesn't fit is scrolled. Then the bar's thickness
    // is added to the width, or it would cover the right edge.
    const int height = std::min (content.getHeight(), getRoomForList());
    const bool isScrolled = height < content.getHeight(); // the bar stands beside the frames
    view.setSize (content.getWidth() + (isScrolled ? view.getScrollBarThickness() : 0), height);
    addAndMakeVisible (view);
    centreInParent (view.getWidth(), view.getHeight());
}

// The body runs before the members are destroyed, so the buttons can still be read.
OptionsDialogViewport::~OptionsDialogViewport() { content.store(); }

optionsdialog_tablet::optionsdialog_tablet (juce::Component* parent, const jSimpleArchive* archive)
    : jpseudomodaldialog (parent, nullptr, archive, "Options", {}, true)
{
    frame.setBounds (8, 10, 384, 86);
    addAndMakeVisible (frame);
    // The ticks became children while the members were built, before the frame was added. Without
    // this the frame would lie above them.
    frame.toBack();
    fitToContent (true, true);
}

optionsdialog_tablet::~optionsdialog_tablet() { options.store(); }
