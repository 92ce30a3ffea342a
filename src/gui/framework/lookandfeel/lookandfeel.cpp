/*
 * Sets up the one juce::LookAndFeel of the process and draws the plain panel behind menus and
 * skins. Installing constructs the object; its constructor first takes the desktop's enlargement
 * away from JUCE, then loads the typefaces and fills the colour table that JUCE components look up
 * by id. The enlargement taken away gathers in a file-wide factor, which outlives any single look
 * and feel. Fonts are resolved later, whenever JUCE asks for a typeface.
 */
#include "gui/framework/lookandfeel/lookandfeel.h"

#include "storage/images.h"

#include <memory>
#include <utility>
#include <vector>

// Product of all the scales taken over so far; it stays 1 until the desktop reports something
// else.
static float systemScaleFactor = 1.0f;

void takeOverDesktopScale()
{
    // The reported scale already contains our global factor, so it reads 1 once the desktop is
    // taken over, and a repeated call returns early. A scale of zero must not get further, because
    // it is used as a divisor below.
    auto& desktop = juce::Desktop::getInstance();
    const auto* const display = desktop.getDisplays().getPrimaryDisplay();
    const auto scale = display != nullptr ? (float) display->scale : 1.0f; // as it is now, beside ours
    if (scale <= 0.0f || scale == 1.0f)
        return;

    // The bounds must be read before the global factor changes, since JUCE converts them then.
    // SafePointer turns null if a window is deleted during that change, and such a window is
    // skipped.
    std::vector<std::pair<juce::Component::SafePointer<juce::Component>, juce::Rectangle<int>>> windows;
    for (int i = 0; i < desktop.getNumComponents(); ++i)
        windows.emplace_back (desktop.getComponent (i), desktop.getComponent (i)->getBounds());
    // With a desktop at 1.5 this becomes 1.5 and the global factor 1 / 1.5. If the desktop then
    // goes to 2, the display reports 2 / 1.5 = 1.33, so this becomes 2 and the global factor 0.5.
    systemScaleFactor *= scale;
    desktop.setGlobalScaleFactor (desktop.getGlobalScaleFactor() / scale);
    for (const auto& [window, bounds] : windows) // which JUCE has converted
        if (window != nullptr)
            window->setBounds (bounds);
}

float getSystemScaleFactor() { return systemScaleFactor; }

void installDefaultLookAndFeel()
{
    // The test looks at JUCE's current default and not at the static pointer, so a new object is
    // made when JUCE has started anew and forgotten ours.
    if (dynamic_cast<lookAndFeelCorvane*> (&juce::LookAndFeel::getDefaultLookAndFeel()) != nullptr)
        return;
    // JUCE may ask for it while the process ends, so the last one is never deleted. A host that closes all our editors
    // and opens one again starts JUCE anew.
    static lookAndFeelCorvane* installed = nullptr;
    // The exchange hands back the previous object, null the first time. It is deleted at the end
    // of the function, after the new one has become the default.
    const std::unique_ptr<lookAndFeelCorvane> former (std::exchange (installed, new lookAndFeelCorvane()));
    juce::LookAndFeel::setDefaultLookAndFeel (installed);
}

