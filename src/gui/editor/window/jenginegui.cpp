/*
 * Opens the editor at its size and scale, and answers the engine, the host and its own timers.
 * takeSize() sets the scale before views are built, so a new scale means taking down the title bar
 * and all views, sizing again and letting layoutChainView() rebuild them. Some work is posted as a
 * command message and done later in handleCommandMessage(). Timers build panels in advance, tidy
 * up pictures and start two single tasks after opening.
 */
#include "gui/editor/window/jenginegui.h"

#include "act/registration.h"
#include "common/screenwords.h"
#include "common/userdoor.h"
#include "engine/core/audioprocessor.h"
#include "engine/core/optionstore.h"
#include "engine/jcengine/jcengine.h"
#include "gui/act/act_description_entry.h"
#include "gui/act/input_act_reset_ir.h"
#include "gui/act/profilingprogress.h"
#include "gui/act/wizardpages.h"
#include "gui/circuiteditor/componentdialog.h"
#include "gui/editor/browser/presetmanager.h"
#include "gui/editor/module/jmodulegui.h"
#include "gui/editor/title/jtitlegui.h"
#include "gui/editor/title/updatecheck.h"
#include "gui/editor/views/colouredcomponent.h"
#include "gui/editor/views/pedalboard.h"
#include "gui/editor/views/stackview.h"
#include "gui/framework/control/guiscale.h"
#include "gui/framework/dialogs/actbrowser.h"
#include "gui/framework/dialogs/dialogoverlay.h"
#include "gui/framework/dialogs/filechoosers.h"
#include "gui/framework/dialogs/notificationmessage.h"
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "gui/framework/skin/sharedpictures.h"
#include "storage/sharedfolder.h"

static constexpr int unusedPictureTime = 60000; // ms

void installEngineEditor()
{
    registerEveryCircuitType();
    installWizardPages();
    // Only functions are handed over here; no editor or browser is made until one of them is
    // called.
    setEngineEditorCreator ([] (jcEngine& engine, jAudioProcessor& processor)
                            { return new jEngineGUI (engine, processor); });
    setActBrowserOpener ([] (const ActBrowserRequest& r)
                         { return new presetmanagerACT (r.host, r.engine, r.listener, r.folder, r.routing); });
}

juce::String singleTooltipWindow::getTipFor (juce::Component& component)
{
    // The scale is taken anew for each tip, from the editor around the component or, without one,
    // from its top-level component.
    const juce::Component* const editor = component.findParentComponentOfClass<juce::AudioProcessorEditor>();
    scale = getApproximateScaleFactorForComponent (editor != nullptr ? editor : component.getTopLevelComponent());
    return juce::TooltipWindow::getTipFor (component);
}

jEngineGUI::jEngineGUI (jcEngine& engineToEdit, juce::AudioProcessor& owner)
    : juce::AudioProcessorEditor (owner), engine (engineToEdit)
{
    teachScreenWords();
    installDefaultLookAndFeel();
    readOptionsFile();

    if (const auto* const shared = getDefaultGuiArchive())
        engine.getArchive().setNextArchive (shared);
    setGuiPlatform (*this, GuiPlatform::desktop);
    setOpaque (true);
    // Has to follow the steps above, because it uses the look and feel, the options and the
    // archive.
    takeSize();

    // The preferences leave it after a change of the scale. It stays until the question: some hosts discard their first
    // editor unseen.
    if (getSharedFile ("keepguisettings").existsAsFile())
        startTimer (scaleQuestion, 1000);
    startTimer (updateCheck, 2000);
    startTimer (tidyingUp, unusedPictureTime);
}

jEngineGUI::~jEngineGUI()
{
    // Dialogs go first, then the panels with their views, and the title bar last, since the views
    // were given a reference to it.
    ComponentDialog::closeAllOver (*this);
    for (const int kind : { stomps, amps, effects })
        deleteView (kind);
    titleBar = nullptr;
    forgetUnusedPictures (0);
}

jSimpleArchive& jEngineGUI::getArchive() const { return engine.getArchive(); }

// Size
/** What is built after this has the scale that belongs to it. */
void jEngineGUI::takeSize()
{
    // Remembers what the editor is being built for; followScale() and childrenChanged() compare
    // the wanted scale with it.
    shownScale = getWantedScale();
    size = EditorSize::getPreferred (hostScale);
    getArchive().setScale (size.scale);
    setGuiScaling (*this, size.scale);
    if (auto* const look = dynamic_cast<lookAndFeelCorvane*> (&getLookAndFeel()))
        look->guiScale = (float) size.scale;
    // These are loaded after the archive has been given the new scale, and again at each change of
    // it.
    pedalGlow = getArchive().loadImage ("insertpedal_glow.png");
    rackGlow = getArchive().loadImage ("insertrack_glow.png");
    setSize (size.width, size.height);
}

