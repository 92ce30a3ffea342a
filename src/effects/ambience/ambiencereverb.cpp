/*
 * While enabled, adds a synthetic room to the dry signal, computed at a reduced internal rate. The
 * callback given to `stage` writes the input into each side's line, sums the taps, adds what two
 * feedback loops return and feeds the sum to the loops again. initFromParameters must run before
 * any sound: it sets the internal rate, on which line lengths, tap delays and the shelf depend.
 * Later changes of amount and size glide, and the audio lock guards them.
 */
#include "effects/ambience/ambiencereverb.h"

#include "circuit/numericsetting.h"
#include "common/decibels.h"
#include "common/smallrandom.h"

// Leaves at least one sample, since oldest() and push() index the vector without asking whether it
// is empty.
template <typename T>
void reverb_ambience_a<T>::ambienceDelayLine::allocate (int length)
{
    samples.assign (size_t (std::max (length, 1)), T (0));
    position = 0;
}

template <typename T>
T reverb_ambience_a<T>::Side::readTaps() const
{
    T sum = 0;
    for (size_t i = 0; i < tapCount; ++i)
        sum += taps[i].gain * input.at (taps[i].age);
    return sum;
}

// Rounds up, so that a positive delay and size give an age of 1 or more; age 0 would read the
// oldest sample instead. A delay of 101 at size 0.5 gives 50.5 and so age 51.
template <typename T>
void reverb_ambience_a<T>::Side::placeTaps (T size)
{
    for (size_t i = 0; i < tapCount; ++i)
        taps[i].age = size_t (std::ceil (T (taps[i].delay) * size));
}

template <typename T>
reverb_ambience_a<T>::reverb_ambience_a (const CircuitSetup& setup) : standard_digital<T> (setup)
{
    this->nameInputs ({ "In" });
    this->nameOutputs ({ "Out" });
}

template <typename T>
void reverb_ambience_a<T>::declareParameters()
{
    this->declareParameter ("fAmountDB", -6.0, false);
    this->declareParameter ("fSizeMS", 150.0, false);
    this->declareParameter ("bEnable", 0, false);
    this->declareParameter ("iEnablementForcesChannelUsage", 1, false);
}

template <typename T>
T reverb_ambience_a<T>::readAmount()
{
    return T (decibels::toGain (numericSetting (*this, "fAmountDB", decibels::silence, 120.0)));
}

// The size as a share of the full 350 ms: 150 becomes about 0.43. It stays at or below 1, so no
// tap moves beyond the delay it was drawn with, and the input line of 355 ms holds them all.
template <typename T>
T reverb_ambience_a<T>::readSize()
{
    return T (numericSetting (*this, "fSizeMS", 0.0, 350.0) / 350.0);
}

template <typename T>
void reverb_ambience_a<T>::initFromParameters()
{
    const T newAmount = readAmount(), newSize = readSize();
    const bool shouldBeEnabled = isSwitchedOn (*this, "bEnable");

    const auto lock = this->lockAudio();
    // At 48000 Hz the stage divides by int (3.43) = 3 and answers 16000 Hz. The input line then
    // holds about 5680 samples, a little more than the longest tap delay of 5600.
    internalRate = stage.setup (this->sampleRate, 14000.0);
    enabled = shouldBeEnabled;
    amount.jumpTo (newAmount);
    size.jumpTo (newSize);

    for (auto& side : sides)
    {
        side.input.allocate (int (internalRate * 0.355));
        side.shortLoop.allocate (int (internalRate * 0.042));
        side.longLoop.allocate (int (internalRate * 0.35));
    }
    drawTaps();
    shelf.setHighShelf (internalRate, 1000.0, -10.0, 0.5);
    shelf.clearHistory();
}

/** The same room each time. Later draws lie further back. Reflections that would be softer than -24 dB in both channels
    are left out. */
template <typename T>
void reverb_ambience_a<T>::drawTaps()
{
    SmallRandom random;
    const double softest = decibels::toGain (-24.0);
    auto &left = sides[0], &right = sides[1];
    left.tapCount = right.tapCount = 0;
    std::array<double, 2> sums{ 0.0, 1.0 };

    for (int i = 0; i < maximumTaps; ++i)
    {
        std::array<double, 2> gains;
        for (size_t s = 0; s < sides.size(); ++s)
        {
            // The first draw reaches from nearly 0 to 350 ms, the last, at i = 127, from about 174
            // to 350 ms. The gain falls with the delay: it passes the limit of about 0.063 near
            // 273 ms and is 1/20 at 350 ms.
            const double ms = 350.0 - random.next() % 10000 * (1.0 - i / 256.0) * 0.035;
            gains[s] = 1.0 / (ms * 0.054285713 + 1.0);
            // Written before it is known whether the pair stays. If it doesn't, tapCount stands
            // still and the next draw overwrites this slot.
            sides[s].taps[sides[s].tapCount] = { int (ms * 0.001 * internalRate), 0, T (gains[s]) };
        }
        if (std::max (gains[0], gains[1]) < softest)
            continue;
        for (size_t s = 0; s < sides.size(); ++s)
        {
            sums[s] += gains[s];
            ++sides[s].tapCount;
        }
    }

    for (size_t s = 0; s < sides.size(); ++s)
    {
        // After this the left gains add up to 1; the right ones stay below, because their sum
        // started from 1.
        for (size_t i = 0; i < sides[s].tapCount; ++i)
            sides[s].taps[i].gain /= T (sums[s]);
        sides[s].placeTaps (size.get());
    }
}

