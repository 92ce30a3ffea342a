/*
 * Runs one simulated amplifier a sample at a time and registers the forty types of it, which
 * differ by the model record that their name leads to. A parameter comes in by name and goes
 * either to a table of values by knob and channel or straight to the engine, the tremolo or the
 * springs. The engine holds the values of one channel; loadChannel copies them from the table and
 * picks the model. A sample then passes the engine, the gain of the channel, in some models a
 * shelf, the springs unless they rest, and the master.
 */
#include "amps/vexmooramp.h"

#include "common/notelengths.h"
#include "fx/fxcorecircuit.h"

namespace
{
struct VexmoorType
{
    const char *typeName, *keywords, *description, *dateCode;
    int modelNumber;
};

// Each modelNumber needs a record, since findModel dereferences what findVexmoorModel returns.
// Rows may share a number: vexmoor_model02 and vexmoor_model38 both have 11 and so get the same
// knobs and levels.
constexpr std::array<VexmoorType, 40> types{ {
    { "vexmoor_model01", "Model 01 Amp", "Model01-Ckt", "211121", 10 },
    { "vexmoor_model02", "Model 02 Amp", "Model02-Ckt", "211122", 11 },
    { "vexmoor_model03", "Model 03 Amp", "Model03-Ckt", "211122", 12 },
    { "vexmoor_model04", "Model 04 Amp", "Model04-Ckt", "211122", 30 },
    { "vexmoor_model05", "Model 05 Amp", "Model05-Ckt", "211123", 18 },
    { "vexmoor_model06", "Model 06 Amp", "Model06-Ckt", "211123", 26 },
    { "vexmoor_model07", "Model 07 Amp", "Model07-Ckt", "211123", 29 },
    { "vexmoor_model08", "Model 08 Amp", "Model08-Ckt", "211123", 0 },
    { "vexmoor_model09", "Model 09 Amp", "Model09-Ckt", "211123", 33 },
    { "vexmoor_model10", "Model 10 Amp", "Model10-Ckt", "211123", 1 },
    { "vexmoor_model11", "Model 11 Amp", "Model11-Ckt", "211123", 14 },
    { "vexmoor_model12", "Model 12 Amp", "Model12-Ckt", "211123", 39 },
    { "vexmoor_model13", "Model 13 Amp", "Model13-Ckt", "211128", 2 },
    { "vexmoor_model14", "Model 14 Amp", "Model14-Ckt", "211128", 3 },
    { "vexmoor_model15", "Model 15 Amp", "Model15-Ckt", "211128", 4 },
    { "vexmoor_model16", "Model 16 Amp", "Model16-Ckt", "211128", 5 },
    { "vexmoor_model17", "Model 17 Amp", "Model17-Ckt", "211128", 6 },
    { "vexmoor_model18", "Model 18 Amp", "Model18-Ckt", "211128", 34 },
    { "vexmoor_model19", "Model 19 Amp", "Model19-Ckt", "211128", 35 },
    { "vexmoor_model20", "Model 20 Amp", "Model20-Ckt", "211129", 9 },
    { "vexmoor_model21", "Model 21 Amp", "Model21-Ckt", "211129", 28 },
    { "vexmoor_model22", "Model 22 Amp", "Model22-Ckt", "211129", 7 },
    { "vexmoor_model23", "Model 23 Amp", "Model23-Ckt", "211129", 8 },
    { "vexmoor_model24", "Model 24 Amp", "Model24-Ckt", "211129", 31 },
    { "vexmoor_model25", "Model 25 Amp", "Model25-Ckt", "211129", 36 },
    { "vexmoor_model26", "Model 26 Amp", "Model26-Ckt", "211130", 13 },
    { "vexmoor_model27", "Model 27 Amp", "Model27-Ckt", "211130", 32 },
    { "vexmoor_model28", "Model 28 Amp", "Model28-Ckt", "211130", 25 },
    { "vexmoor_model29", "Model 29 Amp", "Model29-Ckt", "211130", 27 },
    { "vexmoor_model30", "Model 30 Amp", "Model30-Ckt", "211130", 37 },
    { "vexmoor_model31", "Model 31 Amp", "Model31-Ckt", "211201", 15 },
    { "vexmoor_model32", "vexmoor_model32 Amp", "vexmoor_model32-Ckt", "211201", 19 },
    { "vexmoor_model33", "Model 33 Amp", "Model33-Ckt", "211130", 21 },
    { "vexmoor_model34", "Model 34 Amp", "Model34-Ckt", "211201", 22 },
    { "vexmoor_model35", "Model 35 Amp", "Model35-Ckt", "211130", 41 },
    { "vexmoor_model36", "Model 36 Amp", "Model36-Ckt", "211130", 44 },
    { "vexmoor_model37", "Model 37 Amp", "Model37-Ckt", "211130", 46 },
    { "vexmoor_model38", "Model 38 Amp", "Model38-Ckt", "220228", 11 },
    { "vexmoor_model39", "Model 39 Amp", "Model39-Ckt", "221104", 39 },
    { "vexmoor_model40", "Model 40 Amp", "Model40-Ckt", "221104", 25 },
} };

// The name has to be in the table, which only debug builds check. The amplifier keeps the
// reference for life; it stays valid because the records are in a static list.
const VexmoorModelRecord& findModel (const juce::String& typeName)
{
    const auto type = std::find_if (types.begin(), types.end(), [&] (const auto& t) { return typeName == t.typeName; });
    jassert (type != types.end());
    return *findVexmoorModel (type->modelNumber);
}

using Engine = CAmpSimAlgorithmProcess;

/** What the engine has for the knobs of a channel, in their order. */
constexpr std::array<AmpEngineKnob, ampChannelKnobCount> engineKnobs{ {
    { AmpControl::gain1, &Engine::gain1, nullptr },
    { AmpControl::gain2, &Engine::gain2, nullptr },
    { AmpControl::master, &Engine::master, nullptr },
    { AmpControl::presence, &Engine::presence, nullptr },
    { AmpControl::treble, &Engine::treble, nullptr },
    { AmpControl::middle, &Engine::middle, nullptr },
    { AmpControl::bass, &Engine::bass, nullptr },
    { AmpControl::midFrequency, &Engine::midFrequency, nullptr },
    { AmpControl::resonance, &Engine::resonance, nullptr },
    { AmpControl::bright, nullptr, &Engine::bright },
    { AmpControl::bottom, nullptr, &Engine::bottom },
    { AmpControl::midBoost, nullptr, &Engine::midBoost },
} };
} // namespace

