#include "circuit/circuitinterface.h"

#include "circuit/circuitresampler.h"
#include "circuit/realtimereport.h"

#include <algorithm>

II_circuit::II_circuit (const CircuitSetup& setup, bool usesDouble)
    : isDouble (usesDouble), origin (setup), engineAudioLock (setup.module->getEngineAudioLock()),
      dialogReport (std::make_unique<RealtimeReport>())
{
    for (int i = 0; i < numPins; ++i)
    {
        getInputPin (i).owner = getOutputPin (i).owner = this;
        getInputPin (i).index = getOutputPin (i).index = i;
    }
}

II_circuit::~II_circuit() = default;

// Samples

void II_circuit::setSampleBuffers (float* left, float* right)
{
    leftBuffer = left;
    rightBuffer = right;
}

CircuitResampler& II_circuit::getResampler()
{
    if (resampler == nullptr)
        resampler = std::make_unique<CircuitResampler> (out (0));
    return *resampler;
}

processRoutine II_circuit::getWrappedProcessRoutine (bool mono)
{
    return getResampler().wrap (getProcessRoutine (mono), mono, oversampled);
}

void II_circuit::designResamplingFilters()
{
    if (resampler == nullptr || !resampler->isConnected())
        return;

    constexpr double hearingLimit = 20000;
    const double limit = postLowPassKHz <= 0 ? hearingLimit : postLowPassKHz * 1000.0;
    const double edge = sampleRate * (oversampled ? 0.25 : 0.5);
    resampler->design (sampleRate, std::min (edge, limit));
}

// Measuring

void II_circuit::configureTestSweep (int outputIndex, double amplitude, int length, double startHz, double rate)
{
    getOutputPin (outputIndex).test.startSweep (amplitude, length, startHz, rate);
}

void II_circuit::configureTestBuffer (int outputIndex, std::span<const double> samples, double amplitude)
{
    getOutputPin (outputIndex).test.startBuffer (samples, amplitude);
}

void II_circuit::processWithTestBuffer()
{
    monoRoutine();
    if (testOutput >= 0 && getOutputPin (testOutput).test.isEnabled())
        out (testOutput).set (getOutputPin (testOutput).test.nextBufferSample());
}

void II_circuit::processWithTestSweep()
{
    monoRoutine();
    if (testOutput >= 0 && getOutputPin (testOutput).test.isEnabled())
        out (testOutput).set (getOutputPin (testOutput).test.nextSweepSample());
}
