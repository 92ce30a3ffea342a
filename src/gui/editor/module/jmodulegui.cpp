/*
 * Runs the panel of one module: it picks a skin file, loads it with the look that the player
 * stored, and carries values between the controls, the module and the engine. What was loaded is
 * kept in viewFileName and shownLook, and needsReload() compares both with the module's present
 * state to decide whether the editor must build the panel anew. Controls and dialogs arrive
 * through say() and ask(), automated values through valueChanged(). Loading and resetting a module
 * preset is posted as a command, so the control that asked has returned before the panel may go.
 */
#include "gui/editor/module/jmodulegui.h"

#include "engine/jcengine/jcengine.h"
#include "gui/editor/module/filebrowser.h"
#include "gui/editor/module/midimapping.h"
#include "gui/editor/module/pluginpanel.h"
#include "gui/editor/module/routemarkers.h"
#include "gui/editor/window/jenginegui.h"
#include "gui/editor/window/messagerow.h"
#include "gui/framework/dialogs/jpseudomodaldialog.h"

namespace
{
constexpr int foldedHeight = 24;

// A kind that was asked for is used as its number. Only the automatic one looks into the archive,
// and it gives 1 or 0, not 2.
int findViewKind (const jcModule& module, ModuleViewKind kind)
{
    if (kind != ModuleViewKind::automatic)
        return (int) kind;
    return module.getArchive().fileExists ("gui_rack.xml") ? 1 : 0;
}

bool isNamed (const juce::var& value, const char* name) { return value.toString().equalsIgnoreCase (name); }
} // namespace

std::unique_ptr<jModuleGUI> jModuleGUI::create (jcModule& module, jcEngine& engine, jEngineGUI& editor,
                                                ModuleViewKind kind)
{
    std::unique_ptr<jModuleGUI> panel (module.hostsPlugin() ? new jModuleGUI3rdParty (module, engine, editor, kind)
                                                            : new jModuleGUI (module, engine, editor, kind));
    // Posted, so it runs from the message loop after create() has returned. A panel that has no
    // parent by then only marks itself stale in refreshControls().
    panel->postCommandMessage (refreshCommand); // the circuits may still be at work
    return panel;
}

/** What its controls open lies over the whole window, too: the view that shows the panel may be longer than that. */
jModuleGUI::jModuleGUI (jcModule& m, jcEngine& e, jEngineGUI& window, ModuleViewKind kind)
    : jControlPanel (&window, &m.getArchive()), module (m), engine (e), editor (window),
      viewKind (findViewKind (m, kind)), baseFileName (viewKind == 0 ? "gui_pedal.xml" : "gui_rack.xml"),
      viewFileName (chooseViewFile())
{
    setName (module.getDisplayText());
    // The initialisers have already chosen viewFileName. That needs module and baseFileName, so
    // these must stay declared before it in the class.
    loadSkin();
    if (module.stepsAsideForOutputAct())
        startTimer (outputActCheck, 1000);
}

jModuleGUI::~jModuleGUI()
{
    // The list is emptied before the first dialog closes, so nothing that a closing dialog sets
    // off can change the vector under this loop. Dialogs that are gone already have left null
    // pointers.
    for (const auto& dialog : std::exchange (dialogs, {}))
        if (dialog != nullptr)
            dialog->closeWithResult ({});
    // This call closes the menus of the whole application, hence the check that one of this
    // panel's own is open.
    if (!ownMenu.expired())
        juce::PopupMenu::dismissAllActiveMenus();
    setVisible (false);  // or each control would ask the screen whether it is seen
    deleteAllChildren(); // a knob that is being turned tells the host that this has ended
}

void jModuleGUI::closeWithPanel (jpseudomodaldialog& dialog)
{
    // Dialogs that closed by themselves are dropped here, so the list doesn't grow with each one
    // opened. Only safe pointers are kept: the panel doesn't own the dialogs.
    dialogs.erase (std::remove (dialogs.begin(), dialogs.end(), nullptr), dialogs.end());
    dialogs.emplace_back (&dialog);
}