template <typename T>
VexmoorAmp<T>::VexmoorAmp (const juce::String& typeName) : model (findModel (typeName))
{
    // All channel knobs get start values for all four channels, also those the model lacks,
    // because loadChannel hands every one to the engine.
    for (const auto& parameter : getAmpParameters())
        if ((int) parameter.knob < ampChannelKnobCount)
            values[(size_t) parameter.knob][(size_t) parameter.channel] = parameter.start;
    for (const auto& parameter : model.getParameters())
        this->declareParameter (parameter.name, parameter.start);

    // The same numbers as the start values in the parameter table, so that engine and springs
    // agree with the declared parameters from the beginning.
    engine.inputGain = 0.5;
    engine.tremoloDepth = tremoloDepth;
    engine.tremoloRate = tremoloSpeed;
    reverb.setParameter ("fDampingFreq", 8000);
    reverb.setParameter ("fWidth", T (0.5));
    reverb.setParameter ("fDryWet", 0);
}

template <typename T>
void VexmoorAmp<T>::prepare()
{
    const auto rate = this->getSampleRate();
    timing = makeSmootherTiming (rate, 1, T (fxGlide));
    channelChange.prepare ((float) rate, 0.01f);
    reverb.setSampleRate (rate);
    // Blocks of one sample, as processSample calls processBlock for each.
    engine.prepare ((int) rate, 1);
    loadChannel();
    wasHeard = false;
}

/** After a preparation everything is where the player left it, with no way to go. */
template <typename T>
void VexmoorAmp<T>::design()
{
    engine.updateControls();
    channelChange.reset();
    master.jumpTo (master.getTarget());
    resonance.jumpTo (resonance.getTarget());
    // Comes last, since it reads the resonance that has just jumped.
    designShelf();
}

template <typename T>
void VexmoorAmp<T>::reset()
{
    engine.reset();
    reverb.reset();
    shelf.clearHistory();
}

