#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

#include <memory>
#include <vector>

class II_circuit;
class SchematicWorkarea;

/** The page on which a player looks inside a module: its circuits as a schematic whose parts can be changed. It closes
    before its module goes; with it go the dialogs that its panels have opened. */
class TweakUI : public jpseudomodaldialog
{
public:
    TweakUI (juce::Component* host, genericlistener* listener, const jSimpleArchive& moduleArchive,
             const std::vector<II_circuit*>& circuits);
    ~TweakUI() override;

    SchematicWorkarea& getWorkarea() const { return *workarea; }

private:
    std::unique_ptr<SchematicWorkarea> workarea;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (TweakUI)
};
