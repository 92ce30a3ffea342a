/*
 * Creates, scales, copies and crops pictures. scaleImage() checks the size asked for and hands
 * over to resampleImage(), which lets JUCE draw what gets wider and otherwise averages the source
 * pixels itself. The averaging rests on divideAxis(), worked out once for the columns and once for
 * the rows. cropImageToContent() finds its edges by the largest alpha of rows and columns, then
 * copies with copyImageArea(). Nothing is kept between calls.
 */
#include "storage/images.h"

#include <vector>

namespace
{
/** The source pixels that fall on one pixel of the result along an axis, in 1/256 pixel. */
struct Span
{
    int first, last;
    int firstWeight, lastWeight;

    int getWeight (int pixel) const { return pixel == first ? firstWeight : pixel == last ? lastWeight : 256; }
};

// Example: 5 source pixels on 2 make a length of 1280. The first span goes from 0 to 640, which is
// pixels 0 to 2 with the weights 256, 256 and 128. The second goes from 640 to 1279, which is
// pixels 2 to 4 with 128, 256 and 255.
std::vector<Span> divideAxis (int sourceSize, int size)
{
    std::vector<Span> spans;
    // The counter has 64 bits because i * length soon leaves 32: 10000 * 256 * 10000 is 25.6
    // billion.
    for (juce::int64 i = 0; i < size; ++i)
    {
        const auto length = 256 * (juce::int64) sourceSize;
        const auto from = i * length / size;
        // Without length - 1, the last span of the example would end at 1280 / 256 = 5, one past
        // the last source pixel.
        const auto to = std::min (length - 1, (i + 1) * length / size);
        Span s{ (int) (from / 256), (int) (to / 256), 256, 256 };
        // Within a single pixel both weights stay 256. resampleImage() divides by the sum of the
        // weights, so their scale doesn't matter there.
        if (s.first != s.last)
        {
            s.firstWeight = 256 - (int) (from % 256);
            s.lastWeight = (int) (to % 256);
        }
        spans.push_back (s);
    }
    return spans;
}

float maxAlpha (const juce::Image& image, juce::Rectangle<int> area)
{
    auto alpha = 0.0f;
    area = area.getIntersection (image.getBounds());
    for (int y = area.getY(); y < area.getBottom(); ++y)
        for (int x = area.getX(); x < area.getRight(); ++x)
            alpha = std::max (alpha, image.getPixelAt (x, y).getFloatAlpha());
    return alpha;
}
} // namespace

juce::Image createBlankImage (int width, int height, bool clear)
{
    return juce::Image (juce::Image::ARGB, std::max (1, width), std::max (1, height), clear, juce::SoftwareImageType());
}

bool isReasonableImageSize (double width, double height)
{
    // 134,217,728 pixels, or 512 MB at 4 bytes each. A side counts as at least 1, just as
    // createBlankImage() makes it, so 0 x 1e9 is refused. NaN fails the comparisons and is refused
    // too.
    constexpr double mostPixels = 1 << 27;
    return width >= 0 && height >= 0 && std::max (1.0, width) * std::max (1.0, height) <= mostPixels;
}

