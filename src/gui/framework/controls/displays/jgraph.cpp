/*
 * Draws up to two curves that the listener supplies over a frequency axis, with zooming by mouse
 * and a bubble that reads values. Samples are spread evenly over the full span, while the pixel
 * conversions go by the visible range, so a zoom changes the view and not the data. The grid and
 * its labels are kept in the axes image; whatever changes the size, margins, background or visible
 * frequencies has to clear it, and renderControl() builds it again. Pixel coordinates in the
 * conversions count from the corner of the plot, not of the control.
 */
#include "gui/framework/controls/displays/jgraph.h"

#include "gui/framework/skin/controlbuilder.h"
#include "storage/images.h"

#include <cmath>

namespace
{
constexpr int refreshMs = 100;
const juce::Colour gridColour (0x20ffffff), tickColour (0x80ffffff), textColour (0xc0ffffff), frameColour (0xc0aaaaff);
} // namespace

// Picks the first prefix whose limit is above the size of the value, so the sign doesn't matter:
// 2200 with one decimal gives "2.2k", and -0.05 gives "-50.0m". Zero is caught first, or it would
// be shown in the smallest unit.
juce::String formatEngineering (double value, int decimals)
{
    struct Prefix
    {
        double below, factor;
        const char* unit;
    };
    static constexpr Prefix prefixes[] = {
        { 0.001, 1e6, "u" }, { 1, 1e3, "m" }, { 1e3, 1, "" }, { 1e6, 1e-3, "k" }, { 1e9, 1e-6, "M" }
    };
    if (value == 0)
        return "0.0";
    for (const auto& p : prefixes)
        if (std::abs (value) < p.below)
            return juce::String (value * p.factor, decimals) + p.unit;
    return juce::String (value * 1e-9, decimals) + "G";
}

jGraph::jGraph() { usesMouseExitEnforcer = false; } // the bubble follows the mouse

void jGraph::setMargins (int left, int right, int top, int bottom)
{
    margins = { top, left, bottom, right };
    axes = {};
    invalidate();
}

void jGraph::setBackgroundColour (juce::Colour newColour)
{
    backgroundColour = newColour;
    axes = {};
    invalidate();
}

void jGraph::setFrequencySpan (float low, float high, bool shouldBeLogarithmic)
{
    span = { low, high };
    // A logarithmic axis divides by its low end and takes a logarithm, so a low end of 0 or less
    // falls back to a linear one.
    isLogarithmic = shouldBeLogarithmic && low > 0;
    axes = {};
    invalidate();
}

void jGraph::setValueRange (float low, float high, bool shouldFollowCurves)
{
    values = { low, high };
    followsCurves = shouldFollowCurves;
    // The axes image has no value labels, so it can stay.
    invalidate();
}

// Where things are
juce::Rectangle<int> jGraph::getPlot() const { return margins.subtractedFrom (getLocalBounds()); }

float jGraph::pixelToFrequency (float x) const
{
    const auto [low, high] = getFrequencies();
    const auto part = x / (float) std::max (1, getPlot().getWidth());
    // Equal distances multiply the frequency by equal factors: halfway between 5 and 22050 Hz lies
    // about 332 Hz, where the linear axis has 11027.5.
    return isLogarithmic ? low * std::pow (high / low, part) : low + part * (high - low);
}

float jGraph::frequencyToPixel (float frequency) const
{
    const auto [low, high] = getFrequencies();
    if (low == high)
        return 0;
    // The lower limit keeps 0 and negative frequencies out of the logarithm.
    const auto part = isLogarithmic ? std::log (std::max (frequency, 1e-3f) / low) / std::log (high / low)
                                    : (frequency - low) / (high - low);
    return part * (float) getPlot().getWidth();
}

float jGraph::pixelToValue (float y) const
{
    const auto [low, high] = getValues();
    const auto height = (float) std::max (1, getPlot().getHeight());
    // Pixels count downwards and values upwards: y = 0 is the high end and the full height is the
    // low one.
    return low + (height - y) / height * (high - low);
}

