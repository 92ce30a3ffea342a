#include "ampmodels/engineplayer.h"

#include "amps/audiofilter.h"
#include "amps/vexmoormodels.h"
#include "content/signals.h"

#include <map>

namespace
{
const std::map<juce::String, double CAmpSimAlgorithmProcess::*> knobs{
    { "gain1", &CAmpSimAlgorithmProcess::gain1 },   { "gain2", &CAmpSimAlgorithmProcess::gain2 },
    { "master", &CAmpSimAlgorithmProcess::master }, { "presence", &CAmpSimAlgorithmProcess::presence },
    { "treble", &CAmpSimAlgorithmProcess::treble }, { "middle", &CAmpSimAlgorithmProcess::middle },
    { "bass", &CAmpSimAlgorithmProcess::bass },     { "resonance", &CAmpSimAlgorithmProcess::resonance },
};
} // namespace

EnginePlayer::EnginePlayer (int record) : Player (comparisonRate)
{
    engine.modelNumber = record;
    engine.inputGain = 0.5; // what the amplifier core sets
    engine.midFrequency = 220;
    engine.prepare ((int) comparisonRate, 1);
    reload();
}

void EnginePlayer::setKnob (const juce::String& name, double position)
{
    engine.*knobs.at (name) = position;
    reload();
}

void EnginePlayer::reload()
{
    engine.setControl (AmpControl::modelSelect);
    for (int control = 0; control <= (int) AmpControl::resonance; ++control)
        if (control != (int) AmpControl::modelSelect)
            engine.setControl ((AmpControl) control);
    engine.setControl (AmpControl::outputLevel);
    engine.updateControls();
}

void EnginePlayer::play (std::span<float> samples)
{
    engine.reset();
    for (auto& sample : samples)
        engine.processBlock (&sample, &sample);
}

double EnginePlayer::measureGuitar()
{
    constexpr double masterAtHalf = 0.95 * 0.75;
    auto guitar = playPhrase (comparisonRate);
    play (guitar);
    if (findModelOfChannel (engine.modelNumber, 0) == 18) // has its resonance knob behind the engine
    {
        crvRD::AudioFilter shelf;
        shelf.design (comparisonRate, { crvRD::FilterKind::lowShelf1, 180, 0.707, 5 });
        for (auto& sample : guitar)
            sample = shelf.process (sample);
    }
    return measureLoudness (guitar, comparisonRate) +
           20 * std::log10 (masterAtHalf * getVexmoorLevel (engine.modelNumber));
}
