/*
 * Does the heavier arithmetic on fields: sums, crops, blurs, distances to an edge and random
 * grain. Blurs and distances are worked out line by line: forEachRow and forEachColumn copy a line
 * out, let a function change it and write it back. The scratch vectors passed along are reused
 * from line to line to save allocations. rounded builds on depth, and grain is blurred noise
 * brought to an even strength.
 */
#include "paint/field.h"

#include <cstdint>
#include <numeric>

// Pixels are matched by their place in the picture, not by index, so the fields may differ in
// area. Where the other one ends, its edge values go on; it must not be empty.
Field& Field::add (const Field& other, float factor)
{
    auto* value = values.data();
    for (int y = pixels.getY(); y < pixels.getBottom(); ++y)
        for (int x = pixels.getX(); x < pixels.getRight(); ++x)
            *value++ += factor * other.at (x, y);
    return *this;
}

Field Field::within (juce::Rectangle<int> area) const
{
    Field result (area, scale);
    // Only the overlap is copied. If there is none, the loop doesn't run and the result stays 0.
    const auto common = area.getIntersection (pixels);
    for (int y = common.getY(); y < common.getBottom(); ++y)
    {
        const auto* from = values.data() + (y - pixels.getY()) * pixels.getWidth() + common.getX() - pixels.getX();
        std::copy (from, from + common.getWidth(),
                   result.values.data() + (y - area.getY()) * area.getWidth() + common.getX() - area.getX());
    }
    return result;
}

