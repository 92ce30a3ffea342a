#pragma once

#include "dsp/genfilter.h"
#include "spice/spicecircuit.h"

/** The high-tension supply of a tube amplifier: a rectifier charges a reservoir, and a ladder of filter sections feeds
    the power tubes and the stages in front of them.

    The stages of the module draw from its outputs. Their resistance decides the voltage of each node and how far the
    supply can sag. While it plays, the left sample of an output is the voltage of its node and the right one says how
    near to its nominal state the node is, 1 to 0: tube stages blend their nominal and sagged curves with it. */
template <typename T>
class standard_powersupply final : public spicecircuit<T>
{
public:
    using spicecircuit<T>::spicecircuit;

    void declareParameters() override;
    void prepareStage1() override { this->forgetFailures(); } ///< the stages ask for the voltages that they need
    void prepareStage2() override;      ///< takes the loads from the stages
    void prepareStage3() override;      ///< node voltages
    void applyParameters() override;    ///< filters
    void initFromParameters() override; ///< fully charged

    /** "Vdrop" is the part of the voltage that is left at full load; any other name asks for the volts of the node. */
    juce::var getOutputProperty (int outputIndex, const juce::String& property) override;

    processRoutine getProcessRoutine (bool mono) override;
    void processMono() { play (findLoad (T (this->in (0).left), 0)); }
    /** Both sides share the supply, and the louder one drains it. */
    void processStereo()
    {
        play (std::max (findLoad (T (this->in (0).left), 0), findLoad (T (this->in (0).right), 1)));
    }

private:
    static constexpr size_t mostOutputs = 6;

    void updateOperatingPoint();
    double getNodeVoltage (size_t output) const;
    double measure (const juce::String& expressionName);
    size_t countOutputs() const { return (size_t) this->nominalModel.outputPorts.size(); }
    void offer (size_t output);
    T findLoad (T drain, int side);
    void play (T load);

    bool operatingPointIsOld = true;
    bool knowsLoads = false; // of the stages; until then the operating point is that of the nominal ones
    T vDrop = 1;    // part of the nominal voltage that is left at full load
    T sagDepth = 0; // what the full load takes away
    T sagNormaliser = 1;
    T drainScale = 0; // per volt of the drain signal

    genfilter<T> sourceFilter, drainFilter;               // charging and emptying the reservoir
    std::array<genfilter<T>, mostOutputs> sectionFilters; // from the node before; the reservoir's own isn't used
    bool hasChoke = false;                                // in the section behind the reservoir

    std::array<T, mostOutputs> nominalVoltage{}, level{}; // volts; 1 is the nominal state
    double ripplePhase = 0, ripplePhaseIncrement = 0;     // radians of the mains
};

extern template class standard_powersupply<float>;
extern template class standard_powersupply<double>;
