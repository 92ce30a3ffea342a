#pragma once

#include "fx/digitalfxcore.h"
#include "fx/fxratefilters.h"

#include <array>

/** What makes a spring chirp: four chains of filters that delay each frequency by another time, computed side by side.
 */
class SpringDispersion
{
public:
    static constexpr int sections = 20, chains = 4;
    using Lanes = std::array<double, chains>;

    Lanes process (const Lanes& x);
    void reset() { *this = {}; }

private:
    static constexpr int cuts = 3; // the sections in front, which also take something out

    struct CutMemory
    {
        Lanes one, two;
    };
    struct DelayMemory
    {
        alignas (16) float one[chains], two[chains];
    };
    std::array<CutMemory, cuts> cutMemory{};
    std::array<DelayMemory, sections - cuts> memory{};
    alignas (16) float halfway[chains]{};

    friend struct SpringSections;
};

/** Two springs in a tank. Sixteen lines echo into each other, eight for each spring. Amplifiers hold one, too.

    Its filters were measured at 44.1 and 48 kHz, so it stays near these: at higher rates it plays every second or
   fourth sample. */
template <typename T>
class SESP_SpringReverb final : public FxStereoCore<T>
{
public:
    void reset() override;

    /** Lets the sound in gradually. Springs that rested while a note rang would hear it begin in the middle, with a
        click. */
    void wake() { awake = 0; }

    /** In mono, the right pickup is heard. */
    T processSample (T x) override
    {
        T left = x;
        this->processStereo (left, x);
        return x;
    }

private:
    static constexpr int lines = 16;
    using Lines = std::array<T, lines>;

    void prepare() override;
    void design() override;
    void process (T& left, T& right) override;
    void playTank (T x);
    double processVoicing (double x);
    void runLines (const Lines& inputs);

    FxSetting<T> decay{ *this, "fDecay", 0.5, fxGlide }, damping{ *this, "fDampingFreq", 9800, fxGlide };
    FxSetting<T> dryWet{ *this, "fDryWet", 0.5, fxGlide };
    FxSetting<T> diffusion{ *this, "iDiffusion", 0, fxGlide,
                            [] (T x) { return std::clamp (std::trunc (x), T (0), T (1)); } };
    FxSetting<T> width{ *this, "fWidth", 0, fxGlide };

    double tankRate = 44100;
    std::size_t phases = 1, phase = 0; ///< of a sample of the tank
    FxRateReducer<T> driver;
    FxRateRaiser<T> pickups[2];
    typename FxRateRaiser<T>::Phases played{}, heard[2]{};

    std::array<int, lines> lengths{}, starts{}, places{};
    std::vector<T> memory; ///< of all lines
    Lines outputs{};       ///< damped
    Lines gains{}, poles{};

    struct VoicingMemory
    {
        double one = 0, two = 0;
    };
    std::array<VoicingMemory, 8> voicing{};
    SpringDispersion dispersion;
    bool isDispersing = false;
    double awake = 1; ///< 0 to 1
};

extern template class SESP_SpringReverb<float>;
extern template class SESP_SpringReverb<double>;
