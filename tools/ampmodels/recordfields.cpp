/*
 * Turns text into the fields of a record. setFields walks through the fields with forEachField,
 * and the type of each field picks the setField overload that parses its text. Curves are given by
 * name, so readKnobCurves has to fill the shared map before a field can name one. Text that
 * doesn't parse ends in complain, which throws.
 */
#include "ampmodels/recordfields.h"

#include "ampmodels/modeltables.h"

#include <stdexcept>

namespace
{
std::map<juce::String, TaperCurve> knobCurves;

[[noreturn]] void complain (const juce::String& text)
{
    throw std::runtime_error (("What is \"" + text + "\"?").toStdString());
}

double readNumber (const juce::String& text)
{
    // Only these characters pass, so 1e-3 is read, but 1E-3 and +3 are refused.
    if (text.isEmpty() || !text.containsOnly ("0123456789.e-"))
        complain (text);
    return text.getDoubleValue();
}

template <typename Number>
void setField (Number& value, const juce::String& text)
{
    // The cast cuts off the fraction for an integer field: 2.7 becomes 2.
    value = (Number) readNumber (text);
}

void setField (TaperCurve& value, const juce::String& text)
{
    const auto found = knobCurves.find (text);
    if (found == knobCurves.end())
        complain (text);
    value = found->second;
}

void setField (FilterParameterSet& value, const juce::String& text)
{
    static const std::map<juce::String, BiquadType> types{ { "peak", BiquadType::peak },
                                                           { "lowShelf", BiquadType::lowShelf },
                                                           { "highShelf", BiquadType::highShelf } };
    const auto parts = juce::StringArray::fromTokens (text, ",", "");
    if (parts.size() != 4 || !types.contains (parts[0]))
        complain (text);
    // For example, peak,700,-3,0.8 becomes peak, 700, -3, 0, 0.8: the fourth member isn't in the
    // text and stays 0.
    value = { types.at (parts[0]), readNumber (parts[1]), readNumber (parts[2]), 0, readNumber (parts[3]) };
}

void setField (AnalogNetwork<4>& value, const juce::String& text)
{
    const auto read = [&] (std::array<double, 5>& polynomial, const juce::String& list)
    {
        const auto parts = juce::StringArray::fromTokens (list, ",", "");
        // A shorter list sets only the first coefficients; the others keep what the record had.
        if (parts.size() > (int) polynomial.size())
            complain (list);
        std::transform (parts.begin(), parts.end(), polynomial.begin(), readNumber);
    };
    read (value.numerator, text.upToFirstOccurrenceOf ("/", false, false));
    read (value.denominator, text.fromFirstOccurrenceOf ("/", false, false));
}

template <typename T, size_t N>
void setField (std::array<T, N>&, const juce::String& text) // the circuits tell all of these
{
    complain (text);
}
} // namespace

void readKnobCurves (const juce::File& file)
{
    juce::StringArray lines;
    file.readLines (lines);
    for (const auto& line : lines)
    {
        auto words = juce::StringArray::fromTokens (line.upToFirstOccurrenceOf ("#", false, false), " ", "");
        words.removeEmptyStrings();
        std::vector<Breakpoint> points;
        for (int i = 1; i < words.size(); ++i)
            points.push_back ({ readNumber (words[i].upToFirstOccurrenceOf (":", false, false)),
                                readNumber (words[i].fromFirstOccurrenceOf (":", false, false)) });
        // A line without points, be it blank, a remark or a lone name, adds nothing. A name that
        // comes again replaces its curve.
        if (!points.empty())
            knobCurves[words[0]] = ModelTables::get().addTaper (std::move (points));
    }
}

const std::map<juce::String, TaperCurve>& getKnobCurves() { return knobCurves; }

void setFields (AmpModelRecord& record, const juce::StringPairArray& values)
{
    // A copy of the keys, from which each field strikes its name. What remains belongs to no
    // field. The check comes last, so the known fields are already set when it throws.
    auto unknown = values.getAllKeys();
    forEachField (
        [&] (const char* name, auto field)
        {
            if (unknown.contains (name))
                setField (record.*field, values[name]);
            unknown.removeString (name);
        });
    if (!unknown.isEmpty())
        complain (unknown[0]);
}
