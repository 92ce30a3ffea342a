/*
 * Copies, blends, recolours, blurs and turns pictures pixel by pixel. Functions with two pictures
 * run through combineBytes(), which finds the common part and hands over bytes multiplied by
 * alpha; combineColours() builds on it for colours that aren't. changeColours() serves single
 * pictures, and rearrange() serves mirroring and turning. Sources are converted to ARGB on the
 * way, but a destination is changed in place and must have that format already. An empty area
 * stands for the whole destination in the functions with two pictures.
 */
#include "gui/framework/lookandfeel/imageoperations.h"

#include <cmath>
#include <juce_audio_basics/juce_audio_basics.h>
#include <numeric>

namespace
{
using Bitmap = juce::Image::BitmapData;

/** A picture whose pixels are ARGB, as all of ours are. Those that JUCE makes of opaque components aren't. */
juce::Image asArgb (const juce::Image& image) { return image.convertedToFormat (juce::Image::ARGB); }

/** Cuts the fraction off, except where only the arithmetic lost a little: what was opaque stays so. */
juce::uint8 toByte (float value) { return (juce::uint8) juce::jlimit (0.0f, 255.0f, value + 0.001f); }

/** The part of an area that lies in the destination and for which the source has pixels. */
juce::Rectangle<int> clip (const juce::Image& destination, juce::Rectangle<int> area, const juce::Image& source,
                           juce::Point<int> from)
{
    // The position of an empty area still counts, so a point is enough to place a picture in its
    // full size.
    if (area.isEmpty())
        area = { area.getX(), area.getY(), destination.getWidth(), destination.getHeight() };
    // The source is moved to where it would land. Say the destination is 100 wide, the area covers
    // x = 80 to 120 and a source 50 wide is read from 10: it would cover 70 to 120, and 80 to 100
    // remains.
    return area.getIntersection (destination.getBounds())
        .getIntersection (source.getBounds() + (area.getPosition() - from));
}

/** Calls work (destination, source), each a pointer to the bytes blue, green, red and alpha, for every pixel. */
template <typename function>
void combineBytes (juce::Image& destination, const juce::Image& anySource, juce::Rectangle<int> area,
                   juce::Point<int> from, function work)
{
    const auto source = asArgb (anySource);
    const auto clipped = clip (destination, area, source, from);
    if (clipped.isEmpty())
        return;

    // What was cut off on the left or above must be skipped in the source too: an area at x = -5
    // is clipped to 0, and reading starts 5 pixels further in.
    const auto start = clipped.getPosition() - area.getPosition() + from;
    // This writes into the pixels themselves, so every juce::Image that shares them with the
    // destination changes too.
    const Bitmap to (destination, clipped.getX(), clipped.getY(), clipped.getWidth(), clipped.getHeight(),
                     Bitmap::readWrite);
    const Bitmap pixels (source, start.x, start.y, clipped.getWidth(), clipped.getHeight());
    for (int y = 0; y < to.height; ++y)
    {
        auto* d = to.getLinePointer (y);
        const auto* s = pixels.getLinePointer (y);
        for (int x = 0; x < to.width; ++x, d += to.pixelStride, s += pixels.pixelStride)
            work (d, s);
    }
}

/** The same with colours that aren't multiplied by their alpha: work (destination, source) gives the new colour. */
template <typename function>
void combineColours (juce::Image& destination, const juce::Image& source, juce::Rectangle<int> area,
                     juce::Point<int> from, function work)
{
    const auto toColour = [] (const juce::uint8* pixel)
    { return juce::Colour (reinterpret_cast<const juce::PixelARGB*> (pixel)->getUnpremultiplied()); };
    // getPixelARGB() multiplies by the alpha again, as the picture stores its colours that way.
    combineBytes (destination, source, area, from,
                  [&] (juce::uint8* d, const juce::uint8* s)
                  { *reinterpret_cast<juce::PixelARGB*> (d) = work (toColour (d), toColour (s)).getPixelARGB(); });
}

template <typename function>
void changeColours (juce::Image& image, function work)
{
    // JUCE converts each pixel from and to the stored format, so this works for formats other than
    // ARGB as well, but more slowly than with bytes.
    Bitmap pixels (image, Bitmap::readWrite);
    for (int y = 0; y < pixels.height; ++y)
        for (int x = 0; x < pixels.width; ++x)
            pixels.setPixelColour (x, y, work (pixels.getPixelColour (x, y)));
}

/** A picture whose pixel (x, y) is the source's pixel where (x, y). */
template <typename function>
juce::Image rearrange (const juce::Image& image, int width, int height, function where)
{
    const auto source = asArgb (image);
    auto result = createBlankImage (width, height);
    const Bitmap from (source, Bitmap::readOnly), to (result, Bitmap::writeOnly);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
        {
            // For each pixel of the result, where() names the one to fetch, which must lie within
            // the source, as it isn't checked here. Writing to a new picture keeps pixels from
            // being overwritten before they are read.
            const juce::Point<int> pixel = where (x, y);
            *reinterpret_cast<juce::PixelARGB*> (to.getPixelPointer (x, y)) =
                *reinterpret_cast<const juce::PixelARGB*> (from.getPixelPointer (pixel.x, pixel.y));
        }
    return result;
}
} // namespace

