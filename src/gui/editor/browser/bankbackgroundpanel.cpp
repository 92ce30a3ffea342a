/*
 * Shows banks and their presets as a scrolling list below a search field. rebuildBanks() makes
 * every bank panel anew, while showAgain() keeps those whose bank still exists; both end in
 * layoutBanks(), which places the panels and then has them make the rows in view. What to list and
 * what plays comes from the derived classes at the end, one for presets and one for recordings.
 * rebuildBanks() has to run before layoutBanks() or clearSearch(), because it creates the search
 * field they use.
 */
#include "gui/editor/browser/bankbackgroundpanel.h"

#include "engine/jcengine/jcengine.h"
#include "gui/editor/browser/actlibrary.h"
#include "gui/editor/browser/bankwithpresetspanel.h"
#include "gui/editor/browser/presetorbankbutton.h"
#include "gui/editor/browser/presetsearch.h"
#include "gui/framework/control/bubblemessage.h"
#include "gui/framework/control/secondclick.h"
#include "storage/sharedfolder.h"

namespace
{
enum Commands
{
    rebuildCommand = 1,
    removeRowsCommand = 2,
    shownAgainCommand = 252525 ///< of a kept dialog
};

jPresetManager& getStore() { return jPresetManager::getInstance(); }
} // namespace

bankbackgroundpanel::bankbackgroundpanel (const BrowserSetup& s, int width, int height)
    : setup (s), visibleHeight (height)
{
    setSize (width, height);
    setWantsKeyboardFocus (true); // else a click on any row would put the caret into the search
    startTimer (1000);
}

bankbackgroundpanel::~bankbackgroundpanel()
{
    // The hint is shown on the top-level component, so it has to be removed here. The bank panels
    // still exist at this point, as members are destroyed only after the body.
    deleteIfBubbleMessage (dragHint);
    keepWritten();
}

// Building
void bankbackgroundpanel::rebuildLater (const juce::String& bankToEdit)
{
    // Only a message is posted, because the caller may be a row or button that the rebuild
    // destroys. It has returned by the time the message arrives.
    bankToEditLater = bankToEdit;
    postCommandMessage (rebuildCommand);
}

void bankbackgroundpanel::handleCommandMessage (int commandId)
{
    if (commandId == rebuildCommand)
        rebuildBanks (std::exchange (bankToEditLater, {}));
    else if (commandId == shownAgainCommand)
        showAgain();
    else if (commandId == removeRowsCommand)
        for (const auto& bank : banks)
            bank->removeRows (getVisibleArea() - bank->getPosition());
}

void bankbackgroundpanel::rebuildBanks (const juce::String& bankToEdit)
{
    banks.clear();
    newBankRow = nullptr;
    // The field outlives rebuilds: its own callback starts one for a new text and must not destroy
    // the field it runs in.
    if (searchField == nullptr)
    {
        searchField = std::make_unique<PresetSearchComponent> (
            [this] (const juce::String& text)
            {
                search = text;
                rebuildBanks();
            },
            setup.skins);
        searchField->setBounds (5, 5, getWidth() - 10, setup.scaled (30));
        addAndMakeVisible (*searchField);
    }

    if (search.isEmpty() && !setup.isLoadOnly())
    {
        const auto create = [this] (const char* text, const char* icon, std::function<void()> onClick) {
            return std::make_unique<PresetOrBankButton> (text, icon, setup.skins, browsercolours::bank,
                                                         std::move (onClick));
        };
        newBankRow =
            std::make_unique<FirstRow> (create ("Create new bank", "SVG/CreateIcon.svg",
                                                [this] { rebuildLater (getStore().createBank ("Empty bank")); }),
                                        create ("Import bank", "SVG/ImportIcon.svg", [this] { importBank(); }));
        addAndMakeVisible (*newBankRow);
    }

    playing = findPlaying();
    bankwithpresetspanel* edited = nullptr;
    for (const auto& bank : getBankList())
    {
        auto& panel = addBank (bank);
        if (bankToEdit.isNotEmpty() && bank.getId() == bankToEdit)
            edited = &panel;
    }
    layoutBanks();
    if (edited != nullptr)
    {
        // Stretching the area to the visible height around its centre puts the bank in the middle:
        // one at 1000, 40 high, becomes 820 to 1220 in a view of 400. The bounds are right only
        // after layoutBanks().
        if (const auto area = edited->getBounds(); !getVisibleArea().contains (area))
            reveal (area.withSizeKeepingCentre (area.getWidth(), visibleHeight));
        edited->startRename();
    }
}

