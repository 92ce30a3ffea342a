/*
 * Checks the picture operations, the glass and the look-and-feel on small pictures whose pixels
 * can be worked out by hand. Most tests fill a picture with one colour, or make a map whose red is
 * x and whose green is y, then run an operation and read single pixels back as a colour or a
 * place. The tests of the look-and-feel change what the whole process shares: the scale of the
 * desktop, the default look-and-feel and the cache of typefaces.
 */
#include "gui/framework/lookandfeel/glasspanel.h"
#include "gui/framework/lookandfeel/imageoperations.h"
#include "gui/framework/lookandfeel/lookandfeel.h"

#include <gtest/gtest.h>
#include <set>

namespace
{
juce::Image fill (int width, int height, juce::Colour colour)
{
    auto image = createBlankImage (width, height);
    image.clear (image.getBounds(), colour);
    return image;
}

/** A picture in which every pixel tells its place. */
juce::Image makeMap (int width, int height)
{
    auto image = createBlankImage (width, height);
    // Each coordinate is cut to eight bits, so places are unique only in maps of up to 256 by 256
    // pixels. The colours are opaque, so no alpha changes the numbers.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            image.setPixelAt (x, y, juce::Colour ((juce::uint8) x, (juce::uint8) y, (juce::uint8) 0));
    return image;
}

// The place in the map that a pixel came from, wherever an operation has put it. Blue and alpha
// are ignored, and black reads as (0, 0).
juce::Point<int> getPlace (const juce::Image& image, int x, int y)
{
    const auto colour = image.getPixelAt (x, y);
    return { colour.getRed(), colour.getGreen() };
}

// As hexadecimal digits with alpha first: opaque black is "ff000000".
juce::String getColour (const juce::Image& image, int x = 0, int y = 0) { return image.getPixelAt (x, y).toString(); }
} // namespace

TEST (ImageOperations, StayInsideBothPictures)
{
    auto picture = fill (50, 50, juce::Colours::black);
    // A size of 0 by 0 takes the whole map. Ten rows and columns fall outside, so the map's (10,
    // 10) lands on (0, 0) and its last pixel (19, 19) on (9, 9).
    pasteImage (picture, makeMap (20, 20), { -10, -10, 0, 0 });
    EXPECT_EQ (getPlace (picture, 0, 0), juce::Point (10, 10));
    EXPECT_EQ (getPlace (picture, 9, 9), juce::Point (19, 19));
    EXPECT_EQ (getColour (picture, 10, 10), "ff000000");

    // The width of 5 ends at x = 44, which shows 3 + 4 = 7. The height of 100 is cut at the lower
    // edge of the picture, so the last row, 49, shows 7 + 9 = 16.
    pasteImage (picture, makeMap (20, 20), { 40, 40, 5, 100 }, { 3, 7 });
    EXPECT_EQ (getPlace (picture, 40, 40), juce::Point (3, 7));
    EXPECT_EQ (getPlace (picture, 44, 49), juce::Point (7, 16));
    EXPECT_EQ (getColour (picture, 45, 40), "ff000000");

    // A start beyond the source, or a null picture, pastes nothing.
    pasteImage (picture, makeMap (20, 20), { 10, 10, 5, 5 }, { 100, 0 });
    pasteImage (picture, {}, { 10, 10, 5, 5 });
    EXPECT_EQ (getColour (picture, 10, 10), "ff000000");
}

TEST (ImageOperations, ComposeLightAndColour)
{
    const auto grey = fill (1, 1, juce::Colour (0xff808080)), red = fill (1, 1, juce::Colour (0x80ff0000));
    // Each operation gets a copy of its own. A plain juce::Image shares its pixels, so without
    // createCopy one case would change the grey of the next.
    const auto apply = [&] (auto operation)
    {
        auto picture = grey.createCopy();
        operation (picture);
        return getColour (picture);
    };

    // Half-transparent red leaves about half of the grey, 0x3f, and adds about 0x7f to the red
    // channel: 0xbe.
    EXPECT_EQ (apply ([&] (auto& p) { drawImageOver (p, red); }), "ffbe3f3f");
    EXPECT_EQ (apply ([&] (auto& p) { blendImageOver (p, red, 0.0f); }), "ff808080");
    EXPECT_EQ (apply ([&] (auto& p) { blendImageOver (p, red, 1.0f); }), "ffbe3f3f");
    // The number is the share of the first picture: a quarter of white and three quarters of black
    // make 0x3f.
    EXPECT_EQ (
        apply (
            [&] (auto& p)
            { crossfadeImagesOver (p, fill (1, 1, juce::Colours::white), fill (1, 1, juce::Colours::black), 0.25f); }),
        "ff3f3f3f");
    // Half of the red's 0x7f is 0x3f, and 0x80 + 0x3f = 0xbf. Green and blue get nothing, and
    // nothing is taken from them.
    EXPECT_EQ (apply ([&] (auto& p) { blendAdd (p, red, 0.5f); }), "ffbf8080");
    EXPECT_EQ (apply ([&] (auto& p) { blendAddModulated (p, red, 1.0f); }), "ffc08080");
    EXPECT_EQ (apply ([&] (auto& p) { scaleImageColour (p, 0.5f); }), "ff404040");
    EXPECT_EQ (apply ([&] (auto& p) { whitenImage (p, 2.0f); }), "ffffffff");
    EXPECT_EQ (apply ([&] (auto& p) { tintImage (p, juce::Colours::blue); }), "ff0000ff");
}

