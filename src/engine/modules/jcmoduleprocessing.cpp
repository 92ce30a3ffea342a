#include "circuit/preparation.h"
#include "common/numbers.h"
#include "engine/modules/enginelocks.h"
#include "engine/modules/jcmodule.h"

namespace
{
/** -110 dB: below it, in and out, a module's circuits rest. */
constexpr float silenceThreshold = 3.0269694e-6f;

/** A damaged preset may ask for any gain. Held at 60 dB above full scale, the echoes and filters of the next module
    forget it as soon as the gain is put right. */
constexpr float loudest = 1000.0f;

/** For how long a module plays on after a change, however quiet it is: what glides to a new setting gets there before
    the next note. */
constexpr float awakeSeconds = 0.1f;

void makePlayable (float* samples, int count)
{
    for (int i = 0; i < count; ++i)
        samples[i] = std::clamp (withoutDenormals (samples[i]), -loudest, loudest);
}
} // namespace

// Preparing

ResampleMode jcModule::chooseResampleMode (bool upsamplesAtAnyRate) const
{
    // Side buffers come at the engine's rate.
    if (getInputCount() > 1)
        return ResampleMode::none;

    const float rate = getSampleRate();
    if (resamplePreference == 1 && (upsamplesAtAnyRate || rate < 88000.0f))
        return ResampleMode::twice;
    if (resamplePreference == 2 && rate > 23000.0f)
        return ResampleMode::half;
    return ResampleMode::none;
}

/** Silences the engine, unless the module doesn't play yet: then the sound goes on while its circuits are analysed. */
jcModule::Preparation::Preparation (jcModule& module) : analysis (module.engine.getLocks().analysis)
{
    if (!module.setAside && module.getIndexInSubChain() >= 0)
        operation.emplace (module.engine.getLocks(), EngineOperation::Extent::settings);
}

void jcModule::prepare (bool rebuildAtRate, bool initialise)
{
    const Preparation quiet (*this);

    prepareInPhases (circuits);
    if (getSampleRate() <= 0.0f) // the rest follows as soon as the engine knows it
        return;

    resampler.setMode (chooseResampleMode (engine.getQualityModeIgnoreSR()));

    if (rebuildAtRate)
    {
        for (auto& circuit : circuits)
            circuit->preparePhase = 4;
        const double internalRate = resampler.getInternalRate (getSampleRate());
        for (auto& circuit : circuits)
        {
            if (circuit->usesTempo)
                circuit->declareParameter ("fTempo", (double) tempo, true);
            circuit->sampleRate = circuit->oversampled ? internalRate * 2.0 : internalRate;
            circuit->applyParameters();
            circuit->designResamplingFilters();
        }
    }

    if (initialise)
    {
        for (auto& circuit : circuits)
            initialiseCircuit (*circuit);
        startSilent();
    }

    order.fetchRoutines();
    needsRebuild = true;
    rebuildOrderWhenNeeded();
}

/** Brings it to rest where its parameters stand. */
void jcModule::initialiseCircuit (II_circuit& circuit)
{
    for (int pin = 0; pin < II_circuit::numPins; ++pin)
        circuit.getOutputPin (pin).sample = {}; // what goes around in the module
    circuit.reset();
    circuit.initFromParameters();
    if (circuit.needsParameterReapply())
        circuit.reapplyStoredParameters();
}

void jcModule::reprepare()
{
    const Preparation quiet (*this);
    prepare (true, true);

    envelopeDecay = (float) std::pow (0.5, 10.0 / std::max (getSampleRate(), 1.0f));
    refresher.isDue = true;
}

void jcModule::startSilent()
{
    resampler.reset();
    inputEnvelope = outputEnvelope = 0.0f;
    isRinging = false;
    echoLeft = 0;
}

void jcModule::restart()
{
    // No block plays the module, but whoever turns its knobs goes on. One circuit at a time keeps blocks from waiting.
    const juce::ScopedLock analysis (engine.getLocks().analysis);
    for (auto& circuit : circuits)
    {
        if (getSampleRate() > 0.0f)
            circuit->applyParameters(); // some hold a sound there
        const juce::ScopedLock audio (engine.getLocks().audio);
        circuit->designResamplingFilters();
        initialiseCircuit (*circuit);
    }
    const juce::ScopedLock audio (engine.getLocks().audio);
    startSilent();
    needsRebuild = true; // switches have taken their places without a fade
}

