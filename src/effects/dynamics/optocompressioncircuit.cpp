/*
 * Attenuates the audio with a light dependent resistor whose light comes from the control input.
 * initFromParameters tabulates the divider gains over the resistor's table positions, and
 * processChannel only mixes between the entries, so no divider has to be computed per sample.
 * takePots turns knobs and switches into the channels array under the audio lock. Out of one audio
 * sample processChannel makes two results, the audio and a control signal for the second output.
 */
#include "effects/dynamics/optocompressioncircuit.h"

#include "circuit/numericsetting.h"
#include "spice/componentcodes.h"
#include "spice/pottapers.h"

template <typename T>
opto_compression_circuit<T>::opto_compression_circuit (const CircuitSetup& setup) : standard_digital<T> (setup)
{
    this->nameInputs ({ "InAudio", "InControl" });
    this->nameOutputs ({ "OutAudio", "OutControl" });
}

template <typename T>
void opto_compression_circuit<T>::declareParameters()
{
    // The schematic shows the resistors and the pots of the right side; the sound follows the left ones.
    this->declareParameter ("R1", resistorComponentCode (68000), false);
    this->declareParameter ("R2", resistorComponentCode (1000), false);
    this->declareParameter ("R3", resistorComponentCode (4700), false);
    for (const auto* pot : { "RPOT_REDUCE_LEFT", "RPOT_GAIN_LEFT", "RPOT_REDUCE_RIGHT", "RPOT_GAIN_RIGHT" })
        this->declareParameter (pot, withTaper (resistorComponentCode (100000), 7), false);
    this->declareParameter ("iIsCompressor_left", 1, false);
    this->declareParameter ("iIsCompressor_right", 1, false);
}

template <typename T>
void opto_compression_circuit<T>::initFromParameters()
{
    const auto lock = this->lockAudio();
    resistor.prepare (this->sampleRate);
    for (size_t i = 0; i < dividers.size(); ++i)
    {
        // The limiter table is built for the same positions with 4700 ohm added to the
        // photoresistor, so one place found per sample serves both tables.
        const double ohm = resistor.resistanceAt (int (i));
        dividers[i] = Photoresistor::dividerGain (ohm);
        limiterDividers[i] = Photoresistor::dividerGain (ohm + 4700.0);
    }

    // This must come before the loop below, which settles the smoothers on the gains read here. In
    // the other order they would start from the earlier gains and creep to the new ones through
    // the 10 Hz low pass.
    takePots();
    controlFilter.setLowPass (this->sampleRate, 1000.0, 0.5);
    gainSmoother.setLowPass (this->sampleRate, 10.0, 0.5);
    for (const int channel : { 0, 1 })
        gainSmoother.settle (channels[size_t (channel)].gain, channel);
}

template <typename T>
bool opto_compression_circuit<T>::parameterChanged (const juce::String& name, const juce::var&)
{
    if (name.startsWithIgnoreCase ("POSITION_RPOT_") || name.startsWithIgnoreCase ("iIsCompressor"))
    {
        const auto lock = this->lockAudio();
        takePots();
    }
    return false;
}

template <typename T>
void opto_compression_circuit<T>::takePots()
{
    // A closed pot still lets 1/51 through, about 0.02. Half way gives 26/51, about 0.51, and a
    // fully open pot exactly 1.
    const auto gainOf = [] (double pot) { return (pot * 50.0 + 1.0) / 51.0; };
    // The right channel takes its taper from the left pot and only the position from its own, so
    // changing the component code of a right pot does not change the sound.
    channels = { { { readPot ("RPOT_REDUCE_LEFT", "POSITION_RPOT_REDUCE_LEFT"),
                     gainOf (readPot ("RPOT_GAIN_LEFT", "POSITION_RPOT_GAIN_LEFT")),
                     wholeSetting (*this, "iIsCompressor_left") == 0 },
                   { readPot ("RPOT_REDUCE_LEFT", "POSITION_RPOT_REDUCE_RIGHT"),
                     gainOf (readPot ("RPOT_GAIN_LEFT", "POSITION_RPOT_GAIN_RIGHT")),
                     wholeSetting (*this, "iIsCompressor_right") == 0 } } };
}

template <typename T>
double opto_compression_circuit<T>::readPot (const char* pot, const char* position)
{
    const auto taper = taperOf (toE24ComponentCode (this->getParameterRaw (pot)));
    return withinLimits (getPotTaper (taper).evaluate (numericSetting (*this, position, 0.0, 1.0)), 0.0, 1.0);
}

template <typename T>
typename opto_compression_circuit<T>::Result opto_compression_circuit<T>::processChannel (double x, double control,
                                                                                          int channel)
{
    // The absolute value is taken before the low pass, so that both half waves add light instead
    // of cancelling each other.
    const double light = controlFilter.onePoleStep (std::abs (control), channel) * Photoresistor::lightPerVolt;
    const auto place = resistor.findPlace (channel);
    resistor.expose (channel, place, light, 3.0);

    const auto& settings = channels[size_t (channel)];
    const double divider = place.mix (dividers);
    const double sideChain = settings.isLimiter ? place.mix (limiterDividers) : divider;
    // Only the gain is smoothed; a change of the reduction acts at once. With x at 1, a divider of
    // 0.5, a side chain of 0.25, a settled gain of 1 and a reduction of 0.4, the audio is 0.5 and
    // the control 0.1.
    return { x * divider * gainSmoother.onePoleStep (settings.gain, channel), x * sideChain * settings.reduce };
}

template <typename T>
void opto_compression_circuit<T>::processMono()
{
    const auto result = processChannel (this->in (0).left, this->in (1).left, 0);
    this->out (0).set (result.audio);
    this->out (1).set (result.control);
}

template <typename T>
void opto_compression_circuit<T>::processStereo()
{
    const auto audio = this->in (0), control = this->in (1);
    const auto left = processChannel (audio.left, control.left, 0);
    const auto right = processChannel (audio.right, control.right, 1);
    this->out (0).set (left.audio, right.audio);
    this->out (1).set (left.control, right.control);
}

template class opto_compression_circuit<float>;
template class opto_compression_circuit<double>;