TEST (ImageOperations, Turn)
{
    const auto map = makeMap (3, 5);
    // Each turn is paired with the pixel of the map that has to arrive at the top left. The map
    // isn't square, so width and height can't be mixed up unnoticed.
    for (const auto& [turned, corner] : { std::pair{ mirrorImageHorizontally (map), juce::Point (2, 0) },
                                          { mirrorImageVertically (map), { 0, 4 } },
                                          { rotateImage180 (map), { 2, 4 } },
                                          { rotateImageClockwise (map), { 0, 4 } },
                                          { rotateImageCounterClockwise (map), { 2, 0 } },
                                          { antiTransposeImage (map), { 2, 4 } } })
    {
        EXPECT_EQ (getPlace (turned, 0, 0), corner);
        EXPECT_EQ (turned.getWidth() * turned.getHeight(), 15);
    }
    // One corner doesn't tell all turns apart: a clockwise turn and a vertical mirror both begin
    // with (0, 4), a half turn and an anti-transposition both with (2, 4). A second pixel settles
    // it.
    EXPECT_EQ (getPlace (rotateImageClockwise (map), 4, 0), juce::Point (0, 0));
    EXPECT_EQ (getPlace (antiTransposeImage (map), 0, 2), juce::Point (0, 4));
}

TEST (ImageOperations, FitAnySize)
{
    EXPECT_EQ (fitImage (fill (200, 100, juce::Colours::red), 50, 50).getBounds(), juce::Rectangle (0, 0, 50, 25));
    // Without room or without a picture the result is a single pixel, not a null image.
    EXPECT_EQ (fitImage (fill (200, 100, juce::Colours::red), 0, 50).getBounds(), juce::Rectangle (0, 0, 1, 1));
    EXPECT_EQ (fitImage ({}, 50, 50).getBounds(), juce::Rectangle (0, 0, 1, 1));
}

TEST (ImageOperations, ASkinChangesBorrowedColours)
{
    auto picture = createBlankImage (2, 1);
    picture.setPixelAt (0, 0, juce::Colours::black.withAlpha ((juce::uint8) 64));
    // The last number scales alpha: 64 doubled comes out as 127. The second pixel is empty and has
    // to stay so.
    applyColourModifiers (picture, picture.getBounds(), { {}, 0, 1, 1, 1, 2 });
    EXPECT_EQ (picture.getPixelAt (0, 0).getAlpha(), 127);
    EXPECT_EQ (picture.getPixelAt (1, 0).getAlpha(), 0);

    auto red = fill (1, 1, juce::Colour (0xffcc0000));
    // The hue becomes blue, and the factor 0.5 halves the brightness: 0xcc becomes 0x66.
    applyColourModifiers (red, red.getBounds(), { juce::Colours::blue, 1, 1, 1, 0.5, 1 });
    EXPECT_EQ (getColour (red), "ff000066");

    // The lower half says where the upper one takes the colour.
    auto strip = fill (1, 4, juce::Colour (0xff404040));
    // Rows 0 and 1 are the picture, rows 2 and 3 its mask. White lets row 0 take the colour, black
    // keeps row 1 grey, and the mask is gone from the result.
    strip.setPixelAt (0, 2, juce::Colours::white);
    strip.setPixelAt (0, 3, juce::Colours::black);
    const auto coloured = colouriseWithMask (strip, juce::Colours::red);
    EXPECT_EQ (coloured.getHeight(), 2);
    EXPECT_GT (coloured.getPixelAt (0, 0).getRed(), 0x70);
    EXPECT_EQ (coloured.getPixelAt (0, 0).getGreen(), 0x40);
    EXPECT_EQ (getColour (coloured, 0, 1), "ff404040");
}

TEST (Glass, ShinesOnAnySize)
{
    juce::Image cache;
    auto picture = fill (100, 40, juce::Colours::black);
    // The cache starts as a null image and comes back with the size of the area, but not its
    // position.
    renderWithGlassBackground (picture, nullptr, cache, { 10, 5, 60, 30 });
    EXPECT_EQ (cache.getBounds(), juce::Rectangle (0, 0, 60, 30));
    EXPECT_GT (picture.getPixelAt (40, 9).getBrightness(), 0.1f);
    EXPECT_EQ (getColour (picture, 5, 5), "ff000000");
    // Nothing is compared here; the calls only have to return. They reuse the cache of another
    // size, and the last area reaches far below the picture.
    for (const auto& area : { juce::Rectangle (0, 0, 0, 0), { 0, 0, 1, 1 }, { 0, 0, 3, 200 } })
        renderWithGlassBackground (picture, nullptr, cache, area);
}

