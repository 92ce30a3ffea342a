#pragma once

#include "gui/circuiteditor/seriesvaluedialog.h"

/** Chooses another capacitor. */
class tweak_capacitor : public seriesvaluedialog
{
public:
    explicit tweak_capacitor (const componentplace& place);

private:
    void store() override;
};
