// The small-signal behaviour of a stage: the filters between its nodes, and what some kinds of stages add to them.

#include "common/soundpause.h"
#include "spice/componentcodes.h"
#include "spice/simulator/simulatorentry.h"
#include "spice/spicecircuit.h"

namespace
{
constexpr int attempts = 10; // with component values moved a little further each time
constexpr int rampSamples = 1024;
constexpr double switchFade = 0.016; // seconds; the new sound is as loud as the old one after three quarters of it

/** Each path, the member that plays it and the word that selects it. In the order in which they are installed. */
template <typename T>
struct PathFilter
{
    TransferPath path;
    typename StageSignalPath<T>::PathFilter StageSignalPath<T>::*filter;
    const char* word;
};

template <typename T>
constexpr std::array<PathFilter<T>, numTransferPaths> pathFilters{
    { { TransferPath::InA_OutA, &StageSignalPath<T>::pathInA_OutA, "InA" },
      { TransferPath::InA_OutB, &StageSignalPath<T>::pathInA_OutB, "InA" },
      { TransferPath::OutA_OutC, &StageSignalPath<T>::pathOutA_OutC, "OutA" },
      { TransferPath::OutB_OutD, &StageSignalPath<T>::pathOutB_OutD, "OutB" },
      { TransferPath::InA_DcIn, &StageSignalPath<T>::pathInA_DcIn, "dcinput" },
      { TransferPath::DcIn_DcOut, &StageSignalPath<T>::pathDcIn_DcOut, "dcoutput" },
      { TransferPath::OutA_OutE, &StageSignalPath<T>::pathOutA_OutE, "OutE" },
      { TransferPath::InB_OutA, &StageSignalPath<T>::pathInB_OutA, "InB" },
      { TransferPath::InB_OutB, &StageSignalPath<T>::pathInB_OutB, "InB" },
      { TransferPath::OutB_OutE, &StageSignalPath<T>::pathOutB_OutE, "OutE" } }
};

/** What only leaks through an op-amp with finite gain, -160 dB and less, is silence. */
bool isAudible (const ComplexList& responses)
{
    return std::any_of (responses.begin(), responses.end(), [] (auto response) { return std::abs (response) > 1e-8; });
}

/** How much of a speaker's impedance, in decibels, the negative feedback can bear: all of an ordinary one, and the less
    the steeper it is. */
template <typename T>
double findBearableShare (const std::array<genfilter<T>, 4>& speaker, double sampleRate)
{
    double share = 1;
    for (double hz = 20; hz < sampleRate / 2; hz *= 1.03)
    {
        const auto back = std::polar (1.0, -juce::MathConstants<double>::twoPi * hz / sampleRate);
        double gain = 1;
        for (const auto& filter : speaker)
        {
            const auto& c = filter.coefficients();
            gain *= std::abs ((double (c.b0) + back * (double (c.b1) + back * double (c.b2))) /
                              (1.0 + back * (double (c.a1) + back * double (c.a2))));
        }
        const double most = hz < 500 ? 10 : 3 + 3 * std::min (1.0, hz / 8000); // dB of an ordinary one
        share = std::min (share, std::pow (most / std::max (most, 20 * std::log10 (gain)), 2.0));
    }
    return share;
}

bool isDcPath (TransferPath path) { return path == TransferPath::InA_DcIn || path == TransferPath::DcIn_DcOut; }
} // namespace

template <typename T>
void spicecircuit<T>::computeTransferFunctions (spiceStageModel<T>& model, FilterChange change,
                                                const juce::String& paths)
{
    if (this->sampleRate <= 0)
        return; // a pot that moves before the first preparation is read there

    bool fades = false;
    if (model.hasInA)
        fades = analyseFrom ("InA", model, change, paths);
    if (model.hasInB)
        fades = analyseFrom ("InB", model, change, paths) || fades;

    if (fades)
        refreshRoutine();
}

