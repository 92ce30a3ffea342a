/*
 * Lays out one bank as a floating head, an optional first row, its presets and the details of one
 * of them. rebuildPresets works out the area of every preset but makes no strips for them, except
 * one whose name is to be edited. makeRows and removeRows then create and delete strips as the
 * visible area moves. Changes that come from the rows themselves go through rebuildLater, whose
 * posted message rebuilds the bank, has the list place the banks again and scrolls to the result.
 */
#include "gui/editor/browser/bankwithpresetspanel.h"

#include "engine/jcengine/jcengine.h"
#include "gui/editor/browser/bankbackgroundpanel.h"
#include "gui/editor/browser/preset_metainfo.h"
#include "gui/editor/browser/presetorbankbutton.h"

// The setup and the list are kept by reference and must outlive the bank.
bankwithpresetspanel::bankwithpresetspanel (const BrowserSetup& s, bankbackgroundpanel& l, const bankinfo& b, int width)
    : setup (s), list (l), bank (b)
{
    // The width has to be set first, as rebuildPresets lays out with getWidth() and then sets the
    // height.
    setSize (width, 0);
    rebuildPresets();
}

// Open names are committed while the strips still exist; the members are destroyed only after this
// body.
bankwithpresetspanel::~bankwithpresetspanel() { keepWritten(); }

juce::Rectangle<int> bankwithpresetspanel::getHeadArea() const { return { 0, headTop, getWidth(), setup.scaled (30) }; }

void bankwithpresetspanel::placeHead (int visibleTop)
{
    // The head follows the visible top but stays inside the bank. With a height of 330 and a head
    // of 30, a top of -50 gives 0, 120 gives 120 and 400 gives 300. The inner max keeps the upper
    // limit from going negative when a search leaves the height at 0.
    headTop = juce::jlimit (0, std::max (0, getHeight() - getHeadArea().getHeight()), visibleTop);
    if (head != nullptr)
        head->setTopLeftPosition (0, headTop);
}

juce::Rectangle<int> bankwithpresetspanel::getAreaOf (const juce::String& presetId) const
{
    const int headHeight = getHeadArea().getHeight();
    // The area starts one head height above the row, so that the head doesn't cover the preset
    // once it is scrolled into view: a row from 90 to 120 with a head of 30 gives 60 to 120.
    // Unfolded details are included at the bottom.
    for (const auto& r : rows)
        if (r.preset.id == presetId)
            return r.area.withTop (r.area.getY() - headHeight)
                .withBottom (info != nullptr && presetId == unfoldedPreset ? info->getBottom() : r.area.getBottom());
    // This is the head's place at the top of the bank, not where it floats now.
    return { getWidth(), headHeight };
}

bool bankwithpresetspanel::shows (const bankinfo& now) const
{
    // Read with the present search and folding, and compared in order, so a moved preset counts as
    // a change, too. A folded bank has no presets on either side, so only its id and name count.
    const auto presets = findPresets();
    return now.getId() == bank.getId() && now.getName() == bank.getName() &&
           std::equal (presets.begin(), presets.end(), rows.begin(), rows.end(),
                       [] (const presetinfo& preset, const Row& r)
                       { return preset.id == r.preset.id && preset.getName() == r.preset.getName(); });
}

void bankwithpresetspanel::setBank (const bankinfo& now)
{
    // The head was built with the old name; getHead makes a new one when it is next needed. The
    // rows are left as they are.
    if (now.getName() != bank.getName())
        head = nullptr;
    bank = now;
}

void bankwithpresetspanel::unfold()
{
    isUnfolded = true;
    if (head != nullptr)
        head->setUnfolded (true);
    rebuildPresets();
}

void bankwithpresetspanel::unfoldLater (bool shouldBeUnfolded)
{
    // Folding clears isJustUnfolded, so that only an unfolded bank is scrolled into view.
    isUnfolded = isJustUnfolded = shouldBeUnfolded;
    rebuildLater();
}

void bankwithpresetspanel::toggleInfo (const juce::String& presetId)
{
    // The same preset again closes its details, and another one takes its place, so no more than
    // one is unfolded.
    unfoldedPreset = presetId == unfoldedPreset ? juce::String() : presetId;
    rebuildLater();
}

