#pragma once

#include "ampmodels/comparison.h"
#include "amps/simulation/campsimprocessasrtas.h"

#include <juce_core/juce_core.h>

/** The engine with the records that are being made, as an amplifier core plays it. */
class EnginePlayer : public Player
{
public:
    explicit EnginePlayer (int record);

    static constexpr std::array knobNames{ "gain1",     "gain2",  "master", "presence",
                                           "resonance", "treble", "middle", "bass" };
    void setKnob (const juce::String& name, double position);

    /** The engine changes its output level with this knob, which no circuit does. */
    bool isEvened (const juce::String& knob) const;

    /** Takes a record that has changed. */
    void reload();

    /** How loud a guitar comes out of the amplifier with this engine in it, in dB. */
    double measureGuitar();

    /** The highest peak of the same guitar with all gain knobs and the master up, in dBFS. */
    double measureFullPeak();

    void play (std::span<float> samples) override;

private:
    std::vector<float> playThrough (std::vector<float> guitar, double masterPosition);

    CAmpSimProcessASRTAS engine;
};
