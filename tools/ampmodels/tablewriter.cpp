/*
 * Writes the finished model tables as C++ source text. writeModelTables lets a RecordWriter turn
 * each record into an initialiser and writes stacks and tapers itself, while one shared Curves
 * object names the breakpoint lists that they use. Naming a new curve also adds its declaration,
 * so the declarations are complete only after records and tapers have been written; that is why
 * the pieces are gathered first and joined at the end. Numbers go through text or exactText, with
 * six or ten significant digits.
 */
#include "ampmodels/tablewriter.h"

#include "ampmodels/recordfields.h"

namespace
{
// Six digits, for knob-like values and breakpoints. Zeros at the end are dropped, so 0.5 stays
// "0.5" and 2.0 becomes "2".
juce::String text (double value)
{
    char buffer[32];
    std::snprintf (buffer, sizeof (buffer), "%.6g", value);
    return buffer;
}

// Ten digits, for coefficients and table limits, where six would round too coarsely.
juce::String exactText (double value)
{
    char buffer[32];
    std::snprintf (buffer, sizeof (buffer), "%.10g", value);
    return buffer;
}

/** Gives every curve a name, and equal ones the same. */
class Curves
{
public:
    // The knob curves go first, so that a later curve with the same points takes over their name
    // instead of a number.
    Curves()
    {
        for (const auto& [name, curve] : getKnobCurves())
            declare (name, curve);
    }

    juce::String getName (TaperCurve curve)
    {
        // Curves are compared by their written points: two that differ only beyond the sixth digit
        // share one declaration.
        const auto found = names.find (writePoints (curve));
        // The counter moves only for a curve that is new, so the numbers have no gaps.
        return found != names.end() ? found->second : declare ("curve" + juce::String (++count), curve);
    }

    juce::String declarations;

private:
    static juce::String writePoints (TaperCurve curve)
    {
        juce::StringArray points;
        for (const auto& point : curve)
            points.add ("{ " + text (point.x) + ", " + text (point.y) + " }");
        return points.joinIntoString (", ");
    }

    juce::String declare (const juce::String& name, TaperCurve curve)
    {
        const auto list = writePoints (curve);
        // The array is declared and its name remembered together. A name returned by getName
        // therefore has its declaration in the text.
        declarations << "constexpr Breakpoint " << name << "[]{ " << list << " };\n";
        return names[list] = name;
    }

    std::map<juce::String, juce::String> names;
    int count = 0;
};

class RecordWriter
{
public:
    // Both are held by reference, and curves gathers declarations across all the records, so it
    // has to be the same object for each of them.
    RecordWriter (Curves& c, const AmpModelRecord& r) : curves (c), record (r) {}

    juce::String write()
    {
        // A default record to compare with. A field that is left out gets its default again when
        // the written source is compiled.
        const AmpModelRecord plain;
        // The overload of field is chosen by the type of the member. The fields come out in the
        // order of forEachField, which has to be that of the declaration, as designated
        // initialisers demand.
        forEachField ([&] (const char* name, auto place) { field (name, record.*place, plain.*place); });
        return "    { " + fields.joinIntoString (",\n      ") + " }";
    }

private:
    void field (const char* name, double value, double plain)
    {
        // Compared as text, so a difference that wouldn't show in the output doesn't bring the
        // field in either.
        if (text (value) != text (plain))
            add (name, text (value));
    }

    // By way of double and text, so a whole number of up to six digits is written in full.
    void field (const char* name, int value, int plain) { field (name, (double) value, (double) plain); }

    void field (const char* name, bool value, bool plain)
    {
        if (value != plain)
            add (name, value ? "true" : "false");
    }

    void field (const char* name, TaperCurve curve, TaperCurve)
    {
        if (!curve.empty())
            add (name, curves.getName (curve));
    }

    template <size_t N>
    void field (const char* name, const std::array<double, N>& values, const std::array<double, N>& plain)
    {
        // One differing value brings in the whole array, because a part of it can't be named in an
        // initialiser.
        if (values == plain)
            return;
        juce::StringArray list;
        for (const double value : values)
            list.add (text (value));
        add (name, "{ " + list.joinIntoString (", ") + " }");
    }

    template <size_t N>
    void field (const char* name, const std::array<WaveshaperDescriptor, N>& shapers,
                const std::array<WaveshaperDescriptor, N>&)
    {
        juce::StringArray list;
        for (const auto& shaper : shapers)
            if (shaper.size > 0)
                list.add ("{ " + juce::String (shaper.size) + ", " + exactText (shaper.inputMin) + ", " +
                          exactText (shaper.inputMax) + ", " + curves.getName (shaper.points) + " }");
            else
                list.add ("{}");
        // Empty shapers at the end can go, as the compiler fills them in: of a filled one and two
        // empty ones, just the first is written. If all go, the index becomes -1, for which
        // StringArray gives an empty string, and the loop ends.
        while (list[list.size() - 1] == "{}")
            list.remove (list.size() - 1);
        add (name, "{ { " + list.joinIntoString (", ") + " } }");
    }

