/*
 * Turns each sample into early reflections and a recirculating tank, then blends the room with the
 * dry sound. NimbusRoom holds the delays and the numbers of the current room, and the effect class
 * below it passes on the knobs. prepare() has to come before the setters, as they scale seconds by
 * the sample rate. A room change while playing happens inside the callback given to moving, where
 * setKind() is followed by reset().
 */
#include "pedals/nimbusreverb.h"

#include "fx/fxcorecircuit.h"
#include "fx/fxmutedchange.h"
#include "pedals/nimbusrooms.h"

void NimbusRoom::prepare (float newRate)
{
    sampleRate = newRate;
    for (auto& line : early)
        line.prepare ((size_t) std::lround (0.75f * sampleRate) + 1);
    // The stages get their full lengths here; setSize() later picks a part of them, so a size up
    // to 1 needs no new memory.
    for (size_t i = 0; i < lines.size(); ++i)
        for (size_t k = 0; k < lines[i].stages.size(); ++k)
            lines[i].stages[k].prepare (sampleRate, nimbusTankSeconds[i][k]);
    reset();
}

void NimbusRoom::reset()
{
    for (auto& line : early)
        line.reset();
    for (auto& line : lines)
    {
        for (auto& stage : line.stages)
            stage.reset();
        line.lowPass.reset();
        line.highPass.reset();
        line.end = 0;
    }
    for (auto& filter : colour)
        filter.reset();
}

void NimbusRoom::setKind (int newKind)
{
    kind = newKind < (int) std::size (nimbusReverbModes) ? newKind : 0;
    const auto& room = nimbusReverbModes[kind];
    // Even size 0 keeps one percent of the reflection times: 0 gives 0.01, 0.5 gives 0.505 and 1
    // gives the full times.
    const double scale = (0.01 + 0.99 * room.reflectionSize) * sampleRate;
    for (size_t side = 0; side < 2; ++side)
        for (size_t i = 0; i < std::size (reflections[side]); ++i)
        {
            const auto& [seconds, gain] = nimbusReflections[room.reflections][side][i];
            reflections[side][i].set ((int) (seconds * scale), gain);
        }

    tankDelay = (int) (0.001 * room.tankDelayMs * sampleRate);
    taps = FxMixLaw<float>::equalPower ((float) room.tapBalance);
    for (auto& line : lines)
    {
        for (size_t i = 0; i < line.stages.size(); ++i)
            line.stages[i].setGain (nimbusTankGains[i] * room.tankGain);
        line.lowPass.design ({ sampleRate, FxFirstOrderFilter::lowPass, room.lowHz });
        line.highPass.design ({ sampleRate, FxFirstOrderFilter::highPass, room.highHz });
    }
    // The low and high gains depend on the ratios of the room as well as on the time, so the
    // stored time is applied again.
    setTime (time);
}

void NimbusRoom::setTime (float newTime)
{
    time = newTime;
    // Added to direct, this sets what a line gets back where its filter passes. A ratio of 1 gives
    // 0.7 * (1 - time) + 0.7 * time = 0.7 at any time, a ratio of 0.5 leaves 0.7 * time, and a
    // ratio of 0 cancels direct. With time 0.5 and ratio 0.75 it is 0.175 + 0.35 = 0.525.
    const auto getGain = [this] (double ratio)
    { return (float) ((ratio - 0.5) * 1.4 * (ratio > 0.5 ? 1 - time : time)); };
    direct = 0.7f * time;
    low = getGain (nimbusReverbModes[kind].lowRatio);
    high = getGain (nimbusReverbModes[kind].highRatio);
}

void NimbusRoom::setSize (float size, int glideLength)
{
    const double scale = (0.01 + 0.99 * size) * sampleRate;
    for (size_t i = 0; i < lines.size(); ++i)
        for (size_t k = 0; k < lines[i].stages.size(); ++k)
            lines[i].stages[k].setDelay ((int) (nimbusTankSeconds[i][k] * scale), glideLength);
}

void NimbusRoom::setColour (float hz)
{
    for (auto& filter : colour)
        filter.design ({ sampleRate, FxFirstOrderFilter::lowPass, hz });
}