// Rows
void bankwithpresetspanel::rebuildPresets (const juce::String& presetToEdit)
{
    // Must come before rows.clear(), which deletes the strips with their open names. The presets
    // read below then have the new names.
    keepWritten();
    rows.clear();
    firstRow = nullptr;
    info = nullptr;

    // A search opens a folded bank without touching isUnfolded, so the bank folds again when the
    // search is cleared.
    const bool isSearched = list.getSearch().isNotEmpty(), isOpen = isUnfolded || isSearched;
    int y = getHeadArea().getHeight();
    const auto place = [&] (juce::Component& component, int height)
    {
        component.setBounds (0, y, getWidth(), height);
        addAndMakeVisible (component);
        y += height;
    };

    if (!isOpen)
        unfoldedPreset.clear();
    else if (!isSearched && !setup.isLoadOnly())
    {
        firstRow = createFirstRow();
        place (*firstRow, setup.scaled (bank.writable ? 35 : 30));
    }
    for (const auto& preset : findPresets())
    {
        // Only the area is stored; getStrip makes the strip when it is needed. At a scale of 1, a
        // writable bank has its head from 0 to 30, the first row from 30 to 65 and its presets
        // from 65 to 95, 95 to 125 and so on. Details push the presets after them down.
        rows.push_back ({ preset, { 0, y, getWidth(), setup.scaled (30) }, nullptr });
        y = rows.back().area.getBottom();
        if (preset.id != unfoldedPreset)
            continue;
        if (setup.isLibrary)
            info = std::make_unique<preset_metainfo_ACT> (setup, list, bank, preset, getWidth());
        else
            info = std::make_unique<preset_metainfo_PRESET> (setup, list, bank, preset, getWidth());
        place (*info, info->getHeight());
    }
    // A bank without a match takes no room during a search, not even for its head.
    setSize (getWidth(), isSearched && rows.empty() ? 0 : y);

    // The strip is made here even if it is out of view; removeRows leaves it alone while it is in
    // use.
    for (auto& r : rows)
        if (presetToEdit.isNotEmpty() && r.preset.id == presetToEdit)
            getStrip (r).startRename();
    repaint();
}

std::vector<presetinfo> bankwithpresetspanel::findPresets() const
{
    const auto& search = list.getSearch();
    if (!isUnfolded && search.isEmpty())
        return {};
    auto presets = list.getPresets (bank);
    const auto isFound = [&] (const presetinfo& preset)
    {
        // Capitals don't matter: "pad" finds "Warm Pad". The description is only fetched if the
        // name doesn't match.
        return preset.getName().containsIgnoreCase (search) ||
               list.getDescription (bank, preset).containsIgnoreCase (search);
    };
    if (search.isNotEmpty())
        presets.erase (std::remove_if (presets.begin(), presets.end(), std::not_fn (isFound)), presets.end());
    return presets;
}

void bankwithpresetspanel::rebuildLater (const juce::String& presetToEdit)
{
    // An empty id leaves an earlier request to edit in place; of several ids the last one counts.
    if (presetToEdit.isNotEmpty())
        presetToEditLater = presetToEdit;
    // Several requests before the message arrives lead to a single rebuild.
    if (!std::exchange (isRebuildPosted, true))
        postCommandMessage (1);
}

void bankwithpresetspanel::handleCommandMessage (int)
{
    // Reset before the work, so that a request made during the rebuild posts a message of its own.
    isRebuildPosted = false;
    const auto edited = std::exchange (presetToEditLater, {});
    rebuildPresets (edited);
    // The height may have changed, so the banks are placed again before reveal uses their
    // positions.
    list.layoutBanks();
    if (std::exchange (isJustUnfolded, false))
        list.reveal (getBounds());
    else if (edited.isNotEmpty())
        list.reveal (getAreaOf (edited) + getPosition());
}

std::unique_ptr<juce::Component> bankwithpresetspanel::createFirstRow()
{
    if (!bank.writable)
        return std::make_unique<newpresetstrip_read_only> (setup.scale);

    const auto create = [this] (const char* text, const char* icon, std::function<void()> onClick) {
        return std::make_unique<PresetOrBankButton> (text, icon, setup.skins, browsercolours::preset,
                                                     std::move (onClick));
    };
    return std::make_unique<FirstRow> (
        create ("Save as new preset", "SVG/SaveIcon.svg", [this] { saveAsNewPreset(); }),
        create ("Import preset", "SVG/ImportIcon.svg", [this] { list.importPreset (getBankId()); }));
}

void bankwithpresetspanel::saveAsNewPreset()
{
    if (setup.engine == nullptr)
        return;
    // What is heard may be a gig slot.
    const auto id = setup.engine->getHeardEngine().savePresetToBank (getBankId(), "Preset with no name", true);
    if (id.isEmpty())
        return;
    // The new preset appears with its details unfolded and its name open for writing.
    unfoldedPreset = id;
    // Not at once: a rebuild deletes the first row, and with it the button whose click is still
    // running.
    rebuildLater (id);
    list.refreshPresets();
}

bankstrip& bankwithpresetspanel::getHead()
{
    if (head == nullptr)
    {
        head = std::make_unique<bankstrip> (setup, *this, bank, list.getSearch().isNotEmpty(), isUnfolded, getWidth());
        head->setCurrent (list.getPlaying().bank == getBankId());
        head->setTopLeftPosition (0, headTop);
        head->setAlwaysOnTop (true); // its presets scroll away below it
        addAndMakeVisible (*head);
    }
    return *head;
}

