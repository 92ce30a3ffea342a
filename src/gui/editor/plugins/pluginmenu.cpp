/*
 * Fills a popup menu with the known plug-ins, one submenu for each manufacturer, below a search
 * field. fillPluginMenu() sorts the plug-ins, makes a text line for each and hands each maker's
 * line to the search line. When the text changes, the search line asks its makers, and these mark
 * themselves and their plug-ins as found or not. The menu items and the lines share ownership of
 * the components by counted references, so a search also reaches submenus that aren't open.
 */
#include "gui/editor/plugins/pluginmenu.h"

#include "engine/hosting/jknownpluginlist.h"
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "storage/simplearchive.h"

namespace
{
// Added to a plug-in's index, so that JUCE's own function can turn the chosen code back into the
// index.
constexpr int menuIdBase = 843383796; ///< of juce::KnownPluginList
// Not 0, which is what JUCE returns for a menu that was closed without a choice.
constexpr int staysOpen = 1;          ///< the code of lines that can't be chosen

float getMenuScale (const juce::Component& component)
{
    const auto* const look = dynamic_cast<const lookAndFeelCorvane*> (&component.getLookAndFeel());
    // Under another look and feel the menu keeps its plain size.
    return look != nullptr ? look->guiScale : 1.0f;
}

/** A plug-in, or a maker with the plug-ins below him. It grows faint when it isn't what is searched for. */
class customMenuText : public juce::PopupMenu::CustomComponent
{
public:
    using Pointer = juce::ReferenceCountedObjectPtr<customMenuText>;

    explicit customMenuText (const juce::String& textToShow, std::vector<Pointer> pluginsBelow = {})
        : CustomComponent (false), text (textToShow), plugins (std::move (pluginsBelow))
    {
        setTitle (text);
    }

    /** Who finds a maker finds all that he makes. */
    void search (const juce::String& filter)
    {
        // Every text contains the empty one, so clearing the field finds all lines again. For a
        // maker "Acme" with "Echo (VST3)" and "Chorus (VST3)", "echo" leaves Echo and the maker
        // lit and Chorus faint, while "acme" lights all three.
        const bool isMaker = text.containsIgnoreCase (filter);
        bool isAnyFound = isMaker;
        for (const auto& plugin : plugins)
        {
            plugin->setFound (isMaker || plugin->text.containsIgnoreCase (filter));
            isAnyFound |= plugin->isFound;
        }
        setFound (isAnyFound);
    }

    /** A line that isn't found has no place in a menu that opens now. */
    void getIdealSize (int& width, int& height) override
    {
        // JUCE asks for the size when it opens a menu. A submenu opened after a search therefore
        // shows just what was found, while lines already on the screen keep their place and turn
        // faint.
        width = height = 0;
        if (isFound)
            getLookAndFeel().getIdealPopupMenuItemSize (text, false, -1, width, height);
    }

    void paint (juce::Graphics& g) override
    {
        const auto colour = findColour (juce::PopupMenu::textColourId).withMultipliedAlpha (isFound ? 1.0f : 0.15f);
        // A line that isn't found also loses its highlight and the arrow of its submenu.
        getLookAndFeel().drawPopupMenuItem (g, getLocalBounds(), false, true, isFound && isItemHighlighted(), false,
                                            isFound && !plugins.empty(), text, {}, nullptr, &colour);
    }

    /** Pressed, the menu would be gone before the button is let go, and JUCE would go on believing that it is held. */
    void mouseUp (const juce::MouseEvent& event) override
    {
        // Letting go outside the line chooses nothing, which leaves a way to change one's mind.
        if (isFound && plugins.empty() && contains (event.getPosition()))
            triggerMenuItem();
    }

