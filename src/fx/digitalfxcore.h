#pragma once

#include "fx/fxsmoothing.h"

#include <juce_core/juce_core.h>
#include <optional>
#include <vector>

/** A parameter that a core declares to its circuit. */
struct FxParamDecl
{
    juce::String name;
    juce::var defaultValue;
};

template <typename T>
class FxSetting;

template <typename T>
class FxTempoSync;

/** The heart of a digital pedal or amplifier: plain signal processing, which knows nothing of circuits. It computes
    sample by sample; what a turned knob changes is worked out on every fourth sample.

    A pedal derives from FxMonoCore, FxTwinCore or FxStereoCore and holds its knobs as FxSetting members. It works after
    the first setSampleRate(). */
template <typename T>
class DigitalFXCore
{
public:
    using SampleType = T;
    static constexpr int controlInterval = 4;

    DigitalFXCore() = default;
    virtual ~DigitalFXCore() = default;
    DigitalFXCore (const DigitalFXCore&) = delete;
    DigitalFXCore& operator= (const DigitalFXCore&) = delete;

    /** Makes the core ready for a rate and silent. The settings that arrive before the next sample are taken at once,
        without a glide. */
    void setSampleRate (T newRate);

    /** Silence in all memories; what the knobs did stays. */
    virtual void reset() = 0;

    virtual T processSample (T x) = 0;
    virtual void processStereo (T& left, T& right) = 0;

    /** Stores a value for the next control tick. The case of the name doesn't matter. Unknown names change nothing, nor
        does what no knob could mean: a damaged preset sounds as the pedal comes. */
    virtual void setParameter (const juce::String& name, T value);

    const std::vector<FxParamDecl>& getParameterDeclarations() const { return declarations; }

    /** What the core shows to the player: meters and the texts of lists. False for names that it doesn't answer. */
    virtual bool getReadoutValue (const juce::String& /*name*/, T& /*value*/) { return false; }
    virtual bool getReadoutText (const juce::String& /*name*/, juce::String& /*text*/) { return false; }

    struct Choice
    {
        juce::String parameter;
        juce::var value;
    };

    /** What the core has set by itself since it was last asked, such as a key that it has learned. */
    virtual std::optional<Choice> takeChoice() { return {}; }

    /** True while something swings at the tempo: it has to be where the song is after a pause, too. */
    virtual bool swingsInTime() const;

protected:
    /** The rate is new: gives buffers their size and designs what depends on the rate alone. The only place that may
        allocate. */
    virtual void prepare() = 0;

    /** Works out what depends on the knobs: all of it after prepare(), else what belongs to settings that
        hasChanged(). Runs between two samples. */
    virtual void design() = 0;

    /** To be called before each sample. */
    void followControls()
    {
        if (controlTick() && moveSettings())
        {
            design();
            startsAnew = false;
        }
    }

    /** True on every fourth call. */
    bool controlTick()
    {
        if (--countdown > 0)
            return false;
        countdown = controlInterval;
        return true;
    }

    T getSampleRate() const { return sampleRate; }

    /** True while design() runs before anything was played: the settings are taken as they are, and so may be all that
        otherwise would fade over. */
    bool isStarting() const { return startsAnew; }

    /** The samples that a glide from one design() to the next may take. A delay that moved in steps would hiss. */
    int getGlideLength() const { return startsAnew ? 0 : controlInterval; }

    /** A parameter that is no setting, such as a text that the player reads. */
    void declareParameter (const juce::String& name, const juce::var& defaultValue)
    {
        declarations.push_back ({ name, defaultValue });
    }

private:
    friend class FxSetting<T>;
    friend class FxTempoSync<T>;

    bool moveSettings();

    T sampleRate = 44100;
    int countdown = 1;
    bool startsAnew = false; ///< the next control tick takes all settings as they are
    std::vector<FxParamDecl> declarations;
    std::vector<FxSetting<T>*> settings;
    std::vector<FxTempoSync<T>*> synced;
};

/** The time in which a knob of a digital pedal arrives. */
inline constexpr double fxGlide = 0.125;