void pasteImage (juce::Image& destination, const juce::Image& source, juce::Rectangle<int> area, juce::Point<int> from)
{
    // Copies the alpha as well, so transparent pixels of the source erase what was there.
    combineBytes (destination, source, area, from,
                  [] (juce::uint8* d, const juce::uint8* s) { std::copy (s, s + 4, d); });
}

void drawImageOver (juce::Image& destination, const juce::Image& source, juce::Rectangle<int> area,
                    juce::Point<int> from, float strength)
{
    combineBytes (destination, source, area, from,
                  [strength] (juce::uint8* d, const juce::uint8* s)
                  {
                      // The destination gives way to the full alpha of the source, while the
                      // strength scales only what is added. At 1 this is the usual drawing over;
                      // at 0.5 an opaque source still hides everything, with half its value: 200
                      // becomes 100.
                      const auto remains = 1.0f - (float) s[3] / 255.0f;
                      for (int i = 0; i < 4; ++i)
                          d[i] = toByte ((float) d[i] * remains + (float) s[i] * strength);
                  });
}

void blendImageOver (juce::Image& destination, const juce::Image& source, float amount, juce::Rectangle<int> area,
                     juce::Point<int> from)
{
    combineBytes (destination, source, area, from,
                  [k = amount] (juce::uint8* d, const juce::uint8* s)
                  {
                      // Between opaque pixels f is 0 and the result is a plain mixture: 200 over
                      // 100 with an amount of 0.25 gives 50 + 75 = 125. Where the source is
                      // transparent, f equals the amount for an opaque destination, the factor
                      // becomes 1, and the pixel stays as it was.
                      const auto f = 1.0f - ((float) s[3] * k + (1.0f - k) * (float) d[3]) / 255.0f;
                      for (int i = 0; i < 3; ++i)
                          d[i] = toByte ((float) s[i] * k + (1.0f - k + f) * (float) d[i]);
                      // Coverage adds up differently from colour: an opaque source with 0.25 on an
                      // empty destination leaves f = 0.75 and an alpha of 63.
                      d[3] = toByte (255.0f - (255.0f - (float) d[3]) * f);
                  });
}

void crossfadeImagesOver (juce::Image& destination, const juce::Image& first, const juce::Image& second,
                          float firstWeight, juce::Rectangle<int> area, juce::Point<int> fromFirst,
                          juce::Point<int> fromSecond)
{
    // The same rule as in clip(), needed earlier here because the mixture takes its size from the
    // area.
    if (area.isEmpty())
        area = { area.getX(), area.getY(), destination.getWidth(), destination.getHeight() };

    // Large enough for the larger picture, but not beyond the area: pictures 60 and 80 wide in an
    // area of 100 need 80.
    auto mixture = createBlankImage (std::min (area.getWidth(), std::max (first.getWidth(), second.getWidth())),
                                     std::min (area.getHeight(), std::max (first.getHeight(), second.getHeight())));
    pasteImage (mixture, first, {}, fromFirst);
    // The two are mixed with each other before they meet the destination. Drawn one after the
    // other at half opacity, two opaque pictures would cover only 75 percent and let the
    // destination show in the middle of the fade.
    combineBytes (mixture, second, {}, fromSecond,
                  [firstWeight] (juce::uint8* d, const juce::uint8* s)
                  {
                      for (int i = 0; i < 4; ++i)
                          d[i] = toByte ((float) d[i] * firstWeight + (float) s[i] * (1.0f - firstWeight));
                  });
    drawImageOver (destination, mixture, area.withSize (mixture.getWidth(), mixture.getHeight()));
}

