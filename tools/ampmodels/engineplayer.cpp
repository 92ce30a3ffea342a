/*
 * Lets the engine be measured like any other Player. Knobs are fields of the engine, and a change
 * is heard only after reload has passed them on as controls. play starts from silence each time,
 * and playThrough adds what follows the engine in the amplifier: a shelf for some models, then the
 * level. The two guitar measurements build on playThrough.
 */
#include "ampmodels/engineplayer.h"

#include "amps/audiofilter.h"
#include "amps/vexmoormodels.h"
#include "content/signals.h"

#include <map>

namespace
{
// Names lead to members, so setKnob can write to any of them; a name that isn't here makes at()
// throw.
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

bool EnginePlayer::isEvened (const juce::String& knob) const
{
    const auto& record = getAmpModelRecord (engine.modelNumber);
    return knob == "master" && (!record.masterLevel.empty() || record.masterSilentBelow > 0);
}

void EnginePlayer::reload()
{
    // The model comes first and is left out of the loop, so the other controls are set for the
    // record in use.
    engine.setControl (AmpControl::modelSelect);
    for (int control = 0; control <= (int) AmpControl::resonance; ++control)
        if (control != (int) AmpControl::modelSelect)
            engine.setControl ((AmpControl) control);
    engine.setControl (AmpControl::outputLevel);
    engine.updateControls();
}

void EnginePlayer::play (std::span<float> samples)
{
    // Otherwise the tail of the last measurement would sound into this one.
    engine.reset();
    for (auto& sample : samples)
        engine.processBlock (&sample, &sample);
}

/** What comes out of the amplifier with this engine in it. */
std::vector<float> EnginePlayer::playThrough (std::vector<float> guitar, double masterPosition)
{
    play (guitar);
    if (findVexmoorModel (findModelOfChannel (engine.modelNumber, 0))->resonatesBehindEngine)
    {
        // A new filter for each call, so that nothing rings on from the last one.
        crvRD::AudioFilter shelf;
        shelf.designCoefficients (comparisonRate, { crvRD::FilterKind::lowShelf1, 180, 0.707, 5 });
        for (auto& sample : guitar)
            sample = shelf.process (sample);
    }
    // The master follows 1 - (1 - p)²: 0 is silent, a half gives 0.75 and full gives 1, before the
    // 0.95 and the level of the model.
    const double down = 1 - masterPosition, level = 0.95 * (1 - down * down) * getVexmoorLevel (engine.modelNumber);
    for (auto& sample : guitar)
        sample *= (float) level;
    return guitar;
}

double EnginePlayer::measureGuitar()
{
    return measureLoudness (playThrough (playPhrase (comparisonRate), 0.5), comparisonRate);
}

double EnginePlayer::measureFullPeak()
{
    const auto& amplifier = *findVexmoorModel (findModelOfChannel (engine.modelNumber, 0));
    // The second gain is turned up only if the amplifier has the knob and the record has no
    // gain2PeakDb; otherwise it stays at half.
    const bool hasSecondGain =
        amplifier.has (AmpKnob::gain2) && getAmpModelRecord (engine.modelNumber).gain2PeakDb.empty();
    engine.gain1 = 1;
    engine.gain2 = hasSecondGain ? 1 : 0.5;
    engine.master = amplifier.has (AmpKnob::master) ? 1 : 0.5;
    reload();
    float peak = measurePeak (playThrough (playPhrase (comparisonRate), engine.master));
    // Single low notes may peak higher than the phrase, so the highest of them all counts.
    for (const double lowNote : { 82.4, 98.0, 110.0, 123.5 })
        peak = std::max (peak,
                         measurePeak (playThrough (pluckString (lowNote, 0.4, comparisonRate, 0.25f), engine.master)));
    // These three end at half whatever setKnob gave them before; the other knobs keep their
    // positions.
    engine.gain1 = engine.gain2 = engine.master = 0.5;
    reload();
    return 20 * std::log10 (peak);
}