/** It goes along rows and columns, as if it had weighed every pixel of a square. */
TEST (ImageOperations, BlurInAllDirections)
{
    auto picture = makeMap (40, 30);
    // A blur hardly changes the even slope of a map, so one white pixel gives it something to
    // spread.
    picture.setPixelAt (20, 10, juce::Colours::white);
    auto expected = picture.createCopy();
    // A radius of 5 on both sides of the centre makes 2 * 5 + 1 = 11 pixels.
    juce::ImageConvolutionKernel square (11);
    square.createGaussianBlur (3);
    square.applyToImage (expected, picture, picture.getBounds());

    const auto blurred = blurImage (picture, 5, 3);
    for (int y = 0; y < 30; ++y)
        for (int x = 0; x < 40; ++x)
            EXPECT_LE ((getPlace (blurred, x, y) - getPlace (expected, x, y)).getDistanceFromOrigin(), 1)
                << x << " " << y;
}

TEST (LookAndFeel, DrawsLargerByItselfSoThatNothingIsBlurred)
{
    auto& desktop = juce::Desktop::getInstance();
    desktop.setGlobalScaleFactor (1.5f);
    {
        // Once the look exists, the factor of 1.5 is found in getSystemScaleFactor and the
        // display's own scale is 1, so nothing is enlarged twice.
        const lookAndFeelCorvane look;
        EXPECT_EQ (getSystemScaleFactor(), 1.5f);
        EXPECT_EQ (desktop.getDisplays().getPrimaryDisplay()->scale, 1.0);
        EXPECT_EQ (look.findColour (juce::ProgressBar::foregroundColourId).toString(), "bf2da28c");
        EXPECT_EQ (look.findColour (lookAndFeelCorvane::accentColourId).toString(), "ff08d8b0");
    }
    desktop.setGlobalScaleFactor (1 / 1.5f); // the desktop enlarges nothing any more
    // The factors multiply: 1.5 * (1 / 1.5) = 1. That also leaves the tests that follow without
    // enlargement.
    takeOverDesktopScale();
    EXPECT_FLOAT_EQ (getSystemScaleFactor(), 1.0f);
}

TEST (LookAndFeel, WritesInInterUnlessASkinNamesAnother)
{
    installDefaultLookAndFeel();
    auto& look = juce::LookAndFeel::getDefaultLookAndFeel();
    // A second call must keep the object, since components may hold references to it.
    installDefaultLookAndFeel();
    EXPECT_EQ (&look, &juce::LookAndFeel::getDefaultLookAndFeel());

    EXPECT_EQ (look.getTypefaceForFont (juce::Font (12.0f))->getName(), "Inter");
    // Bold wins when a font asks for both.
    EXPECT_EQ (look.getTypefaceForFont (juce::Font (12.0f, juce::Font::bold | juce::Font::italic))->getStyle(), "Bold");
    EXPECT_EQ (look.getTypefaceForFont (juce::Font (12.0f, juce::Font::italic))->getStyle(), "Italic");
    EXPECT_NE (look.getTypefaceForFont (juce::Font ("DejaVu Sans", 12.0f, 0))->getName(), "Inter");
}

TEST (LookAndFeel, ShowsNamesInEveryLanguage)
{
    installDefaultLookAndFeel();
    const auto letters = juce::String::fromUTF8 ("ΩЖơțשあ音한กह🎸🎹");
    for (const int style : { juce::Font::plain, juce::Font::bold, juce::Font::italic })
    {
        std::set<juce::String> seen{ {} }; // the boxes of missing letters are all alike
        // The pointer steps by whole characters, so the two pictures at the end, which don't fit
        // into 16 bits, count as one letter each.
        for (auto letter = letters.getCharPointer(); !letter.isEmpty(); ++letter)
        {
            juce::GlyphArrangement line;
            juce::Path outline;
            line.addLineOfText (juce::Font (12.0f, style), juce::String::charToString (*letter), 0, 0);
            line.createPath (outline);
            // The set begins with an empty outline, so a letter fails if it draws nothing as well
            // as if it looks like an earlier one of the same style.
            EXPECT_TRUE (seen.insert (outline.toString()).second) << juce::String::charToString (*letter);
        }
    }
}

TEST (LookAndFeel, OpensTheTypefacesThatHelpInterOnce)
{
    installDefaultLookAndFeel();
    juce::Typeface::clearTypefaceCache();
    // The cache has just been emptied, so this typeface is newly opened and has to be the one that
    // Inter finds there later.
    const auto helper = juce::Font ("DejaVu Sans", 10, juce::Font::plain).getTypefacePtr();
    const auto measure = [&helper]
    {
        juce::MemoryOutputStream letters; // those that it has drawn
        dynamic_cast<juce::CustomTypeface&> (*helper).writeToStream (letters);
        return letters.getDataSize();
    };
    const auto before = measure();
    // Inter needs help with this sign. If the helper were opened a second time, the sign would be
    // added to the other copy and the size of this one wouldn't grow.
    loadInterTypefaces().regular->getStringWidth (juce::String::fromUTF8 ("∮"));
    EXPECT_GT (measure(), before);
}
