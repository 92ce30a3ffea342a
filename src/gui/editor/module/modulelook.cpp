// How players dress a module. What they choose are properties of the module's state, and the view is built anew.

#include "common/startfolder.h"
#include "common/userdoor.h"
#include "engine/jcengine/jcengine.h"
#include "gui/editor/module/jmodulegui.h"
#include "gui/editor/window/jenginegui.h"
#include "gui/framework/dialogs/coloureditor.h"
#include "gui/framework/dialogs/messagedialogs.h"
#include "gui/framework/lookandfeel/imageoperations.h"
#include "storage/imagedecoder.h"
#include "storage/jpresetmanager.h"
#include "storage/sharedfolder.h"

namespace
{
// readLook() reads the same property by its literal name, so both have to change together.
constexpr auto colourProperty = "text_and_vector_colour";
constexpr int backgroundWidth = 750;

/** What the player chose last, for other modules to wear as well. */
struct RememberedLook
{
    // The file on the player's disk, not the name under which it was imported: pasteLook() imports
    // it again. An empty file means that none was chosen.
    juce::File background;
    bool isBackgroundForAllViews = true;
    // The bare name of the filmstrip. It is empty when none was chosen or the player took the
    // cross, and pasteLook() then leaves the knobs alone.
    juce::String knobs;
    bool areKnobsForAllViews = true;
    juce::String backgroundPanel;
    juce::Colour colour; ///< transparent for none
};

// One object for every panel in the process, which is how a look gets from one module to another.
// It isn't saved and lasts until forgetLook() or the end of the process.
RememberedLook& getLastLook()
{
    static RememberedLook look;
    return look;
}

/** Where the player looked for a picture last. */
juce::File& getPictureFolder()
{
    // It starts at the documents folder, and storeBackgroundImage() moves it through the returned
    // reference.
    static auto folder = getDocumentsFolder();
    return folder;
}

juce::StringArray findSharedPictures (const char* wildcard)
{
    juce::StringArray names;
    // Without the shared archive the list stays empty, and the menus offer only the cross.
    if (const auto* const shared = getDefaultGuiArchive())
        shared->findFiles (wildcard, names);
    // Counted downwards, because removing a name shifts those behind it.
    for (int i = names.size(); --i >= 0;)
        if (names[i].startsWith ("GUIx")) // the same picture, drawn larger
            names.remove (i);
    return names;
}

/** Knobs, and the scales around them, are made for one size. */
bool fitsKnob (const juce::String& name, int width)
{
    const auto* const shared = getDefaultGuiArchive();
    const auto picture = shared != nullptr ? shared->loadImage (name, true) : juce::Image();
    // The picture must be square and within one pixel of the width: for a knob of 60, 59 to 61
    // fit. One that can't be loaded measures 0 by 0 and fails for any knob wider than 1.
    return picture.getWidth() == picture.getHeight() && std::abs (picture.getWidth() - width) <= 1;
}
} // namespace

// The choices of the player are written through here, so none is stored without marking the
// preset. It doesn't rebuild the view; callers do that once they have set all their properties.
void jModuleGUI::dress (const juce::String& property, const juce::String& value)
{
    module.setStateProperty (property, value);
    engine.setPresetModified (true);
}

// A picture from the player's disk
void jModuleGUI::customizeBackgroundImage (bool forAllViews, bool refresh)
{
    const auto question =
        "The background image & knobs of the " + module.getDisplayText().quoted() +
        " module type can be replaced by you, and the customization is stored in this program's Preset "
        "Manager database. Please note that in case of reinstalling this program, the customization is likely to be "
        "lost, since the image is stored in the Preset Manager and not in the DAW.\n\n" +
        (forAllViews ? "For additional customization of different views of this module, please continue customizing "
                       "using the context menu.\n\n"
                     : "This will only customize the particular view currently displayed.\n\n") +
        "\n\nNow, please select a *.jpg background image with 750 pixels width.";
    // The callback holds a bare pointer to this panel. Handing the dialog to closeWithPanel()
    // makes it close without an answer when the panel goes, so the pointer isn't used after that.
    closeWithPanel (askBefore (&editor, getArchive(), question, "Corvane", "Pick image...",
                               [this, forAllViews, refresh]
                               {
                                   browse ("Images", {}, "*.jpg;*.jpeg;*.png", false, getPictureFolder(),
                                           [this, forAllViews, refresh] (const juce::String& path)
                                           { storeBackgroundImage (path, forAllViews, refresh); });
                               }));
}