presetstrip& bankwithpresetspanel::getStrip (Row& r)
{
    if (r.strip == nullptr)
    {
        // Worked out when the strip is made, so one that was removed and comes back shows the
        // present state.
        const presetstrip::State now{ list.getPlaying() == PresetIds{ getBankId(), r.preset.id },
                                      r.preset.id == unfoldedPreset };
        r.strip = std::make_unique<presetstrip> (setup, *this, bank, r.preset, now, getWidth());
        r.strip->setTopLeftPosition (r.area.getPosition());
        addAndMakeVisible (*r.strip);
    }
    return *r.strip;
}

void bankwithpresetspanel::makeRows (juce::Rectangle<int> area)
{
    // Comes first, because getHeadArea depends on where the head was placed.
    placeHead (area.getY());
    // setCurrent is repeated for a head that was already there, since another bank may be playing
    // by now.
    if (getHeight() > 0 && getHeadArea().intersects (area))
        getHead().setCurrent (list.getPlaying().bank == getBankId());
    for (auto& r : rows)
        if (r.area.intersects (area))
            getStrip (r);
}

void bankwithpresetspanel::removeRows (juce::Rectangle<int> area)
{
    // A strip that is being written in or carried stays, even out of view; deleting it would break
    // that off.
    if (head != nullptr && !getHeadArea().intersects (area) && !head->isInUse())
        head = nullptr;
    for (auto& r : rows)
        if (r.strip != nullptr && !r.area.intersects (area) && !r.strip->isInUse())
            r.strip = nullptr;
}

void bankwithpresetspanel::startRename() { getHead().startRename(); }

void bankwithpresetspanel::keepWritten()
{
    if (head != nullptr)
        head->commitRename();
    for (const auto& r : rows)
        if (r.strip != nullptr)
            r.strip->commitRename();
}

/** What scrolls back into view has it, too. */
void bankwithpresetspanel::nameWritten()
{
    if (const auto now = jPresetManager::getInstance().findBank (getBankId()))
        bank = *now;
    // The strip has the new name, but getStrip builds later strips from the row, so the row needs
    // it as well.
    for (auto& r : rows)
        if (r.strip != nullptr)
            r.preset = r.strip->getPreset();
    list.showPlayingName();
}

bool bankwithpresetspanel::isInUse() const
{
    return (head != nullptr && head->isInUse()) || (info != nullptr && info->isInUse()) ||
           std::any_of (rows.begin(), rows.end(),
                        [] (const Row& r) { return r.strip != nullptr && r.strip->isInUse(); });
}

// Carrying presets
juce::Rectangle<int> bankwithpresetspanel::getCarriedArea (const PresetDrag& drag) const
{
    if (drag.carried.bank == getBankId())
        for (const auto& r : rows)
            if (r.preset.id == drag.carried.preset)
                return (info != nullptr && r.preset.id == unfoldedPreset ? r.area.getUnion (info->getBounds()) : r.area)
                    .withTrimmedRight (5);
    return {};
}

// Works out a new picture for this bank and, if the mouse is over a valid place, writes the target
// into drag. Otherwise the target in drag is left as it was, and only the empty answer tells that
// nothing was found here.
std::optional<int> bankwithpresetspanel::followDrag (PresetDrag& drag)
{
    std::optional<int> height;
    DragPicture now;
    now.carried = getCarriedArea (drag);
    const auto mouse = getMouseXYRelative();
    if (drag.isMoving && getLocalBounds().contains (mouse))
    {
        now.mouse = mouse;
        const auto aim = [&] (const juce::String& beforeId, juce::Rectangle<int> target, int y)
        {
            drag.targetBankId = getBankId();
            drag.beforeId = beforeId;
            now.target = target;
            height = y;
        };
        now.isHeader = getHeadArea().contains (mouse);
        // Dropping on the head means the end of the bank, and is offered only for a preset from
        // another bank.
        if (now.isHeader && drag.carried.bank != getBankId())
            aim ("last", getHeadArea(), getHeadArea().getBottom() - 4);
        // Anywhere on a row means the place before its preset, though only the upper third is
        // marked: 10 of 30 pixels. The carried preset is no target for itself.
        for (const auto& r : rows) // the head floats over them
            if (!now.isHeader && r.area.contains (mouse) && r.preset.id != drag.carried.preset)
                aim (r.preset.id, r.area.withHeight (r.area.getHeight() / 3), r.area.getY());
    }

    // The old area is repainted as well as the new one, or the previous marks would stay on
    // screen.
    repaint (dragPicture.getArea());
    dragPicture = now;
    repaint (dragPicture.getArea());
    return height;
}

// Painted after the children, so that the marks lie above the strips.
void bankwithpresetspanel::paintOverChildren (juce::Graphics& g) { dragPicture.paint (g, list.getDrag(), *this); }
