#include "circuit/standard_digital.h"

/** What a guitar's signal looks like to the first stage: ohms. */
static constexpr double moduleInputImpedance = 25000;

template <typename T>
juce::var standard_digital<T>::getOutputProperty (int, const juce::String& property)
{
    if (!property.equalsIgnoreCase ("outz"))
        return {};
    if (this->getTypeName().contains ("moduleinput"))
        return moduleInputImpedance;
    return this->getUpstreamOutputProperty (getImpedanceInput(), property);
}

template <typename T>
bool standard_digital<T>::parameterChanged (const juce::String& name, const juce::var& value)
{
    if (name.contains ("<meta>") && value.toString().equalsIgnoreCase ("outz"))
        this->sendMetaDownstream ("outz");
    return false;
}

template class standard_digital<float>;
template class standard_digital<double>;