void blendAdd (juce::Image& destination, const juce::Image& source, float amount, juce::Rectangle<int> area,
               juce::Point<int> from)
{
    combineColours (destination, source, area, from,
                    [amount] (juce::Colour d, juce::Colour s)
                    {
                        // Adds light: with an alpha of 0.8 and an amount of 0.5, f is 0.4, and a
                        // red of 0.5 lifts 0.4 to 0.6. Sums above 1 are cut off by
                        // fromFloatRGBA(). The larger alpha makes the light visible on transparent
                        // ground too.
                        const auto f = s.getFloatAlpha() * amount;
                        return juce::Colour::fromFloatRGBA (
                            d.getFloatRed() + s.getFloatRed() * f, d.getFloatGreen() + s.getFloatGreen() * f,
                            d.getFloatBlue() + s.getFloatBlue() * f, std::max (d.getFloatAlpha(), f));
                    });
}

void blendAddModulated (juce::Image& destination, const juce::Image& source, float amount, juce::Rectangle<int> area,
                        juce::Point<int> from)
{
    combineColours (destination, source, area, from,
                    [amount] (juce::Colour d, juce::Colour s)
                    {
                        // Here the source strengthens what is already there: with f = 0.4, a red
                        // of 0.5 lifts 0.4 to 0.4 * 1.2 = 0.48, and black stays black. The alpha
                        // grows only where f is above 1.
                        const auto f = s.getFloatAlpha() * amount;
                        return juce::Colour::fromFloatRGBA (d.getFloatRed() * (1.0f + s.getFloatRed() * f),
                                                            d.getFloatGreen() * (1.0f + s.getFloatGreen() * f),
                                                            d.getFloatBlue() * (1.0f + s.getFloatBlue() * f),
                                                            d.getFloatAlpha() * std::max (1.0f, f));
                    });
}

void brightenByBrightness (juce::Image& image, float amount)
{
    changeColours (image,
                   [amount] (juce::Colour c)
                   {
                       // Bright pixels gain more than dark ones, which raises the contrast: an
                       // amount of 0.5 gives a factor of 1.5 at full brightness but 1.1 at 0.2.
                       const auto factor = 1.0f + amount * c.getBrightness();
                       return juce::Colour::fromFloatRGBA (c.getFloatRed() * factor, c.getFloatGreen() * factor,
                                                           c.getFloatBlue() * factor, c.getFloatAlpha());
                   });
}

void scaleImageColour (juce::Image& image, float factor)
{
    changeColours (image,
                   [factor] (juce::Colour c)
                   {
                       // Each channel is limited by itself, so strong factors shift the hue:
                       // doubling 0.3, 0.6 and 0.9 gives 0.6, 1 and 1.
                       return juce::Colour::fromFloatRGBA (c.getFloatRed() * factor, c.getFloatGreen() * factor,
                                                           c.getFloatBlue() * factor, c.getFloatAlpha());
                   });
}

void saturateImage (juce::Image& image, float factor)
{
    changeColours (image, [factor] (juce::Colour c) { return c.withMultipliedSaturation (factor); });
}

void tintImage (juce::Image& image, juce::Colour colour)
{
    // Only the alpha of the picture survives, as a stencil for the colour; the alpha of the colour
    // itself is ignored.
    changeColours (image, [colour] (juce::Colour c) { return colour.withAlpha (c.getAlpha()); });
}

void whitenImage (juce::Image& image, float amount)
{
    const auto k = juce::jlimit (0.0f, 1.0f, amount);
    // Moves a channel towards 1: 0.2 with an amount of 0.25 becomes 0.4. The alpha is lifted as
    // well, so at 1 even transparent pixels turn into opaque white.
    const auto lift = [k] (float channel) { return channel * (1.0f - k) + k; };
    changeColours (image,
                   [lift] (juce::Colour c)
                   {
                       return juce::Colour::fromFloatRGBA (lift (c.getFloatRed()), lift (c.getFloatGreen()),
                                                           lift (c.getFloatBlue()), lift (c.getFloatAlpha()));
                   });
}