template <typename T>
T VexmoorAmp<T>::processSample (T x)
{
    this->followControls();
    wasHeard = true;
    // The engine starts anew with another channel. Nobody should hear that, and it shouldn't hear a note that begins in
    // the middle. The springs go on.
    T level = 1;
    // The second condition keeps the fade going once loadChannel has made both channels equal, so
    // that the sound comes back.
    if (channel != wantedChannel || channelChange.isFading())
    {
        level = channelChange.advance (channel != wantedChannel,
                                       [this]
                                       {
                                           // The master jumps to the value of the new channel, for
                                           // a glide would be heard as the sound returns.
                                           loadChannel();
                                           engine.reset();
                                           engine.updateControls();
                                           master.jumpTo (master.getTarget());
                                       });
        // Rounds the fade at both ends: 0, 0.5 and 1 stay, 0.25 becomes 0.25 * 0.25 * 2.5 = 0.156.
        // It is applied before the engine and behind it.
        level *= level * (3 - 2 * level);
    }

    constexpr float loudest = 1000; // what is louder, or no number, would stay in the feedback of the tubes
    float sample = (float) level * withinLimits ((float) x, -loudest, loudest);
    engine.processBlock (&sample, &sample);
    // Read after a possible change, so the gain fits the model that plays: the third channel of
    // model 11 gets 0.95 * 6.1 = 5.795.
    x = sample * level * T (0.95 * model.channelLevels[(size_t) channel]);
    if (model.resonatesBehindEngine)
    {
        if (resonance.isMoving())
        {
            resonance.tick (timing);
            designShelf();
        }
        x = shelf.process (x);
    }
    // With a mix above 0 the counter stands still and the springs go on. At 0 they run until it is
    // used up and are then cleared, so that no old tail comes back later.
    if (samplesToReverbRest > 0)
    {
        x = reverb.processSample (x);
        if (reverbMix <= 0 && --samplesToReverbRest == 0)
            reverb.reset();
    }
    if (master.isMoving())
        master.tick (timing);

    // Rises fast at first: a master of 0 is silent, 0.25 gives 1 - 0.75 * 0.75 = 0.4375, 0.5 gives
    // 0.75 and 1 gives 1.
    const T down = 1 - master.get();
    return x * (1 - down * down);
}

template <typename T>
void VexmoorAmp<T>::loadChannel()
{
    channel = wantedChannel;
    // A model without a channel knob may still stand in a group. Without this check
    // findModelOfChannel (10, 0) would turn model 10 into 11.
    engine.modelNumber =
        model.has (AmpKnob::channel) ? findModelOfChannel (model.modelNumber, channel) : model.modelNumber;
    for (size_t knob = 0; knob < engineKnobs.size(); ++knob)
        store (engineKnobs[knob], values[knob][(size_t) channel]);
    master.aimAt (T (values[(size_t) AmpKnob::master][(size_t) channel]));
    // Called once all values are in place, so that no control is worked out from a mixture of two
    // channels.
    for (const auto control : { AmpControl::modelSelect, AmpControl::inputGain, AmpControl::gain1,
                                AmpControl::midFrequency, AmpControl::tremoloOn, AmpControl::outputLevel })
        engine.setControl (control);
}

// Knobs

template <typename T>
void VexmoorAmp<T>::setParameter (const juce::String& name, T value)
{
    // Covers the parameters of all amplifiers, not just those declared here. The name carries the
    // channel: fGain1_ch2 is gain1 of channel 2.
    const auto& all = getAmpParameters();
    const auto found =
        std::find_if (all.begin(), all.end(), [&] (const auto& p) { return p.name.equalsIgnoreCase (name); });
    // A NaN would pass std::clamp unchanged, so it has to stop here.
    if (found == all.end() || !std::isfinite (value))
        return;
    if ((int) found->knob < ampChannelKnobCount)
        setChannelValue (found->knob, found->channel, value);
    else
        setCommonValue (found->knob, value);
}

template <typename T>
void VexmoorAmp<T>::setChannelValue (AmpKnob knob, int changedChannel, double value)
{
    value = std::clamp (value, 0.0, knob == AmpKnob::midFrequency ? 20000.0 : 1.0);
    auto& list = values[(size_t) knob];
    if (list[(size_t) changedChannel] == value)
        return;

    list[(size_t) changedChannel] = value;
    // Channels without a knob of their own follow the first. In model 18 a gain1 of 0.7 for
    // channel 0 goes to channels 1 and 3 too, while channel 2 has its own and keeps it.
    if (changedChannel == 0 || !model.hasOwn (knob, changedChannel))
        for (int other = 1; other < ampChannelCount; ++other)
            if (!model.hasOwn (knob, other))
                list[(size_t) other] = value;

    // The engine only gets what the playing channel has; a value for another one waits in the
    // table until loadChannel.
    const double current = list[(size_t) channel];
    if (knob == AmpKnob::master)
        master.aimAt (T (current));
    if (knob == AmpKnob::resonance)
        resonance.aimAt (T (value));
    if (store (engineKnobs[(size_t) knob], current))
        engine.setControl (engineKnobs[(size_t) knob].control);
}

