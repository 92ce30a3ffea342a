#pragma once

#include "gui/circuiteditor/componentdialog.h"

/** How the dialogs that choose a diode, a tube or an op-amp differ. */
struct ModelDialogKind;
extern const ModelDialogKind tweak_diode, tweak_triode, tweak_tetrode, tweak_opamp;

/** Chooses another model for a diode, a tube or an op-amp. */
class TweakModel : public ComponentDialog
{
public:
    TweakModel (const ModelDialogKind& kind, const ComponentPlace& place);

private:
    void store() override;
    void showModel();

    const ModelDialogKind& kind;
    juce::String model, storedModel;
    juce::Label* description;
    juce::ImageComponent* picture = nullptr; ///< only of a tube
};
