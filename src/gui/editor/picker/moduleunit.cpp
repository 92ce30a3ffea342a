#include "gui/editor/picker/moduleunit.h"

#include "engine/modules/modulecatalogue.h"
#include "gui/editor/window/jenginegui.h"
#include "gui/framework/lookandfeel/imageoperations.h"

namespace
{
constexpr float rackPictureShare = 0.4f; ///< of the width

const juce::Colour lit (0xfffebf3a);
} // namespace

juce::Image loadModuleThumbnail (const moduleCatalogueEntry& module, bool asPedal, const jSimpleArchive& archive)
{
    const auto ofModule = moduleCatalogue::getInstance().openModuleArchive (module.uuid, &archive);
    return ofModule != nullptr ? ofModule->loadImage (asPedal ? "pedal_thumb.png" : "rack_thumb.png") : juce::Image();
}

moduleunit::moduleunit (moduleunitcallback& toTell, const moduleCatalogueEntry& module, int viewKind,
                        const jSimpleArchive& archive, int width)
    : callback (toTell), name (module.name), kind (module.kind), description (module.description),
      categories (module.categories), scale ((float) archive.getScale())
{
    const auto scaled = [this] (float plain) { return (int) (plain * scale); };
    const bool isPedal = viewKind == jEngineGUI::stomps;
    if (viewKind >= 0)
        picture = loadModuleThumbnail (module, isPedal, archive);

    int height;
    if (!picture.isValid())
    {
        picture = archive.loadImage ("select_micro_thumb.png");
        height = scaled (42);
        pictureRoom = scaled (84);
    }
    else if (isPedal)
    {
        picture = cropImageToContent (picture, 0.1f);
        height = scaled (100);
        pictureRoom = scaled (120);
    }
    else
    {
        pictureRoom = (int) (rackPictureShare * (float) width);
        height = std::max (scaled (75), picture.getHeight() * pictureRoom / picture.getWidth());
    }
    picture = fitImage (picture, pictureRoom - scaled (16), height - scaled (10));

    setName (name);
    setSize (width, height);
    setMouseCursor (juce::MouseCursor::PointingHandCursor);
    setRepaintsOnMouseActivity (true);
}

void moduleunit::touchDown (const juce::MouseEvent& event)
{
    if (event.mods.isLeftButtonDown())
        callback.moduleChosen (name); // may delete this
}

void moduleunit::paint (juce::Graphics& g)
{
    const auto corner = 4.0f * scale;
    const auto frame = getLocalBounds().toFloat().reduced (scale);
    const bool isLit = isMouseOver();
    g.setColour (juce::Colour (isLit ? 0xff2d2e34 : 0xff222226));
    g.fillRoundedRectangle (frame, corner);
    if (isLit)
    {
        g.setColour (lit);
        g.drawRoundedRectangle (frame, corner, scale);
    }

    g.setOpacity (1.0f);
    g.drawImageAt (picture, (pictureRoom - picture.getWidth()) / 2, (getHeight() - picture.getHeight()) / 2);

    const auto colour = findColour (juce::Label::textColourId);
    juce::AttributedString words;
    words.setJustification (juce::Justification::centredLeft);
    words.append (name, juce::Font (16.0f * scale, juce::Font::bold), isLit ? lit : colour.brighter (0.4f));
    if (description.isNotEmpty())
        words.append ("\n" + description, juce::Font (13.0f * scale), isLit ? lit : colour);
    auto room = frame.withTrimmedLeft ((float) pictureRoom).reduced (6.0f * scale, 2.0f * scale);
    const auto kindRoom = room.removeFromRight (80.0f * scale);
    words.draw (g, room);

    g.setColour (isLit ? lit : juce::Colour (0xff08d8b0));
    g.setFont (juce::Font (10.5f * scale, juce::Font::bold).withExtraKerningFactor (0.12f));
    g.drawText (kind.toUpperCase(), kindRoom, juce::Justification::centredRight, false);
}
