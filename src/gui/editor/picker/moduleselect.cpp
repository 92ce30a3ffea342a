/*
 * Lets the player pick a module from a scrolling list and hands the choice to the listener as the
 * dialog's result. The constructor makes a unit for each suitable catalogue entry, derives the
 * header's buttons from those units, and then lays out the list. With a negative view kind all
 * categories are on offer and the buttons filter the list; for a particular view they only scroll
 * to a kind. What a choice means depends on the target, which can still be changed while the
 * picker exists.
 */
#include "gui/editor/picker/moduleselect.h"

#include "engine/modules/modulecatalogue.h"
#include "gui/editor/window/jenginegui.h"

namespace
{
constexpr int scrollBarWidth = 12;

/** What the picker shows for a kind of view. */
struct PickerView
{
    const char* title;
    juce::StringArray categories;
};

// Any other kind, negative ones included, gets the last answer. Its category is then just what the
// list shows at first, since buildList() doesn't filter by category for negative kinds.
PickerView getView (int viewKind)
{
    if (viewKind == jEngineGUI::stomps)
        return { "Select a pedal", { "Pedals" } };
    if (viewKind == jEngineGUI::amps)
        return { "Select an amp, cabinet or utility", { "Speakers", "Amps" } };
    if (viewKind == jEngineGUI::effects)
        return { "Select a studio effect", { "Effects" } };
    return { "Module select", { "Amps" } };
}

/** Pedals, effects and amplifiers, what players look for most often first. Kinds that nobody knows stand behind. */
int getRank (const juce::String& kind)
{
    static const juce::StringArray kinds{ "Drive",     "Echo",  "Reverb",      "Modulation", "Dynamics", "Equaliser",
                                          "Filter",    "Pitch", "Loudspeaker", "Clean",      "Crunch",   "High gain",
                                          "All-round", "Bass",  "Clones",      "Tools" };
    const int rank = kinds.indexOf (kind, true);
    // A kind that isn't listed gets 16, one behind "Tools" with 15.
    return rank < 0 ? kinds.size() : rank;
}

/** The parts of a module that comes in several, and modules that would have no panel there, aren't for the player. */
bool isOffered (const moduleCatalogueEntry& module, int viewKind)
{
    const bool hasPanel = viewKind < 0 || (viewKind == jEngineGUI::stomps ? module.hasPedalGui : module.hasRackGui);
    return hasPanel && module.archivePath.isNotEmpty() && !module.name.contains ("[1]") &&
           !module.name.contains ("[2]");
}
} // namespace

moduleselect::moduleselect (jEngineGUI& editor, genericlistener* listener, const jSimpleArchive* archive, int kind,
                            bool shouldInsertAtOnce, int index)
    : jpseudomodaldialog (&editor, listener, archive, getView (kind).title), viewKind (kind),
      insertsAtOnce (shouldInsertAtOnce), indexToReplace (index),
      header (juce::Colour (viewKind < 0 ? 0xff334455 : 0xff000000))
{
    const auto& pictures = archive != nullptr ? *archive : editor.getArchive();
    const auto scale = pictures.getScale();
    const int width = (int) (650 * scale);
    const int height = getRoomForList();

    // Has to come before the header, whose names are collected from the units.
    buildList (pictures, width - 2 * scrollBarWidth);
    juce::StringArray names;
    if (viewKind < 0)
    {
        for (const auto& unit : units)
            names.mergeArray (unit->getCategories(), true);
        names.sort (true);
        // Put in after sorting, so that it stays in front.
        names.insert (0, "All");
        buildHeader (width, 64, names, [this] (const juce::String& name) { showCategory ({ name }); });
    }
    else
    {
        // The units are sorted by rank already, so the buttons come out in the same order.
        for (const auto& unit : units)
            names.addIfNotAlreadyThere (unit->getKind());
        names.removeEmptyStrings();
        buildHeader (width, (int) (32 * scale), names, [this] (const juce::String& name) { showKind (name); });
    }
    view.setScrollBarThickness (scrollBarWidth);
    view.setViewedComponent (&list, false);
    view.setBounds (0, header.getHeight(), width, height - header.getHeight());
    addAndMakeVisible (view);
    // Comes after the view has its bounds, because showCategory() measures against them.
    showCategory (getView (viewKind).categories);
    centreInParent (width, height);
}

void moduleselect::setTarget (int index, bool shouldInsertAtOnce)
{
    indexToReplace = index;
    insertsAtOnce = shouldInsertAtOnce;
}

