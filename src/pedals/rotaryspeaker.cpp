#include "common/glide.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxdelayline.h"
#include "fx/fxlookuptable.h"
#include "fx/fxmixlaw.h"
#include "fx/fxmutedchange.h"

#include <array>

namespace
{
/** How the horn or the drum of a cabinet turns, and what is heard of it. */
struct RotorSound
{
    float fast, slow;            ///< tenths of a turn per second
    float acceleration, braking; ///< seconds
    float doppler;               ///< how far the sound comes and goes: 1 is 3.29 microseconds
    float tremolo;               ///< how much of its level is lost behind the cabinet: 1 is 4 percent
};

struct RotaryCabinetPreset
{
    float level; ///< tenths of a decibel
    RotorSound horn, drum;
};

constexpr RotaryCabinetPreset rotaryCabinetPresets[] = {
    { 49.901424f, { 65, 5, 12.88f, 11.89f, 76.38631f, 20 }, { 65, 5, 12.88f, 11.89f, 63.464767f, 22 } },
    { 49.901424f, { 65, 6, 5.95f, 5.95f, 78.86135f, 20 }, { 61, 5, 20.8f, 25.75f, 70.88992f, 20 } },
    { 49.901424f, { 65, 0, 5.95f, 5.95f, 76.87918f, 20 }, { 61, 0, 20.8f, 25.75f, 70.8884f, 20 } },
    { 49.901424f, { 65, 6, 5.95f, 5.95f, 77.37663f, 20 }, { 62, 5, 12.88f, 11.89f, 67.424545f, 22 } },
    { 23.767815f, { 70, 1, 4.96f, 4.96f, 66, 26 }, { 70, 1, 4.96f, 4.96f, 66, 26 } },
    { 49.901424f, { 65, 6, 5.95f, 5.95f, 76.88071f, 20 }, { 61, 0, 20.8f, 70.3f, 70.88992f, 20 } },
    { 49.901424f, { 61, 5, 31.69f, 100, 71.43468f, 20 }, { 61, 5, 31.69f, 100, 63.464767f, 20 } },
    { 49.901424f, { 70, 22, 8.92f, 8.92f, 100, 28 }, { 70, 22, 8.92f, 8.92f, 100, 27 } },
    { 49.901424f, { 63, 5, 6.94f, 6.94f, 76.87918f, 20 }, { 60, 4, 22.78f, 27.73f, 70.88992f, 20 } },
    { 49.901424f, { 67, 7, 4.96f, 4.96f, 77.3751f, 20 }, { 63, 6, 19.81f, 21.79f, 70.88992f, 20 } },
    { 49.901424f,
      { 65, 6, 5.95f, 5.95f, 76.88071f, 2.3283064e-08f },
      { 61, 5, 20.8f, 25.75f, 70.88992f, 2.3283064e-08f } },
    { 49.8941f, { 65, 6, 5.95f, 5.95f, 77.3751f, 43.56537f }, { 61, 5, 20.8f, 25.75f, 70.88992f, 31.188965f } },
};

/** What the two switches of the pedal choose together. Any higher number stands still like `through`. */
enum Mode
{
    through,
    brake,
    slow,
    fast
};

/** The share of the way that a one-pole smoother goes in a sample. */
float getShare (float radians, float sampleRate) { return 1 - std::exp (-radians / sampleRate); }

/** The horn or the drum. Two taps hear it: one when it points at the listener, the other off the walls. */
class Rotor
{
public:
    static constexpr int deepest = 63; ///< samples that a tap may move to either side

    explicit Rotor (float turningDirection) : direction (turningDirection) {}

    void prepare (float newRate)
    {
        sampleRate = newRate;
        speed = 0;

        std::array<float, 1023> turn;
        for (size_t i = 0; i < turn.size(); ++i)
            turn[i] = 1 + std::sin (6.2831855f * (float) i / (float) (turn.size() - 1));
        swing.build<float> (turn, 0, 1, { .isCentred = false });
    }

    void reset() { turned = 0; }

    /** Another speaker is heard after a few samples; its speed comes in its own time. */
    void take (const RotorSound& newSound, int mode, int samples)
    {
        sound = newSound;
        acceleration = getShare (10 / sound.acceleration, sampleRate);
        braking = getShare (10 / sound.braking, sampleRate);
        setMode (mode, samples);
    }

    void setMode (int mode, int samples = 0)
    {
        const bool stands = mode < brake || mode > fast;
        target = 0.1f * (mode == slow ? sound.slow : mode == fast ? sound.fast : 0);
        if (stands)
        {
            speed = 0;
            depth.jumpTo (0);
            tremolo.jumpTo (0);
            return;
        }
        depth.glideTo (std::min ((float) deepest, std::trunc (sound.doppler * 3.2908e-6f * sampleRate)), samples);
        tremolo.glideTo (0.02f * sound.tremolo, samples);
    }

    void turn()
    {
        speed += (target - speed) * (speed < target ? acceleration : braking);
        turned += double (direction * speed) / sampleRate;
        turned -= std::floor (turned);

        const auto place = (float) turned;
        const float reach = depth.next(), near = swing.evaluate (place), far = place + 0.66796875f;
        nearDelay = reach * near;
        farDelay = reach * swing.evaluate (far > 1 ? far - 1 : far);
        level = 1 - tremolo.next() * near;
    }