float jGraph::valueToPixel (float value) const
{
    const auto [low, high] = getValues();
    const auto height = (float) getPlot().getHeight();
    // A range without extent has no scale, so its one value is put in the middle.
    return low == high ? height / 2 : height - (value - low) / (high - low) * height;
}

int jGraph::getSampleAt (float frequency, int numSamples) const
{
    // Goes by the full span even while zoomed, as the samples do. With 1000 samples over 5 to
    // 22050 Hz, 11027.5 Hz is part 0.5 and gives sample 500; the high end would give 1000 and is
    // held at 999. There must be at least one sample.
    const auto part = span.isEmpty() ? 0.0f : (frequency - span.low) / (span.high - span.low);
    return (int) juce::jlimit (0.0f, (float) (numSamples - 1), (float) numSamples * part);
}

// Curves
void jGraph::setCurve (size_t slot, std::vector<float> samples)
{
    auto& changed = curves[slot];
    // An empty vector hides the curve, but the samples it had stay in the slot.
    changed.isShown = !samples.empty();
    if (changed.isShown)
        changed.samples = std::move (samples);
    fitValueRange();
    invalidate();
}

void jGraph::fitValueRange()
{
    if (!followsCurves)
        return;
    Range found;
    bool hasFound = false;
    // Infinities and NaN, such as a logarithm of zero can give, are passed over, or one of them
    // would spoil the whole range.
    for (const auto& fitted : curves)
        for (size_t i = 0; i + 1 < fitted.samples.size(); ++i)
            if (const auto sample = fitted.samples[i]; std::isfinite (sample))
            {
                found = hasFound ? Range{ std::min (found.low, sample), std::max (found.high, sample) }
                                 : Range{ sample, sample };
                hasFound = true;
            }
    // With nothing to go by, the plot still gets a range that has an extent.
    values = hasFound ? found : Range{ -6, 6 };
}

/** Reads the curve that the listener gave. True when it is another one. */
bool jGraph::takeCurve (size_t slot)
{
    if (slot >= mappings.size())
        return false;
    const auto* block = getMapping ((int) slot).value.getBinaryData();
    if (block == nullptr)
        return false;
    // Bytes that don't fill a whole float are dropped: 10 bytes give 2 samples.
    std::vector<float> samples (block->getSize() / sizeof (float));
    block->copyTo (samples.data(), 0, samples.size() * sizeof (float));
    auto& old = curves[slot];
    // Nothing is new if the curve was hidden and still is, or was shown and has equal samples.
    // This spares renderControl() from fitting the range at each refresh.
    if (old.isShown == !samples.empty() && (samples.empty() || old.samples == samples))
        return false;
    old.isShown = !samples.empty();
    if (old.isShown)
        old.samples = std::move (samples);
    return true;
}

// Drawing
void jGraph::resized()
{
    axes = {};
    jControl::resized();
}

void jGraph::buildAxesImage()
{
    axes = createBlankImage (getWidth(), getHeight());
    juce::Graphics g (axes);
    g.fillAll (backgroundColour);
    const auto scale = (float) getGuiScaling (this), tick = 5 * scale;
    g.setFont (10.5f * scale);

    const auto plot = getPlot();
    // About one grid line for 40 unscaled pixels: a plot of 500 gets 12 + 1 = 13 gaps of some 38
    // pixels. The added one also keeps the division below from meeting a zero.
    const int gaps = (int) std::floor ((float) std::max (0, plot.getWidth()) / scale * 0.025f) + 1;
    const auto spacing = (float) plot.getWidth() / (float) gaps;
    const auto base = (float) plot.getBottom();
    for (int i = 0; i <= gaps; ++i)
    {
        const auto x = (float) plot.getX() + (float) i * spacing;
        g.setColour (gridColour);
        g.drawLine (x, (float) plot.getY(), x, base + tick);
        g.setColour (tickColour);
        g.drawLine (x, base, x, base + tick);

        // The conversion wants a distance from the left edge of the plot, so the x used for
        // drawing won't do here.
        const auto text = formatEngineering (pixelToFrequency ((float) i * spacing), 1);
        const int width = g.getCurrentFont().getStringWidth (text);
        g.setColour (textColour);
        g.drawText (text, (int) (x - (float) width / 2 + 3 * scale), (int) (base + tick), width, (int) (12 * scale),
                    juce::Justification::bottomLeft, false);
    }
    g.setColour (tickColour);
    g.drawLine ((float) plot.getX(), base, (float) plot.getRight(), base);
}

