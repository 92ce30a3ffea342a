// How a panel reads its skin.

#include "common/foreignxml.h"
#include "gui/framework/lookandfeel/glasspanel.h"
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "gui/framework/skin/controlbuilder.h"
#include "gui/framework/skin/controlfactory.h"
#include "gui/framework/skin/jcontrolpanel.h"
#include "gui/framework/skin/sharedpictures.h"
#include "gui/framework/skin/skinlimits.h"
#include "storage/images.h"
#include "storage/jpresetmanager.h"
#include "storage/sharedfolder.h"

// Works in a fixed order: sizes are limited, then the panel gets its flags, colours, background
// and size, and the controls come last, because their builders ask the panel for its width,
// perspective and label colour.
bool jControlPanel::loadFromXml (const jSimpleArchive& skin, const juce::String& fileName,
                                 const juce::String& customisation, const juce::String& labelColour)
{
    if (fileName.isEmpty() || getSharedFolder() == juce::File())
        return false;

    setGuiPlatform (*this, getGuiPlatform (host));
    const auto variant = getPlatformFileName (fileName, getGuiPlatform (this));
    const auto layout = skin.loadXml (skin.fileExists (variant) ? variant : fileName);
    if (layout == nullptr || !layout->hasTagName ("jControlPanel"))
        return false;

    // The limits are written into the elements, so everything that reads them later, the builders
    // included, gets the limited values.
    limitSkinSizes (*layout);
    for (auto* element : layout->getChildIterator())
        limitSkinSizes (*element);

    usesPerspective = layout->getBoolAttribute ("bPanelUsesPerspective");
    backgroundColour = juce::Colour::fromString (layout->getStringAttribute ("col", "00ff00ff"));
    // An empty text gives a transparent colour, which stands for no override.
    labelColourOverride = juce::Colour::fromString (labelColour);

    juce::Point<int> size (layout->getIntAttribute ("cx"), layout->getIntAttribute ("cy"));
    // May replace the size with that of the background picture, so whether there is a size can
    // only be told afterwards.
    loadBackground (skin, *layout, customisation, size);
    const auto hasSize = size.x > 0 && size.y > 0;

    setSize (size.x, size.y);
    // 33,554,432 pixels. The sum is tested before a control is made, so the last one may exceed
    // it: of controls of 1000 by 1000, the 34th is still made and the 35th is not. Text buttons
    // are not counted and are made in any case.
    constexpr double mostPixels = 1 << 25; // each control keeps a picture of itself
    double pixels = 0;
    for (auto* element : layout->getChildIterator())
        if (element->hasTagName ("TextButton"))
            addTextButton (*element);
        else if (pixels < mostPixels)
            if (const auto* control = createControlFromXml (element->getTagName(), &skin, *element))
                pixels += (double) control->getWidth() * control->getHeight();

    if (!hasSize)
        fitToControls();
    return hasSize;
}

/** The player's picture covers the panel, whatever its shape. What is transparent in it shows the panel below. */
static juce::Image dressPanel (const juce::Image& panel, const juce::Image& picture)
{
    // Finds the largest part in the middle of the picture that has the shape of the panel. For a
    // panel of 800 by 200 and a picture of 1000 by 1000 that is 1000 by 250, starting at a height
    // of 375. If nothing is left after rounding, the caller keeps the plain background.
    const auto seen = juce::RectanglePlacement().appliedTo (panel.getBounds(), picture.getBounds());
    if (seen.isEmpty())
        return {};
    // Images in JUCE share their pixels, so drawing without a copy would change the picture for
    // every other holder of it.
    auto dressed = panel.createCopy();
    juce::Graphics g (dressed);
    g.reduceClipRegion (panel, {}); // it keeps its outline, and clicks beside it go past it
    g.drawImageAt (resampleImage (picture.getClippedImage (seen), panel.getWidth(), panel.getHeight()), 0, 0);
    return dressed;
}