float jEngineGUI::getWantedScale() const { return hostScale * getSystemScaleFactor(); }

void jEngineGUI::setScaleFactor (float scale)
{
    // The factor is kept even if followScale() has to wait for a dialog, so it isn't lost.
    hostScale = scale;
    followScale();
}

void jEngineGUI::followScale()
{
    // An open dialog puts the change off, and childrenChanged() asks again when a child comes or
    // goes.
    if (getWantedScale() == shownScale || isDialogOpen())
        return;
    for (const int kind : { stomps, amps, effects })
        deleteView (kind);
    // takeSize() has to stand between taking down and building, or the new parts would still get
    // the old scale.
    titleBar = nullptr;
    takeSize();
    layoutChainView();
}

bool jEngineGUI::isDialogOpen() const
{
    const auto isOpenDialog = [] (const juce::Component* child)
    {
        // Only visible direct children count, so a dialog that is merely hidden doesn't hold up a
        // change of scale.
        return child->isVisible() && (dynamic_cast<const jInvisibleComponent*> (child) != nullptr ||
                                      dynamic_cast<const juce::FileChooserDialogBox*> (child) != nullptr);
    };
    return std::any_of (getChildren().begin(), getChildren().end(), isOpenDialog);
}

// What the engine asks for
std::unique_ptr<ModuleView> jEngineGUI::createModuleView (jcModule& module, ModuleViewKind kind, juce::Component*)
{
    return jModuleGUI::create (module, engine, *this, kind);
}

void jEngineGUI::queueModuleGuiUpdate (jcModule& module)
{
    // Only the pointer is stored, and layoutChainView() checks that the engine still has the
    // module before using it. Posting the layout keeps the panel from being deleted within the
    // very call that asks for its update.
    modulesToRebuild.push_back (&module);
    postCommandMessage (layoutAgain);
}

bool jEngineGUI::isCurrentView (int chain, int subChain) const
{
    // -1 matches any chain or any sub-chain.
    return (chain == -1 || chain == shownChain) && (subChain == -1 || subChain == shownKind);
}

void jEngineGUI::showNotification (const juce::String& text) { showNotificationMessage (this, text, &getArchive()); }

juce::Image jEngineGUI::createPicture()
{
    juce::Image picture (juce::Image::RGB, getWidth(), getHeight(), true);
    juce::Graphics g (picture);
    paint (g);
    // The parts are painted one by one over the plain ground, so dialogs and the darkening of
    // paintOverChildren() stay out of the picture.
    for (juce::Component* const part : std::initializer_list<juce::Component*>{
             titleBar.get(), pedalView.get(), pedalFiller.get(), ampView.get(), rackView.get() })
    {
        if (part == nullptr || !part->isVisible())
            continue;
        // Restores origin and clip after each part; otherwise the offsets would add up.
        const juce::Graphics::ScopedSaveState state (g);
        g.setOrigin (part->getPosition());
        if (g.reduceClipRegion (part->getLocalBounds()))
            part->paintEntireComponent (g, true);
    }
    return picture;
}

void jEngineGUI::showProfilingProgress (bool ofInstrument) { new profilingprogress (this, engine, ofInstrument); }

void jEngineGUI::profilingFinished (bool ofInstrument)
{
    // An instrument goes on to its description entry. Anything else takes the same way as a
    // message from a dialog, through say() to the title bar.
    if (ofInstrument)
        new act_description_entry (this, this, &getArchive());
    else
        say ("act_output_open_browser", {}, {}, {});
}

void jEngineGUI::chooseInstrumentProfile() { new input_act_reset_ir (this, this, &getArchive()); }

// What is shown
void jEngineGUI::setGigMode (bool isOn)
{
    // Gig mode also keeps paintOverChildren() from darkening a part that is switched off, so the
    // whole editor has to be painted again.
    isInGigMode = isOn;
    titleBar->setValue ("gigmode", (int) isOn);
    repaint();
}

void jEngineGUI::setShownView (int chain, int viewKind)
{
    shownChain = chain;
    shownKind = viewKind;
    layoutChainView();
}

int jEngineGUI::getShownModuleCount() const { return engine.getModuleCount (shownChain, shownKind); }

bool jEngineGUI::isCurrentSubChainEnabled() const
{
    return (int) engine.getValue ("bEnable" + ModuleChains::getSubChainName (shownChain, shownKind)) != 0;
}