juce::Image resampleImage (const juce::Image& source, int width, int height)
{
    auto result = createBlankImage (width, height);
    if (!source.isValid())
        return result;

    // The averaging below takes 4 bytes a pixel for granted, so other formats go through JUCE at
    // any size. The scale comes from the result's own size, as a width or height of 0 has become
    // 1.
    if (source.getWidth() < result.getWidth() || source.getFormat() != juce::Image::ARGB)
    {
        juce::Graphics g (result);
        g.setImageResamplingQuality (juce::Graphics::highResamplingQuality);
        g.drawImageTransformed (source,
                                juce::AffineTransform::scale ((float) result.getWidth() / (float) source.getWidth(),
                                                              (float) result.getHeight() / (float) source.getHeight()));
        return result;
    }

    const auto columns = divideAxis (source.getWidth(), result.getWidth());
    const auto rows = divideAxis (source.getHeight(), result.getHeight());
    const juce::Image::BitmapData from (source, juce::Image::BitmapData::readOnly);
    const juce::Image::BitmapData to (result, juce::Image::BitmapData::writeOnly);
    constexpr int channels = 4;
    std::vector<juce::uint32> line ((size_t) (from.width * channels)); // of the source, for one row of the result
    for (int j = 0; j < to.height; ++j)
    {
        const auto& row = rows[(size_t) j];
        double rowWeight = 0;
        std::fill (line.begin(), line.end(), 0);
        for (int y = row.first; y <= row.last; ++y)
        {
            const auto weight = (juce::uint32) row.getWeight (y);
            const auto* const pixels = from.getLinePointer (y);
            rowWeight += weight;
            // Colours are premultiplied, so clear pixels add none. One source row adds at most 255
            // * 256 = 65,280 to a sum, so 32 bits are enough for some 65,000 source rows on one
            // row of the result.
            for (size_t i = 0; i < line.size(); ++i)
                line[i] += weight * pixels[i];
        }

        auto* pixel = to.getLinePointer (j);
        for (const auto& column : columns)
        {
            double sums[channels] = {}, weights = 0;
            for (int x = column.first; x <= column.last; ++x)
            {
                const auto weight = (double) column.getWeight (x);
                weights += weight;
                for (int channel = 0; channel < channels; ++channel)
                    sums[channel] += weight * line[(size_t) (x * channels + channel)];
            }
            // The sums are whole numbers, so the half never lifts a quotient to the next one; it
            // only keeps an exact one from landing just below. As all channels are rounded down
            // with the same divisor, no colour rises above its alpha.
            for (const auto sum : sums)
                *pixel++ = (juce::uint8) ((sum + 0.5) / (weights * rowWeight)); // rounds down, as whole numbers do
        }
    }
    return result;
}

juce::Image scaleImage (const juce::Image& source, double factor, bool emptyWhenInvalid)
{
    // Kept as doubles until the size is checked, since a huge factor would give numbers that don't
    // fit an int. The casts then cut off the fraction: 5 pixels by 0.5 become 2.
    const double width = source.getWidth() * factor, height = source.getHeight() * factor;
    if (!source.isValid() || !isReasonableImageSize (width, height))
        return emptyWhenInvalid ? juce::Image() : createBlankImage (1, 1);
    return resampleImage (source, (int) width, (int) height);
}

void copyImageArea (juce::Image& destination, const juce::Image& source, int x, int y)
{
    // Seen from the destination, the source begins at (-x, -y). With x = 5, a source 12 wide
    // covers columns 0 to 6 of a destination 10 wide, and the others keep what they had.
    const auto area = destination.getBounds().getIntersection (source.getBounds().translated (-x, -y));
    for (int row = area.getY(); row < area.getBottom(); ++row)
        for (int column = area.getX(); column < area.getRight(); ++column)
            destination.setPixelAt (column, row, source.getPixelAt (column + x, row + y));
}

float rowMaxAlpha (const juce::Image& image, int row) { return maxAlpha (image, { 0, row, image.getWidth(), 1 }); }

float columnMaxAlpha (const juce::Image& image, int column)
{
    return maxAlpha (image, { column, 0, 1, image.getHeight() });
}

juce::Image cropImageToContent (const juce::Image& image, float threshold)
{
    int top = 0, bottom = image.getHeight() - 1, left = 0, right = image.getWidth() - 1;
    // If no pixel reaches the threshold in 10 rows, top runs to 10 while bottom stays at 9, and
    // the test below the loops returns an empty image.
    while (top < image.getHeight() && rowMaxAlpha (image, top) < threshold)
        ++top;
    while (bottom > top && rowMaxAlpha (image, bottom) < threshold)
        --bottom;
    while (left < image.getWidth() && columnMaxAlpha (image, left) < threshold)
        ++left;
    while (right > left && columnMaxAlpha (image, right) < threshold)
        --right;

    if (left >= right || top >= bottom)
        return {};

    auto content = createBlankImage (right - left, bottom - top);
    copyImageArea (content, image, left, top);
    return content;
}
