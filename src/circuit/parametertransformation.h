#pragma once

#include <juce_core/juce_core.h>

#include <functional>

/** Gives the expression of a parameter transformation its x, and the functions that amplifier builders want: tapers of
    potentiometers and lookup tables. Every other symbol is 0. */
class parametertransformationscope : public juce::Expression::Scope
{
public:
    explicit parametertransformationscope (double rawValue) : x (rawValue) {}

    juce::String getScopeUID() const override { return "parametertransformation"; }
    juce::Expression getSymbolValue (const juce::String& symbol) const override;
    double evaluateFunction (const juce::String& name, const double* arguments, int numArguments) const override;

private:
    const double x;
};

/** The value that a circuit uses for the stored one: the expression's result in the type of the raw value. Values that
    are no numbers stay as they are, and so do all values where the expression is empty or has no finite result. The
    report receives what is wrong with an expression. */
juce::var transformParameter (const juce::String& expression, const juce::var& raw,
                              const std::function<void (const juce::String&)>& report);