// The skin
jModuleGUI::Look jModuleGUI::readLook() const
{
    // Example for the knobs with viewFileName "gui_rack_C1.xml": "ck_gui_rack_C1.xml" is read if
    // it is set, else "ck_gui_rack.xml". An empty text isn't void, so it counts as a choice of
    // this view and hides the general one.
    const auto get = [this] (const juce::String& name) { return module.getParameter (name).toString(); };
    // What the player chose for this view counts, else for all views of the kind.
    const auto getOfView = [&] (const juce::String& prefix)
    { return get (prefix + (module.getParameter (prefix + viewFileName).isVoid() ? baseFileName : viewFileName)); };
    // The values fill Look by position and must follow the order of its members. The replaced
    // knobs, the knob background and the colour have one value for all views.
    return { get ("ck_from"), getOfView ("ck_"), get ("ck_back"), getOfView ("cb_"), get ("text_and_vector_colour") };
}

void jModuleGUI::loadSkin()
{
    // This is the state that needsReload() compares against later, so it has to be taken from the
    // same reading that dresses the panel below.
    shownLook = readLook();
    knobs = { shownLook.replacedKnobs, shownLook.knobs, shownLook.knobBackground };
    loadFromXml (module.getArchive(), viewFileName, shownLook.background, shownLook.colour);
    for (auto* const control : getControls())
        control->setViewportIgnoreDragFlag (control->acceptsTouch()); // a finger turns the knob, not the view

    // Taken between loading and folding: applyFoldedHeight() may shrink the panel to 24, and the
    // full height would be lost.
    unfoldedHeight = getHeight();
    applyFoldedHeight();
}

juce::String jModuleGUI::chooseViewFile() const
{
    // For channel 1 and view 2 in the rack the order is gui_rack_C1_S2.xml, gui_rack_S2.xml,
    // gui_rack_C1.xml, gui_rack.xml. A special view thus outranks a channel. The plain name is
    // returned even though the platform's name is looked up, because the player's choices are
    // stored under the plain one. If none exists, the result is empty.
    const auto channel = module.getParameter ("CHANNEL"), view = module.getParameter ("MODULE_SPECIALIZED_VIEW");
    const juce::String candidates[] = { makeViewFileName (channel, view), makeViewFileName ({}, view),
                                        makeViewFileName (channel, {}), baseFileName };
    const auto platform = getGuiPlatform (const_cast<jModuleGUI*> (this));
    for (const auto& name : candidates)
        if (module.getArchive().fileExists (getPlatformFileName (name, platform)))
            return name;
    return {};
}

/** "gui_rack_C1_S2.xml"; what isn't a whole number adds nothing. */
juce::String jModuleGUI::makeViewFileName (const juce::var& channel, const juce::var& view) const
{
    // A text such as "1" or a floating-point 1.0 adds nothing either: the type of the value
    // decides, not its content.
    const auto part = [] (const char* letter, const juce::var& value)
    { return value.isInt() || value.isInt64() ? letter + value.toString() : juce::String(); };
    return baseFileName.upToLastOccurrenceOf (".", false, false) + part ("_C", channel) + part ("_S", view) + ".xml";
}

void jModuleGUI::reloadWhenNeeded()
{
    // Both callers are methods of this very panel that are still running, so the update goes
    // through the editor's queue.
    if (needsReload())
        editor.queueModuleGuiUpdate (module);
}

// The kind is added to the command number, so the two numbers after rebuildViewCommand must stay
// reserved for kinds 1 and 2. The message is delivered later, and callers can finish their work
// first.
void jModuleGUI::postViewRefresh() { editor.postCommandMessage (jEngineGUI::rebuildViewCommand + viewKind); }

void jModuleGUI::fold (bool shouldBeFolded)
{
    // The module holds the state, and isStrip() reads it from there. So it is set first, then the
    // panel takes its height, and only then can the editor lay out the chain with it.
    module.setFoldedUp (shouldBeFolded);
    applyFoldedHeight();
    editor.layoutChainView();
}

bool jModuleGUI::isStrip() const { return viewKind != 0 && (isSteppingAside || module.isFoldedUp()); }

void jModuleGUI::applyFoldedHeight()
{
    if (viewKind == 0)
        return;
    setSize (getWidth(), isStrip() ? foldedHeight : unfoldedHeight);
    // The children of a strip get no clicks. Otherwise a control lying in the top 24 pixels would
    // catch the click that should open the panel.
    setInterceptsMouseClicks (true, !isStrip());
}

void jModuleGUI::mouseUp (const juce::MouseEvent& event)
{
    // A panel that steps aside stays a strip until the timer releases it. The right button and
    // drags don't open it either.
    if (!isStrip() || isSteppingAside || event.mods.isRightButtonDown() || !event.mouseWasClicked())
        return;
    // Whether a module is folded counts as part of the preset.
    engine.setPresetModified (true);
    fold (false);
}

