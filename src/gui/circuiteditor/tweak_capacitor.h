/*
 * Declares the dialog for capacitors, which adds only storing to its base.
 */
#pragma once

#include "gui/circuiteditor/seriesvaluedialog.h"

/** Chooses another capacitor. */
class tweak_capacitor : public SeriesValueDialog
{
public:
    explicit tweak_capacitor (const ComponentPlace& place);

private:
    void store() override;
};