juce::Image blurImage (const juce::Image& image, int reach, float radius)
{
    std::vector<float> weights;
    // A bell curve with the radius as its standard deviation, which must not be 0. A reach of 1
    // with a radius of 1 gives 0.61, 1 and 0.61, and after the division below 0.27, 0.45 and 0.27.
    for (int i = -reach; i <= reach; ++i)
        weights.push_back (std::exp ((float) -(i * i) / (2.0f * radius * radius)));
    // Weights that add up to 1 keep an even surface as bright as it was.
    const auto sum = std::accumulate (weights.begin(), weights.end(), 0.0f);
    for (auto& weight : weights)
        weight /= sum;

    // A square of the curve is its row times its column, so it is enough to go along the rows, then along the columns.
    const auto source = asArgb (image);
    const int width = image.getWidth(), height = image.getHeight();
    // Sizes count floats, four for each pixel. The margins stay 0, so whatever lies beyond the
    // left and right edges counts as transparent, and the picture fades out there.
    const auto rowSize = (size_t) width * 4, margin = (size_t) reach * 4;
    std::vector<float> row (rowSize + 2 * margin), rows (rowSize * (size_t) height), column (rowSize);
    using Row = juce::FloatVectorOperations;

    const Bitmap from (source, Bitmap::readOnly);
    for (int y = 0; y < height; ++y)
    {
        std::copy_n (from.getLinePointer (y), rowSize, row.begin() + (std::ptrdiff_t) margin);
        // Adds the whole row once for each weight, shifted by one pixel each time, instead of
        // going round the neighbours of every pixel. At i = reach the row lies exactly on itself.
        for (size_t i = 0; i < weights.size(); ++i)
            Row::addWithMultiply (&rows[rowSize * (size_t) y], &row[i * 4], weights[i], rowSize);
    }

    auto result = createBlankImage (width, height, false);
    const Bitmap to (result, Bitmap::writeOnly);
    for (int y = 0; y < height; ++y)
    {
        std::fill (column.begin(), column.end(), 0.5f); // rounds
        // Rows beyond the upper and lower edges are left out, which equals transparent ones. The
        // index keeps the middle weight on the row itself: for y = 0 and a reach of 2, rows 0 to 2
        // take weights 2 to 4.
        for (int other = std::max (0, y - reach); other <= std::min (height - 1, y + reach); ++other)
            Row::addWithMultiply (column.data(), &rows[rowSize * (size_t) other], weights[(size_t) (other - y + reach)],
                                  rowSize);
        std::transform (column.begin(), column.end(), to.getLinePointer (y), toByte);
    }
    return result;
}

juce::Image mirrorImageHorizontally (const juce::Image& image)
{
    const auto right = image.getWidth() - 1;
    // The function answers the question where a pixel of the result comes from, not where one of
    // the source goes. This matters for the quarter turns below.
    return rearrange (image, image.getWidth(), image.getHeight(),
                      [=] (int x, int y) { return juce::Point (right - x, y); });
}

juce::Image mirrorImageVertically (const juce::Image& image)
{
    const auto bottom = image.getHeight() - 1;
    return rearrange (image, image.getWidth(), image.getHeight(),
                      [=] (int x, int y) { return juce::Point (x, bottom - y); });
}

juce::Image rotateImage180 (const juce::Image& image)
{
    const auto right = image.getWidth() - 1, bottom = image.getHeight() - 1;
    return rearrange (image, image.getWidth(), image.getHeight(),
                      [=] (int x, int y) { return juce::Point (right - x, bottom - y); });
}

juce::Image rotateImageClockwise (const juce::Image& image)
{
    const auto bottom = image.getHeight() - 1;
    // Width and height change places. In a picture 4 by 3, the result's upper right pixel (2, 0)
    // comes from (0, 0), and its upper left one from the lower left corner (0, 2).
    return rearrange (image, image.getHeight(), image.getWidth(),
                      [=] (int x, int y) { return juce::Point (y, bottom - x); });
}

juce::Image rotateImageCounterClockwise (const juce::Image& image)
{
    const auto right = image.getWidth() - 1;
    // The opposite turn: the upper left pixel of the result comes from the upper right corner of
    // the source.
    return rearrange (image, image.getHeight(), image.getWidth(),
                      [=] (int x, int y) { return juce::Point (right - y, x); });
}

juce::Image antiTransposeImage (const juce::Image& image)
{
    const auto right = image.getWidth() - 1, bottom = image.getHeight() - 1;
    // Mirrors along the diagonal from the lower left to the upper right corner, so these two
    // corners stay and the other two change places.
    return rearrange (image, image.getHeight(), image.getWidth(),
                      [=] (int x, int y) { return juce::Point (right - y, bottom - x); });
}

