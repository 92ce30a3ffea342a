/*
 * Chooses and creates the dialog for a kind of component; several kinds share a class, and some of
 * these differ in the argument that goes with the place.
 */
#include "gui/circuiteditor/componentdialogs.h"

#include "gui/circuiteditor/exposedvalue_popup.h"
#include "gui/circuiteditor/parametertransformation_popup.h"
#include "gui/circuiteditor/tweak_capacitor.h"
#include "gui/circuiteditor/tweak_genfilter.h"
#include "gui/circuiteditor/tweak_model.h"
#include "gui/circuiteditor/tweak_resistor.h"
#include "gui/circuiteditor/tweak_sourcecode.h"

ComponentDialog* openComponentDialog (schematicElementKind kind, const ComponentPlace& place)
{
    // The new dialog puts itself on ComponentDialog's list of open ones, through which it can be
    // closed or deleted later, so the returned pointer needn't be kept for that.
    switch (kind)
    {
        case schematicElementKind::resistor:
        case schematicElementKind::adjustableResistor:
        case schematicElementKind::potentiometer:
            // The dialog isn't told which of the three kinds it was opened for; the place is all
            // it gets.
            return new tweak_resistor (place);
        case schematicElementKind::capacitor:
            return new tweak_capacitor (place);
        case schematicElementKind::diode:
            return new TweakModel (tweak_diode, place);
        case schematicElementKind::triode:
            return new TweakModel (tweak_triode, place);
        case schematicElementKind::tetrode:
            return new TweakModel (tweak_tetrode, place);
        case schematicElementKind::opamp:
            return new TweakModel (tweak_opamp, place);
        case schematicElementKind::exposedInteger:
            return new exposedvalue_popup_expanded (place, ExposedKind::integer);
        case schematicElementKind::exposedFloat:
            return new exposedvalue_popup_expanded (place, ExposedKind::decimal);
        case schematicElementKind::exposedString:
            return new exposedvalue_popup_expanded (place, ExposedKind::text);
        case schematicElementKind::exposedMemoryBlock:
            return new exposedvalue_popup_expanded (place, ExposedKind::memoryBlock);
        case schematicElementKind::parameterTransform:
            return new tweak_parameter_transformation (place);
        case schematicElementKind::secondOrderFilter:
            // The second argument is all that tells the two filter kinds apart: 2 here, 1 for
            // firstOrderFilter.
            return new tweak_genfilter (place, 2);
        case schematicElementKind::firstOrderFilter:
            return new tweak_genfilter (place, 1);
        case schematicElementKind::sourceCode:
            return new tweak_sourcecode (place);
        // A new kind that can be edited needs its own case, or the caller gets null.
        default:
            return nullptr;
    }
}