void jGraph::drawCurve (juce::Graphics& g, const Curve& drawn)
{
    const auto plot = getPlot();
    const int width = plot.getWidth(), numSamples = (int) drawn.samples.size();
    juce::Path path;
    bool hasBegun = false;
    // Adds a point in control coordinates. One that isn't finite is left out, and the line then
    // joins its neighbours. Values below the range run along the bottom edge; those above it are
    // left to the clip region.
    const auto add = [&] (float x, float value)
    {
        if (!std::isfinite (value) || !std::isfinite (x))
            return;
        const auto place =
            juce::Point (x, std::min ((float) plot.getHeight(), valueToPixel (value))) + plot.getPosition().toFloat();
        if (hasBegun)
            path.lineTo (place);
        else
            path.startNewSubPath (place);
        hasBegun = true;
    };

    // With fewer samples than pixels, each sample is placed by its frequency. Otherwise each
    // column looks up one sample, and a column that finds the same one as the last is skipped;
    // this happens at the low end of a logarithmic axis, where many pixels share a sample.
    if (numSamples < width)
        for (int i = 0; i < numSamples; ++i)
            add (frequencyToPixel (span.low + (float) i / (float) numSamples * (span.high - span.low)),
                 drawn.samples[(size_t) i]);
    else
        for (int x = 0, last = -1; x < width; ++x)
            if (const int sample = getSampleAt (pixelToFrequency ((float) x), numSamples); sample != last)
                add ((float) x, drawn.samples[(size_t) (last = sample)]);

    g.setColour (drawn.colour);
    g.strokePath (path, juce::PathStrokeType ((float) getGuiScaling (this) * 0.5f));
}

void jGraph::renderControl()
{
    const bool isNew = takeCurve (0);
    // The second curve has to be asked first: with the operands swapped, a new first curve would
    // keep it from being read in this frame.
    if (takeCurve (1) || isNew)
        fitValueRange();
    if (!axes.isValid())
        buildAxesImage();

    // A copy, so that the curves don't end up in the stored axes.
    controlImage = axes.createCopy();
    {
        juce::Graphics g (controlImage);
        g.reduceClipRegion (getPlot().expanded (1));
        // Backwards, so that the first curve is drawn last and lies on top.
        for (auto shown = curves.rbegin(); shown != curves.rend(); ++shown)
            if (shown->isShown)
                drawCurve (g, *shown);
    }
    renderWithBackground (controlImage);
}

void jGraph::paintOverlay (juce::Graphics& g)
{
    // A frame without width or height isn't drawn, and that includes the state after the button is
    // released.
    if (dragStart.x == dragEnd.x || dragStart.y == dragEnd.y)
        return;
    const auto frame = juce::Rectangle (dragStart, dragEnd).toFloat();
    const float dashes[] = { 4, 4 };
    g.setColour (frameColour);
    for (const auto& side :
         { juce::Line (frame.getTopLeft(), frame.getTopRight()), juce::Line (frame.getTopLeft(), frame.getBottomLeft()),
           juce::Line (frame.getTopRight(), frame.getBottomRight()),
           juce::Line (frame.getBottomLeft(), frame.getBottomRight()) })
        g.drawDashedLine (side, dashes, 2);
}

