#include "circuit/circuitinterface.h"

#include "circuit/circuitresampler.h"
#include "circuit/realtimereport.h"

#include <algorithm>

II_circuit::II_circuit (const circuitSetup& setup, bool usesDouble)
    : isDouble (usesDouble), origin (setup),
      engineAudioLock (setup.module != nullptr ? setup.module->getEngineAudioLock() : nullptr),
      dialogReport (std::make_unique<realtimereport>())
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

circuitresampler& II_circuit::getResampler()
{
    if (resampler == nullptr)
        resampler = std::make_unique<circuitresampler> (out (0));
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

// Module and engine

void II_circuit::notifyModule()
{
    if (origin.module != nullptr)
        origin.module->prepare (true, true);
}

void II_circuit::refreshModulePanel()
{
    if (origin.module != nullptr)
        origin.module->refreshGUI();
}

void II_circuit::setModuleParameter (const juce::String& name, const juce::var& value, bool refreshView,
                                     bool moduleLevel)
{
    if (origin.module == nullptr)
        return;
    if (moduleLevel)
        origin.module->handleParameter (name, value, refreshView);
    else
        origin.module->setParameterOnAllCircuits (name, value, refreshView);
}

juce::var II_circuit::getModuleParameter (const juce::String& name)
{
    return origin.module != nullptr ? origin.module->getParameter (name) : juce::var();
}

juce::var II_circuit::getEngineValue (const juce::String& name)
{
    return origin.module != nullptr ? origin.module->getEngineValue (name) : juce::var();
}

void II_circuit::setEngineValue (const juce::String& name, const juce::var& value)
{
    if (origin.module != nullptr)
        origin.module->setEngineValue (name, value);
}

genericlistener* II_circuit::getEngineListener()
{
    return origin.module != nullptr ? origin.module->getEngineListener() : nullptr;
}

void II_circuit::startFreeRunning()
{
    if (origin.module != nullptr)
        origin.module->startFreeRunning();
}

void II_circuit::stopFreeRunning()
{
    if (origin.module != nullptr)
        origin.module->stopFreeRunning();
}

void II_circuit::setSolo (bool shouldBeSolo)
{
    if (origin.module != nullptr)
        origin.module->setSolo (shouldBeSolo);
}

bool II_circuit::createFolderModule (const juce::String& name)
{
    return origin.module != nullptr && origin.module->createFolderModule (name);
}

juce::Component* II_circuit::getGuiComponent()
{
    return origin.module != nullptr ? origin.module->getGuiParentComponent() : nullptr;
}

void II_circuit::customiseBackground (int index)
{
    if (origin.module != nullptr)
        origin.module->customiseBackground (index);
}

void II_circuit::customiseControls (int index)
{
    if (origin.module != nullptr)
        origin.module->customiseControls (index);
}

void II_circuit::customiseSkin (int index)
{
    if (origin.module != nullptr)
        origin.module->customiseSkin (index);
}

void II_circuit::setTextAndVectorColour (juce::uint32 argb)
{
    if (origin.module != nullptr)
        origin.module->setStateProperty ("text_and_vector_colour", juce::String::toHexString (argb));
}
