#pragma once

#include "gui/circuiteditor/componentdialog.h"

/** Tells which file holds the C program of a circuit, and tries whether it compiles. */
class tweak_sourcecode : public ComponentDialog
{
public:
    explicit tweak_sourcecode (const ComponentPlace& place);

private:
    void testCompileSource();
    juce::String getProgramName() const { return component.circuit.getParameterRaw ("m_cProgramName").toString(); }
};

/** Names the parameters of such a program for the controls of the module's panel. */
class tweak_sourcecode_all_parameters : public ComponentDialog
{
public:
    explicit tweak_sourcecode_all_parameters (const ComponentPlace& place);

private:
    void store() override;

    std::vector<std::pair<juce::String, juce::TextEditor*>> names;
};
