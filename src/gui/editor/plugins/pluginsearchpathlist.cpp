/*
 * Keeps an ordered list of folders in a list box, with buttons and folder drops to edit it. The
 * default folders of the format fill the first rows, where the row checks of the editing methods
 * leave them alone; own folders come after. An edit alters the path and then calls
 * foldersChanged(), which brings list and buttons up to date. Adding and changing wait for an
 * asynchronous chooser, so their edit happens later, in a callback. What getFolders() gives back
 * has the default folders in it.
 */
#include "gui/editor/plugins/pluginsearchpathlist.h"

namespace
{
// Draws in a square of 100 by 100 units, which the button fits to its own size. The line of the up
// arrow runs from (50, 100) to (50, 0), so its tip is at the top. setImages() makes a copy, so the
// drawable may end here.
void setArrow (juce::DrawableButton& button, juce::Line<float> line, juce::Colour colour)
{
    juce::Path path;
    path.addArrow (line, 40.0f, 100.0f, 50.0f);
    juce::DrawablePath arrow;
    arrow.setFill (colour);
    arrow.setPath (path);
    button.setImages (&arrow);
}
} // namespace

juce::FileSearchPath getDefaultPluginFolders (const juce::String& format)
{
    juce::FileSearchPath found;
    if (format.equalsIgnoreCase ("AU"))
        found.add (juce::File ("/Library/Audio/Plug-ins/Components"));
    if (format.equalsIgnoreCase ("VST"))
        found.addPath (juce::VST3PluginFormat().getDefaultLocationsToSearch());
    return found;
}

PluginSearchPathListComponent::PluginSearchPathListComponent (const juce::String& format)
    : defaultFolders (getDefaultPluginFolders (format))
{
    list.setColour (juce::ListBox::backgroundColourId, juce::Colours::black.withAlpha (0.02f));
    list.setColour (juce::ListBox::outlineColourId, juce::Colours::black.withAlpha (0.1f));
    list.setOutlineThickness (1);
    addAndMakeVisible (list);

    const auto addTo = [this] (juce::Button& button, std::function<void()> act)
    {
        button.onClick = std::move (act);
        addAndMakeVisible (button);
    };
    addTo (addButton, [this] { addFolder(); });
    addTo (removeButton, [this] { removeFolder (list.getSelectedRow()); });
    addTo (changeButton, [this] { changeFolder (list.getSelectedRow()); });
    addTo (upButton, [this] { moveSelection (-1); });
    addTo (downButton, [this] { moveSelection (1); });
    for (auto* const button : { &addButton, &removeButton })
        button->setConnectedEdges (juce::Button::ConnectedOnLeft | juce::Button::ConnectedOnRight |
                                   juce::Button::ConnectedOnTop | juce::Button::ConnectedOnBottom);
    const auto colour = list.findColour (juce::ListBox::textColourId);
    setArrow (upButton, { 50.0f, 100.0f, 50.0f, 0.0f }, colour);
    setArrow (downButton, { 50.0f, 0.0f, 50.0f, 100.0f }, colour);
    setFolders ({});
}

void PluginSearchPathListComponent::setFolders (const juce::FileSearchPath& newFolders)
{
    // Starting from the defaults keeps them in the first rows, on which isOwnRow() relies. With
    // defaults A, B and new folders B, C the list becomes A, B, C, so a stored list that contains
    // the defaults doesn't double them.
    folders = defaultFolders;
    for (int i = 0; i < newFolders.getNumPaths(); ++i)
        folders.addIfNotAlreadyThere (newFolders[i]);
    foldersChanged();
}

void PluginSearchPathListComponent::foldersChanged()
{
    list.updateContent();
    // updateContent() goes by the number of rows. A changed or moved folder leaves that as it was,
    // so the text has to be painted again.
    list.repaint();
    updateButtons();
}

void PluginSearchPathListComponent::updateButtons()
{
    // Without a selection the row is -1, which is no own row, so the four buttons are disabled.
    const bool isOwn = isOwnRow (list.getSelectedRow());
    for (juce::Button* const button :
         std::initializer_list<juce::Button*>{ &removeButton, &changeButton, &upButton, &downButton })
        button->setEnabled (isOwn);
}

// What the player does with them