    void field (const char* name, const std::array<FilterParameterSet, 2>& sets,
                const std::array<FilterParameterSet, 2>&)
    {
        juce::StringArray list;
        for (const auto& set : sets)
            list.add (writeFilter (set));
        // The outer pair of braces is for the std::array and the inner for the plain array inside
        // it.
        add (name, "{ { " + list.joinIntoString (", ") + " } }");
    }

    void field (const char* name, const FilterParameterSet& set, const FilterParameterSet& plain)
    {
        // The type alone decides: a set of the default type is left out whatever its other numbers
        // are.
        if (set.type != plain.type)
            add (name, writeFilter (set));
    }

    void field (const char* name, const AnalogNetwork<4>& network, const AnalogNetwork<4>&)
    {
        // A network whose first denominator coefficient is 0 counts as absent.
        if (network.denominator[0] != 0)
            add (name,
                 "{ " + writePolynomial (network.numerator) + ", " + writePolynomial (network.denominator) + " }");
    }

    static juce::String writeFilter (const FilterParameterSet& set)
    {
        // The type is written as a number with a cast, so the tables have to be made again if the
        // enumerators change their values.
        return "{ BiquadType (" + juce::String ((int) set.type) + "), " + text (set.frequency) + ", " +
               text (set.gainDb) + ", " + text (set.outputGainDb) + ", " + text (set.q) + " }";
    }

    static juce::String writePolynomial (const std::array<double, 5>& polynomial)
    {
        juce::StringArray list;
        for (const double c : polynomial)
            list.add (exactText (c));
        return "{ " + list.joinIntoString (", ") + " }";
    }

    void add (const char* name, const juce::String& value) { fields.add ("." + juce::String (name) + " = " + value); }

    Curves& curves;
    const AmpModelRecord& record;
    juce::StringArray fields;
};

juce::String writePosition (const StackPosition& p)
{
    // Indexed by source, so the names have to stand in the order of its values, 0 to 5.
    constexpr std::array names{ "fixed", "treble", "middle", "bass", "presence", "fifth" };
    return "{ StackPosition::" + juce::String (names[p.source]) + ", " + juce::String (p.taper) + ", " +
           text (p.scale) + ", " + text (p.offset) + " }";
}
} // namespace

juce::String writeModelTables (const ModelTables& tables)
{
    Curves curves;
    juce::StringArray records, stacks, tapers;
    for (const auto& record : tables.records)
        records.add (RecordWriter (curves, record).write());
    // Tapers are numbered from 1. The written getStackTaper subtracts 1 again, so taper 1 is the
    // first in the array.
    for (int i = 1; i <= 13; ++i)
        tapers.add (curves.getName (getStackTaper (i)));

    juce::String terms;
    for (const auto& stack : tables.stacks)
    {
        // The name comes from the topology, so each topology may have one stack only; a second
        // would declare the same name twice.
        const auto name = "stack" + juce::String (stack.topologyId);
        juce::StringArray list;
        for (const auto& term : stack.terms)
            list.add ("{ " + juce::String (term.denominator ? 1 : 0) + ", " + juce::String (term.power) + ", " +
                      juce::String (term.t) + ", " + juce::String (term.m) + ", " + juce::String (term.l) + ", " +
                      juce::String (term.x) + ", " + exactText (term.value) + " }");
        // Each list of terms is an array of its own, placed before the stacks, which refer to it
        // by name.
        terms << "constexpr StackTerm " << name << "[]{ " << list.joinIntoString (", ") << " };\n";
        stacks.add ("    { " + juce::String (stack.topologyId) + ", " + (stack.useSlot2 ? "true" : "false") + ", " +
                    exactText (stack.gain) + ", " + writePosition (stack.t) + ", " + writePosition (stack.m) + ", " +
                    writePosition (stack.l) + ", " + writePosition (stack.x) + ", " + name + " }");
    }

    juce::String source;
    // The order of the parts matters to the compiler: curves before the records and tapers that
    // name them, terms before the stacks. The place of a record in its array is its model number,
    // so tables.records has to be sorted that way.
    source << "// Made by tools/ampmodels out of the sheets there. Change those and let it write this file again.\n"
              "// clang-format off\n\n"
              "#include \"amps/simulation/ampmodelrecord.h\"\n"
              "#include \"amps/simulation/tonestackcoefs.h\"\n\n"
              "namespace\n{\n"
           << curves.declarations << "\n"
           << "const std::array<AmpModelRecord, ampModelCount> records{ {\n"
           << records.joinIntoString (",\n") << "\n} };\n\n"
           << "// denominator, power of s, powers of the shares, value\n"
           << terms << "\nconst ToneStackFormula stacks[]{\n"
           << stacks.joinIntoString (",\n") << "\n};\n\n"
           << "const TaperCurve stackTapers[]{ " << tapers.joinIntoString (", ") << " };\n"
           << "} // namespace\n\n"
              "const AmpModelRecord& getAmpModelRecord (int modelNumber) { return records[(size_t) modelNumber]; }\n\n"
              "const ToneStackFormula* findToneStackFormula (int topologyId)\n{\n"
              "    for (const auto& stack : stacks)\n"
              "        if (stack.topologyId == topologyId)\n"
              "            return &stack;\n"
              "    return nullptr;\n}\n\n"
              "TaperCurve getStackTaper (int number) { return stackTapers[number - 1]; }\n";
    return source;
}