/** True when that changed something. */
template <typename T>
bool VexmoorAmp<T>::store (const AmpEngineKnob& knob, double value)
{
    if (knob.isOn != nullptr)
        return std::exchange (engine.*knob.isOn, value != 0) != (value != 0);
    return std::exchange (engine.*knob.value, value) != value;
}

template <typename T>
void VexmoorAmp<T>::setCommonValue (AmpKnob knob, double value)
{
    switch (knob)
    {
        case AmpKnob::inputGain:
            engine.inputGain = value;
            return engine.setControl (AmpControl::inputGain);
        case AmpKnob::channel:
            if (!model.has (AmpKnob::channel))
                return;
            // Cuts off the fraction and stays within the four channels: 2.7 gives 2, and 7 gives
            // 3.
            wantedChannel = (int) std::clamp (value, 0.0, ampChannelCount - 1.0);
            // Before the first sample there is nothing to fade out. Later processSample makes the
            // change.
            if (!wasHeard)
                loadChannel();
            return;
        case AmpKnob::reverb:
            if (!hasReverb)
                return;
            if (samplesToReverbRest == 0 && wasHeard)
                reverb.wake();
            reverbMix = value;
            // Each move of the knob starts the count anew, which leaves the springs two glide
            // times after the mix has gone to 0.
            samplesToReverbRest = (int) (2 * fxGlide * this->getSampleRate());
            return reverb.setParameter ("fDryWet", T (0.6 * value));
        case AmpKnob::reverbDecay:
            return reverb.setParameter ("fDecay", T (value));
        case AmpKnob::reverbDamping:
            return reverb.setParameter ("fDampingFreq", T (value));
        case AmpKnob::tremoloDepth:
            engine.tremoloDepth = tremoloDepth = std::clamp (value, 0.0, 1.0);
            return engine.setControl (AmpControl::tremoloDepth);
        case AmpKnob::tremoloOn:
            // Has to be set before setTremoloRate, which reads it for the clock.
            engine.tremoloOn = value != 0;
            engine.setControl (AmpControl::tremoloOn);
            engine.tremoloDepth = tremoloDepth; // off makes it 0
            engine.setControl (AmpControl::tremoloDepth);
            return setTremoloRate();
        case AmpKnob::tremoloSpeed:
            tremoloSpeed = value;
            return setTremoloRate();
        case AmpKnob::tremoloSync:
            tremoloSynced = value != 0;
            return setTremoloRate();
        case AmpKnob::tremoloNote:
            // An index from 0 to 16 without its fraction; a negative value gives 16 too.
            tremoloNote = value >= 0 ? (int) std::min (value, 16.0) : 16;
            return setTremoloRate();
        case AmpKnob::tempo:
            tempo = value;
            return setTremoloRate();
        default:
            return; // the level is set for good
    }
}

template <typename T>
void VexmoorAmp<T>::setTremoloRate()
{
    constexpr double slowest = 0.25, fastest = 20;
    // A tempo of 120 is 2 beats per second, so a note of half a beat gives a rate of 4. Without a
    // tempo above 0 it is the slowest rate.
    const double inTime = tempo > 0 ? tempo / 60 / notelengths::inBeats (tremoloNote) : slowest;
    engine.tremoloRate = std::clamp (tremoloSynced ? inTime : tremoloSpeed, slowest, fastest);
    engine.setControl (AmpControl::tremoloRate);
    // Off wins over sync, so swingsInTime is true only while the tremolo is on.
    tremoloClock = !engine.tremoloOn ? 0 : tremoloSynced ? 2 : 1;
}

template <typename T>
void VexmoorAmp<T>::designShelf()
{
    shelf.designCoefficients (this->getSampleRate(),
                              { crvRD::FilterKind::lowShelf1, 180, 0.707, 10.0 * resonance.get() });
}

template <typename T>
bool VexmoorAmp<T>::getReadoutValue (const juce::String& name, T& value)
{
    if (name == "iTremoloClock")
        value = T (tremoloClock);
    else if (name == "fCRVOutputLevelTweak")
        value = T (model.channelLevels[(size_t) channel]);
    else
        return false;
    return true;
}

void registerVexmoorAmpModels (circuitTypeRegistry& registry)
{
    // The constructor looks for its row by name, so the names registered here have to be those of
    // the table.
    for (const auto& type : types)
        addFxCircuit<VexmoorAmp> (registry, type.typeName,
                                  { type.keywords, "VexmoorAmpModels", type.description, type.dateCode });
}

// The header declares these two as extern, so their members are generated here. Another T would
// find no definitions.
template class VexmoorAmp<float>;
template class VexmoorAmp<double>;