void jControlPanel::loadBackground (const jSimpleArchive& skin, const juce::XmlElement& layout,
                                    const juce::String& customisation, juce::Point<int>& size)
{
    backgroundName = layout.getStringAttribute ("background");
    backgroundImage = backgroundName.isNotEmpty() ? loadSharedImage (skin, backgroundName) : juce::Image();
    // A picture overrules the "cx" and "cy" of the layout.
    if (backgroundImage.isValid())
        size = { backgroundImage.getWidth(), backgroundImage.getHeight() };

    if (backgroundImage.isValid() && customisation.isNotEmpty())
    {
        int width = -1, height = -1;
        const auto picture = jPresetManager::getInstance().loadCustomizationImage (customisation, width, height);
        // When the player's picture is missing or can't be used, the background of the skin and
        // its name stay as they are.
        if (const auto dressed = picture.isValid() ? dressPanel (backgroundImage, picture) : juce::Image();
            dressed.isValid())
        {
            backgroundName = "customizations/" + customisation;
            backgroundImage = dressed;
        }
    }

    // Cleared first, so that loading a skin without this background does not leave the old one
    // behind. The size is already that of the picture, if there is one.
    lookAndFeelBackground = {};
    if (layout.getBoolAttribute ("background_look_and_feel"))
    {
        if (const auto* ours = dynamic_cast<lookAndFeelCorvane*> (&getLookAndFeel()))
            ours->renderPanelBackground (lookAndFeelBackground, size.x, size.y, true);
        else
            renderPlainPanelImage (lookAndFeelBackground, size.x, size.y,
                                   { findColour (juce::AlertWindow::backgroundColourId), -1, 0.25, 2.0 });
    }
}

void jControlPanel::addTextButton (const juce::XmlElement& element)
{
    // The panel deletes the button with its other children, but it is not in the list of controls,
    // so values and refreshes pass it by.
    auto* button = new juce::TextButton (element.getStringAttribute ("label", "<error>"));
    addAndMakeVisible (button);
    button->setBounds (element.getIntAttribute ("x"), element.getIntAttribute ("y"), element.getIntAttribute ("cx"),
                       element.getIntAttribute ("cy"));
    button->addListener (this);
}

void jControlPanel::fitToControls()
{
    juce::Rectangle<int> area;
    for (const auto* child : getChildren())
        if (child->isVisible())
            area = area.isEmpty() ? child->getBounds() : area.getUnion (child->getBounds());
    // The right and lower margins become as wide as the left and upper ones: controls that reach
    // from 10 to 150 give a width of 160. Hidden children don't count.
    setSize (std::max (0, area.getX() + area.getRight()), std::max (0, area.getY() + area.getBottom()));
}

bool jControlPanel::loadLayoutFromString (const juce::String& text)
{
    const auto element = parseForeignXml (text);
    if (element == nullptr)
        return false;

    limitSkinSizes (*element);
    // At the origin, fitToControls adds no margin, so the panel gets exactly the size of the
    // control.
    element->setAttribute ("x", 0);
    element->setAttribute ("y", 0);
    if (createControlFromXml (element->getTagName(), getArchive(), *element) == nullptr)
        return false;
    fitToControls();
    return true;
}

void jControlPanel::loadLayoutAndShow (const juce::String& text)
{
    // The panel is shown even when the text could not be read.
    loadLayoutFromString (text);
    setVisible (true);
}

jControl* jControlPanel::createControlFromXml (const juce::String& tag, const jSimpleArchive* skin,
                                               juce::XmlElement& element)
{
    const auto* row = findControlElement (tag);
    if (row == nullptr)
        return nullptr;
    // Lives only for this call and refers to the element, so a control must not hold on to it.
    ControlBuilder builder (*this, skin, element);
    return row->build (builder);
}

juce::Typeface::Ptr jControlPanel::loadTypeface (const juce::String& askedName, bool isBold, const jSimpleArchive* skin)
{
    const auto name = askedName.isNotEmpty() ? askedName : juce::String (isBold ? "Inter Bold" : "Inter Regular");
    // "Roboto Bold" and "Roboto" both lead to the family "Roboto". Whether the bold file is wanted
    // depends on isBold alone, not on the style in the name.
    auto family = name;
    for (const auto* style : { " Bold", " Regular", " Variable" })
        if (name.endsWithIgnoreCase (style))
            family = name.dropLastCharacters (juce::String (style).length());

    // A failed attempt is found here as well, as null, which keeps the notice from appearing for
    // each control that names the same typeface.
    for (const auto& known : typefaces)
        if (known.family == family && known.isBold == isBold)
            return known.typeface;

    // In order of preference. A bold typeface without a file of its own falls back to the regular
    // one.
    juce::StringArray candidates{ family + " Regular.ctf", family + " Variable.ctf", family + ".ctf" };
    if (isBold)
        candidates.insert (0, family + " Bold.ctf");
    const auto stream = skin != nullptr ? skin->createInputStreamForFirst (candidates) : nullptr;
    auto typeface = stream != nullptr ? readTypeface (*stream) : nullptr;
    // The archive may bring its own Inter; the built-in one steps in when that is missing or
    // damaged. It is loaded on first need and then shared by all panels.
    if (typeface == nullptr && family == "Inter")
    {
        static const auto ours = loadInterTypefaces();
        typeface = isBold ? ours.bold : ours.regular;
    }
    if (typeface == nullptr)
        showNotification ("Could not load typeface " + family);
    typefaces.push_back ({ family, isBold, typeface });
    return typeface;
}