void PluginSearchPathListComponent::chooseFolder (const juce::String& title, const juce::File& start,
                                                  std::function<void (const juce::File&)> use)
{
    chooser = std::make_unique<juce::FileChooser> (title, start, "*", true, false, getTopLevelComponent());
    chooser->launchAsync (juce::FileBrowserComponent::openMode | juce::FileBrowserComponent::canSelectDirectories,
                          [use = std::move (use)] (const juce::FileChooser& c)
                          {
                              if (const auto chosen = c.getResult(); chosen.isDirectory())
                                  use (chosen);
                          });
}

void PluginSearchPathListComponent::addFolder()
{
    const auto start = getNumRows() > 0 ? folders[0] : juce::File::getCurrentWorkingDirectory();
    chooseFolder ("Add a folder...", start,
                  [this] (const juce::File& folder)
                  {
                      folders.add (folder);
                      foldersChanged();
                  });
}

void PluginSearchPathListComponent::changeFolder (int row)
{
    if (!isOwnRow (row))
        return;
    chooseFolder ("Change folder...", folders[row],
                  [this, row] (const juce::File& folder)
                  {
                      // Checked again, because the list may have become shorter while the chooser
                      // was open, by a setFolders() for example.
                      if (!isOwnRow (row))
                          return;
                      folders.remove (row);
                      folders.add (folder, row);
                      foldersChanged();
                  });
}

void PluginSearchPathListComponent::removeFolder (int row)
{
    if (!isOwnRow (row))
        return;
    folders.remove (row);
    foldersChanged();
}

void PluginSearchPathListComponent::moveSelection (int delta)
{
    const int from = list.getSelectedRow(), to = from + delta;
    if (!isOwnRow (from) || !isOwnRow (to))
        return;
    const auto folder = folders[from];
    folders.remove (from);
    // The folder is taken out first, so the index is its final place: moving B from 1 to 2 in A,
    // B, C, D leaves A, C, D and then gives A, C, B, D.
    folders.add (folder, to);
    list.selectRow (to);
    foldersChanged();
}

void PluginSearchPathListComponent::filesDropped (const juce::StringArray& paths, int x, int y)
{
    const auto place = list.getLocalPoint (this, juce::Point (x, y));
    const int row = list.getRowContainingPosition (place.x, place.y);
    // Folders dropped on a row go in at one index, so going backwards keeps their order: of X and
    // Y on row 3, Y goes in first and X then pushes it down. A row among the defaults is raised to
    // the first own place; with two defaults, a drop on row 0 lands at 2.
    for (int i = paths.size(); --i >= 0;)
        if (const juce::File folder (paths[i]); folder.isDirectory())
            folders.add (folder, row < 0 ? -1 : std::max (row, defaultFolders.getNumPaths()));
    foldersChanged();
}

// Looks

void PluginSearchPathListComponent::paint (juce::Graphics& g)
{
    g.fillAll (findColour (juce::FileSearchPathListComponent::backgroundColourId));
}

void PluginSearchPathListComponent::paintListBoxItem (int row, juce::Graphics& g, int width, int height,
                                                      bool isSelected)
{
    const bool isOwn = isOwnRow (row);
    if (isSelected && isOwn)
        g.fillAll (findColour (juce::TextEditor::highlightColourId));

    g.setColour (list.findColour (juce::ListBox::textColourId).withMultipliedAlpha (isOwn ? 1.0f : 0.5f));
    juce::Font font ((float) height * 0.7f);
    font.setHorizontalScale (0.9f);
    g.setFont (font);
    g.drawText (folders[row].getFullPathName(), 4, 0, width - 6, height, juce::Justification::centredLeft, true);
}

void PluginSearchPathListComponent::resized()
{
    const int width = getWidth(), top = getHeight() - 26;
    list.setBounds (2, 2, width - 4, getHeight() - 31);
    addButton.setBounds (2, top, 22, 22);
    removeButton.setBounds (addButton.getRight(), top, 22, 22);
    downButton.setBounds (width - 46, top, 44, 22);
    upButton.setBounds (downButton.getX() - 48, top, 44, 22);
    // The width has to be final before the right edge is placed. In a component 500 wide the
    // arrows start at 406 and 454, and this button ends at 398.
    changeButton.changeWidthToFitText (22);
    changeButton.setTopRightPosition (upButton.getX() - 8, top);
}
