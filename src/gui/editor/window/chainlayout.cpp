// How the editor shows a part of a chain, and where in it a point lies.

#include "engine/jcengine/jcengine.h"
#include "gui/editor/module/jmodulegui.h"
#include "gui/editor/title/jtitlegui.h"
#include "gui/editor/views/colouredcomponent.h"
#include "gui/editor/views/pedalboard.h"
#include "gui/editor/views/stackview.h"
#include "gui/editor/window/jenginegui.h"

namespace
{
/** How far a view scrolls on while something is carried along its edge, from the distance to the edge. */
int dragAutoScrollStep (int distance)
{
    // At the edge nearness is 20, which gives 400 * 0.05 = 20 pixels; at a distance of 50 it is 10
    // and gives 5. From 78 on the result is cut to 0. Because of abs(), a point beyond the edge
    // counts like one equally far inside.
    const auto nearness = 20.0 - 0.2 * std::abs (distance);
    return nearness > 0.0 ? (int) (nearness * nearness * 0.05) : 0;
}
} // namespace

// Building
void jEngineGUI::createViews()
{
    // Each part is made only while its pointer is null, so this can run at every layout and
    // restores just what deleteView() has taken away. The title bar has to come first, because its
    // height places the views and they are given a reference to it.
    const auto scale = getArchive().getScale();
    if (titleBar == nullptr)
    {
        titleBar = std::make_unique<jTitleGUI> (*this, engine);
        addAndMakeVisible (*titleBar);
        titleBar->setBounds (0, 0, getWidth(), titleBar->getHeight());
    }

    // The scroll bar gets the width that 750 scaled units leave over, but at least 10 scaled
    // units. In a window 1125 wide at a scale of 1.5 nothing is left over, so it is 15 pixels
    // thick.
    const auto thickness = std::max (getWidth() - (int) (scale * 750), (int) (scale * 10));
    const auto below = getLocalBounds().withTrimmedTop (titleBar->getHeight());
    if (pedalView == nullptr)
    {
        pedalView = std::make_unique<touchScreenViewport> ("Pedals", true, false);
        pedalBackground =
            new jComponentWithPedalBackground (getArchive(), *pedalView, *titleBar, below.getHeight() - thickness);
        // The viewport owns the component from here on and deletes it with itself.
        pedalView->setViewedComponent (pedalBackground);
        pedalView->setScrollBarThickness (thickness);
        pedalView->setBounds (below.withHeight (thickness + pedalBackground->getAreaHeight()));
        addChildComponent (*pedalView);

        pedalFiller = std::make_unique<ColouredComponent> (juce::Colours::black);
        pedalFiller->setBounds (below.withTop (pedalView->getBottom()));
        addChildComponent (*pedalFiller);
    }

    // The background is taken by reference so that the member itself is set. A view that exists is
    // left alone together with its background.
    const auto createStack = [&] (std::unique_ptr<ViewportStack>& view, jComponentWithBackground*& background)
    {
        if (view != nullptr)
            return;
        view = std::make_unique<ViewportStack>();
        background = new jComponentWithBackground (getArchive(), *titleBar);
        view->setViewedComponent (background);
        view->setScrollBarThickness (thickness);
        view->setBounds (below);
        addChildComponent (*view);
    };
    createStack (ampView, ampBackground);
    createStack (rackView, rackBackground);
}

/** The panels belong to the modules, so they go first. */
void jEngineGUI::deleteView (int viewKind)
{
    deleteModuleGuis (viewKind);
    // The background goes with its view, so its pointer may be used again only after createViews()
    // has run.
    if (viewKind == stomps)
    {
        pedalView = nullptr;
        pedalFiller = nullptr;
    }
    else
        (viewKind == amps ? ampView : rackView) = nullptr;
}

void jEngineGUI::deleteModuleGuis (int viewKind)
{
    // Goes through every chain, not just the shown one, since the panels of all chains share one
    // background for each kind.
    for (int chain = 0; chain < jcEngine::chainCount; ++chain)
        for (int i = 0; i < engine.getModuleCount (chain, viewKind); ++i)
            engine.getModule (chain, viewKind, i)->deleteGUI();
}

