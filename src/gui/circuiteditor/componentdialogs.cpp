#include "gui/circuiteditor/componentdialogs.h"

#include "gui/circuiteditor/componentdialog.h"

componentdialog* openComponentDialog (schematicElementKind kind, const componentplace&)
{
    switch (kind)
    {
        default:
            return nullptr;
    }
}
