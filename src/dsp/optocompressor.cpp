/*
 * Compresses a signal with a modelled photoresistor: a level becomes light, and the resistance
 * sets the gain. In simpleOptoCompressor the light comes from feedback, which each sample leaves
 * for the next one of its channel; followLight() turns it into divider gains for the output and
 * the side chain. The second and third kind shape the sound with further filters, while
 * flatOptoCompressor is lit by a side chain from its caller. prepare() has to come before the
 * first sample.
 */
#include "dsp/optocompressor.h"

#include "common/decibels.h"

#include <cmath>

namespace
{
constexpr auto lightPerVolt = (float) Photoresistor::lightPerVolt;

// A time of 10 ms becomes 100 Hz; the limits keep the cutoff between 1 and 1000 Hz.
double attackHz (double ms) { return 1000.0 / std::clamp (ms, 1.0, 1000.0); }
} // namespace

void simpleOptoCompressor::prepare (double rate, bool isEnabled, const OptoSettings& settings)
{
    sampleRate = rate;
    enabled = isEnabled;
    // The resistor comes before setAmount(), which reads its resistances, and setGainDb() before
    // gainSmoother, which starts at outputGain without a fade.
    resistor.prepare (rate);
    feedback = {};

    attackFilter.setLowPass (rate, attackHz (settings.attackMs), 0.7);
    bassFilter.setHighPass (rate, std::clamp (settings.bassHz, 10.0f, 1000.0f), 0.5);
    attackFilter.clearHistory();
    bassFilter.clearHistory();
    setAmount (settings.amount);
    setGainDb (settings.gainDb);
    threshold = settings.threshold;

    gainSmoother.setLowPass (rate, 10.0, 0.5);
    gainSmoother.prepare (rate, outputGain, outputGain);
}

void simpleOptoCompressor::setAttackMs (float ms) { setHz (attackFilter, attackHz (ms)); }

void simpleOptoCompressor::setBassHz (float hz) { setHz (bassFilter, std::clamp (hz, 10.0f, 1000.0f)); }

void simpleOptoCompressor::setGainDb (float dB) { outputGain = (float) decibels::toGain (dB); }

void simpleOptoCompressor::setAmount (float amount)
{
    // Both dividers are worked out in advance for each step of resistance, so that a sample only
    // mixes table entries. The side chain sees amount * 4700 ohm more, hence a table of its own.
    for (size_t k = 0; k < outputDividers.size(); ++k)
    {
        const double ohm = resistor.resistanceAt ((int) k);
        outputDividers[k] = Photoresistor::dividerGain (ohm);
        sideChainDividers[k] = Photoresistor::dividerGain (ohm + amount * 4700.0);
    }
}

void simpleOptoCompressor::setHz (genfilter<double>& filter, double hz)
{
    if (filter.frequency != hz)
    {
        filter.frequency = hz;
        filter.updateCoefficients();
    }
}

// Hears what the last sample of the channel left in feedback, so the caller writes the new value
// after this call. The high-passed value is rectified and smoothed into light.
simpleOptoCompressor::Dividers simpleOptoCompressor::followLight (int channel, float sensitivity)
{
    const double heard = bassFilter.onePoleStep (sensitivity * feedback[(size_t) channel], channel);
    const double light = attackFilter.processSample (std::abs (heard), channel) * Photoresistor::lightPerVolt;

    // The dividers are read before the new light falls on the resistor, so it counts from the next
    // sample on.
    const auto place = resistor.findPlace (channel);
    const Dividers dividers{ (float) place.mix (outputDividers), (float) place.mix (sideChainDividers) };
    resistor.expose (channel, place, light, 3.0);

    if (channel == 0)
        lastDivider = dividers.output;
    return dividers;
}

float simpleOptoCompressor::processSample (float x, int channel)
{
    const auto dividers = followLight (channel, 200.0f);
    // The loop closes ahead of the output gain, so turning that up doesn't compress more.
    feedback[(size_t) channel] = dividers.sideChain * x * threshold;
    return float (dividers.output * x * gainSmoother.onePoleStep (outputGain, channel));
}

void simpleOptoCompressor::processBlock (float* left, float* right, int count, int channels)
{
    if (!enabled)
        return;

    for (int i = 0; i < count; ++i)
        left[i] = processSample (left[i], 0);
    if (channels == 2)
        for (int i = 0; i < count; ++i)
            right[i] = processSample (right[i], 1);
}

double simpleOptoCompressor::getGainReductionDb() const { return enabled ? -decibels::fromGain (lastDivider) : 0.0; }

void simpleOptoCompressor::reset()
{
    attackFilter.clearHistory();
    bassFilter.clearHistory();
    feedback = {};
}

void simpleOptoCompressor2::prepare (double rate, bool isEnabled, const OptoSettings& settings)
{
    simpleOptoCompressor::prepare (rate, isEnabled, settings);

    slowDivider.setLowPass (rate, attackHz (2.0 * settings.attackMs), 0.5);
    brightHighPass.setHighPass (rate, 700.0, 0.5);
    // setHighPass() puts the output gain back to 0 dB, so it is set afterwards and needs a second
    // design.
    brightHighPass.outputGainDb = 6.0;
    brightHighPass.updateCoefficients();
    boxShelf.setLowShelf (rate, 80.0, 6.0, 0.5);
    boxLowPass.setLowPass (rate, 3600.0, 0.5);
    boxPeak.setPeak (rate, 1200.0, 12.0, 0.25);
    mainHighPass.setHighPass (rate, 60.0, 0.7);
    mainLowPass.setLowPass (rate, 3000.0, 0.5);
    mainSecondHighPass.setHighPass (rate, 60.0, 0.7);
    setThreshold (settings.threshold);
    reset();
}