bankwithpresetspanel& bankbackgroundpanel::addBank (const bankinfo& bank)
{
    auto& panel = *banks.emplace_back (std::make_unique<bankwithpresetspanel> (setup, *this, bank, getWidth() - 10));
    addAndMakeVisible (panel);
    return panel;
}

void bankbackgroundpanel::openBank (const juce::String& bankId)
{
    // Without an id the bank of what plays is meant. If the wanted bank isn't listed, the first
    // one is opened instead.
    const auto& wanted = bankId.isNotEmpty() ? bankId : playing.bank;
    const auto found =
        std::find_if (banks.begin(), banks.end(), [&wanted] (const auto& bank) { return bank->getBankId() == wanted; });
    if (banks.empty())
        return;
    auto& bank = found != banks.end() ? **found : *banks.front();
    bank.unfold();
    // Unfolding can change the height, so the banks are placed again before a position is read.
    layoutBanks();
    // The search above the banks stays in view as long as what plays does.
    reveal (bank.getBankId() == playing.bank ? bank.getAreaOf (playing.preset) + bank.getPosition() : bank.getBounds());
}

void bankbackgroundpanel::showNewPreset (const juce::String& bankId, const std::vector<presetinfo>& before)
{
    const auto bank =
        std::find_if (banks.begin(), banks.end(), [&bankId] (const auto& b) { return b->getBankId() == bankId; });
    if (bank == banks.end())
        return;
    // If several ids are new, each preset is revealed in turn and the view ends at the last.
    for (const auto& preset : getStore().getPresets (bankId))
        if (std::none_of (before.begin(), before.end(), [&preset] (const auto& old) { return old.id == preset.id; }))
        {
            (*bank)->unfold();
            layoutBanks();
            reveal ((*bank)->getAreaOf (preset.id) + (*bank)->getPosition());
        }
}

void bankbackgroundpanel::clearSearch() { searchField->clear(); }

void bankbackgroundpanel::keepWritten()
{
    for (const auto& bank : banks)
        bank->keepWritten();
}

void bankbackgroundpanel::layoutBanks()
{
    // The search field begins at 5, so the rows start 25 pixels below its end: with a field 30
    // high, at 60.
    int y = searchField->getHeight() + 30;
    const auto place = [&] (juce::Component& component, int height)
    {
        component.setBounds (5, y, getWidth() - 10, height);
        y += height;
    };
    if (newBankRow != nullptr)
        place (*newBankRow, setup.scaled (35));
    for (const auto& bank : banks)
        place (*bank, bank->getHeight());
    // At least one pixel more than the visible height, so a view of that height can always be
    // scrolled.
    setSize (getWidth(), std::max (y + 5, visibleHeight + 1));
    repaint();
    showRows();
}

void bankbackgroundpanel::paint (juce::Graphics& g)
{
    // The list of banks isn't filtered here; a search without a hit shows in panels that all have
    // no height.
    if (search.isEmpty() ||
        std::any_of (banks.begin(), banks.end(), [] (const auto& bank) { return bank->getHeight() > 0; }))
        return;
    g.setColour (browsercolours::text);
    g.setFont (14.0f * (float) setup.scale);
    g.drawText ("Nothing found", 0, searchField->getBottom(), getWidth(), setup.scaled (80),
                juce::Justification::centred);
}

