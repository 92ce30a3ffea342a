#pragma once

#include <functional>
#include <vector>

namespace juce
{
class Graphics;
}

struct plotImageEntry;

/** Draws the panel behind a curve. The user interface passes its glass panel; without one the ground is plain. */
using PlotPanel = std::function<void (juce::Graphics&, int width, int height)>;

/** What the circuit editor can ask of every table and filter that a circuit model computed: a picture, and a dense
    list of samples of its curve. */
class mathkernel
{
public:
    /** Appends pictures of the kernel; a kernel that has none appends nothing. */
    virtual void appendPlotImage (std::vector<plotImageEntry>&, int /*width*/, int /*height*/, const PlotPanel& = {}) {}

    virtual void getPlotSamples (double& from, double& to, std::vector<double>& values)
    {
        from = to = 0.0;
        values.clear();
    }

protected:
    ~mathkernel() = default; // kernels are members held by value
};
