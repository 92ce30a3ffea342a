/*
 * Draws one row of the module picker and loads the thumbnails that go with it. The constructor
 * reads just the measures of the thumbnail, as it needs them for the height of the row, and leaves
 * the decoding to the first paint(). A press with the left button hands the module's name to the
 * callback. Sizes are multiplied by the scale of the picture archive, so text and pictures grow
 * together.
 */
#include "gui/editor/picker/moduleunit.h"

#include "gui/editor/window/jenginegui.h"
#include "gui/framework/lookandfeel/imageoperations.h"
#include "storage/imagedecoder.h"

namespace
{
constexpr float rackPictureShare = 0.4f; ///< of the width

const juce::Colour lit (0xfffebf3a);

juce::String getThumbnailName (bool asPedal) { return asPedal ? "pedal_thumb.png" : "rack_thumb.png"; }
} // namespace

juce::Image loadModuleThumbnail (const moduleCatalogueEntry& module, bool asPedal, const jSimpleArchive& archive)
{
    const auto ofModule = moduleCatalogue::getInstance().openModuleArchive (module.uuid, &archive);
    return ofModule != nullptr ? ofModule->loadImage (getThumbnailName (asPedal)) : juce::Image();
}

/** Without decoding it; empty when there is none. */
static juce::Rectangle<int> getThumbnailArea (const moduleCatalogueEntry& module, bool asPedal,
                                              const jSimpleArchive& archive)
{
    // Stays empty when the module has no archive, and the area read from it is then empty too.
    juce::MemoryBlock data;
    const auto ofModule = moduleCatalogue::getInstance().openModuleArchive (module.uuid, &archive);
    if (ofModule != nullptr)
        ofModule->loadFileAsData (getThumbnailName (asPedal), data);
    return readImageArea (data);
}

moduleunit::moduleunit (moduleunitcallback& toTell, const moduleCatalogueEntry& entry, int viewKind,
                        const jSimpleArchive& pictures, int width)
    : callback (toTell), module (entry), archive (pictures), scale ((float) archive.getScale()),
      isPedal (viewKind == jEngineGUI::stomps)
{
    const auto scaled = [this] (float plain) { return (int) (plain * scale); };
    // A negative view kind shows modules of all kinds, so there is no single form to picture, and
    // the row takes the low height with the common picture.
    const auto area = viewKind >= 0 ? getThumbnailArea (module, isPedal, archive) : juce::Rectangle<int>();
    hasOwnPicture = !area.isEmpty();

    int height;
    if (!hasOwnPicture)
    {
        height = scaled (42);
        pictureRoom = scaled (84);
    }
    else if (isPedal)
    {
        height = scaled (100);
        pictureRoom = scaled (120);
    }
    else
    {
        pictureRoom = (int) (rackPictureShare * (float) width);
        // The height follows the shape of the thumbnail, but never goes below 75 scaled. At width
        // 600 and scale 1 the picture has 240: a thumbnail of 400 x 200 makes the row 120 high,
        // one of 400 x 100 would give 60 and gets 75. The width can't be 0 here, since an empty
        // area took the first branch.
        height = std::max (scaled (75), area.getHeight() * pictureRoom / area.getWidth());
    }

    setName (module.name);
    setSize (width, height);
    setMouseCursor (juce::MouseCursor::PointingHandCursor);
    // paint() asks whether the mouse is over the row, so it must run again when the mouse comes or
    // goes.
    setRepaintsOnMouseActivity (true);
}

juce::Image moduleunit::loadPicture() const
{
    auto image = hasOwnPicture ? loadModuleThumbnail (module, isPedal, archive) : juce::Image();
    // Also catches a thumbnail whose measures could be read but which doesn't decode.
    if (!image.isValid())
        image = archive.loadImage ("select_micro_thumb.png");
    else if (isPedal)
        image = cropImageToContent (image, 0.1f);
    // Leaves a margin around the picture: a pedal at scale 1 has a room of 120 x 100 and gets 104
    // x 90.
    return fitImage (image, pictureRoom - (int) (16 * scale), getHeight() - (int) (10 * scale));
}

void moduleunit::touchDown (const juce::MouseEvent& event)
{
    // The name belongs to the catalogue's entry and not to the row, so it outlives a row that is
    // deleted during the call. Nothing may touch a member afterwards.
    if (event.mods.isLeftButtonDown())
        callback.moduleChosen (module.name); // may delete this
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

    // Decoded once and then kept, so later paints, such as those for the mouse, cost no loading.
    if (!picture)
        picture = loadPicture();
    g.setOpacity (1.0f);
    g.drawImageAt (*picture, (pictureRoom - picture->getWidth()) / 2, (getHeight() - picture->getHeight()) / 2);

    const auto colour = findColour (juce::Label::textColourId);
    juce::AttributedString words;
    words.setJustification (juce::Justification::centredLeft);
    words.append (module.name, juce::Font (16.0f * scale, juce::Font::bold), isLit ? lit : colour.brighter (0.4f));
    if (module.description.isNotEmpty())
        words.append ("\n" + module.description, juce::Font (13.0f * scale), isLit ? lit : colour);
    auto room = frame.withTrimmedLeft ((float) pictureRoom).reduced (6.0f * scale, 2.0f * scale);
    // Cut off before the words are drawn, so that a long description can't run into the kind. For
    // a pedal at width 600 and scale 1 the words get 127 to 513 and the kind 513 to 593.
    const auto kindRoom = room.removeFromRight (80.0f * scale);
    words.draw (g, room);

    g.setColour (isLit ? lit : juce::Colour (0xff08d8b0));
    g.setFont (juce::Font (10.5f * scale, juce::Font::bold).withExtraKerningFactor (0.12f));
    g.drawText (module.kind.toUpperCase(), kindRoom, juce::Justification::centredRight, false);
}