/** Runs the analyses from one input and installs what they found. True when a crossfade began. */
template <typename T>
bool spicecircuit<T>::analyseFrom (const char* input, spiceStageModel<T>& model, FilterChange change,
                                   const juce::String& paths)
{
    spiceAcResult responses;
    spicePoleZeroResult roots;
    roots.options = model.options;
    bool anyWanted = false;
    for (const auto& entry : pathFilters<T>)
        if (isMeasuredFrom (entry.path, input) && (paths.isEmpty() || paths.contains (entry.word)))
            responses[entry.path].wanted = roots[entry.path].wanted = anyWanted = true;

    const bool fromB = juce::String (input) == "InB";
    auto& hash = fromB ? model.acDeckHashB : model.acDeckHashA;
    const unsigned flags = deckAc | deckPoleZero | (fromB ? deckSecondInput : 0u);
    if (!anyWanted || !buildAnalysisDeck (model, flags, hash, 1.0))
        return false;
    const auto deckHash = model.lastDeckHash;

    const bool hasDcPaths = responses[TransferPath::InA_DcIn].wanted && responses[TransferPath::DcIn_DcOut].wanted;
    const auto responds = [&] (TransferPath path) { return isAudible (responses[path].responses); };
    const auto hasResponse = [&] (TransferPath path)
    {
        return isDcPath (path) ? responds (TransferPath::InA_DcIn) && responds (TransferPath::DcIn_DcOut)
                               : responds (path);
    };
    const auto isInstalled = [&] (TransferPath path)
    { return responses[path].wanted && (!isDcPath (path) || hasDcPaths); };

    const auto fitOf = [&](TransferPath path) -> auto& { return model.pathFits[size_t (path)]; };

    juce::Random variation (1); // always the same, so that a stage sounds alike whenever it is prepared
    bool measured = false, complete = false;
    for (int attempt = 0; attempt < attempts && !complete; ++attempt)
    {
        auto deck = fromB ? model.acDeckLinesB : model.acDeckLinesA;
        if (const int scale = attempt + (nominalModel.jitterAlways ? 1 : 0); scale > 0)
            jitterComponentValues (deck, scale, variation);
        auto found = responses;
        const int error = spiceRunTransferFunctions (deck, input, found, roots, model.nodeAliases);
        if (error == spiceDeckRefused)
            break;
        if (error != 0)
            continue;

        responses = std::move (found);
        measured = complete = true;
        for (const auto& entry : pathFilters<T>)
        {
            auto& fit = fitOf (entry.path);
            if (!isInstalled (entry.path) || !hasResponse (entry.path) || (attempt > 0 && fit.fitValid))
                continue;

            auto& [wanted, poles, zeros] = roots[entry.path];
            fit.setFromPathResult (this->sampleRate, poles, zeros, responses.frequencies,
                                   responses[entry.path].responses, attempt);
            if (!fit.fitValid && !(poles.empty() && zeros.empty()))
            {
                poles.clear();
                zeros.clear();
                complete = false;
            }
        }
    }

    if (!measured)
    {
        reportFailure();
        return false;
    }
    if (complete)
        hash = deckHash;

    std::vector<PathFilter<T>> changed;
    for (const auto& entry : pathFilters<T>)
        if (isInstalled (entry.path))
        {
            auto& fit = fitOf (entry.path);
            if (!hasResponse (entry.path))
                fit.stageSilence (this->sampleRate);
            if (hasResponse (entry.path) || fit.structureChanged) // silence needs no fade to silence
                changed.push_back (entry);
        }

    // A crossfade needs the coefficients that it fades to, so the next change waits for its end. A switch needn't while
    // nothing of it is heard: all that one control switches in a stage comes at once.
    const auto isFading = [&] (const PathFilter<T>& entry)
    {
        const auto lock = this->lockAudio();
        const auto& filter = model.*entry.filter;
        const bool isPlayed = entry.path != TransferPath::DcIn_DcOut; // no kernel needs that one
        return isPlayed && (change == FilterChange::switched ? filter.isNewFilterHeard() : filter.isCrossfading());
    };
    if (change != FilterChange::atOnce)
        for (int i = 0; i < 100 && this->getModule()->isAudioStreaming() &&
                        std::any_of (changed.begin(), changed.end(), isFading) && SoundPause::letSoundMoveOn();
             ++i)
        {
        }

    bool fades = false;
    const auto lock = this->lockAudio();
    for (const auto& entry : changed)
    {
        auto& filter = model.*entry.filter;
        const auto& fit = fitOf (entry.path);
        const bool fade = change == FilterChange::switched
                              ? filter.beginCrossfade (fit, switchFade)
                              : filter.beginCoefficientChange (fit, change == FilterChange::glide ? rampSamples : 0);
        fades = fades || fade;
    }
    return fades;
}

template <typename T>
void spicecircuit<T>::applyParameters()
{
    this->reset();
    switch (nominalModel.kind)
    {
        case powerStage:
            preparePowerStage();
            break;
        case diodeNoiseGate:
            computeGateStates (FilterChange::atOnce);
            this->gateState = 0;
            this->gateLowPass.setLowPass (this->sampleRate, 100, 0.7);
            this->gateLowPass.clearHistory();
            break;
        case phaserStage:
            preparePhaser();
            break;
        default:
            computeTransferFunctions (nominalModel, FilterChange::atOnce, {});
            break;
    }
}

/** A gate plays between two circuits: the nominal copy with the gate shut, the other one with the gate open. */
template <typename T>
void spicecircuit<T>::computeGateStates (FilterChange change)
{
    this->declareParameter (gateSwitch, 0, true);
    computeTransferFunctions (nominalModel, change, {});
    this->declareParameter (gateSwitch, 1, true);
    computeTransferFunctions (sagModel, change, {});
    this->removeParameter (gateSwitch);
}