void bankbackgroundpanel::refreshPresets()
{
    playing = findPlaying();
    for (const auto& bank : banks)
        bank->rebuildLater();
}

/** Other windows and programs may have changed the banks. Those that are still there stay as the player left them. */
void bankbackgroundpanel::showAgain()
{
    // Panels still wanted move over in the new order, and the rest are destroyed on return. With
    // A, B and C shown and C, A and D listed now, C and A are kept, D is made and B goes. A moved
    // panel leaves null behind, hence the check below.
    auto before = std::exchange (banks, {});
    for (const auto& bank : getBankList())
    {
        const auto known = std::find_if (before.begin(), before.end(),
                                         [&bank] (const auto& panel)
                                         { return panel != nullptr && panel->getBankId() == bank.getId(); });
        if (known != before.end())
            banks.push_back (std::move (*known));
        else
            addBank (bank);
        banks.back()->setBank (bank);
    }
    layoutBanks();
    refreshPresets();
}

void bankbackgroundpanel::timerCallback()
{
    const int state = getStoreState();
    // These ways out leave shownState as it was, so a change that comes at a bad moment is noticed
    // again at a later tick, once no row is in use and no mouse button is down.
    if (state == shownState || !isShowing() || juce::ModifierKeys::currentModifiers.isAnyMouseButtonDown() ||
        std::any_of (banks.begin(), banks.end(), [] (const auto& bank) { return bank->isInUse(); }))
        return;
    shownState = state;

    // What the player has changed in here is shown already, and he may be clicking on.
    const auto now = getBankList();
    if (findPlaying() != playing ||
        !std::equal (now.begin(), now.end(), banks.begin(), banks.end(),
                     [] (const auto& bank, const auto& panel) { return panel->shows (bank); }))
        showAgain();
}

// The view
juce::Rectangle<int> bankbackgroundpanel::getVisibleArea() const
{
    const auto* const view = findParentComponentOfClass<juce::Viewport>();
    return view != nullptr ? view->getViewArea() : juce::Rectangle (getWidth(), visibleHeight);
}

void bankbackgroundpanel::showRows()
{
    // Each bank gets the area in its own coordinates: for a bank at 500, a view from 400 to 800
    // becomes -100 to 300.
    const auto area = getVisibleArea();
    for (const auto& bank : banks)
        bank->makeRows (area - bank->getPosition());
    postCommandMessage (removeRowsCommand); // the mouse may be turning its wheel over one of them
    catchSecondClick (*this);
}

void bankbackgroundpanel::reveal (juce::Rectangle<int> area)
{
    auto* const view = findParentComponentOfClass<juce::Viewport>();
    if (view == nullptr)
        return;
    // Scrolls no further than needed. An area higher than the view shows its top rather than its
    // end: in a view of 400 at 0, an area from 350 to 450 scrolls to 50, but one from 300 to 900
    // scrolls to 300.
    const auto seen = view->getViewArea();
    if (area.getY() < seen.getY())
        view->setViewPosition (0, area.getY());
    else if (area.getBottom() > seen.getBottom())
        view->setViewPosition (0, std::min (area.getY(), area.getBottom() - seen.getHeight()));
}

// Carrying a preset
void bankbackgroundpanel::beginDrag (const PresetIds& ids)
{
    drag = { ids };
    followDrag();
}

void bankbackgroundpanel::moveDrag()
{
    drag.isMoving = true;
    followDrag();
}

void bankbackgroundpanel::cancelDrag()
{
    drag = {};
    followDrag();
}

