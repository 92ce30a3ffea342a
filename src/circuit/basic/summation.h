#pragma once

#include "circuit/basic/gainunits.h"
#include "circuit/circuitregistry.h"
#include "circuit/standard_digital.h"
#include "common/glide.h"

#include <array>
#include <type_traits>

/** Mixes N streams, each with a weight that glides to every new setting. */
template <typename T, int N, class Unit>
class SummationCircuit : public standard_digital<T>
{
public:
    explicit SummationCircuit (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        for (int i = 0; i < N; ++i)
            this->getInputPin (i).name = "In" + juce::String (i);
        this->nameOutputs ({ "Out" });
    }

    void declareParameters() override
    {
        for (int i = 0; i < N; ++i)
            this->declareParameter (weightName (i), Unit::unity, false);
    }

    void initFromParameters() override
    {
        for (int i = 0; i < N; ++i)
            weight (i).jumpTo (static_cast<T> (Unit::toGain (this->getParameter (weightName (i)))));
    }

    bool parameterChanged (const juce::String& name, const juce::var& value) override
    {
        for (int i = 0; i < N; ++i)
            if (name.equalsIgnoreCase (weightName (i)))
            {
                const auto lock = this->lockAudio();
                weight (i).glideTo (static_cast<T> (Unit::toGain (value)), 1024);
            }
        return standard_digital<T>::parameterChanged (name, value);
    }

    void processMono() override
    {
        T sum = 0;
        for (int i = 0; i < N; ++i)
            sum += weight (i).next() * this->in (i).left;
        this->out (0).set (sum);
    }

    void processStereo() override
    {
        T left = 0, right = 0;
        for (int i = 0; i < N; ++i)
        {
            const T w = weight (i).next();
            left += w * this->in (i).left;
            right += w * this->in (i).right;
        }
        this->out (0).set (left, right);
    }

private:
    static juce::String weightName (int i)
    {
        return (std::is_same_v<Unit, DecibelUnit> ? "weightdb" : "weight") + juce::String (i);
    }

    glide<T>& weight (int i) { return weights[static_cast<size_t> (i)]; }

    std::array<glide<T>, N> weights;
};

template <typename T, int N>
using summation_circuit = SummationCircuit<T, N, FactorUnit>;
template <typename T, int N>
using summation_db_circuit = SummationCircuit<T, N, DecibelUnit>;

/** "summation_2" to "summation_8" and "summation_db_2" to "summation_db_8". */
void registerSummationCircuits (circuitTypeRegistry& registry);