void jModuleGUI::storeBackgroundImage (const juce::File& picture, bool forAllViews, bool refresh)
{
    // Remembered before the picture is checked, so that after an unsuitable one the next search
    // starts in the same folder.
    getPictureFolder() = picture.getParentDirectory();
    const int width = decodeImage (picture).getWidth();
    // Widths of 750 and 1500 pass, and the height is free. A file that yields no picture has the
    // width 0 and ends here as well.
    if (width != backgroundWidth && width != 2 * backgroundWidth)
        return notifyUser ("The image dimensions are unsuitable. Please use an image with width " +
                           juce::String (backgroundWidth) + " pixels.");

    getLastLook().background = picture;
    getLastLook().isBackgroundForAllViews = forAllViews;
    const auto name = jPresetManager::getInstance().importCustomizationImage (picture);
    // An empty name means that the import failed. The module then keeps the background it had.
    if (name.isEmpty())
        return notifyUser ("Background could not be saved.");
    // The file name decides how far the choice reaches: "cb_gui_rack.xml" serves all views of the
    // rack, "cb_gui_rack_C1.xml" only that of channel 1.
    dress ("cb_" + getLookFileName (forAllViews), name);
    // Without a refresh the old look stays until something asks needsReload(), which then finds
    // that readLook() differs from shownLook.
    if (refresh)
        postViewRefresh();
}

// Pictures that everybody has
/** Shows them in a menu, behind a cross that stands for none. */
void jModuleGUI::choosePicture (const std::vector<std::pair<juce::String, juce::Image>>& pictures,
                                std::function<void (const juce::String& name)> whenChosen)
{
    const auto scale = getGuiScaling (this);
    const auto side = (int) (48 * scale);
    juce::PopupMenu menu;
    menu.addItem (1, {}, true, false, getArchive()->loadImage ("icon_delete_discrete.png"));
    // The first entry is the empty name behind the cross, which has the id 1. Each picture is
    // added to the names before its item is made, so the first one has the id 2 and stands at
    // index 1.
    juce::StringArray names{ juce::String() };
    for (const auto& [name, picture] : pictures)
    {
        names.add (name);
        menu.addItem (names.size(), {}, true, false, fitImage (picture, side, side));
    }
    openMenu (menu, juce::PopupMenu::Options().withMinimumNumColumns (3).withStandardItemHeight (side),
              [names, whenChosen = std::move (whenChosen)] (int id)
              {
                  // The id 0 means that the menu was closed without a choice. The names were
                  // copied into the callback, since it runs after this method has returned.
                  if (id > 0)
                      whenChosen (names[id - 1]);
              });
}

void jModuleGUI::customizeKnobs (bool forAllViews, bool refresh)
{
    const auto wear = [this, forAllViews, refresh] (const juce::String& thumbnail)
    {
        // "blue_jcontrolfilmstrip_thumbnail.png" becomes "blue". The empty name of the cross stays
        // empty, which takes the replacement away.
        const auto filmstrip = thumbnail.upToFirstOccurrenceOf ("_jcontrolfilmstrip", false, true);
        getLastLook().knobs = filmstrip;
        getLastLook().areKnobsForAllViews = forAllViews;
        // Records which filmstrip of the skin is replaced: that of its largest knob.
        dress ("ck_from", biggestKnob.filmstrip);
        dress ("ck_" + getLookFileName (forAllViews), filmstrip);
        if (refresh)
            postViewRefresh();
    };
    // With no knob to measure, no picture could be matched, so the replacement is cleared without
    // a menu.
    if (biggestKnob.width <= 0)
        return wear ({});

    auto names = findSharedPictures ("*_jcontrolfilmstrip_thumbnail.png");
    // These are switches whose thumbnails match the same pattern. They are left out by name, in
    // any case of letters, as the size alone wouldn't tell them from knobs.
    for (const auto* const toggle :
         { "halcyon variant", "flipswitch 3cm", "flipswitch 2cm", "zu30di flipswitch", "tarvik echoreign switch" })
        names.removeString (toggle + juce::String ("_jcontrolfilmstrip_thumbnail.png"), true);

    std::vector<std::pair<juce::String, juce::Image>> fitting;
    for (const auto& name : names)
        if (fitsKnob (name, biggestKnob.width))
            fitting.emplace_back (name, getArchive()->loadImage (name));
    choosePicture (fitting, wear);
}