namespace
{
/** Sums of neighbours that slide along a line; three in a row come close to a bell curve. */
void slideBox (std::vector<float>& line, std::vector<float>& sums, float width)
{
    const auto count = (int) line.size();
    // The width needn't be whole: 8.06 gives 3 full neighbours on each side and 0.53 of the next,
    // since 7 + 2 * 0.53 is 8.06.
    const auto half = (width - 1) / 2;
    const auto whole = (int) half;
    const auto rest = half - (float) whole;

    sums.resize (line.size() + 1);
    sums[0] = 0;
    // Adding up in double keeps rounding errors from growing along a long line.
    double sum = 0;
    for (int i = 0; i < count; ++i)
        sums[(size_t) i + 1] = (float) (sum += line[(size_t) i]);

    const auto first = line.front(), last = line.back();
    // The sum of all values before i, as if the edge values went on for ever. Below 0 it is
    // negative, so that taking the difference adds the missing copies of the first value.
    const auto upTo = [&] (int i) {
        return i < 0 ? (float) i * first : i > count ? sums.back() + (float) (i - count) * last : sums[(size_t) i];
    };
    // Reads single values back from the sums, because the loop below is already overwriting the
    // line.
    const auto at = [&] (int i) { return i < 0 ? first : i >= count ? last : sums[(size_t) i + 1] - sums[(size_t) i]; };
    for (int i = 0; i < count; ++i)
        line[(size_t) i] =
            (upTo (i + whole + 1) - upTo (i - whole) + rest * (at (i - whole - 1) + at (i + whole + 1))) / width;
}

/** A bell curve of a few pixels, exactly. */
void weigh (std::vector<float>& line, std::vector<float>& copy, const std::vector<float>& weights)
{
    // The copy has the edge values repeated at both ends, so the loop needs no checks. It also
    // keeps the old values while the line is overwritten.
    const auto reach = (int) weights.size() - 1, count = (int) line.size();
    copy.resize (line.size() + 2 * (size_t) reach);
    std::fill_n (copy.begin(), reach, line.front());
    std::copy (line.begin(), line.end(), copy.begin() + reach);
    std::fill_n (copy.end() - reach, reach, line.back());

    for (int i = 0; i < count; ++i)
    {
        const auto* middle = copy.data() + i + reach;
        auto sum = weights[0] * middle[0];
        for (int k = 1; k <= reach; ++k)
            sum += weights[(size_t) k] * (middle[k] + middle[-k]);
        line[(size_t) i] = sum;
    }
}

void blurLine (std::vector<float>& line, std::vector<float>& scratch, float sigma)
{
    if (sigma > 3)
    {
        // A box of width w has a variance of (w * w - 1) / 12, and three passes add up to sigma
        // squared. For a sigma of 4 that gives 8.06. The cost per pixel doesn't grow with the
        // width, unlike that of weights.
        const auto width = std::sqrt (4 * sigma * sigma + 1);
        for (int pass = 0; pass < 3; ++pass)
            slideBox (line, scratch, width);
        return;
    }

    std::vector<float> weights ((size_t) std::ceil (3 * sigma) + 1);
    for (size_t k = 0; k < weights.size(); ++k)
        weights[k] = std::exp (-0.5f * (float) (k * k) / (sigma * sigma));
    // The weights hold one side only, so all but the middle one count twice. Dividing by the sum
    // leaves an even area unchanged.
    const auto sum = 2 * std::accumulate (weights.begin() + 1, weights.end(), 0.0f) + weights[0];
    for (auto& weight : weights)
        weight /= sum;
    weigh (line, scratch, weights);
}

/** Runs through all lines of a field in one direction, eight columns at a time so that memory is read in rows. */
template <typename Function>
void forEachRow (Field& field, Function&& change)
{
    const auto width = (size_t) field.pixels.getWidth(), height = (size_t) field.pixels.getHeight();
    std::vector<float> line (width);
    for (size_t y = 0; y < height; ++y)
    {
        auto* row = field.values.data() + y * width;
        std::copy (row, row + width, line.begin());
        change (line);
        std::copy (line.begin(), line.end(), row);
    }
}

template <typename Function>
void forEachColumn (Field& field, Function&& change)
{
    constexpr size_t together = 8;
    const auto width = (size_t) field.pixels.getWidth(), height = (size_t) field.pixels.getHeight();
    std::vector<std::vector<float>> lines (together, std::vector<float> (height));
    for (size_t x = 0; x < width; x += together)
    {
        // The last group may be smaller: a width of 20 makes groups of 8, 8 and 4.
        const auto count = std::min (together, width - x);
        for (size_t y = 0; y < height; ++y)
            for (size_t i = 0; i < count; ++i)
                lines[i][y] = field.values[y * width + x + i];
        for (size_t i = 0; i < count; ++i)
            change (lines[i]);
        for (size_t y = 0; y < height; ++y)
            for (size_t i = 0; i < count; ++i)
                field.values[y * width + x + i] = lines[i][y];
    }
}

/** Squared distances along one line: the lowest of the parabolas that stand on its values. */
void spreadDistance (std::vector<float>& line, std::vector<int>& places, std::vector<float>& borders)
{
    constexpr float far = 1e12f;
    const auto count = (int) line.size();
    const auto heights = line;
    places.resize (line.size());
    borders.resize (line.size() + 1);
    // Places is a stack of the parabolas that are lowest somewhere, and borders says where each
    // one's stretch begins.
    int top = 0;
    places[0] = 0;
    borders[0] = -far;
    borders[1] = far;
    // Where two parabolas meet: with equal heights at 0 and 4, that is 16 / 8 = 2. The two places
    // must differ.
    const auto crossing = [&] (int a, int b)
    {
        const auto squares = (float) (b * b) - (float) (a * a);
        return (heights[(size_t) b] - heights[(size_t) a] + squares) / (float) (2 * (b - a));
    };
    for (int i = 1; i < count; ++i)
    {
        auto border = crossing (places[(size_t) top], i);
        // If the new parabola takes over before the last one's stretch begins, that one is nowhere
        // lowest and goes.
        while (top > 0 && border <= borders[(size_t) top])
            border = crossing (places[(size_t) --top], i);
        places[(size_t) ++top] = i;
        borders[(size_t) top] = border;
        borders[(size_t) top + 1] = far;
    }
    for (int i = 0, k = 0; i < count; ++i)
    {
        // Borders rise, so k never has to go back and the whole line takes linear time.
        while (borders[(size_t) k + 1] < (float) i)
            ++k;
        const auto distance = (float) (i - places[(size_t) k]);
        line[(size_t) i] = distance * distance + heights[(size_t) places[(size_t) k]];
    }
}
} // namespace

