#pragma once

#include "circuit/genericlistener.h"
#include "engine/core/engineeditor.h"
#include "gui/editor/window/editorsize.h"
#include "gui/framework/control/clickedfield.h"
#include "gui/framework/control/hostkeys.h"
#include "gui/framework/control/windowevents.h"

#include <juce_audio_processors/juce_audio_processors.h>
#include <memory>
#include <vector>

class ColouredComponent;
class jComponentWithBackground;
class jComponentWithPedalBackground;
class jcEngine;
class jModuleGUI;
class jSimpleArchive;
class jTitleGUI;
class rtgui_generic;
class touchScreenViewport;
class ViewportStack;
struct moduleCatalogueEntry;

/** Shows the tips of everything that isn't a control of a skin; those bring their own bubble. */
class singleTooltipWindow : public juce::TooltipWindow
{
public:
    singleTooltipWindow() : juce::TooltipWindow (nullptr, 250) {}

    juce::String getTipFor (juce::Component& component) override;
    float getDesktopScaleFactor() const override { return scale; }

private:
    float scale = 1.0f; ///< of the editor: what is zoomed out in there, as a schematic, has tips that can be read
};

/** The window in which rigs are built: the title bar, and below it one part of one chain as a pedal board, a stack of
    amplifiers or a rack.

    Title bar, module picker and dialogs speak to the engine through it. Modules own their panels; the views only show
    them. Message thread only. */