// Values
juce::Component* jModuleGUI::getOuterComponent() { return &editor; }

void jModuleGUI::refreshControls()
{
    // A skipped refresh is remembered here, and visibilityChanged() makes up for it.
    isStale = !isVisible() || getParentComponent() == nullptr;
    if (isStale)
        return;
    jControlPanel::refreshControls (false);
    reloadWhenNeeded();
}

void jModuleGUI::visibilityChanged()
{
    if (isVisible() && isStale)
        refreshControls();
}

void jModuleGUI::say (const juce::String& name, const juce::var& value1, const juce::var& value2,
                      const juce::var& value3)
{
    // Whatever is told may take the module away.
    const SafePointer self (this);
    bool changesPreset = true;
    if (name == "jControl")
    {
        // Matching is by prefix, so every MODULE_PRESET_ name leaves the preset unmarked, as does
        // the import of impulse responses, although that one still reaches setParameter() below.
        changesPreset = !value1.toString().startsWithIgnoreCase ("MODULE_PRESET_") && // they open dialogs
                        !isNamed (value1, "import_user_irs");
        if (isNamed (value1, "MODULE_PRESET_LOAD"))
            postCommandMessage (loadPresetCommand);
        else if (isNamed (value1, "MODULE_PRESET_RESET"))
            postCommandMessage (resetCommand);
        else if (isNamed (value1, "MODULE_PRESET_SAVE"))
            openModulePresetBrowser (true);
        else
        {
            module.setParameter (value1.toString(), value2);
            // The channel is part of the skin's file name, so another one may need another skin.
            // The pointer comes first: if the panel has gone, its members can't be touched.
            if (self != nullptr && isNamed (value1, "CHANNEL"))
                reloadWhenNeeded();
        }
    }
    else if (name == "Move module")
    {
        int chain, subChain, index;
        // The three positions are filled in by findModule() and mean something only if it returns
        // true.
        if (engine.findModule (&module, chain, subChain, index))
            engine.moveModuleWithinSubChain (chain, subChain, index, value1);
    }
    else if (name == "set automation type")
        module.setAutomationMapping (value1.toString(), value2, value3);
    else if (name == "remove automation type")
        module.removeAutomationMapping (value1.toString());
    else if (name == "create midi mapping")
    {
        // Display-only controls are skipped, so the dialog shows the name of the control that sets
        // the value. Without such a control it shows the parameter's name.
        const auto* const control = findControlByMapName (*this, value1.toString(), true);
        closeWithPanel (*new midimapping (module, engine, &editor, this, value1.toString(),
                                          control != nullptr ? control->getShownName() : value1.toString(), value2));
        // The dialog marks the preset itself when it is closed with a learned message.
        changesPreset = false;
    }
    else if (name == "remove midi mapping")
        module.removeMidiMapping (value1.toString());
    else // a dialog has closed, and has told by itself what it changed
        changesPreset = false;

    // Reading the engine goes through this object, so the pointer has to be tested before it.
    if (self != nullptr && changesPreset)
        engine.setPresetModified (true);
}

juce::var jModuleGUI::ask (const juce::String& name, const juce::var& value1, const juce::var&, const juce::var&)
{
    if (name == "jControl")
        return isNamed (value1, "midi_mapping_enabled") ? juce::var (1) : module.getParameter (value1.toString());
    if (name == "get automation type")
    {
        const int slot = module.getAutomationType (value1.toString());
        // No slot is given as a void value, because 0 is a valid slot.
        return slot < 0 ? juce::var() : juce::var (slot);
    }
    if (name == "get midi automation string")
        return module.getMidiMappingText (value1.toString());
    return engine.getValue (name);
}

std::optional<ControlRange> jModuleGUI::findControl (const juce::String& mapName)
{
    const auto* const control = findControlByMapName (*this, mapName, true);
    if (control == nullptr)
        return {};
    const auto& m = control->getMapping();
    // Filled by position, in the order in which ControlRange declares its members.
    return ControlRange{
        control->getAutomationType(), m.fMin, m.fMax, m.fTipMin, m.fTipMax, m.fLog, m.isInteger, m.iMin, m.iMax
    };
}