template <typename T>
void spicecircuit<T>::preparePowerStage()
{
    double gain = 1, lowPassHz = 0;
    evaluateMeasuredExpression ("<TransformerGain>", nominalModel, gain);
    evaluateMeasuredExpression ("<postlphz>", nominalModel, lowPassHz);
    {
        const auto lock = this->lockAudio();
        this->transformerGain = T (gain);
        this->feedbackGain = T (getNumber ("fFeedbackGain", 1));
        this->outputTransformer.prepare (getNumber ("fTransformerSaturation", 1), getNumber ("fTransformerLeakage", 1),
                                         this->sampleRate);
        this->feedbackTap.clearHistory();
        if (lowPassHz > 1 && lowPassHz < 20000)
            this->postLowPass.setLowPass (this->sampleRate, lowPassHz, 0.5);
        else
            this->postLowPass.resetToNone();
        this->postLowPass.clearHistory();
        for (auto& bank : this->speakerFilters)
            for (auto& filter : bank)
                filter.clearHistory();
    }
    applySpeakerImpedance();

    this->getModule()->subscribeModuleMeta ("SpeakerImpedanceGen2");
    this->getModule()->requestModuleMeta();
    computeTransferFunctions (nominalModel, FilterChange::atOnce, {});
}

/** The cabinet behind the stage describes its impedance as up to four filters. */
template <typename T>
void spicecircuit<T>::applySpeakerImpedance()
{
    const auto specifications = juce::StringArray::fromTokens (speakerImpedance, ",", "");
    const double interaction = getNumber ("fSpeakerInteraction", 1);

    const auto apply = [&] (std::array<genfilter<T>, 4>& filters, double share)
    {
        for (int i = 0; auto& filter : filters)
            if (i < specifications.size())
                filter.applySpec (this->sampleRate, specifications[i++], share * interaction);
            else
                filter.resetToNone();
    };

    const auto lock = this->lockAudio();
    for (auto& bank : this->speakerFilters)
        apply (bank, 1);
    this->speakerFiltersActive = specifications.size() > 2;

    const double share = this->sampleRate > 0 ? findBearableShare (this->speakerFilters[0], this->sampleRate) : 1;
    this->feedbackTap.isRelieved = share < 1;
    apply (this->feedbackTap.speakerRelief, share - 1);
}

template <typename T>
void spicecircuit<T>::preparePhaser()
{
    analysePhaser();
    const auto lock = this->lockAudio();
    auto& phaser = *this->phaserBlock;
    phaser.restart (getNumber ("fHz", 1), this->sampleRate);
    phaser.setFeedback (this->getParameter ("iFeedbackToStage"), T (getNumber ("fFeedback", 0)));
    phaser.setSweepRange (getNumber ("fSweepFromHz", 80), getNumber ("fSweepToHz", 320));
}

/** One all-pass section of the phaser, for every position of its sweep. */
template <typename T>
void spicecircuit<T>::analysePhaser()
{
    if (!buildAnalysisDeck (nominalModel, deckPoleZero, nominalModel.acDeckHashA, 1.0))
        return;

    spicePhaserSweep sweep;
    if (spiceRunPoleZero (nominalModel.acDeckLinesA, sweep, nominalModel.nodeAliases) != 0 || sweep.points.size() <= 5)
    {
        reportFailure();
        return;
    }

    const auto lock = this->lockAudio();
    auto& phaser = *this->phaserBlock;
    phaser.cornerTable.clear();
    phaser.positionTable.clear();
    for (const auto& point : sweep.points)
    {
        phaser.cornerTable.addPoint (point.position, point.corner, true);
        phaser.positionTable.addPoint (point.corner / 6.28, point.position, true);
    }
    phaser.cornerTable.conditionAndBuild (tableAkima);
    phaser.positionTable.conditionAndBuild (tableAkima);

    for (size_t i = 0; i < phaser.rows.size(); ++i)
    {
        const double corner = std::abs (phaser.cornerTable.evaluate (double (i) / double (phaser.rows.size() - 1)));
        phaser.rows[i] = T (imageOfRoot (-corner, this->sampleRate).real());
    }
    nominalModel.acDeckHashA = nominalModel.lastDeckHash;
}

#define INSTANTIATE(T)                                                                                                 \
    template void spicecircuit<T>::computeTransferFunctions (spiceStageModel<T>&, FilterChange, const juce::String&);  \
    template void spicecircuit<T>::applyParameters();                                                                  \
    template void spicecircuit<T>::computeGateStates (FilterChange);                                                   \
    template void spicecircuit<T>::applySpeakerImpedance();

INSTANTIATE (float)
INSTANTIATE (double)
