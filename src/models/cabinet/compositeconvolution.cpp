/*
 * Sets up the convolution of a signal with an impulse file and chooses the routine that plays it.
 * `applyParameters` derives a rate divisor and a block size, loads a new engine, and swaps it in
 * while the module is held. `getProcessRoutine` then decides from `impulseLoaded` and the factor
 * of the stages between bypass, full rate and reduced rate, so it has to be asked again after each
 * load.
 */
#include "models/cabinet/compositeconvolution.h"

#include <bit>

#include "common/numbers.h"
#include "common/safepaths.h"
#include "models/cabinet/cabinetlibrary.h"
#include "storage/sharedfolder.h"

namespace
{

constexpr int highestFactor = 8;
constexpr int longestBlock = 1 << 16;

/** The largest fraction of the rate that doesn't fall below the target. */
int findFactor (double sampleRate, int targetRate)
{
    // Cutting off the fraction keeps the reduced rate at or above the target: 96000 / 44100 is
    // 2.18, so the factor is 2 and the convolution runs at 48000. The result lies between 1 and 8,
    // and a rate below the target gives 1.
    return targetRate > 0 ? static_cast<int> (std::clamp (sampleRate / targetRate, 1.0, double (highestFactor))) : 1;
}

} // namespace

template <typename T>
composite_convolution<T>::composite_convolution (const CircuitSetup& setup) : standard_digital<T> (setup)
{
    this->nameInputs ({ "In" });
    this->nameOutputs ({ "Out" });
}

template <typename T>
void composite_convolution<T>::declareParameters()
{
    this->declareParameter ("iTargetMaxSampleRate", 44100, false);
    this->declareParameter ("iAllowRadixChange", 1, false);
    this->declareParameter ("iUsesHead", 0, false);
    this->declareParameter ("iConvolutionChunkSize", 256, false);
    this->declareParameter ("iNormalizeAgainstRMS", 1, false);
}

template <typename T>
void composite_convolution<T>::applyParameters()
{
    const int factor = findFactor (this->sampleRate, this->getParameter ("iTargetMaxSampleRate"));
    const bool usesHead = int (this->getParameter ("iUsesHead")) == 1;
    const bool normalise = int (this->getParameter ("iNormalizeAgainstRMS")) == 1;
    // Limited before rounding up, so the result can't exceed 65536. A size of 1000 becomes 1024;
    // with a factor of 3 it is then divided by 2, the power of two below, and stays a power of two
    // at 512.
    int blockSize = nextPowerOfTwo (std::min (int (this->getParameter ("iConvolutionChunkSize")), longestBlock));

    // A block lasts about as long at the lower rate.
    if (int (this->getParameter ("iAllowRadixChange")) == 1)
        blockSize = std::max (blockSize / static_cast<int> (std::bit_floor (static_cast<unsigned> (factor))), 1);

    // The module plays on while the file is read.
    const auto name = this->getParameter ("cFileName").toString();
    const auto file = name.isNotEmpty() ? resolveInSharedFolder (getSharedFolder(), name) : juce::File();
    // Filled apart from the engine that is playing. Declared before the hold, it is destroyed
    // after it, and by then it owns the old engine.
    auto next = std::make_unique<irConvolutionEngine>();
    next->maxHeadLength = usesHead ? blockSize : 0;
    // The impulse is loaded for the reduced rate, since the engine will get only one sample for
    // each `factor` input samples.
    const bool isLoaded = this->sampleRate > 0 && !cabinetLibrary::reportMissingImpulse (*this->getModule(), name) &&
                          file != juce::File() &&
                          next->loadFile (file.getFullPathName(), static_cast<float> (this->sampleRate / factor), false,
                                          -1, blockSize, normalise);

    const EngineHold hold (this->getModule());
    engine.swap (next); // the old one is freed when the sound goes on
    impulseLoaded = isLoaded;

    // Both stages get the same factor, even for mono; `getProcessRoutine` relies on this and asks
    // only the first.
    for (auto& stage : stages)
    {
        stage.setFactor (factor);
        stage.reset();
    }

    // The routine depends on the new factor and on `impulseLoaded`, so both are set before it is
    // chosen again.
    const auto lock = this->lockAudio();
    this->getModule()->refreshProcessRoutine (*this);
}

template <typename T>
void composite_convolution<T>::reset()
{
    // There is always an engine: the member starts with an empty one and is only ever swapped for
    // another.
    engine->reset();

    for (auto& stage : stages)
        stage.reset();
}

template <typename T>
bool composite_convolution<T>::parameterChanged (const juce::String& name, const juce::var& value)
{
    static const juce::StringArray reloading{ "cFileName", "iTargetMaxSampleRate", "iConvolutionChunkSize", "iUsesHead",
                                              "iNormalizeAgainstRMS" };

    if (!reloading.contains (name, true))
        return standard_digital<T>::parameterChanged (name, value);

    // `value` isn't used here, as `applyParameters` reads all the parameters itself.
    applyParameters();
    return false;
}

template <typename T>
processRoutine composite_convolution<T>::getProcessRoutine (bool mono)
{
    using This = composite_convolution;

    // Tested first, because without an impulse the factor doesn't matter.
    if (!impulseLoaded)
        return processRoutine::of<&This::processBypass> (this);

    if (stages[0].getFactor() == 1)
        return standard_digital<T>::getProcessRoutine (mono);

    return mono ? processRoutine::of<&This::processMonoReduced> (this)
                : processRoutine::of<&This::processStereoReduced> (this);
}

// The bodies of these methods are in this file and the header declares both types `extern`, so
// another sample type needs a line in each place.
template class composite_convolution<float>;
template class composite_convolution<double>;
