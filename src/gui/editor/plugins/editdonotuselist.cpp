/*
 * Lets the player choose which plug-ins stay out of the menus. readRows() joins what the scanner
 * found, failures included, with the saved list of ignored plug-ins, and the table shows and
 * changes these rows in place. Ticks reach no file while the dialog is open. Its destructor asks
 * the table for the hidden rows as XML, writes them and then loads the shared list anew. The table
 * works in plain units, and the dialog enlarges it with a transform.
 */
#include "gui/editor/plugins/editdonotuselist.h"

#include "common/atomicfile.h"
#include "common/userdoor.h"
#include "engine/hosting/jknownpluginlist.h"
#include "gui/framework/control/guiscale.h"
#include "storage/simplearchive.h"

namespace
{
// One line of the table. The two marks are whole numbers, so that the sort can subtract them.
struct doNotUseRow
{
    int hidden = 0;
    juce::String manufacturer, name, file, format, uid;
    int blacklisted = 0;
};

enum Columns
{
    // Starts at 1 because JUCE doesn't allow 0 as the id of a column. The order must be that of
    // the titles in the table's constructor, which counts the ids up from here.
    hideColumn = 1,
    manufacturerColumn,
    nameColumn,
    formatColumn,
    idColumn,
    blacklistedColumn,
    pathColumn
};

const juce::String& getText (const doNotUseRow& row, int column)
{
    // Static, because the function returns references and these two texts belong to no row.
    static const juce::String none, yes ("YES");
    switch (column)
    {
        case manufacturerColumn:
            return row.manufacturer;
        case nameColumn:
            return row.name;
        case formatColumn:
            return row.format;
        case idColumn:
            return row.uid;
        case blacklistedColumn:
            return row.blacklisted != 0 ? yes : none;
        case pathColumn:
            return row.file;
        default:
            return none;
    }
}

/** Our own plug-ins don't concern the player. */
bool isOurs (const juce::String& text)
{
    for (const char* const sign :
         { "corvane", "Rig Mirror VST.vst", "aufx,dist,Pcrv", "aufx,dist,Stlm", "aufx,4o9f,Stlm" })
        if (text.containsIgnoreCase (sign))
            return true;
    return false;
}

std::vector<doNotUseRow> readRows()
{
    std::vector<doNotUseRow> rows;
    const auto found = readKnownPluginLists (true);
    for (const auto* const entry : found->getChildIterator())
    {
        const auto get = [entry] (const char* name) { return entry->getStringAttribute (name); };
        const bool isBlacklisted = entry->hasTagName ("BLACKLISTED");
        // A blacklisted entry is judged by its id, the one text that is read from it, and others
        // by their name.
        if (isOurs (isBlacklisted ? get ("id") : get ("name")))
            continue;
        // The id of a blacklisted entry goes into the file field, so it appears under "Full Path"
        // and can be matched against the ignored files below.
        rows.push_back (isBlacklisted ? doNotUseRow{ 0, "Unknown", "Unknown", get ("id"), "N/A", {}, 1 }
                                      : doNotUseRow{ 0, get ("manufacturer"), get ("name"), get ("file"),
                                                     get ("format"), get ("uid"), 0 });
    }

    // There may be no such list, and then nothing starts out hidden.
    if (const auto ignored = readIgnoredPluginList())
        for (const auto* const plugin : ignored->getChildWithTagNameIterator ("PLUGIN"))
        {
            const auto file = plugin->getStringAttribute ("file");
            const auto row = std::find_if (rows.begin(), rows.end(),
                                           [&file] (const auto& r) { return r.file.equalsIgnoreCase (file); });
            if (row != rows.end())
                row->hidden = 1;
        }
    // The sorts in sortOrderChanged() are stable too, so this order by name lives on among rows
    // that are equal in the chosen column.
    std::stable_sort (rows.begin(), rows.end(),
                      [] (const auto& a, const auto& b) { return a.name.compareNatural (b.name) < 0; });
    return rows;
}
} // namespace

