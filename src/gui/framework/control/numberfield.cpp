/*
 * Leaves the judgement to readTypedNumber and passes its result on; the message is added only for
 * a text that isn't empty.
 */
#include "gui/framework/control/numberfield.h"

#include "common/numbers.h"
#include "common/userdoor.h"

std::optional<double> readNumberField (const juce::String& typed, const juce::String& oldValue)
{
    const auto number = readTypedNumber (typed);
    if (!number && typed.isNotEmpty())
        notifyUserLater ("Corvane",
                         typed.quoted() + " can't be read as a number. The value is still " + oldValue + ".");
    return number;
}
