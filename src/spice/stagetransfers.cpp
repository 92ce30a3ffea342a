// The small-signal behaviour of a stage: the filters between its nodes, and what some kinds of stages add to them.

#include "spice/componentcodes.h"
#include "spice/simulator/simulatorentry.h"
#include "spice/spicecircuit.h"

/** A way through a stage, the member that plays it and the word that selects it. */
template <typename T>
struct spicecircuit<T>::Path
{
    TransferPath path;
    typename StageSignalPath<T>::PathFilter StageSignalPath<T>::*filter;
    const char* word;
};

namespace
{
constexpr int attempts = 10; // with component values moved a little further each time
constexpr int rampSamples = 1024;
constexpr double switchFade = 0.016; // seconds; the new sound is as loud as the old one after three quarters of it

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
            gain *= std::abs ((c.b0 + back * (c.b1 + back * c.b2)) / (1.0 + back * (c.a1 + back * c.a2)));
        }
        const double most = hz < 500 ? 10 : 3 + 3 * std::min (1.0, hz / 8000); // dB of an ordinary one
        share = std::min (share, std::pow (most / std::max (most, 20 * std::log10 (gain)), 2.0));
    }
    return share;
}

/** The two halves of the way to the diodes of a noise gate count only together. */
bool responds (spiceAcResult& found, TransferPath path)
{
    const auto isHeard = [&] (TransferPath half) { return isAudible (found[half].responses); };
    return path == TransferPath::InA_DcIn || path == TransferPath::DcIn_DcOut
               ? isHeard (TransferPath::InA_DcIn) && isHeard (TransferPath::DcIn_DcOut)
               : isHeard (path);
}
} // namespace

template <typename T>
void spicecircuit<T>::computeTransferFunctions (spiceStageModel<T>& model, FilterChange change,
                                                const juce::String& words)
{
    if (this->sampleRate <= 0)
        return; // a pot that moves before the first preparation is read there

    bool fades = false;
    if (model.hasInA)
        fades = analyseFrom ("InA", model, change, words);
    if (model.hasInB)
        fades = analyseFrom ("InB", model, change, words) || fades;

    if (fades)
        refreshRoutine();
}

/** Lets new filters take over on the ways from one input. True when a crossfade began. */
template <typename T>
bool spicecircuit<T>::analyseFrom (const juce::String& input, spiceStageModel<T>& model, FilterChange change,
                                   const juce::String& words)
{
    auto paths = selectPaths (input, words);
    const bool isB = input == "InB";
    const unsigned flags = deckAc | deckPoleZero | (isB ? deckSecondInput : 0u);
    if (paths.empty() || !buildAnalysisDeck (model, flags, isB ? model.acDeckHashB : model.acDeckHashA, 1.0))
        return false;

    if (const int error = fitFilters (input, model, paths); error != 0)
    {
        reportFailure (error);
        return false;
    }
    waitForFades (model, paths, change);
    return installFilters (model, paths, change);
}

/** In the order in which they are installed. */
template <typename T>
typename spicecircuit<T>::Paths spicecircuit<T>::selectPaths (const juce::String& input, const juce::String& words)
{
    static const Paths all{ { TransferPath::InA_OutA, &StageSignalPath<T>::pathInA_OutA, "InA" },
                            { TransferPath::InA_OutB, &StageSignalPath<T>::pathInA_OutB, "InA" },
                            { TransferPath::OutA_OutC, &StageSignalPath<T>::pathOutA_OutC, "OutA" },
                            { TransferPath::OutB_OutD, &StageSignalPath<T>::pathOutB_OutD, "OutB" },
                            { TransferPath::InA_DcIn, &StageSignalPath<T>::pathInA_DcIn, "dcinput dcoutput" },
                            { TransferPath::DcIn_DcOut, &StageSignalPath<T>::pathDcIn_DcOut, "dcinput dcoutput" },
                            { TransferPath::OutA_OutE, &StageSignalPath<T>::pathOutA_OutE, "OutE" },
                            { TransferPath::InB_OutA, &StageSignalPath<T>::pathInB_OutA, "InB" },
                            { TransferPath::InB_OutB, &StageSignalPath<T>::pathInB_OutB, "InB" },
                            { TransferPath::OutB_OutE, &StageSignalPath<T>::pathOutB_OutE, "OutE" } };
    Paths selected;
    for (const auto& path : all)
        if (isMeasuredFrom (path.path, input) && (words.isEmpty() || words.contains (path.word)))
            selected.push_back (path);
    return selected;
}