jControl* findControlByMapName (const jControlPanel& panel, const juce::String& name, bool skipDisplayOnly)
{
    // Several controls may share a name, and the order of getControls() then decides.
    for (auto* const control : panel.getControls())
        if (control->getMapName().equalsIgnoreCase (name) && !(skipDisplayOnly && control->isDisplayOnly()))
            return control;
    return nullptr;
}

// The host's automation
void jModuleGUI::beginGesture (int slot) { engine.beginGesture (slot); }
void jModuleGUI::endGesture (int slot) { engine.endGesture (slot); }
bool jModuleGUI::isAutomationAvailable() const { return engine.isAutomationAvailable(); }

void jModuleGUI::valueChanged (int slot, float value)
{
    // The value that came in is ignored for this slot: an enabled module gets 0, a disabled one 1.
    // The state must be read before applyHostAutomation() changes it. Module and engine are then
    // told the same value.
    if (slot == module.getAutomationType ("MODULE_ENABLE")) // its button says only that it was pressed
        value = module.isEnabled() ? 0.0f : 1.0f;
    module.applyHostAutomation (slot, value);
    engine.valueChanged (slot, value);
}

// The component
void jModuleGUI::handleCommandMessage (int commandId)
{
    // The last two delete this panel.
    if (commandId == refreshCommand)
        refreshControls();
    else if (commandId == loadPresetCommand)
        openModulePresetBrowser (false);
    else if (commandId == deleteCommand)
        engine.deleteModule (&module);
    else if (commandId == resetCommand)
        engine.resetModule (&module);
}

/** Where the background is transparent, clicks go to what lies below. */
bool jModuleGUI::hitTest (int x, int y)
{
    // The bounds are tested before a pixel is read. Alpha runs to 255, so 161 takes the click and
    // 160 lets it through. Without a picture the bounds are empty and the panel takes no clicks.
    const auto& picture = getBackgroundImage();
    return picture.getBounds().contains (x, y) && picture.getPixelAt (x, y).getAlpha() > 160;
}

void jModuleGUI::paintOverBackground (juce::Graphics& g)
{
    if (isSteppingAside)
    {
        // The red has an alpha of 0x88, about half, so the background still shows through.
        g.fillAll (juce::Colour (0x88ff0000));
        g.setColour (juce::Colours::white);
        g.setFont (juce::Font (12.0f, juce::Font::bold));
        g.drawFittedText (module.getDisplayText() +
                              " has been temporarily disabled to save CPU while the Output ACT is running.",
                          getLocalBounds(), juce::Justification::centred, 3);
    }
    paintRouteMarkers (g, getWidth(), getHeight(), viewKind == 0, module);
}

/** Folded up it is known by its name. */
void jModuleGUI::paintOverChildren (juce::Graphics& g)
{
    // While the module steps aside, this cover would hide the notice that paintOverBackground()
    // has drawn.
    if (!isStrip() || isSteppingAside)
        return;
    const auto strip = getLocalBounds().withHeight (foldedHeight);
    g.fillAll (juce::Colour (0xff13131b));
    g.setColour (juce::Colour (0xff393b40));
    g.fillRoundedRectangle (strip.reduced (2, 1).toFloat(), 4);
    g.setColour (juce::Colour (0xffd9d9dc));
    juce::Path arrow;
    arrow.startNewSubPath (12, 7);
    arrow.lineTo (17, 12);
    arrow.lineTo (12, 17);
    g.strokePath (arrow, { 1.6f, juce::PathStrokeType::curved, juce::PathStrokeType::rounded });
    // The text is 14.4 high in a strip of 24. It begins at 28, to the right of the arrow, which
    // ends at 17 and is centred on half the height.
    g.setFont (juce::Font (0.6f * (float) foldedHeight, juce::Font::bold));
    g.drawText (module.getDisplayText(), strip.withTrimmedLeft (28), juce::Justification::centredLeft);
}

void jModuleGUI::timerCallback (int timerId)
{
    if (timerId != outputActCheck)
        return;
    const bool mustStepAside = (int) engine.getValue ("profileenable") == 1;
    // The new state is stored and the old one compared in one step, so the layout is touched only
    // when the state changes, not every second. It must be stored before applyFoldedHeight(),
    // which reads it through isStrip(). Pedals keep their height and just show the notice.
    if (std::exchange (isSteppingAside, mustStepAside) == mustStepAside)
        return;
    applyFoldedHeight();
    repaint();
    editor.layoutChainView();
}
