/*
 * Plays a cabinet from one impulse response file and can add the bass of a close microphone to it.
 * A change of file goes through applyParameters, which reads the file first and holds the engine
 * only to install the result; a change of distance goes to updateProximityFilter alone, where the
 * gains glide. Each sample passes the engine, then the proximity filters, then the smoother, which
 * hides the jump when the sound starts anew.
 */
#include "models/cabinet/convolutioncircuit.h"

#include <algorithm>

#include "audio/audiofile.h"
#include "common/safepaths.h"
#include "models/cabinet/cabinetlibrary.h"
#include "storage/sharedfolder.h"

template <typename T>
convolution_circuit<T>::convolution_circuit (const CircuitSetup& setup) : standard_digital<T> (setup)
{
    this->nameInputs ({ "In" });
    this->nameOutputs ({ "Out" });
    this->getModule()->setNotifiesAlways (true); // an impulse can be chosen before there is a sound device
}

template <typename T>
void convolution_circuit<T>::declareParameters()
{
    this->declareParameter ("cFileName", "impulses/Stelmar Collection [z]/tq47 4x12/mdx421 (a).ogg", false);
    this->declareParameter ("thresholdDB", -48.0, false); // presets hold it, but nothing is heard of it
    this->declareParameter ("mike_inches", 2.0, false);
    this->declareParameter ("mike_offaxis", 0, false); // nor of this: the recording's name tells
    this->declareParameter ("USE_PROXIMITY_EFFECT", 0, false);
    this->declareParameter ("iItemStep", 0, false);
}

template <typename T>
void convolution_circuit<T>::applyParameters()
{
    const auto name = this->getParameter ("cFileName").toString();
    const auto file = resolveInSharedFolder (getSharedFolder(), name);
    const auto path = file.getFullPathName();
    // The whole path is searched, so the name of a folder can mark a recording as well. The search
    // heeds upper and lower case.
    offAxis = path.contains ("off axis") || path.contains ("offaxis");

    // The engine plays on while the file is read.
    constexpr int longestMs = 60000;
    alignedbuffer<float> impulse;
    const auto rate = static_cast<float> (this->sampleRate);

    if (rate > 0 && file != juce::File() && name != unreadable)
        impulse = loadMonoAudioFile (path, rate, { .maxMs = longestMs, .reportMissing = false });

    // Without a sample rate nothing is read, so nothing counts as lost. A name is kept in
    // unreadable only when reportMissingImpulse returns false; later calls then don't read that
    // file again until parameterChanged clears the name.
    const bool isLost = rate > 0 && impulse.length() == 0;
    unreadable = isLost && !cabinetLibrary::reportMissingImpulse (*this->getModule(), name) ? name : juce::String();

    const EngineHold hold (this->getModule());
    engine.setImpulse (&impulse, nullptr, rate, true, 1024, false, true);
    smoother.cut();
    updateProximityFilter();
}

template <typename T>
void convolution_circuit<T>::updateProximityFilter()
{
    const bool isOn = int (this->getParameter ("USE_PROXIMITY_EFFECT")) != 0;
    const double inches = std::clamp (double (this->getParameterRaw ("mike_inches")), 0.28, 40.0);
    // Off axis the microphone counts as 1.4 times as far away. 2 inches are 5.08 cm and give a
    // bass of 86.4 / 5.08 = 17.0; off axis they become 7.11 cm and give 12.1. The clamp above
    // keeps the divisor from reaching 0.
    const double centimetres = inches * 2.54 * (offAxis ? 1.4 : 1.0);

    const auto lock = this->lockAudio();

    // The shelf's type is the only record of the former state, so it must be asked before the
    // shelf is set below.
    const bool wasOn = !proximity.shelf.type.equalsIgnoreCase ("none");
    if (isOn)
    {
        proximity.shelf.setLowShelf (this->sampleRate, 12.0, -26.857700651810156, 0.5);
        proximity.setBass (this->sampleRate, 86.4 / centimetres, 0.03125);
    }
    else
    {
        proximity.shelf.resetToNone();
        proximity.setBass (this->sampleRate, 0, 0);
    }
    // This has to follow setBass, for clearHistory jumps to the targets of the glides. When only
    // the distance changes, the history stays and the gains glide.
    if (isOn != wasOn)
    {
        proximity.clearHistory(); // the old bass would thump in the new filters
        smoother.cut();
    }
}

template <typename T>
void convolution_circuit<T>::reset()
{
    engine.reset();
    proximity.clearHistory();
    smoother.clear();
}

template <typename T>
bool convolution_circuit<T>::parameterChanged (const juce::String& name, const juce::var& value)
{
    if (name.equalsIgnoreCase ("iItemStep"))
    {
        const auto next =
            cabinetLibrary::stepFile (getSharedFolder(), this->getParameter ("cFileName").toString(), value);

        if (next.isNotEmpty())
        {
            // The name is stored first, since applyParameters reads it back from the parameter.
            this->declareParameter ("cFileName", next, true);
            applyParameters();
        }
    }
    else if (name == "mike_inches" || name == "USE_PROXIMITY_EFFECT")
    {
        updateProximityFilter();
    }
    else if (name == "cFileName" || name == "thresholdDB" || name == "mike_offaxis")
    {
        unreadable.clear(); // it may have been mended
        applyParameters();
    }
    else
    {
        return standard_digital<T>::parameterChanged (name, value);
    }

    return false;
}

template class convolution_circuit<float>;
template class convolution_circuit<double>;
