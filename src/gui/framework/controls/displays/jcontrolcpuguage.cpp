/*
 * Polls the listener for a block of load readings, where 1 is full load. The newest one sets the
 * bar, while all of them go into a histogram from which the figure in the tip is computed. While
 * the mouse is held, a second histogram without fading is filled beside the first and takes its
 * place for the figure. The bar is repainted only when its level changes, the tip after each
 * answer.
 */
#include "gui/framework/controls/displays/jcontrolcpuguage.h"

#include "gui/framework/skin/controlbuilder.h"

#include <cmath>

namespace
{
constexpr int pollTimer = 999, pollMs = 100;
constexpr auto currentTip = "Current CPU usage: %.1f %%\n\nClick and hold CPU meter to average over time.";
constexpr auto averageTip = "Average CPU usage: %.2f %%";
} // namespace

jControlCPUguage::jControlCPUguage()
{
    auto& mapping = getMapping();
    mapping.fMin = 0;
    mapping.fMax = 100;
    mapping.value = 0.0;
    setTipFormat (currentTip);
    startTimer (pollTimer, pollMs);
}

/** Each reading fades into the histogram, spread over what lies between it and the one before. */
void jControlCPUguage::takeReading (float reading)
{
    const int last = (int) histogram.size() - 1;
    const auto now = juce::jlimit (0.0f, 1.0f, reading), before = juce::jlimit (0.0f, 1.0f, lastReading);
    const auto bin = [last] (float x) { return juce::jlimit (0, last, (int) ((float) last * x)); };
    const auto weight = 1.0f / (float) (std::abs (bin (now) - bin (before)) + 1);
    // Bins follow the square root of the load, which gives low loads more of them: with 101 bins a
    // load of 0.25 falls into bin 50. update() squares the bin number to get back to the load.
    const int low = bin (std::sqrt (std::min (now, before))), high = bin (std::sqrt (std::max (now, before)));

    for (int b = 0; b <= last; ++b)
    {
        const auto added = b >= low && b <= high ? weight : 0.0f;
        auto& share = histogram[(size_t) b];
        // After ten further readings an old one still counts for about 35 percent of its first
        // weight.
        share = share * 0.9f + added * 0.1f;
        // An empty sinceMouseDown means that no average is being taken; otherwise it must be as
        // long as histogram, since both are indexed with b.
        if (!sinceMouseDown.empty())
            sinceMouseDown[(size_t) b] += added;
    }
    lastReading = reading;
}

void jControlCPUguage::update()
{
    // One bin for each pixel of height but two, so a resized gauge starts its statistics again.
    const auto bins = (size_t) std::max (0, getHeight() - 2);
    if (histogram.size() != bins)
    {
        histogram.assign (bins, 0.0f);
        sinceMouseDown.clear();
    }

    juce::var answer;
    if (!askListener ("cpuusage", answer))
        return;
    if (const auto* block = answer.getBinaryData(); block != nullptr && bins > 1)
    {
        // Rounds down to whole floats, so stray bytes at the end of the block are ignored.
        std::vector<float> readings (block->getSize() / sizeof (float));
        block->copyTo (readings.data(), 0, readings.size() * sizeof (float));
        for (const float reading : readings)
            if (std::isfinite (reading))
            {
                takeReading (reading);
                level = reading;
            }
    }

    const auto& shares = sinceMouseDown.empty() ? histogram : sinceMouseDown;
    double sum = 0, weighted = 0;
    for (size_t b = 0; b < shares.size(); ++b)
    {
        sum += shares[b];
        weighted += shares[b] * (double) (b * b);
    }
    const auto widest = std::max (1.0, (double) shares.size() - 1);
    // Dividing by the sum makes the total weight irrelevant. With 101 bins and everything in bin
    // 50 this is 100 * 2500 / 10000, or 25 percent; an empty histogram gives 0.
    getMapping().value = sum > 0 ? 100.0 * weighted / (widest * widest * sum) : 0.0;
    refreshTip();
}

void jControlCPUguage::onTimer (int timerId)
{
    if (timerId != pollTimer)
        return;
    const SafePointer stillHere (this);
    const auto old = level;
    update();
    // The control may be gone after update(), so the pointer has to be tested before level is
    // read.
    if (stillHere != nullptr && level != old)
        invalidate();
}

void jControlCPUguage::renderControl()
{
    juce::Graphics g (controlImage);
    g.fillAll (juce::Colour (0xff808080));
    const auto height = (float) getHeight();
    g.setColour (juce::Colour (0xff08d8b0));
    g.fillRect (getLocalBounds().toFloat().removeFromBottom (std::min (height, height * level)));
}

void jControlCPUguage::onMouseDown (const juce::MouseEvent&)
{
    sinceMouseDown.assign (histogram.size(), 0.0f);
    setTipFormat (averageTip);
}

void jControlCPUguage::onMouseUp (const juce::MouseEvent&)
{
    sinceMouseDown.clear();
    setTipFormat (currentTip);
}

jControl* buildCPUguage (ControlBuilder& skin)
{
    auto& gauge = skin.add<jControlCPUguage>();
    auto& mapping = gauge.getMapping();
    mapping.isInteger = false;
    mapping.fMin = 0;
    mapping.fMax = 100;
    mapping.value = 0.0;
    gauge.setTipFormat (currentTip);
    gauge.setBounds (skin.getBounds (100));
    return &gauge;
}
