/*
 * Keeps a flat list of items and turns it into a menu with one sub-menu per group. Adding an item
 * empties the root menu, and showText or showPopup fills it again when it is needed. An item's id
 * is its position plus one; the open menu reports this id back, and the box selects by it.
 */
#include "gui/framework/controls/fields/comboboxwithpopups.h"

#include <algorithm>

void ComboBoxWithPopups::addItem (const juce::String& text, const juce::String& group, bool isEnabled,
                                  const juce::String& remark)
{
    if (text.isEmpty())
        return;
    items.push_back ({ text, group, (int) items.size() + 1, isEnabled, remark });
    getRootMenu()->clear(); // built again when somebody looks
}

void ComboBoxWithPopups::clear (juce::NotificationType notification)
{
    items.clear();
    ComboBox::clear (notification);
}

void ComboBoxWithPopups::showText (const juce::String& text)
{
    // JUCE's setText looks for the text among the menu's items, so an emptied menu has to be
    // filled before the call below.
    const bool isNewList = getRootMenu()->getNumItems() == 0;
    if (isNewList)
        fillPopupMenu (*getRootMenu());
    // If "Clean" has id 1 in one group and id 4 in another, setText would move the choice from 4
    // to 1. After a rebuild the old id may mean another item, so the text is looked up again.
    if (isNewList || getText() != text) // groups may have items of the same text: the chosen one stays
        setText (text, juce::dontSendNotification);
}

void ComboBoxWithPopups::fillPopupMenu (juce::PopupMenu& menu) const
{
    struct Submenu
    {
        juce::String name;
        juce::PopupMenu menu;
        bool isTicked = false;
    };
    std::vector<Submenu> groups;
    const auto selected = getSelectedId();
    const auto add = [&] (juce::PopupMenu& target, const Item& item)
    {
        juce::PopupMenu::Item shown (item.text);
        shown.itemID = item.id;
        shown.isEnabled = item.isEnabled;
        shown.isTicked = item.id == selected;
        shown.shortcutKeyDescription = item.remark;
        target.addItem (std::move (shown));
    };
    for (const auto& item : items)
    {
        if (item.group.isEmpty())
            continue;
        auto group = std::find_if (groups.begin(), groups.end(),
                                   [&] (const Submenu& known) { return known.name == item.group; });
        if (group == groups.end())
            group = groups.insert (groups.end(), { item.group, {} });
        add (group->menu, item);
        group->isTicked = group->isTicked || item.id == selected;
    }

    menu.clear();
    // addSubMenu takes its menu by value, so the groups must be complete by now. The tick leads
    // the player to the group that holds the chosen item.
    for (const auto& group : groups)
        menu.addSubMenu (group.name, group.menu, true, nullptr, group.isTicked);
    for (const auto& item : items)
        if (item.group.isNotEmpty())
            continue;
        else if (item.text.equalsIgnoreCase ("-SEPARATOR-"))
            menu.addSeparator();
        else
            add (menu, item);
    if (items.empty())
        menu.addItem (1, getTextWhenNoChoicesAvailable(), false, false);
}

ComboBoxWithPopups::~ComboBoxWithPopups()
{
    // An open menu uses the box as its anchor and borrows its look, so it must not stay behind.
    if (isPopupActive())
        juce::PopupMenu::dismissAllActiveMenus();
}

void ComboBoxWithPopups::showPopup()
{
    auto& menu = *getRootMenu();
    if (callback != nullptr)
        callback->beforePopup (menu);
    // The callback may have changed the items. The selection is settled first, since fillPopupMenu
    // sets the ticks by the selected id.
    showText (getText());
    fillPopupMenu (menu);

    menu.setLookAndFeel (&getLookAndFeel());
    menu.showMenuAsync (juce::PopupMenu::Options()
                            .withTargetComponent (getTopLevelComponent())
                            .withTargetScreenArea (getScreenBounds())
                            .withItemThatMustBeVisible (getSelectedId())
                            .withInitiallySelectedItem (getSelectedId())
                            .withMinimumWidth (getWidth())
                            .withMaximumNumColumns (1),
                        [box = SafePointer<ComboBoxWithPopups> (this)] (int chosen)
                        {
                            // The menu runs asynchronously, so the box may be gone when it closes.
                            // A result of 0 means that nothing was chosen.
                            if (box == nullptr)
                                return;
                            box->hidePopup();
                            if (chosen != 0)
                                box->setSelectedId (chosen);
                        });
}