class jEngineGUI : public juce::AudioProcessorEditor,
                   public EngineEditor,
                   public genericlistener,
                   private juce::MultiTimer
{
public:
    jEngineGUI (jcEngine& engine, juce::AudioProcessor& processor);
    ~jEngineGUI() override;

    /** The sub-chains, by the views that show them. */
    enum ViewKind
    {
        stomps = 0,
        amps = 1,
        effects = 2
    };
    /** Panels post this plus their view kind when their look has changed: the view is built anew. */
    static constexpr int rebuildViewCommand = 1001;

    void setShownView (int chain, int viewKind);
    int getShownChain() const { return shownChain; }
    int getShownViewKind() const { return shownKind; }
    int getShownModuleCount() const;
    bool isCurrentSubChainEnabled() const;
    jcEngine& getEngine() const { return engine; }
    jSimpleArchive& getArchive() const;
    /** Null before the first layout. */
    jTitleGUI* getTitleBar() const { return titleBar.get(); }
    /** Opens the module picker to replace a module. */
    void requestReplaceModule (jcModule& module);
    /** The standalone program switches it, and lays its panel over the views. */
    void setGigMode (bool isOn);

    // For whoever carries a module to its place
    struct ModuleSpot
    {
        jcModule* module = nullptr; ///< null beside all modules
        int viewKind = -1;
        int index = -1; ///< the number of modules, beside all of them; -1 when there are none
    };
    /** What lies at a point of the editor. Near the edge of the view, the view may scroll on. */
    ModuleSpot findModuleAtPoint (juce::Point<int> point, bool scrollsNearEdges);
    /** Where a module would go in before the one at the index, as a thin line; or the place of that module. In the
        coordinates of the target; empty where nothing is to be shown. */
    juce::Rectangle<int> getInsertMarkerBounds (juce::Component& target, int index, bool wholeModule);
    void forwardWheelToShownView (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel);
    const juce::Image& getInsertGlow (bool isPedal) const { return isPedal ? pedalGlow : rackGlow; }

    // EngineEditor
    juce::Component& getComponent() override { return *this; }
    std::unique_ptr<ModuleView> createModuleView (jcModule&, ModuleViewKind, juce::Component* parent) override;
    void queueModuleGuiUpdate (jcModule&) override;
    void moduleIsLeaving (jcModule&) override;
    bool isCurrentView (int chain, int subChain) const override;
    void layoutChainView() override;
    void showNotification (const juce::String& text) override;
    juce::Image createPicture() override;
    int getGigMode() const override { return isInGigMode; }
    void showProfilingProgress (bool ofInstrument) override;
    void profilingFinished (bool ofInstrument) override;
    void chooseInstrumentProfile() override;
    void openRtGui (II_circuit&, const RealtimeDialogTexts&) override;
    void setRtGuiProgress (const juce::String& id, const juce::String& header, double value, double from, double to,
                           const juce::String& unit) override;
    void postRtGuiMessage (const juce::String& id, const juce::String& text) override;

    // genericlistener: the title bar, the picker and the dialogs
    void say (const juce::String& name, const juce::var& value1, const juce::var& value2,
              const juce::var& value3) override;
    juce::var ask (const juce::String& name, const juce::var& value1, const juce::var& value2,
                   const juce::var& value3) override;

    // juce::AudioProcessorEditor
    /** A host on a fine screen asks for a larger editor. Everything is drawn anew for it: enlarged pictures are
       blurred, and the screen may be too low. */
    void setScaleFactor (float scale) override;
    float getHostScale() const { return hostScale; }
    /** Follows the host and the desktop. What the player does in a dialog comes first. */
    void followScale();
    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;
    /** The views are built for one size, whatever a host tries. */
    void resized() override { setSize (size.width, size.height); }
    void handleCommandMessage (int commandId) override;
    void childrenChanged() override;
    void parentHierarchyChanged() override;

private:
    enum Commands
    {
        openRealtimeDialogs = 999,
        layoutAgain = 1004,
        followScaleAgain
    };
    enum Timers
    {
        scaleQuestion = 1,
        updateCheck = 2,
        buildingAhead = 3,
        tidyingUp = 4
    };

    void timerCallback (int timerId) override;
    void askAboutNewScale();
    void resetScale();
    void takeSize();
    float getWantedScale() const;
    bool isDialogOpen() const;

    // Views
    void createViews();
    void deleteView (int viewKind);
    void deleteModuleGuis (int viewKind);
    juce::Viewport& getViewport (int viewKind) const;
    juce::Viewport& getShownViewport() const { return getViewport (shownKind); }
    juce::Component& getBackground (int viewKind) const { return *getViewport (viewKind).getViewedComponent(); }
    juce::Component& getShownBackground() const { return getBackground (shownKind); }
    bool buildNextPanel();
    void layoutStack (jComponentWithBackground& background, juce::Viewport& view);
    void layoutPedals();
    juce::Component* getPanel (int index) const;

    // Modules
    void insertModule (const juce::String& uuid, int index, bool replace);
    bool needsCabinet (const moduleCatalogueEntry& entry) const;
    void openOverlay (const juce::String& moduleName);

    // Dialogs of circuits that work for a long time
    struct RtGuiRecord
    {
        II_circuit* circuit;
        RealtimeDialogTexts texts;
        juce::Component::SafePointer<juce::Component> dialog{};
        bool isPending = true, isClosedByCircuit = false;
        juce::String header{}, unit{};
        double value = 0, from = 0, to = 1;
    };
    RtGuiRecord* findRecord (const juce::String& id);
    void showPendingRealtimeDialogs();
    void finishRealtimeDialog (const juce::String& id, const juce::String& result, bool byCircuit);
    juce::var answerRealtimeDialog (const juce::String& id, const juce::String& key);

    jcEngine& engine;
    EditorSize size{};
    float hostScale = 1.0f, shownScale = 1.0f; ///< the second is that of the desktop, too
    const juce::SharedResourcePointer<singleTooltipWindow> tips;
    const juce::SharedResourcePointer<WindowEvents> events;
    const juce::SharedResourcePointer<ClickedField> clickedField;
    HostKeys hostKeys;
    juce::Image pedalGlow, rackGlow;
    int shownChain = 0, shownKind = amps;
    bool isInGigMode = false;
    bool isChangingChains = false; ///< one layout follows for all of it
    juce::Point<float> lastMousePosition;
    std::vector<jcModule*> modulesToRebuild;
    std::vector<RtGuiRecord> realtimeRecords;

    std::unique_ptr<jTitleGUI> titleBar;
    std::unique_ptr<touchScreenViewport> pedalView;
    std::unique_ptr<ColouredComponent> pedalFiller;
    std::unique_ptr<ViewportStack> ampView, rackView;
    jComponentWithPedalBackground* pedalBackground = nullptr; ///< the views own their backgrounds
    jComponentWithBackground *ampBackground = nullptr, *rackBackground = nullptr;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jEngineGUI)
};

/** Makes it the editor of every engine of this process. Programs and plug-ins call it as they start. */
void installEngineEditor();