void jEngineGUI::paint (juce::Graphics& g) { g.fillAll (juce::Colour (0xff333333)); }

/** A part of the chain that is switched off lies in the dark, but nothing that covers it does. */
void jEngineGUI::paintOverChildren (juce::Graphics& g)
{
    // There is no title bar before the first layout, nor while followScale() rebuilds.
    if (titleBar == nullptr || isInGigMode || isCurrentSubChainEnabled() || isDialogOpen())
        return;
    g.setColour (juce::Colours::black.withAlpha (0.5f));
    g.fillRect (getLocalBounds().withTrimmedTop (titleBar->getHeight()));
}

void jEngineGUI::handleCommandMessage (int commandId)
{
    // A command that is none of the fixed ones is read as rebuildViewCommand plus a view kind.
    // Results outside stomps to effects are ignored, which relies on amps lying between them.
    if (commandId == openRealtimeDialogs)
        showPendingRealtimeDialogs();
    else if (commandId == layoutAgain)
        layoutChainView();
    else if (commandId == followScaleAgain)
        followScale();
    else if (const int kind = commandId - rebuildViewCommand; kind >= stomps && kind <= effects)
    {
        deleteView (kind);
        layoutChainView();
    }
}

void jEngineGUI::childrenChanged()
{
    // Posted rather than called, because followScale() deletes children and this runs while the
    // list of children is changing.
    if (getWantedScale() != shownScale) // which waits for a dialog
        postCommandMessage (followScaleAgain);

    dressFileChoosers (*this, size.scale);
}

void jEngineGUI::parentHierarchyChanged()
{
    // Runs again whenever a parent changes, since the top-level component is the editor itself
    // until the host has put it into a window.
    if (engine.isPluginInstance())
        hostKeys.listenTo (getTopLevelComponent());
}

void jEngineGUI::timerCallback (int timerId)
{
    if (timerId == buildingAhead)
    {
        // While the player's hand rests, nobody notices that it takes a moment.
        const auto mouse = juce::Desktop::getInstance().getMainMouseSource();
        const auto position = mouse.getScreenPosition();
        // Resting means no drag and the same position as at the last tick, so the first tick after
        // a movement builds nothing. Each resting tick makes one panel, and the first that finds
        // none left ends the timer.
        const bool isResting = std::exchange (lastMousePosition, position) == position && !mouse.isDragging();
        if (isResting && !buildNextPanel())
            stopTimer (buildingAhead);
        return;
    }

    if (timerId == tidyingUp)
        return forgetUnusedPictures (unusedPictureTime);

    // The remaining timers do their work once. Stopping comes first, so they can't fire again
    // while a question is open.
    stopTimer (timerId);
    if (timerId == scaleQuestion)
        askAboutNewScale();
    else if (timerId == updateCheck)
        checkForUpdate (*this);
}

// Once after opening
void jEngineGUI::askAboutNewScale()
{
    const auto marker = getSharedFile ("keepguisettings");
    if (!marker.existsAsFile())
        return; // another editor was first
    // Deleted before the question is put, so that an editor opened meanwhile doesn't ask it too.
    marker.deleteFile();
    askUser ({ "Corvane",
               "You have changed the GUI scale factor.\n\nDo you wish to keep the setting or reset to normal?",
               { "Keep", "Reset" } },
             [editor = SafePointer (this)] (int button)
             {
                 // Button 0 keeps the setting and any other result resets it. The editor may be
                 // gone before the answer comes, and the SafePointer is then null.
                 if (button != 0 && editor != nullptr)
                     editor->resetScale();
             });
}

void jEngineGUI::resetScale()
{
    const auto written = changeOptionsFile (
        [] (juce::XmlElement& options)
        {
            options.setAttribute ("gui_scaling", EditorSize::defaultScaling);
            options.setAttribute ("iForceGUIheight", 1000);
        });
    // After a failed write the player gets the error alone, not the news of a reset that didn't
    // happen.
    if (written.failed())
        return notifyUser ("The GUI scaling could not be reset.\n" + written.getErrorMessage());

    // A plug-in can't quit its host, so there the setting waits for the next opening. The program
    // of its own ends once the message has been answered.
    if (engine.isPluginInstance())
        notifyUser ("The GUI scaling has been reset.\n\nIt will be applied the next time you open the GUI.");
    else
        askUser ({ "Corvane", "The GUI scaling has been reset.\n\nThe program will now quit.", { "OK" } },
                 [] (int) { juce::JUCEApplicationBase::quit(); });
}
