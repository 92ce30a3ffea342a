#pragma once

#include "gui/act/wizardcomponentadvanced.h"

/** The last page: the clone gets its name and its looks. */
class wizard_actprofiler_v3_finalize : public wizardComponentAdvanced
{
public:
    wizard_actprofiler_v3_finalize (clonecircuit& cloner, genericlistener* wizard);
};
