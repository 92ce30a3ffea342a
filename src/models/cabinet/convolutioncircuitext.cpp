/*
 * Plays a cabinet from the library through up to three recordings: speaker, horn and port. Nearly
 * all changes meet in loadCabinetAndMike, which reads the recordings while the old ones play and
 * then exchanges mixer, filters and fade under one hold; levels, distance and length limit are
 * changed in place under the audio lock. What the microphone hears and where it stood for the
 * recording decide the proximity filters, so hearing comes first, then takeMeta, then
 * updateProximityFilter. The process routine is chosen from the state of the mixer and the post
 * filters and has to be refreshed after each load.
 */
#include "models/cabinet/convolutioncircuitext.h"

#include <algorithm>
#include <cmath>

#include "common/decibels.h"
#include "dsp/breakpoints.h"
#include "models/cabinet/cabinetlibrary.h"

using cabinetLibrary::Hearing;
using cabinetLibrary::Kind;

namespace
{

// A load hands this limit to the mixer. A change of threshold_ms replaces it until the next load.
constexpr double impulseLengthMs = 500;
constexpr double centimetresPerInch = 2.54;

/** As far as any number goes that stands for a microphone without a near field. */
constexpr double farAway = 1000000;

/** How far the microphone is from the cone, in inches, by the distance of its place from the cabinet's centre. */
constexpr Breakpoint distanceByPlace[] = { { 0, 3.2 }, { 13, 3.2 }, { 42, 0.8 }, { 43, 0.25 }, { 70, 15 } };

} // namespace

template <typename T>
convolution_circuit_ext<T>::convolution_circuit_ext (const CircuitSetup& setup) : standard_digital<T> (setup)
{
    this->nameInputs ({ "In" });
    this->nameOutputs ({ "Out" });

    // getProcessRoutine reads the type of the first filter, which must therefore be valid before a
    // cabinet is loaded.
    for (auto& filter : postFilters)
        filter.resetToNone();

    this->getModule()->setNotifiesAlways (true); // a cabinet can be chosen before there is a sound device
}

template <typename T>
void convolution_circuit_ext<T>::declareParameters()
{
    this->declareParameter ("threshold_ms", 15.0, false);
    this->declareParameter ("cab_name", "tq47 2x12 Combo", false);
    this->declareParameter ("mike_name", "R121", false);
    this->declareParameter ("cab_recording", 0, false);
    this->declareParameter ("mike_gain_db", 0.0, false);
    this->declareParameter ("mike_inches", 2.0, false);
    this->declareParameter ("mike_offaxis", 0, false);
    this->declareParameter ("cContentsRoot", "composite ir", false);
    this->declareParameter ("iCabStep", 0, false);
    this->declareParameter ("iMikeStep", 0, false);
    this->declareParameter ("iDoEnableHorn", 1, false);
    this->declareParameter ("fHornGainDb", -10.0, false);
    this->declareParameter ("fPortAmount", 0.0, false);
}