/** What the dialog shows, in plain units. */
class editDoNotUseList::table : public juce::Component, private juce::TableListBoxModel
{
public:
    table (int width, int height)
    {
        all.onClick = [this]
        {
            // Blacklisted rows are marked as well, though they have no tick. It has no effect on
            // what is saved, since describeHidden() leaves them out.
            for (auto& row : rows)
                row.hidden = all.getToggleState();
            // Leads to sortOrderChanged(), which updates the list and so brings the ticks in line
            // with the rows. It also moves rows when the table is sorted by "Hide".
            list.getHeader().reSortTable();
        };
        addAndMakeVisible (all);

        const struct
        {
            const char* title;
            int width, minimum, maximum;
        } widths[] = {
            { "Hide", 55, 45, 65 },        { "Manufacturer", 150, 50, 400 }, { "Name", 190, 50, 400 },
            { "Format", 55, 50, 400 },     { "ID", 100, 50, 400 },           { "Blacklisted", 65, 50, 400 },
            { "Full Path", 500, 50, 500 },
        };
        for (const auto& column : widths)
            list.getHeader().addColumn (column.title, hideColumn + (int) (&column - widths), column.width,
                                        column.minimum, column.maximum);
        list.setOutlineThickness (1);
        // Needs the columns to be there already, as JUCE looks the id up among them. The rows come
        // sorted by name, so each manufacturer's plug-ins end up in that order.
        list.getHeader().setSortColumnId (manufacturerColumn, true);
        addAndMakeVisible (list);
        setSize (width, height);
    }

    /** The ticks go first: the row of one that has the keyboard would ask JUCE's table while that is half gone. */
    ~table() override { list.setModel (nullptr); }

    /** Those that stay out of menus, in the order of the table. */
    std::unique_ptr<juce::XmlElement> describeHidden() const
    {
        auto hidden = std::make_unique<juce::XmlElement> ("IGNOREPLUGINS");
        // Blacklisted rows are skipped even when marked. With nothing hidden the element has no
        // children, and writing it clears an earlier choice.
        for (const auto& row : rows)
            if (row.hidden != 0 && row.blacklisted == 0)
            {
                auto* const plugin = hidden->createNewChildElement ("PLUGIN");
                plugin->setAttribute ("manufacturer", row.manufacturer);
                plugin->setAttribute ("name", row.name);
                plugin->setAttribute ("uid", row.uid);
                plugin->setAttribute ("file", row.file);
            }
        return hidden;
    }

    void paint (juce::Graphics& g) override
    {
        g.setColour (findColour (juce::Label::textColourId));
        g.setFont (14.0f);
        g.drawFittedText ("A plug-in marked as \"hidden\" will not appear in the drop down menu for selection.\n"
                          "Old presets referring to the plug-in will still be able to load it.\n"
                          "The plug-in will be filtered on a file name basis.",
                          8, 4, getWidth() - 16, 80, juce::Justification::centred, 3, 1.0f);
    }

    void resized() override
    {
        // The text in paint() ends at 84, where this button begins. The list starts at 24 + 88 =
        // 112 and takes all the height that is left.
        all.setBounds (9, 84, 200, 24);
        list.setBounds (8, all.getHeight() + 88, getWidth() - 16, getHeight() - 112);
    }

private:
    int getNumRows() override { return (int) rows.size(); }
    void paintRowBackground (juce::Graphics&, int, int, int, bool) override {}

    void paintCell (juce::Graphics& g, int index, int column, int width, int height, bool) override
    {
        if (!juce::isPositiveAndBelow (index, getNumRows()))
            return;
        const auto& row = rows[(size_t) index];
        // A blacklisted row is drawn faint, apart from the "YES" that tells why.
        const bool isFaint = row.blacklisted != 0 && column != blacklistedColumn;
        g.setColour (findColour (juce::Label::textColourId).withAlpha (isFaint ? 0.33f : 1.0f));
        g.setFont (column == idColumn || column == pathColumn ? 12.0f : 14.0f);
        g.drawText (getText (row, column), 0, 0, width, height, juce::Justification::centredLeft);
    }

