#pragma once

#include "spice/kernels/stagekernels.h"

/** Where the speaker's impedance shapes the signal of a power stage. The numbers are those of the parameter
    "iImpedanceAlgorithm". */
enum class LoadPlacement
{
    ironLoad = 0,   // behind the transformer
    splitLoad = 1,  // in front of the tubes, and the last filter behind the transformer
    loadIron = 2,   // in front of the tubes
    ironTapLoad = 3 // behind the transformer and behind the tap of the negative feedback
};

/** A push-pull power stage: both phases pass the tubes, the transformer takes their difference. */
struct PushPullDesign
{
    stageCurve curve = stageCurve::none; // none, table or table2D
    LoadPlacement placement = LoadPlacement::ironLoad;
    bool fourFilters = false; // of the speaker, or two

    constexpr bool operator== (const PushPullDesign&) const = default;
};

/** Runs speaker filters one after the other: all of them, all but the last, or the last. */
enum class SpeakerPart
{
    whole,
    allButLast,
    last
};

template <bool fourFilters, SpeakerPart part, typename T>
T throughSpeaker (std::array<genfilter<T>, 4>& filters, T v, int channel)
{
    if constexpr (part != SpeakerPart::last)
    {
        if constexpr (fourFilters)
            v = filters[1].processSample (filters[2].processSample (v, channel), channel);
        v = filters[0].processSample (v, channel);
    }
    if constexpr (part != SpeakerPart::allButLast)
        v = filters[fourFilters ? 3 : 1].processSample (v, channel);
    return v;
}

template <PushPullDesign design, typename T, int channels>
void runPushPull (void* object)
{
    constexpr auto placement = design.placement;
    constexpr auto four = design.fourFilters;

    auto& stage = *static_cast<KernelStage<T>*> (object);
    auto& path = stage.nominalPath;
    const T supply = design.curve == stageCurve::table2D ? readInput (stage, 1, 1) : T (1);

    std::array<T, size_t (channels)> output{}, feedback{};
    for (int c = 0; c < channels; ++c)
    {
        // Each phase has a history of its own in the filters in front of the tubes.
        const auto tube = [&] (int pin, int phase)
        {
            auto& speaker = stage.speakerFilters[size_t (c)];
            T v = T (path.pathInA_OutA.processSample (readInput (stage, pin, c), 2 * c + phase));
            if constexpr (placement == LoadPlacement::splitLoad)
                v = throughSpeaker<four, SpeakerPart::allButLast> (speaker, v, phase);
            if constexpr (placement == LoadPlacement::loadIron)
                v = throughSpeaker<four, SpeakerPart::whole> (speaker, v, phase);
            auto& place = stage.bent[size_t (phase)][size_t (c)].place;
            v = liftAhead (place.x, v);
            if constexpr (design.curve == stageCurve::none)
                return (std::exchange (place, { v }).x + v) / 2;
            MeanCurve<T, design.curve == stageCurve::table2D> curve (path.transferTableA, place);
            v = curve.next (v, supply);
            place = curve.getPlace();
            return v;
        };
        const T positive = tube (0, 0);
        const T negative = tube (3, 1);

        auto& speaker = stage.speakerFilters[0];
        const auto i = size_t (c);
        T v = stage.outputTransformer.processSample (negative - positive, c);
        if constexpr (placement == LoadPlacement::ironLoad)
            v = throughSpeaker<four, SpeakerPart::whole> (speaker, v, c);
        if constexpr (placement == LoadPlacement::splitLoad)
            v = throughSpeaker<four, SpeakerPart::last> (speaker, v, c);
        v = stage.postLowPass.onePoleStep (v, c);
        feedback[i] = stage.feedbackTap.template processSample<placement != LoadPlacement::ironTapLoad> (v, c) *
                      stage.transformerGain * stage.feedbackGain;
        if constexpr (placement == LoadPlacement::ironTapLoad)
            v = throughSpeaker<four, SpeakerPart::whole> (speaker, v, c);
        output[i] = v;
    }

    writeOutput (stage, 0, output);
    writeOutput (stage, 1, feedback);
}