void simpleOptoCompressor2::setThreshold (float newThreshold)
{
    simpleOptoCompressor::setThreshold (newThreshold);
    // Runs from -6 dB at a threshold of 0 to 10 dB at 1.
    makeup = (float) decibels::toGain (16.0 * newThreshold - 6.0);
}

void simpleOptoCompressor2::setAttackMs (float ms)
{
    simpleOptoCompressor::setAttackMs (ms);
    setHz (slowDivider, attackHz (2.0 * ms));
}

float simpleOptoCompressor2::processSample (float x, int channel)
{
    const auto dividers = followLight (channel, 800.0f);
    const double divider = dividers.output, slow = slowDivider.onePoleStep (divider, channel);
    // Twice the square equals the plain threshold at 0.5 and is half of it at 0.25.
    feedback[(size_t) channel] = 2.0f * dividers.sideChain * x * threshold * threshold;

    const double y = x * gainSmoother.onePoleStep (outputGain * makeup, channel);
    const double bright = brightHighPass.onePoleStep (y, channel);
    const double box =
        boxPeak.processSample (boxLowPass.onePoleStep (boxShelf.onePoleStep (y, channel), channel), channel);
    const double main = mainSecondHighPass.processSample (
        mainLowPass.onePoleStep (mainHighPass.processSample (y, channel), channel), channel);

    // Above 0 while the divider lies below its slow copy, as when compression sets in; a gap of
    // 0.2 counts in full.
    const double falling = std::clamp (5.0 * (slow - divider), 0.0, 1.0);
    // With a divider of 0.5 and slow at 0.6, falling is 0.5 and the weights are 0.5 for main,
    // 0.125 for box and 0.25 for bright.
    return float (divider * main + (1.0 - divider) * (divider * (1.0 - falling) * box + falling * bright));
}

void simpleOptoCompressor2::reset()
{
    simpleOptoCompressor::reset();
    for (auto* filter : { &slowDivider, &brightHighPass, &boxShelf, &boxLowPass, &boxPeak, &mainHighPass, &mainLowPass,
                          &mainSecondHighPass })
        filter->clearHistory();
}

void simpleOptoCompressor3::prepare (double rate, bool isEnabled, const OptoSettings& settings)
{
    simpleOptoCompressor::prepare (rate, isEnabled, settings);
    // Designs the tone filters with the sampleRate that the call above has stored.
    setThreshold (settings.threshold);
    reset();
}

void simpleOptoCompressor3::setThreshold (float newThreshold)
{
    simpleOptoCompressor::setThreshold (newThreshold);
    // A threshold of 0.5 gives a shelf of 6 dB and a low-pass at 6000 Hz.
    shelf.setHighShelf (sampleRate, 1600.0, 12.0 * newThreshold, 0.25);
    lowPass.setLowPass (sampleRate, 8000.0 - 4000.0 * newThreshold, 0.5);
}

float simpleOptoCompressor3::processSample (float x, int channel)
{
    // The feedback loop closes inside this call, so the tone filters behind it don't affect the
    // compression.
    const float y = simpleOptoCompressor::processSample (x, channel);
    return float (lowPass.onePoleStep (shelf.processSample (y, channel), channel));
}

void simpleOptoCompressor3::reset()
{
    simpleOptoCompressor::reset();
    shelf.clearHistory();
    lowPass.clearHistory();
}

void flatOptoCompressor::prepare (double rate, const FlatOptoSettings& settings)
{
    sampleRate = rate;
    resistor.prepare (rate, settings.ohmCoefficient);
    gainOhm = settings.gainOhm;
    inputOhm = settings.inputOhm;
    setLdrSpeed (settings.speed);
    setLdrLuminosity (settings.luminosity);
    setCompressor (settings.compressor);
    setGain (settings.gain);
    // The setters only begin glides; this ends them, so the first sample already has the settings.
    reset();
}

void flatOptoCompressor::setCompressor (float position)
{
    // At least 1 ohm, so that position 0 can be divided by. Half of 100000 ohm gives a conductance
    // of 0.00002, which spares processSample() a division.
    const float ohm = std::clamp (std::clamp (position, 0.0f, 1.0f) * inputOhm, 1.0f, 1e8f);
    inputConductance.glideTo (1.0f / ohm, glideLength());
}

void flatOptoCompressor::setGain (float position)
{
    gainResistance.glideTo (std::clamp (position, 0.0f, 1.0f) * gainOhm, glideLength());
}

float flatOptoCompressor::processSample (float x, float sideChain, int channel)
{
    resistor.expose (channel, resistor.findPlace (channel), std::abs (sideChain) * luminosity * lightPerVolt, speed);

    const float ohm = (float) resistor.getResistance (channel), gain = gainResistance.next();
    // Light lowers ohm and with it the gain. For gain and ohm of 100000 and an input of 10000 ohm,
    // parallel is 50000 and the factor 1 + 5 = 6.
    const float parallel = gain > 0.0f ? gain * ohm / (gain + ohm) : 0.0f; // both may be nothing
    // Both glides advance with every call, whatever the channel.
    return x * (1.0f + parallel * inputConductance.next());
}

void flatOptoCompressor::reset()
{
    inputConductance.jumpTo (inputConductance.getTarget());
    gainResistance.jumpTo (gainResistance.getTarget());
}