/** One knob or switch of a core: what was set, and what the design uses now. As a member of the core it declares its
    parameter, in the order of the members:

        FxSetting<T> level{ *this, "fLevel", 0.5, fxGlide }, kind{ *this, "iKind", 0 }; */
template <typename T>
class FxSetting
{
public:
    using Scale = T (*) (T);

    /** Names that begin with "i" are declared as whole numbers. Without a glide a new value is taken at the next
       control tick. A scale turns what the player sets into what glides, decibels into gain for instance. */
    FxSetting (DigitalFXCore<T>& core, const char* parameterName, double start, double seconds = 0,
               Scale scaleToUse = nullptr)
        : name (parameterName), scale (scaleToUse), glideSeconds (T (seconds)), stored (T (start)),
          value (scaled (stored))
    {
        core.declareParameter (name, isWhole() ? juce::var ((int) start) : juce::var (start));
        core.settings.push_back (this);
    }
    FxSetting (const FxSetting&) = delete;
    FxSetting& operator= (const FxSetting&) = delete;

    /** The value for the design. */
    T get() const { return value.get(); }
    bool isOn() const { return get() != 0; }
    /** The value as a choice from a list, 0 to 255. */
    int getKind() const;

    /** True while design() runs, when this setting moved since the last one. */
    bool hasChanged() const { return changed; }

    /** False in the last design() of a glide, and while nobody turns the knob. */
    bool isMoving() const { return value.isMoving(); }

    /** What the player set last, which a tempo may override. */
    T getStored() const { return stored; }
    void aimAt (T newValue) { value.aimAt (scaled (newValue)); }

private:
    friend class DigitalFXCore<T>;

    bool isWhole() const { return name.startsWithChar ('i'); }
    T scaled (T x) const { return scale != nullptr ? scale (x) : x; }

    const juce::String name;
    const Scale scale;
    const T glideSeconds;
    T stored;
    FxSmoothedValue<T> value;
    FxSmootherTiming<T> timing;
    bool changed = false;
};

/** A setting's number as a choice from a list: whole part, lowest byte. So -1 is 255, and 256 is 0. */
int fxKind (double value);

template <typename T>
int FxSetting<T>::getKind() const
{
    return fxKind ((double) get());
}

extern template class DigitalFXCore<float>;
extern template class DigitalFXCore<double>;

/** A pedal with one channel: in stereo it plays the middle on both sides. */
template <typename T>
class FxMonoCore : public DigitalFXCore<T>
{
public:
    T processSample (T x) final
    {
        this->followControls();
        return process (x);
    }

    void processStereo (T& left, T& right) final { left = right = processSample ((left + right) * T (0.5)); }

protected:
    virtual T process (T x) = 0;
};

/** A pedal with a channel for each side, which the knobs move alike. design() has to look after both sides. */
template <typename T, class Side>
class FxTwinCore : public DigitalFXCore<T>
{
public:
    T processSample (T x) final
    {
        this->followControls();
        advance();
        rightIsBehind = true;
        return process (x, sides[0]);
    }

    void processStereo (T& left, T& right) final
    {
        this->followControls();
        if (rightIsBehind)
            sides[1] = sides[0]; // what was mono until now was heard on both sides
        rightIsBehind = false;
        advance();
        left = process (left, sides[0]);
        right = process (right, sides[1]);
        blend (left, right);
    }

protected:
    /** Moves what both sides share, before each sample. */
    virtual void advance() {}
    virtual T process (T x, Side& side) = 0;
    /** What the sides have of each other, after each stereo sample. */
    virtual void blend (T& /*left*/, T& /*right*/) {}

    Side sides[2];

private:
    bool rightIsBehind = false;
};

/** A pedal that makes stereo of whatever comes in. */
template <typename T>
class FxStereoCore : public DigitalFXCore<T>
{
public:
    T processSample (T x) override
    {
        T right = x;
        processStereo (x, right);
        return (x + right) * T (0.5);
    }

    void processStereo (T& left, T& right) final
    {
        this->followControls();
        process (left, right);
    }

protected:
    virtual void process (T& left, T& right) = 0;
};