lookAndFeelCorvane::lookAndFeelCorvane()
    : thumbColour (juce::Colour (0xfffebf3a).withMultipliedSaturation (0.8f)),
      selectedTextColour (juce::Colours::white), panelColour (0xff191615), typefaces (loadInterTypefaces())
{
    // Every construction runs this, so the scale factor is up to date once a look and feel exists.
    takeOverDesktopScale();
    setDefaultSansSerifTypeface (typefaces.regular);

    const juce::Colour text (0xffb7b7b7), accent (0xff08d8b0), raised (0xff393b40), button (0xff222226),
        dark (0xff13131c);
    // The first byte is the alpha: 0x0f is 15 of 255, so this colour is only about 6 percent
    // opaque.
    const juce::Colour focused (0x0ff06725);
    // Entries here replace those that LookAndFeel_V4 has set for the same ids. Some are derived:
    // the menu background is the panel colour under black of alpha 0x55, a third, which leaves
    // about two thirds of its brightness.
    const std::pair<int, juce::Colour> palette[] = {
        { juce::ComboBox::textColourId, text },
        { juce::ComboBox::backgroundColourId, dark },
        { juce::ComboBox::arrowColourId, accent },
        { juce::ComboBox::outlineColourId, juce::Colours::transparentBlack },
        { juce::ComboBox::focusedOutlineColourId, focused },
        { juce::GroupComponent::outlineColourId, accent },
        { juce::GroupComponent::textColourId, text },
        { juce::TextButton::buttonColourId, button },
        { juce::TextButton::buttonOnColourId, raised },
        { juce::TextButton::textColourOffId, text },
        { juce::TextButton::textColourOnId, text },
        { juce::TooltipWindow::textColourId, text.withMultipliedBrightness (1.2f) },
        { juce::TooltipWindow::backgroundColourId, raised.withMultipliedBrightness (1.5f) },
        { juce::ProgressBar::foregroundColourId,
          accent.withMultipliedBrightness (0.75f).withMultipliedSaturation (0.75f).withMultipliedAlpha (0.75f) },
        { juce::ProgressBar::backgroundColourId, panelColour.withMultipliedAlpha (0.5f) },
        { juce::FileSearchPathListComponent::backgroundColourId, dark.withMultipliedAlpha (0.5f) },
        { juce::ListBox::backgroundColourId, dark },
        { juce::ListBox::textColourId, text },
        { juce::Slider::backgroundColourId, juce::Colours::transparentBlack },
        { juce::Slider::textBoxOutlineColourId, raised },
        { juce::ToggleButton::textColourId, text },
        { juce::TextEditor::backgroundColourId, raised },
        { juce::TextEditor::textColourId, text },
        { juce::TextEditor::highlightColourId, accent.withMultipliedAlpha (0.5f) },
        { juce::TextEditor::highlightedTextColourId, dark },
        { juce::TextEditor::outlineColourId, juce::Colours::transparentBlack },
        { juce::TextEditor::focusedOutlineColourId, focused },
        { juce::TextEditor::shadowColourId, dark.withMultipliedBrightness (0.33f) },
        { juce::FileChooserDialogBox::titleTextColourId, accent },
        { juce::TabbedComponent::backgroundColourId, dark },
        { juce::AlertWindow::backgroundColourId, button },
        { juce::AlertWindow::outlineColourId, text.darker (0.4f).withAlpha ((juce::uint8) 0x66) },
        { juce::AlertWindow::textColourId, text },
        { juce::Label::textColourId, text },
        { juce::TableHeaderComponent::backgroundColourId, button },
        { juce::TableHeaderComponent::textColourId, text },
        { juce::TableHeaderComponent::outlineColourId, raised },
        { juce::TableHeaderComponent::highlightColourId, raised },
        { juce::TreeView::backgroundColourId, dark },
        { juce::TreeView::linesColourId, juce::Colours::white },
        { juce::DirectoryContentsDisplayComponent::textColourId, text },
        { juce::PopupMenu::backgroundColourId, panelColour.overlaidWith (juce::Colour (0x55000000)) },
        { juce::PopupMenu::textColourId, text },
        { juce::PopupMenu::highlightedBackgroundColourId, accent.withAlpha ((juce::uint8) 0x80) },
        { juce::PopupMenu::highlightedTextColourId, dark },
        { juce::FileBrowserComponent::currentPathBoxBackgroundColourId, dark },
        { juce::FileBrowserComponent::currentPathBoxTextColourId, text },
        { juce::FileBrowserComponent::currentPathBoxArrowColourId, text },
        { juce::FileBrowserComponent::filenameBoxBackgroundColourId, raised },
        { juce::FileBrowserComponent::filenameBoxTextColourId, text },
        { accentColourId, accent },
    };
    for (const auto& [id, colour] : palette)
        setColour (id, colour);

    // Only the outline shows, as the fill is transparent. Half of the 1.5 wide stroke lies outside
    // the path, so a folder from 1 to 19 covers 0.25 to 19.75.
    const auto drawIcon = [text] (juce::DrawablePath& icon, const char* outline)
    {
        icon.setPath (juce::Drawable::parseSVGPath (outline));
        icon.setFill (juce::Colours::transparentBlack);
        icon.setStrokeFill (text);
        icon.setStrokeType ({ 1.5f, juce::PathStrokeType::curved, juce::PathStrokeType::rounded });
    };
    drawIcon (folderIcon, "M1 1 H7 L9 4 H19 V16 H1 Z");
    drawIcon (documentIcon, "M1 1 H9 L14 6 V19 H1 Z M9 1 V6 H14");
}

juce::Typeface::Ptr lookAndFeelCorvane::getTypefaceForFont (const juce::Font& font)
{
    // Only fonts that carry JUCE's placeholder name for the default sans serif get the loaded
    // typefaces; a font asked for by its own name goes to the base class.
    if (font.getTypefaceName() != juce::Font::getDefaultSansSerifFontName())
        return LookAndFeel_V4::getTypefaceForFont (font);

    // Bold is tested first, so "Bold Italic" gives the upright bold typeface.
    const auto style = font.getTypefaceStyle();
    if (style.contains ("Bold"))
        return typefaces.bold;
    return style.contains ("Italic") || style.contains ("Oblique") ? typefaces.italic : typefaces.regular;
}

void lookAndFeelCorvane::drawPanelBackground (juce::Graphics& g, int width, int height, bool hasBottomShadow) const
{
    // Gives the caller its colour back, also after drawBottomShadow(), which changes it without
    // saving.
    const juce::Graphics::ScopedSaveState state (g);
    g.setColour (panelColour);
    g.fillRect (0, 0, width, height);
    if (hasBottomShadow)
        drawBottomShadow (g, width, height);
}

void lookAndFeelCorvane::drawBottomShadow (juce::Graphics& g, int width, int height)
{
    // The two rectangles overlap in the last row. At a height of 100, row 98 is darkened once to
    // two thirds, and row 99 twice to about four ninths.
    g.setColour (juce::Colour (0x55000000));
    g.fillRect (0, height - 2, width, 2);
    g.fillRect (0, height - 1, width, 1);
}

void lookAndFeelCorvane::renderPanelBackground (juce::Image& image, int width, int height, bool hasBottomShadow) const
{
    // An image of the right size is drawn into again, so everyone who shares its pixels sees the
    // change. Otherwise the caller's handle gets a new image and other holders keep the old one.
    if (image.getWidth() != width || image.getHeight() != height)
        image = createBlankImage (width, height);
    // The old content needs no clearing, because the panel colour is opaque and covers the whole
    // area.
    juce::Graphics g (image);
    drawPanelBackground (g, width, height, hasBottomShadow);
}