// Runs in two stages. The first opens cabinet and microphone and finds out what they offer, which
// works without a sample rate too; the second reads the recordings and installs them. If either
// item can't be opened, empty components are installed, and hearing and the horn and port flags
// keep their former values.
template <typename T>
void convolution_circuit_ext<T>::loadCabinetAndMike (bool fadeIn)
{
    // The engine plays on while the recordings are read.
    const auto root = this->getParameterRaw ("cContentsRoot").toString();
    const auto open = [&] (const char* parameter, Kind kind)
    {
        const auto name = this->getParameterRaw (parameter).toString();
        auto item = cabinetLibrary::openItem (cabinetLibrary::getFolder (root, kind), name, kind);

        if (item == nullptr && name.isNotEmpty())
            this->getModule()->reportMissing ((kind == Kind::cabinet ? "the cabinet " : "the microphone ") +
                                              name.quoted());

        return item;
    };
    const auto cabinet = open ("cab_name", Kind::cabinet), microphone = open ("mike_name", Kind::microphone);
    const bool areThere = cabinet != nullptr && microphone != nullptr;

    if (areThere)
    {
        const auto newHearing =
            cabinetLibrary::findHearing (*microphone, int (this->getParameter ("mike_offaxis")) != 0);

        // An unknown answer leaves the former hearing in place. Everything below that depends on
        // the direction, from the choice of the recording to the filters, uses this value.
        if (newHearing != Hearing::unknown)
            hearing = newHearing;

        hornAvailable = cabinet->fileExists ("horn.opus");
        hornEnabled = hornAvailable && int (this->getParameterRaw ("iDoEnableHorn")) == 1;
        portAvailable = cabinet->fileExists ("port.opus");
    }

    if (this->sampleRate <= 0)
        return; // the panel knows which knobs there are

    compositeImpulseEngine::Components components;
    std::optional<cabinetLibrary::CabinetMeta> meta;

    if (areThere)
    {
        const int recording = this->getParameterRaw ("cab_recording");
        const double inches = this->getParameterRaw ("mike_inches");
        // Each call opens the microphone's impulse again, because loadComponent takes over the
        // stream and reads it to its own end.
        const auto load = [&] (const juce::String& entry, double gain)
        {
            return compositeImpulseEngine::loadComponent (cabinet->createInputStream (entry),
                                                          microphone->createInputStream ("mike.wav"), this->sampleRate,
                                                          inches, gain);
        };

        components[compositeImpulseEngine::speaker] =
            load (cabinetLibrary::findRecording (*cabinet, recording, hearing),
                  decibels::toGain (this->getParameterRaw ("mike_gain_db")));

        // Only a lost speaker recording is reported here; a horn or port that can't be read just
        // stays empty.
        if (components[compositeImpulseEngine::speaker].samples.length() == 0)
            this->getModule()->reportMissing ("recording " + juce::String (recording) + " of the cabinet " +
                                              this->getParameterRaw ("cab_name").toString().quoted());

        if (hornEnabled)
            components[compositeImpulseEngine::horn] =
                load ("horn.opus", decibels::toGain (this->getParameter ("fHornGainDb")));

        // The port's amount is a plain factor, not decibels like the other two levels. At its
        // default of 0 the port is loaded but the mixer skips it until the amount is raised.
        if (portAvailable)
            components[compositeImpulseEngine::port] = load ("port.opus", this->getParameter ("fPortAmount"));

        meta = cabinetLibrary::readMeta (*cabinet, recording, hornEnabled);
    }

    {
        const EngineHold hold (this->getModule());

        // This must be asked before setComponents, which changes the answer. While the mixer was
        // empty the signal went round the smoother, whose last sample is therefore stale.
        if (!mixer.isLoaded())
            smoother.clear(); // it didn't hear what played until now

        mixer.setComponents (std::move (components), this->sampleRate, impulseLengthMs);
        // Both are set back first, for takeMeta leaves them alone when the recording has no entry,
        // and the values of the former cabinet would stay.
        positionDistance = -1;
        proximity.shelf.resetToNone();

        if (meta.has_value())
            takeMeta (*meta);

        // This comes after takeMeta because it adds positionDistance. The glide length is 0, as
        // the new sound doesn't continue the old one.
        updateProximityFilter (0);
        // With a fade the gain rises by 0.001 a sample and is full after about 1000 samples, some
        // 21 ms at 48 kHz, while the smoother leads over from the last old sample. Without one the
        // gain is 1 at once and the smoother is cleared.
        setFade (fadeIn);
    }

    this->getModule()->setModuleMeta ("SpeakerImpedanceGen2",
                                      meta.has_value() ? meta->speakerImpedance : juce::String());
    // The load may have filled or emptied the mixer or changed the post filters, and the routine
    // in use was chosen by their former state.
    const auto lock = this->lockAudio();
    this->getModule()->refreshProcessRoutine (*this);
}

// Expects positionDistance at -1 and the shelf at none, as loadCabinetAndMike leaves them, and
// must run before updateProximityFilter.
template <typename T>
void convolution_circuit_ext<T>::takeMeta (const cabinetLibrary::CabinetMeta& meta)
{
    for (int i = 0; i < 2; ++i)
    {
        if (i < meta.postFilters.size())
            postFilters[i].applySpec (this->sampleRate, meta.postFilters[i], 1);
        else
            postFilters[i].resetToNone();
    }

    if (!meta.hasRecording)
        return;

    if (meta.hasPosition)
        positionDistance =
            interpolateBreakpoints (distanceByPlace, std::hypot (meta.x - 50, meta.y - 50)) + meta.extraDistance;

    // Without a position the distance is still -1 here; the factor makes it -1.41, which counts as
    // unknown just the same. A microphone that is neither on nor off axis gets farAway, with or
    // without a position.
    if (hearing == Hearing::offAxis)
        positionDistance *= 1.41;
    else if (hearing != Hearing::onAxis)
        positionDistance = farAway;

    // The nearer the place, the deeper the shelf cuts. At 3.2 inches the gain to take off is 1 +
    // 63.78 / 3.2 = 20.9; at farAway it is practically 1, so the shelf does next to nothing.
    if (positionDistance > 0)
        proximity.shelf.setLowShelf (this->sampleRate, 12.0,
                                     -decibels::fromGain (1 + 63.77952755905511 / positionDistance), 0.5);
}

// Turns the microphone's distance into added bass. On axis, 2 inches are 5.08 cm; a place that
// adds 3.2 inches makes it 13.21 cm, and the bass is 162 / 13.21 = 12.3. At farAway the bass is
// practically 0. The lower limit of 0.1 cm keeps the quotient finite and at most 1620.
template <typename T>
void convolution_circuit_ext<T>::updateProximityFilter (int glideLength)
{
    double centimetres = double (this->getParameterRaw ("mike_inches")) * centimetresPerInch;

    if (hearing == Hearing::offAxis)
        centimetres *= 1.4;
    else if (hearing != Hearing::onAxis)
        centimetres = farAway;

    if (positionDistance > 0)
        centimetres += positionDistance * centimetresPerInch;

    const auto lock = this->lockAudio();
    proximity.setBass (this->sampleRate, 162 / std::max (centimetres, 0.1), 0.015625, glideLength);
}