juce::Viewport& jEngineGUI::getViewport (int viewKind) const
{
    // Nothing is checked here: createViews() must have run since this kind of view was last
    // deleted.
    if (viewKind == stomps)
        return *pedalView;
    return viewKind == amps ? *ampView : *rackView;
}

juce::Component* jEngineGUI::getPanel (int index) const { return engine.getModuleGUI (shownChain, shownKind, index); }

// Layout
void jEngineGUI::layoutChainView()
{
    // insertModule() holds this flag while the engine changes its chains, and does a single layout
    // itself afterwards.
    if (isChangingChains)
        return;

    // The list is emptied before the loop, so a module queued meanwhile waits for the next layout.
    // A queued module may have left the engine by now, so its pointer is looked up before it is
    // used.
    for (auto* const module : std::exchange (modulesToRebuild, {}))
        if (engine.containsModule (module))
            module->deleteGUI();

    createViews();
    pedalView->setVisible (shownKind == stomps);
    pedalFiller->setVisible (shownKind == stomps);
    ampView->setVisible (shownKind == amps);
    rackView->setVisible (shownKind == effects);

    engine.assignSplitBranches();
    std::vector<juce::Component*> panels;
    for (int i = 0; i < getShownModuleCount(); ++i)
        if (auto* const panel = engine.createModuleGUI (shownChain, shownKind, i, &getShownBackground()))
            panels.push_back (panel);

    auto& background = getShownBackground();
    const auto wasShown = [&background] (const juce::Component* panel)
    { return panel->isVisible() && panel->getParentComponent() == &background; };
    // This has to be asked before the loops below change what is visible, or every panel would
    // seem to have been shown. An empty chain passes the test too and starts at the beginning.
    if (std::none_of (panels.begin(), panels.end(), wasShown))
        getShownViewport().setViewPosition (0, 0); // another rig is seen from its beginning
    // Panels are hidden rather than deleted, so switching back finds them ready. Children that are
    // not module panels stay as they are.
    for (auto* const child : background.getChildren())
        if (dynamic_cast<jModuleGUI*> (child) != nullptr &&
            std::find (panels.begin(), panels.end(), child) == panels.end())
            child->setVisible (false); // the other chain's
    for (auto* const panel : panels)
        background.addAndMakeVisible (panel);

    if (shownKind == stomps)
        layoutPedals();
    else
        layoutStack (shownKind == amps ? *ampBackground : *rackBackground, getShownViewport());
    titleBar->refreshControls();
    repaint();
    // Every layout starts this timer again; timerCallback() stops it once buildNextPanel() finds
    // nothing more to make.
    startTimer (buildingAhead, 100);
}

/** Makes one of the panels that no view has shown yet, so that the views open at once. False when there is none. */
bool jEngineGUI::buildNextPanel()
{
    // Returning after a single panel keeps each step short. The panel is added hidden, and
    // layoutChainView() shows it when its chain and kind are chosen.
    for (int chain = 0; chain < jcEngine::chainCount; ++chain)
        for (const int kind : { stomps, amps, effects })
            for (int i = 0; i < engine.getModuleCount (chain, kind); ++i)
                if (engine.getModuleGUI (chain, kind, i) == nullptr)
                {
                    auto& background = getBackground (kind);
                    background.addChildComponent (engine.createModuleGUI (chain, kind, i, &background));
                    return true;
                }
    return false;
}

void jEngineGUI::layoutPedals()
{
    // Each panel lies 70 pixels to the right of the summed widths before it: two pedals 200 and
    // 150 wide land at 70 and 270, and the row end is passed on as 350, without the 70.
    int width = 0, bottom = std::max (pedalView->getHeight(), 620);
    for (int i = 0; i < getShownModuleCount(); ++i)
        if (auto* const panel = getPanel (i))
        {
            panel->setTopLeftPosition (width + 70, pedalBackground->getPedalTop());
            width += panel->getWidth();
            bottom = std::max (bottom, panel->getBottom());
        }
    pedalBackground->setPedalRowEnd (width);

    auto right = pedalBackground->getAddButton().getRight();
    // Either the button or the last panel may reach further right. 200 pixels stay free behind
    // whichever does, and the background never gets narrower than its view.
    if (const auto* const last = getPanel (getShownModuleCount() - 1))
        right = std::max (right, last->getRight());
    pedalBackground->setSize (std::max (pedalView->getWidth(), right + 200), bottom);
}

