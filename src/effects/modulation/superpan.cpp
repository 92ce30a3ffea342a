/*
 * Pans by level, by delay and by tone, each with a setting of its own. The apply methods turn the
 * settings into targets for the two sides and rely on the caller to hold the audio lock.
 * processSide() takes a stereo sample through the delay, the low-pass and the gain of its side.
 */
#include "effects/modulation/superpan.h"

#include "circuit/numericsetting.h"

template <typename T>
super_pan<T>::super_pan (const CircuitSetup& setup) : standard_digital<T> (setup)
{
    this->nameInputs ({ "In" });
    this->nameOutputs ({ "Out" });
    // At this pace a head needs 2 seconds for the full 30 ms, and the pitch bends by 1.5 % at
    // most.
    line.longestStep = 0.015;
}

template <typename T>
void super_pan<T>::declareParameters()
{
    // From -1 to 1: positive values move the sound to the right.
    this->declareParameter ("fPanVolume", 0.0, false);
    this->declareParameter ("fPanHaas", 0.0, false);
    this->declareParameter ("fPanFilter", 0.0, false);
    this->declareParameter ("iPhaseInvert", 0, false);
}

template <typename T>
void super_pan<T>::initFromParameters()
{
    const auto lock = this->lockAudio();
    line.setLength (int (this->sampleRate * 0.1));
    applyVolume (0);
    applyHaas();
    // Needs the steps above: jumpTo() limits a delay to the length of the line, and applyHaas()
    // sets the delay. Without the jump the heads would still have to walk there.
    for (const int side : { 0, 1 })
        line.jumpTo (sides[size_t (side)].delay, side);
    applyFilter (0);
}

template <typename T>
bool super_pan<T>::parameterChanged (const juce::String& name, const juce::var&)
{
    const auto lock = this->lockAudio();
    if (name.equalsIgnoreCase ("fPanVolume") || name.equalsIgnoreCase ("iPhaseInvert"))
        applyVolume (1024);
    else if (name.equalsIgnoreCase ("fPanHaas"))
        applyHaas();
    else if (name.equalsIgnoreCase ("fPanFilter"))
        applyFilter (20);
    return false;
}

template <typename T>
void super_pan<T>::applyVolume (int glideLength)
{
    // Apart from the polarity the two gains add up to 1: a pan of 0.5 gives 0.75 on the right and
    // 0.25 on the left.
    const double right = 0.5 + 0.5 * numericSetting (*this, "fPanVolume", -1.0, 1.0);
    const double polarity = wholeSetting (*this, "iPhaseInvert") != 0 ? -1.0 : 1.0;
    sides[0].gain.glideTo (T (polarity * (1.0 - right)), glideLength);
    sides[1].gain.glideTo (T (polarity * right), glideLength);
}

/** Up to 30 ms: the ear follows the side that comes first. */
template <typename T>
void super_pan<T>::applyHaas()
{
    const double pan = numericSetting (*this, "fPanHaas", -1.0, 1.0);
    // The cube makes the steps fine near the middle: at 48 kHz a pan of 0.5 gives 180 samples, a
    // full one 1440.
    const double delay = std::floor (0.03 * this->sampleRate * std::pow (std::abs (pan), 3));
    sides[0].delay = pan > 0.0 ? delay : 0.0;
    sides[1].delay = pan > 0.0 ? 0.0 : delay;
}

template <typename T>
void super_pan<T>::applyFilter (double glideMs)
{
    const double pan = numericSetting (*this, "fPanFilter", -1.0, 1.0);
    // The fourth root falls quickly at first: a pan of 0.0625 is already at 10250 Hz, a full one
    // ends at 500 Hz.
    const double hz = 20000.0 - 19500.0 * std::pow (std::abs (pan), 0.25);
    sides[0].lowPass.setLowPass (this->sampleRate, pan > 0.0 ? hz : 20000.0, 0.5);
    sides[1].lowPass.setLowPass (this->sampleRate, pan > 0.0 ? 20000.0 : hz, 0.5);
    for (auto& side : sides)
        side.lowPass.startGlide (glideMs);
}

template <typename T>
void super_pan<T>::reset()
{
    for (auto& side : sides)
        side.lowPass.clearHistory();
    line.clear();
}

template <typename T>
T super_pan<T>::processSide (T x, int index)
{
    auto& side = sides[size_t (index)];
    // Each side has its own filter and uses channel 0 of it; the line is shared and needs the
    // index.
    return side.gain.next() * side.lowPass.processSecondOrder (line.process (x, side.delay, index), 0);
}

/** There is no place between the speakers in mono. The lines go along, for a module that turns to stereo. */
template <typename T>
void super_pan<T>::processMono()
{
    const T x = this->in (0).left;
    for (const int side : { 0, 1 })
        line.process (x, sides[size_t (side)].delay, side);
    this->out (0).set (x);
}

template <typename T>
void super_pan<T>::processStereo()
{
    const auto x = this->in (0);
    const T left = processSide (x.left, 0);
    this->out (0).set (left, processSide (x.right, 1));
}

template class super_pan<float>;
template class super_pan<double>;