Field Field::blurred (float across, float down) const
{
    auto result = *this;
    std::vector<float> scratch;
    // Lengths become pixels here. A blur of a tenth of a pixel or less would change next to
    // nothing and is skipped.
    if (across * scale > 0.1f)
        forEachRow (result, [&] (auto& line) { blurLine (line, scratch, across * scale); });
    if (down * scale > 0.1f)
        forEachColumn (result, [&] (auto& line) { blurLine (line, scratch, down * scale); });
    return result;
}

Field Field::depth() const
{
    // A pixel that is covered in part lies between the edge and the next one.
    constexpr float unreached = 1e9f;
    // The extra ring of zeros gives shapes that fill the field an edge to measure from.
    auto result = within (pixels.expanded (1));
    // These are squares already: a cover of 0.75 lies a quarter of a pixel inside and gives
    // 0.0625.
    result.change ([] (float cover)
                   { return cover <= 0.5f ? 0.0f
                            : cover < 1   ? (cover - 0.5f) * (cover - 0.5f)
                                          : unreached; });

    std::vector<int> places;
    std::vector<float> borders;
    // The first pass finds squared distances within columns, the second adds those across, as in
    // Pythagoras.
    forEachColumn (result, [&] (auto& line) { spreadDistance (line, places, borders); });
    forEachRow (result, [&] (auto& line) { spreadDistance (line, places, borders); });
    result.change ([this] (float squared) { return std::sqrt (squared) / scale; });
    return result.within (pixels);
}

Field Field::rounded (float width, float height) const
{
    auto result = depth();
    result.change (
        [=] (float distance)
        {
            // A quarter of an ellipse: 0 at the edge, 0.87 of the height at half the width, and
            // flat from the full width on. The width must be above 0.
            const auto rest = 1 - std::min (distance / width, 1.0f);
            return height * std::sqrt (1 - rest * rest);
        });
    return result;
}

Field grain (juce::Rectangle<int> pixels, float scale, float across, float down, int seed)
{
    // The blur needs as much beyond the edge, or the grain would run into lines there.
    const auto beyond = [&] (float units) { return (int) std::ceil (2.5f * units * scale); };
    Field result (pixels.expanded (beyond (across), beyond (down)), scale);
    // Overflow is intended here and wraps round. Numbers are dealt out row by row, so the size of
    // the area shapes the grain as well as the seed.
    auto state = (std::uint64_t) seed * 0x9e3779b97f4a7c15u + 0x632be59bd9b4e019u;
    for (auto& value : result.values)
    {
        // Four random bytes added up are close enough to a bell curve.
        state = state * 6364136223846793005u + 1442695040888963407u;
        // The upper half is used because the low bits of such a generator repeat after few steps.
        const auto bits = (std::uint32_t) (state >> 32);
        value = (float) ((bits & 255) + ((bits >> 8) & 255) + ((bits >> 16) & 255) + (bits >> 24)) - 510.0f;
    }
    result = result.blurred (across, down).within (pixels);

    double squares = 0;
    for (const auto value : result.values)
        squares += value * value;
    // Blurring shrinks the spread by an amount that depends on coarseness, so it is measured
    // afterwards and divided out. The small number added below avoids dividing by 0.
    const auto deviation = (float) std::sqrt (squares / (double) std::max<size_t> (1, result.values.size()));
    return result.change ([=] (float value) { return value / (deviation + 1e-9f); });
}