// Playing

bool jcModule::isActive (bool outputActActive) const
{
    return !(outputActActive && disableWhenOutputAct) && isEnabled();
}

void jcModule::processBlock (stereobuffer& block, stereobuffer* side1, stereobuffer* side2, stereobuffer* side3,
                             stereobuffer* side4, int sampleCount, int channelCount, bool keepRunning)
{
    rebuildOrderWhenNeeded();
    if (brokenFlag || order.getRoutines().empty() || sampleCount <= 0)
        return;

    const bool mono = channelCount == 1;
    const auto silence = [&]
    {
        block.left.fill (0.0f, 0, sampleCount);
        if (!mono)
            block.right.fill (0.0f, 0, sampleCount);
    };

    if (isLost)
        return silence();

    if (wakeFlag.exchange (false))
        awakeLeft = (int) (awakeSeconds * getSampleRate());
    const bool isAwake = awakeLeft > 0;
    awakeLeft = std::max (awakeLeft - sampleCount, 0);
    trackEnvelope (block, sampleCount, channelCount, inputEnvelope);
    if (!isQuiet())
        isRinging = true;
    else
        echoLeft = std::exchange (isRinging, false) ? getEchoLength() : std::max (echoLeft - sampleCount, 0);
    if (!isAwake && !keepRunning && side1 == nullptr && isSilent())
        return silence();

    const ModuleResampler::Channels host{ block.left.data(), mono ? nullptr : block.right.data() };
    auto internal = host;
    const int internalCount = resampler.resampleBlockIn (internal, sampleCount, channelCount);

    bindBuffers (internal, { side1, side2, side3, side4 }, mono);
    order.run (mono, internalCount);

    resampler.resampleBlockOut (internal, host, internalCount, sampleCount, channelCount);

    trackEnvelope (block, sampleCount, channelCount, outputEnvelope);
    if (!std::isfinite (outputEnvelope + block.left[sampleCount - 1] + (mono ? 0.0f : block.right[sampleCount - 1])))
    {
        // "Not a number" stays in every filter, and goes around in the loop of a power stage for good.
        isLost = true;
        engine.requestSwitchNews();
        return silence();
    }
    if (isAwake && side1 == nullptr && isSilent())
        silence();

    makePlayable (host[0], sampleCount);
    if (!mono)
        makePlayable (host[1], sampleCount);
}

void jcModule::rebuildOrderWhenNeeded()
{
    if (!needsRebuild.exchange (false))
        return;
    order.rebuildProcessingOrder();
    refresher.isDue = true;
}

void jcModule::requestRewire (II_circuit& changedSwitch)
{
    changedSwitch.sourceChanged = true;
    needsRebuild = true;
    engine.requestSwitchNews();
}

double jcModule::getFadeSeconds() const
{
    double longest = 0;
    for (const auto& circuit : circuits)
        longest = std::max (longest, circuit->getFadeSeconds());
    return longest;
}

void jcModule::deliverSwitchNews()
{
    if (isLost)
    {
        restart();
        isLost = false;
    }
    for (auto& circuit : circuits)
        if (circuit->sourceChanged.exchange (false))
            circuit->sendMetaDownstream ("outz");
}

void jcModule::setTempo (float newTempo)
{
    if (std::exchange (tempo, newTempo) == newTempo)
        return;
    for (auto& circuit : circuits)
        if (circuit->usesTempo && circuit->sampleRate > 0 && circuit->setMappedParameter ("TEMPO", (double) tempo))
            needsRebuild = true;
}

/** Every input and output gets its place in this block, or none: one that kept its last place would run into memory
   that is long gone. */
void jcModule::bindBuffers (const ModuleResampler::Channels& block, std::initializer_list<stereobuffer*> sides,
                            bool mono)
{
    const auto bind = [mono] (II_circuit& circuit, stereobuffer* side)
    {
        circuit.setSampleBuffers (side == nullptr ? nullptr : side->left.data(),
                                  side == nullptr || mono ? nullptr : side->right.data());
    };

    const auto& inputs = order.getInputs();
    inputs.back()->setSampleBuffers (block[0], block[1]);
    for (size_t i = 1; i < inputs.size(); ++i)
        bind (*inputs[inputs.size() - 1 - i], sides.begin()[i - 1]);

    const auto& outputs = order.getOutputs();
    outputs.front()->setSampleBuffers (block[0], block[1]);
    for (size_t i = 1; i < outputs.size(); ++i)
        bind (*outputs[i], i == 1 ? *sides.begin() : nullptr);
}