// The mouse
void jGraph::onMouseMove (const juce::MouseEvent& event)
{
    const auto plot = getPlot();
    const auto& samples = curves[0].samples;
    // The bubble reads the first curve, so without samples there, or outside the plot, it goes
    // away.
    if (!plot.contains (event.getPosition()) || samples.empty())
    {
        deleteBubble();
        return;
    }
    const auto place = (event.getPosition() - plot.getPosition()).toFloat();
    const auto frequency = pixelToFrequency (place.x);
    const auto value = samples[(size_t) getSampleAt (frequency, (int) samples.size())];
    showHelpBubble ("Cursor position: " + formatEngineering (frequency) + " = " +
                        formatEngineering (pixelToValue (place.y)) +
                        "\n\nGraph values: " + formatEngineering (frequency) + " = " + formatEngineering (value),
                    event.getPosition());
}

void jGraph::onMouseDown (const juce::MouseEvent& event)
{
    if (!event.mods.isRightButtonDown())
    {
        dragStart = dragEnd = event.getPosition();
        return;
    }
    juce::PopupMenu menu;
    menu.addItem (1, "Zoom out full");
    // The menu answers later, when the graph may be gone, so the callback holds a pointer that
    // turns null with it.
    menu.showMenuAsync (juce::PopupMenu::Options().withMousePosition(),
                        [graph = SafePointer (this)] (int choice)
                        {
                            if (graph != nullptr && choice == 1)
                                graph->zoomOut();
                        });
}

void jGraph::onMouseDrag (const juce::MouseEvent& event)
{
    if (!event.mods.isLeftButtonDown())
        return;
    dragEnd = event.getPosition();
    deleteBubble();
    // The frame is painted over the finished picture, so a repaint is enough and the curves
    // needn't be drawn again.
    repaint();
}

void jGraph::onMouseUp (const juce::MouseEvent&)
{
    const auto frame = juce::Rectangle (dragStart, dragEnd);
    // A click without a drag, or a right click, leaves both points equal and must not zoom to
    // nothing.
    if (dragStart != dragEnd)
        zoom (frame);
    dragStart = dragEnd = {};
}

void jGraph::zoom (juce::Rectangle<int> frame)
{
    // The mouse counts from the corner of the control, the conversions from that of the plot.
    const auto seen = frame - getPlot().getPosition();
    const Range frequencies{ pixelToFrequency ((float) seen.getX()), pixelToFrequency ((float) seen.getRight()) };
    invalidate();
    // A frame wholly beside the span has no curve to show, so the view stays as it is.
    if (frequencies.high < span.low || frequencies.low > span.high)
        return;
    // The bottom of the frame is the low value, because y grows downwards.
    const Range shown{ pixelToValue ((float) seen.getBottom()), pixelToValue ((float) seen.getY()) };
    // A frame that reaches into the margin would ask for frequencies without samples, so it is cut
    // to the span.
    frequencyZoom = { std::max (frequencies.low, span.low), std::min (frequencies.high, span.high) };
    valueZoom = shown;
    axes = {};
}

void jGraph::zoomOut()
{
    // The zoom is stored apart from the span and the value range, so clearing it is enough to get
    // the full view back.
    frequencyZoom = valueZoom = {};
    axes = {};
    invalidate();
}

jControl* buildGraph (ControlBuilder& skin)
{
    auto& graph = skin.add<jGraph>();
    graph.setBackgroundColour (skin.getColour ("colLabel", "ff0a141e"));
    graph.setRefreshInterval (refreshMs);
    graph.setFrequencySpan (5.0f, 22050.0f, true);
    const auto& mapping = graph.getMapping();
    // Equal limits count as none given, and 0 to 1 is used. Where the range follows the curves,
    // the first new curve replaces it anyway.
    const bool hasRange = mapping.fMin != mapping.fMax;
    graph.setValueRange (hasRange ? (float) mapping.fMin : 0.0f, hasRange ? (float) mapping.fMax : 1.0f,
                         skin.getFlag ("bUseInfo1", true));
    const auto scale = getGuiScaling (&graph);
    // The bottom margin holds the ticks and labels, which take 5 + 12 = 17 of its 24 unscaled
    // pixels.
    graph.setMargins ((int) (40 * scale), (int) (22 * scale), (int) (14 * scale), (int) (24 * scale));
    graph.setBounds (skin.getBounds (100));
    return &graph;
}
