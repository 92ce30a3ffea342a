#include "fx/fxcorecircuit.h"
#include "fx/fxmixlaw.h"
#include "fx/fxmutedchange.h"
#include "pedals/echoes.h"
#include "pedals/reverb11latenetwork.h"
#include "pedals/reverb11modes.h"

namespace
{
/** What the sound goes through first, on the left and on the right: seconds in the largest room, and gains. */
constexpr Reverb11Tap diffuserPlaces[2][5] = { { { 0.009909297, 0.7383254 },
                                                 { 0.016258502, 0.6211731 },
                                                 { 0.001519274, 0.75442445 },
                                                 { 0.003560091, 0.70710677 },
                                                 { 0.00537415, 0.70710677 } },
                                               { { 0.008571429, 0.7383254 },
                                                 { 0.013424036, 0.6211731 },
                                                 { 0.002176871, 0.75442445 },
                                                 { 0.003015873, 0.70710677 },
                                                 { 0.006643991, 0.70710677 } } };

/** Where the sound enters the tail, as shares of its spread. */
constexpr double entryPlaces[2][4] = { { 0, 0.0470522, 0.1604762, 0.3236281 },
                                       { 0.0172789, 0.0885034, 0.2654649, 0.4080952 } };

/** How loud each of these four is, as polynomials of the room's shape; the highest power stands first. */
constexpr double entryGains[4][10] = {
    { 216.7289, -893.7163, 1453.8612, -1143.8389, 397.47116, -6.4234724, -27.77796, 3.5974865, -0.071306154,
      0.18462375 },
    { -161.193, 462.7494, -322.6225, -270.42227, 520.93256, -291.2505, 65.48515, -3.8673549, 0.22237076,
      -0.0007280551 },
    { 92.04864, -245.53084, 113.93833, 262.69882, -387.8961, 214.45773, -56.727432, 7.3978763, -0.2889544,
      0.00085216126 },
    { 77.892654, -251.2124, 289.054, -114.283455, -35.87038, 50.492764, -19.093348, 3.3635795, -0.17930584,
      0.0009148822 },
};

constexpr double onsetSeconds[2] = { 0.000612245, 0.000634921 };

/** A knob at 0 halves what the room says, at 1 it doubles it. */
double getFactor (float knob) { return knob < 0.5f ? 0.5 + knob : 2 * knob; }

/** Any number may come from a preset. */
const Reverb11Mode& reverb11ModeFor (int kind)
{
    return reverb11Modes[kind < (int) std::size (reverb11Modes) ? kind : 0];
}
} // namespace

/** A reverb with twenty-five rooms. Each has its own reflections and its own tail. */
class SESP_Reverb11 final : public FxStereoCore<float>
{
public:
    SESP_Reverb11() { declareParameter ("iReverbList", reverb11ModeFor (mode.getKind()).name); }

    void reset() override
    {
        clearRoom();
        moving.reset();
    }

    bool getReadoutText (const juce::String& name, juce::String& text) override
    {
        if (!name.equalsIgnoreCase ("iReverbList"))
            return false;
        text = reverb11ModeFor (fxKind (mode.getStored())).name;
        return true;
    }

private:
    struct Side
    {
        std::array<FxAllpassStage, 5> diffusers;
        FxDelayLine<float> line;
        Reflection reflections[3], entries[4], onset;
        FxFirstOrderFilter lowPass;
        FxBiquad tilt;

        void store (float x)
        {
            for (auto& diffuser : diffusers)
                x = diffuser.process (x);
            line.store (x);
        }
    };

    void prepare() override
    {
        const float rate = getSampleRate();
        for (size_t i = 0; i < 2; ++i)
        {
            for (size_t k = 0; k < sides[i].diffusers.size(); ++k)
                sides[i].diffusers[k].prepare (rate, diffuserPlaces[i][k].seconds);
            sides[i].line.prepare ((size_t) std::lround (0.75f * rate) + 1);
        }
        tail.prepare (rate);
        moving.prepare (rate, 0.01f);
    }

    void design() override
    {
        wanted = &reverb11ModeFor (mode.getKind());
        if (isStarting())
            enterRoom();
        if (decay.hasChanged())
            setDecay();
        if (tone.hasChanged())
            setTone();
        if (preDelay.hasChanged())
            setDelays (isStarting() ? 0 : (int) (0.01f * getSampleRate()));
        mixed = FxMixLaw<float>::equalPower (mix.get());
    }

    void clearRoom()
    {
        for (auto& side : sides)
        {
            for (auto& diffuser : side.diffusers)
                diffuser.reset();
            side.line.reset();
            side.lowPass.reset();
            side.tilt.reset();
        }
        tail.reset();
    }

    void enterRoom()
    {
        room = wanted;
        const double scale = getReverb11Scale (*room) * getSampleRate();
        for (size_t i = 0; i < 2; ++i)
        {
            auto& side = sides[i];
            for (size_t k = 0; k < side.diffusers.size(); ++k)
            {
                const auto& [seconds, gain] = diffuserPlaces[i][k];
                const double share = 2 * std::clamp (room->diffusion - (k < 2 ? 0 : 0.5), 0.0, 0.5);
                side.diffusers[k].setDelay ((int) (seconds * scale));
                side.diffusers[k].setGain (share * gain);
            }
            designTilt (side.tilt);
        }
        tail.setRoom (*room);
        setDecay();
        setTone();
        setDelays (0);
    }