    /** Those who can't see the menu choose a plug-in, too. The line of a maker speaks for itself. */
    std::unique_ptr<juce::AccessibilityHandler> createAccessibilityHandler() override
    {
        const bool isPlugin = plugins.empty();
        juce::AccessibilityActions actions;
        if (isPlugin)
            actions.addAction (juce::AccessibilityActionType::press, [this] { triggerMenuItem(); });
        return std::make_unique<juce::AccessibilityHandler> (
            *this, isPlugin ? juce::AccessibilityRole::menuItem : juce::AccessibilityRole::ignored,
            std::move (actions));
    }

private:
    void setFound (bool shouldBeFound)
    {
        isFound = shouldBeFound;
        repaint();
    }

    const juce::String text;
    const std::vector<Pointer> plugins; ///< of a maker
    bool isFound = true;
};

/** The line with the search field. */
class customMenuFilter : public juce::PopupMenu::CustomComponent
{
public:
    explicit customMenuFilter (const jSimpleArchive* archive) : CustomComponent (false)
    {
        if (archive != nullptr)
            clearImage = archive->loadImage ("titlegui_clear.png");
        addAndMakeVisible (field);
        field.onTextChange = [this]
        {
            // Makers pass the text on to their plug-ins, so these needn't be known here.
            for (const auto& maker : makers)
                maker->search (field.getText());
        };
        // The field has the keyboard while one types, so escape arrives here and has to close the
        // menu from here.
        field.onEscapeKey = [] { juce::PopupMenu::dismissAllActiveMenus(); };
    }

    void add (customMenuText::Pointer maker) { makers.push_back (std::move (maker)); }

    void getIdealSize (int& width, int& height) override
    {
        // Asked just for the height. The width is replaced below, as the field needs a fixed room.
        getLookAndFeel().getIdealPopupMenuItemSize (label, false, -1, width, height);
        // Kept before the 8 pixels of space below are added. resized() and paint() lay out by it,
        // so JUCE must have asked for the size first.
        lineHeight = height;
        width = scaled (240);
        height += 8;
    }

    void resized() override
    {
        // At scale 1 and width 240 the field goes from 86 to 214, the clear button begins at 217,
        // and the mouse counts as over it from 219 on.
        field.setBounds (getWidth() - scaled (154), 0, scaled (128), lineHeight);
        field.applyFontToAllText (getLookAndFeel().getPopupMenuFont());
    }

    void paint (juce::Graphics& g) override
    {
        const int left = lineHeight * 5 / 4;
        g.setColour (findColour (juce::PopupMenu::textColourId));
        g.setFont (getLookAndFeel().getPopupMenuFont());
        g.drawFittedText (label, left, 0, getWidth() - left - scaled (158), lineHeight,
                          juce::Justification::centredLeft, 1, 0.5f);

        const auto button = getClearButton();
        g.setColour (juce::Colour (0xffbbaa33).withAlpha (isOverClear ? 0.15f : 0.05f));
        g.fillRect (button);
        g.setColour (juce::Colours::white.withAlpha (isOverClear ? 0.5f : 0.1f));
        g.drawRect (button);
        g.setOpacity (1.0f);
        // Without an archive the image is invalid and JUCE draws nothing, so the bare button
        // remains.
        g.drawImageWithin (clearImage, button.getX(), button.getY(), button.getWidth(), button.getHeight(),
                           juce::RectanglePlacement::centred | juce::RectanglePlacement::onlyReduceInSize);
    }

    void mouseMove (const juce::MouseEvent& event) override { setOverClear (event.x > getWidth() - scaled (22)); }
    void mouseExit (const juce::MouseEvent&) override { setOverClear (false); }
    void mouseDown (const juce::MouseEvent& event) override
    {
        mouseMove (event); // a finger comes without a move
        // The notification is needed: it runs onTextChange, and the search for the empty text
        // lights all lines again.
        if (isOverClear)
            field.setText ({}, juce::sendNotification);
    }

private:
    int scaled (int length) const { return (int) ((float) length * getMenuScale (*this)); }
    juce::Rectangle<int> getClearButton() const { return { field.getRight() + scaled (3), 0, lineHeight, lineHeight }; }
    void setOverClear (bool isOver)
    {
        // Mouse moves come in great number, so it repaints just when the state changes.
        if (std::exchange (isOverClear, isOver) != isOver)
            repaint();
    }