    juce::Component* refreshComponentForCell (int index, int column, bool, juce::Component* existing) override
    {
        // JUCE gives up the old component with this call and takes what is returned. Held here, it
        // is deleted on the way out when the cell should have none, as in other columns and
        // blacklisted rows.
        std::unique_ptr<juce::Component> last (existing);
        if (column != hideColumn || !juce::isPositiveAndBelow (index, getNumRows()) ||
            rows[(size_t) index].blacklisted != 0)
            return nullptr;

        // A component that comes back was made below, so it is a tick that can be used again for
        // another row.
        auto* tick = dynamic_cast<juce::ToggleButton*> (last.release());
        if (tick == nullptr)
            tick = new juce::ToggleButton();
        // Silent, because a used tick still has the onClick of its earlier row, which must not run
        // now.
        tick->setToggleState (rows[(size_t) index].hidden != 0, juce::dontSendNotification);
        // Set anew each time, since the same tick may now stand for another index.
        tick->onClick = [this, tick, index] { rows[(size_t) index].hidden = tick->getToggleState(); };
        return tick;
    }

    void sortOrderChanged (int column, bool isForwards) override
    {
        std::stable_sort (rows.begin(), rows.end(),
                          [column, isForwards] (const auto& a, const auto& b)
                          {
                              // Marks are compared as numbers and everything else as text in
                              // natural order, where "Synth 2" comes before "Synth 10". Sorted
                              // forwards by "Hide", the ticked rows are at the end.
                              const int order = column == hideColumn ? a.hidden - b.hidden
                                                : column == blacklistedColumn
                                                    ? a.blacklisted - b.blacklisted
                                                    : getText (a, column).compareNatural (getText (b, column));
                              return isForwards ? order < 0 : order > 0;
                          });
        // The ticks remember an index, not a row. After a sort they must be refreshed, or a click
        // would change whichever plug-in has moved to that index.
        list.updateContent();
        list.repaint();
    }

    // Declared first, so the rows exist before the list is built with this as its model, and are
    // destroyed after it.
    std::vector<doNotUseRow> rows = readRows();
    juce::ToggleButton all{ "Check all /  Uncheck All" };
    juce::TableListBox list{ {}, this };
};

editDoNotUseList::editDoNotUseList (juce::Component* parent, const jSimpleArchive* archive)
    : jpseudomodaldialog (parent, nullptr, archive, "Do not use these 3rd party plug-ins", {}, true),
      content (std::make_unique<table> (700, (int) (getRoomForList() / getGuiScaling (this))))
{
    // The content was built with its height divided by the scale, and the transform multiplies it
    // again. With a room of 600 and a scale of 1.5 it is 400 high in plain units and 600 on the
    // screen, and its width of 700 becomes 1050.
    const auto scale = getGuiScaling (this);
    content->setTransform (juce::AffineTransform::scale ((float) scale));
    addAndMakeVisible (*content);
    // A transform doesn't change getWidth() and getHeight(), so the dialog must be given the
    // enlarged size.
    centreInParent ((int) (content->getWidth() * scale), (int) (content->getHeight() * scale));
}

editDoNotUseList::~editDoNotUseList()
{
    // The table is a member and still alive in this body, so its rows can be read here. The list
    // is written at every closing, whether or not a tick was changed.
    if (const auto written = writeFileAtomically (getIgnoredPluginListFile(), content->describeHidden()->toString());
        written.failed())
        notifyUserLater ("Corvane",
                         "Your choice of hidden plug-ins could not be saved. The last one stays as it was.\n" +
                             written.getErrorMessage());
    // Has to follow the write, and runs after a failed one too.
    loadSharedPluginList();
}

jpseudomodaldialog& showDoNotUseListEditor (juce::Component* parent, const jSimpleArchive* archive)
{
    return *new editDoNotUseList (parent, archive);
}