    void setDecay() { tail.setDecay (*room, room->decaySeconds * getFactor (decay.get())); }

    void setTone()
    {
        const double factor = getFactor (tone.get());
        tail.setBrightness (room->loopHz * factor);
        for (auto& side : sides)
            side.lowPass.design ({ getSampleRate(), FxFirstOrderFilter::lowPass, room->outputHz * factor });
    }

    /** Reflections, the entries to the tail, and what is heard of the sound that just came in. */
    void setDelays (int glideLength)
    {
        const double rate = getSampleRate(), scale = getReverb11Scale (*room), shape = room->shape;
        const double reflectionDelay = 0.001 * (room->reflectionDelayMs + preDelay.get());
        const double tailDelay = 0.001 * (room->tailDelayMs + preDelay.get());
        const double breadth = (room->size - 2) * 6.388889 + 17.8125;
        const double spread = (breadth * room->spread + 28) / breadth * scale;
        for (size_t i = 0; i < 2; ++i)
        {
            auto& side = sides[i];
            for (size_t k = 0; k < 3; ++k)
            {
                const auto& [seconds, gain] = reverb11ReflectionPatterns[room->reflections][3 * i + k];
                side.reflections[k].set ((int) ((room->reflectionScale * seconds + reflectionDelay) * rate),
                                         room->reflectionLevel * gain, glideLength);
            }
            for (size_t k = 0; k < 4; ++k)
            {
                double gain = 0;
                for (const double coefficient : entryGains[k])
                    gain = gain * shape + coefficient;
                side.entries[k].set ((int) ((tailDelay + entryPlaces[i][k] * spread) * rate), 2 * gain, glideLength);
            }
            side.onset.set ((int) ((tailDelay + onsetSeconds[i] * scale) * rate),
                            0.15 * std::max (1 - 4 * shape, 0.0) * room->tailLevel, glideLength);
        }
    }

    void designTilt (FxBiquad& tilt) const
    {
        const double low = std::sqrt (room->tiltLow), middle = std::sqrt (room->tiltMiddle),
                     high = std::sqrt (room->tiltHigh);
        const double shift =
            std::pow (room->tiltLow / room->tiltHigh, std::tanh (std::log (room->tiltMiddle / (low * high))) * 0.25);
        const auto getTangent = [&] (double hz)
        { return std::tan (3.141592653589793 * std::min (shift * hz / getSampleRate(), 0.499)); };
        const double first = getTangent (room->tiltLowHz), second = getTangent (room->tiltHighHz);
        tilt.designAnalog (0.5, { low * first, middle, high / second },
                           { first / low, 1 / middle, 1 / (second * high) });
    }

    void process (float& left, float& right) override
    {
        const float level = moving.advance (room != wanted,
                                            [this]
                                            {
                                                enterRoom();
                                                clearRoom();
                                            });
        float heard[2];
        playRoom (0.5f * level * left, 0.5f * level * right, heard);
        left = mixed.mix (left, level * heard[0]);
        right = mixed.mix (right, level * heard[1]);
    }

    void playRoom (float left, float right, float (&heard)[2])
    {
        sides[0].store (left);
        sides[1].store (right);

        float late[] = { 0, 0 };
        for (size_t i = 0; i < 2; ++i)
        {
            auto& side = sides[i];
            heard[i] = side.onset.read (side.line);
            for (size_t k = 0; k < 3; ++k) // from this side, the other one, and this one again
                heard[i] += side.reflections[k].read (sides[k == 1 ? 1 - i : i].line);
            for (auto& entry : side.entries)
                late[i] += entry.read (side.line);
        }
        tail.process (late[0], late[1]);

        for (size_t i = 0; i < 2; ++i)
        {
            heard[i] = sides[i].tilt.process (sides[i].lowPass.process (heard[i] + late[i]));
            sides[i].line.advance();
        }
    }

    static float holdDelay (float ms) { return std::clamp (ms, 0.0f, 300.0f); }

    FxSetting<float> decay{ *this, "fDecay", 0.5, fxGlide, holdKnob }, tone{ *this, "fTone", 0.5, fxGlide, holdKnob };
    FxSetting<float> preDelay{ *this, "fPreDelay", 20, fxGlide, holdDelay };
    FxSetting<float> mix{ *this, "fMix", 0.3, fxGlide, holdKnob };
    FxSetting<float> mode{ *this, "iMode", 1 }, unusedTails{ *this, "iTails", 0 };

    std::array<Side, 2> sides;
    Reverb11LateNetwork tail;
    FxMutedChange moving; ///< into another room
    const Reverb11Mode *room = reverb11Modes, *wanted = reverb11Modes;
    FxMixLaw<float> mixed;
};

void registerReverb11SESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Reverb11> (registry, "reverb11SESP_circuit",
                                 { "Eleven Reverb", "SESPFXModels", "Eleven Reverb Circuit", "220809" });
}