// Ends a running fade at full level. Unlike reset, it leaves the history of the proximity and post
// filters as it is.
template <typename T>
void convolution_circuit_ext<T>::initFromParameters()
{
    mixer.reset();
    setFade (false);
}

template <typename T>
void convolution_circuit_ext<T>::reset()
{
    mixer.reset();
    proximity.clearHistory();
    smoother.clear();

    for (auto& filter : postFilters)
        filter.clearHistory();
}

template <typename T>
bool convolution_circuit_ext<T>::parameterChanged (const juce::String& name, const juce::var& value)
{
    // A change of these needs other recordings or another mix of them. cab_name isn't among them,
    // since it must first set the recording number back.
    static const juce::StringArray reloading{ "mike_name", "cab_recording", "mike_offaxis", "cContentsRoot",
                                              "iDoEnableHorn" };

    if (name.equalsIgnoreCase ("iCabStep"))
    {
        stepLibraryItem ("cab_name", Kind::cabinet, value);
    }
    else if (name.equalsIgnoreCase ("iMikeStep"))
    {
        stepLibraryItem ("mike_name", Kind::microphone, value);
    }
    else if (name == "mike_inches")
    {
        updateProximityFilter (proximity.glideLength);
    }
    else if (name == "mike_gain_db")
    {
        const auto lock = this->lockAudio();
        mixer.setComponentGain (compositeImpulseEngine::speaker, decibels::toGain (value));
    }
    else if (name == "fHornGainDb")
    {
        const auto lock = this->lockAudio();
        mixer.setComponentGain (compositeImpulseEngine::horn, decibels::toGain (value));
    }
    else if (name == "fPortAmount")
    {
        const auto lock = this->lockAudio();
        mixer.setComponentGain (compositeImpulseEngine::port, value);
    }
    else if (name == "threshold_ms")
    {
        const auto lock = this->lockAudio();
        mixer.setLengthLimit (value);
    }
    else if (name == "cab_name")
    {
        takeFirstRecording();
        loadCabinetAndMike (true);
    }
    else if (reloading.contains (name))
    {
        loadCabinetAndMike (true);
    }
    else
    {
        return standard_digital<T>::parameterChanged (name, value);
    }

    return false;
}

// Has to run before loadCabinetAndMike, which reads the number: the old one belongs to the former
// cabinet.
template <typename T>
void convolution_circuit_ext<T>::takeFirstRecording()
{
    this->declareParameter ("cab_recording", 0, true);
    this->refreshModulePanel();
}

template <typename T>
void convolution_circuit_ext<T>::stepLibraryItem (const juce::String& parameter, Kind kind, int step)
{
    const auto folder = cabinetLibrary::getFolder (this->getParameterRaw ("cContentsRoot").toString(), kind);
    const auto next = cabinetLibrary::stepItem (folder, this->getParameter (parameter).toString(), step);

    if (next.isEmpty())
        return;

    this->declareParameter (parameter, next, true);

    if (kind == Kind::cabinet)
        takeFirstRecording();

    loadCabinetAndMike (true);
}

// Some names aren't stored parameters but answers from the last load, computed here from the
// atomic members. The loading code reads its names through this method as well, so it too looks
// for "No Mic" where "No Mike" is stored.
template <typename T>
juce::var convolution_circuit_ext<T>::getParameterRaw (const juce::String& name)
{
    if (name.equalsIgnoreCase ("HAS_DIRECTIONAL_MIKE"))
        return hearing == Hearing::onAxis || hearing == Hearing::offAxis ? 1 : 0;

    if (name.equalsIgnoreCase ("iHornIsAvailable"))
        return hornAvailable ? 1 : 0;

    if (name.equalsIgnoreCase ("iPortIsAvailable"))
        return portAvailable ? 1 : 0;

    if (name.equalsIgnoreCase ("iHornIsEnabled"))
        return hornEnabled ? 1 : 0;

    const auto stored = standard_digital<T>::getParameterRaw (name);
    return name.equalsIgnoreCase ("mike_name") && stored.toString().equalsIgnoreCase ("No Mike") ? "No Mic" : stored;
}

template <typename T>
processRoutine convolution_circuit_ext<T>::getProcessRoutine (bool mono)
{
    using This = convolution_circuit_ext;

    if (!mixer.isLoaded())
        return processRoutine::of<&This::processBypass> (this);

    // Asking the first filter is enough, because takeMeta fills them from index 0 on: the second
    // gets a spec only when the first has one.
    if (postFilters[0].type.equalsIgnoreCase ("none"))
        return standard_digital<T>::getProcessRoutine (mono);

    return mono ? processRoutine::of<&This::processMonoPostFiltered> (this)
                : processRoutine::of<&This::processStereoPostFiltered> (this);
}

template class convolution_circuit_ext<float>;
template class convolution_circuit_ext<double>;