void jEngineGUI::layoutStack (jComponentWithBackground& background, juce::Viewport& view)
{
    int height = 0;
    for (int i = 0; i < getShownModuleCount(); ++i)
        if (auto* const panel = getPanel (i))
        {
            panel->setTopLeftPosition (0, height);
            height += panel->getHeight();
        }

    // The 200 scaled units below the modules count when deciding whether the stack fits. Modules
    // 900 high at a scale of 1.5 need 1200: a view of 1000 then gets a background of 1264 and
    // scrolls, while one of 1200 keeps its own height and does not.
    const auto needed = (int) (height + getArchive().getScale() * 200);
    background.setSize (getWidth(), view.getHeight() < needed ? needed + 64 : view.getHeight());
    background.setStackHeight (height);
}

// Carrying modules
jEngineGUI::ModuleSpot jEngineGUI::findModuleAtPoint (juce::Point<int> point, bool scrollsNearEdges)
{
    const int count = getShownModuleCount();
    // An empty chain gives -1. A point that hits no panel gives the count instead, which
    // getInsertMarkerBounds() reads as the place behind the last module.
    if (count == 0)
        return { nullptr, shownKind, -1 };

    auto& view = getShownViewport();
    if (scrollsNearEdges)
    {
        // The pull of the near edge is subtracted from that of the far one, so the sign gives the
        // direction. In a view 1000 wide, x = 950 gives 5 - 0 = 5 pixels onward, and x = 50 gives
        // 5 back. Pedals scroll across, stacks scroll down.
        const auto inView = view.getLocalPoint (this, point);
        const auto step =
            shownKind == stomps
                ? juce::Point (dragAutoScrollStep (view.getWidth() - inView.x) - dragAutoScrollStep (inView.x), 0)
                : juce::Point (0, dragAutoScrollStep (view.getHeight() - inView.y) - dragAutoScrollStep (inView.y));
        view.setViewPosition (view.getViewPosition() + step);
    }

    // The search follows the scrolling, so the panels are tested where they lie now.
    for (int i = 0; i < count; ++i)
        if (const auto* const panel = getPanel (i))
            if (panel->getLocalBounds().contains (panel->getLocalPoint (this, point)))
                return { engine.getModule (shownChain, shownKind, i), shownKind, i };
    return { nullptr, shownKind, count };
}

juce::Rectangle<int> jEngineGUI::getInsertMarkerBounds (juce::Component& target, int index, bool wholeModule)
{
    const int count = getShownModuleCount();
    if (wholeModule)
    {
        const auto* const panel = getPanel (index);
        return panel != nullptr ? target.getLocalArea (panel, panel->getLocalBounds()) : juce::Rectangle<int>();
    }

    // From count upwards the index means the gap behind the last module, and the marker takes that
    // module's far edge. A lower index takes the near edge of its own module, with negative ones
    // counted as 0. Without a panel the place is empty and the marker starts from 0.
    const bool isBehindLast = index >= count;
    const auto* const panel = getPanel (isBehindLast ? count - 1 : std::max (index, 0));
    const auto place = panel != nullptr ? panel->getBounds() : juce::Rectangle<int>();
    auto& background = getShownBackground();
    if (shownKind == stomps)
    {
        const auto height = (int) (getArchive().getScale() * 288);
        return target.getLocalArea (&background, juce::Rectangle (isBehindLast ? place.getRight() : place.getX(),
                                                                  pedalBackground->getPedalTop(), 2, height));
    }

    const auto y = isBehindLast ? place.getBottom() : place.getY();
    // A line that has been scrolled out above the visible part gives an empty rectangle instead of
    // a marker.
    if (y < getShownViewport().getViewPositionY())
        return {};
    return target.getLocalArea (&background, juce::Rectangle (0, y, background.getWidth(), 2));
}

void jEngineGUI::forwardWheelToShownView (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    // The event may come from another component, so its position is converted to the view's own
    // coordinates first.
    auto& view = getShownViewport();
    view.mouseWheelMove (event.getEventRelativeTo (&view), wheel);
}