// The list
void moduleselect::buildList (const jSimpleArchive& archive, int width)
{
    const auto categories = getView (viewKind).categories;
    const auto belongsHere = [&] (const moduleCatalogueEntry& module)
    {
        return viewKind < 0 ||
               std::any_of (categories.begin(), categories.end(),
                            [&module] (const juce::String& name) { return module.categories.contains (name, true); });
    };

    const auto& catalogue = moduleCatalogue::getInstance();
    for (int i = 0; i < catalogue.size(); ++i)
        if (const auto& module = *catalogue.getEntry (i); isOffered (module, viewKind) && belongsHere (module))
            list.addChildComponent (
                *units.emplace_back (std::make_unique<moduleunit> (*this, module, viewKind, archive, width)));
    // Stable, so modules of the same kind keep the order of the catalogue.
    std::stable_sort (units.begin(), units.end(),
                      [] (const auto& a, const auto& b) { return getRank (a->getKind()) < getRank (b->getKind()); });
}

void moduleselect::buildHeader (int width, int height, const juce::StringArray& names,
                                const std::function<void (const juce::String&)>& choose)
{
    header.setSize (width, height);
    addAndMakeVisible (header);

    // As wide as the list below. What the texts leave free is shared out evenly.
    constexpr int gap = 4;
    // Each button gives up one gap from its share, but none is needed after the last, hence the
    // extra one. At a width of 650 with buttons of 100, 150 and 200, 180 is spare: they become
    // 156, 206 and 256 wide and end at 632, as the list does.
    int spare = width - 2 * scrollBarWidth + gap;
    for (const auto& name : names)
    {
        auto& choice = *choices.emplace_back (std::make_unique<juce::TextButton> (name));
        choice.onClick = [choose, name] { choose (name); };
        header.addAndMakeVisible (choice);
        choice.setSize (choice.getBestWidthForHeight (height - gap), height - gap);
        spare -= choice.getWidth();
    }
    int x = scrollBarWidth / 2;
    for (int left = names.size(); const auto& choice : choices)
    {
        // Dividing what is left by the buttons still to come loses no pixel to rounding: 10 among
        // three gives 3, 3 and 4.
        const int share = spare / left--;
        spare -= share;
        choice->setBounds (x, gap / 2, choice->getWidth() + share - gap, choice->getHeight());
        x = choice->getRight() + gap;
    }
}

/** One below the other. Among the amplifiers, those that are nothing else come first. */
void moduleselect::showCategory (const juce::StringArray& names)
{
    // Collects in the order of the names, and takes a unit only once: with "Speakers" and "Amps",
    // one that is in both stays among the speakers.
    std::vector<moduleunit*> shown;
    for (const auto& name : names)
        for (const bool isOnlyThat : { true, false })
            for (const auto& unit : units)
            {
                // True for every name but "Amps", so the second round adds nothing for those.
                // Amplifiers with further categories wait for that round.
                const bool isFirstRound = !name.equalsIgnoreCase ("Amps") || unit->getCategories().size() == 1;
                if ((name == "All" || unit->getCategories().contains (name, true)) && isFirstRound == isOnlyThat &&
                    std::find (shown.begin(), shown.end(), unit.get()) == shown.end())
                    shown.push_back (unit.get());
            }

    for (const auto& unit : units)
        unit->setVisible (false);
    int height = 0;
    for (auto* const unit : shown)
    {
        unit->setTopLeftPosition (scrollBarWidth / 2, height);
        unit->setVisible (true);
        height = unit->getBottom();
    }
    // The list gives up the width of the scroll bar only when it is taller than the view, and is
    // never shorter than the view.
    const bool scrolls = height > view.getHeight();
    list.setSize (view.getWidth() - (scrolls ? scrollBarWidth : 0), std::max (height, view.getHeight()));
    view.setViewPosition (0, 0);
}

// Scrolls and hides nothing. It relies on the positions that showCategory() has set, and goes to
// the first unit of that kind in order of rank.
void moduleselect::showKind (const juce::String& kind)
{
    for (const auto& unit : units)
        if (unit->getKind() == kind)
            return view.setViewPosition (0, unit->getY());
}

// The choice
void moduleselect::moduleChosen (const juce::String& name)
{
    // Inserting at once wins over an index to replace, and reports the UUID where the other two
    // report the name. A negative index means that there is nothing to replace.
    if (insertsAtOnce)
        closeWithResult ("Insert UUID", moduleCatalogue::getInstance().getUuidByName (name), -1);
    else if (indexToReplace >= 0)
        closeWithResult ("Replace module", name, indexToReplace);
    else
        closeWithResult ("Select a module", name);
}