void jcModule::trackEnvelope (const stereobuffer& block, int count, int channelCount, float& envelope) const
{
    const float* left = block.left.data();
    const float* right = channelCount == 1 ? left : block.right.data();
    float level = envelope;
    for (int i = 0; i < count; ++i)
    {
        const float peak = std::max (std::abs (left[i]), std::abs (right[i]));
        level = peak > level ? peak : (1.0f - envelopeDecay) * peak + envelopeDecay * level;
    }
    envelope = level < 1e-9f ? 0.0f : level; // a coarser step would hold it above the threshold in short blocks
}

bool jcModule::isQuiet() const { return silenceThreshold > inputEnvelope && silenceThreshold > outputEnvelope; }

bool jcModule::isSilent() const { return isQuiet() && !isRinging && echoLeft == 0; }

/** What repeats itself may do so for longer than anybody can tell from its knobs; this covers all but the endless. */
double jcModule::getTailSeconds() const
{
    constexpr double tailOfEchoes = 15.0, tailOfOthers = 1.0;
    const bool hasEcho = std::any_of (circuits.begin(), circuits.end(),
                                      [] (const auto& circuit) { return circuit->getEchoSeconds() > 0; });
    return !isEnabled() ? 0.0 : hasEcho ? tailOfEchoes : tailOfOthers;
}

/** One echo may follow another. Some never end: half a day is enough. */
int jcModule::getEchoLength() const
{
    double seconds = 0;
    for (const auto& circuit : circuits)
        seconds += circuit->getEchoSeconds();
    return (int) std::min (seconds * getSampleRate(), 2e9);
}

void jcModule::refreshProcessRoutine (II_circuit& circuit) { order.refresh (circuit); }

// Measuring

void jcModule::setTestSignal (int circuitIndex, int outputIndex, double amplitude, int length, double startHz,
                              double rate)
{
    for (size_t i = 0; i < circuits.size(); ++i)
    {
        const bool isChosen = (int) i == circuitIndex;
        circuits[i]->setTestOutput (isChosen ? outputIndex : -1);
        for (int k = 0; k < II_circuit::numPins && circuits[i]->getOutputNetName (k).isNotEmpty(); ++k)
            if (isChosen && k == outputIndex)
                circuits[i]->configureTestSweep (k, amplitude, length, startHz, rate);
            else
                circuits[i]->configureTestSweep (k, 0, 0, 0, 0);
    }
}

void jcModule::setTestSetting (int circuitIndex, int outputIndex, std::span<const double> samples, double amplitude)
{
    setTestSignal (circuitIndex, outputIndex, 0, 0, 0, 0);
    if (juce::isPositiveAndBelow (circuitIndex, (int) circuits.size()) &&
        juce::isPositiveAndBelow (outputIndex, II_circuit::numPins))
        circuits[(size_t) circuitIndex]->configureTestBuffer (outputIndex, samples, amplitude);
}

void jcModule::addProbe (int circuitIndex, int outputIndex, measurementProbe& probe)
{
    probes.push_back ({ &probe, circuits[(size_t) circuitIndex].get(), outputIndex, false });
}

void jcModule::clearProbes() { probes.clear(); }

void jcModule::runTestMeasurement (int sampleCount, bool useStoredBuffer)
{
    if (!order.isComplete())
        return;
    order.fetchRoutines();
    order.rebuildProcessingOrder();
    const auto& routines = order.getRoutines();

    for (auto& probe : probes)
        probe.isActive = std::any_of (routines.begin(), routines.end(),
                                      [&] (auto& entry) { return entry.circuit == probe.circuit; });

    alignedbuffer<float> testBuffer (sampleCount);
    bindBuffers ({ testBuffer.data(), nullptr }, { nullptr, nullptr, nullptr, nullptr }, true);

    for (int i = 0; i < sampleCount; ++i)
    {
        for (auto entry = routines.rbegin(); entry != routines.rend(); ++entry)
            if (useStoredBuffer)
                entry->circuit->processWithTestBuffer();
            else
                entry->circuit->processWithTestSweep();

        for (auto& probe : probes)
            if (probe.isActive)
                probe.probe->add (probe.circuit->getOutputPin (probe.outputIndex).sample.left);
    }
}