void bankbackgroundpanel::followDrag()
{
    // Read at each call, so the key can turn a move into a copy and back during the drag.
    drag.isCopy = juce::ModifierKeys::getCurrentModifiers().isCommandDown();
    // Cleared before the banks are asked, so that no target is left over from an earlier place of
    // the mouse.
    drag.targetBankId.clear();
    std::optional<int> height;
    // A bank answers with a height within itself: 40 in a bank at 300 puts the hint at 340. If
    // none answers, the hint goes.
    for (const auto& bank : banks)
        if (const auto inBank = bank->followDrag (drag))
            height = *inBank + bank->getY();

    if (!height)
        deleteIfBubbleMessage (dragHint);
    else if (auto* const top = findTopLevelGuiComponent (this))
    {
        const juce::String text = drag.isCopy ? "Copy preset here" : "Move preset here";
        const auto place = top->getLocalPoint (this, juce::Point (getMouseXYRelative().x + 20, *height));
        if (dragHint != nullptr)
            updateBubbleMessage (dragHint, text, place.x, place.y, true);
        else
            dragHint = showBubbleMessage (text, place.x, place.y, *top, true);
    }

    // A press near the edge doesn't scroll until the drag moves. Scrolling begins 20 pixels from
    // the edge, with at most 10 pixels a step.
    if (auto* const view = findParentComponentOfClass<juce::Viewport>(); view != nullptr && drag.isMoving)
    {
        const auto mouse = view->getMouseXYRelative();
        view->autoScroll (mouse.x, mouse.y, 20, 10);
    }
}

void bankbackgroundpanel::dropPreset()
{
    // Taken out before followDrag(), which clears the target and reads the key again. The drop
    // thus does what the last hint said.
    const auto dropped = std::exchange (drag, {});
    followDrag();
    if (!dropped.hasTarget())
        return;
    getStore().copyOrMovePreset (dropped.carried, dropped.targetBankId, dropped.beforeId, !dropped.isCopy);
    showPlayingName(); // the one that plays may have moved
    refreshPresets();
}

// Presets
std::vector<bankinfo> bankbackgroundpanelPRESETS::getBankList() const { return getStore().getBanks(); }

std::vector<presetinfo> bankbackgroundpanelPRESETS::getPresets (const bankinfo& bank) const
{
    return getStore().getPresets (bank.getId());
}

juce::String bankbackgroundpanelPRESETS::getDescription (const bankinfo&, const presetinfo& preset) const
{
    return jPresetManager::getPresetDescription (preset);
}

int bankbackgroundpanelPRESETS::getStoreState() const { return getStore().getChangeCount(); }

PresetIds bankbackgroundpanelPRESETS::findPlaying() const
{
    return setup.engine != nullptr ? setup.engine->getHeardEngine().getCurrentPresetIds() : PresetIds();
}

// Recordings
bankbackgroundpanelACT::bankbackgroundpanelACT (const BrowserSetup& s, int width, int height, const juce::File& where)
    : bankbackgroundpanel (s, width, height), folder (where)
{
}

std::vector<bankinfo> bankbackgroundpanelACT::getBankList() const { return ActLibrary::findAll (folder); }

std::vector<presetinfo> bankbackgroundpanelACT::getPresets (const bankinfo& bank) const
{
    // The library is opened anew for each question and isn't held open in between.
    return ActLibrary (bank.path).getRecordings();
}

juce::String bankbackgroundpanelACT::getDescription (const bankinfo& bank, const presetinfo& preset) const
{
    return ActLibrary (bank.path).describe (preset.id);
}

PresetIds bankbackgroundpanelACT::findPlaying() const
{
    const auto* const target =
        folder == getSharedFile ("profiles/output") ? "profilefilename" : "pickupprofilefilename";
    const auto path = setup.engine != nullptr ? setup.engine->getValue (target).toString() : juce::String();
    if (path.isEmpty())
        return {};
    const auto recording = juce::File::isAbsolutePath (path) ? juce::File (path) : getSharedFile (path);
    // The names match those that ActLibrary::getRecordings() gives: "profiles/output/Clean.sa/01.
    // Dry.wav" becomes bank "Clean.sa" and preset "01. Dry.wav". Only the path is split, so this
    // works for archives as for folders.
    return { recording.getParentDirectory().getFileName(), recording.getFileName() };
}