template <typename T>
bool reverb_ambience_a<T>::parameterChanged (const juce::String& name, const juce::var&)
{
    constexpr int glideLength = 1024;
    if (name.equalsIgnoreCase ("fAmountDB"))
    {
        const T target = readAmount();
        const auto lock = this->lockAudio();
        amount.glideTo (target, glideLength);
    }
    else if (name.equalsIgnoreCase ("fSizeMS"))
    {
        const T target = readSize();
        const auto lock = this->lockAudio();
        size.glideTo (target, glideLength);
    }
    else if (name == "bEnable" || name == "iEnablementForcesChannelUsage")
    {
        // Runs the whole setup again, so the delay lines are empty after each switch.
        initFromParameters();
        if (name == "bEnable")
        {
            if (isSwitchedOn (*this, "iEnablementForcesChannelUsage"))
                this->getModule()->setChannelsInUse (enabled ? 2 : 1);
            // getProcessRoutine chooses by `enabled`, so the routine has to be renewed once that
            // has changed.
            const auto lock = this->lockAudio();
            this->getModule()->refreshProcessRoutine (*this);
        }
    }
    return false;
}

template <typename T>
void reverb_ambience_a<T>::reset()
{
    for (auto& side : sides)
        for (auto* line : { &side.input, &side.shortLoop, &side.longLoop })
            line->clear();
    shelf.clearHistory();
    stage.reset();
}

template <typename T>
processRoutine reverb_ambience_a<T>::getProcessRoutine (bool mono)
{
    if (enabled)
        return standard_digital<T>::getProcessRoutine (mono);
    return mono ? processRoutine::of<&reverb_ambience_a::processPassThroughMono> (this)
                : processRoutine::of<&reverb_ambience_a::processBypass> (this);
}

template <typename T>
void reverb_ambience_a<T>::processMono()
{
    const T x = this->in (0).left;
    const auto wet = stage.process ({ x, x }, [this] (Frame& frame) { processWetMono (frame); });
    this->out (0).set (amount.next() * wet[0] + x);
}

template <typename T>
void reverb_ambience_a<T>::processStereo()
{
    const auto x = this->in (0);
    const auto wet = stage.process ({ x.left, x.right }, [this] (Frame& frame) { processWetStereo (frame); });
    const T gain = amount.next();
    this->out (0).set (gain * wet[0] + x.left, gain * wet[1] + x.right);
}

// Pushes before anyone reads the taps, so the present sample has age 1. The taps are placed anew
// only while the size glides, as that goes through up to 128 of them per side.
template <typename T>
void reverb_ambience_a<T>::listen (const Frame& frame)
{
    for (size_t s = 0; s < sides.size(); ++s)
        sides[s].input.push (frame[s]);

    if (size.isMoving())
    {
        const T moved = size.next();
        for (auto& side : sides)
            side.placeTaps (moved);
    }
}

// A sum comes back with 0.65 through the short loop and with 0.125 * 0.5 = 0.0625 through the long
// one. Together that is 0.7125, below 1, so the echoes die away as long as the shelf adds no gain.
static constexpr double loopGain = 0.65, longLoopGain = 0.5, longLoopInput = 0.125, outputLevel = 3.0 / 7.0;

/** The right side goes along, so that the room is there when the module turns to stereo. */
template <typename T>
void reverb_ambience_a<T>::processWetMono (Frame& frame)
{
    listen (frame);
    const auto& left = sides[0];
    const T echo = shelf.onePoleStep (T (loopGain) * left.shortLoop.oldest(), 0);
    const T sum = left.readTaps() + T (longLoopGain) * left.longLoop.oldest() + echo;
    frame.fill (T (outputLevel) * left.shortLoop.oldest());

    for (auto& side : sides)
    {
        side.shortLoop.push (sum);
        side.longLoop.push (T (longLoopInput) * sum);
    }
}

/** The short loops are crossed: each side hears the other one come back. */
template <typename T>
void reverb_ambience_a<T>::processWetStereo (Frame& frame)
{
    listen (frame);
    Frame sums;
    // All reads come before the first push. Pushing inside this loop would hand the right side a
    // left sample that is one step too new.
    for (size_t s = 0; s < sides.size(); ++s)
    {
        const T echo = shelf.onePoleStep (T (loopGain) * sides[1 - s].shortLoop.oldest(), int (s));
        sums[s] = sides[s].readTaps() + T (longLoopGain) * sides[s].longLoop.oldest() + echo;
    }
    for (size_t s = 0; s < sides.size(); ++s)
    {
        frame[s] = T (outputLevel) * sides[s].shortLoop.oldest();
        sides[s].shortLoop.push (sums[s]);
        sides[s].longLoop.push (T (longLoopInput) * sums[s]);
    }
}

template class reverb_ambience_a<float>;
template class reverb_ambience_a<double>;