/** Has the simulator measure the paths and fits a filter to each. Those that were silent and stay so leave the list. */
template <typename T>
int spicecircuit<T>::fitFilters (const juce::String& input, spiceStageModel<T>& model, Paths& paths)
{
    const bool isB = input == "InB";
    const auto& deck = isB ? model.acDeckLinesB : model.acDeckLinesA;
    juce::Random variation (1); // always the same, so that a stage sounds alike whenever it is prepared
    spiceAcResult found;
    for (const auto& path : paths)
        found[path.path].wanted = true;

    int error = spiceNoSolution;
    auto missing = paths;
    for (int attempt = 0; attempt < attempts && !missing.empty(); ++attempt)
    {
        auto varied = deck;
        if (const int scale = attempt + (nominalModel.jitterAlways ? 1 : 0); scale > 0)
            jitterComponentValues (varied, scale, variation);

        spicePoleZeroResult roots;
        roots.options = model.options;
        for (const auto& path : missing)
            roots[path.path].wanted = true;
        error = spiceRunTransferFunctions (varied, input, found, roots, model.nodeAliases);
        if (error == spiceDeckRefused || error == spiceTookTooLong)
            break;
        if (error != 0)
            continue;

        std::erase_if (missing,
                       [&] (const Path& path)
                       {
                           const auto& [wanted, poles, zeros] = roots[path.path];
                           if (!responds (found, path.path))
                               return true;
                           auto& fit = model.pathFits[size_t (path.path)];
                           fit.setFromPathResult (this->sampleRate, poles, zeros, found.frequencies,
                                                  found[path.path].responses, attempt);
                           return fit.fitValid || (poles.empty() && zeros.empty());
                       });
    }
    if (found.frequencies.empty())
        return error;
    // The next call tries again what is missing, and doesn't take these filters for those that were there before.
    (isB ? model.acDeckHashB : model.acDeckHashA) = missing.empty() ? model.lastDeckHash : 0;

    std::erase_if (paths,
                   [&] (const Path& path)
                   {
                       if (responds (found, path.path))
                           return false;
                       auto& fit = model.pathFits[size_t (path.path)];
                       fit.stageSilence (this->sampleRate);
                       return !fit.structureChanged;
                   });
    return 0;
}

/** A crossfade needs the coefficients that it fades to, so the next change waits for its end. A switch needn't while
    nothing of it is heard: all that one control switches in a stage comes at once. */
template <typename T>
void spicecircuit<T>::waitForFades (const spiceStageModel<T>& model, const Paths& paths, FilterChange change)
{
    if (change == FilterChange::atOnce || !this->getModule()->isAudioStreaming())
        return;
    filterFade.wait (
        [&]
        {
            int longest = 0;
            const auto lock = this->lockAudio();
            for (const auto& path : paths)
                if (const auto& filter = model.*path.filter;
                    path.path != TransferPath::DcIn_DcOut && // no kernel needs that one
                    (change == FilterChange::glide || filter.isNewFilterHeard()))
                    longest = std::max (longest, filter.getCrossfadeLeft());
            return longest;
        });
}

template <typename T>
bool spicecircuit<T>::installFilters (spiceStageModel<T>& model, const Paths& paths, FilterChange change)
{
    bool fades = false;
    const auto lock = this->lockAudio();
    for (const auto& path : paths)
    {
        auto& filter = model.*path.filter;
        const auto& fit = model.pathFits[size_t (path.path)];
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
    forgetOutputImpedance (false); // which a change before this circuit may have moved
    rebuildAtSampleRate();
    if (takesStandardParts())
    {
        prepareStage1();
        prepareStage3();
        rebuildAtSampleRate();
    }
    hasPlayed = true;

    constexpr double leak = 1e-5; // of a pot at its end
    const auto& gains = nominalModel.pathFits[size_t (TransferPath::InA_OutA)].referenceMagnitudes;
    isShut = nominalModel.kind == linearNetwork && !nominalModel.hasInB && !nominalModel.hasOutB && !gains.empty() &&
             *std::max_element (gains.begin(), gains.end()) < leak;
}

template <typename T>
void spicecircuit<T>::rebuildAtSampleRate()
{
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
            computeTransferFunctions (nominalModel, FilterChange::atOnce);
            break;
    }
}

/** A gate plays between two circuits: the nominal copy with the gate shut, the other one with the gate open. */
template <typename T>
void spicecircuit<T>::computeGateStates (FilterChange change)
{
    this->declareParameter (gateSwitch, 0, true);
    computeTransferFunctions (nominalModel, change);
    this->declareParameter (gateSwitch, 1, true);
    computeTransferFunctions (sagModel, change);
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
    computeTransferFunctions (nominalModel, FilterChange::atOnce);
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
    phaser.setPhaserFeedback (this->getParameter ("iFeedbackToStage"), T (getNumber ("fFeedback", 0)));
    phaser.updatePhaserSweepRange (getNumber ("fSweepFromHz", 80), getNumber ("fSweepToHz", 320));
}

/** One all-pass section of the phaser, for every position of its sweep. */
template <typename T>
void spicecircuit<T>::analysePhaser()
{
    if (!buildAnalysisDeck (nominalModel, deckPoleZero, nominalModel.acDeckHashA, 1.0))
        return;

    spicePhaserSweep sweep;
    const int error = spiceRunPoleZero (nominalModel.acDeckLinesA, sweep, nominalModel.nodeAliases);
    if (error != 0 || sweep.points.size() <= 5)
        return reportFailure (error);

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