    float play (FxDelayLine<float>& line, float x) const
    {
        line.store (x);
        const float y = line.readLinear (nearDelay) + line.readLinear (farDelay) + 0.25f * x;
        line.advance();
        return level * y;
    }

private:
    const float direction;
    RotorSound sound{};
    FxLookupTable<float> swing; ///< 0 to 2 over a turn
    float sampleRate = 44100, acceleration = 1, braking = 1;
    float speed = 0, target = 0; ///< turns per second
    double turned = 0;           ///< where it points, in turns
    glide<float> depth, tremolo;
    float nearDelay = 0, farDelay = 0, level = 1;
};

/** What one channel is made of before it reaches the rotors. */
struct RotaryChannelState
{
    float crossover[2] = {}, throat[3] = {}, horn = 0;
    FxDelayLine<float> hornLine, drumLine;
};
} // namespace

/** An organ's cabinet: the highs come out of a turning horn, the lows out of a drum that turns the other way. Both
    take their time to speed up and to slow down. */
class SESP_Rotary final : public FxTwinCore<float, RotaryChannelState>
{
public:
    SESP_Rotary()
    {
        declareParameter ("iSpeedList_0", "Thru");
        declareParameter ("iSpeedList_1", "Brake");
    }

    void reset() override
    {
        for (auto& side : sides)
        {
            std::fill_n (side.crossover, 2, 0.0f);
            std::fill_n (side.throat, 3, 0.0f);
            side.horn = 0;
            side.hornLine.reset();
            side.drumLine.reset();
        }
        horn.reset();
        drum.reset();
        changeover.reset();
    }

    /** What the two ends of the speed switch mean now. */
    bool getReadoutText (const juce::String& name, juce::String& text) override
    {
        const bool isFirst = name.equalsIgnoreCase ("iSpeedList_0");
        if (!isFirst && !name.equalsIgnoreCase ("iSpeedList_1"))
            return false;
        if (move.getStored() != 0)
            text = isFirst ? "Slow" : "Fast";
        else
            text = isFirst ? "Thru" : "Brake";
        return true;
    }

private:
    void prepare() override
    {
        const float rate = getSampleRate();
        for (auto& side : sides)
            for (auto* line : { &side.hornLine, &side.drumLine })
                line->prepare (2 * Rotor::deepest + 2);
        horn.prepare (rate);
        drum.prepare (rate);
        changeover.prepare (rate, 0.0125f);
        split = getShare (5026.5483f, rate);
        resonance = getShare (7694.348f, rate);
        brightness = getShare (21991.148f, rate);
    }

    void design() override
    {
        wanted = (speedKind.isOn() ? 1 : 0) + (move.isOn() ? slow : through);
        if (cabinet.hasChanged())
        {
            const auto choice = (size_t) cabinet.getKind();
            const auto& sound = rotaryCabinetPresets[choice < std::size (rotaryCabinetPresets) ? choice : 0];
            const int samples = isStarting() ? 0 : (int) (0.02f * getSampleRate());
            mode = wanted;
            horn.take (sound.horn, mode, samples);
            drum.take (sound.drum, mode, samples);
            inputGain.glideTo (std::pow (10.0f, 0.005f * sound.level), samples);
        }
        mixed = FxMixLaw<float>::equalPower (mix.get());
        setLevels();
    }

    void setMode (int newMode)
    {
        mode = newMode;
        horn.setMode (mode);
        drum.setMode (mode);
        setLevels();
    }

    void setLevels()
    {
        const float b = -0.5f - 0.005f * balance.get();
        hornLevel = mode == through ? -0.25f * b : b;
        drumLevel = mode == through ? 0.5f * (b + 1) : b + 1;
    }

    void advance() override
    {
        // Rotors change their speed in their own time, but to stop them dead is a jump.
        if (mode != wanted && mode != through && wanted != through && !changeover.isFading())
            setMode (wanted);
        level = changeover.advance (mode != wanted, [this] { setMode (wanted); });
        horn.turn();
        drum.turn();
        drive = inputGain.next();
    }

    float process (float x, RotaryChannelState& side) override
    {
        const float driven = drive * x;
        auto& [low, bass] = side.crossover;
        low += (driven - low) * split;
        bass += (low - bass) * split;

        auto& [first, second, third] = side.throat;
        const float treble = driven - bass + 3.1547868f * third;
        first -= (first + treble) * resonance;
        second += (first - second) * resonance;
        third += (second - third) * resonance;
        side.horn += (treble - side.horn) * brightness;

        const float y = hornLevel * horn.play (side.hornLine, -side.horn) + drumLevel * drum.play (side.drumLine, bass);
        return mixed.mix (x, level * y);
    }

    FxSetting<float> balance{ *this, "fBalance", 0, 0.425 }, mix{ *this, "fMix", 1, 0.425 };
    FxSetting<float> cabinet{ *this, "iCabinet", 1 }, speedKind{ *this, "iSpeedKind", 0 }, move{ *this, "iMove", 1 };

    Rotor horn{ -1 }, drum{ 1 };
    FxMutedChange changeover;
    int mode = slow, wanted = slow;
    float split = 1, resonance = 1, brightness = 1;
    glide<float> inputGain;
    float drive = 1, hornLevel = 0, drumLevel = 0, level = 1;
    FxMixLaw<float> mixed;
};

void registerRotarySESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Rotary> (registry, "rotary_SESP_circuit",
                               { "Rotary Speaker", "SESPFXModels", "Rotary Speaker Circuit", "220623" });
}