    const juce::String label = "Quick Search:";
    juce::TextEditor field;
    juce::Image clearImage;
    std::vector<customMenuText::Pointer> makers;
    int lineHeight = 0;
    bool isOverClear = false;
};

juce::PopupMenu::Item makeLine (juce::PopupMenu::CustomComponent* component, const juce::String& text, int code)
{
    juce::PopupMenu::Item line (text);
    line.itemID = code;
    // The item takes a counted reference, so a component fresh from new belongs to the menu from
    // here on.
    line.customComponent = component;
    return line;
}
} // namespace

void buildPluginMenu (juce::PopupMenu& menu, const jSimpleArchive* archive)
{
    // Held until the menu is full, since filling it reads both the types and the ignored files of
    // the shared list.
    const juce::ScopedLock lock (sharedPluginListLock);
    fillPluginMenu (getSharedPluginList(), menu, archive);
}

void fillPluginMenu (const jKnownPluginList& list, juce::PopupMenu& menu, const jSimpleArchive* archive)
{
    // A copy that must stay alive and unchanged to the end of the function: the sorted pointers
    // lead into it, and the codes of the lines are counted from its start.
    const auto plugins = list.getTypes();
    std::vector<const juce::PluginDescription*> sorted;
    for (const auto& plugin : plugins)
        if (!plugin.name.containsIgnoreCase ("corvane")) // a rig inside the rig helps nobody
            sorted.push_back (&plugin);
    std::stable_sort (sorted.begin(), sorted.end(),
                      [] (const auto* a, const auto* b)
                      {
                          // The loop below starts a new submenu whenever the name changes, so
                          // equal names must stand together. "ACME" and "Acme" are equal in
                          // natural order, and without the second comparison their plug-ins would
                          // mix and break into many small submenus.
                          int order = a->manufacturerName.compareNatural (b->manufacturerName);
                          if (order == 0) // makers who spell themselves differently stand apart
                              order = a->manufacturerName.compare (b->manufacturerName);
                          return order != 0 ? order < 0 : a->name.compareNatural (b->name) < 0;
                      });

    // The plain pointer stays valid because the menu's item keeps the component alive while the
    // makers are added.
    auto* const filter = new customMenuFilter (archive);
    menu.addItem (makeLine (filter, "Quick Search", staysOpen));

    juce::String maker;
    juce::PopupMenu submenu;
    std::vector<customMenuText::Pointer> lines;
    // Closes the submenu collected so far and empties both collections for the next maker. Without
    // lines it does nothing, which covers the first call and makers whose plug-ins are all
    // ignored.
    const auto addMaker = [&]
    {
        if (lines.empty())
            return;
        const customMenuText::Pointer header (new customMenuText (maker, std::exchange (lines, {})));
        filter->add (header);
        auto line = makeLine (header.get(), maker, staysOpen);
        line.subMenu = std::make_unique<juce::PopupMenu> (std::exchange (submenu, {}));
        menu.addItem (std::move (line));
    };
    for (const auto* plugin : sorted)
    {
        const auto& name = plugin->manufacturerName;
        // The name compared is never empty, while the maker starts out empty, so the first plug-in
        // always begins a group.
        if (const auto next = name.isEmpty() ? juce::String ("Other") : name; next != maker)
        {
            addMaker();
            maker = next;
        }
        if (list.ignoredFiles.contains (plugin->fileOrIdentifier))
            continue;
        const auto text = plugin->name + " (" + plugin->pluginFormatName + ")";
        lines.emplace_back (new customMenuText (text));
        // The code counts from the unsorted list, not from the place in the menu. The third
        // plug-in there has index 2 and gets 843383798, wherever the sorting puts it.
        submenu.addItem (makeLine (lines.back().get(), text, menuIdBase + (int) (plugin - plugins.begin())));
    }
    // The last maker has no successor that would close his submenu.
    addMaker();
}