void NimbusRoom::process (float& left, float& right)
{
    float tank[] = { left, right };
    const float inputs[] = { left, right };
    float heard[] = { 0, 0 };
    for (size_t side = 0; side < 2; ++side)
    {
        auto& line = early[side];
        line.store (inputs[side]);
        // Without a delay the tank keeps the input it was initialised with. The read comes after
        // store() and before advance(), as do the reflections.
        if (tankDelay > 0)
            tank[side] = line[tankDelay];
        for (auto& reflection : reflections[side])
            heard[side] += reflection.read (line);
        line.advance();
    }

    processTank (tank[0], tank[1]);
    constexpr float half = 0.70710678f; // of the power
    left = colour[0].process (half * (heard[0] + tank[0]));
    right = colour[1].process (half * (heard[1] + tank[1]));
}

void NimbusRoom::processTank (float& left, float& right)
{
    // Copied before the loop overwrites them, so that all four lines are fed from the same earlier
    // sample, whatever their order.
    const float ends[] = { lines[0].end, lines[1].end, lines[2].end, lines[3].end };
    // Each line gets a sum or difference of two ends. Together these carry twice the power of the
    // ends, and the largest gain of 0.7 brings that to 2 * 0.49 = 0.98, so the tank still decays.
    // Changing a sign or a gain can upset this balance.
    const float returned[] = { ends[0] - ends[1], ends[2] - ends[3], -ends[2] - ends[3], ends[0] + ends[1] };
    float middles[4];
    for (size_t i = 0; i < lines.size(); ++i)
    {
        auto& line = lines[i];
        const float f = returned[i];
        // Even lines take the left input and odd ones the right; the pairs of ends carry the sound
        // across.
        float x = low * line.lowPass.process (f) + direct * f + high * line.highPass.process (f) +
                  (i % 2 == 0 ? left : right);
        for (size_t k = 0; k < 3; ++k)
            x = line.stages[k].process (x);
        // Tapped after three of the six stages, so it is heard earlier than the end of the same
        // line.
        middles[i] = x;
        for (size_t k = 3; k < 6; ++k)
            x = line.stages[k].process (x);
        line.end = x;
    }
    left = taps.mix (middles[0] + middles[2], ends[0] + ends[2]);
    right = taps.mix (middles[1] + middles[3], ends[1] + ends[3]);
}

/** A reverb with eight rooms, from a plate to a hall. */
class SESP_NimbusReverb final : public FxStereoCore<float>
{
public:
    void reset() override
    {
        room.reset();
        moving.reset();
    }

private:
    void prepare() override
    {
        room.prepare (getSampleRate());
        moving.prepare (getSampleRate(), 0.01f);
    }

    void design() override
    {
        wantedKind = mode.getKind();
        // At the start the room is set at once, and before the other settings. Later changes are
        // left to process(), which sees kind differ from wantedKind.
        if (isStarting())
            room.setKind (kind = wantedKind);
        if (time.hasChanged())
            room.setTime (time.get());
        if (size.hasChanged())
            room.setSize (size.get(), isStarting() ? 0 : (int) (0.01f * getSampleRate()));
        if (colour.hasChanged())
            room.setColour (colour.get());
        mixed = FxMixLaw<float>::equalPower (mix.get());
    }

    void process (float& left, float& right) override
    {
        // The level scales what enters the room and what leaves it, while the dry sound below
        // stays untouched. The callback empties the room after the switch, since setKind() alone
        // would let the old sound ring on with new delays.
        const float level = moving.advance (kind != wantedKind,
                                            [this]
                                            {
                                                room.setKind (kind = wantedKind);
                                                room.reset();
                                            });
        float roomLeft = level * left, roomRight = level * right;
        room.process (roomLeft, roomRight);
        left = mixed.mix (left, level * roomLeft);
        right = mixed.mix (right, level * roomRight);
    }

    FxSetting<float> time{ *this, "fTime", 0.5, fxGlide, holdKnob }, size{ *this, "fSize", 1, fxGlide, holdKnob };
    FxSetting<float> colour{ *this, "fColor", 20000, fxGlide }, mix{ *this, "fMix", 0.3, fxGlide, holdKnob };
    FxSetting<float> mode{ *this, "iMode", 0 }, unusedTails{ *this, "iTails", 0 };

    NimbusRoom room;
    FxMutedChange moving; ///< into another room
    int kind = 0, wantedKind = 0;
    FxMixLaw<float> mixed;
};

void registerNimbusReverbSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_NimbusReverb> (registry, "nimbusReverbSESP_circuit",
                                     { "Nimbus Reverb", "SESPFXModels", "Nimbus Reverb Circuit", "220531" });
}
