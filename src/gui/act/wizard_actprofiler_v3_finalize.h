#pragma once

#include "gui/act/wizardcomponentadvanced.h"
#include "gui/framework/dialogs/coloureditor.h"

/** The last page: the clone gets its name and its looks. */
class wizard_actprofiler_v3_finalize : public wizardComponentAdvanced, public colourcallback
{
public:
    wizard_actprofiler_v3_finalize (CloneCircuit& cloner, genericlistener* wizard);

    void colourChanged (ColourEditorComponent&) override { hasChosenColour = true; }

private:
    bool hasChosenColour = false; ///< else the letters stay as they are: black ones can't be read on a dark front
};