juce::Image fitImage (const juce::Image& image, int maxWidth, int maxHeight)
{
    // A single blank pixel stands in for a missing picture, which also avoids a division by 0.
    if (!image.isValid())
        return createBlankImage (1, 1);
    // The smaller ratio lets both sides fit: 200 by 100 in 100 by 100 gives 0.5. Pictures smaller
    // than the limits get a factor above 1.
    return scaleImage (image, std::min ((double) maxWidth / image.getWidth(), (double) maxHeight / image.getHeight()));
}

void applyColourModifiers (juce::Image& image, juce::Rectangle<int> area, const ColourModifiers& modifiers)
{
    // The limits also keep the division below away from 0.
    const auto transparency = juce::jlimit (0.3, 3.0, modifiers.transparency);
    std::array<juce::uint8, 256> alphas;
    // The table spares a power for each pixel. A transparency of 2 turns an alpha of 64 into 127,
    // and 0.5 turns it into 16, while 0 and 255 stay. Exactly 1 copies the values, so that no
    // rounding can lower them.
    for (size_t a = 0; a < alphas.size(); ++a)
        alphas[a] = transparency == 1.0 ? (juce::uint8) a
                                        : (juce::uint8) (255.0 * std::pow ((double) a / 255.0, 1.0 / transparency));

    // Here an empty area means no pixels at all, unlike in the blending functions.
    const auto clipped = area.getIntersection (image.getBounds());
    if (clipped.isEmpty())
        return;
    const auto targetHue = modifiers.hue.getHue(), hueBlend = (float) modifiers.hueBlend;
    const Bitmap pixels (image, clipped.getX(), clipped.getY(), clipped.getWidth(), clipped.getHeight(),
                         Bitmap::readWrite);
    for (int y = 0; y < pixels.height; ++y)
        for (int x = 0; x < pixels.width; ++x)
        {
            auto* p = pixels.getPixelPointer (x, y);
            if (p[3] == 0)
                continue;

            float hue, saturation, brightness;
            // The bytes are still multiplied by the alpha. Hue and saturation are ratios and
            // hardly notice; the brightness carries the alpha along, so the new colour is stored
            // without multiplying again.
            juce::Colour (p[2], p[1], p[0]).getHSB (hue, saturation, brightness);
            // The hue moves in a straight line between the two numbers: from 0.1 towards 0.5 with
            // a blend of 0.25 it reaches 0.2.
            const juce::Colour changed ((1.0f - hueBlend) * hue + hueBlend * targetHue,
                                        saturation * (float) modifiers.saturation, brightness, 1.0f);
            // Grey pixels get the overall exposure alone, and coloured ones more of their own the
            // more saturated they were before the change: a saturation of 0.5 with a coloured
            // exposure of 2 gives 1 + 0.5 = 1.5.
            const auto exposure =
                (float) ((saturation * modifiers.colouredExposure + (1.0 - saturation)) * modifiers.overallExposure);
            p[0] = toByte ((float) changed.getBlue() * exposure);
            p[1] = toByte ((float) changed.getGreen() * exposure);
            p[2] = toByte ((float) changed.getRed() * exposure);
            p[3] = alphas[p[3]];
        }
}

juce::Image colouriseWithMask (const juce::Image& source, juce::Colour colour)
{
    // The upper half of the source is the picture and the lower half its mask, pixel for pixel.
    const auto height = source.getHeight() / 2;
    auto result = createBlankImage (source.getWidth(), height);
    // The result is only half as high, so clipping leaves the mask out.
    pasteImage (result, source);

    const int channels[] = { colour.getBlue(), colour.getGreen(), colour.getRed() };
    combineBytes (result, source, {}, { 0, height },
                  [&channels] (juce::uint8* picture, const juce::uint8* mask)
                  {
                      auto* pixel = reinterpret_cast<juce::PixelARGB*> (picture);
                      // Only the red of the mask counts, and only what exceeds 120, which gives
                      // strengths from 0 to 135.
                      const auto strength = std::max (0, mask[2] - 120);
                      // The limit of 255 below is meant for the full colour, so the alpha is taken
                      // out first and multiplied in again afterwards.
                      pixel->unpremultiply();
                      // Brightens each channel in proportion to itself, so black stays black. With
                      // a mask of 248 the strength is 128, and a channel of 100 under a colour
                      // value of 255 gains 99 and becomes 199.
                      for (int i = 0; i < 3; ++i)
                          picture[i] =
                              (juce::uint8) std::min (255, picture[i] + picture[i] * strength * channels[i] / 32768);
                      pixel->premultiply();
                  });
    return result;
}