void jModuleGUI::customizeBackgroundPanel (bool refresh)
{
    std::vector<std::pair<juce::String, juce::Image>> scales;
    for (const auto& name : findSharedPictures ("*.bg.png"))
    {
        if (!fitsKnob (name, biggestKnob.width))
            continue;
        auto shape = getArchive()->loadImage (name);
        // Copies of a juce::Image share their pixels. Without a copy of its own the tint would
        // also colour the picture wherever else it is in use.
        shape.duplicateIfShared();
        tintImage (shape, juce::Colours::white);
        // The white version is only for the menu. What is stored is the name of the untinted
        // picture.
        scales.emplace_back (name, shape);
    }
    choosePicture (scales,
                   [this, refresh] (const juce::String& name)
                   {
                       getLastLook().backgroundPanel = name;
                       wearScale (name);
                       if (refresh)
                           postViewRefresh();
                   });
}

/** It lies around the largest knobs, or those that replace them. */
void jModuleGUI::wearScale (const juce::String& name)
{
    // If knobs are replaced already, "ck_from" was set along with them and is kept. Otherwise it
    // is set here, so that the scale has a filmstrip it belongs to.
    if (readLook().knobs.isEmpty())
        dress ("ck_from", biggestKnob.filmstrip);
    dress ("ck_back", name);
}

// The colour of texts and drawings
void jModuleGUI::customizeColour()
{
    const auto stored = module.getParameter (colourProperty);
    // With nothing stored, the editor starts at black, and leaving it at black stores nothing.
    const auto before = stored.isString() && stored.toString().isNotEmpty()
                            ? juce::Colour::fromString (stored.toString())
                            : juce::Colours::black;
    const auto scale = getGuiScaling (this);
    // The menu gets only a reference to the field. The callback holds a share of it, which keeps
    // it alive until the menu has closed and the colour has been read.
    const auto field = std::make_shared<ColourEditorComponent>();
    setGuiScaling (*field, scale);
    field->setEditedColour (before);

    juce::PopupMenu menu;
    menu.addCustomItem (455, *field, (int) (132 * scale), (int) (32 * scale), false);
    openMenu (menu, {},
              [this, field, before] (int)
              {
                  // The id is ignored: closing the menu in whatever way accepts the colour that
                  // the field shows.
                  const auto colour = field->getEditedColour();
                  getLastLook().colour = colour;
                  // An unchanged colour is remembered for pasting, but neither marks the preset
                  // nor rebuilds the view.
                  if (colour == before)
                      return;
                  dress (colourProperty, colour.toString());
                  postViewRefresh();
              });
}

// All of it
void jModuleGUI::pasteLook()
{
    const auto& look = getLastLook();
    // The picture is imported again for each paste. If that fails, the background is skipped and
    // the rest of the look is still put on.
    if (look.background != juce::File())
        if (const auto name = jPresetManager::getInstance().importCustomizationImage (look.background);
            name.isNotEmpty())
            dress ("cb_" + getLookFileName (look.isBackgroundForAllViews), name);
    if (look.knobs.isNotEmpty())
    {
        // The filmstrip to replace is that of this panel and not of the module where the look was
        // chosen. The file names, too, come from this panel, so a look taken from a pedal can be
        // worn in the rack.
        dress ("ck_from", biggestKnob.filmstrip);
        dress ("ck_" + getLookFileName (look.areKnobsForAllViews), look.knobs);
    }
    // This comes after the knobs, because wearScale() checks whether any are replaced.
    if (look.backgroundPanel.isNotEmpty())
        wearScale (look.backgroundPanel);
    // Transparent stands for no choice here, so a fully transparent colour can't be pasted.
    if (!look.colour.isTransparent())
        dress (colourProperty, look.colour.toString());
    postViewRefresh();
}

void jModuleGUI::forgetLook() { getLastLook() = {}; }

void jModuleGUI::resetLook()
{
    // The patterns reach the choices for every view of the module, not just the one shown, and
    // "ck_*" includes "ck_from" and "ck_back". What other modules may paste is kept.
    for (const auto* const property : { "cb_*", "ck_*", colourProperty })
        module.removeStatePropertiesMatching (property);
    postViewRefresh();
}
