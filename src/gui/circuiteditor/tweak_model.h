#pragma once

#include "gui/circuiteditor/componentdialog.h"

/** How the dialogs that choose a diode, a tube or an op-amp differ. */
struct modeldialogkind;
extern const modeldialogkind tweak_diode, tweak_triode, tweak_tetrode, tweak_opamp;

/** Chooses another model for a diode, a tube or an op-amp. */
class tweak_model : public componentdialog
{
public:
    tweak_model (const modeldialogkind& kind, const componentplace& place);

private:
    void store() override;
    void showModel();

    const modeldialogkind& kind;
    juce::String model;
    juce::Label* description;
    juce::ImageComponent* picture = nullptr; ///< only of a tube
};
